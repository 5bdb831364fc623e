#include "kelidra/outside/driver_soft/tile_painter.h"

#include <emmintrin.h>

namespace kelidra {
namespace {

using Float4 = float __attribute__((vector_size(16)));
using Int4 = int32_t __attribute__((vector_size(16)));
using Word8 = uint16_t __attribute__((vector_size(16)));
using Shading = TilePainter::Shading;

constexpr uint32_t kWhite = 0xFFFFFF;
constexpr int kTexel = 256;  // steps from one texel to the next
constexpr Int4 kLanes{0, 1, 2, 3};

template <typename Vector>
Vector Load(const void* from) {
    Vector vector;
    std::memcpy(&vector, from, sizeof vector);
    return vector;
}

template <typename Vector>
void Store(void* to, Vector vector) {
    std::memcpy(to, &vector, sizeof vector);
}

Float4 At(const TilePainter::Plane& plane, Int4 x, int y) {
    return plane.At(0, y) + plane.stepX * __builtin_convertvector(x, Float4);
}

// What is no number becomes `low`.
Int4 Limited(Float4 value, float low, float high) {
    return Int4(_mm_cvtps_epi32(_mm_min_ps(_mm_max_ps(value, _mm_set1_ps(low)), _mm_set1_ps(high))));
}

// The first sample whose middle lies at or behind a place, kept within limits.
int FirstSampleFrom(double place, int low, int high) {
    const __m128d limited = _mm_min_sd(_mm_max_sd(_mm_set_sd(place - 0.5), _mm_set_sd(low)), _mm_set_sd(high));
    const int whole = _mm_cvttsd_si32(limited);
    return whole + (whole < limited[0]);
}

// ---- Textures -------------------------------------------------------------------------------------------------------

Word8 Widen(uint64_t twoPixels) {
    return Word8(_mm_unpacklo_epi8(_mm_cvtsi64_si128(static_cast<int64_t>(twoPixels)), _mm_setzero_si128()));
}

uint32_t Narrow(Word8 channels) {
    return static_cast<uint32_t>(_mm_cvtsi128_si32(_mm_packus_epi16(__m128i(channels), __m128i(channels))));
}

Word8 Mix(Word8 from, Word8 to, Word8 shares) {
    return ((from << 8) + (to - from) * shares + 128) >> 8;
}

// Between two pairs of texels, one above the other.
Word8 Filter(uint64_t upper, uint64_t lower, int u, int v) {
    const auto share = [](int steps) { return Word8{} + static_cast<uint16_t>(steps & (kTexel - 1)); };
    const Word8 column = Mix(Widen(upper), Widen(lower), share(v));
    return Mix(column, Word8(_mm_srli_si128(__m128i(column), 8)), share(u));
}

struct TexelPlaces {
    Int4 u, v;  // in steps, from the middle of the first texel
};

[[gnu::always_inline]] inline TexelPlaces PlacesAt(const Shading& shading, int x, int y) {
    constexpr float kFarOff = 1 << 30;
    const Int4 columns = x + kLanes;
    const Float4 z = 1 / At(shading.inverseZ, columns, y);
    const Float4 u = At(shading.u, columns, y) * z, v = At(shading.v, columns, y) * z;
    if (shading.repeats) return {Limited(u, -kFarOff, kFarOff), Limited(v, -kFarOff, kFarOff)};
    return {Limited(u, 0, shading.lastU), Limited(v, 0, shading.lastV)};
}

uint32_t TexelAt(const Shading& shading, int column, int row) {
    const SoftTexture& texture = *shading.texture;
    const auto wrap = [&](int place, int size) { return shading.repeats ? (place % size + size) % size : place; };
    return texture.Texels()[wrap(row, texture.height) * texture.Stride() + wrap(column, texture.width)];
}

uint32_t NearestTexel(const Shading& shading, int u, int v) {
    return TexelAt(shading, (u + kTexel / 2) >> 8, (v + kTexel / 2) >> 8);
}

bool IsKey(uint32_t texel) {
    return texel >> 24 == 0;
}

[[gnu::noinline]] Int4 OpaqueAt(const Shading& shading, int x, int y) {
    const auto [u, v] = PlacesAt(shading, x, y);
    Int4 opaque{};
    for (int lane = 0; lane < 4; ++lane) opaque[lane] = IsKey(NearestTexel(shading, u[lane], v[lane])) ? 0 : -1;
    return opaque;
}

// For the rare ways of drawing: repeated, keyed or unfiltered.
Word8 SampleSlowly(const Shading& shading, int u, int v) {
    const uint32_t nearest = NearestTexel(shading, u, v);
    if (!shading.bilinear) return Widen(nearest);
    const auto pair = [&](int row) {
        const auto texel = [&](int column) -> uint64_t {
            const uint32_t found = TexelAt(shading, column, row);
            return shading.keyed && IsKey(found) ? nearest : found;
        };
        return texel(u >> 8) | texel((u >> 8) + 1) << 32;
    };
    return Filter(pair(v >> 8), pair((v >> 8) + 1), u, v);
}

// The shaders may write up to three pixels too many.
void ShadeSlowly(const Shading& shading, int y, int left, int right, uint32_t* row) {
    const Word8 tint = Widen(shading.colour) + 1, glow = Word8{} + static_cast<uint16_t>(shading.glow);
    for (int x = left; x < right; x += 4) {
        const auto [u, v] = PlacesAt(shading, x, y);
        for (int lane = 0; lane < 4; ++lane) {
            const Word8 texel = SampleSlowly(shading, u[lane], v[lane]);
            row[x + lane] = Narrow((texel * tint >> 8) + (texel * glow >> 8)) & kWhite;
        }
    }
}

// Nearly all texels go this way: filtered, clamped and untinted, four pixels at a time.
void ShadeFiltered(const Shading shading, int y, int left, int right, uint32_t* row) {
    const uint32_t* texels = shading.texture->Texels();
    const int stride = shading.texture->Stride();
    const auto inBothHalves = [](Int4 steps) { return (steps & (kTexel - 1)) << 16 | (steps & (kTexel - 1)); };
    for (int x = left; x < right; x += 4) {
        const auto [u, v] = PlacesAt(shading, x, y);
        const Int4 offsets = Int4(_mm_madd_epi16(__m128i(v >> 8 << 16 | u >> 8), _mm_set1_epi32(stride << 16 | 1)));
        const Int4 across = inBothHalves(u), down = inBothHalves(v);
        // The texels left and right of a pixel, each mixed with the one below it.
        const auto column = [&](int lane) {
            const uint32_t* upper = texels + offsets[lane];
            return __m128i(
                Mix(Widen(Load<uint64_t>(upper)), Widen(Load<uint64_t>(upper + stride)), Word8(Int4{} + down[lane])));
        };
        const auto twoPixels = [](__m128i first, __m128i second, __m128i shares) {
            return __m128i(
                Mix(Word8(_mm_unpacklo_epi64(first, second)), Word8(_mm_unpackhi_epi64(first, second)), Word8(shares)));
        };
        const __m128i pixels =
            _mm_packus_epi16(twoPixels(column(0), column(1), _mm_unpacklo_epi32(__m128i(across), __m128i(across))),
                             twoPixels(column(2), column(3), _mm_unpackhi_epi32(__m128i(across), __m128i(across))));
        Store(row + x, Int4(pixels) & static_cast<int32_t>(kWhite));
    }
}

void Shade(const Shading& shading, int y, int left, int right, uint32_t* row) {
    if (!shading.texture) {
        const Int4 colour = Int4{} + static_cast<int32_t>(shading.colour);
        for (int x = left; x < right; x += 4) Store(row + x, colour);
    } else if (shading.bilinear && !shading.keyed && !shading.repeats && shading.colour == kWhite &&
               shading.glow == 0) {
        ShadeFiltered(shading, y, left, right, row);
    } else {
        ShadeSlowly(shading, y, left, right, row);
    }
}

// ---- Triangles ------------------------------------------------------------------------------------------------------

struct Point {
    double x = 0, y = 0;  // in samples of the tile; doubles, because corners may lie far outside
};

// Triangles that share an edge get the very same numbers for it, so that there is no crack between them.
struct Edge {
    Point top;
    double slope;

