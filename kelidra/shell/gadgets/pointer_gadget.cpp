#include "kelidra/shell/gadgets/pointer_gadget.h"

#include <algorithm>

#include "kelidra/engine/files/keyed_section.h"
#include "kelidra/engine/mesh/materials.h"
#include "kelidra/engine/scene/scene.h"
#include "kelidra/engine/scene/view3d.h"
#include "kelidra/outside/framework/framework.h"
#include "kelidra/shell/gadgets/camera_gadget.h"

namespace kelidra {
namespace {

// A whole pixel can lie exactly on the diagonal of a rectangle, where it is in neither of its triangles.
constexpr CVector2 kWithinPixel = {0.51f, 0.47f};

constexpr std::pair<MouseButton, uint32_t> kButtonBits[] = {{MouseButton::Left, kLeftButtonBit},
                                                            {MouseButton::Right, kRightButtonBit},
                                                            {MouseButton::Middle, kMiddleButtonBit}};

constexpr float kNearestPick = 1;
constexpr float kLightUnderPointer = 1.2f, kLightWhilePressed = 0.8f;

}  // namespace

CPointerGadget* CreatePointerGadget(CGadgetManager& manager, CScene* scene, CDPFile* sceneFile) {
    if (!scene || scene->GetErrorCount() != 0) return nullptr;
    auto gadget = std::make_unique<CPointerGadget>(&manager);
    if (sceneFile && !gadget->ReadLooks(*sceneFile, *scene)) return nullptr;
    return gadget->AttachScene(scene) ? gadget.release() : nullptr;
}

CPointerGadget::CPointerGadget(CGadgetManager* manager) : CGadget(manager, kName), mainWindow(GetMainWindow()) {}

CPointerGadget::~CPointerGadget() {
    ReleaseClip();
}

bool CPointerGadget::ReadLooks(CDPFile& file, CScene& inScene) {
    ReadKeyedSection(file, "Cursor", {TextKey(file, "Default", defaultLook), TextKey(file, "Busy", busyLook)});
    if (defaultLook.empty()) return false;
    inScene.SetCursorObject(defaultLook);
    return true;
}

bool CPointerGadget::AttachScene(CScene* newScene) {
    if (!newScene || !manager) {
        state = State::Disabled;
        return false;
    }
    scene = newScene;
    scene->errorCount = 0;
    view = scene->view;
    cameraGadget = manager->Find<CCameraGadget>();
    if (!cameraGadget) MakeDefaultCamera();
    cameraGadget->Activate();
    return true;
}

void CPointerGadget::MakeDefaultCamera() {
    cameraGadget = CreateCameraGadget(*manager, scene, nullptr);
    cameraGadget->offset = {0, 214, -470};
    cameraGadget->mode = CCameraGadget::Mode::Placed;
    cameraGadget->camera->SetAngles(-69, kEngineTurn / 2, 0);
    cameraGadget->Apply();
    if (!view) return;
    view->SetCamera(cameraGadget->camera);
    if (view->ShowsDrawnPointer()) scene->ShowCursorObject();
}

bool CPointerGadget::ReadMouse() {
    if (!view) return false;
    const host::POINT cursor = buttonChangedAt.value_or(host::LastInput().pointer);
    float x = cursor.x, y = cursor.y;
    if (view->windowed) {
        const host::RECT stage = GetStageRect(mainWindow);
        if (x < stage.left || x >= stage.right || y < stage.top || y >= stage.bottom) {
            if (!IsPressing()) return false;
            x = std::clamp<float>(x, stage.left, stage.right - 1);
            y = std::clamp<float>(y, stage.top, stage.bottom - 1);
        }
        x = (x - stage.left) * 2 * view->halfWidth / (stage.right - stage.left);
        y = (y - stage.top) * 2 * view->halfHeight / (stage.bottom - stage.top);
    }
    pointerX = x + kWithinPixel.x;
    pointerY = y + kWithinPixel.y;
    return true;
}

bool CPointerGadget::IsPressing() const {
    return lastPresses || std::ranges::any_of(buttons, [](const ButtonState& b) { return b.pressed || b.held; });
}

int CPointerGadget::Frame(uint32_t) {
    view = scene->view;
    const bool isInView = ReadMouse();
    buttonChangedAt.reset();
    if (!isInView) {
        LeaveView();
        return 0;
    }
    if (!std::exchange(shown, true) && view->ShowsDrawnPointer()) scene->ShowCursorObject();
    PlacePointerObject();
    const bool anyDown = UpdateButtons();
    LightButton();

    lastPresses = manager->ButtonsPressedBefore();
    if (lastPresses) gPick.object = nullptr;  // the next drawing picks anew
    if (anyDown || lastPresses) {
        pick = gPick;
    } else {
        pick.object = pressPick.object = nullptr;
    }
    gPick.x = pointerX;
    gPick.y = pointerY;
    SetPicking(true);
    return anyDown;
}

// The button under the pointer is brighter, and darker while it is pressed.
void CPointerGadget::LightButton() {
    if (litObject) litObject->nodes[litPart].light = 1;
    litObject = nullptr;
    CSceneObject* under = shown ? gPick.object.get() : nullptr;
    if (!under || !gPick.face || (canBePressed && !canBePressed(*under))) return;
    const CMaterial* material = gMaterialTable.At(gPick.face->material);
    const bool isPressed = Down(MouseButton::Left);
    if (!material || !material->IsOfButton() || (isPressed && pressPick.object.get() != under)) return;
    litObject = under;
    litPart = gPick.part;
    under->nodes[litPart].light = isPressed ? kLightWhilePressed : kLightUnderPointer;
}

void CPointerGadget::LeaveView() {
    if (std::exchange(shown, false)) scene->HideCursorObject();
    LightButton();
    ResetButtons();
    SetPicking(false);
    ForgetPicks();
    pick.object = nullptr;
}

void CPointerGadget::PlacePointerObject() {
    CSceneObject* object = scene->GetCursorObject();
    if (!object || !view) return;
    object->notPickable = true;
    object->Root().SetParent(cameraGadget->camera);
    object->Root().position = InCameraSpace(pointerX, pointerY, kPointerDepth);
}

bool CPointerGadget::UpdateButtons() {
    const uint32_t downBits = lastPresses | manager->ButtonsHeld();
    const bool hitSomething = lastPresses && CapturePress();
    for (const auto& [button, bit] : kButtonBits) {
        ButtonState& now = buttons[static_cast<int>(button)];
        now.down = downBits & bit;
        // A button that is pressed anew, however soon, has let go of what it held.
        now.held = (now.held || now.pressed) && now.down && !((lastPresses | manager->ButtonsPressedBefore()) & bit);
        now.pressed = hitSomething && (lastPresses & bit);
    }
    return downBits != 0;
}

bool CPointerGadget::CapturePress() {
    pressPick = gPick;
    if (!pressPick.object || pressPick.depth < kNearestPick) return false;
    pressPoint = InWorld(InCameraSpace(pressPick.x, pressPick.y, pressPick.depth));
    pressPosition = {pointerX, pointerY, kPointerDepth};
    return true;
}

void CPointerGadget::ResetButtons() {
    lastPresses = 0;
    buttons = {};
}

CVector CPointerGadget::BeginDrag() {
    const bool hit = pick.object && pick.depth >= kNearestPick;
    dragCamPoint = hit ? InCameraSpace(pick.x, pick.y, pick.depth) : VectorZero;
    if (hit) dragWorldPoint = InWorld(dragCamPoint);
    return dragWorldPoint;
}

CVector CPointerGadget::DragInPlane() {
    if (!Down(MouseButton::Left) && !Down(MouseButton::Middle)) ForgetPicks();
    const CVector before = dragWorldPoint;
    FollowPointer();
    return before.To(dragWorldPoint);
}

CVector CPointerGadget::DragAcross() {
    if (!Down(MouseButton::Left)) ForgetPicks();
    const CVector before = dragCamPoint;
    FollowPointer();
    return before.To(dragCamPoint);
}

void CPointerGadget::FollowPointer() {
    const CCamera& camera = *cameraGadget->camera;
    const float depth = camera.position.To(dragWorldPoint).Dot(camera.local.GetColumn(2));
    dragCamPoint = InCameraSpace(pointerX, pointerY, depth);
    dragWorldPoint = InWorld(dragCamPoint);
}

void CPointerGadget::ForgetPicks() {
    gPick.object = pressPick.object = nullptr;
}

CVector CPointerGadget::PointAtPressDepth() {
    ReadMouse();
    return InWorld(InCameraSpace(pointerX, pointerY, pressPick.depth));
}

CVector CPointerGadget::InCameraSpace(float x, float y, float depth) const {
    if (!view || view->focal == 0) return {0, 0, depth};
    const float unit = depth / view->focal;
    return {unit * (x - view->viewport.left - view->halfWidth), unit * (view->viewport.top + view->halfHeight - y),
            depth};
}

CVector CPointerGadget::InWorld(const CVector& cameraPoint) const {
    const CCamera& camera = *cameraGadget->camera;
    return camera.local.Rotate(cameraPoint).Plus(camera.position);
}

void CPointerGadget::SetPicking(bool on) {
    gPickView = on ? view : nullptr;
}

void CPointerGadget::ClipToWindow() {
    if (view && !view->windowed && mainWindow) {
        host::RECT area;
        host::GetWindowRect(mainWindow, &area);
        host::ClipCursor(&area);
        clipping = true;
    }
    for (ButtonState& button : buttons) button.pressed = button.held = false;
}

void CPointerGadget::ReleaseClip() {
    if (std::exchange(clipping, false)) host::ClipCursor(nullptr);
}

void CPointerGadget::UseBusyLook() {
    UseLook(busyLook, true);
}

void CPointerGadget::UseDefaultLook() {
    UseLook(defaultLook, view && view->ShowsDrawnPointer());
}

void CPointerGadget::UseLook(const std::string& look, bool show) {
    const CSceneObject* before = scene->GetCursorObject();
    if (!before || look.empty()) return;
    const CVector position = before->Root().position;
    scene->HideCursorObject();
    scene->SetCursorObject(look);
    PlacePointerObject();
    scene->GetCursorObject()->Root().position = position;
    if (show) {
        scene->ShowCursorObject();
    } else {
        scene->HideCursorObject();
    }
}

}  // namespace kelidra
