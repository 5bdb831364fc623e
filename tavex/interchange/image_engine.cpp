#include "tavex/interchange/image_engine.h"

#include "macshim/files/paths_and_volumes.h"
#include "platform/files.h"
#include "platform/moved_files.h"
#include "tavex/base/resource_ids.h"
#include "tavex/base/text_lines_and_paths.h"
#include "tavex/interchange/image_file_request.h"
#include "tavex/scene/services.h"

namespace {

constexpr int16_t kFavoriteItems[] = {68, 13};  // geometries, textures: colon paths in the program's folder

std::vector<std::string> favoriteFolders;  // the last one used first
std::vector<std::string> programFolders;   // those of them that a scene begins with

std::string WithBackslash(std::string_view folder) {
    std::string result(folder);
    if (!result.empty() && result.back() != '\\') result += '\\';
    return result;
}

bool StartsWithNoCase(std::string_view text, std::string_view start) {
    return !start.empty() && text.size() >= start.size() && StrEqualNoCase(text.substr(0, start.size()), start);
}

}  // namespace

bool gUserFoundImages = false;

void StartImageEngine() {
    ResetFavoriteFolders();
    gServices.readImage = ReadImageForScene;
    gServices.locateImage = LocateImage;
}

void ShutDownImageEngine() {
    gServices.readImage = nullptr;
    gServices.locateImage = nullptr;
    favoriteFolders.clear();
}

void ResetFavoriteFolders() {
    gUserFoundImages = false;
    favoriteFolders.clear();
    for (int16_t item : kFavoriteItems) {
        std::string folder = MacPathToWindows(GetIndexedString(kScenePathTexts, item));
        if (!folder.empty() && ResolveProgramPath(folder)) AddFavoriteFolder(folder);
    }
    programFolders = favoriteFolders;
}

void AddFavoriteFolder(std::string_view folder) {
    if (folder.empty()) return;
    ForgetFavoriteFolder(folder);
    favoriteFolders.insert(favoriteFolders.begin(), WithBackslash(folder));
}

void ForgetFavoriteFolder(std::string_view folder) {
    std::erase_if(favoriteFolders,
                  [&](const std::string& known) { return StrEqualNoCase(known, WithBackslash(folder)); });
}

void ForgetProgramFolder(std::string_view folder) {
    std::erase_if(programFolders, [&](const std::string& own) { return StrEqualNoCase(own, WithBackslash(folder)); });
}

// The program's own hold what is named there, or without a folder: somebody else's wood.png is another one.
std::string FindInFavoriteFolders(std::string_view path) {
    const std::string program = ProgramFolderPath();
    std::vector<std::string> folders = favoriteFolders;
    if (!StartsWithNoCase(path, program))
        for (const std::string& own : programFolders) std::ranges::replace(folders, own, program);
    return host::FindMovedFile(path, folders);
}

std::string ProgramFolderPath() {
    return std::string(DirectoryIn(host::ProgramPath()));
}

bool ResolveProgramPath(std::string& path) {
    std::string full = path;
    const size_t point = full.find_last_of(".\\");
    if (point != full.npos && full[point] == '.')
        for (char& letter : std::span(full).subspan(point)) letter = char(std::tolower(uint8_t(letter)));

    const std::string program = ProgramFolderPath();
    const bool onNetwork = full.starts_with("\\\\"), hasDrive = full.size() > 1 && full[1] == ':';
    if (full.starts_with('\\') && !onNetwork) {
        full = program.substr(0, 2) + full;
    } else if (!hasDrive && !onNetwork) {
        full = program + full;
    }
    if (full.size() >= kPathSize) return false;
    path = full;
    return true;
}

std::string MakeRelativeToProgramFolder(std::string_view path) {
    const std::string program = ProgramFolderPath();
    return std::string(StartsWithNoCase(path, program) ? path.substr(program.size()) : path);
}
