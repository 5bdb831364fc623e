// PCX: three planes of 8 bits (red, green, blue), one (indexed or grey), or up to 16 colours in 1 to 4 planes.
#include <algorithm>

#include "kelidra/outside/image_library/formats.h"

namespace kelidra::img {
namespace {

constexpr size_t kHeaderSize = 128;
enum Offset {
    kMaker,
    kVersion,
    kEncoding,
    kBits,
    kLeft,
    kTop = 6,
    kRight = 8,
    kBottom = 10,
    kSmallPalette = 16,
    kPlanes = 65,
    kLineSize,
    kPaletteKind = 68
};
constexpr uint8_t kMakerCode = 10, kNewestVersion = 5, kInRuns = 1;
constexpr uint8_t kRunMark = 0xC0, kLongestRun = 63;
constexpr uint8_t kPaletteMark = 12;
constexpr size_t kPaletteSize = 1 + 256 * 3;  // at the end of the file

// Fewer than the wanted bytes when the file ends early.
std::vector<uint8_t> Unpacked(FileBytes packed, size_t wanted) {
    std::vector<uint8_t> bytes;
    for (size_t i = 0; bytes.size() < wanted && i < packed.size(); ++i) {
        const int count = packed[i] >= kRunMark ? packed[i++] - kRunMark : 1;
        if (i < packed.size()) bytes.insert(bytes.end(), count, packed[i]);
    }
    return bytes;
}

void AppendPacked(std::vector<uint8_t>& file, FileBytes line) {
    for (size_t i = 0, count; i < line.size(); i += count) {
        for (count = 1; count < kLongestRun && i + count < line.size() && line[i + count] == line[i];) ++count;
        if (count > 1 || line[i] >= kRunMark) file.push_back(kRunMark + count);
        file.push_back(line[i]);
    }
}

// A picture without a palette, or with the plain ramp, stays grey.
void TakePalette(FileBytes file, Picture& picture) {
    if (file.size() < kHeaderSize + kPaletteSize || file[file.size() - kPaletteSize] != kPaletteMark) return;
    const uint8_t* colour = &file[file.size() - kPaletteSize + 1];
    for (uint32_t i = 0; i < picture.palette.size(); ++i, colour += 3) {
        picture.palette[i] = colour[0] << 16 | colour[1] << 8 | colour[2];
        if (picture.palette[i] != i * 0x010101) picture.kind = ImageKind::Indexed;
    }
}

// Of up to 16 colours, which stand in the header. Two are always black and white.
void TakeSmallPalette(FileBytes file, int colours, Picture& picture) {
    if (colours == 2) {
        picture.palette[1] = 0xFFFFFF;
        return;
    }
    const uint8_t* colour = &file[kSmallPalette];
    for (int i = 0; i < colours; ++i, colour += 3) picture.palette[i] = colour[0] << 16 | colour[1] << 8 | colour[2];
}

ImageKind KindOf(int bits, int planes) {
    if (bits == 8) return planes == 1 ? ImageKind::Grey : planes == 3 ? ImageKind::Rgb : ImageKind::None;
    const bool small = (bits == 1 || bits == 2 || bits == 4) && planes > 0 && bits * planes <= 4;
    return small ? ImageKind::Indexed : ImageKind::None;
}

}  // namespace

std::optional<Picture> DecodePcx(FileBytes file) {
    if (file.size() < kHeaderSize || file[kMaker] != kMakerCode) return {};
    const auto number = [&](Offset offset) { return static_cast<int>(NumberAt(file, offset, 2)); };
    const int width = number(kRight) - number(kLeft) + 1, height = number(kBottom) - number(kTop) + 1;
    const int bits = file[kBits], planes = file[kPlanes], lineSize = number(kLineSize);
    const ImageKind kind = KindOf(bits, planes);
    if (height <= 0 || lineSize * 8 < width * bits || kind == ImageKind::None) return {};

    FileBytes stored = file.subspan(kHeaderSize);
    std::vector<uint8_t> unpacked;
    const size_t wanted = static_cast<size_t>(lineSize) * planes * height;
    if (file[kEncoding] == kInRuns) stored = unpacked = Unpacked(stored, wanted);
    if (stored.size() < wanted) return {};

    std::optional<Picture> picture = NewPicture(width, height, kind);
    if (!picture) return {};
    const uint8_t* line = stored.data();
    for (int y = 0; y < height; ++y) {
        for (int plane = 0; plane < planes; ++plane, line += lineSize) {
            uint8_t* to = picture->Row(y);
            for (int x = 0; x < width; ++x) {
                const uint8_t value = PackedPixel(line, x, bits);
                if (bits == 8) {
                    to[x * planes + plane] = value;
                } else {
                    to[x] |= value << plane * bits;
                }
            }
        }
    }
    if (kind == ImageKind::Grey) TakePalette(file, *picture);
    if (kind == ImageKind::Indexed) TakeSmallPalette(file, 1 << bits * planes, *picture);
    return picture;
}

std::vector<uint8_t> EncodePcx(const Picture& picture) {
    std::vector<uint8_t> line(picture.width + picture.width % 2);
    std::vector<uint8_t> file = {kMakerCode, kNewestVersion, kInRuns, 8};
    file.resize(kHeaderSize);
    PutNumber(file, kRight, 2, picture.width - 1);
    PutNumber(file, kBottom, 2, picture.height - 1);
    file[kPlanes] = 3;
    PutNumber(file, kLineSize, 2, line.size());
    file[kPaletteKind] = 1;
    for (int y = 0; y < picture.height; ++y) {
        for (const int channel : {2, 1, 0}) {
            for (int x = 0; x < picture.width; ++x) line[x] = picture.Row(y)[x * 4 + channel];
            AppendPacked(file, line);
        }
    }
    return file;
}

}  // namespace kelidra::img
