// Every filler against a plain formula for one pixel, and the coverage of polygons that share edges.
#include <random>

#include "tavex/base/vlcore/PublicAPI/image.h"
#include "tavex/render/pixel_colors.h"
#include "tavex/render/spans/cartoon_drawer.h"
#include "tavex/render/spans/env_map_drawer.h"
#include "tavex/render/spans/flat_fillers.h"
#include "tavex/render/spans/gouraud_fillers.h"
#include "tavex/render/spans/pick_drawer.h"
#include "tavex/render/spans/span_rows.h"
#include "tavex/render/spans/textured_span_drawer.h"

namespace {

constexpr int kWidth = 64, kHeight = 48;

// Pixels of any depth with a depth buffer, filled with something that drawing has to respect.
struct Canvas {
    explicit Canvas(int depth) : pixels(kWidth * kHeight * depth / 8), depths(kWidth * kHeight) {
        std::minstd_rand random(7);
        for (uint8_t& byte : pixels) byte = uint8_t(random());
        for (int32_t& z : depths) z = int32_t(random() % (1 << 27));
        map.Set({.base = pixels.data(),
                 .rowBytes = kWidth * depth / 8,
                 .width = kWidth,
                 .height = kHeight,
                 .depth = depth});
    }

    void AttachTo(TVLSpanDrawer& drawer) {
        drawer.SetTarget(&map);
        drawer.SetClip(3, 2, kWidth - 5, kHeight - 4);
        drawer.zBuffer = depths.data();
    }
    uint32_t Pixel(int x, int y) const {
        uint32_t value = 0;
        std::memcpy(&value, map.Row(y) + x * map.bytesPerPixel, map.bytesPerPixel);
        return value;
    }

