// Reflection and bump maps of final images, pixel by pixel against the plain formula for a ball.
#include "tavex/render/context/testing/picture.h"
#include "tavex/render/image/testing/image_fixture.h"
#include "tavex/scene/geometry/image_maps.h"
#include "tavex/scene/services.h"

namespace {

constexpr int kSize = 240;

// A ball of radius 1 whose texture runs round the y axis, as seen from outside or mirrored.
GeomMeshPtr Ball(bool isMirrored) {
    constexpr int kColumns = 128, kRows = 64;
    std::string text = "usemtl skin\n";
    const auto add = [&text](const char* format, auto... values) {
        char line[100];
        std::snprintf(line, sizeof line, format, values...);
        text += line;
    };
    for (int row = 0; row <= kRows; ++row) {
        const double down = M_PI * row / kRows;
        for (int column = 0; column < kColumns; ++column) {
            const double round = 2 * M_PI * column / kColumns;
            add("v %f %f %f\n", std::sin(down) * std::sin(round), std::cos(down), std::sin(down) * std::cos(round));
        }
        for (int column = 0; column <= kColumns; ++column) {
            const double u = double(column) / kColumns;
            add("vt %f %f\n", isMirrored ? 1 - u : u, 1 - double(row) / kRows);
        }
    }
    for (int row = 0; row < kRows; ++row) {
        for (int column = 0; column < kColumns; ++column) {
            const int next = (column + 1) % kColumns, upper = row * kColumns + 1, lower = upper + kColumns;
            const int upperTex = row * (kColumns + 1) + column + 1, lowerTex = upperTex + kColumns + 1;
            add("f %d/%d %d/%d %d/%d %d/%d\n", upper + column, upperTex, lower + column, lowerTex, lower + next,
                lowerTex + 1, upper + next, upperTex + 1);
        }
    }
    return MeshFromObj(text);
}

// From a function of u and v.
std::unique_ptr<TVLImage> ImageOf(const std::function<Vector3(float u, float v)>& colour) {
    constexpr int kWidth = 512, kHeight = 256;
    auto image = std::make_unique<TVLImage>(kWidth, kHeight, 32, true, VLImageMemory::Plain);
    for (int y = 0; y < kHeight; ++y) {
        for (int x = 0; x < kWidth; ++x) {
            const Vector3 c = colour(x / (kWidth - 1.0f), 1 - y / (kHeight - 1.0f)) * 255;
            *image->PixelMap().At<uint32_t>(x, y) =
                uint32_t(std::lrint(c.x)) << 16 | uint32_t(std::lrint(c.y)) << 8 | uint32_t(std::lrint(c.z));
        }
    }
    return image;
}

struct PictureReceiver : ImageReceiver {
    bool Begin(int width, int height) override { return picture = TestPicture(width, height), true; }
    void StoreRow(int row, std::span<const uint32_t> pixels) override {
        std::copy(pixels.begin(), pixels.end(), &picture.At(0, row));
    }
    void End(bool) override {}
    TestPicture picture{1, 1};
};

struct BallPicture {
    // The formula gets a point of the ball, which is its normal as well, and the way to the eye.
    BallPicture(const MaterialRecord& material, bool isMirrored, std::span<const std::unique_ptr<light>> lights,
                const std::function<Vector3(const Vector3& point, const Vector3& toEye)>& formula) {
        const Vector3 place{1.5f, 1.8f, 3};
        const TestCamera eye(place, {0, 0, 0}, 1.5f, kSize, kSize);
        Subject ball(Ball(isMirrored), material);
        const ImageMesh seen = ball.Seen(eye);
        PictureReceiver receiver;
        const EngineServices services = std::exchange(gServices, {.cancelled = [] { return false; }});
        ShadingSetup setup = SetupFor(eye, lights);
        setup.eye = {0, 0, 0};
        MakeImage({&seen, 1}, setup, {.width = kSize, .height = kSize}, receiver);
        gServices = services;
        made = receiver.picture;

        // Three places before the camera tell how its pixels lie in space.
        const auto pixelOf = [&](const Vector3& point) {
            return MatrixTransformPoint(MatrixTransformPoint(point, eye.toWorld), eye.toPixels);
        };
        const Vector3 centre = pixelOf({0, 0, -1}), right = pixelOf({1, 0, -1}), up = pixelOf({0, 1, -1});
        int compared = 0;
        for (int y = 0; y < kSize; ++y) {
            for (int x = 0; x < kSize; ++x) {
                const Vector3 way = Normalized(MatrixTransformDirection(
                    {(x + 0.5f - centre.x) / (right.x - centre.x), (y + 0.5f - centre.y) / (up.y - centre.y), -1},
                    eye.toWorld));
                const float along = -Dot(place, way), square = along * along - Dot(place, place) + 1;
                if (square < 0) continue;
                const Vector3 point = place + way * (along - std::sqrt(square)), toEye = way * -1;
                const Vector3 colour = formula(point, toEye);
                uint32_t pixel = 0;
                for (int i = 0; i < 3; ++i)
                    pixel = pixel << 8 | uint32_t(std::lrint(std::clamp(colour[i], 0.0f, 1.0f) * 255));
                expected.At(x, y) = pixel;
                // Not at the rim and round the poles, where the texture comes together.
                if (Dot(point, toEye) < 0.3f || std::abs(point.y) > 0.95f) continue;
                ++compared;
                for (int shift = 0; shift <= 16; shift += 8) {
                    const int off = std::abs(int(made.At(x, y) >> shift & 255) - int(pixel >> shift & 255));
                    largest = std::max(largest, off);
                    average += float(off) / 3;
                }
            }
        }
        average /= float(compared);
    }

