// What comes into the scene from the program's own files, and pictures of the scene that are no view.

#include "platform/files.h"
#include "tavex/base/alert_hook.h"
#include "tavex/base/offscreen_image.h"
#include "tavex/base/resource_ids.h"
#include "tavex/base/text_lines_and_paths.h"
#include "tavex/base/vlcore/PublicAPI/file_path.h"
#include "tavex/base/vlcore/PublicAPI/windows_and_events.h"
#include "tavex/fileformat/camera_light_blocks.h"
#include "tavex/fileformat/poses.h"
#include "tavex/fileformat/preferences.h"
#include "tavex/fileformat/scene_io.h"
#include "tavex/scene/figure/clothes.h"
#include "tavex/scene/globals.h"
#include "tavex/scene/scene_listener.h"
#include "tavex/scene/services.h"
#include "tavex/scene/universe/quick_slots.h"
#include "tavex/scene/universe/universe.h"

namespace {

constexpr int16_t kQuickSlotFolder = 70;

}  // namespace

int CUniverse::LoadDefaultScene(const char* path) {
    constexpr int16_t kDefaultScene = 44;
    const Restoring batch(gBatchUpdate, true);
    return ReadFile(path ? path : GetIndexedString(kScenePathTexts, kDefaultScene).c_str(), {kNormalIO});
}

int CUniverse::LoadSceneResource(int index, const char* path) {
    const int status =
        ReadFile(path ? path : GetIndexedString(kScenePathTexts, int16_t(index)).c_str(), {kNewObjectsIO});
    SetGenitalsOn(gPreferences.genitalsOn);
    if (currentFigure) currentFigure->UpdateInkyChannels();
    return status;
}

int CUniverse::ReadSceneFromStringList(int listId, int index) {
    return ReadFile(GetIndexedString(int16_t(listId == 1032 ? 2072 : listId + 40), int16_t(index)).c_str(),
                    {kNewObjectsIO});
}

std::unique_ptr<CGWorldBuffer> CUniverse::RenderOffscreen(int width, int height, int depth) {
    auto buffer = std::make_unique<CGWorldBuffer>();
    if (!buffer->Create(width, height, int16_t(depth))) return nullptr;

    buffer->SetOrigin(0, 0);
    {
        ViewRect view;
        GetViewRect(&view);
        const bool isUpright = view.Height() > view.Width();  // its head and foot belong to it, too
        const Restoring size(pictureSize, PictureSize{width, height, isUpright});
        const Restoring output(gOffscreenOutput, true);
        buffer->BeginDrawing();
        Notify(cmdEvaluateRedraw);
        buffer->EndDrawing();
    }
    Notify(cmdEvaluateRedraw);
    return buffer;
}

// ---- Quick-save files ----

namespace {

std::string InProgramFolder(std::string_view colonPath) {
    TVLFilePath path;
    path.SetInProgramFolder(MacPathToWindows(colonPath));
    return path.Text();
}

// Poses of older versions have one block, with the channels as they were while the chains worked.
bool HoldsChains(const std::string& path) {
    constexpr std::string_view kInEachBlock = "thighLength";
    const std::string text = host::ReadWholeFile(ProgramFilePath(path)).value_or("");
    return text.find(kInEachBlock) != text.rfind(kInEachBlock);
}

}  // namespace

bool FileExistsInProgramFolder(std::string_view path) {
    return host::FileExists(InProgramFolder(path).c_str());
}

std::string QuickSlotPath(int slot, QuickSlot kind) {
    std::string path =
        GetIndexedString(kFileNameTexts, int16_t(kQuickSlotFolder + int(kind)));  // its formats follow it
    const TVLRect screen = kind == QuickSlot::WindowLayout ? VLGetScreenRect() : TVLRect{};
    for (const int number : {slot, screen.Width(), screen.Height()}) {
        if (const size_t place = path.find("%d"); place != path.npos) path.replace(place, 2, std::to_string(number));
    }
    return path;
}

bool EnsureQuickSlotFolder() {
    const std::string folder = InProgramFolder(GetIndexedString(kFileNameTexts, kQuickSlotFolder));
    return host::FileExists(folder.c_str()) || host::CreateDirectoryA(folder.c_str(), nullptr);
}

bool QuickSlotExists(int slot, QuickSlot kind) {
    return FileExistsInProgramFolder(QuickSlotPath(slot, kind));
}

bool DeleteQuickSlot(int slot, QuickSlot kind) {
    if (QuickSlotExists(slot, kind)) return host::DeleteFileA(InProgramFolder(QuickSlotPath(slot, kind)).c_str());
    constexpr int16_t kMissingFile = 36;
    if (gServices.showAlert)
        gServices.showAlert(GetIndexedString(kMessageTexts, kMissingFile) + " " + QuickSlotPath(slot, kind), 2);
    return false;
}

bool CUniverse::SaveQuickSlot(int slot, QuickSlot kind) {
    const std::string path = QuickSlotPath(slot, kind);
    if (!EnsureQuickSlotFolder()) return ShowNotWritten(path), false;
    if (kind == QuickSlot::Cameras && currentCamera) return WriteCameraFile(*this, path);
    if (figure* const person = WearerOf(currentFigure); person && kind == QuickSlot::Pose)
        return SavePose(*person, path.c_str(), nullptr, {.pathAsGiven = true});
    if (kind == QuickSlot::WindowLayout && gServices.saveWindowLayout)
        gServices.saveWindowLayout(InProgramFolder(path));
    return true;
}

bool CUniverse::LoadQuickSlot(int slot, QuickSlot kind) {
    if (!EnsureQuickSlotFolder()) return false;
    const std::string path = QuickSlotPath(slot, kind);
    if (kind == QuickSlot::Cameras && currentCamera) return ReadCameraFile(*this, path);
    if (figure* const person = WearerOf(currentFigure); person && kind == QuickSlot::Pose) {
        const PoseFileOptions options = {.pathAsGiven = true};
        if (!HoldsChains(path)) return person->ReadPoseFile(path.c_str(), nullptr, options);
        ApplyPose(*person, path.c_str(), nullptr, options);
    }
    if (kind == QuickSlot::WindowLayout && gServices.readWindowLayout)
        gServices.readWindowLayout(InProgramFolder(path));
    return true;
}
