#include "kelidra/outside/driver_soft/soft_picture.h"

#include "kelidra/engine/images/image_file.h"

namespace kelidra {
namespace {

uint16_t To565(uint32_t colour) {
    return static_cast<uint16_t>((colour >> 8 & 0xF800) | (colour >> 5 & 0x07E0) | (colour >> 3 & 0x001F));
}

// The top bits are repeated below, so that white stays white.
uint32_t From565(uint32_t pixel) {
    const uint32_t redBlue = (pixel & 0xF800) << 8 | (pixel & 0x001F) << 3, green = (pixel & 0x07E0) << 5;
    return redBlue | (redBlue >> 5 & 0x070007) | green | (green >> 6 & 0x000300);
}

// `share` of 256.
uint32_t Mix(uint32_t from, uint32_t to, uint32_t share) {
    const auto channels = [&](uint32_t mask) {
        return ((from & mask) * (256 - share) + (to & mask) * share) >> 8 & mask;
    };
    return channels(0xFF00FF) | channels(0x00FF00);
}

// The two pixels of the source between which a pixel of the target lies.
struct Between {
    int first = 0, second = 0;
    uint32_t share = 0;
};
Between SourceOf(int place, int targetSize, int sourceStart, int sourceSize) {
    const int64_t exact = (2 * int64_t{place} + 1) * sourceSize * 128 / targetSize - 128;
    const auto fixed = static_cast<int>(std::clamp<int64_t>(exact, 0, (sourceSize - 1) * 256));
    return {sourceStart + (fixed >> 8), sourceStart + ((fixed + 255) >> 8), static_cast<uint32_t>(fixed & 255)};
}

}  // namespace

std::optional<SoftPicture> SoftPicture::Blank(int width, int height) {
    if (width < 1 || height < 1 || width > kLargestImageSide || height > kLargestImageSide) return std::nullopt;
    return SoftPicture{width, height, std::vector<uint32_t>(static_cast<size_t>(width) * height)};
}

std::optional<SoftPicture> SoftPicture::FromFile(const char* path) {
    const ImageFile file = path ? ReadImageFileAsBgra(path) : nullptr;
    std::optional<SoftPicture> picture = file ? Blank(file->width, file->height) : std::nullopt;
    if (!picture) return picture;
    const uint8_t *blue = file->channel[0], *green = file->channel[1], *red = file->channel[2];
    for (size_t at = 0; uint32_t & pixel : picture->pixels) {
        pixel = red[at] << 16 | green[at] << 8 | blue[at];
        at += file->pixelStep;
    }
    return picture;
}

void SoftPicture::Blit(const SoftPicture& from, const host::RECT& source, const host::RECT& target) {
    const int left = std::max(source.left, 0), top = std::max(source.top, 0);
    const int sourceWidth = std::min(source.right, from.width) - left,
              sourceHeight = std::min(source.bottom, from.height) - top;
    if (sourceWidth <= 0 || sourceHeight <= 0) return;

    const int firstX = std::max(target.left, 0);
    std::vector<Between> columns;
    for (int x = firstX; x < std::min(target.right, width); ++x)
        columns.push_back(SourceOf(x - target.left, target.right - target.left, left, sourceWidth));
    for (int y = std::max(target.top, 0); y < std::min(target.bottom, height); ++y) {
        const Between rows = SourceOf(y - target.top, target.bottom - target.top, top, sourceHeight);
        const uint32_t *upper = from.Row(rows.first), *lower = from.Row(rows.second);
        for (int x = firstX; const auto& [first, second, share] : columns)
            Row(y)[x++] =
                Mix(Mix(upper[first], upper[second], share), Mix(lower[first], lower[second], share), rows.share);
    }
}

SoftTexture::SoftTexture(const SoftPicture& picture)
    : width(picture.width), height(picture.height), painted(picture.pixels.size()) {
    std::ranges::transform(picture.pixels, painted.begin(), To565);
}

SoftTexture::SoftTexture(const uint16_t* pixels, int width, int height)
    : width(width), height(height), painted(pixels, pixels + static_cast<size_t>(width) * height) {}

R3DLockInfo SoftTexture::Lock() {
    ++locks;
    touched = true;
    return {kFormat565, width, height, width * static_cast<int>(sizeof(uint16_t)), painted.data()};
}

void SoftTexture::SetKey(uint32_t colour) {
    key = To565(colour);
    touched = true;
}

void SoftTexture::Refresh() {
    static uint32_t lastVersion = 0;
    if (!touched) return;
    touched = locks > 0;
    uint32_t differences = texels.empty();
    texels.resize(static_cast<size_t>(Stride()) * (height + 1));
    const int keyPixel = key ? *key : -1;
    for (int y = 0; y <= height; ++y) {
        const uint16_t* from = &painted[static_cast<size_t>(std::min(y, height - 1)) * width];
        uint32_t* to = &texels[static_cast<size_t>(y) * Stride()];
        for (int x = 0; x < width; ++x) {
            const uint32_t texel = From565(from[x]) | (from[x] == keyPixel ? 0 : 0xFF000000);
            differences |= std::exchange(to[x], texel) ^ texel;
        }
        to[width] = to[width - 1];
    }
    if (differences) version = ++lastVersion;
}

}  // namespace kelidra
