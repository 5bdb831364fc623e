#include "platform/desktop/clipboard_pictures.h"

#include <png.h>

#include "platform/gdi.h"

namespace host {

namespace {

constexpr int64_t kLongestSide = 16384;

bool IsSensible(int64_t width, int64_t height) {
    return width > 0 && height > 0 && width <= kLongestSide && height <= kLongestSide;
}

size_t RowBytes(const BITMAPINFOHEADER& header) {
    return (size_t(header.biWidth) * header.biBitCount + 31) / 32 * 4;
}

size_t BytesBeforePixels(const BITMAPINFOHEADER& header) {
    const size_t colours = header.biClrUsed ? header.biClrUsed : header.biBitCount <= 8 ? 1u << header.biBitCount : 0;
    return header.biSize + 4 * colours;
}

// The fourth byte of a pixel says how much it covers, unless it is left empty everywhere.
bool HasAlpha(std::string_view dib, const BITMAPINFOHEADER& header) {
    if (header.biBitCount != 32) return false;
    for (size_t i = BytesBeforePixels(header) + 3; i < dib.size(); i += 4)
        if (dib[i]) return true;
    return false;
}

// The drawing layer knows every kind of bitmap. Bytes: blue, green, red, alpha if wanted; the top row first.
std::vector<uint8_t> PixelsOf(std::string_view dib, const BITMAPINFOHEADER& header, int height, size_t bytes) {
    BITMAPINFO wanted{};
    wanted.bmiHeader.biWidth = header.biWidth;
    wanted.bmiHeader.biHeight = -height;
    wanted.bmiHeader.biBitCount = 32;
    void* drawn = nullptr;
    const HBITMAP bitmap = CreateDIBSection(nullptr, &wanted, DIB_RGB_COLORS, &drawn);
    if (!bitmap) return {};
    const HDC dc = CreateCompatibleDC(nullptr);
    const HBITMAP before = SelectObject(dc, bitmap);
    StretchDIBits(dc, 0, 0, header.biWidth, height, 0, 0, header.biWidth, height,
                  dib.data() + BytesBeforePixels(header), reinterpret_cast<const BITMAPINFO*>(dib.data()),
                  DIB_RGB_COLORS, SRCCOPY);
    std::vector<uint8_t> pixels(size_t(header.biWidth) * height * bytes);
    for (size_t i = 0; i < pixels.size() / bytes; ++i)
        std::memcpy(&pixels[bytes * i], static_cast<uint32_t*>(drawn) + i, bytes);
    SelectObject(dc, before);
    DeleteDC(dc);
    DeleteObject(bitmap);
    return pixels;
}

}  // namespace

std::string PngFromDib(std::string_view dib) {
    BITMAPINFOHEADER header;
    if (dib.size() < sizeof header) return {};
    std::memcpy(&header, dib.data(), sizeof header);
    const int64_t height = std::abs(int64_t(header.biHeight));
    if (!IsSensible(header.biWidth, height) || dib.size() < BytesBeforePixels(header) + RowBytes(header) * height)
        return {};
    const bool hasAlpha = HasAlpha(dib, header);
    const std::vector<uint8_t> pixels = PixelsOf(dib, header, int(height), hasAlpha ? 4 : 3);
    if (pixels.empty()) return {};

    png_image image{.version = PNG_IMAGE_VERSION,
                    .width = png_uint_32(header.biWidth),
                    .height = png_uint_32(height),
                    .format = png_uint_32(hasAlpha ? PNG_FORMAT_BGRA : PNG_FORMAT_BGR),
                    .flags = PNG_IMAGE_FLAG_FAST};
    png_alloc_size_t size = PNG_IMAGE_PNG_SIZE_MAX(image);
    std::string png(size, '\0');
    png.resize(png_image_write_to_memory(&image, png.data(), &size, false, pixels.data(), 0, nullptr) ? size : 0);
    return png;
}

std::string DibFromPng(std::string_view png) {
    png_image image{.version = PNG_IMAGE_VERSION};
    if (png.empty() || !png_image_begin_read_from_memory(&image, png.data(), png.size())) return {};
    if (!IsSensible(image.width, image.height)) return png_image_free(&image), "";

    BITMAPINFOHEADER header;
    header.biWidth = LONG(image.width);
    header.biHeight = LONG(image.height);
    header.biBitCount = 24;
    header.biSizeImage = DWORD(RowBytes(header) * image.height);
    std::string dib(sizeof header + header.biSizeImage, '\0');
    std::memcpy(dib.data(), &header, sizeof header);
    image.format = PNG_FORMAT_BGR;
    const png_color white{255, 255, 255};
    const auto upwards = -png_int_32(RowBytes(header));
    return png_image_finish_read(&image, &white, &dib[sizeof header], upwards, nullptr) ? dib : "";
}

}  // namespace host
