#include "platform/scratch_folder.h"

#include <cerrno>
#include <filesystem>

#include "platform/paths.h"

namespace host {
namespace {

std::string TemporaryFolder() {
    char path[MAX_PATH] = "";
    GetTempPathA(sizeof path, path);
    return path;
}

}  // namespace

ScratchFolder::ScratchFolder() : ScratchFolder(TemporaryFolder()) {}

ScratchFolder::ScratchFolder(const std::string& parent) {
    const FoundPath found = FindPath(parent);
    hostFolder = found.host + "/tavex-XXXXXX";
    isMade = found && mkdtemp(hostFolder.data());
    if (!isMade) SetLastError(found ? ErrorFromErrno(errno) : found.error);
}

ScratchFolder::~ScratchFolder() {
    std::error_code ignored;
    if (isMade) std::filesystem::remove_all(hostFolder, ignored);
}

std::string ScratchFolder::Path(const std::string& name) const {
    return WindowsPath(hostFolder) + "\\" + name;
}

}  // namespace host
