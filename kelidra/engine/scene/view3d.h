// The renderer: projects the scene through its camera, clips, picks, and hands screen triangles to the driver.
#pragma once

#include <span>
#include <string>
#include <vector>

#include "kelidra/engine/mesh/materials.h"
#include "kelidra/engine/scene/picking.h"

namespace kelidra {

class CCamera;
class CR3DDevice;
struct CDeviceSettings;

struct ClipVertex : ScreenVertex {
    MaterialColour colour;
    TexCoord uv;
};

class CView3D {
  public:
    static constexpr float kNear = 1, kFar = 6000;

    CScene* scene = nullptr;
    CCamera* camera = nullptr;
    host::RECT viewport;                             // all four edges belong to it
    float halfWidth = 0, halfHeight = 0, focal = 0;  // pixels
    bool hasDevice = false;
    bool ready = false;  // the device is open and not set aside
    bool windowedRequested = false, windowed = false, linearFilter = false;
    bool pickOnlyFrame = false;  // the click marker: the next frame is neither drawn nor shown

    CView3D();
    CView3D(const CView3D&) = delete;
    virtual ~CView3D();  // the last view closes the device

    bool OpenDevice(host::HWND window, CDeviceSettings* settings, bool ask, bool fullScreen,
                    const std::string& sceneFile);
    void CopyToSettings(CDeviceSettings& settings) const;
    void SetAside();
    void Restore();
    bool ShowsDrawnPointer() const { return !windowed && linearFilter; }  // else the system's cursor is seen

    void SetScene(CScene* newScene) { scene = newScene; }
    void SetCamera(CCamera* newCamera);
    bool SetViewport(host::RECT rectangle);
    bool Resize(const host::RECT& rectangle);
    void SetWindowPos(int x, int y);

    // A frame is these five, in this order.
    void RenderFrame();
    void BeginFrame();
    bool SetupCamera();
    bool RenderScene();
    void EndFrame();
    void Present();
    int StillTime() const;  // milliseconds since the picture last changed, or 0
    void TransformVertices(const CMatrix& matrix, std::span<const CVector> vertices, ScreenVertex* out) const;

    bool GrabScreen(const std::string& path);  // a TGA file
    void ShowPicture(const std::string& path);
    R3DHandle LoadPicture(const std::string& path);
    void FreePicture(R3DHandle picture);
    void DrawSprite(R3DHandle picture, int x, int y);

  private:
    void DeriveProjection();
    void DrawSky();
    void DrawList(std::span<CSceneObject* const> list);
    void UpdateNode(CTransformNode& node, int levelsAbove);
    void Project(ScreenVertex& vertex) const;
    void DrawObject(CSceneObject& object, bool picking);
    void DrawFace(const MeshFace& face, float light, const ScreenVertex& a, const ScreenVertex& b,
                  const ScreenVertex& c);
    void SubmitTriangle(const ClipVertex& a, const ClipVertex& b, const ClipVertex& c);
    void SendTriangle(const ClipVertex& a, const ClipVertex& b, const ClipVertex& c);

    struct Polygon {
        std::array<ClipVertex, 16> vertices;
        int count = 0;
    };
    void ClipNear(const Polygon& in, Polygon& out) const { Clip(in, out, kClipNear, kNear); }
    void ClipFar(const Polygon& in, Polygon& out) const { Clip(in, out, kClipFar, kFar); }
    void Clip(const Polygon& in, Polygon& out, ClipCode side, float plane) const;

    int fieldOfView = 0;  // half angles, in 4096ths of a turn
    float verticalFieldOfView = 0;
    float centreX = 0, centreY = 0;
    bool isSetUp = false;
    CMatrix viewMatrix;
    R3DDriver* driver = nullptr;
    std::vector<ScreenVertex> screenVertices;  // of the object that is being drawn
    Polygon clipBuffers[2];
};

}  // namespace kelidra
