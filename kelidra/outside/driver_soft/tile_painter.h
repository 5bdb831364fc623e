// Paints one tile of the screen: first it finds the nearest triangle at each sample, then it colours only what is seen.
#pragma once

#include <array>
#include <span>

#include "kelidra/outside/driver_soft/soft_picture.h"

namespace kelidra {

struct SoftTriangle {
    struct Corner {
        float x = 0, y = 0;  // pixels
        float inverseZ = 0;  // even across the screen, unlike the depth: the larger is the nearer
        float u = 0, v = 0;
    };
    enum Flag : uint32_t { kKeyed = 1, kBilinear = 2 };
    static constexpr int kGlowShift = 8;  // above the flags: 256ths of a texture's own brightness, on top

    // What it looks like: equal bytes give equal pixels.
    struct Look {
        std::array<Corner, 3> corners;
        uint32_t colour = 0;
        uint32_t textureVersion = 0;
        uint32_t flags = 0;
    } look;
    const SoftTexture* texture = nullptr;
    host::RECT box;  // the pixels that it may touch
};

class TilePainter {
  public:
    static constexpr int kWidth = 128, kHeight = 32, kMostSamples = 2;

    // `samples` along each side of a pixel. `listed` are the places of those triangles that may touch the tile.
    void Paint(std::span<const SoftTriangle> triangles, std::span<const uint32_t> listed, uint32_t background,
               const host::RECT& tile, int samples, SoftPicture& picture);

    // A value that is even across the tile, at the middles of its samples.
    struct Plane {
        float origin = 0, stepX = 0, stepY = 0;
        float At(int x, int y) const { return origin + stepX * static_cast<float>(x) + stepY * static_cast<float>(y); }
    };
    struct Shading {
        uint32_t colour = 0, glow = 0;
        const SoftTexture* texture = nullptr;
        bool keyed = false, bilinear = false, repeats = false;
        Plane inverseZ, u, v;        // u and v: in 256ths of a texel, times inverseZ
        float lastU = 0, lastV = 0;  // the middle of the last texel
    };

  private:
    static constexpr int kStride = kWidth * kMostSamples + 4;  // rows are worked on in fours

    void Cover(const SoftTriangle& triangle);
    void CoverSpan(int y, int left, int right);
    void ShadeRow(int y, uint32_t* out) const;

    host::RECT tile;
    int samples = 1;
    std::vector<Shading> shadings;  // 0: the background
    alignas(16) float nearest[kHeight * kMostSamples][kStride];
    alignas(16) int32_t seen[kHeight * kMostSamples][kStride];  // into `shadings`
    alignas(16) uint32_t shaded[kMostSamples][kStride];
};

}  // namespace kelidra