    std::vector<uint8_t> pixels;
    std::vector<int32_t> depths;
    TVLPixelMap map;
};

const Vector3 kTriangle[] = {{-6.3f, 4.2f, 0.9f}, {61.8f, 11.4f, 0.35f}, {20.1f, 55.7f, 0.1f}};
const Vector3 kColours[] = {{0.9f, 0.1f, 0.4f}, {0.2f, 0.8f, 0.5f}, {0.5f, 0.3f, 0.9f}};
constexpr int kCorners[] = {0, 1, 2};

// The value of a plane through the three corners at the centre of a pixel.
double PlaneAt(int x, int y, double a, double b, double c) {
    const auto [p, q, r] = std::tuple{kTriangle[0], kTriangle[1], kTriangle[2]};
    const double px = x + 0.5, py = y + 0.5;
    const double area = (double(q.x) - p.x) * (double(r.y) - p.y) - (double(r.x) - p.x) * (double(q.y) - p.y);
    const double weightB = ((px - p.x) * (double(r.y) - p.y) - (double(r.x) - p.x) * (py - p.y)) / area;
    const double weightC = ((double(q.x) - p.x) * (py - p.y) - (px - p.x) * (double(q.y) - p.y)) / area;
    return a + weightB * (b - a) + weightC * (c - a);
}

bool IsInside(int x, int y) {
    return PlaneAt(x, y, 1, 0, 0) > 0 && PlaneAt(x, y, 0, 1, 0) > 0 && PlaneAt(x, y, 0, 0, 1) > 0;
}

Vector3 ColourAt(int x, int y) {
    const auto channel = [&](int i) { return float(PlaneAt(x, y, kColours[0][i], kColours[1][i], kColours[2][i])); };
    return {channel(0), channel(1), channel(2)};
}

int BitsOfChannel(int depth) {
    return depth == 16 ? 5 : 8;
}

std::array<int, 3> Channels(uint32_t pixel, int depth) {
    if (depth == 8) return {int(pixel), 0, 0};
    if (depth == 16) return {int(pixel >> 10 & 31), int(pixel >> 5 & 31), int(pixel & 31)};
    return {int(pixel >> 16 & 255), int(pixel >> 8 & 255), int(pixel & 255)};
}

struct Stage {
    const char* what;
    int options, opacity;
    bool depthBuffer;
} kStages[] = {
    {"opaque with depth", 14, 256, true},
    {"opaque", 14, 256, false},
    {"blended", 14, 100, false},
    {"blended with depth", 14, 100, true},
    {"screen door", 30, 100, false},
    {"screen door with depth", 30, 100, true},
    {"screen door, but opaque", 30, 256, true},
    {"depth test without write draws nothing", 6, 256, true},
    {"only depth where nearer", 12, 256, true},
    {"only depth, always", 8, 256, true},
};

// Draws the triangle in every stage and compares all pixels and depths with what the colour says.
void CheckStages(TVLSpanDrawer& drawer, int depth, const std::function<void()>& draw,
                 const std::function<std::array<double, 3>(int x, int y)>& colour, double tolerance,
                 bool blends = true) {
    for (const Stage& stage : kStages) {
        const Canvas before(depth);
        Canvas canvas(depth);
        canvas.AttachTo(drawer);
        drawer.options = stage.options;
        drawer.opacity = stage.opacity;
        if (!stage.depthBuffer) drawer.zBuffer = nullptr;
        drawer.SelectFillers();
        draw();

        const int written = stage.depthBuffer ? stage.options & 14 : stage.options & 2;
        const bool writesColour = written == 2 || written == 14;
        const bool stipple = writesColour && stage.options & 16 && stage.opacity < 256;
        int wrong = 0;
        for (int y = 0; y < kHeight; ++y) {
            for (int x = 0; x < kWidth; ++x) {
                const int i = y * kWidth + x;
                const bool clipped = x < 3 || x >= kWidth - 5 || y < 2 || y >= kHeight - 4;
                const bool open = !stipple || gDitherThresholds[y % 4 * 4 + x % 4] < uint32_t(stage.opacity) << 12;
                const double z = PlaneAt(x, y, kTriangle[0].z, kTriangle[1].z, kTriangle[2].z) * (1 << 27);
                const bool nearer = !(written & 4) || before.depths[i] < z;
                const bool touched = written != 6 && !clipped && open && nearer && IsInside(x, y);

                const bool writesDepth = touched && written & 8;
                wrong += std::abs(canvas.depths[i] - (writesDepth ? z : before.depths[i])) > (writesDepth ? 300 : 0);

                const auto old = Channels(before.Pixel(x, y), depth), now = Channels(canvas.Pixel(x, y), depth);
                const double amount = !touched || !writesColour ? 0 : stipple || !blends ? 1 : stage.opacity / 256.0;
                for (int k = 0; k < (depth == 8 ? 1 : 3); ++k) {
                    const double expected = old[k] + (colour(x, y)[k] * (1 << BitsOfChannel(depth)) - old[k]) * amount;
                    wrong += std::abs(now[k] - expected) > (amount ? tolerance : 0);
                }
            }
        }
        EXPECT_LE(wrong, 4) << stage.what << ", " << depth << " bits";
    }
}

std::array<double, 3> AsArray(const Vector3& colour) {
    return {colour.x, colour.y, colour.z};
}

// A surface under a light of one half looks as it is; less darkens it, more turns it white.
std::array<double, 3> Lit(std::array<double, 3> surface, const std::array<double, 3>& light) {
    for (int i = 0; i < 3; ++i)
        surface[i] = light[i] < 0.5 ? surface[i] * 2 * light[i] : std::min(surface[i] + 2 * light[i] - 1, 1.0);
    return surface;
}

// Slopes of red and green, so that a wrong position shows as a wrong colour.
struct Slopes {
    Slopes(int width, int height, int depth) : texels(size_t(width) * height) {
        for (int y = 0; y < height; ++y) {
            for (int x = 0; x < width; ++x) {
                const uint32_t red = uint32_t(x * 256 / width), green = uint32_t(y * 256 / height);
                texels[y * width + x] = TargetPixel(red << 16 | green << 8 | 128, depth);
            }
        }
        map.Set({.base = texels.data(), .rowBytes = width * 4, .width = width, .height = height, .depth = depth});
    }

