// The avatar maker from frame to frame: drags on the avatar, the podium and the handle, and the podium's turning.
#include "kelidra/avatar/avatar_maker.h"
#include "kelidra/avatar/clothes/clothing_packages.h"
#include "kelidra/avatar/keyframer/keyframer.h"
#include "kelidra/avatar/shape/presets.h"
#include "kelidra/shell/explorer/explorer_gadget.h"
#include "kelidra/shell/explorer/intro_gadget.h"
#include "kelidra/shell/gadgets/camera_gadget.h"
#include "kelidra/shell/gadgets/pointer_gadget.h"
#include "platform/ui.h"

namespace kelidra {
namespace {

constexpr float kTurnPerTick = 14;
constexpr float kShareOfTurnPerFrame = 0.4f;
constexpr int kEditedSlot = 0;

void CopyPose(CSceneObject& to, const CSceneObject& from) {
    for (size_t i = 0; i < to.nodes.size(); ++i) {
        to.nodes[i].position = from.nodes[i].position;
        to.nodes[i].local = from.nodes[i].local;
        to.nodes[i].hidden = from.nodes[i].hidden;
    }
}

}  // namespace

int CAvatarMakerGadget::Frame(uint32_t) {
    PlaceHandle();
    RefreshModel(false);
    if (mode == Mode::Head) PlaceModel();  // five times as large, a bow or a step would take the head off the stage
    if (pointer) FollowPointer();
    TurnPodium();
    return 0;
}

int CAvatarMakerGadget::Tick() {
    // The arrows are for others, but the page of the first choices leaves them alone.
    const CGadget* const focused = manager->Focused();
    if ((focused && focused->name != CIntroGadget::kName) || (pointer && pointer->cameraGadget->keysOn)) return 0;
    // Not the manager's word for it: a key may go up while a message box has the keyboard.
    const host::InputState input = host::LastInput();
    const auto isDown = [&](int arrow, int keypad) { return input.IsDown(arrow) || input.IsDown(keypad); };
    if (isDown(host::VK_RIGHT, host::VK_NUMPAD0 + 3)) turnOffset -= kTurnPerTick;
    if (isDown(host::VK_LEFT, host::VK_NUMPAD0 + 1)) turnOffset += kTurnPerTick;
    return 0;
}

void CAvatarMakerGadget::PlaceHandle() {
    const CDeformation* edited = michu->CheckSlot(kEditedSlot, nullptr);
    if (!edited || !handle) return;
    CTransformNode& root = handle->Root();
    root.local = edited->Frame();
    const int member = edited->ReferenceMember();
    if (edited->FollowsMember() && member < std::ssize(model->nodes)) return root.SetParent(&model->nodes[member]);
    root.SetParent(&model->Root());
    root.position = edited->Frame().Translation();
}

// Not beside a dialog, the menu or the first choices, nor on the tab of gestures without an open board.
bool CAvatarMakerGadget::MayBeTouched() const {
    const auto* explorer = manager->Find<CExplorerGadget>();
    return !(explorer && explorer->IsWaiting()) && (!keyFramer || !keyFramer->IsTabOpen() || keyFramer->IsPosing());
}

void CAvatarMakerGadget::FollowPointer() {
    if (draggedCopy) return DragClothing();
    const CSceneObject* picked = pointer->pressPick.object;
    if (!picked || !pointer->Holds(MouseButton::Left)) return;

    const bool begins = pointer->Pressed(MouseButton::Left);
    if (picked == model.get()) {
        isDragging = begins ? MayBeTouched() : isDragging && MayBeTouched();
        if (isDragging && keyFramer && keyFramer->IsPosing()) {
            DragModelInPosing(begins);
        } else if (isDragging && begins) {
            PullClothingOff();
        }
    } else if (picked == podium) {
        DragPodium(begins);
    } else if (picked == handle) {
        DragHandle(begins);
    }
}

void CAvatarMakerGadget::DragModelInPosing(bool begins) {
    if (!begins) return keyFramer->DragRoot(pointer->DragInPlane());
    pointer->BeginDrag();
    keyFramer->SelectMemberAtPart(pointer->pressPick.part);
}

void CAvatarMakerGadget::PullClothingOff() {
    const CVector grip = pointer->BeginDrag();
    draggedCopy = CSceneObject::Create(fileMan->PickClothing(*pointer));
    if (!draggedCopy) return;
    draggedCopy->notPickable = true;

    // An item has members of its own and hangs from the pointer; a layer starts as a second skin.
    CTransformNode& root = draggedCopy->Root();
    fileMan->PickedIsItem() ? root.local.CopyRotation(model->Root().local) : CopyPose(*draggedCopy, *model);
    root.parent = model->Root().parent;
    root.Detach();
    if (fileMan->PickedIsItem()) root.position = grip;
    scene->AddObject(*draggedCopy);
    RefreshModel(false);
}

void CAvatarMakerGadget::DragClothing() {
    const bool goesOn = MayBeTouched();
    if (goesOn && pointer->Holds(MouseButton::Left)) {
        return draggedCopy->Root().position.Add(pointer->DragInPlane());
    }
    goesOn ? fileMan->EndPick() : fileMan->PutBackPicked();
    draggedCopy.reset();
}

void CAvatarMakerGadget::DragPodium(bool begins) {
    if (begins) {
        pointer->BeginDrag();
    } else {
        turnOffset -= dragTurnFactor * pointer->DragAcross().x;
    }
}

void CAvatarMakerGadget::DragHandle(bool begins) {
    CDeformation* edited = michu->CheckSlot(kEditedSlot, nullptr);
    if (!edited) return;
    if (begins) {
        pointer->BeginDrag();
    } else {
        handle->Root().position.Add(pointer->DragInPlane());
        edited->SetOrigin(handle->Root().position.Minus(model->Root().position));
    }
}

void CAvatarMakerGadget::TurnPodium() {
    if (!podium) return;
    const CCamera& camera = scene->cameras.front();
    CTransformNode& root = podium->Root();
    const CVector away = root.position.Minus(camera.position);

    const int yaw = TruncateToInt(root.angles.y) & (kEngineTurn - 1);
    const int wanted = TruncateToInt(std::atan2(away.x, away.z) * kUnitsPerRadian + turnOffset);
    int rest = (wanted - yaw) & (kEngineTurn - 1);
    if (rest > kEngineTurn / 2) rest -= kEngineTurn;
    float step = kShareOfTurnPerFrame * float(rest);
    if (std::abs(step) < 1) step = float(std::clamp(rest, -1, 1));  // or it would stop beside its goal

    root.position.y = camera.target.y + podiumHeightOffset;
    root.angles.y = float(yaw) + step;
    root.UpdateLocalMatrix();
}

}  // namespace kelidra
