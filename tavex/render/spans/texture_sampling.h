// Texture coordinates along a span and the texels they name, for the shaders of all textured fillers.
#pragma once

#include "tavex/render/spans/polygon_setup.h"
#include "tavex/render/spans/span_rows.h"
#include "tavex/render/spans/textured_span_drawer.h"

// The upper five bits of the channels of a texel.
struct FiveBits {
    uint32_t red, green, blue;
};

template <int textureDepth>
FiveBits CutTexel(uint32_t texel) {
    if constexpr (textureDepth == 32)
        return {texel >> 19 & 31, texel >> 11 & 31, texel >> 3 & 31};
    else
        return {texel >> 10 & 31, texel >> 5 & 31, texel & 31};
}

enum class Sampling { Wrap, Clamp, WrapBilinear };

// One repetition of the texture is 2^25. With perspective the exact coordinates are computed every 16 pixels.
template <bool perspective>
class TextureWalk {
  public:
    explicit TextureWalk(const TVLSpanDrawer& drawer) : drawer(drawer) {}

    void StartSpan(int row, int x) {
        const int dx = x - drawer.originX, dy = row - drawer.originY;
        if constexpr (perspective) {
            const auto &origin = drawer.placeOrigin, &stepX = drawer.placeStepX, &stepY = drawer.placeStepY;
            z = origin.z + dx * stepX.z + dy * stepY.z;
            uz = origin.u + dx * stepX.u + dy * stepY.u;
            vz = origin.v + dx * stepX.v + dy * stepY.v;
            Divide(u, v);
        } else {
            u = drawer.uOrigin + dx * drawer.uStepX + dy * drawer.uStepY;
            v = drawer.vOrigin + dx * drawer.vStepX + dy * drawer.vStepY;
            stepU = drawer.uStepX;
            stepV = drawer.vStepX;
        }
    }

    // Prepares the next stretch of the span and answers its end.
    int StartRun(int x, int end) {
        if constexpr (!perspective) return end;
        // Where the span ends, its last pixel is looked up: beyond it the polygon may reach the horizon.
        constexpr int kRun = 16;
        const int length = end - x > kRun ? kRun : end - x - 1;
        if (length == 0) return end;

        z += length * drawer.placeStepX.z;
        uz += length * drawer.placeStepX.u;
        vz += length * drawer.placeStepX.v;
        uint32_t nextU, nextV;
        Divide(nextU, nextV);
        // The steps lead from the coordinates reached so far, so that rounding errors do not add up.
        static constexpr auto kShares = [] {
            std::array<float, kRun + 1> shares{};
            for (int i = 1; i <= kRun; ++i) shares[i] = 1.0f / float(i);
            return shares;
        }();
        const float share = kShares[length];
        const auto step = [share](uint32_t from, uint32_t to) {
            return uint32_t(int32_t(float(int32_t(to - from)) * share));
        };
        stepU = step(u, nextU);
        stepV = step(v, nextV);
        return length == kRun ? x + kRun : end;
    }

    void Step() {
        u += stepU;
        v += stepV;
    }

    // The coordinates of the next four pixels, and over them.
    std::array<UInt4, 2> StepFour() {
        const std::array<UInt4, 2> four = {u + kFour * stepU, v + kFour * stepV};
        u += 4 * stepU;
        v += 4 * stepV;
        return four;
    }

    uint32_t u = 0, v = 0;

  private:
    void Divide(uint32_t& toU, uint32_t& toV) const {
        const float scale = kColourOne / z;
        toU = WrapToFixed(uz * scale);
        toV = WrapToFixed(vz * scale);
    }

    const TVLSpanDrawer& drawer;
    uint32_t stepU = 0, stepV = 0;
    float z = 0, uz = 0, vz = 0;
};

// Reads the texels of a texture, one 32-bit word each.
template <Sampling sampling>
class TextureSampler {
  public:
    explicit TextureSampler(const TVLTexturedSpanDrawer& drawer)
        : firstRow(drawer.texture.firstRow),
          rowStep(drawer.texture.rowStep),
          uShift(drawer.uShift),
          vShift(drawer.vShift) {}

    uint32_t TexelAt(uint32_t u, uint32_t v) const {
        if constexpr (sampling == Sampling::Wrap) return Texel(Index(u << 7, uShift), Index(v << 7, vShift));
        if constexpr (sampling == Sampling::Clamp)
            return Texel(Index(Held(u) << 7, uShift), Index(Held(v) << 7, vShift));

        // Four neighbours, weighted in quarters. All channels are mixed at once, each in six bits.
        const uint32_t halfU = uint32_t((1ULL << uShift) >> 1), halfV = uint32_t((1ULL << vShift) >> 1);
        const uint32_t left = (u << 7) - halfU, above = (v << 7) - halfV;
        const uint32_t x0 = Index(left, uShift), x1 = Index(left + 2 * halfU, uShift);
        const uint32_t y0 = Index(above, vShift), y1 = Index(above + 2 * halfV, vShift);
        const uint32_t weightX = uint32_t(uint64_t(left) >> (uShift - 2)) & 3;
        const uint32_t weightY = uint32_t(uint64_t(above) >> (vShift - 2)) & 3;
        const uint32_t top = Mix(Texel(x0, y0), Texel(x1, y0), weightX);
        const uint32_t bottom = Mix(Texel(x0, y1), Texel(x1, y1), weightX);
        return top * (4 - weightY) + bottom * weightY;
    }

    UInt4 FourTexelsAt(const std::array<UInt4, 2>& place) const {
        static_assert(sampling == Sampling::Wrap);
        const auto index = [](UInt4 coordinate, int shift) {  // 0 for a shift of 32
            return reinterpret_cast<UInt4>(
                _mm_srl_epi32(reinterpret_cast<__m128i>(coordinate << 7), _mm_cvtsi32_si128(shift)));
        };
        const UInt4 x = index(place[0], uShift), y = index(place[1], vShift);
        return UInt4{Texel(x[0], y[0]), Texel(x[1], y[1]), Texel(x[2], y[2]), Texel(x[3], y[3])};
    }

  private:
    static constexpr uint32_t kSixBits = 0x3F3F3F3F;

    // A shift of 32 stands for a side that is no power of two: it always gives 0.
    static uint32_t Index(uint32_t coordinate, int shift) { return uint32_t(uint64_t(coordinate) >> shift); }
    // Beyond either end of the texture lies its last texel.
    static uint32_t Held(uint32_t coordinate) { return std::min(coordinate, uint32_t(kColourOne) - 1); }
    static uint32_t Mix(uint32_t a, uint32_t b, uint32_t weight) {
        return ((((a >> 2) & kSixBits) * (4 - weight) + ((b >> 2) & kSixBits) * weight) >> 2) & kSixBits;
    }
    uint32_t Texel(uint32_t x, uint32_t y) const {
        return reinterpret_cast<const uint32_t*>(firstRow + ptrdiff_t(y) * rowStep)[x];
    }

    const uint8_t* firstRow;
    ptrdiff_t rowStep;
    int uShift, vShift;
};
