#include "tavex/scene/props/camera.h"

#include "tavex/base/vectors_and_matrices.h"
#include "tavex/scene/testing/small_figure.h"

namespace {

class CameraTest : public testing::Test {
  protected:
    CameraTest() {
        eye = NewObject<camera>(kCameraType, &scene);
        eye->Init(2, 2);
        eye->CreateTransformChannels();
        scene.AddActor(eye, false);
        eye->SetInternalName("MAIN_CAMERA");
        scene.mainCamera = scene.currentCamera = eye;
        person.body->displayOn = false;  // only where things are counts here
        scene.SetViewRect(0, 0, 300, 400);
        scene.UpdateAll();
        eye->RenderView();
    }
    Vector3 OnScreen(const Vector3& point) { return MatrixTransformPoint(point, scene.viewMatrix); }

    SmallFigure person;
    CUniverse& scene = person.scene;
    camera* eye = nullptr;
};

TEST_F(CameraTest, ShowsTheWorldUpright) {
    // The eye stands 1.1 in front of the origin; half of the picture is half a unit wide in a distance of one.
    EXPECT_NEAR(eye->EyePoint().z, 1.1f, 1e-6f);
    const Vector3 centre = OnScreen({0, 0, 0});
    EXPECT_NEAR(centre.x, 200, 0.01f);
    EXPECT_NEAR(centre.y, 150, 0.01f);
    const Vector3 right = OnScreen({0.5f, 0.1f, 0.1f});
    EXPECT_NEAR(right.x, 400, 0.1f);
    EXPECT_LT(right.y, 150);
    EXPECT_NEAR(eye->FieldOfView(), RadiansToDegrees(2 * std::atan2(4 / 3.0, 2.0)), 0.01f);

    eye->FindChannelById(kFocalId)->SetValue(0.005f);
    eye->UpdateTransforms();
    EXPECT_EQ(eye->FocalFactor(), 0);
    EXPECT_EQ(eye->FieldOfView(), 90);
    eye->RenderView();
    EXPECT_NEAR(OnScreen({0.5f, 0, 0}).x, OnScreen({0.5f, 0, -3}).x, 0.01f) << "parallel";
}

// A scaled camera shows the scene as if that were smaller, seen from the same dials.
TEST_F(CameraTest, ThePlaceCountsInItsScale) {
    const Vector3 point = {0.1f, 0.3f, -0.2f};
    eye->FindChannelById(kTranslateYId)->SetValue(0.2f);
    eye->FindChannelById(kRotateYId)->SetValue(30);
    eye->UpdateTransforms();
    eye->RenderView();
    const Vector3 before = OnScreen(point);
    eye->FindChannelById(kScaleId)->SetValue(2);
    eye->UpdateTransforms();
    eye->RenderView();
    EXPECT_LT(Length(OnScreen(point * 2) - before), 0.01f);

    const Vector3 middle = {0, 0.4f, 0};  // of what it turns about
    const Vector3 seen = OnScreen(middle);
    eye->Zoom(3);
    eye->UpdateTransforms();
    eye->RenderView();
    EXPECT_LT(Length(OnScreen(middle) - seen), 0.01f);
}

TEST_F(CameraTest, FindsThePointUnderAPixel) {
    for (const Vector3 point : {Vector3{0.2f, 0.1f, -0.3f}, {-0.4f, -0.2f, 0.2f}}) {
        const Vector3 pixel = OnScreen(point);
        const Vector3 found = eye->Unproject(pixel.x, pixel.y, eye->Depth(point));
        EXPECT_LT(Length(found - point), 0.001f);
    }
    Vector3 ground;
    const Vector3 pixel = OnScreen({0.1f, -0.5f, 0.3f});
    EXPECT_FALSE(eye->PickGroundPoint(200, 150, &ground)) << "looks along the ground";
    eye->FindChannelById(kTranslateYId)->SetValue(0.5f);
    eye->UpdateTransforms();
    eye->RenderView();
    ASSERT_TRUE(eye->PickGroundPoint(pixel.x, pixel.y, &ground));
    EXPECT_LT(Length(ground - Vector3{0.1f, 0, 0.3f}), 0.001f);
    EXPECT_GE(eye->pixelSize, 0.005f);
}

TEST_F(CameraTest, TheTrackballTurnsTheSceneWithTheMouse) {
    const Vector3 middle = {0, 0.375f, 0}, front = {0, 0.375f, 0.2f};
    const Vector3 middleBefore = OnScreen(middle), frontBefore = OnScreen(front);
    eye->Trackball({200, 150, 0}, {240, 150, 0});
    eye->RenderView();
    EXPECT_LT(Length(OnScreen(middle) - middleBefore), 0.5f) << "the camera flies around the figure";
    EXPECT_GT(OnScreen(front).x, frontBefore.x + 2) << "what is in front follows the mouse";

    const float height = OnScreen(front).y;
    eye->Trackball({200, 150, 0}, {200, 180, 0});
    eye->RenderView();
    EXPECT_GT(OnScreen(front).y, height + 2);
}

TEST_F(CameraTest, OnlyTheCurrentOneDraws) {
    auto* other = NewObject<camera>(kCameraType, &scene);
    other->Init(2, 2);
    scene.AddActor(other, false);
    const Matrix4 before = scene.viewMatrix;
    other->FindChannelById(kFocalId)->SetValue(50);
    other->UpdateTransforms();
    other->RenderView();
    EXPECT_EQ(scene.viewMatrix, before);
    other->CurrentChannel();
    EXPECT_EQ(scene.currentCamera, other);
    other->RenderView();
    EXPECT_NE(scene.viewMatrix, before);

    EXPECT_EQ(scene.CurrentCameraCommand(), 1024);
    other->SetInternalName("BACK_CAMERA");
    EXPECT_EQ(scene.CurrentCameraCommand(), 1482);
    scene.dollyCamera = other;
    EXPECT_EQ(scene.CurrentCameraCommand(), 1375);
}

TEST_F(CameraTest, StaysWithAFaceWithoutTurningAlong) {
    actor* head = person.Part("head");
    eye->SetParent(head);
    eye->target = head;
    eye->UpdateTransforms();
    const Vector3 before = eye->EyePoint();
    person.Turn("head", 1, 80);
    EXPECT_LT(Length(eye->EyePoint() - before), 1e-5f);
    person.Part("hip")->FindChannelById(kTranslateXId)->SetValue(1);
    scene.UpdateAll();
    EXPECT_NEAR(eye->EyePoint().x, before.x + 1, 1e-4f);

    eye->FindChannelById(kScaleId)->SetValue(0.5f);
    eye->UpdateTransforms();
    const Vector3 middle = MatrixTransformPoint(head->origin, head->displayMatrix);
    EXPECT_LT(Length(eye->WorldMatrix().Translation() - middle), 1e-4f) << "also from nearer";
}

TEST_F(CameraTest, PicturesOfOtherSizesShowWhatTheViewShows) {
    scene.pictureSize = {400, 400, true};
    const CameraViewport port = eye->ComputeViewport();
    EXPECT_EQ(port.width, 400);
    EXPECT_EQ(port.height, 300);
    EXPECT_EQ(port.top, 50);
    scene.pictureSize = {800, 300, true};
    EXPECT_EQ(eye->ComputeViewport().left, 200);
}

}  // namespace
