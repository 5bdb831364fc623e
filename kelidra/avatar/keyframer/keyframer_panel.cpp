// The keyframer's tab: an entry for each slot, which opens a control board and a slider for the speed.
#include <algorithm>

#include "kelidra/avatar/keyframer/keyframer.h"
#include "kelidra/avatar/keyframer/posing_widget.h"
#include "kelidra/engine/files/file_paths.h"
#include "kelidra/engine/files/formatted.h"
#include "kelidra/engine/scene/scene.h"
#include "kelidra/shell/widgets/menus_panels.h"

namespace kelidra {
namespace {

constexpr float kFastestPlaysASecond = 1.5f;

}  // namespace

bool CKeyFramer::BuildMenu(CSceneObject& keyerObject) {
    const auto* menu = manager ? manager->FindByClass<CMenuGadget>(kTabMenu) : nullptr;
    CPanel* panel = menu ? menu->FindPanelByName(settings.menuName) : nullptr;
    if (!panel) return false;
    panelId = panel->id;
    for (int slot = kSlots - 1; slot >= 0; --slot) AddSlotEntry(*panel, slot, keyerObject);  // the list grows upwards
    return true;
}

void CKeyFramer::AddSlotEntry(CPanel& panel, int number, CSceneObject& keyerObject) {
    Slot& slot = slots[number];
    slot.entry = panel.Add<CButtonListWidget>(WidgetType::ButtonList, MakeEntryLabel(number), kEventSlotChosen + number,
                                              this, kEventSlotChosen);
    CPanel* subPanel = slot.entry ? slot.entry->SubPanel() : nullptr;
    if (!subPanel) return;

    auto keyer = std::make_unique<CKeyerWidget>(keyerObject);
    keyer->radius = settings.ballRadiusFactor * keyerObject.mesh->scale;
    keyer->SetKeyCount(settings.lastKey);
    slot.keyer =
        subPanel->Add<CKeyerWidget>(WidgetType::User, "", kEventBoard + number, this, kEventBoard, std::move(keyer));

    slot.speed = subPanel->Add<CSliderWidget>(WidgetType::Slider, settings.speedLabel, kEventGestureSpeed + number,
                                              this, kEventGestureSpeed);
    if (!slot.speed) return;
    slot.speed->minimum = 0;
    slot.speed->maximum = kFastestPlaysASecond * settings.lastKey;
    slot.speed->step = 1;
    slot.speed->SetValue(slot.speed->maximum);
}

std::string CKeyFramer::SlotTitle(int slot) const {
    const std::string& path = slots[slot].path;
    return path.empty() ? settings.gestLabel + std::to_string(slot + 1) : RemoveExtension(GetFileName(path));
}

// Ten characters of its name, then the key that plays it.
std::string CKeyFramer::MakeEntryLabel(int slot) const {
    return Formatted("%-10.10s:%d", SlotTitle(slot).c_str(), (slot + 1) % kSlots);
}

void CKeyFramer::RelabelEntry(int slot) {
    if (!slots[slot].entry) return;
    slots[slot].entry->SetCaption(MakeEntryLabel(slot));
    slots[slot].entry->Redraw();
}

void CKeyFramer::RelabelEntries() {
    for (int slot = 0; slot < kSlots; ++slot) RelabelEntry(slot);
}

void CKeyFramer::RefreshWidgets() {
    RefreshSpeed();
    RefreshPlayButton();
    RefreshKeyMarks();
    if (CKeyerWidget* keyer = slots[currentSlot].keyer)
        keyer->SetButton(kLoopButton, editor.editedPlayback.IsLooping());
}

void CKeyFramer::RefreshSpeed() {
    if (CSliderWidget* speed = slots[currentSlot].speed) speed->SetValue(editor.editedPlayback.GetSpeed());
}

void CKeyFramer::RefreshPlayButton() {
    if (CKeyerWidget* keyer = slots[currentSlot].keyer) keyer->SetButton(kPlayButton, playingShown);
}

// The selected member, its keys and the time.
void CKeyFramer::RefreshKeyMarks() {
    editor.ComputeKeyMask();
    CKeyerWidget* keyer = slots[currentSlot].keyer;
    if (!keyer) return;
    const CAnimPlayback& edited = editor.editedPlayback;
    keyer->SelectMemberMark(editor.selected);
    keyer->ShowKeyMarks(editor.keyMask);
    keyer->SetSliderTime((edited.IsPlaying() ? edited.current : editor.currentTime) - edited.animation->start);
}

void CKeyFramer::ShowMemberOnBall() {
    const BallControls& controls = editor.controls = editor.skeleton.ReadBackMember(editor.selected);
    CKeyerWidget* keyer = slots[currentSlot].keyer;
    if (!keyer) return;
    keyer->SetBallDirection(controls.ballDirection, editor.selected != kCenter);
    keyer->SetRoller(controls.roller.x, controls.roller.y);
}

int CKeyFramer::HandleWidgetEvent(EventCode code, const WidgetEvent* report) {
    if (!report) return 0;
    switch (code) {
        case kEventSlotChosen: SelectSlot(report->id); return 0;
        case kEventBoardButton: return PressButton(report->index);
        case kEventGestureSpeed:
            if (!IsPosing()) return RefreshSpeed(), 1;  // all sliders of the tab are being shuffled
            editor.editedPlayback.SetSpeed(report->value);
            PlaybackOf(currentSlot).SetSpeed(report->value);
            return 1;
        case kEventKeyTime: editor.GoToTime(report->value); return 1;
        case kEventBallPressed: pressRoot = currentRoot; return 0;
        case kEventBallTurned:
            editor.controls.ballDirection = *static_cast<const CVector*>(report->tag);
            ApplyBall();
            return 1;
        case kEventRollerTurned:
            editor.controls.roller = static_cast<const CVector*>(report->tag)->Normalized();
            ApplyBall();
            return 1;
        case kEventMemberChosen: editor.SelectMember(report->index); break;
        case kEventSetKey:
            StopToEdit();
            editor.SetKeyAtCurrent();
            break;
        case kEventToggleKey: editor.ToggleKey(); break;
        case kEventCopyKey: editor.CopyKeyTo(report->index); break;
        default: return 0;
    }
    RefreshKeyMarks();
    return code == kEventMemberChosen;
}

// 1 when the button is to be flipped.
int CKeyFramer::PressButton(int number) {
    switch (number) {
        case kSaveButton: AskSaveGesture(); return 0;
        case kOpenButton: AskLoadGesture(); return 0;
        case kClearButton: ClearGesture(); return 0;
        case kRestoreButton: RestoreGesture(); return 0;
        case kPlayButton: {
            const bool wasPlaying = playingShown;
            TogglePlay();
            return playingShown != wasPlaying;
        }
        case kLoopButton:
            PlaybackOf(currentSlot).loop = editor.editedPlayback.loop = !editor.editedPlayback.loop;
            return 1;
        default: return 0;
    }
}

// A pose that is being played has no key to go to.
void CKeyFramer::StopToEdit() {
    if (editor.editedPlayback.IsPlaying()) TogglePlay();
}

void CKeyFramer::ApplyBall() {
    StopToEdit();
    editor.ApplyBall(pressRoot);
    RefreshKeyMarks();
}

// As a click on its entry would.
void CKeyFramer::OpenSlot(int slot) {
    CPanel* subPanel = slots[slot].entry ? slots[slot].entry->SubPanel() : nullptr;
    if (subPanel && !subPanel->IsOpen()) subPanel->menu->OpenPanel(subPanel);
    SelectSlot(kEventSlotChosen + slot);
    FollowBoard();
}

void CKeyFramer::SelectSlot(uint32_t entryId) {
    const uint32_t slot = entryId - kEventSlotChosen;
    if (slot >= kSlots) return;
    if (posed && slot == static_cast<uint32_t>(currentSlot)) return StopToEdit();
    LeaveSlot();
    currentSlot = static_cast<int>(slot);
    ShowCurrentSlot();
}

// Whatever the editor held is gone.
void CKeyFramer::ShowCurrentSlot() {
    editor.LoadSlotIntoEditor(PlaybackOf(currentSlot));
    std::string& name = editor.editedPlayback.animation->name;
    if (name.empty()) name = SlotTitle(currentSlot);
    ShowPose();
    playingShown = false;
    RefreshWidgets();
}

void CKeyFramer::LeaveSlot() {
    Slot& slot = slots[currentSlot];
    editor.editedPlayback.Stop();
    editor.CommitToSlot(PlaybackOf(currentSlot));
    slot.earlier.clear();
    slot.isTried = false;
}

void CKeyFramer::SetGesture(int slot, const CAnimPlayback& gesture) {
    CAnimPlayback& playback = PlaybackOf(slot);
    gestureSet.ReplaceAnimation(playback.animation, gesture.animation);
    playback = gesture;
    playback.object = editor.editedPlayback.object;
}

// For Restore, when another gesture takes the board: the one before, and the same with the user's changes.
std::vector<CKeyFramer::Earlier> CKeyFramer::WaysBack() const {
    const Slot& slot = slots[currentSlot];
    std::vector<Earlier> ways = slot.earlier;
    if (editor.dirty || !slot.isTried)
        ways.push_back({slot.path, slot.hasOwnFile, gestureSet.Playbacks()[currentSlot]});
    if (editor.dirty) ways.push_back({slot.path, slot.hasOwnFile, GestureOf(currentSlot)});
    return ways;
}

void CKeyFramer::ClearGesture() {
    Slot& slot = slots[currentSlot];
    slot.earlier = WaysBack();
    slot.path = DefaultSlotPath(currentSlot);
    slot.hasOwnFile = false;
    slot.isTried = true;
    gestureSet.ClearPlayer(currentSlot);
    editor.currentKey = 0;
    RelabelEntry(currentSlot);
    ShowCurrentSlot();
}

// Takes back the changes; without any, or on a cleared board, what has taken the place of another gesture.
void CKeyFramer::RestoreGesture() {
    Slot& slot = slots[currentSlot];
    if (!slot.earlier.empty() && !(editor.dirty && HasGesture(currentSlot))) {
        const Earlier& last = slot.earlier.back();
        SetGesture(currentSlot, last.playback);
        slot.path = last.path;
        slot.hasOwnFile = last.hasOwnFile;
        slot.isTried = false;
        slot.earlier.pop_back();
        RelabelEntry(currentSlot);
    }
    ShowCurrentSlot();
}

void CKeyFramer::NewGesture() {
    editor.PoseStandUpRest();
    const auto slot = static_cast<int>(std::ranges::find(slots, "", &Slot::path) - slots.begin());
    if (slot == kSlots) return;
    slots[slot].path = DefaultSlotPath(slot);
    RelabelEntries();
    OpenSlot(slot);
}

void CKeyFramer::TogglePlay() {
    CAnimPlayback& edited = editor.editedPlayback;
    if (edited.IsPlaying()) {
        editor.GoToKey(TruncateToInt(edited.current + 0.4f));
    } else {
        editor.StorePendingKeys();
        if (edited.end > 0) edited.Start();
    }
    playingShown = edited.IsPlaying();
    RefreshWidgets();
}

}  // namespace kelidra
