// A path of a file as the core library keeps it.
#pragma once

#include <string>
#include <string_view>

// At most 259 characters: what would be longer is refused and leaves the path as the operation says.
class TVLFilePath {
  public:
    struct Parts {
        std::string drive, directory, name, extension;  // "C:", "\Figures\", "Hand", ".obj"
    };

    TVLFilePath() = default;
    explicit TVLFilePath(std::string_view name) { Set(name); }

    // A name with a folder in it stays as it is, any other is a file in the program's folder.
    bool Set(std::string_view name);
    void Clear() { path.clear(); }

    Parts Split() const;
    bool Join(const Parts& parts);  // A path that is too long leaves this one empty.

    // Failures leave the path as it was.
    bool SetInProgramFolder(std::string_view name);
    bool SetToProgram();
    bool MakeTempName();  // Of a new, empty file.

    bool IsValid() const { return valid; }
    void Invalidate() { *this = {}, valid = false; }
    const std::string& Text() const { return path; }

  private:
    std::string path;
    bool valid = true;
};
