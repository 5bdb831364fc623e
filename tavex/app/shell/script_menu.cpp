#include "tavex/app/shell/script_menu.h"

#include <map>

#include "macshim/files/paths_and_volumes.h"
#include "macshim/session.h"
#include "macshim/toolboxui/toolboxui.h"
#include "platform/programs.h"
#include "platform/streams.h"
#include "platform/ui.h"
#include "tavex/app/shell/folder_walks.h"
#include "tavex/base/folder_scanning.h"
#include "tavex/base/resource_ids.h"
#include "tavex/base/text_lines_and_paths.h"

namespace {

// Numbers above the last one belong to the Toolbox's own menus.
constexpr uint16_t kFirstCommand = 145, kLastCommand = 255;
std::map<uint16_t, std::string> links;

std::string FirstLineOf(const FolderItem& item) {
    Str255 name;
    char path[kPathSize];
    CopyName(item.name, name);
    std::string line;
    if (MSH_HFSpec(item.catalogue.ioFlParID, item.volume, name, path) != noErr) return line;
    if (FILE* file = host::OpenStream(path, "r")) {
        ReadTextLine(line, file);
        fclose(file);
    }
    return line;
}

}  // namespace

void BuildScriptMenu() {
    links.clear();
    const host::HMENU bar = host::GetMenu(session.frameWindow);
    const host::HMENU help = bar ? host::GetSubMenu(bar, host::GetMenuItemCount(bar) - 1) : nullptr;
    const std::string folder = GetIndexedString(kFolderTexts, 3);
    CFolderContext context;
    context.SaveVolume();
    if (!help || folder.empty() || context.EnterProgramSubfolder(folder.c_str()) != noErr) return;

    host::HMENU menu = nullptr;  // of the folder
    const OSType scripts[] = {'TV4S'};
    uint16_t command = kFirstCommand;
    WalkFolderFolders(context.Place(), scripts, [&](const FolderItem& item) {
        if (item.IsFolder()) {
            if (!menu) host::AppendMenuA(help, host::MF_SEPARATOR, 0, nullptr);
            menu = host::CreatePopupMenu();
            host::AppendMenuA(help, host::MF_POPUP, reinterpret_cast<uintptr_t>(menu), item.name.c_str());
            return;
        }
        if (command > kLastCommand) return;
        const std::string target = FirstLineOf(item);
        if (target.empty()) return;
        host::AppendMenuA(menu, host::MF_STRING, command, BaseNameOfPath(item.name).c_str());
        links[command++] = target;
    });
    context.RestoreVolume();
    DrawMenuBar();
}

bool OpenScriptOfItem(uint16_t command) {
    const auto found = links.find(command);
    if (found == links.end()) return false;
    host::ShellExecuteA(session.frameWindow, "open", found->second.c_str(), nullptr, nullptr, host::SW_SHOWNORMAL);
    return true;
}
