#include "cvkwriter/stream/jpeg_records.h"

#include <cstring>
#include <optional>

#include "cvkwriter/stream/errors.h"
#include "platform/files.h"
#include "platform/jpeg.h"
#include "platform/streams.h"

namespace kvo {

namespace {

template <typename T>
T At(const std::string& bytes, size_t offset) {
    T value;
    std::memcpy(&value, bytes.data() + offset, sizeof value);
    return value;
}

}  // namespace

void RFOJpegPlug::WriteBody(BitStream& stream) {
    if (image_) CompressJpeg(stream, *image_, quality_);
}

bool CompressJpeg(BitStream& destination, const Snap& source, int quality) {
    if (source.height < 1) return false;
    const std::vector<uint8_t> jpeg =
        host::EncodeProgressiveJpeg({.width = source.width, .height = source.height, .components = source.components},
                                    source.Row(source.height - 1), -source.rowBytes, quality);
    destination.PutFrom(jpeg.data(), 0, jpeg.size() * 8);
    return !jpeg.empty();
}

std::unique_ptr<Snap> OpenJpegFile(const char* path) {
    const std::unique_ptr<FILE, int (*)(FILE*)> file(host::OpenStream(path, "rb"), fclose);
    return file ? ReadJpegFile(file.get()) : nullptr;
}

std::unique_ptr<Snap> ReadJpegFile(FILE* file) {
    std::vector<uint8_t> bytes;
    for (int byte; (byte = getc(file)) != EOF;) bytes.push_back(uint8_t(byte));
    bool hasOtherComponents = false;
    std::vector<uint32_t> pixels;
    std::unique_ptr<Snap> image;
    const auto place = [&](const host::JpegInfo& info) -> host::JpegRows {
        hasOtherComponents = info.components != 1 && info.components != 3;
        if (hasOtherComponents) return {};
        image = std::make_unique<Snap>(info.width, info.height, info.components);
        pixels.resize(size_t(info.width) * info.height);
        return {pixels.data(), info.width};
    };
    const bool isDecoded = host::DecodeJpeg(bytes, place);
    if (hasOtherComponents) return nullptr;
    if (!isDecoded) throw ErrorX("JPEG lib", "The picture is damaged");

    const uint32_t* pixel = pixels.data();
    for (int y = image->height - 1; y >= 0; --y) {
        uint8_t* out = image->Row(y);
        for (int x = 0; x < image->width; ++x, ++pixel)
            for (int c = 0; c < image->components; ++c) *out++ = uint8_t(*pixel >> (16 - 8 * c));
    }
    return image;
}

std::unique_ptr<Snap> ReadBmpFile(const char* path) {
    const auto file = host::ReadWholeFile(path);
    constexpr size_t kHeaders = 14 + 40;
    if (!file || file->size() < kHeaders || At<uint16_t>(*file, 0) != 0x4D42) return nullptr;
    const size_t start = At<uint32_t>(*file, 10);
    const int32_t width = At<int32_t>(*file, 18), height = At<int32_t>(*file, 22);
    const int bits = At<uint16_t>(*file, 28), components = bits / 8;
    const bool compressed = At<uint32_t>(*file, 30) != 0;
    if (bits <= 8 || bits > 32 || bits % 8 || compressed || width < 1 || height < 1) return nullptr;
    const size_t rowBytes = size_t(width) * components, fileRow = (rowBytes + 3) / 4 * 4;
    // The last row may come without its padding.
    if (start > file->size() || (file->size() - start + fileRow - rowBytes) / fileRow < size_t(height)) return nullptr;

    auto image = std::make_unique<Snap>(width, height, components, rowBytes);
    for (int y = 0; y < height; ++y) {
        std::memcpy(image->Row(y), file->data() + start + y * fileRow, rowBytes);
        if (components == 3)
            for (uint8_t *p = image->Row(y), *end = p + rowBytes; p != end; p += 3) std::swap(p[0], p[2]);
    }
    return image;
}

}  // namespace kvo