    TestPicture made{kSize, kSize}, expected{kSize, kSize};
    int largest = 0;
    float average = 0;  // difference of a channel
};

void Save(const char* name, std::span<const BallPicture> balls) {
    TestPicture sheet(kSize * int(balls.size()), 2 * kSize);
    for (size_t i = 0; i < balls.size(); ++i) {
        sheet.Insert(balls[i].made, int(i) * kSize, 0);
        sheet.Insert(balls[i].expected, int(i) * kSize, kSize);
    }
    sheet.Save(name);
}

Vector3 Times(const Vector3& a, const Vector3& b) {
    return {a.x * b.x, a.y * b.y, a.z * b.z};
}

}  // namespace

TEST(SurfaceMaps, MirrorTheSurroundings) {
    const auto sky = [](float u, float v) {
        const float round = 2 * float(M_PI) * u;
        return Vector3{0.5f + 0.4f * std::sin(round), 0.1f + 0.8f * v, 0.5f + 0.4f * std::cos(round)};
    };
    const int map = gImageMaps.AddTextureMap("sky", "sky");
    gImageMaps.TextureMapAt(map)->image = ImageOf(sky);

    const std::unique_ptr<light> lights[] = {LightFrom({0.3f, 1, 0.8f}, 0.9f, 0.9f, 0.9f)};
    const Vector3 way = Normalized({0.3f, 1, 0.8f}), diffuse{0.5f, 0.3f, 0.2f}, tint{1, 0.9f, 0.6f}, one{1, 1, 1};
    constexpr float kStrength = 0.6f;
    std::vector<BallPicture> balls;
    for (const uint32_t flags : {0u, +kReflectThruLights, +kReflectThruKd, kReflectThruLights | kReflectThruKd}) {
        const MaterialRecord material{.name = "skin",
                                      .KdColor = {diffuse.x, diffuse.y, diffuse.z, 1},
                                      .KsColor = {},
                                      .ReflectionColor = {tint.x, tint.y, tint.z, 1},
                                      .reflectionStrength = kStrength,
                                      .reflectionIndex = map,
                                      .flags = flags};
        const auto formula = [&](const Vector3& point, const Vector3& toEye) {
            const Vector3 mirrored = point * (2 * Dot(point, toEye)) - toEye;
            const float u = std::atan2(mirrored.z, -mirrored.x) / (2 * float(M_PI)) + 0.25f;
            const Vector3 seen = Times(sky(u, (mirrored.y + 1) / 2), tint);
            const Vector3 lit = one * (0.9f * std::max(0.0f, Dot(point, way)));
            if (flags == 0) return Times(lit, diffuse) + seen * kStrength;
            if (flags == kReflectThruLights) return Times(lit, diffuse + seen * kStrength);
            if (flags == kReflectThruKd) return Times(diffuse, lit + seen * kStrength);
            return Times(Times(lit, diffuse), seen + (one - seen) * (1 - kStrength));
        };
        const BallPicture& ball = balls.emplace_back(material, false, lights, formula);
        EXPECT_LT(ball.average, 1) << flags;
        EXPECT_LE(ball.largest, 4) << flags;
    }
    Save("reflection_maps", balls);
    gImageMaps.TextureMapAt(map)->image = nullptr;
}

// Dots that stand out of the surface: the side towards the light is bright, however the texture lies on it.
TEST(SurfaceMaps, RaiseTheSurface) {
    constexpr int kRound = 16, kDown = 8;
    constexpr float kSteepness = 0.9f, kStrength = 0.4f;
    // How the height changes along u and v, from -1 to 1.
    const auto slopes = [](float u, float v) {
        const float x = 2 * float(M_PI) * kRound * u, y = 2 * float(M_PI) * kDown * v;
        return Vector3{-std::sin(x) * std::cos(y), -std::cos(x) * std::sin(y), 0} * kSteepness;
    };
    const int map = gImageMaps.AddBumpMap("dots", "dots");
    gImageMaps.BumpMapAt(map)->image = ImageOf([&](float u, float v) {
        const Vector3 slope = slopes(u, v);
        return Vector3{0.5f + slope.x / 2, 0.5f + slope.y / 2, 0};
    });

    const std::unique_ptr<light> lights[] = {LightFrom({-0.6f, 0.7f, 0.8f}, 1, 1, 1)};
    const Vector3 way = Normalized({-0.6f, 0.7f, 0.8f});
    const MaterialRecord material{.name = "skin", .KsColor = {}, .bumpStrength = kStrength, .bumpIndex = map};
    std::vector<BallPicture> balls;
    for (const bool isMirrored : {false, true}) {
        const auto formula = [&](const Vector3& point, const Vector3&) {
            const float u = std::atan2(point.x, point.z) / (2 * float(M_PI)), v = 1 - std::acos(point.y) / float(M_PI);
            const Vector3 slope = slopes(u < 0 ? u + 1 : u, v) * (2 * kStrength);
            const Vector3 round = Normalized({point.z, 0, -point.x}), up = Cross(point, round);
            const float brightness = Dot(Normalized(point - round * slope.x - up * slope.y), way);
            return Vector3{1, 1, 1} * std::max(0.0f, brightness);
        };
        const BallPicture& ball = balls.emplace_back(material, isMirrored, lights, formula);
        EXPECT_LT(ball.average, 2) << isMirrored;
        EXPECT_LE(ball.largest, 20) << isMirrored;
    }
    Save("bump_maps", balls);
    gImageMaps.BumpMapAt(map)->image = nullptr;
}