    std::vector<uint32_t> texels;
    TVLPixelMap map;
};

// A texture coordinate at a pixel, between those of the corners.
double CoordinateAt(int x, int y, const TVLTexCoord* corners, float TVLTexCoord::*axis, bool perspective) {
    const auto value = [&](int i) { return corners[i].*axis * (perspective ? kTriangle[i].z : 1); };
    const double divisor = perspective ? PlaneAt(x, y, kTriangle[0].z, kTriangle[1].z, kTriangle[2].z) : 1;
    return PlaneAt(x, y, value(0), value(1), value(2)) / divisor;
}

}  // namespace

TEST(SpanFillers, FlatColourFollowsThePlainFormula) {
    for (const int depth : {8, 16, 32}) {
        TVLSpanDrawer drawer;
        const uint32_t pixel = depth == 8 ? 0xB0 : TargetPixel(0xB0E828, depth);
        const auto draw = [&] { drawer.FillFlatPolygon(kTriangle, kCorners, 3, pixel); };
        const auto channels = Channels(pixel, depth);
        const double scale = 1 << BitsOfChannel(depth);
        const auto colour = [&](int, int) {
            return std::array{channels[0] / scale, channels[1] / scale, channels[2] / scale};
        };
        CheckStages(drawer, depth, draw, colour, depth == 16 ? 1.6 : 1.01);
    }
}

TEST(SpanFillers, SmoothColoursFollowThePlainFormula) {
    for (const int depth : {8, 16, 32}) {
        TVLTexturedSpanDrawer drawer;
        const auto draw = [&] { drawer.FillTriangles(kTriangle, kColours, kCorners, 3); };
        CheckStages(
            drawer, depth, draw, [](int x, int y) { return AsArray(ColourAt(x, y)); }, 1.6);
    }
}

TEST(SpanFillers, TexturesFollowThePlainFormula) {
    const TVLTexCoord texCoords[] = {{0.1f, 0.2f}, {0.9f, 0.3f}, {0.4f, 0.95f}};
    for (const int textureDepth : {32, 16}) {
        const Slopes texture(128, 64, textureDepth);
        for (const int depth : {32, 16}) {
            for (const int variant : {0, 1, 2, 3, 4, 5, 6, 7}) {
                TVLDecalSpanDrawer decal;
                TVLLitTextureSpanDrawer lit;
                const bool isLit = variant & 1;
                TVLLitTextureSpanDrawer& drawer = isLit ? lit : decal;
                drawer.perspective = variant & 2;
                drawer.bilinear = variant >= 4;
                drawer.SetTexture(&texture.map);
                const auto draw = [&] {
                    if (isLit)
                        lit.FillTexturedTriangles(kTriangle, kColours, texCoords, kCorners, kCorners, 3);
                    else
                        decal.FillDecalPolygon(kTriangle, texCoords, kCorners, nullptr, 3);
                };
                const auto colour = [&](int x, int y) {
                    const std::array surface{CoordinateAt(x, y, texCoords, &TVLTexCoord::u, drawer.perspective),
                                             CoordinateAt(x, y, texCoords, &TVLTexCoord::v, drawer.perspective), 0.5};
                    return isLit ? Lit(surface, AsArray(ColourAt(x, y))) : surface;
                };
                SCOPED_TRACE(testing::Message() << "texture " << textureDepth << ", variant " << variant);
                CheckStages(drawer, depth, draw, colour, depth == 16 ? 2.6 : 17);
            }
        }
    }
}

