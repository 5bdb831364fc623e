// "TVXL", version and number of chunks, the screen's size, then chunks of tag, length and data. Little-endian.
#include "tavex/ui/manager/layout_file.h"

#include <cstring>

namespace {

constexpr std::string_view kMagic = "TVXL";
constexpr uint16_t kVersion = 1;
constexpr size_t kTagSize = 4;

// The options by their bits, from the lowest.
constexpr bool InterfaceSettings::*kOptions[] = {&InterfaceSettings::captionsShown, &InterfaceSettings::groupsPaired,
                                                 &InterfaceSettings::overlayShown,
                                                 &InterfaceSettings::animationControlsShown};

template <typename... Numbers>
std::string Bytes(Numbers... numbers) {
    std::string bytes;
    (bytes.append(reinterpret_cast<const char*>(&numbers), sizeof numbers), ...);
    return bytes;
}

// Beyond the end it gives zeros, and remembers that.
struct Reader {
    std::string_view Take(size_t count) {
        isCut |= count > rest.size();
        const std::string_view taken = rest.substr(0, count);
        rest.remove_prefix(taken.size());
        return taken;
    }

    template <typename Number>
    Number Read() {
        Number number = 0;
        const std::string_view bytes = Take(sizeof number);
        if (!isCut) std::memcpy(&number, bytes.data(), sizeof number);
        return number;
    }

    std::string_view rest;
    bool isCut = false;
};

int32_t ReadPixels(Reader& in) {
    return std::clamp<int32_t>(in.Read<int32_t>(), -INT16_MAX, INT16_MAX);
}

void ReadChunk(std::string_view tag, Reader& in, InterfaceSettings& settings) {
    if (tag == "GRPS") {
        for (int count = in.Read<uint16_t>(); count > 0 && !in.isCut; --count) {
            const auto plate = in.Read<int16_t>();
            settings.groupsShown[plate] = in.Read<uint8_t>();
        }
    } else if (tag == "OPTS") {
        auto bits = in.Read<uint32_t>();
        for (const auto option : kOptions) settings.*option = std::exchange(bits, bits >> 1) & 1;
    } else if (tag == "ANIM") {
        for (int16_t* number : {&settings.animPaletteSize.h, &settings.animPaletteSize.v,
                                &settings.animPalettePosition.v, &settings.animPalettePosition.h})
            *number = in.Read<int16_t>();
        settings.animPaletteShown = in.Read<uint8_t>();
    } else if (tag == "LIBR") {
        settings.upperSplit = ReadPixels(in);
        settings.lowerSplit = ReadPixels(in);
    } else if (tag == "OVLY") {
        settings.overlayPlace = {ReadPixels(in), ReadPixels(in)};
    }
}

}  // namespace

std::string EncodeLayout(const InterfaceSettings& settings, int32_t screenWidth, int32_t screenHeight) {
    std::string groups = Bytes(uint16_t(settings.groupsShown.size()));
    for (const auto& [plate, shown] : settings.groupsShown) groups += Bytes(plate, uint8_t(shown));
    uint32_t options = 0;
    for (size_t bit = 0; bit < std::size(kOptions); ++bit) options |= uint32_t(settings.*kOptions[bit]) << bit;

    const std::pair<const char*, std::string> chunks[] = {
        {"GRPS", groups},
        {"OPTS", Bytes(options)},
        {"ANIM", Bytes(settings.animPaletteSize.h, settings.animPaletteSize.v, settings.animPalettePosition.v,
                       settings.animPalettePosition.h, uint8_t(settings.animPaletteShown))},
        {"LIBR", Bytes(settings.upperSplit, settings.lowerSplit)},
        {"OVLY", Bytes(settings.overlayPlace.x, settings.overlayPlace.y)},
    };
    std::string bytes(kMagic);
    bytes += Bytes(kVersion, uint16_t(std::size(chunks)), screenWidth, screenHeight);
    for (const auto& [tag, data] : chunks) bytes.append(tag).append(Bytes(uint32_t(data.size()))).append(data);
    return bytes;
}

std::optional<InterfaceSettings> DecodeLayout(std::string_view bytes) {
    Reader in{bytes};
    if (in.Take(kMagic.size()) != kMagic || in.Read<uint16_t>() > kVersion) return std::nullopt;
    int chunks = in.Read<uint16_t>();
    in.Take(2 * sizeof(int32_t));  // the size of the screen is in the file's name, too

    InterfaceSettings settings;
    for (; chunks > 0 && !in.isCut; --chunks) {
        const std::string_view tag = in.Take(kTagSize);
        Reader chunk{in.Take(in.Read<uint32_t>())};
        ReadChunk(tag, chunk, settings);
        in.isCut |= chunk.isCut;
    }
    return in.isCut ? std::nullopt : std::optional(settings);
}
