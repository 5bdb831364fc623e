#include "kelidra/outside/image_library/picture.h"

#include <algorithm>
#include <cmath>

namespace kelidra::img {
namespace {

constexpr int64_t kMostPixels = 128 << 20;

// The pixels of the original that make one pixel of the result, along one axis.
struct Footprint {
    int first = 0;
    std::vector<float> weights;  // their sum is 1
};

std::vector<Footprint> Footprints(int from, int to) {
    const float scale = static_cast<float>(from) / to, reach = std::max(scale, 1.0f);
    std::vector<Footprint> footprints(to);
    for (int i = 0; i < to; ++i) {
        const float centre = (i + 0.5f) * scale - 0.5f;
        const int last = std::min(static_cast<int>(centre + reach), from - 1);
        Footprint& footprint = footprints[i];
        footprint.first = std::max(static_cast<int>(std::ceil(centre - reach)), 0);
        float sum = 0;
        for (int j = footprint.first; j <= last; ++j) {
            sum += footprint.weights.emplace_back(1 - std::abs(j - centre) / reach);
        }
        for (float& weight : footprint.weights) weight /= sum;
    }
    return footprints;
}

// The rows of a footprint, mixed into one.
void MixRows(const Picture& picture, const Footprint& rows, std::vector<float>& mixed) {
    mixed.assign(picture.RowBytes(), 0);
    for (int y = rows.first; const float weight : rows.weights) {
        const uint8_t* row = picture.Row(y++);
        for (size_t i = 0; i < mixed.size(); ++i) mixed[i] += weight * row[i];
    }
}

std::array<uint8_t, 4> BgraAt(const Picture& picture, const uint8_t* pixel) {
    if (picture.kind == ImageKind::Grey) return {pixel[0], pixel[0], pixel[0], 255};
    if (picture.kind == ImageKind::Rgb) return {pixel[2], pixel[1], pixel[0], 255};
    const uint32_t colour = picture.palette[pixel[0]];
    return {static_cast<uint8_t>(colour), static_cast<uint8_t>(colour >> 8), static_cast<uint8_t>(colour >> 16), 255};
}

}  // namespace

int Picture::PixelStep() const {
    switch (kind) {
        case ImageKind::Indexed:
        case ImageKind::Grey: return 1;
        case ImageKind::Rgb: return 3;
        case ImageKind::Bgra: return 4;
        default: return 0;
    }
}

std::optional<Picture> NewPicture(int64_t width, int64_t height, ImageKind kind) {
    if (std::min(width, height) <= 0 || std::max(width, height) > kLargestImageSide) return {};
    Picture picture{static_cast<int>(width), static_cast<int>(height), kind};
    if (width * height > kMostPixels || picture.PixelStep() == 0) return {};
    picture.bytes.resize(picture.RowBytes() * height);
    return picture;
}

Picture AsBgra(const Picture& picture) {
    if (picture.kind == ImageKind::Bgra) return picture;
    Picture result = *NewPicture(picture.width, picture.height, ImageKind::Bgra);
    const size_t step = picture.PixelStep();
    uint8_t* to = result.bytes.data();
    for (size_t i = 0; i < picture.bytes.size(); i += step) {
        to = std::ranges::copy(BgraAt(picture, &picture.bytes[i]), to).out;
    }
    return result;
}

std::optional<Picture> Resized(const Picture& picture, int width, int height) {
    if (picture.kind == ImageKind::Indexed) return Resized(AsBgra(picture), width, height);
    std::optional<Picture> result = NewPicture(width, height, picture.kind);
    if (!result) return {};

    const int step = picture.PixelStep();
    const std::vector<Footprint> columns = Footprints(picture.width, width);
    uint8_t* to = result->bytes.data();
    std::vector<float> mixed;
    for (const Footprint& rows : Footprints(picture.height, height)) {
        MixRows(picture, rows, mixed);
        for (const Footprint& column : columns) {
            for (int channel = 0; channel < step; ++channel) {
                float sum = 0.5f;
                for (int x = column.first; const float weight : column.weights)
                    sum += weight * mixed[x++ * step + channel];
                *to++ = static_cast<uint8_t>(std::clamp(sum, 0.0f, 255.0f));
            }
        }
    }
    return result;
}

}  // namespace kelidra::img
