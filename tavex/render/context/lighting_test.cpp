#include "tavex/render/context/lights.h"
#include "tavex/render/context/render_context.h"
#include "tavex/render/context/testing/picture.h"

namespace {

constexpr float kIdentity[16] = {1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1};
constexpr Vector3 kUp{0, 0, 1};

// One vertex at the origin and one light.
struct LitVertex {
    explicit LitVertex(const TVLLight& light) {
        context.lights = {light};
        context.SetVertexArray(&origin.x, 3, 1);
        context.SetNormalArray(&kUp.x, 3, 1);
        context.SetAmbientLight({});
        context.SetSpecularColor({});
        context.TransformLights(kIdentity);
    }
    float Brightness(const Vector3& normal = kUp) { return context.ShadeColor(0, normal, {1, 1, 1}).x; }

    Vector3 origin;
    TVLRenderContext context;
};

TVLLight SpotAt(const Vector3& place, const Vector3& towards) {
    TVLLight light{.kind = TVLLight::kSpot, .direction = towards, .color = {0.8f, 0.8f, 0.8f}, .position = place};
    light.SetCone(0.5f, 0.9f);
    light.attenuation = TVLLight::kNotAttenuated;
    return light;
}

}  // namespace

TEST(Lighting, FollowsTheLight) {
    const TVLLight distant{.direction = {0, 0, 5}, .color = {0.8f, 0.8f, 0.8f}};
    TVLLight ranged = SpotAt({0, 0, 3}, kUp), near = ranged;
    ranged.attenuation = near.attenuation = TVLLight::kBetweenRanges;
    ranged.SetRange(2, 4);
    near.SetRange(3.5f, 4);
    const float tilt = std::sqrt(1 - 0.7f * 0.7f);
    TVLLight startsOutside = SpotAt({0, 0, 3}, {tilt, 0, 0.7f});
    startsOutside.SetCone(0.9f, 0.5f);
    const float darkest = 5 / 256.0f, brightest = 255 / 256.0f - 1 / 32.0f, edge = (0.7f - 0.5f) / 0.4f;
    const struct {
        const char* what;
        TVLLight light;
        Vector3 normal;
        float expected;
    } cases[] = {
        {"from above", distant, kUp, 0.8f},
        {"aslant", distant, {std::sqrt(0.75f), 0, 0.5f}, 0.4f},
        {"from behind", distant, {0, 0, -1}, darkest},
        {"too much of it", {.direction = kUp, .color = {9, 9, 9}}, kUp, brightest},
        {"in the middle of a spot", SpotAt({0, 0, 3}, kUp), kUp, 0.8f},
        {"at the soft edge of a spot", SpotAt({0, 0, 3}, {tilt, 0, 0.7f}), kUp, 0.8f * edge * edge * edge},
        {"outside of a spot", SpotAt({0, 0, 3}, {1, 0, 0.3f}), kUp, darkest},
        {"outside of a spot that would fade farther out", startsOutside, kUp, darkest},
        {"half way out of a light's reach", ranged, kUp, 0.4f},
        {"well within its reach", near, kUp, 0.8f},
    };
    for (const auto& c : cases) EXPECT_NEAR(LitVertex(c.light).Brightness(c.normal), c.expected, 0.002f) << c.what;

    LitVertex both(distant);
    both.context.twoSidedLighting = true;
    EXPECT_NEAR(both.Brightness({0, 0, -1}), 0.8f, 0.002f);
}

TEST(Lighting, HasHighlightsWhereLightIsMirrored) {
    LitVertex vertex({.direction = kUp, .color = {0.1f, 0.1f, 0.1f}, .specular = {1, 1, 1}});
    vertex.context.SetSpecularColor({0.5f, 0.5f, 0.5f});
    vertex.context.SetEyeFromMatrix(kIdentity, true);
    EXPECT_NEAR(vertex.Brightness(), 0.6f, 0.002f);
    EXPECT_LT(vertex.Brightness({0.5f, 0, std::sqrt(0.75f)}), 0.2f);
}

