#include "tavex/app/shell/directory_stack.h"

#include "platform/paths.h"
#include "tavex/fileformat/scene_io.h"

void CDirectoryStack::Push(std::string_view path) {
    std::string folder(path);
    if (folder.empty()) {
        folder.resize(host::GetCurrentDirectoryA(0, nullptr));
        folder.resize(host::GetCurrentDirectoryA(host::DWORD(folder.size()), folder.data()));
    }
    folders.push_back(std::move(folder));
}

void CDirectoryStack::Pop() {
    if (folders.empty()) return;
    host::SetCurrentDirectoryA(folders.back().c_str());
    folders.pop_back();
}

bool GetProgramFolderPath(std::string_view colonPath) {
    return host::SetCurrentDirectoryA(ProgramFilePath(colonPath).c_str());
}
