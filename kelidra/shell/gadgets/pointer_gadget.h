// The mouse as a pointer in the scene: where it is, what lies under it, and which button holds what.
//
// The view picks while it draws, so a press shows as `Pressed` one frame late, and only when it hit an object. `Held`
// follows in the next frame and lasts while the button is down.
#pragma once

#include <functional>

#include "kelidra/engine/scene/picking.h"
#include "kelidra/shell/gadgets/gadget_manager.h"
#include "platform/basics.h"

namespace kelidra {

class CCameraGadget;
class CDPFile;

class CPointerGadget : public CGadget {
  public:
    static constexpr const char* kName = "Torvel";
    static constexpr float kPointerDepth = 59;  // of the drawn pointer, in front of the camera

    explicit CPointerGadget(CGadgetManager* manager);
    ~CPointerGadget() override;

    bool ReadLooks(CDPFile& file, CScene& inScene);  // the section "Cursor"
    bool AttachScene(CScene* newScene);

    int Frame(uint32_t now) override;  // 1 while a button is down
    bool ReadMouse();                  // false outside the view, unless a drag has left it, which goes on at its edge

    bool Down(MouseButton button) const { return StateOf(button).down; }
    bool Pressed(MouseButton button) const { return StateOf(button).pressed; }
    bool Held(MouseButton button) const { return StateOf(button).held; }
    bool Holds(MouseButton button) const { return Pressed(button) || Held(button); }  // as long as a drag lasts
    void ResetButtons();
    // Where a button went down or up last. A pointer that has moved on since then waits for the next frame: drags begin
    // and end there.
    void ButtonChangedAt(const host::POINT& place) { buttonChangedAt = place; }

    // A drag moves `dragWorldPoint` with the pointer, in the plane that faces the camera.
    CVector BeginDrag();    // the point that the pick hit
    CVector DragInPlane();  // the movement since the last call, in the world's axes
    CVector DragAcross();   // the same in the camera's axes
    CVector PointAtPressDepth();

    void SetPicking(bool on);  // off: until the next frame
    void ClipToWindow();
    void ReleaseClip();
    void UseBusyLook();
    void UseDefaultLook();

    std::function<bool(const CSceneObject&)> canBePressed;  // whether its buttons react to the pointer; else all do

    CScene* scene = nullptr;
    CView3D* view = nullptr;
    host::HWND mainWindow = nullptr;
    CCameraGadget* cameraGadget = nullptr;

    float pointerX = 0, pointerY = 0;  // the view's pixels
    PickInfo pick;                     // of the last drawing; without an object while no button is down
    PickInfo pressPick;
    CVector pressPoint;     // in the world
    CVector pressPosition;  // pointerX, pointerY and the pointer's depth
    CVector dragCamPoint, dragWorldPoint;

  private:
    struct ButtonState {
        bool down = false, pressed = false, held = false;
    };
    const ButtonState& StateOf(MouseButton button) const { return buttons[static_cast<int>(button)]; }

    void MakeDefaultCamera();
    bool IsPressing() const;
    void LeaveView();
    void PlacePointerObject();
    bool UpdateButtons();
    bool CapturePress();
    void LightButton();
    void ForgetPicks();
    void FollowPointer();
    void UseLook(const std::string& look, bool show);
    CVector InCameraSpace(float x, float y, float depth) const;
    CVector InWorld(const CVector& cameraPoint) const;

    std::array<ButtonState, 4> buttons;  // by MouseButton
    uint32_t lastPresses = 0;
    std::optional<host::POINT> buttonChangedAt;
    ObjectRef litObject;
    int litPart = 0;
    bool shown = false, clipping = false;
    std::string defaultLook, busyLook;
};

// Owned by the manager, not yet active. Null when the scene has counted errors or the file names no default look.
CPointerGadget* CreatePointerGadget(CGadgetManager& manager, CScene* scene, CDPFile* sceneFile);

}  // namespace kelidra
