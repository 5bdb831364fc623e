// The gadget that holds the avatar's ten gestures. While its tab is open the user edits them on a control board; at
// other times the digit keys play them.
#pragma once

#include <array>
#include <optional>
#include <string>

#include "kelidra/avatar/keyframer/key_editing.h"
#include "kelidra/engine/scene/part_names.h"
#include "kelidra/shell/gadgets/gadget_manager.h"

namespace kelidra {

class CButtonListWidget;
class CKeyerWidget;
class CPanel;
class CSliderWidget;
struct WidgetEvent;

// Beside those of the board. A slot's widgets have their event plus the slot's number as id.
enum : EventCode {
    kEventSlotChosen = 0xBABA1000,  // WidgetEvent
    kEventTogglePlay = 0xBABA3000,
    kEventGestureSpeed = 0xBABA4000,  // WidgetEvent
    kEventBoard = 0xBABA7000,
    kEventLoadGestureChosen = 0xBABA8001,  // the path, a C string
    kEventLoadGestureCancelled = 0xBABA8002,
    kEventSaveGestureChosen = 0xBABA9001,  // the path, a C string
    kEventSaveGestureCancelled = 0xBABA9002,
    kEventNewGesture = 0xBABAB000,
    kEventPlaybackStopped = 0xA1EA1E,
};

// The section "KeyFramer" of the scene file.
struct KeyFramerSettings {
    std::string menuName = "KEYFRAMER";
    std::string keyerMeshPath = "systeme\\zazeza\\Key";
    float keyerScale = 0.06f, ballRadiusFactor = 700;
    int lastKey = 7;
    std::string idleAnimationName, standUpAnimationName;
    std::string animationPath = "Anims";  // the user's gestures, inside the data folder
    std::string shippedPath;              // those that come with the program; nothing is written there
    std::string gestLabel = "Gest", loadLabel = "Load", saveLabel = "Save", speedLabel = "Speed";
    std::string keyLabel = "Key", newLabel = "New";

    void Read(CDPFile& file);
};

class CKeyFramer : public CGadget {
  public:
    static constexpr const char* kName = "Pelnis";
    static constexpr int kSlots = 10;

    CKeyFramer(CGadgetManager* manager, CScene& scene, KeyFramerSettings settings);
    ~CKeyFramer() override;
    bool BuildMenu(CSceneObject& keyerObject);

    // A model that lacks a member is not attached, after a warning. Detach a model while it still lives.
    void AttachModel(CSceneObject* model);
    void DetachModel();
    void RestoreRoot();  // after the model's nodes were put on the places of its parts

    // Presses and drags on the avatar are for the board that is seen, and for nobody else while the tab is open.
    bool IsTabOpen() const { return tabOpen; }
    bool IsPosing() const;
    void SelectMemberAtPart(int part);
    void DragRoot(const CVector& worldMovement);

    // The section "GESTURES" and the gesture files that it names, which are written with the file.
    void ClearGestures();
    void LoadGestures(CDPFile& file);
    bool SaveGestures(CDPFile& file) const;

    // The model is left standing, the pose that exported gestures start from.
    std::array<CAnimPlayback, kSlots> GetGesturesForExport();

    int Frame(uint32_t now) override;
    int HandleEvent(EventCode code, const void* data, void* object) override;
    void KeyDown(int key, int repeatCount, int flags) override;
    void KeyUp(int key, int repeatCount, int flags) override;

    PartNameMap memberNames;
    CAnimPlayer gestureSet;  // a playback for each slot; its `michuTarget` is for the avatar maker to set

  private:
    enum BoardButton { kSaveButton = 1, kOpenButton, kClearButton, kRestoreButton, kPlayButton, kLoopButton };
    struct Earlier {
        std::string path;
        bool hasOwnFile = false;
        CAnimPlayback playback;
    };
    // While its board is open, the editor has a copy of the gesture. Only leaving the board, or a button of it, changes
    // the slot; whoever else wants the gesture as the board shows it asks GestureOf.
    struct Slot {
        std::string path;              // of its gesture file
        bool hasOwnFile = false;       // which the board has saved or opened; others only give their name
        std::vector<Earlier> earlier;  // what Restore comes back to, the last first, until the board is left
        bool isTried = false;          // just opened or cleared: Restore need not come back to it
        CButtonListWidget* entry = nullptr;
        CKeyerWidget* keyer = nullptr;
        CSliderWidget* speed = nullptr;
    };

    CAnimPlayback& PlaybackOf(int slot) { return gestureSet.Playbacks()[slot]; }
    bool HasGesture(int slot) { return PlaybackOf(slot).HasGesture(); }
    CAnimPlayback GestureOf(int slot) const;  // as it would be if the board were left now
    void SetGesture(int slot, const CAnimPlayback& gesture);
    void RemapSlotTracks(CSceneObject& model);
    void CaptureRestPose();
    void KeepOnTheGround();
    const CPanel* OpenedBoard() const;  // also while a dialog or the wardrobe has put it away
    void FollowBoard();
    void FollowEditedPlayback();
    void OnTabOpened(const TabOpened& tab);
    void ShowPose();
    void PlayGesture(int slot);
    void StandUp(CAnimPlayback* next);
    void StopGestures();

    // keyframer_panel.cpp
    void AddSlotEntry(CPanel& panel, int slot, CSceneObject& keyerObject);
    std::string SlotTitle(int slot) const;
    std::string MakeEntryLabel(int slot) const;
    void RelabelEntry(int slot);
    void RelabelEntries();
    void RefreshWidgets();
    void RefreshSpeed();
    void RefreshPlayButton();
    void RefreshKeyMarks();
    void ShowMemberOnBall();
    int HandleWidgetEvent(EventCode code, const WidgetEvent* report);
    int PressButton(int number);
    void OpenSlot(int slot);
    void SelectSlot(uint32_t entryId);
    void ShowCurrentSlot();
    void LeaveSlot();
    std::vector<Earlier> WaysBack() const;
    void ClearGesture();
    void RestoreGesture();
    void NewGesture();
    void TogglePlay();
    void StopToEdit();
    void ApplyBall();

    // slot_files.cpp
    std::string GestureFolder() const;
    std::string ShippedFolder() const;  // empty without one
    std::string DefaultSlotPath(int slot) const;
    std::string PathWithAvatar(const CDPFile& file, int slot) const;
    std::string DialogPath() const;
    void AskSaveGesture();
    void AskLoadGesture();
    void SaveGestureChosen(const std::string& path);
    void LoadGestureChosen(const std::string& path);
    void LoadSlotFiles();
    bool LoadSlotFile(int slot, const std::string& path);

    CScene& scene;
    const KeyFramerSettings settings;
    CKeyEditor editor;
    std::array<Slot, kSlots> slots;
    int currentSlot = 0;
    uint32_t panelId = 0;
    bool tabOpen = false;
    bool posed = false;  // the avatar shows the edited gesture; else it stands or plays one
    bool playingShown = false;

    CAnimPlayback* idlePlayback = nullptr;
    CAnimPlayback* pendingPlayback = nullptr;  // starts when the avatar has stood up
    CVector currentRoot, pressRoot, pelvisRest, dragSum;
    std::vector<std::string> partNames;  // by the numbers that the slots' tracks use
};

// Active and owned by the manager. Null when the board cannot be loaded or the interface has no tab for it.
CKeyFramer* CreateKeyFramer(CGadgetManager* manager, CScene* scene, CDPFile& sceneFile);

}  // namespace kelidra
