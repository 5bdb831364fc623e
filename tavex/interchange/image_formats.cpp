#include "tavex/interchange/image_formats.h"

#include "tavex/base/text_lines_and_paths.h"

namespace {

template <size_t size>
bool StartsWith(std::span<const uint8_t> file, const char (&mark)[size]) {
    return file.size() >= size - 1 && std::memcmp(file.data(), mark, size - 1) == 0;
}

const ImageFormat kFormats[] = {
    {'JPEG', "JPEG", {"jpg", "jpeg"}, [](auto file) { return StartsWith(file, "\xFF\xD8"); }, ReadJpeg, WriteJpeg},
    {'PNGf', "PNG", {"png"}, [](auto file) { return StartsWith(file, "\x89PNG"); }, ReadPng, WritePng, true},
    {'TIFF',
     "TIFF",
     {"tif", "tiff"},
     [](auto file) { return StartsWith(file, "II*\0") || StartsWith(file, "MM\0*"); },
     ReadTiff,
     WriteTiff,
     true},
    {'BMPf', "Windows Bitmap", {"bmp"}, [](auto file) { return StartsWith(file, "BM"); }, ReadBmp, WriteBmp},
    {'PICT', "Picture", {"pct", "pict", "pic"}, IsPict, ReadPict, WritePict},
    // Bitmaps, too; only their name tells that they hold slopes instead of colours.
    {kBumpMapFile, "Bump Map", {"bum"}, [](auto) { return false; }, ReadBmp, WriteBmp},
};

template <typename Test>
const ImageFormat* FindFormat(Test test) {
    const auto found = std::ranges::find_if(kFormats, test);
    return found == std::end(kFormats) ? nullptr : found;
}

}  // namespace

std::span<const ImageFormat> ImageFormats() {
    return kFormats;
}

const ImageFormat* ImageFormatOfFile(std::span<const uint8_t> file, std::string_view path) {
    const ImageFormat* found = FindFormat([&](const ImageFormat& format) { return format.recognises(file); });
    const ImageFormat* named = ImageFormatOfExtension(path);
    return found && named && named->read == found->read ? named : found;
}

const ImageFormat* ImageFormatOfExtension(std::string_view path) {
    const size_t point = path.find_last_of(".\\");
    if (point == path.npos || path[point] != '.') return nullptr;
    return FindFormat([&](const ImageFormat& format) {
        return std::ranges::any_of(format.extensions, [&](const std::string& extension) {
            return StrEqualNoCase(extension, path.substr(point + 1));
        });
    });
}
