#include "tavex/scene/props/light.h"

#include "tavex/base/vectors_and_matrices.h"
#include "tavex/render/context/render_context.h"
#include "tavex/scene/actor/pointing.h"
#include "tavex/scene/deform/zone_channel.h"
#include "tavex/scene/props/base_prop.h"
#include "tavex/scene/props/camera.h"
#include "tavex/scene/props/sphere_handles.h"
#include "tavex/scene/testing/small_figure.h"

namespace {

class LightTest : public testing::Test {
  protected:
    LightTest() {
        scene.BuildDefaultLights();
        lamp = scene.lights.GetFirst();
    }
    // Shining down from one unit above the origin.
    void HangUp() {
        for (const auto& [id, value] : {std::pair{int(kRotateXId), -90.0f},
                                        {int(kRotateYId), 0.0f},
                                        {int(kTranslateXId), 0.0f},
                                        {int(kTranslateYId), 1.0f},
                                        {int(kTranslateZId), 0.0f}}) {
            lamp->FindChannelById(id)->KeyAllWithValue(value);
        }
        scene.UpdateAll();
        lamp->colourRed = lamp->colourGreen = lamp->colourBlue = 1;
        lamp->PrepareForRender({});
    }
    float DiffuseAt(const Vector3& point, const Vector3& normal = {0, 1, 0}) {
        LightContribution diffuse, specular;
        lamp->Illuminate(normal, point, &diffuse, &specular, false, nullptr, 0);
        return diffuse.red / 65535;
    }

