#include "tavex/app/shell/folder_walks.h"

#include "macshim/files/paths_and_volumes.h"
#include "tavex/app/shell/progress_display.h"
#include "tavex/base/text_lines_and_paths.h"

void ScanFolderFiles(FolderPlace folder, std::span<const OSType> types, const FolderVisitor& visit) {
    ScanFolder({.start = folder, .types = types, .filesFirst = true}, visit);
}

void WalkFolderFiles(FolderPlace folder, std::span<const OSType> types, const FolderVisitor& visit) {
    ScanFolder({.start = folder, .types = types, .filesFirst = true, .isCancelled = CheckCancel}, visit);
}

void WalkFolderFolders(FolderPlace folder, std::span<const OSType> types, const FolderVisitor& visit) {
    ScanFolder({.start = folder, .types = types, .reportsFolders = true, .isCancelled = CheckCancel},
               [&](const FolderItem& item) {
                   const bool isInside = item.catalogue.ioFlParID != folder.directory;
                   if (item.IsFolder() != isInside) visit(item);
               });
}

OSErr OpenWorkingDir(ParmBlkPtr block) {
    if (block->ioNamePtr && block->ioNamePtr[0])
        CopyName(MacPathToWindows(std::string(TextOf(block->ioNamePtr))), block->ioNamePtr);
    return PBOpenWD(block);
}

OSErr CloseWorkingDir(ParmBlkPtr block) {
    return PBCloseWD(block);
}
