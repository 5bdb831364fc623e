#include "platform/scratch_folder.h"

#include <filesystem>

#include "platform/paths.h"

namespace host {

ScratchFolder::ScratchFolder() {
    char temporary[MAX_PATH] = "";
    GetTempPathA(sizeof temporary, temporary);
    hostFolder = HostPath(temporary) + "/tavex-XXXXXX";
    isMade = mkdtemp(hostFolder.data());
}

ScratchFolder::~ScratchFolder() {
    std::error_code ignored;
    if (isMade) std::filesystem::remove_all(hostFolder, ignored);
}

std::string ScratchFolder::Path(const std::string& name) const {
    return WindowsPath(hostFolder) + "\\" + name;
}

}  // namespace host
