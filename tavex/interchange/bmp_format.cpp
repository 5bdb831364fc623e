#include <bit>

#include "platform/gdi.h"
#include "tavex/interchange/image_formats.h"

static_assert(std::endian::native == std::endian::little, "headers are read as they lie in the file");

namespace {

constexpr uint32_t kFileHeaderSize = 14, kRunLengths8 = 1, kRunLengths4 = 2, kBitFields = 3;
constexpr double kInchesPerMetre = 1 / 0.0254;

struct OldHeader {
    uint32_t size;
    uint16_t width, height, planes, depth;
};

// One component of a pixel, widened to 8 bits.
struct Component {
    uint32_t mask = 0;

    uint32_t Of(uint32_t pixel) const {
        if (!mask) return 0;
        const int shift = std::countr_zero(mask), bits = std::popcount(mask);
        const uint64_t value = (pixel & mask) >> shift;
        return bits == 8 ? uint32_t(value) : uint32_t(value * 255 / ((uint64_t{1} << bits) - 1));
    }
};

struct BmpFile {
    std::span<const uint8_t> bytes;
    int64_t width = 0, height = 0;
    int depth = 0;
    uint32_t compression = 0, pixelOffset = 0;
    bool topDown = false;
    double dotsPerInch = 72;
    uint32_t colours[256] = {};
    Component red{0xFF0000}, green{0xFF00}, blue{0xFF}, alpha;

    template <typename Record>
    bool Get(size_t offset, Record* record, size_t size = sizeof(Record)) const {
        if (offset > bytes.size() || size > bytes.size() - offset) return false;
        std::memcpy(record, &bytes[offset], size);
        return true;
    }

    bool ReadHeader();
    void ReadColours(size_t offset, size_t entrySize, size_t count);
    bool ReadRows(uint32_t* pixels) const;
    bool ReadRuns(uint32_t* pixels) const;
    uint32_t* Row(uint32_t* pixels, int64_t row) const {  // in the order of the file
        return pixels + (topDown ? row : height - 1 - row) * width;
    }
    uint32_t Colour(uint32_t pixel) const {
        const uint32_t opacity = alpha.mask ? alpha.Of(pixel) : 255;
        return opacity << 24 | red.Of(pixel) << 16 | green.Of(pixel) << 8 | blue.Of(pixel);
    }
};

bool BmpFile::ReadHeader() {
    uint32_t headerSize = 0;
    if (!Get(10, &pixelOffset) || !Get(kFileHeaderSize, &headerSize)) return false;
    if (headerSize == sizeof(OldHeader)) {
        OldHeader header;
        if (!Get(kFileHeaderSize, &header)) return false;
        width = header.width, height = header.height, depth = header.depth;
        if (depth <= 8) ReadColours(kFileHeaderSize + headerSize, 3, size_t{1} << depth);
        return IsSensibleImageSize(width, height);
    }
    host::BITMAPINFOHEADER header;
    if (headerSize < sizeof header || !Get(kFileHeaderSize, &header)) return false;
    width = header.biWidth, height = std::abs(int64_t{header.biHeight}), topDown = header.biHeight < 0;
    depth = header.biBitCount, compression = header.biCompression;
    if (header.biXPelsPerMeter > 0) dotsPerInch = header.biXPelsPerMeter / kInchesPerMetre;
    if (depth == 16) red.mask = 0x7C00, green.mask = 0x03E0, blue.mask = 0x001F;
    if (compression == kBitFields) {
        uint32_t masks[4] = {};
        const bool withAlpha = headerSize >= sizeof header + sizeof masks;
        if (!Get(kFileHeaderSize + sizeof header, &masks, withAlpha ? 16 : 12)) return false;
        red.mask = masks[0], green.mask = masks[1], blue.mask = masks[2], alpha.mask = masks[3];
    }
    if (depth <= 8) {
        const size_t all = size_t{1} << depth;
        ReadColours(kFileHeaderSize + headerSize, 4, header.biClrUsed ? std::min<size_t>(header.biClrUsed, all) : all);
    }
    return IsSensibleImageSize(width, height);
}

void BmpFile::ReadColours(size_t offset, size_t entrySize, size_t count) {
    for (size_t i = 0; i < std::min<size_t>(count, 256); ++i) {
        if (!Get(offset + i * entrySize, &colours[i], 3)) return;
    }
    for (uint32_t& colour : colours) colour |= 0xFF000000;
}

bool BmpFile::ReadRows(uint32_t* pixels) const {
    const size_t rowBytes = size_t(width * depth + 31) / 32 * 4;
    if (pixelOffset > bytes.size() || rowBytes * size_t(height) > bytes.size() - pixelOffset) return false;
    for (int64_t y = 0; y < height; ++y) {
        const uint8_t* from = &bytes[pixelOffset + size_t(y) * rowBytes];
        uint32_t* to = Row(pixels, y);
        if (depth <= 8) {
            const int perByte = 8 / depth, mask = (1 << depth) - 1;
            for (int64_t x = 0; x < width; ++x)
                to[x] = colours[from[x / perByte] >> (perByte - 1 - x % perByte) * depth & mask];
            continue;
        }
        const int step = depth / 8;
        for (int64_t x = 0; x < width; ++x, from += step) {
            uint32_t pixel = 0;
            std::memcpy(&pixel, from, size_t(step));
            to[x] = depth == 24 ? pixel | 0xFF000000 : Colour(pixel);
        }
    }
    return true;
}

// Pairs of bytes: a count and a colour, or 0 and the end of a row (0), of the image (1), a jump (2) or a number of
// plain pixels, padded to 16 bits.
bool BmpFile::ReadRuns(uint32_t* pixels) const {
    std::fill_n(pixels, width * height, colours[0]);
    size_t at = pixelOffset;
    int64_t x = 0, y = 0;
    const auto put = [&](uint8_t index) {
        if (x < width && y < height) Row(pixels, y)[x] = colours[index];
        ++x;
    };
    const auto nibble = [](uint8_t byte, int i) { return uint8_t(i % 2 ? byte & 15 : byte >> 4); };
    const bool small = compression == kRunLengths4;
    while (y < height) {
        uint8_t pair[2];
        if (!Get(at, &pair)) return false;
        at += 2;
        if (pair[0]) {
            for (int i = 0; i < pair[0]; ++i) put(small ? nibble(pair[1], i) : pair[1]);
        } else if (pair[1] == 0) {
            x = 0, ++y;
        } else if (pair[1] == 1) {
            break;
        } else if (pair[1] == 2) {
            uint8_t jump[2];
            if (!Get(at, &jump)) return false;
            x += jump[0], y += jump[1], at += 2;
        } else {
            const size_t size = small ? (pair[1] + 1u) / 2 : pair[1];
            uint8_t plain[256];
            if (!Get(at, &plain, size)) return false;
            for (int i = 0; i < pair[1]; ++i) put(small ? nibble(plain[i / 2], i) : plain[i]);
            at += (size + 1) / 2 * 2;
        }
    }
    return true;
}

}  // namespace

