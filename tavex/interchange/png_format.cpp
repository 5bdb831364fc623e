#include <png.h>
#include <zlib.h>

#include "tavex/interchange/image_formats.h"

namespace {

constexpr double kInchesPerMetre = 1 / 0.0254;
constexpr size_t kSignatureSize = 8, kHeaderChunkSize = 25;  // where other chunks begin

uint32_t ReadBig(const uint8_t* bytes) {
    return uint32_t(bytes[0]) << 24 | uint32_t(bytes[1]) << 16 | uint32_t(bytes[2]) << 8 | bytes[3];
}

void AppendBig(std::vector<uint8_t>& out, uint32_t value) {
    for (int shift = 24; shift >= 0; shift -= 8) out.push_back(uint8_t(value >> shift));
}

// The simple interface of the library knows nothing of the chunk with the resolution.
double Resolution(std::span<const uint8_t> file) {
    size_t at = kSignatureSize;
    while (at + 12 <= file.size()) {
        const uint32_t size = ReadBig(&file[at]);
        if (size > file.size() - at - 12 || std::memcmp(&file[at + 4], "IDAT", 4) == 0) break;
        if (std::memcmp(&file[at + 4], "pHYs", 4) == 0 && size == 9 && file[at + 16] == 1 && ReadBig(&file[at + 8]) > 0)
            return ReadBig(&file[at + 8]) / kInchesPerMetre;
        at += size + 12;
    }
    return 72;
}

std::vector<uint8_t> ResolutionChunk(double dotsPerInch) {
    const auto dots = uint32_t(std::lround(dotsPerInch * kInchesPerMetre));
    std::vector<uint8_t> chunk;
    AppendBig(chunk, 9);
    for (char letter : {'p', 'H', 'Y', 's'}) chunk.push_back(uint8_t(letter));
    AppendBig(chunk, dots);
    AppendBig(chunk, dots);
    chunk.push_back(1);  // the unit is the metre
    AppendBig(chunk, uint32_t(crc32(0, &chunk[4], uInt(chunk.size() - 4))));
    return chunk;
}

}  // namespace

bool ReadPng(std::span<const uint8_t> file, ImageVitals& vitals, const PixelPlace& place) {
    png_image image = {};
    image.version = PNG_IMAGE_VERSION;
    if (!png_image_begin_read_from_memory(&image, file.data(), file.size())) return false;
    image.format = PNG_FORMAT_BGRA;
    vitals.width = int32_t(image.width), vitals.height = int32_t(image.height);
    vitals.dotsPerInch = Resolution(file);
    const bool sensible = IsSensibleImageSize(image.width, image.height);
    uint32_t* pixels = sensible ? place(vitals) : nullptr;
    const bool good = sensible && (!pixels || png_image_finish_read(&image, nullptr, pixels, 0, nullptr));
    png_image_free(&image);
    return good;
}

std::vector<uint8_t> WritePng(const ImagePixels& image) {
    png_image header = {};
    header.version = PNG_IMAGE_VERSION;
    header.width = png_uint_32(image.width), header.height = png_uint_32(image.height);
    header.format = PNG_FORMAT_BGRA;
    std::vector<uint8_t> opaque;
    const void* pixels = image.pixels;
    if (!image.hasAlpha) {
        header.format = PNG_FORMAT_BGR;
        const std::span all(image.pixels, size_t(image.width) * image.height);
        opaque.reserve(all.size() * 3);
        for (uint32_t pixel : all)
            opaque.insert(opaque.end(), {uint8_t(pixel), uint8_t(pixel >> 8), uint8_t(pixel >> 16)});
        pixels = opaque.data();
    }
    std::vector<uint8_t> file(PNG_IMAGE_PNG_SIZE_MAX(header));
    png_alloc_size_t size = file.size();
    if (!png_image_write_to_memory(&header, file.data(), &size, 0, pixels, 0, nullptr)) return {};
    file.resize(size);
    const std::vector<uint8_t> resolution = ResolutionChunk(image.dotsPerInch);
    file.insert(file.begin() + kSignatureSize + kHeaderChunkSize, resolution.begin(), resolution.end());
    return file;
}