// Between its corners the light can run a little beyond its range.
TEST(SpanFillers, LightBeyondItsRangeCountsAsItsEnd) {
    const Slopes texture(128, 64, 32);
    const TVLTexCoord texCoords[] = {{0.1f, 0.2f}, {0.9f, 0.3f}, {0.4f, 0.95f}};
    for (const int depth : {32, 16}) {
        for (const auto& [beyond, end] : {std::pair{-0.02f, 0.0f}, {1.01f, 0.999f}}) {
            uint32_t pixels[2];
            for (const float light : {beyond, end}) {
                Canvas canvas(depth);
                TVLLitTextureSpanDrawer drawer;
                canvas.AttachTo(drawer);
                drawer.zBuffer = nullptr;
                drawer.SetTexture(&texture.map);
                drawer.SelectFillers();
                const Vector3 grey = {light, light, light}, lights[] = {grey, grey, grey};
                drawer.FillTexturedTriangles(kTriangle, lights, texCoords, kCorners, kCorners, 3);
                pixels[light == end] = canvas.Pixel(24, 20);
            }
            EXPECT_EQ(pixels[0], pixels[1]) << depth << " bits, " << beyond;
        }
    }
}

// With six bits of green, as in the target.
TEST(SpanFillers, TexelsOf16BitsKeepTheirColourUnderLight) {
    VLSetPixelFormat16(5, 6, 5);
    const uint32_t red = TargetPixel(0xF80000, 16);
    std::vector<uint32_t> texels(4, red);
    const TVLPixelMap texture({.base = texels.data(), .rowBytes = 8, .width = 2, .height = 2, .depth = 16});
    Canvas canvas(16);
    TVLLitTextureSpanDrawer drawer;
    canvas.AttachTo(drawer);
    drawer.zBuffer = nullptr;
    drawer.SetTexture(&texture);
    drawer.SelectFillers();
    const Vector3 half[] = {{0.5f, 0.5f, 0.5f}, {0.5f, 0.5f, 0.5f}, {0.5f, 0.5f, 0.5f}};
    drawer.FillTexturedTriangles(kTriangle, half, std::array<TVLTexCoord, 3>{}.data(), kCorners, kCorners, 3);
    EXPECT_EQ(canvas.Pixel(24, 20) & red, red);
    EXPECT_LE((canvas.Pixel(24, 20) & ~red) >> 5 & 63, 2u) << "no green but for the dither";
    VLSetPixelFormat16(5, 5, 5);
}

// The light comes from the environment map, which repeats; the surface is one colour or a texture.
TEST(SpanFillers, EnvironmentMapsFollowThePlainFormula) {
    const TVLTexCoord env[] = {{0.15f, 1.3f}, {0.85f, 1.9f}, {0.4f, 1.05f}};
    const TVLTexCoord texCoords[] = {{0.8f, 0.2f}, {0.2f, 0.35f}, {0.5f, 0.9f}};
    const Slopes light(256, 256, 32), texture(64, 128, 32);
    for (const int depth : {32, 16}) {
        for (const std::string surface : {"colour", "texture", "texture in perspective"}) {
            const bool hasTexture = surface != "colour";
            TVLEnvMapSpanDrawer drawer;
            drawer.envView = light.map;
            drawer.perspective = surface == "texture in perspective";
            drawer.SetTexture(&texture.map);
            drawer.SetColor({1, 0.5f, 0.8f});
            const auto draw = [&] {
                if (hasTexture)
                    drawer.FillEnvTexturedPolygon(kTriangle, env, texCoords, kCorners, nullptr, nullptr);
                else
                    drawer.FillEnvPolygon(kTriangle, env, kCorners, nullptr);
            };
            const auto colour = [&](int x, int y) {
                std::array own{31 / 32.0, 16 / 32.0, 25 / 32.0};
                if (hasTexture)
                    own = {CoordinateAt(x, y, texCoords, &TVLTexCoord::u, drawer.perspective),
                           CoordinateAt(x, y, texCoords, &TVLTexCoord::v, drawer.perspective), 0.5};
                return Lit(own, {CoordinateAt(x, y, env, &TVLTexCoord::u, false),
                                 CoordinateAt(x, y, env, &TVLTexCoord::v, false) - 1, 0.5});
            };
            SCOPED_TRACE(surface);
            CheckStages(drawer, depth, draw, colour, depth == 16 ? 2.6 : hasTexture ? 17 : 4, false);
        }
    }
}

