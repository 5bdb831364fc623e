#include "tools/mkavatars/kit/picture.h"

#include <png.h>

#include <stdexcept>

#include "tools/mkavatars/kit/bytes.h"

namespace {

// Blue in the lowest byte, alpha in the highest.
std::vector<uint32_t> Packed(const Picture& picture) {
    const auto byte = [](double value) { return uint32_t(std::clamp(value, 0.0, 1.0) * 255 + 0.5); };
    std::vector<uint32_t> pixels;
    pixels.reserve(picture.texels.size());
    for (const auto& [colour, alpha] : picture.texels)
        pixels.push_back(byte(alpha) << 24 | byte(colour.x) << 16 | byte(colour.y) << 8 | byte(colour.z));
    return pixels;
}

// Runs of equal pixels and runs of different ones, each with its length in front.
void PackRow(std::string& file, const uint32_t* pixel, const uint32_t* end, size_t bytesPerPixel) {
    constexpr int kLongestRun = 128, kRepeated = 0x80;
    while (pixel != end) {
        const auto repeatsAt = [&](int i) { return pixel + i + 1 < end && pixel[i] == pixel[i + 1]; };
        const bool repeats = repeatsAt(0);
        int length = 1;
        while (length < kLongestRun && pixel + length < end && (repeats ? repeatsAt(length - 1) : !repeatsAt(length)))
            ++length;
        file += char((length - 1) | (repeats ? kRepeated : 0));
        for (int i = 0; i < (repeats ? 1 : length); ++i)
            for (size_t byte = 0; byte < bytesPerPixel; ++byte) file += char(pixel[i] >> 8 * byte);
        pixel += length;
    }
}

}  // namespace

Colour ColourOf(const std::string& hexadecimal) {
    const int value = std::stoi(hexadecimal, nullptr, 16);
    return Colour{double(value >> 16), double(value >> 8 & 255), double(value & 255)} / 255;
}

Picture::Picture(int width, int height, const Texel& fill)
    : width(width), height(height), texels(size_t(width * height), fill) {}

Picture::Picture(int width, int height, const std::function<Texel(int, int)>& paint) : width(width), height(height) {
    texels.reserve(size_t(width * height));
    for (int y = 0; y < height; ++y)
        for (int x = 0; x < width; ++x) texels.push_back(paint(x, y));
}

Colour Picture::Sample(double u, double v) const {
    const double x = std::clamp(u * width - 0.5, 0.0, width - 1.001),
                 y = std::clamp(v * height - 0.5, 0.0, height - 1.001);
    const int left = int(x), top = int(y);
    const auto row = [&](int r) { return Mix(At(left, r).colour, At(left + 1, r).colour, x - left); };
    return Mix(row(top), row(top + 1), y - top);
}

void Picture::Lay(const Picture& over, int left, int top) {
    for (int y = std::max(0, -top); y < std::min(over.height, height - top); ++y) {
        for (int x = std::max(0, -left); x < std::min(over.width, width - left); ++x) {
            const Texel& above = over.At(x, y);
            if (above.alpha == 0) continue;
            Texel& below = At(left + x, top + y);
            below.alpha = Mix(below.alpha, 1.0, above.alpha);
            below.colour = Mix(below.colour, above.colour, above.alpha / below.alpha);
        }
    }
}

void Picture::MakeOpaque() {
    for (Texel& texel : texels) texel.alpha = 1;
}

void Picture::Multiply(const Colour& tint) {
    for (Texel& texel : texels) texel.colour = Times(texel.colour, tint);
}

void Picture::Multiply(const Picture& pattern) {
    if (pattern.texels.size() != texels.size()) return;
    for (size_t i = 0; i < texels.size(); ++i) texels[i].colour = Times(texels[i].colour, pattern.texels[i].colour);
}

std::string TgaOf(const Picture& picture) {
    constexpr int kPackedColours = 10, kTopRowFirst = 0x20;
    const std::vector<uint32_t> pixels = Packed(picture);
    const int alphaBits = std::ranges::all_of(pixels, [](uint32_t pixel) { return pixel >> 24 == 255; }) ? 0 : 8;
    Bytes file;
    file.Short(0).Byte(kPackedColours).Text(std::string(9, '\0')).Short(picture.width).Short(picture.height);
    file.Byte(24 + alphaBits).Byte(kTopRowFirst | alphaBits);
    for (const uint32_t* row = pixels.data(); row != pixels.data() + pixels.size(); row += picture.width)
        PackRow(file.data, row, row + picture.width, alphaBits ? 4 : 3);
    return file.data;
}

void SavePng(const std::filesystem::path& path, const Picture& picture) {
    png_image image = {};
    image.version = PNG_IMAGE_VERSION;
    image.width = uint32_t(picture.width);
    image.height = uint32_t(picture.height);
    image.format = PNG_FORMAT_BGRA;
    if (!png_image_write_to_file(&image, path.c_str(), 0, Packed(picture).data(), 0, nullptr))
        throw std::runtime_error("cannot write " + path.string());
}
