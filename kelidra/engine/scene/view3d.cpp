// The view's device, viewport and frames. What is drawn in them: view_drawing.cpp.
#include "kelidra/engine/scene/view3d.h"

#include "kelidra/engine/device/render_device.h"
#include "kelidra/engine/scene/scene.h"

namespace kelidra {
namespace {

int viewsAlive = 0;
std::unique_ptr<CR3DDevice> device;

}  // namespace

CView3D::CView3D() {
    ++viewsAlive;
}

CView3D::~CView3D() {
    if (gPickView == this) gPickView = nullptr;
    if (--viewsAlive == 0) device.reset();
}

bool CView3D::OpenDevice(host::HWND window, CDeviceSettings* settings, bool ask, bool fullScreen,
                         const std::string& sceneFile) {
    if (!device) {
        auto made = std::make_unique<CR3DDevice>();
        if (!made->OpenR3DDevice(window, settings, ask, fullScreen, sceneFile)) return false;
        device = std::move(made);
    }
    windowedRequested = device->windowedRequested;
    windowed = device->windowed;
    linearFilter = device->linearFilter;
    driver = device->Driver();
    SetViewport(device->GetRect());
    return hasDevice = ready = true;
}

void CView3D::CopyToSettings(CDeviceSettings& settings) const {
    if (device) device->CopyToSettings(settings);
}

void CView3D::SetAside() {
    if (!ready) return;
    ready = false;
    driver = device->SetAside();
}

void CView3D::Restore() {
    if (ready || !hasDevice) return;
    ready = true;
    driver = device->Restore();
}

void CView3D::SetCamera(CCamera* newCamera) {
    camera = newCamera;
    DeriveProjection();
}

void CView3D::DeriveProjection() {
    if (camera && camera->halfFieldOfView > 1) fieldOfView = camera->halfFieldOfView;
    if (fieldOfView == 0) return;
    focal = halfWidth * Cos4096(fieldOfView) / Sin4096(fieldOfView);
    verticalFieldOfView = std::atan2(halfHeight, focal) * (kEngineTurn / 2) / kPi;
}

bool CView3D::SetViewport(host::RECT rectangle) {
    if (!device) return false;
    const host::RECT all = device->GetRect();
    rectangle = {std::max(rectangle.left, all.left), std::max(rectangle.top, all.top),
                 std::min(rectangle.right, all.right - 1), std::min(rectangle.bottom, all.bottom - 1)};
    if (rectangle.right <= rectangle.left || rectangle.bottom <= rectangle.top) return false;
    viewport = rectangle;
    halfWidth = static_cast<float>(viewport.right - viewport.left) / 2;
    halfHeight = static_cast<float>(viewport.bottom - viewport.top) / 2;
    DeriveProjection();
    return true;
}

bool CView3D::Resize(const host::RECT& rectangle) {
    return hasDevice && device->AllocateBuffers(rectangle) && SetViewport(device->GetRect());
}

void CView3D::SetWindowPos(int x, int y) {
    if (driver) driver->R3DsetWindowPos(x, y);
}

void CView3D::RenderFrame() {
    BeginFrame();
    SetupCamera();
    RenderScene();
    EndFrame();
    Present();
}

void CView3D::BeginFrame() {
    if (!device) ready = false;
    if (device) device->BeginFrame();
}

bool CView3D::SetupCamera() {
    if (!ready || !camera) return false;
    DeriveProjection();
    const auto width = static_cast<float>(viewport.right - viewport.left + 1);
    const auto height = static_cast<float>(viewport.bottom - viewport.top + 1);
    camera->BuildViewMatrix(viewMatrix, 2 * focal / width, -2 * focal / height, 1);
    centreX = static_cast<float>(viewport.left) + width / 2;
    centreY = static_cast<float>(viewport.top) + height / 2;
    driver->R3DsetViewport(viewport.left, viewport.top, viewport.right, viewport.bottom);
    gMaterialTable.ResetDrawingState();
    return isSetUp = true;
}

bool CView3D::RenderScene() {
    if (!ready || !scene || !(isSetUp || SetupCamera())) return false;
    driver->R3DsetFill(R3D_FILL_PLAIN);
    driver->R3DbeginDraw(0);
    DrawSky();
    driver->R3DendDraw();

    if (scene->surround) scene->surround->Root().position = camera->position;
    driver->R3DbeginDraw(0);
    DrawList(scene->DisplayList());
    driver->R3DendDraw();
    isSetUp = false;
    return true;
}

void CView3D::EndFrame() {
    isSetUp = false;
}

void CView3D::Present() {
    if (device) device->EndFrame(!pickOnlyFrame);
    pickOnlyFrame = false;
}

int CView3D::StillTime() const {
    int time = 0;
    if (driver) driver->R3DgetValue(kValueStillTime, 0, &time);
    return time;
}

bool CView3D::GrabScreen(const std::string& path) {
    return device && device->GrabScreen(path);
}

void CView3D::ShowPicture(const std::string& path) {
    if (device) device->ShowPicture(path);
}

R3DHandle CView3D::LoadPicture(const std::string& path) {
    return device ? device->LoadPicture(path) : kNoHandle;
}

void CView3D::FreePicture(R3DHandle picture) {
    if (device) device->FreePicture(picture);
}

void CView3D::DrawSprite(R3DHandle picture, int x, int y) {
    if (device) device->DrawSprite(picture, x, y);
}

}  // namespace kelidra