    Edge(Point top, Point bottom) : top(top), slope(bottom.y > top.y ? (bottom.x - top.x) / (bottom.y - top.y) : 0) {}
    double XAt(double y) const { return top.x + (y - top.y) * slope; }
};

// True when the whole tile is on the outer side of one edge, as most are for a long, slanting triangle.
bool LiesBeside(const std::array<Point, 3>& points, double width, double height) {
    const auto side = [](Point a, Point b, double x, double y) { return FrontSide(a.x, a.y, b.x, b.y, x, y); };
    const double inside = side(points[0], points[1], points[2].x, points[2].y) > 0 ? 1 : -1;
    for (int i = 0; i < 3; ++i) {
        const Point a = points[i], b = points[(i + 1) % 3];
        const double x = (b.y - a.y) * inside > 0 ? width : 0, y = (b.x - a.x) * inside < 0 ? height : 0;
        if (side(a, b, x, y) * inside < 0) return true;
    }
    return false;
}

Shading ShadingOf(const SoftTriangle& triangle, const std::array<Point, 3>& points) {
    const auto& corners = triangle.look.corners;
    const Point b{points[1].x - points[0].x, points[1].y - points[0].y},
        c{points[2].x - points[0].x, points[2].y - points[0].y};
    const double perArea = 1 / (b.x * c.y - b.y * c.x);
    const auto planeOf = [&](auto value) {
        const double atA = value(corners[0]), toB = value(corners[1]) - atA, toC = value(corners[2]) - atA;
        const double stepX = (toB * c.y - toC * b.y) * perArea, stepY = (toC * b.x - toB * c.x) * perArea;
        return TilePainter::Plane{float(atA + (0.5 - points[0].x) * stepX + (0.5 - points[0].y) * stepY), float(stepX),
                                  float(stepY)};
    };
    Shading shading{triangle.look.colour, triangle.look.flags >> SoftTriangle::kGlowShift, triangle.texture};
    shading.inverseZ = planeOf([](const auto& corner) -> double { return corner.inverseZ; });
    if (!triangle.texture) return shading;

    constexpr float kSlack = 1e-3f;  // rounding must not bring in the opposite side of the picture
    shading.keyed = triangle.look.flags & SoftTriangle::kKeyed;
    shading.bilinear = triangle.look.flags & SoftTriangle::kBilinear;
    shading.repeats = std::ranges::any_of(corners, [](const auto& corner) {
        return std::min(corner.u, corner.v) < -kSlack || std::max(corner.u, corner.v) > 1 + kSlack;
    });
    const double width = triangle.texture->width, height = triangle.texture->height;
    shading.lastU = static_cast<float>((width - 1) * kTexel);
    shading.lastV = static_cast<float>((height - 1) * kTexel);
    shading.u = planeOf([&](const auto& corner) { return (corner.u * width - 0.5) * kTexel * corner.inverseZ; });
    shading.v = planeOf([&](const auto& corner) { return (corner.v * height - 0.5) * kTexel * corner.inverseZ; });
    return shading;
}

uint32_t MeanOfFour(const uint32_t* upper, const uint32_t* lower) {
    const Word8 columns = Widen(Load<uint64_t>(upper)) + Widen(Load<uint64_t>(lower));
    return Narrow((columns + Word8(_mm_srli_si128(__m128i(columns), 8)) + 2) >> 2);
}

}  // namespace

void TilePainter::Paint(std::span<const SoftTriangle> triangles, std::span<const uint32_t> listed, uint32_t background,
                        const host::RECT& newTile, int newSamples, SoftPicture& picture) {
    tile = newTile;
    samples = newSamples;
    const int width = tile.right - tile.left, height = tile.bottom - tile.top;
    for (int y = 0; y < height * samples; ++y) {
        std::fill_n(nearest[y], width * samples + 4, 0.0f);
        std::fill_n(seen[y], width * samples + 4, 0);
    }
    shadings.assign(1, {background});
    for (const uint32_t index : listed) Cover(triangles[index]);

    for (int y = 0; y < height; ++y) {
        uint32_t* out = picture.Row(tile.top + y) + tile.left;
        for (int row = 0; row < samples; ++row) ShadeRow(y * samples + row, shaded[row]);
        if (samples == 1) {
            std::copy_n(shaded[0], width, out);
        } else {
            for (int x = 0; x < width; ++x) out[x] = MeanOfFour(&shaded[0][2 * x], &shaded[1][2 * x]);
        }
    }
}

inline void TilePainter::CoverSpan(int y, int left, int right) {
    const Shading& shading = shadings.back();
    const float atRowStart = shading.inverseZ.At(0, y), step = shading.inverseZ.stepX;
    const bool keyed = shading.keyed;
    const Int4 index = Int4{} + static_cast<int32_t>(shadings.size() - 1);
    Int4 columns = left + kLanes;
    for (int x = left; x < right; x += 4, columns += 4) {
        const Float4 inverseZ = atRowStart + step * __builtin_convertvector(columns, Float4),
                     before = Load<Float4>(&nearest[y][x]);
        Int4 wins = (inverseZ > before) & (columns < right);
        if (keyed) [[unlikely]]
            wins &= OpaqueAt(shading, x, y);
        Store(&nearest[y][x], (wins & Int4(inverseZ)) | (~wins & Int4(before)));
        Store(&seen[y][x], (wins & index) | (~wins & Load<Int4>(&seen[y][x])));
    }
}

void TilePainter::Cover(const SoftTriangle& triangle) {
    std::array<Point, 3> points;
    for (int i = 0; i < 3; ++i) {
        const SoftTriangle::Corner& corner = triangle.look.corners[i];
        points[i] = {(double{corner.x} - tile.left) * samples, (double{corner.y} - tile.top) * samples};
    }
    if (LiesBeside(points, (tile.right - tile.left) * samples, (tile.bottom - tile.top) * samples)) return;
    shadings.push_back(ShadingOf(triangle, points));

    auto [top, middle, bottom] = points;
    if (middle.y < top.y) std::swap(top, middle);
    if (bottom.y < middle.y) std::swap(middle, bottom);
    if (middle.y < top.y) std::swap(top, middle);
    const Edge whole(top, bottom), upper(top, middle), lower(middle, bottom);

    const host::RECT& box = triangle.box;
    const int firstX = (std::max(box.left, tile.left) - tile.left) * samples,
              endX = (std::min(box.right, tile.right) - tile.left) * samples;
    const int firstY = (std::max(box.top, tile.top) - tile.top) * samples,
              endY = (std::min(box.bottom, tile.bottom) - tile.top) * samples;
    for (int y = FirstSampleFrom(top.y, firstY, endY), end = FirstSampleFrom(bottom.y, firstY, endY); y < end; ++y) {
        const double place = y + 0.5;
        const double one = whole.XAt(place), other = (place < middle.y ? upper : lower).XAt(place);
        CoverSpan(y, FirstSampleFrom(std::min(one, other), firstX, endX),
                  FirstSampleFrom(std::max(one, other), firstX, endX));
    }
}

void TilePainter::ShadeRow(int y, uint32_t* out) const {
    const int width = (tile.right - tile.left) * samples;
    const int32_t* row = seen[y];
    for (int left = 0, right; left < width; left = right) {
        right = left;
        int others = 0;
        while (right < width && !(others = _mm_movemask_ps(Float4(Load<Int4>(row + right) != row[left])))) right += 4;
        right = std::min(others ? right + __builtin_ctz(others) : right, width);
        Shade(shadings[row[left]], y, left, right, out);
    }
}

}  // namespace kelidra
