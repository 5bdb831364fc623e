#include "kelidra/shell/gadgets/camera_gadget.h"

#include "kelidra/engine/files/keyed_section.h"
#include "kelidra/engine/mesh/import_3ds.h"
#include "kelidra/engine/scene/scene.h"
#include "platform/locale.h"
#include "platform/ui.h"

namespace kelidra {
namespace {

constexpr size_t kMostMoves = 63;
constexpr int kTicksPerExtraStep = 5;  // a slow frame takes more than one step of a flight

constexpr int kKeysSwitch = host::VK_F1 + 7;  // F8
constexpr float kPitchSpeed = 5, kYawPush = 1.09f;
constexpr struct {
    int key;
    CVector push;
} kMovingKeys[] = {{host::VK_LEFT, {-2, 0, 0}}, {host::VK_RIGHT, {2, 0, 0}}, {host::VK_UP, {0, 2, 0}},
                   {host::VK_DOWN, {0, -2, 0}}, {host::VK_ADD, {0, 0, 5}},   {host::VK_SUBTRACT, {0, 0, -5}}};

float Slowed(float speed, float factor, float slowest) {
    return std::abs(speed * factor) < slowest ? 0 : speed * factor;
}

}  // namespace

CCameraGadget* CreateCameraGadget(CGadgetManager& manager, CScene* scene, CDPFile* sceneFile) {
    if (!scene || scene->GetErrorCount() != 0) return nullptr;
    auto* gadget = new CCameraGadget(&manager);
    gadget->AttachScene(scene);
    if (sceneFile) gadget->ReadSettings(*sceneFile);
    gadget->Activate();
    return gadget;
}

CCameraGadget::CCameraGadget(CGadgetManager* manager) : CGadget(manager, kName) {
    wantsKeys = true;
}

bool CCameraGadget::AttachScene(CScene* newScene) {
    scene = newScene;
    camera = scene ? &scene->cameras.front() : nullptr;
    return scene != nullptr;
}

void CCameraGadget::ReadSettings(CDPFile& file) {
    const auto readPlace = [&](CVector& place) {
        file.ReadVector(place);
        mode = Mode::Placed;
    };
    const auto readAngles = [&] {
        CVector angles;
        file.ReadVector(angles);
        angles.Scale(host::EqualIgnoringCase(file.ReadString(), "rad") ? kUnitsPerRadian : kUnitsPerDegree);
        camera->SetAngles(angles.x, angles.y, angles.z);
    };
    ReadKeyedSection(file, "Camera",
                     {{"position", [&] { readPlace(offset); }},
                      {"target", [&] { readPlace(target); }},
                      {"angles", readAngles},
                      {"focale", [&] { camera->SetFocalLength(file.ReadFloat()); }},
                      {"from3ds", [&] { ReadFrom3DS(file); }}});
    Apply();
}

void CCameraGadget::ReadFrom3DS(CDPFile& file) {
    const std::string path = ChangeExtension(scene->dataFolder + file.ReadString(), "3DS");
    const float factor = file.ReadFloat();
    if (ImportCameras3DS(path, {camera, 1}) == 0) return;
    if (factor != 0) {
        camera->position.Scale(factor);
        camera->target.Scale(factor);
    }
    mode = Mode::Placed;
    target = camera->target;
    offset = {0, 0, -camera->position.Distance(target)};
}

void CCameraGadget::Apply() {
    camera->target = target;
    camera->position = target.Plus(camera->local.Rotate(offset));
    camera->local.SetTranslation(camera->position);
}

void CCameraGadget::QueueMove(const CameraMove& move) {
    if (moves.empty()) restart = true;
    if (moves.size() < kMostMoves) moves.push_back(move);
}

int CCameraGadget::Frame(uint32_t) {
    if (IsFlying()) Fly();
    target.Add(velocity);
    return 0;
}

void CCameraGadget::Fly() {
    if (std::exchange(restart, false)) {
        flight = {offset, camera->angles.Divided(kUnitsPerDegree), target, camera->GetFocalLength()};
        LoadHeadMove();
    }
    bool arrived = false;
    for (int left = std::exchange(ticks, 0); left >= 0 && !arrived; left -= kTicksPerExtraStep) arrived = StepFlight();
    if (!arrived) return TakeFlightValues();

    const CameraMove ended = flight = moves.front();
    moves.pop_front();
    TakeFlightValues();
    if (IsFlying()) LoadHeadMove();
    if (ended.gadget) ended.gadget->HandleEvent(ended.event, nullptr, nullptr);
}

bool CCameraGadget::StepFlight() {
    flight.offset.Add(increment.offset);
    flight.angles.Add(increment.angles);
    flight.target.Add(increment.target);
    flight.focalLength += increment.focalLength;
    return --remainingSteps == 0;
}

void CCameraGadget::LoadHeadMove() {
    const CameraMove& move = moves.front();
    remainingSteps = std::max(move.steps, 1);
    ticks = 0;
    const auto stepOf = [&](CVector CameraMove::*value) {
        return (flight.*value).To(move.*value).Divided(remainingSteps);
    };
    increment = {stepOf(&CameraMove::offset), stepOf(&CameraMove::angles), stepOf(&CameraMove::target),
                 (move.focalLength - flight.focalLength) / remainingSteps};
    flight.applyOffset = move.applyOffset;
    flight.applyAngles = move.applyAngles;
    flight.applyTarget = move.applyTarget;
    flight.applyFocalLength = move.applyFocalLength;
}

void CCameraGadget::TakeFlightValues() {
    if (flight.applyTarget) target = flight.target;
    if (flight.applyOffset) offset = flight.offset;
    if (flight.applyFocalLength) camera->SetFocalLength(flight.focalLength);
    if (flight.applyAngles) {
        const CVector angles = flight.angles.Scaled(kEngineTurn / 2).Divided(180);
        camera->SetAngles(angles.x, angles.y, angles.z);
    }
    Apply();
}

int CCameraGadget::Tick() {
    if (IsFlying()) ++ticks;
    turn1 = Slowed(turn1, 0.9f, 0.5f);
    turn2 = Slowed(turn2, 0.95f, 1.0f);
    if (mode == Mode::Free) {
        velocity = {velocity.x * 0.9f, velocity.y * 0.95f, velocity.z * 0.95f};
        camera->AddAngles(turn1, turn2, 0);
    }
    camera->AddAngles(turn1, turn2, 0);
    Apply();
    return 0;
}

int CCameraGadget::HandleEvent(EventCode code, const void*, void*) {
    if (code != kEventIntroStarted) return 0;
    keysOn = false;
    velocity = VectorZero;
    turn1 = turn2 = 0;
    return 0;
}

void CCameraGadget::KeyDown(int key, int, int) {
    if (!keysOn) return;
    for (const auto& moving : kMovingKeys) {
        if (moving.key == key) (mode == Mode::Free ? velocity : offset).Add(moving.push);
    }
    switch (key - host::VK_NUMPAD0) {
        case 2: turn1 = kPitchSpeed; break;
        case 8: turn1 = -kPitchSpeed; break;
        case 4: turn2 -= kYawPush; break;
        case 6: turn2 += kYawPush; break;
    }
}

void CCameraGadget::KeyUp(int key, int, int) {
    if (key == kKeysSwitch) keysOn = !keysOn;
}

}  // namespace kelidra