TEST(SpanFillers, GradientsRunThroughTheirRamp) {
    std::vector<uint32_t> ramp(512);
    for (int i = 0; i < 512; ++i) ramp[i] = uint32_t(i / 2) << 16;
    const struct {
        const char* what;
        uint32_t kind;
        double (*position)(double x, double y);
    } cases[] = {
        {"linear", kGradientLinear, [](double x, double) { return x; }},
        {"square", kGradientSquare, [](double x, double y) { return std::max(std::abs(x), std::abs(y)); }},
        {"radial", kGradientRadial, [](double x, double y) { return x * x + y * y; }},
    };
    const Vector3 positions[] = {{-0.5f, -0.5f, 0}, {1.2f, -0.3f, 0}, {0.1f, 1.1f, 0}};
    for (const auto& c : cases) {
        Canvas canvas(32);
        TVLTexturedSpanDrawer drawer;
        canvas.AttachTo(drawer);
        drawer.rampTable = ramp.data();
        drawer.colour = c.kind;
        drawer.SelectFillers();
        drawer.FillTriangles(kTriangle, positions, kCorners, 3);
        for (int y = 10; y < 30; ++y) {
            const int x = 24;
            const double position = c.position(PlaneAt(x, y, positions[0].x, positions[1].x, positions[2].x),
                                               PlaneAt(x, y, positions[0].y, positions[1].y, positions[2].y));
            EXPECT_NEAR(canvas.Pixel(x, y) >> 16, std::clamp(position, 0.0, 1.0) * 255, 2) << c.what << " " << y;
        }
    }
}

TEST(SpanFillers, CartoonsHaveFourTones) {
    Canvas canvas(32);
    TVLCartoonSpanDrawer drawer;
    canvas.AttachTo(drawer);
    drawer.toneDark = 1, drawer.toneMid = 2, drawer.toneLight = 3;
    drawer.SelectFillers();
    const struct {
        float intensity;
        uint32_t tone;
    } cases[] = {{0.2f, 1},  {0.24f, 1}, {0.3f, 2},         {0.49f, 2},
                 {0.51f, 3}, {0.77f, 3}, {0.79f, 0xFFFFFF}, {1, 0xFFFFFF}};
    for (const auto& c : cases) {
        const float intensities[] = {c.intensity, c.intensity, c.intensity};
        std::ranges::fill(canvas.depths, 0);
        drawer.FillTriangles(kTriangle, intensities, kCorners, 3);
        EXPECT_EQ(canvas.Pixel(24, 20), c.tone) << c.intensity;
    }
}

// A net of random triangles covers a field: each pixel belongs to exactly one of them, also far from the target.
TEST(SpanDrawer, NeighboursMeetWithoutGapsOrOverlaps) {
    std::mt19937 random(3);
    for (const float scale : {1.0f, 40.0f, 100000.0f}) {
        constexpr int kCells = 8;
        std::vector<Vector3> points;
        std::uniform_real_distribution<float> shift(-2.5f, 2.5f);
        for (int i = 0; i <= kCells; ++i) {
            for (int j = 0; j <= kCells; ++j) {
                const bool border = i == 0 || j == 0 || i == kCells || j == kCells;
                const Vector3 inner{j * 8 + shift(random), i * 6 + shift(random), 0.1f};
                points.push_back(
                    border ? Vector3{(j * 8 - 32) * 1.2f * scale + 32, (i * 6 - 24) * 1.2f * scale + 24, 0.1f} : inner);
            }
        }
        std::vector<int> times(kWidth * kHeight);
        const auto cover = [&](int a, int b, int c) {
            Canvas canvas(32);
            std::fill(canvas.pixels.begin(), canvas.pixels.end(), uint8_t(0));
            TVLSpanDrawer drawer;
            drawer.SetTarget(&canvas.map);
            drawer.SetClipRect(nullptr);
            drawer.SelectFillers();
            const int corners[] = {a, b, c};
            drawer.FillFlatPolygon(points.data(), corners, 3, 1);
            for (int i = 0; i < kWidth * kHeight; ++i) times[i] += canvas.Pixel(i % kWidth, i / kWidth);
        };
        for (int i = 0; i < kCells; ++i) {
            for (int j = 0; j < kCells; ++j) {
                const int a = i * (kCells + 1) + j, b = a + 1, c = a + kCells + 1, d = c + 1;
                if ((i + j) % 2)
                    cover(a, b, c), cover(b, c, d);
                else
                    cover(a, b, d), cover(a, c, d);
            }
        }
        EXPECT_EQ(std::count(times.begin(), times.end(), 1), kWidth * kHeight) << "scale " << scale;
    }
}