TEST(Lighting, FadesIntoTheDistance) {
    LitVertex vertex({.direction = kUp, .color = {0.8f, 0.8f, 0.8f}});
    TVLRenderContext& context = vertex.context;
    context.depthCue = true;
    context.fogColor = {0.2f, 0.2f, 0.2f};
    context.fogNear = 2;
    context.fogScale = 1 / 4.0f;
    for (const auto& [distance, expected] : {std::pair{1.5f, 0.8f}, {4, 0.5f}, {7, 0.2f}}) {
        const float view[16] = {1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 1, 0, 0, 0, distance};
        ASSERT_TRUE(context.TransformMesh(view, {1, 1, 1}, {}));
        EXPECT_NEAR(vertex.Brightness(), expected, 0.002f) << distance;
    }

    // Far away a texture of half brightness gets just the light that makes it look like the fog.
    TestPicture grey(8, 8);
    std::ranges::fill(grey.pixels, 0x808080u);
    const TVLPixelMap texture = grey.Map();
    context.SetTexture(&texture);
    context.SetDisplayMode(kModeLitTexture);
    EXPECT_NEAR(vertex.Brightness(), 0.2f, 0.002f);
    // White stripes between red ones stay white, however wide they are.
    for (const int width : {1, 2, 4, 8}) {
        TestPicture striped(64, 8);
        for (size_t i = 0; i < striped.pixels.size(); ++i) striped.pixels[i] = i / width % 2 ? 0xff0000 : 0xffffff;
        const TVLPixelMap stripes = striped.Map();
        context.SetTexture(nullptr);
        context.SetTexture(&stripes);
        const Vector3 light = context.ShadeColor(0, kUp, {1, 1, 1});
        EXPECT_NEAR(light.y, light.x, 0.002f) << width;
    }
    context.SetTexture(&texture);
    context.SetDisplayMode(kModeSmooth);

    // In a haze blue fades before green, and green before red; the farthest mountains still show.
    context.fogMode = TVLRenderContext::kHaze;
    Vector3 before{0.8f, 0.8f, 0.8f};
    for (const auto& [distance, red] :
         {std::pair{2.0f, 0.8f}, {4, 0.2f + 0.6f * 0.9f}, {40, 0.2f + 0.6f * 0.45f / 1.4f}}) {
        const float view[16] = {1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 1, 0, 0, 0, distance};
        ASSERT_TRUE(context.TransformMesh(view, {1, 1, 1}, {}));
        const Vector3 seen = context.ShadeColor(0, kUp, {1, 1, 1});
        EXPECT_NEAR(seen.x, red, 0.002f) << distance;
        EXPECT_TRUE(distance == 2 ? seen.z == seen.x : seen.z < seen.y && seen.y < seen.x) << distance;
        EXPECT_TRUE(seen.z <= before.z && seen.z > 0.2f) << distance;
        before = seen;
    }
}

// A mesh's space can be given as a matrix or as a frame: three axes and an origin.
TEST(Lighting, TakesFramesLikeMatrices) {
    const float matrix[16] = {0, 1, 0, 0, -1, 0, 0, 0, 0, 0, 1, 0, 0.5f, 0, 1, 1};
    const float frame[12] = {0, 1, 0, -1, 0, 0, 0, 0, 1, 0.5f, 0, 1};
    LitVertex vertex(SpotAt({1, 0, 2}, {0.3f, 0, 1}));
    TVLRenderContext& context = vertex.context;
    context.SetSpecularColor({0.5f, 0.5f, 0.5f});
    context.TransformLights(matrix);
    context.SetEyeFromMatrix(matrix, true);
    const TVLLight light = context.lights[0];
    const float brightness = vertex.Brightness();
    context.TransformLights(kIdentity);
    context.SetEyeFromMatrix(kIdentity, false);
    context.TransformLightsToFrame(frame);
    context.SetEyeFromFrame(frame, true);
    EXPECT_EQ(context.lights[0].directionEye, light.directionEye);
    EXPECT_EQ(context.lights[0].positionEye, light.positionEye);
    EXPECT_EQ(vertex.Brightness(), brightness);

    // The third column is the depth, with perspective and without.
    vertex.origin = {1, 2, 3};
    for (const bool isParallel : {true, false}) {
        const float view[16] = {1, 0, 0, 0, 0, 1, 0, 0, 0, 0, float(isParallel), float(!isParallel), 0, 0, 5, 5};
        ASSERT_TRUE(context.TransformMesh(view, {1, 1, 1}, {}));
        const Vector3 expected = context.ScreenPoints()[0];
        const float asFrame[12] = {1, 0, 0, 0, 1, 0, 0, 0, 1, 0, 0, 5};
        ASSERT_TRUE(context.TransformMeshAffine(asFrame, {1, 1, 1}, {}));
        EXPECT_EQ(context.ScreenPoints()[0], expected) << isParallel;
    }
}

TEST(LightSet, DrawsALitBall) {
    TVLLightSet set;
    set.sphereLights.resize(1);
    set.sphereLights[0].SetColor(200, 100, 0);
    set.sphereLights[0].SetDirection({-0.6f, 0, 0});
    set.sphereLights[0].SetHighlight(50, 0.5f);
    TestPicture picture(120, 100);
    set.diameter = 80;
    set.RenderSphere(picture.Map(), 60, 50);
    picture.Save("lit_ball");
    EXPECT_EQ(set.BoundsAt(60, 50), (TVLRect{20, 10, 100, 90}));
    const auto red = [&](int x, int y) { return picture.At(x, y) >> 16 & 255; };
    EXPECT_EQ(picture.At(22, 12), 0u) << "outside";
    EXPECT_GT(std::max(red(30, 50), red(90, 50)), 3 * std::min(red(30, 50), red(90, 50))) << "light from one side";

    set.diameter = 0;
    set.RenderSphere(picture.Map(), 60, 50);
    set.diameter = 1;
    set.RenderSphere(picture.Map(), 60, 50);
    set.diameter = 4000;
    set.RenderSphere(picture.Map(), 60, 50);
}