    SmallFigure person;
    CUniverse& scene = person.scene;
    light* lamp = nullptr;
};

TEST_F(LightTest, TheDefaultLightIsASpotWithAShadowCamera) {
    scene.BuildDefaultLights();
    ASSERT_EQ(scene.lights.GetCount(), 2);
    EXPECT_EQ(lamp->lightType, kSpotLight);
    ASSERT_NE(lamp->depthCamera, nullptr);
    EXPECT_TRUE(lamp->depthCamera->IsLightCamera());
    EXPECT_EQ(lamp->depthCamera->ParentLight(), lamp);
    EXPECT_TRUE(lamp->CastsShadow());
    const float turn = lamp->FindChannelById(kRotateYId)->GetValue();
    EXPECT_TRUE(turn >= -120 && turn <= -60);
    EXPECT_FALSE(lamp->FindChannelById(kLiteFalloffEndId)->IsHidden());

    lamp->SetLightType(kInfiniteLight);
    EXPECT_TRUE(lamp->FindChannelById(kLiteFalloffEndId)->IsHidden());
    EXPECT_TRUE(lamp->FindChannelById(kTranslateXId)->IsHidden());

    lamp->depthCamera->SetParent(scene.rootActor);  // as a damaged scene has it
    EXPECT_EQ(lamp->depthCamera->ParentLight(), nullptr);
}

TEST_F(LightTest, ASpotFallsOffToItsRimAndWithDistance) {
    HangUp();
    EXPECT_NEAR(DiffuseAt({0, 0, 0}), 1, 0.001f);
    lamp->cosFalloffStart = 0.9f;
    lamp->cosFalloffEnd = 0.5f;
    EXPECT_EQ(DiffuseAt({2, 0, 0}), 0) << "outside of the cone";
    const float rim = DiffuseAt({1, 0, 0});
    EXPECT_GT(rim, 0);
    EXPECT_LT(rim, 0.3f);
    EXPECT_GT(DiffuseAt({0.4f, 0, 0}, {-1, 0, 0}), 0.3f) << "a wall beside it";

    lamp->attenStart = 0.5f;
    lamp->attenEnd = 1.5f;
    EXPECT_NEAR(DiffuseAt({0, 0, 0}), 0.5f, 0.001f);
    EXPECT_EQ(DiffuseAt({0, -1, 0}), 0);
    lamp->attenStart = 2;
    EXPECT_NEAR(DiffuseAt({0, 0, 0}), 1, 0.001f) << "a range that ends before it starts counts for nothing";

    lamp->SetLightOn(false);
    lamp->PrepareForRender({});
    EXPECT_EQ(DiffuseAt({0, 0, 0}), 0);
}

TEST_F(LightTest, ItsShadowsAreNotStretchedWithWhatItHangsOn) {
    actor* const post = person.NewActor("post", person.root, kPropType);
    post->CreateStandardChannels();
    post->FindChannelById(kScaleYId)->SetValue(10);
    scene.UpdateAll();
    lamp->SetParent(post, {.keepsPlace = true});
    scene.UpdateAll();
    const Vector3 size = MatrixGetScale(lamp->depthCamera->worldMatrix);
    EXPECT_NEAR(size.x, size.y, 1e-3f * size.y);
    EXPECT_NEAR(size.x, size.z, 1e-3f * size.z);
}

TEST_F(LightTest, ShadowsAreSoftAndNeverDarkerThanTheirStrength) {
    lamp->SetDepthMapSize(16);
    lamp->AllocateDepthMap();
    MatrixScale(1000, 1000, 1, lamp->depthMatrix);  // pixels
    lamp->PrepareForRender({});
    ASSERT_EQ(lamp->depthMap.size(), 17u * 17);
    EXPECT_FLOAT_EQ(lamp->ShadowFactor({5, 5, 0.5f}), 1) << "an empty map";
    std::fill(lamp->depthMap.begin(), lamp->depthMap.end(), 0.6f);
    EXPECT_FLOAT_EQ(lamp->ShadowFactor({5, 5, 0.7f}), 1) << "in front of what the map shows";
    EXPECT_FLOAT_EQ(lamp->ShadowFactor({5, 5, 0.5f}), 0);
    EXPECT_EQ(lamp->ShadowFactor({16, 5, 0.5f}), 1) << "outside of the map";
    EXPECT_FLOAT_EQ(lamp->ShadowFactor({15.9f, 15.9f, 0.5f}), 0);
    lamp->depthMapStrength = 0.4f;
    EXPECT_FLOAT_EQ(lamp->ShadowFactor({5, 5, 0.5f}), 0.6f);
    lamp->depthMapStrength = 0;
    EXPECT_FALSE(lamp->CastsShadow());
}

TEST_F(LightTest, ColourAndIntensityAreSeparate) {
    lamp->SetColour({65535, 32768, 0}, false);
    lamp->FindChannelById(kKdIntensityId)->SetValue(0.5f);
    EXPECT_EQ(lamp->ColorChannels(true).red, 65535);
    EXPECT_NEAR(lamp->ColorChannels(false).red, 32767, 1);
    EXPECT_FLOAT_EQ(lamp->Brightness(), 0.5f);
    lamp->SetColour({32768, 0, 0}, true);
    lamp->SetIntensityNormalized(2);
    EXPECT_NEAR(lamp->Brightness(), 2, 1e-5f);
    EXPECT_EQ(lamp->ColorChannels(false).red, 65535) << "no brighter than white";
    lamp->FindChannelById(kKdGreenId)->SetValue(0.9f);
    lamp->SetColour(lamp->ColorChannels(true), true);
    EXPECT_EQ(lamp->FindChannelById(kKdGreenId)->GetValue(), 0.9f) << "confirmed as it was";
}

TEST_F(LightTest, PointsWhereItIsTold) {
    const Vector3 wanted = Normalized({0.3f, 0.8f, -0.5f});
    lamp->SetDirection(wanted, false);
    EXPECT_LT(Length(lamp->GetDirection(false) - wanted), 0.001f);

    auto* eye = NewObject<camera>(kCameraType, &scene);
    eye->Init(2, 2);
    eye->CreateTransformChannels();
    scene.AddActor(eye, false);
    scene.currentCamera = eye;
    eye->FindChannelById(kRotateYId)->SetValue(50);
    eye->UpdateTransforms();
    lamp->SetDirection(wanted, true);
    EXPECT_LT(Length(lamp->GetDirection(true) - wanted), 0.001f);
    EXPECT_GT(Length(lamp->GetDirection(false) - wanted), 0.1f);

    // An infinite light shows its direction before the camera, but stays where it is, with what hangs on it.
    lamp->SetLightType(kInfiniteLight);
    lamp->SetDirection(wanted, false);
    const Matrix4 place = lamp->worldMatrix;
    float nearest = 0, farthest = 0;
    scene.display.lightDisplay = true;
    lamp->ScreenDepthRange({}, &nearest, &farthest);
    EXPECT_EQ(lamp->worldMatrix, place);
    lamp->SetPointAtTarget(person.Part("lHand"));
    scene.UpdateAndSolve();
    EXPECT_GT(Dot(lamp->GetDirection(false), wanted), 0.98f) << "it goes on shining from its side";

    const Vector3 aimed = lamp->GetDirection(false);
    ActorStopPointing(lamp);
    scene.UpdateAndSolve();
    EXPECT_LT(Length(lamp->GetDirection(false) - aimed), 0.001f);
}

TEST_F(LightTest, LightsTheView) {
    TVLRenderContext context;
    const Restoring current(gCurrentRenderContext, &context);
    context.lights.clear();
    lamp->AddToRenderContext();
    ASSERT_EQ(context.lights.size(), 1u);
    EXPECT_EQ(context.lights[0].kind, TVLLight::kSpot);
    lamp->SetLightOn(false);
    lamp->AddToRenderContext();
    EXPECT_EQ(context.lights.size(), 1u);
}

// ---- Balls ----

TEST(Spheres, AHandleEditsAMatrix) {
    SmallFigure person;
    auto* zone = new CZoneChannel(kAnyZoneChannel);
    actor* arm = person.Part("lForeArm");
    zone->ZoneSetup(nullptr, "zone", 1, kJointXId, arm, 0);
    arm->AddChannel(zone, true);

    auto* handle = NewObject<CMatSphere>(kMatSphereType, &person.scene);
    handle->Reset();
    handle->CreateStandardChannels();
    person.scene.AddActor(handle, false);
    handle->SetTarget(zone);
    Matrix4& edited = zone->innerSphere.matrix;
    MatrixScale(0.15f, 0.15f, 0.15f, edited);
    edited[13] = 0.2f;
    const Matrix4 before = edited;
    handle->SetMatrix(&edited);
    EXPECT_NEAR(handle->FindChannelById(kScaleXId)->GetValue(), 0.15f, 1e-5f);
    EXPECT_FLOAT_EQ(handle->FindChannelById(kTranslateYId)->GetValue(), 0.2f);
    handle->StoreMatrix();
    for (int i = 0; i < 16; ++i) EXPECT_NEAR(edited[i], before[i], 1e-5f);

    handle->FindChannelById(kTranslateYId)->SetValue(0.4f);
    handle->UpdateTransforms();
    handle->StoreMatrix();
    EXPECT_FLOAT_EQ(edited[13], 0.4f);
    arm->ChannelRemoved(zone);
    handle->StoreMatrix();  // nothing to store into
}

TEST(Spheres, AZoneWeighsByTheDistanceFromItsCentre) {
    SmallFigure person;
    auto* zone = NewObject<sphereZoneProp>(kSphereZonePropType, &person.scene);
    zone->Reset();
    zone->CreateStandardChannels();
    person.scene.AddActor(zone, false);
    zone->FindChannelById(kScaleId)->SetValue(2);
    zone->UpdateTransforms();
    const Vector3 points[] = {{0, 0, 0}, {1, 0, 0}, {0, 2.4f, 0}};
    float weights[3];
    zone->ZoneWeights(points, 3, weights, person.root);
    EXPECT_FLOAT_EQ(weights[0], zone->FalloffAt(0));
    EXPECT_FLOAT_EQ(weights[1], zone->FalloffAt(0.5f));
    EXPECT_EQ(weights[2], 0);
}

TEST(Spheres, ABaseFitsUnderItsTarget) {
    SmallFigure person;
    auto* base = NewObject<baseProp>(kBasePropType, &person.scene);
    base->Reset();
    person.scene.AddActor(base, false);
    base->CreateChannels();
    EXPECT_EQ(base->FindChannelById(kScaleXId), nullptr);
    actor* head = person.Part("head");
    head->boundsMin = {-1, 0, -0.5f};
    head->boundsMax = {1, 3, 0.5f};
    base->SetParent(head);
    base->FitToParent();
    EXPECT_FLOAT_EQ(base->FindChannelById(kScaleId)->GetValue(), 4.8f);
    EXPECT_FLOAT_EQ(base->FindChannelById(kTranslateYId)->GetValue(), 0);
    EXPECT_EQ(base->Draw({}), 0) << "without geometry";
}

}  // namespace