// In a list they take a short way, which a fourth corner and an open screen door close.
TEST(SpanDrawer, SmallTrianglesLookLikeLargeOnes) {
    constexpr int kCount = 3 * 3001;
    std::vector<Vector3> points(kCount), colours(kCount);
    std::vector<TVLTexCoord> texCoords(kCount);
    std::vector<int> indices(kCount);
    std::iota(indices.begin(), indices.end(), 0);
    std::minstd_rand random(9);
    std::uniform_real_distribution<float> place(-3, kWidth), shift(-5, 5), depth(0, 1);
    for (int i = 0; i < kCount; i += 3) {
        const float x = place(random), y = place(random), width = i % 10 ? 1 : 300;
        for (int k = i; k < i + 3; ++k) {
            points[k] = {x + shift(random) * width, y + shift(random), depth(random)};
            colours[k] = kColours[k - i];
            texCoords[k] = {depth(random), 2 * depth(random)};
        }
    }
    const Slopes texture(128, 64, 32);
    constexpr uint32_t kPixel = 0x4080C0;
    TVLSpanDrawer flat;
    TVLTexturedSpanDrawer smooth;
    TVLLitTextureSpanDrawer lit;
    lit.SetTexture(&texture.map);
    const struct {
        TVLSpanDrawer& drawer;
        std::function<void(bool isLongWay)> draw;
    } cases[] = {
        {flat,
         [&](bool isLongWay) {
             if (!isLongWay) return flat.FillFlatTriangles(points.data(), indices.data(), kCount, {&kPixel, 1});
             for (int i = 0; i < kCount; i += 3) {
                 const int corners[] = {i, i + 1, i + 2, i + 2};
                 flat.FillFlatPolygon(points.data(), corners, 4, kPixel);
             }
         }},
        {smooth, [&](bool) { smooth.FillTriangles(points.data(), colours.data(), indices.data(), kCount); }},
        {lit,
         [&](bool) {
             lit.FillTexturedTriangles(points.data(), colours.data(), texCoords.data(), indices.data(), indices.data(),
                                       kCount);
         }},
    };
    for (const auto& [drawer, draw] : cases) {
        Canvas canvases[] = {Canvas(32), Canvas(32)};
        for (const bool isLongWay : {false, true}) {
            canvases[isLongWay].AttachTo(drawer);
            if (isLongWay) drawer.options |= kSpanStipple, drawer.opacity = kOpaque - 1;
            drawer.SelectFillers();
            draw(isLongWay);
        }
        EXPECT_EQ(canvases[0].pixels, canvases[1].pixels);
        EXPECT_EQ(canvases[0].depths, canvases[1].depths);
        EXPECT_NE(canvases[0].pixels, Canvas(32).pixels);
    }
}