bool ReadBmp(std::span<const uint8_t> bytes, ImageVitals& vitals, const PixelPlace& place) {
    BmpFile file{.bytes = bytes};
    if (!file.ReadHeader()) return false;
    const bool runs =
        (file.compression == kRunLengths8 && file.depth == 8) || (file.compression == kRunLengths4 && file.depth == 4);
    const bool fields = file.compression == kBitFields && (file.depth == 16 || file.depth == 32);
    static constexpr int kDepths[] = {1, 4, 8, 16, 24, 32};
    if (!runs && !fields && file.compression != 0) return false;
    if (std::ranges::find(kDepths, file.depth) == std::end(kDepths)) return false;
    vitals.width = int32_t(file.width), vitals.height = int32_t(file.height);
    vitals.dotsPerInch = file.dotsPerInch;
    uint32_t* pixels = place(vitals);
    return !pixels || (runs ? file.ReadRuns(pixels) : file.ReadRows(pixels));
}

std::vector<uint8_t> WriteBmp(const ImagePixels& image) {
    const size_t rowBytes = (size_t(image.width) * 3 + 3) / 4 * 4, pixelBytes = rowBytes * size_t(image.height);
    host::BITMAPINFOHEADER header;
    header.biWidth = image.width, header.biHeight = image.height, header.biBitCount = 24;
    header.biSizeImage = host::DWORD(pixelBytes);
    header.biXPelsPerMeter = header.biYPelsPerMeter = host::LONG(std::lround(image.dotsPerInch * kInchesPerMetre));
    const uint32_t pixelOffset = kFileHeaderSize + sizeof header;
    std::vector<uint8_t> file(pixelOffset + pixelBytes);
    const uint32_t fileSize = uint32_t(file.size());
    file[0] = 'B', file[1] = 'M';
    std::memcpy(&file[2], &fileSize, 4);
    std::memcpy(&file[10], &pixelOffset, 4);
    std::memcpy(&file[kFileHeaderSize], &header, sizeof header);
    for (int32_t y = 0; y < image.height; ++y) {
        uint8_t* out = &file[pixelOffset + size_t(image.height - 1 - y) * rowBytes];
        for (uint32_t pixel : std::span(image.Row(y), size_t(image.width))) {
            *out++ = uint8_t(pixel), *out++ = uint8_t(pixel >> 8), *out++ = uint8_t(pixel >> 16);
        }
    }
    return file;
}
