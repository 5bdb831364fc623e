// The files of the gesture slots: one at a time through the board's buttons, and all together with an avatar.
#include <cstdlib>
#include <optional>

#include "kelidra/avatar/keyframer/keyframer.h"
#include "kelidra/engine/files/formatted.h"
#include "kelidra/engine/files/message_boxes.h"
#include "kelidra/engine/files/sectioned_file.h"
#include "kelidra/engine/scene/scene.h"
#include "kelidra/shell/app/world.h"
#include "kelidra/shell/explorer/dialog_box_gadget.h"
#include "platform/files.h"
#include "platform/locale.h"

namespace kelidra {
namespace {

constexpr const char* kSection = "GESTURES";

// "Bob.G3.Gsq" belongs into slot 2 of the avatar Bob.
std::optional<int> SlotNamedBy(const std::string& path) {
    const std::string mark = GetFileExtension(GetFileTitle(path));
    const long number = mark.starts_with('G') ? std::strtol(mark.c_str() + 1, nullptr, 10) : 0;
    return number >= 1 && number <= CKeyFramer::kSlots ? std::optional(static_cast<int>(number - 1)) : std::nullopt;
}

}  // namespace

std::string CKeyFramer::GestureFolder() const {
    return scene.dataFolder + settings.animationPath + "\\";
}

std::string CKeyFramer::ShippedFolder() const {
    return settings.shippedPath.empty() ? "" : scene.dataFolder + settings.shippedPath + "\\";
}

std::string CKeyFramer::DefaultSlotPath(int slot) const {
    return GestureFolder() + settings.gestLabel + std::to_string(slot + 1);
}

// The gesture's own file. One that came with the avatar has none yet, and may share its name with others.
std::string CKeyFramer::DialogPath() const {
    const Slot& slot = slots[currentSlot];
    const std::string path = ChangeExtension(slot.path.empty() ? DefaultSlotPath(currentSlot) : slot.path, "GsQ");
    return slot.hasOwnFile ? path : FreePath(GestureFolder() + GetFileName(path), ShippedFolder());
}

void CKeyFramer::AskSaveGesture() {
    auto* dialog = manager->Find<CDialBox>();
    if (!dialog) return;
    dialog->AskSaveFile(settings.saveLabel + " " + settings.gestLabel, DialogPath(), this, kEventSaveGestureChosen,
                        kEventSaveGestureCancelled);
}

void CKeyFramer::AskLoadGesture() {
    auto* dialog = manager->Find<CDialBox>();
    if (!dialog) return;
    const auto belongsToAvatar = [](const std::string& name) { return SlotNamedBy(name).has_value(); };
    dialog->AskOpenFile(settings.loadLabel + " " + settings.gestLabel,
                        {GestureFolder(), "*.Gsq", ShippedFolder(), belongsToAvatar}, this, kEventLoadGestureChosen,
                        kEventLoadGestureCancelled);
}

void CKeyFramer::SaveGestureChosen(const std::string& path) {
    if (path.empty()) return;
    const WorldWait wait;
    Slot& slot = slots[currentSlot];
    CAnimPlayback gesture = GestureOf(currentSlot);
    if (!gesture.HasGesture() || !gesture.WriteGestureFile(path, true)) {
        return ReportFailure(*manager, settings.saveLabel + " " + settings.gestLabel, path,
                             gesture.HasGesture() ? host::WhyNotWritten(host::GetLastError()) : "It has no keys.");
    }
    if (editor.dirty) slot.earlier.push_back({slot.path, slot.hasOwnFile, PlaybackOf(currentSlot)});
    SetGesture(currentSlot, gesture);
    slot.path = ChangeExtension(path, "GsQ");
    slot.hasOwnFile = true;
    slot.isTried = false;
    editor.dirty = false;
    editor.editedPlayback.animation->name = gesture.animation->name;
    RelabelEntry(currentSlot);
}

void CKeyFramer::LoadGestureChosen(const std::string& path) {
    if (path.empty()) return;
    const WorldWait wait;
    Slot& slot = slots[currentSlot];
    std::vector<Earlier> waysBack = WaysBack();
    if (!LoadSlotFile(currentSlot, ChangeExtension(path, "GsQ"))) return;
    slot.earlier = std::move(waysBack);
    slot.isTried = true;
    slot.hasOwnFile = host::EqualIgnoringCase(GetFileFolder(path), GestureFolder());
    editor.currentKey = 0;
    ShowCurrentSlot();
    RelabelEntry(currentSlot);
}

bool CKeyFramer::LoadSlotFile(int slot, const std::string& path) {
    const GatheredWarnings warnings;
    CAnimPlayback& playback = PlaybackOf(slot);
    const AnimationPtr old = playback.animation;
    const bool isStudioFile = host::EqualIgnoringCase(GetFileExtension(path), "3DS");
    const AnimationPtr loaded = isStudioFile ? playback.Import3DS(path) : playback.ReadGestureFile(path);
    if (!loaded) {
        ShowWarning({"Cannot read the gesture", path});
        return false;
    }
    if (isStudioFile) loaded->name = GetFileTitle(path);
    gestureSet.ReplaceAnimation(old, playback.animation);
    if (playback.end > settings.lastKey) playback.FitToLength(static_cast<float>(settings.lastKey));
    slots[slot].path = GetFileFolder(path) + loaded->name + ".Gsq";
    slots[slot].hasOwnFile = false;
    return true;
}

// As after a start.
void CKeyFramer::ClearGestures() {
    StopGestures();
    for (int slot = 0; slot < kSlots; ++slot) {
        gestureSet.ClearPlayer(slot);
        slots[slot].path.clear();
        slots[slot].earlier.clear();
        slots[slot].isTried = slots[slot].hasOwnFile = false;
    }
    editor.selected = kBack;
    editor.currentKey = 0;
    ShowCurrentSlot();
    RelabelEntries();
}

// Of a slot in an avatar's save file, below the data folder.
std::string CKeyFramer::PathWithAvatar(const CDPFile& file, int slot) const {
    const std::string avatar = RemoveExtension(GetFileName(file.fileName));
    return Formatted("%s\\%s.G%d.Gsq", settings.animationPath.c_str(), avatar.c_str(), slot + 1);
}

void CKeyFramer::LoadGestures(CDPFile& file) {
    if (!file.FindSection(kSection)) return;
    StopGestures();
    for (Slot& slot : slots) {
        slot.path.clear();
        slot.earlier.clear();
    }
    for (int slot = 0; slot < kSlots && !file.EndOfSection(); file.NextLine(), ++slot) {
        std::string path = file.ReadString();
        if (path.empty()) continue;
        if (const std::optional<int> named = SlotNamedBy(path)) {
            slot = *named;
            // Files that were copied under a new name still name those of the avatar that they come from.
            const std::string own = PathWithAvatar(file, slot);
            if (host::FileExists((scene.dataFolder + own).c_str())) path = own;
        }
        slots[slot].path = path.size() > 1 && path[1] == ':' ? path : scene.dataFolder + path;
        file.ReadFloat();  // the speed, which the gesture's own file gives
        // For a 3D Studio file, which does not tell.
        PlaybackOf(slot).SetLoop(host::EqualIgnoringCase(file.ReadString(), "loop"));
    }
    LoadSlotFiles();
    RelabelEntries();
}

void CKeyFramer::LoadSlotFiles() {
    for (int slot = 0; slot < kSlots; ++slot) {
        gestureSet.ClearPlayer(slot);
        const std::string path = slots[slot].path;
        if (path.empty() || !LoadSlotFile(slot, path)) slots[slot].path = DefaultSlotPath(slot);
    }
    editor.currentKey = 0;
    ShowCurrentSlot();
}

bool CKeyFramer::SaveGestures(CDPFile& file) const {
    int writtenCount = 0;
    for (int slot = 0; slot < kSlots; ++slot) {
        const CAnimPlayback playback = GestureOf(slot);
        if (!playback.HasGesture()) continue;
        const std::string path = PathWithAvatar(file, slot);
        if (!playback.object) return false;
        file.AddCompanion(playback.GestureFile(scene.dataFolder + path, playback.animation->name));

        if (writtenCount++ == 0 && !file.AddSection(kSection)) return false;
        file.WriteLine("  " + Quoted(path), playback.rate);
        if (playback.IsLooping()) file.WriteString("loop");
    }
    return true;
}

}  // namespace kelidra
