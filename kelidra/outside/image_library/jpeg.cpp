// JPEG, through the host. A photo that was taken with a turned camera is set upright.
#include "platform/jpeg.h"

#include <algorithm>
#include <string_view>

#include "kelidra/outside/image_library/formats.h"

namespace kelidra::img {
namespace {

constexpr int kQuality = 90;

constexpr uint8_t kMark = 0xFF, kStartOfPicture = 0xDA, kCameraNotes = 0xE1;
constexpr std::string_view kNotesTitle("Exif\0\0", 6);
constexpr uint32_t kOrientationTag = 0x112;
constexpr int kUpright = 1, kLastOrientation = 8;

// The entry of the first table in a camera's notes, which count in either byte order.
int OrientationIn(FileBytes notes) {
    const auto number = [&](size_t offset, int size) -> uint32_t {
        if (offset + size > notes.size()) return 0;
        if (notes[0] == 'I') return NumberAt(notes, offset, size);
        uint32_t result = 0;
        for (const uint8_t byte : notes.subspan(offset, size)) result = result << 8 | byte;
        return result;
    };
    const size_t table = number(4, 4);
    for (uint32_t i = 0, count = number(table, 2); i < count; ++i) {
        const size_t entry = table + 2 + 12 * i;
        if (number(entry, 2) == kOrientationTag) return static_cast<int>(number(entry + 8, 2));
    }
    return kUpright;
}

int OrientationOf(FileBytes file) {
    for (size_t i = 2; i + 4 <= file.size() && file[i] == kMark && file[i + 1] != kStartOfPicture;) {
        const size_t size = file[i + 2] << 8 | file[i + 3];
        const FileBytes segment = file.subspan(i + 4, std::min(std::max<size_t>(size, 2) - 2, file.size() - i - 4));
        if (file[i + 1] == kCameraNotes && segment.size() > kNotesTitle.size() &&
            std::ranges::equal(segment.first(kNotesTitle.size()), kNotesTitle))
            return OrientationIn(segment.subspan(kNotesTitle.size()));
        i += 2 + size;
    }
    return kUpright;
}

// Orientations count the ways in which the stored rows and columns can run; from 5 on rows are columns.
Picture Upright(Picture stored, int orientation) {
    if (orientation <= kUpright || orientation > kLastOrientation) return stored;
    const bool swapped = orientation >= 5;
    const bool fromRight = orientation == 2 || orientation == 3 || orientation >= 7;
    const bool fromBottom = orientation == 3 || orientation == 4 || orientation == 6 || orientation == 7;
    Picture result =
        *NewPicture(swapped ? stored.height : stored.width, swapped ? stored.width : stored.height, stored.kind);
    const int step = stored.PixelStep();
    uint8_t* to = result.bytes.data();
    for (int y = 0; y < result.height; ++y) {
        for (int x = 0; x < result.width; ++x) {
            const int column = swapped ? y : x, row = swapped ? x : y;
            const uint8_t* from = stored.Row(fromBottom ? stored.height - 1 - row : row) +
                                  step * (fromRight ? stored.width - 1 - column : column);
            to = std::copy_n(from, step, to);
        }
    }
    return result;
}

}  // namespace

std::optional<Picture> DecodeJpeg(FileBytes file) {
    if (file.size() < 2 || file[0] != 0xFF || file[1] != 0xD8) return {};
    std::optional<Picture> picture;
    std::vector<uint32_t> pixels;
    const bool decoded = host::DecodeJpeg(file, [&](const host::JpegInfo& info) {
        picture = NewPicture(info.width, info.height, info.components == 1 ? ImageKind::Grey : ImageKind::Rgb);
        if (!picture) return host::JpegRows{};
        pixels.resize(static_cast<size_t>(info.width) * info.height);
        return host::JpegRows{pixels.data(), info.width};
    });
    if (!decoded || !picture) return {};

    uint8_t* to = picture->bytes.data();
    for (const uint32_t pixel : pixels) {
        if (picture->kind == ImageKind::Rgb) *to++ = pixel >> 16, *to++ = pixel >> 8;
        *to++ = pixel;
    }
    return Upright(*std::move(picture), OrientationOf(file));
}

std::vector<uint8_t> EncodeJpeg(const Picture& picture) {
    std::vector<uint32_t> pixels(picture.bytes.size() / 4);
    for (size_t i = 0; i < pixels.size(); ++i) pixels[i] = NumberAt(picture.bytes, 4 * i, 4);
    return host::EncodeJpeg({picture.width, picture.height}, pixels.data(), picture.width, kQuality,
                            host::JpegColours::Sharp);
}

}  // namespace kelidra::img
