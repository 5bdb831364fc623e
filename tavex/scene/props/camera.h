// What the view looks through. Its channels set the lens, its place as an actor sets the view; while it is the scene's
// current camera it builds the view matrix and draws the scene.
#pragma once

#include <cstdint>

#include "tavex/base/math_types.h"
#include "tavex/scene/actor/actor.h"

class light;

enum class CameraModel : int32_t {
    Perspective = 1,  // the program's own: the eye stands 1.1 in front of the camera's origin
    Lens = 2,
    Depth = 3,  // a light's view of what it shadows
};

// Where in the target the camera's picture lies, in pixels.
struct CameraViewport {
    int32_t width = 0, height = 0;
    float left = 0, right = 0, bottom = 0, top = 0;
};

class camera : public actor {
  public:
    using actor::actor;

    // Makes the lens channels. The conventions are 2, and 1 for cameras of files older than 3.8, whose values
    // UpgradeOldChannels (channels/channel_kinds.cpp) converts.
    void Init(int valueConvention, int keyConvention);
    bool UpgradeOldChannels(bool invert);
    int32_t NotifyOwner(int32_t code, int32_t value = 0) override;

    // Makes it the scene's current camera.
    CChannel* CurrentChannel() override;

    // Stays with that body part, or with none. One that the camera carries itself changes nothing: false.
    bool Follow(actor* part);

    void SetViewport(float left, float right, float bottom, float top);  // fractions of the view
    void SetCameraModel(CameraModel model) { cameraModel = model; }
    bool IsPerspective() const { return cameraModel == CameraModel::Perspective; }
    bool IsLightCamera() const { return cameraModel == CameraModel::Depth; }
    light* ParentLight() const;  // null when it hangs on something else
    bool IsInfiniteLightCamera() const;

    const Matrix4& WorldMatrix() const { return worldMatrix; }
    const Matrix4& InverseWorldMatrix();
    Vector3 EyePoint() const;
    float FocalFactor();  // inches; 0 = parallel projection
    float FieldOfView();  // degrees

    float Depth(const Vector3& worldPoint);
    // The point on the ray through a pixel, at a depth from the eye.
    Vector3 Unproject(float x, float y, float depth);
    // Where that ray meets the ground. False when it doesn't.
    bool PickGroundPoint(float x, float y, Vector3* out);

    // From world to the unit square; and what RenderView works with.
    Matrix4 ComputeViewMatrix();
    CameraViewport ComputeViewport();
    void ClipToView();

    // Draws the scene when this is its current camera.
    void RenderView() override;

    void Bend(float dx, float dy, float dz, float twist) override;
    void Trackball(const Vector3& firstPoint, const Vector3& secondPoint);
    void Zoom(float scale);  // what it turns about stays in its place

    // What the translate channels say counts in the camera's own scale. An offset from its target doesn't.
    Matrix4 GetLocalMatrix() override;
    Vector3 TranslationFor(const Vector3& way) const override;
    void UpdateWorldMatrix() override;
    // What it goes along with when it hangs on that.
    Matrix4 FrameUnder(const actor& holder) const;
    void UpdateTransforms() override;
    JointPoints ComputeJointPoints() override;
    bool ApplyPointAtPass(bool updateFirst) override;

    void Write(SceneWriter& out) override;  // tavex/fileformat
    void WriteBody(SceneWriter& out) override;

    float aspectFactor = 1;  // width / height of the view at its last set-up
    float focal = 1;         // inches
    float aperture = 1;      // width of the image plane
    float hither = 0.02f, yon = 10;
    float viewportLeft = 0, viewportRight = 1, viewportTop = 0, viewportBottom = 1;
    Matrix4 projection;
    Matrix4 inverseViewMatrix;  // pixels to world
    Matrix4 parentFrame;        // from the world into what it counts its place in
    Matrix4 inverseWorldMatrix;
    CameraModel cameraModel = CameraModel::Perspective;
    float pixelSize = 0.005f;  // of one pixel in the world, at the depth of the current actor
    ObjectRef<actor> target;   // the body part that a face or hand camera stays with, without turning along
    int32_t valueConvention = 2, keyConvention = 2;

  private:
    void UpdatePixelSize(float x, float y);
    Matrix4 ProjectionOntoImagePlane(float aspect);
    void SetRotation(const Matrix4& rotation);
    void DrawLabel(const CameraViewport& port) const;
};

extern ObjectRef<camera> gCurrentCamera;  // that drew the view last, or is drawing it
extern double gTrackballSpeed;
