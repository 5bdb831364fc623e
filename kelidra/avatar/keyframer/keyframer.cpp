#include "kelidra/avatar/keyframer/keyframer.h"

#include <algorithm>
#include <set>
#include <utility>

#include "kelidra/engine/files/keyed_section.h"
#include "kelidra/engine/files/message_boxes.h"
#include "kelidra/engine/scene/scene.h"
#include "kelidra/shell/widgets/menus_panels.h"
#include "platform/ui.h"

namespace kelidra {
namespace {

constexpr int kLargestLastKey = 8;
constexpr float kKeypadStep = 0.02f;

}  // namespace

void KeyFramerSettings::Read(CDPFile& file) {
    ReadKeyedSection(
        file, "KeyFramer",
        {TextKey(file, "Menu", menuName),
         TextKey(file, "Mesh", keyerMeshPath),
         FloatKey(file, "Scale", keyerScale),
         FloatKey(file, "BallSize", ballRadiusFactor),
         TextKey(file, "Attente", idleAnimationName),
         TextKey(file, "StandUp", standUpAnimationName),
         TextKey(file, "Path", animationPath),
         TextKey(file, "Shipped", shippedPath),
         TextKey(file, "Gest", gestLabel),
         TextKey(file, "Load", loadLabel),
         TextKey(file, "Save", saveLabel),
         TextKey(file, "Speed", speedLabel),
         TextKey(file, "Key", keyLabel),
         TextKey(file, "New", newLabel),
         {"NbKeys", [&] { lastKey = std::clamp(TruncateToInt(file.ReadFloat() - 1), 1, kLargestLastKey); }}});
}

CKeyFramer* CreateKeyFramer(CGadgetManager* manager, CScene* scene, CDPFile& sceneFile) {
    if (!manager || !scene) return nullptr;
    KeyFramerSettings settings;
    settings.Read(sceneFile);
    CSceneObject* keyerObject = scene->LoadObject(ChangeExtension(settings.keyerMeshPath, "3DS"));
    if (!keyerObject) return nullptr;
    keyerObject->SetScale(settings.keyerScale);
    scene->HideObject(keyerObject);

    auto keyFramer = std::make_unique<CKeyFramer>(manager, *scene, std::move(settings));
    return keyFramer->BuildMenu(*keyerObject) ? keyFramer.release() : nullptr;
}

CKeyFramer::CKeyFramer(CGadgetManager* manager, CScene& scene, KeyFramerSettings newSettings)
    : CGadget(manager, kName), scene(scene), settings(std::move(newSettings)) {
    InitPartNameMap(memberNames);
    gestureSet.Init(kSlots, kSlots, &scene);
    editor.lastKey = settings.lastKey;
    editor.editedPlayback.player = &gestureSet;
    editor.editedPlayback.scene = &scene;
    wantsKeys = true;
    Activate();
}

CKeyFramer::~CKeyFramer() {
    if (editor.standUpPlayback) editor.standUpPlayback->notifyTarget = nullptr;
}

void CKeyFramer::AttachModel(CSceneObject* model) {
    if (!model) return;
    DetachModel();
    RemapSlotTracks(*model);
    if (const std::string missing = editor.AttachModel(*model); !missing.empty())
        return ShowWarning({"The avatar cannot be posed: its model lacks a part", missing});

    const auto add = [&](const std::string& file) { return file.empty() ? nullptr : scene.AddAnimation(model, file); };
    idlePlayback = add(settings.idleAnimationName);
    editor.standUpPlayback = add(settings.standUpAnimationName);
    CaptureRestPose();
    if (!editor.dirty) return ShowCurrentSlot();
    ShowPose();
    RefreshWidgets();
}

void CKeyFramer::DetachModel() {
    if (!editor.HasModel()) return;
    StopGestures();
    playingShown = false;
    scene.RemoveAnimation(std::exchange(idlePlayback, nullptr));
    scene.RemoveAnimation(editor.standUpPlayback);
    editor.DetachModel();
}

// Tracks of parts that the model lacks get numbers beyond its own, and come back with a model that has them.
void CKeyFramer::RemapSlotTracks(CSceneObject& model) {
    std::vector<std::string> names;
    for (const MeshPart& part : model.mesh->parts) names.push_back(part.name);
    std::vector<int> partRemap;
    for (const std::string& partName : partNames) {
        const CTransformNode* node = model.FindNode(partName);
        partRemap.push_back(node ? node->index : static_cast<int>(names.size()));
        if (!node) names.push_back(partName);
    }
    partNames = std::move(names);

    std::set<AnimationPtr> gestures = {editor.editedPlayback.animation};
    for (int slot = 0; slot < kSlots; ++slot) {
        PlaybackOf(slot).object = &model;
        gestures.insert(PlaybackOf(slot).animation);
        for (const Earlier& each : slots[slot].earlier) gestures.insert(each.playback.animation);
    }
    gestures.erase(nullptr);
    for (const AnimationPtr& gesture : gestures) {
        for (CAnimTrack& track : gesture->tracks)
            if (track.member < std::ssize(partRemap)) track.member = partRemap[track.member];
    }
}

void CKeyFramer::CaptureRestPose() {
    editor.PoseStandUpRest();
    pelvisRest = editor.skeleton.members[kPelvis].node->position;
}

void CKeyFramer::RestoreRoot() {
    if (!editor.HasModel()) return;
    CSkeleton& skeleton = editor.skeleton;
    skeleton.RootNode().position = currentRoot;
    skeleton.members[kPelvis].node->position = pelvisRest;
    if (!posed) {
        KeepOnTheGround();
    } else if (!editor.editedPlayback.IsPlaying() && !editor.HasPendingChanges()) {
        editor.ShowPose();
    }
}

// Only a gesture that is being played may lift the avatar.
void CKeyFramer::KeepOnTheGround() {
    gestureSet.IsAnyPlaying() ? editor.skeleton.ApplyGroundContact() : editor.skeleton.SetDown();
}

void CKeyFramer::SelectMemberAtPart(int part) {
    if (!editor.HasModel()) return;
    dragSum = {};
    editor.SelectMember(editor.skeleton.MemberOfPart(part));
    RefreshKeyMarks();
}

void CKeyFramer::DragRoot(const CVector& worldMovement) {
    // A click that chooses a member is not yet a drag.
    dragSum.Add(worldMovement);
    if (worldMovement == VectorZero || (editor.selected != kCenter && dragSum.Length() < 1)) return;
    StopToEdit();
    editor.MoveRoot(worldMovement);
    RefreshKeyMarks();
}

CAnimPlayback CKeyFramer::GestureOf(int slot) const {
    const CAnimPlayback& held = gestureSet.Playbacks()[slot];
    return slot == currentSlot ? editor.CompletedFor(held) : held;
}

std::array<CAnimPlayback, CKeyFramer::kSlots> CKeyFramer::GetGesturesForExport() {
    StopGestures();
    editor.editedPlayback.Stop();
    editor.PoseStandUpRest();

    std::array<CAnimPlayback, kSlots> exportList;
    for (int slot = 0; slot < kSlots; ++slot) exportList[slot] = editor.KeptAboveGround(GestureOf(slot));
    return exportList;
}

int CKeyFramer::Frame(uint32_t) {
    if (!editor.HasModel()) return 0;
    FollowBoard();
    FollowEditedPlayback();
    gestureSet.Step();
    editor.skeleton.SmoothJoints();
    if (playingShown) editor.skeleton.ApplyGroundContact();
    posed ? ShowMemberOnBall() : KeepOnTheGround();
    currentRoot = editor.skeleton.RootNode().position;
    return 0;
}

const CPanel* CKeyFramer::OpenedBoard() const {
    const CButtonListWidget* entry = tabOpen ? slots[currentSlot].entry : nullptr;
    const CPanel* board = entry ? entry->SubPanel() : nullptr;
    return board && board->menu->OpenedPanel() == board ? board : nullptr;
}

bool CKeyFramer::IsPosing() const {
    const CPanel* board = OpenedBoard();
    return board && board->IsOpen();
}

// However the board was opened or closed.
void CKeyFramer::FollowBoard() {
    if (posed == (OpenedBoard() != nullptr)) return;
    posed = !posed;
    if (posed) {
        if (idlePlayback) idlePlayback->Stop();
        StopGestures();
        editor.ShowPose();
    } else {
        LeaveSlot();
        playingShown = false;
        editor.PoseStandUpRest();
    }
}

void CKeyFramer::FollowEditedPlayback() {
    if (!playingShown) return;
    CAnimPlayback& edited = editor.editedPlayback;
    const bool wasPlaying = edited.IsPlaying();
    edited.Advance(scene.clock);
    editor.skeleton.DecomposeMembers();
    if (wasPlaying && !edited.IsPlaying()) editor.GoToKey(TruncateToInt(edited.end));
    playingShown = edited.IsPlaying();
    RefreshPlayButton();
    RefreshKeyMarks();
}

int CKeyFramer::HandleEvent(EventCode code, const void* data, void*) {
    switch (code) {
        case kEventTabOpened:
            if (data) OnTabOpened(*static_cast<const TabOpened*>(data));
            return 1;
        case kEventIntroStarted: tabOpen = false; return 0;
        case kEventTogglePlay: TogglePlay(); return playingShown;
        case kEventNewGesture: NewGesture(); return 0;
        case kEventSaveGestureChosen:
            if (data) SaveGestureChosen(static_cast<const char*>(data));
            return 0;
        case kEventLoadGestureChosen:
            if (data) LoadGestureChosen(static_cast<const char*>(data));
            return 0;
        case kEventPlaybackStopped:
            if (!pendingPlayback) return 0;
            editor.PoseStandUpRest();
            std::exchange(pendingPlayback, nullptr)->Start();
            return 0;
        default: return HandleWidgetEvent(code, static_cast<const WidgetEvent*>(data));
    }
}

void CKeyFramer::OnTabOpened(const TabOpened& tab) {
    if (tab.widgetType != static_cast<int>(WidgetType::Title)) return;
    tabOpen = tab.id == panelId;
    // Clothes are also looked at while the avatar moves.
    if (!tabOpen && (pendingPlayback || gestureSet.IsAnyPlaying())) return;
    if (tabOpen && idlePlayback) idlePlayback->Stop();
    StopGestures();
    ShowPose();
}

// Without an open board the avatar stands, also after an export.
void CKeyFramer::ShowPose() {
    if (!editor.HasModel()) return;
    posed ? editor.ShowPose() : editor.PoseStandUpRest();
    currentRoot = editor.skeleton.RootNode().position;
}

void CKeyFramer::KeyDown(int key, int, int) {
    if (!IsPosing()) return;
    BallControls& controls = editor.controls;
    switch (key - host::VK_NUMPAD0) {
        case 8: controls.NudgeBall(0, kKeypadStep); break;
        case 2: controls.NudgeBall(0, -kKeypadStep); break;
        case 4: controls.NudgeBall(kKeypadStep, 0); break;
        case 6: controls.NudgeBall(-kKeypadStep, 0); break;
        case 7: controls.TurnRoller(-kKeypadStep); break;
        case 9: controls.TurnRoller(kKeypadStep); break;
        default: return;
    }
    pressRoot = currentRoot;
    ApplyBall();
}

void CKeyFramer::KeyUp(int key, int, int) {
    if (key == host::VK_SPACE) posed ? StopToEdit() : StandUp(nullptr);
    if (key < '0' || key > '9') return;

    const int slot = key == '0' ? kSlots - 1 : key - '1';
    if (tabOpen) {
        OpenSlot(slot);
        TogglePlay();
    } else if (PlaybackOf(slot).IsPlaying()) {
        StopGestures();
    } else {
        StandUp(HasGesture(slot) ? &PlaybackOf(slot) : nullptr);
    }
}

void CKeyFramer::StandUp(CAnimPlayback* next) {
    if (!editor.HasModel()) return;
    StopGestures();
    if (CAnimPlayback* standUp = editor.standUpPlayback) {
        pendingPlayback = next;
        standUp->notifyTarget = [this] { HandleEvent(kEventPlaybackStopped, nullptr, nullptr); };
        standUp->SetLoop(false);
        standUp->Start();
    } else if (next) {
        next->Start();
    }
}

void CKeyFramer::StopGestures() {
    pendingPlayback = nullptr;
    if (editor.standUpPlayback) editor.standUpPlayback->Stop();
    gestureSet.StopAll();
}

}  // namespace kelidra