// Thinner than a pixel, they may still cover the centres of some.
TEST(SpanDrawer, ThinTrianglesKeepToTheColoursOfTheirCorners) {
    std::minstd_rand random(4);
    std::uniform_real_distribution<float> share(0.1f, 0.9f), shift(-0.01f, 0.01f);
    int covered = 0, wrong = 0;
    for (int i = 0; i < 3000; ++i) {
        const auto centre = [&] { return Vector3{random() % kWidth + 0.5f, random() % kHeight + 0.5f, 0.5f}; };
        const Vector3 from = centre(), to = centre(), red[] = {{share(random)}, {share(random)}, {share(random)}};
        Vector3 points[] = {from + (to - from) * share(random), from, to};
        for (Vector3& point : points) point += {shift(random), shift(random), 0};

        Canvas canvas(32);
        std::ranges::fill(canvas.pixels, uint8_t(0));
        TVLTexturedSpanDrawer drawer;
        canvas.AttachTo(drawer);
        drawer.zBuffer = nullptr;
        drawer.SelectFillers();
        drawer.FillTriangles(points, red, kCorners, 3);
        const auto [darkest, brightest] = std::minmax({red[0].x, red[1].x, red[2].x});
        for (int k = 0; k < kWidth * kHeight; ++k) {
            const float shown = float(canvas.Pixel(k % kWidth, k / kWidth) >> 16) / 256;
            if (shown == 0) continue;
            ++covered;
            wrong += shown < darkest - 0.01f || shown > brightest + 0.01f;
        }
    }
    EXPECT_GT(covered, 1000);
    EXPECT_EQ(wrong, 0);
}

TEST(SpanDrawer, TakesAnyNumbersAndTargetsOfAnySize) {
    constexpr int kCount = 15;
    const float kWild[] = {0, 0.4f, 1.6f, 2.5f, 31.5f, 2048, 1e-30f, -1e9f, 1e9f, 1e30f, INFINITY, -INFINITY, NAN};
    std::minstd_rand random(5);
    const auto wild = [&] { return kWild[random() % std::size(kWild)]; };
    const std::vector<uint32_t> colours(512);
    for (const auto& [width, height] : {std::pair{1, 1}, {3, 5}, {kWidth, kHeight}}) {
        std::vector<uint32_t> pixels(width * height);
        std::vector<int32_t> depths(width * height);
        const TVLPixelMap map({.base = pixels.data(), .rowBytes = width * 4, .width = width, .height = height});
        TVLTexturedSpanDrawer smooth;
        TVLRampSpanDrawer ramp;
        ramp.ramp32 = colours.data();
        for (TVLSpanDrawer* drawer : {static_cast<TVLSpanDrawer*>(&smooth), static_cast<TVLSpanDrawer*>(&ramp)}) {
            drawer->SetTarget(&map);
            drawer->SetClipRect(nullptr);
            drawer->zBuffer = depths.data();
            drawer->SelectFillers();
        }
        for (int i = 0; i < 4000; ++i) {
            Vector3 points[kCount], lights[kCount];
            float intensities[kCount];
            int indices[kCount];
            for (int k = 0; k < kCount; ++k) {
                points[k] = {wild(), wild(), wild()}, lights[k] = {wild(), wild(), wild()};
                intensities[k] = wild(), indices[k] = k;
            }
            smooth.FillTriangles(points, lights, indices, kCount);
            std::ranges::fill(depths, 0);
            ramp.FillTriangles(points, intensities, indices, kCount);
        }
    }
}

