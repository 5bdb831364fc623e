// TGA: indexed, grey, 16, 24 and 32 bits, plain or in runs.
#include <algorithm>

#include "kelidra/outside/image_library/formats.h"

namespace kelidra::img {
namespace {

constexpr size_t kHeaderSize = 18;
enum Offset {
    kIdLength,
    kHasMap,
    kType,
    kMapFirst,
    kMapLength = 5,
    kMapBits = 7,
    kWidth = 12,
    kHeight = 14,
    kBits = 16,
    kFlags
};
enum Type { kMapped = 1, kTrueColour = 2, kGrey = 3, kInRuns = 8 };
enum Flag { kEightAlphaBits = 8, kRightFirst = 0x10, kTopFirst = 0x20 };
constexpr size_t kLongestRun = 128;

int BytesFor(int bits) {
    return (bits + 7) / 8;
}

ImageKind KindOf(int type, int bits) {
    if (bits == 8) return type == kMapped ? ImageKind::Indexed : type == kGrey ? ImageKind::Grey : ImageKind::None;
    if (type != kTrueColour) return ImageKind::None;
    return bits == 32 ? ImageKind::Bgra : bits == 24 || bits == 16 || bits == 15 ? ImageKind::Rgb : ImageKind::None;
}

// As 0x00RRGGBB.
uint32_t ColourAt(FileBytes bytes, size_t offset, int size) {
    const uint32_t stored = NumberAt(bytes, offset, std::min(size, 3));
    if (size != 2) return stored;
    const auto widened = [&](int shift) { return (stored >> shift & 31) * 255 / 31; };
    return widened(10) << 16 | widened(5) << 8 | widened(0);
}

// Fewer than the wanted bytes when the file ends early.
std::vector<uint8_t> Unpacked(FileBytes packed, size_t pixelSize, size_t wanted) {
    std::vector<uint8_t> pixels;
    while (pixels.size() < wanted && !packed.empty()) {
        const bool repeats = packed[0] >= kLongestRun;
        const size_t count = packed[0] % kLongestRun + 1, stored = (repeats ? 1 : count) * pixelSize;
        if (packed.size() <= stored) break;
        for (size_t i = repeats ? count : 1; i > 0; --i) pixels.insert(pixels.end(), &packed[1], &packed[1] + stored);
        packed = packed.subspan(1 + stored);
    }
    return pixels;
}

void TakeRow(FileBytes stored, int pixelSize, bool rightFirst, Picture& picture, int y) {
    uint8_t* to = picture.Row(y);
    const int step = picture.PixelStep();
    if (picture.kind != ImageKind::Rgb && !rightFirst) return void(std::copy_n(stored.data(), picture.RowBytes(), to));
    for (int x = 0; x < picture.width; ++x, to += step) {
        const size_t offset = (rightFirst ? picture.width - 1 - x : x) * pixelSize;
        if (picture.kind == ImageKind::Rgb) {
            const uint32_t colour = ColourAt(stored, offset, pixelSize);
            to[0] = colour >> 16, to[1] = colour >> 8, to[2] = colour;
        } else {
            std::copy_n(&stored[offset], step, to);
        }
    }
}

}  // namespace

std::optional<Picture> DecodeTga(FileBytes file) {
    if (file.size() < kHeaderSize || file[kHasMap] > 1) return {};
    const size_t width = NumberAt(file, kWidth, 2), height = NumberAt(file, kHeight, 2);
    const size_t mapFirst = NumberAt(file, kMapFirst, 2), mapLength = file[kHasMap] ? NumberAt(file, kMapLength, 2) : 0;
    const int pixelSize = BytesFor(file[kBits]), entrySize = BytesFor(file[kMapBits]);
    const size_t mapStart = kHeaderSize + file[kIdLength], pixelStart = mapStart + mapLength * entrySize;
    const ImageKind kind = KindOf(file[kType] & ~kInRuns, file[kBits]);
    if (kind == ImageKind::None || pixelStart > file.size()) return {};

    FileBytes stored = file.subspan(pixelStart);
    std::vector<uint8_t> unpacked;
    const size_t rowSize = width * pixelSize;
    if (file[kType] & kInRuns) stored = unpacked = Unpacked(stored, pixelSize, rowSize * height);
    if (stored.size() < rowSize * height) return {};

    std::optional<Picture> picture = NewPicture(width, height, kind);
    if (!picture) return {};
    for (size_t i = 0; i < mapLength && mapFirst + i < picture->palette.size(); ++i) {
        picture->palette[mapFirst + i] = ColourAt(file, mapStart + i * entrySize, entrySize);
    }
    for (size_t y = 0; y < height; ++y) {
        TakeRow(stored.subspan(y * rowSize), pixelSize, file[kFlags] & kRightFirst, *picture,
                file[kFlags] & kTopFirst ? y : height - 1 - y);
    }
    return picture;
}

std::vector<uint8_t> EncodeTga(const Picture& picture) {
    std::vector<uint8_t> file(kHeaderSize + picture.bytes.size());
    file[kType] = kTrueColour;
    PutNumber(file, kWidth, 2, picture.width);
    PutNumber(file, kHeight, 2, picture.height);
    file[kBits] = 32;
    file[kFlags] = kEightAlphaBits | kTopFirst;
    std::ranges::copy(picture.bytes, file.begin() + kHeaderSize);
    return file;
}

}  // namespace kelidra::img
