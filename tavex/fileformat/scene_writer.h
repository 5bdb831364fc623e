// The text of a scene file while it is being written. It is made in memory; saving puts it beside the old file, which
// it then replaces in one step, so that a full disk or a stopped program loses nothing.
#pragma once

#include <charconv>
#include <cmath>
#include <cstdint>
#include <initializer_list>
#include <new>
#include <string>
#include <string_view>
#include <type_traits>

#include "tavex/base/math_types.h"
#include "tavex/fileformat/scene_io.h"

namespace host {
class FileReplacement;
}

// Puts a text onto disk, with CR LF at its line ends, in place of the old file. False leaves that one as it was.
bool ReplaceTextFile(const std::string& path, std::string_view text);

// A number with six digits behind the point.
struct SixPlaces {
    double value = 0;
};

// Fewer than it has: morph targets hold many.
struct SevenDigits {
    double value = 0;
};

// A name that ends its line, in quotes when the reader would not take it as it stands.
struct Name {
    std::string_view text;
    bool inQuotes = false;  // in any case
};

class SceneWriter {
  public:
    SceneWriter() { gSceneWriteError = false; }

    // Appends texts and numbers: out("\torigin ", origin, "\n"). Numbers have the fewest digits that are read as the
    // same number, those of vectors and arrays stand between blanks.
    template <typename... Parts>
    SceneWriter& operator()(const Parts&... parts) {
        Try([&] { (Add(parts), ...); });
        return *this;
    }

    // When memory runs out while a part of the text is made, the rest is still gone through, and nothing is saved.
    template <typename Work>
    void Try(const Work& write) {
        try {
            write();
        } catch (const std::bad_alloc&) {
            gSceneWriteError = true;
        }
    }

    // A display name. One from the program's string lists is written as a reference, so that it follows the language
    // of whoever reads the file.
    void AddListed(std::string_view name, std::initializer_list<int16_t> lists);
    // The same for a name that the user may have given: SceneReader::ReadShownName.
    void AddShownName(std::string_view name, std::initializer_list<int16_t> lists = {});

    const std::string& Text() const { return text; }

    // Onto disk, by its full path. False after a message; the old file is then still there.
    bool Save(const std::string& path) const;
    // Together with other files. False when the text is not whole, too; the host's last error tells why.
    bool SaveWith(host::FileReplacement& files, const std::string& path) const;

  private:
    template <typename Part>
    void Add(const Part& part) {
        if constexpr (std::is_convertible_v<const Part&, std::string_view>) {
            text += std::string_view(part);
        } else if constexpr (std::is_same_v<Part, bool>) {
            text += part ? '1' : '0';
        } else if constexpr (std::is_enum_v<Part>) {
            AddInteger(int64_t(part));
        } else if constexpr (std::is_integral_v<Part>) {
            AddInteger(int64_t(part));
        } else if constexpr (std::is_floating_point_v<Part>) {
            AddExact(part);
        } else if constexpr (std::is_same_v<Part, SixPlaces>) {
            AddFixed(part.value);
        } else if constexpr (std::is_same_v<Part, SevenDigits>) {
            AddNumber(part.value, 7);
        } else if constexpr (std::is_same_v<Part, Name>) {
            AddName(part);
        } else if constexpr (std::is_same_v<Part, Vector3>) {
            (*this)(part.x, " ", part.y, " ", part.z);
        } else {
            bool isFirst = true;
            for (const auto& number : part) {
                if (!isFirst) text += ' ';
                isFirst = false;
                Add(number);
            }
        }
    }
    void AddInteger(int64_t value);
    template <typename Number>
    void AddExact(Number value) {
        char number[64];
        if (!std::isfinite(value) || value == 0) value = 0;  // never -0
        text.append(number, std::to_chars(number, std::end(number), value, std::chars_format::general).ptr);
    }
    void AddNumber(double value, int digits);
    void AddFixed(double value);
    void AddName(const Name& name);

    std::string text;
    ListedTexts lists;
};