TEST(PickDrawer, RecordsWhatLiesUnderTheMouse) {
    const Vector3 points[] = {{10, 10, 0.5f},       {40, 10, 0.5f},       {10, 40, 0.25f},
                              {20.2f, 20.2f, 0.3f}, {20.3f, 20.2f, 0.3f}, {20.2f, 20.3f, 0.3f}};
    const struct {
        const char* what;
        TVLRect mouse;
        std::array<int, 3> corners;
        int hits;
        double depth;
    } cases[] = {
        {"inside", {14, 20, 15, 21}, {0, 1, 2}, 1, 0.5 - 10.5 / 120},
        {"beside the long edge, within its rows and columns", {35, 35, 36, 36}, {0, 1, 2}, 0, 0},
        {"smaller than a pixel", {19, 19, 22, 22}, {3, 4, 5}, 1, 0.3},
        {"above", {14, 2, 15, 5}, {0, 1, 2}, 0, 0},
    };
    for (const auto& c : cases) {
        Canvas canvas(32);
        TVLPickSpanDrawer drawer;
        drawer.SetTarget(&canvas.map);
        drawer.SetClipRect(&c.mouse);
        drawer.SelectFillers();
        drawer.pickId = 5, drawer.pickTag = 6;
        drawer.FillFlatPolygon(points, c.corners.data(), 3, 0);
        ASSERT_EQ(drawer.hitList.size(), size_t(c.hits)) << c.what;
        if (!c.hits) continue;
        EXPECT_EQ(drawer.hitList[0].id, 5);
        EXPECT_EQ(drawer.hitList[0].tag, 6);
        EXPECT_NEAR(drawer.hitList[0].depth / double(1 << 27), c.depth, 0.01) << c.what;
    }
}

// A wall across flat ground: it hides what lies behind its foot, and the ground before it stays.
TEST(SpanFillers, LandscapesRiseOutOfTheirTexture) {
    constexpr int kSide = 16;
    std::vector<uint32_t> texels(kSide * kSide, 0x208020);
    std::vector<uint8_t> heights(kSide * kSide, 0);
    for (int x = 0; x < kSide; ++x) {
        for (const int y : {9, 10, 11}) texels[y * kSide + x] = 0xC0C0C0, heights[y * kSide + x] = 12;
    }
    const TVLPixelMap texture(
        {.base = texels.data(), .rowBytes = kSide * 4, .width = kSide, .height = kSide, .depth = 32});
    const TVLPixelMap heightMap(
        {.base = heights.data(), .rowBytes = kSide, .width = kSide, .height = kSide, .depth = 8});

    for (const bool perspective : {false, true}) {
        Canvas canvas(32);
        std::fill(canvas.pixels.begin(), canvas.pixels.end(), uint8_t(0));
        TVLDecalSpanDrawer drawer;
        canvas.AttachTo(drawer);
        drawer.perspective = perspective;
        drawer.SetTexture(&texture);
        // A texel for each pixel, half way to the eye.
        const Vector3 corners[] = {{16, 16, 0.5f}, {32, 16, 0.5f}, {32, 32, 0.5f}, {16, 32, 0.5f}};
        const TVLTexCoord texCoords[] = {{0, 0}, {1, 0}, {1, 1}, {0, 1}};
        constexpr int kSquare[] = {0, 1, 2, 3};
        drawer.FillDecalPolygon(corners, texCoords, kSquare, nullptr, 4);
        std::fill(canvas.pixels.begin(), canvas.pixels.end(), uint8_t(0));

        const auto draw = [&] {
            drawer.edgeX[0] = int64_t{16} << TVLSpanDrawer::kEdgeBits, drawer.edgeStep[0] = 0;
            drawer.edgeX[1] = int64_t{32} << TVLSpanDrawer::kEdgeBits, drawer.edgeStep[1] = 0;
            return drawer.FillHeightSpans(1, 0, 16, 32);
        };
        EXPECT_EQ(draw(), 32);
        EXPECT_EQ(canvas.Pixel(24, 24), 0u) << "without heights";
        drawer.StartLandscape(&heightMap);
        EXPECT_EQ(draw(), 32);
        const auto green = [&](int y) { return (canvas.Pixel(24, y) >> 16 & 0xFF) < 0x30; };
        EXPECT_TRUE(green(31) && green(28)) << "before the wall";
        EXPECT_FALSE(green(27)) << "its foot";
        EXPECT_FALSE(green(20)) << "six rows up";
        EXPECT_TRUE(green(16)) << "the ground behind it";
        EXPECT_EQ(canvas.Pixel(15, 24), 0u);
        EXPECT_EQ(canvas.Pixel(32, 24), 0u);
    }
}
