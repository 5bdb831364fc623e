#include "tavex/fileformat/scene_io.h"

#include "macshim/files/paths_and_volumes.h"
#include "platform/paths.h"
#include "tavex/base/folder_scanning.h"
#include "tavex/base/resource_ids.h"
#include "tavex/base/text_lines_and_paths.h"
#include "tavex/scene/actor/actor.h"

bool gChannelWarning = false;
bool gResNameRemapped = false;
PoseNotes gPose;
FrameRange gWriteFrameRange;
bool gSceneWriteError = false;

bool IsDeformerPart(const actor& object) {
    return object.IsKindOf(kAnyDeformerProp) || object.IsKindOf(kAnyZoneProp) || object.IsKindOf(kBasePropType);
}

bool IsWhollyKept(const actor& object) {
    if (!object.figure) return false;
    return (SceneIO(kFigurePropsIO) && object.IsKindOf(kAnyProp)) ||
           (SceneIO(kFigureDeformersIO) && IsDeformerPart(object));
}

bool IsDefinitionKept(const actor& object) {
    return !SceneIO(kPoseIO) || IsWhollyKept(object);
}

// ---- String lists ----

int16_t ResourceOfList(int16_t list) {
    return list == 1029 || list == 1032 || list == 1052 ? int16_t(list + 1000) : list;
}

std::string GetListString(int16_t list, int16_t item) {
    return GetIndexedString(ResourceOfList(list), item);
}

int ListedTexts::FindListString(std::string_view text, int16_t list) {
    auto [items, isNew] = lists.try_emplace(list);
    for (int16_t item = 1; isNew; ++item) {
        std::string listed = GetListString(list, item);
        if (listed.empty()) break;
        items->second.emplace(std::move(listed), item);
    }
    const auto found = items->second.find(std::string(text));
    return found == items->second.end() ? -1 : found->second;
}

// ---- Paths and messages ----

namespace {

std::string ProgramFolder() {
    const CFolderContext context;  // finds the folder the first time
    std::string folder;
    if (PathOf(gProgramFolder.directory, gProgramFolder.volume, "", &folder) != noErr) return {};
    return folder.ends_with('\\') ? folder : folder + "\\";
}

}  // namespace

std::string ProgramFilePath(std::string_view path) {
    if (IsAbsolutePath(path)) return std::string(path);
    while (path.starts_with(':')) path.remove_prefix(1);
    while (path.ends_with(':')) path.remove_suffix(1);
    std::string result(path);
    std::ranges::replace(result, ':', '\\');
    return ProgramFolder() + result;
}

std::string PathForScenes(std::string_view fullPath) {
    const std::string folder = ProgramFolder();
    if (!folder.empty() && StrEqualNoCase(fullPath.substr(0, folder.size()), folder))
        return WindowsPathToMac(fullPath.substr(folder.size()));
    return std::string(fullPath);
}
