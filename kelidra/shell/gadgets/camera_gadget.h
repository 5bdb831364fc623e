// Keeps the scene's first camera on an orbit around a target, flies it along queued moves, and lets the keyboard move
// it after F8.
#pragma once

#include <deque>

#include "kelidra/engine/math/vector_math.h"
#include "kelidra/shell/gadgets/gadget_manager.h"

namespace kelidra {

class CCamera;
class CDPFile;
class CScene;

struct CameraMove {
    CVector offset, angles /* degrees */, target;
    float focalLength = 0;
    bool applyOffset = false, applyAngles = false, applyTarget = false, applyFocalLength = false;
    int steps = 1;
    CGadget* gadget = nullptr;  // gets the event when the move has ended
    EventCode event = kNoEvent;
};

class CCameraGadget : public CGadget {
  public:
    static constexpr const char* kName = "CAMAK";
    enum class Mode { Free /* keys set speeds */, Placed /* keys move the offset */ };

    explicit CCameraGadget(CGadgetManager* manager);

    bool AttachScene(CScene* newScene);
    void ReadSettings(CDPFile& file);        // the section "Camera"
    void Apply();                            // puts the camera at target and offset
    void QueueMove(const CameraMove& move);  // ignored when 63 are waiting
    bool IsFlying() const { return !moves.empty(); }

    int Frame(uint32_t now) override;
    int Tick() override;
    int HandleEvent(EventCode code, const void* data, void* object) override;
    void KeyDown(int key, int repeatCount, int flags) override;
    void KeyUp(int key, int repeatCount, int flags) override;

    CScene* scene = nullptr;
    CCamera* camera = nullptr;
    Mode mode = Mode::Free;
    CVector target;
    CVector offset{0, 0, 1000};  // from the target, in the camera's own axes
    bool keysOn = false;

  private:
    void ReadFrom3DS(CDPFile& file);
    void Fly();
    bool StepFlight();
    void LoadHeadMove();
    void TakeFlightValues();

    CVector velocity;            // of the target, for each frame
    float turn1 = 0, turn2 = 0;  // 4096ths of a turn for each tick

    std::deque<CameraMove> moves;
    CameraMove flight, increment;  // where the flight stands, with the flags in force; one step of it
    bool restart = false;
    int remainingSteps = 0, ticks = 0;
};

// Active and owned by the manager. Null without a scene or when the scene has counted errors.
CCameraGadget* CreateCameraGadget(CGadgetManager& manager, CScene* scene, CDPFile* sceneFile);

}  // namespace kelidra
