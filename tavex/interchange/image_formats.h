// The formats of image files. All of them are read whole from memory: a damaged or hostile file ends with a message and
// never with more than the bytes it has.
#pragma once

#include <cstdint>
#include <functional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "macshim/toolbox_types.h"

// What a file says about its image.
struct ImageVitals {
    int32_t width = 0, height = 0;
    OSType fileType = 0;
    double dotsPerInch = 72;
};

// Rows of 0xAARRGGBB, the top one first, without gaps. Alpha runs from 0 = clear to 255 = opaque.
struct ImagePixels {
    const uint32_t* pixels = nullptr;
    int32_t width = 0, height = 0;
    double dotsPerInch = 72;
    bool hasAlpha = false;

    const uint32_t* Row(int32_t y) const { return pixels + size_t(y) * width; }
};

// Gets the size and gives the place for the pixels; null ends the reading there, which is no failure.
using PixelPlace = std::function<uint32_t*(const ImageVitals& vitals)>;

constexpr OSType kBumpMapFile = '.bMp';

struct ImageFormat {
    OSType type;
    std::string_view name;
    std::vector<std::string> extensions;  // the first is the usual one
    bool (*recognises)(std::span<const uint8_t> file);
    bool (*read)(std::span<const uint8_t> file, ImageVitals& vitals, const PixelPlace& place);
    std::vector<uint8_t> (*write)(const ImagePixels& image);  // empty when it fails
    bool keepsAlpha = false;                                  // in what it writes
};

std::span<const ImageFormat> ImageFormats();
const ImageFormat* ImageFormatOfFile(std::span<const uint8_t> file, std::string_view path = {});
const ImageFormat* ImageFormatOfExtension(std::string_view path);

// Of the sides of an image, and of the memory that one may take: a few damaged bytes must not ask for all there is.
constexpr bool IsSensibleImageSize(int64_t width, int64_t height) {
    return width >= 1 && height >= 1 && width <= 32767 && height <= 32767 && width * height <= int64_t{1} << 28;
}

bool ReadJpeg(std::span<const uint8_t> file, ImageVitals& vitals, const PixelPlace& place);
bool ReadPng(std::span<const uint8_t> file, ImageVitals& vitals, const PixelPlace& place);
bool ReadTiff(std::span<const uint8_t> file, ImageVitals& vitals, const PixelPlace& place);
bool ReadBmp(std::span<const uint8_t> file, ImageVitals& vitals, const PixelPlace& place);
bool ReadPict(std::span<const uint8_t> file, ImageVitals& vitals, const PixelPlace& place);
std::vector<uint8_t> WriteJpeg(const ImagePixels& image);
std::vector<uint8_t> WritePng(const ImagePixels& image);
std::vector<uint8_t> WriteTiff(const ImagePixels& image);
std::vector<uint8_t> WriteBmp(const ImagePixels& image);
std::vector<uint8_t> WritePict(const ImagePixels& image);
bool IsPict(std::span<const uint8_t> file);
