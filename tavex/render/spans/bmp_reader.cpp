#include "tavex/render/spans/bmp_reader.h"

#include <bit>

#include "tavex/base/vlcore/PublicAPI/file.h"

static_assert(std::endian::native == std::endian::little, "the headers are read as they lie in the file");

static bool ReadExactly(TVLFile& file, void* buffer, uint32_t size) {
    uint32_t count = 0;
    return file.Read(buffer, size, count) && count == size;
}

std::unique_ptr<TVLImage> ReadBmpImage(const TVLFilePath& path) {
    constexpr uint32_t kFromStart = 0;
    constexpr int32_t kLargestSide = 16384;

    TVLFile file(path);
    uint8_t fileHeader[14];  // "BM", file size, two reserved words, offset of the pixels
    host::BITMAPINFOHEADER header;
    if (!file.Open(VLOpenMode::Read) || !ReadExactly(file, fileHeader, sizeof fileHeader) || fileHeader[0] != 'B' ||
        fileHeader[1] != 'M' || !ReadExactly(file, &header, sizeof header)) {
        return nullptr;
    }
    uint32_t pixelOffset;
    std::memcpy(&pixelOffset, &fileHeader[10], sizeof pixelOffset);

    const bool topDown = header.biHeight < 0;
    const int64_t width = header.biWidth, height = std::abs(int64_t{header.biHeight});
    const int depth = header.biBitCount;
    const bool knownDepth = depth == 1 || depth == 8 || depth == 16 || depth == 24 || depth == 32;
    constexpr uint32_t kWithMasks = 3;  // how many programs write 32 bits, in the usual order all the same
    const bool isPlain = header.biCompression == 0 || (header.biCompression == kWithMasks && depth == 32);
    if (!knownDepth || !isPlain || width < 1 || height < 1 || width > kLargestSide || height > kLargestSide) {
        return nullptr;
    }

    auto image = std::make_unique<TVLImage>(int32_t(width), int32_t(height), depth, topDown, VLImageMemory::Plain);
    if (!image->IsValid()) return nullptr;

    const std::span<host::RGBQUAD> colors = image->ColorTable();
    if (!colors.empty()) {
        const size_t used = header.biClrUsed ? header.biClrUsed : colors.size();
        const uint32_t size = uint32_t(std::min(used, colors.size()) * sizeof(host::RGBQUAD));
        if (!file.Seek(int32_t(sizeof fileHeader + header.biSize), kFromStart) ||
            !ReadExactly(file, colors.data(), size)) {
            return nullptr;
        }
    }
    const TVLPixelMap& pixels = image->PixelMap();
    if (!file.Seek(int32_t(pixelOffset), kFromStart) ||
        !ReadExactly(file, pixels.base, uint32_t(pixels.rowBytes * height))) {
        return nullptr;
    }
    return image;
}
