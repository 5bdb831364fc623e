// BMP: 1, 4 and 8 bits indexed, 24 and 32 bits; those of 4 and 8 bits also in runs.
#include <algorithm>
#include <cstdlib>

#include "kelidra/outside/image_library/formats.h"

namespace kelidra::img {
namespace {

constexpr size_t kFileHeaderSize = 14, kHeaderSize = 54;
enum Offset {
    kFileSize = 2,
    kPixelStart = 10,
    kInfoSize = 14,
    kWidth = 18,
    kHeight = 22,
    kPlanes = 26,
    kBits = 28,
    kCompression = 30,
    kRedMask = 54
};
constexpr uint32_t kPlain = 0, kRunsOf8Bits = 1, kRunsOf4Bits = 2, kBitFields = 3;
enum RunMark { kEndOfRow, kEndOfPicture, kJump };  // after a count of 0; from 3 on it counts single pixels

size_t RowSize(int64_t width, int bits) {
    return (width * bits + 31) / 32 * 4;
}

bool HasPlainPixels(FileBytes file, int bits) {
    const uint32_t compression = NumberAt(file, kCompression, 4);
    if (compression == kPlain) return bits == 1 || bits == 4 || bits == 8 || bits == 24 || bits == 32;
    return compression == kBitFields && bits == 32 && file.size() >= kRedMask + 4 &&
           NumberAt(file, kRedMask, 4) == 0xFF0000;
}

bool IsInRuns(FileBytes file, int bits) {
    const uint32_t compression = NumberAt(file, kCompression, 4);
    return (compression == kRunsOf8Bits && bits == 8) || (compression == kRunsOf4Bits && bits == 4);
}

void TakeRow(const uint8_t* stored, int bits, int width, uint8_t* to) {
    for (int x = 0; x < width; ++x) {
        if (bits > 8) {
            const uint8_t* pixel = stored + x * bits / 8;
            to = std::reverse_copy(pixel, pixel + 3, to);
        } else {
            *to++ = PackedPixel(stored, x, bits);
        }
    }
}

// From the bottom row up. What is jumped over keeps colour 0. False when the runs end before the picture does.
bool TakeRuns(FileBytes runs, int bits, Picture& picture) {
    int x = 0, y = 0;
    const auto put = [&](uint8_t colour) {
        if (x < picture.width && y < picture.height) picture.Row(picture.height - 1 - y)[x++] = colour;
    };
    for (size_t i = 0; i + 2 <= runs.size();) {
        const int count = runs[i++], value = runs[i++];
        if (count > 0) {
            const uint8_t pair[] = {runs[i - 1], runs[i - 1]};  // two pixels of 4 bits, in turn
            for (int k = 0; k < count; ++k) put(PackedPixel(pair, k % 2, bits));
        } else if (value == kEndOfRow) {
            x = 0;
            ++y;
        } else if (value == kEndOfPicture) {
            return true;
        } else if (value == kJump) {
            if (i + 2 > runs.size()) return false;
            x += runs[i++];
            y += runs[i++];
        } else {
            const size_t size = (value * bits + 15) / 16 * 2;
            if (i + size > runs.size()) return false;
            for (int k = 0; k < value; ++k) put(PackedPixel(&runs[i], k, bits));
            i += size;
        }
    }
    return y >= picture.height || (y == picture.height - 1 && x >= picture.width);
}

}  // namespace

std::optional<Picture> DecodeBmp(FileBytes file) {
    if (file.size() < kHeaderSize || file[0] != 'B' || file[1] != 'M') return {};
    const int64_t width = NumberAt(file, kWidth, 4), signedHeight = static_cast<int32_t>(NumberAt(file, kHeight, 4));
    const int64_t height = std::abs(signedHeight);
    const int bits = NumberAt(file, kBits, 2);
    const size_t paletteStart = kFileHeaderSize + NumberAt(file, kInfoSize, 4),
                 pixelStart = NumberAt(file, kPixelStart, 4);
    const bool inRuns = IsInRuns(file, bits) && signedHeight > 0;
    if (paletteStart < kHeaderSize || !(inRuns || HasPlainPixels(file, bits)) ||
        std::max(width, height) > kLargestImageSide)
        return {};
    const size_t rowSize = RowSize(width, bits);
    if (pixelStart + (inRuns ? 0 : rowSize * height) > file.size()) return {};

    std::optional<Picture> picture = NewPicture(width, height, bits > 8 ? ImageKind::Rgb : ImageKind::Indexed);
    if (!picture) return {};
    for (size_t i = 0; i < picture->palette.size() && paletteStart + 4 * i + 4 <= pixelStart; ++i) {
        picture->palette[i] = NumberAt(file, paletteStart + 4 * i, 3);
    }
    if (inRuns) return TakeRuns(file.subspan(pixelStart), bits, *picture) ? std::move(picture) : std::nullopt;
    for (int y = 0; y < height; ++y) {
        TakeRow(&file[pixelStart + y * rowSize], bits, width, picture->Row(signedHeight < 0 ? y : height - 1 - y));
    }
    return picture;
}

std::vector<uint8_t> EncodeBmp(const Picture& picture) {
    const size_t rowSize = RowSize(picture.width, 24);
    std::vector<uint8_t> file = {'B', 'M'};
    file.resize(kHeaderSize + rowSize * picture.height);
    PutNumber(file, kFileSize, 4, file.size());
    PutNumber(file, kPixelStart, 4, kHeaderSize);
    PutNumber(file, kInfoSize, 4, kHeaderSize - kFileHeaderSize);
    PutNumber(file, kWidth, 4, picture.width);
    PutNumber(file, kHeight, 4, picture.height);
    PutNumber(file, kPlanes, 2, 1);
    PutNumber(file, kBits, 2, 24);
    for (int y = 0; y < picture.height; ++y) {
        uint8_t* to = &file[kHeaderSize + (picture.height - 1 - y) * rowSize];
        for (int x = 0; x < picture.width; ++x) to = std::copy_n(picture.Row(y) + 4 * x, 3, to);
    }
    return file;
}

}  // namespace kelidra::img
