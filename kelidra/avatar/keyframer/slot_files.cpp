// The files of the gesture slots: one at a time through the board's buttons, and all together with an avatar.
#include <cstdlib>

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

// "Bob.G3.Gsq" belongs into slot 2.
int SlotNamedBy(const std::string& path, int otherwise) {
    const std::string mark = GetFileExtension(GetFileTitle(path));
    const long number = mark.starts_with('G') ? std::strtol(mark.c_str() + 1, nullptr, 10) : 0;
    return number >= 1 && number <= CKeyFramer::kSlots ? static_cast<int>(number - 1) : otherwise;
}

}  // namespace

std::string CKeyFramer::GestureFolder() const {
    return scene.dataFolder + settings.animationPath + "\\";
}

std::string CKeyFramer::DefaultSlotPath(int slot) const {
    return GestureFolder() + settings.gestLabel + std::to_string(slot + 1);
}

// The current slot's file, unless a save file has pointed it out of the data folder.
std::string CKeyFramer::DialogPath() const {
    const std::string& path = slots[currentSlot].path;
    if (path.empty()) return DefaultSlotPath(currentSlot);
    return path.starts_with(scene.dataFolder) && path.find("..", scene.dataFolder.size()) == path.npos
               ? path
               : GestureFolder() + GetFileName(path);
}

void CKeyFramer::AskSaveGesture() {
    auto* dialog = manager->Find<CDialBox>();
    if (!dialog) return;
    dialog->AskSaveFile(settings.saveLabel + "  " + settings.gestLabel, ChangeExtension(DialogPath(), "GsQ"), this,
                        kEventSaveGestureChosen, kEventSaveGestureCancelled);
}

void CKeyFramer::AskLoadGesture() {
    auto* dialog = manager->Find<CDialBox>();
    if (!dialog) return;
    std::string folder = GetFileFolder(DialogPath());
    if (folder.ends_with('\\')) folder.pop_back();
    dialog->AskOpenFile(settings.loadLabel + "  " + settings.gestLabel, folder, "*.Gsq", this, kEventLoadGestureChosen,
                        kEventLoadGestureCancelled);
}

void CKeyFramer::SaveGestureChosen(const std::string& path) {
    if (path.empty()) return;
    const WorldWait wait;
    CommitSlot();
    CAnimPlayback& playback = PlaybackOf(currentSlot);
    if (playback.WriteGestureFile(path, true)) {
        editor.editedPlayback.animation->name = playback.animation->name;
        slots[currentSlot].path = ChangeExtension(path, "GsQ");
        RelabelEntry(currentSlot);
    } else if (auto* dialog = manager->Find<CDialBox>()) {
        dialog->ShowMessage(settings.saveLabel + "  " + settings.gestLabel, "Impossible");
    }
}

void CKeyFramer::LoadGestureChosen(const std::string& path) {
    if (path.empty()) return;
    const WorldWait wait;
    if (!LoadSlotFile(currentSlot, ChangeExtension(path, "GsQ"))) return;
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
    return true;
}

void CKeyFramer::LoadGestures(CDPFile& file) {
    if (!file.FindSection(kSection)) return;
    StopGestures();
    for (Slot& slot : slots) slot.path.clear();
    for (int slot = 0; slot < kSlots && !file.EndOfSection(); file.NextLine(), ++slot) {
        const std::string path = file.ReadString();
        if (path.empty()) continue;
        slot = SlotNamedBy(path, slot);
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

bool CKeyFramer::SaveGestures(CDPFile& file) {
    if (editor.dirty) CommitSlot();
    host::CreateDirectoryA(GestureFolder().c_str(), nullptr);
    const std::string base = settings.animationPath + "\\" + GetFileTitle(file.fileName);
    int writtenCount = 0;
    for (int slot = 0; slot < kSlots; ++slot) {
        if (!HasGesture(slot)) continue;
        CAnimPlayback& playback = PlaybackOf(slot);
        const std::string path = Formatted("%s.G%d.Gsq", base.c_str(), slot + 1);
        if (!playback.object) return false;
        file.AddCompanion(playback.GestureFile(scene.dataFolder + path, playback.animation->name));

        if (writtenCount++ == 0 && !file.AddSection(kSection)) return false;
        file.WriteLine("  " + path, playback.rate);
        if (playback.IsLooping()) file.WriteString("loop");
    }
    return true;
}

}  // namespace kelidra
