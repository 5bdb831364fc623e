// Walks through a folder and all folders below it, for files of some types; and working directories.
#pragma once

#include "tavex/base/folder_scanning.h"

using FolderVisitor = std::function<void(const FolderItem&)>;

void ScanFolderFiles(FolderPlace folder, std::span<const OSType> types, const FolderVisitor& visit);
// These two end when the user cancels. The second tells of each folder in this one, and then of all files below it.
void WalkFolderFiles(FolderPlace folder, std::span<const OSType> types, const FolderVisitor& visit);
void WalkFolderFolders(FolderPlace folder, std::span<const OSType> types, const FolderVisitor& visit);

OSErr OpenWorkingDir(ParmBlkPtr block);  // its name may be a path with colons, and is then changed
OSErr CloseWorkingDir(ParmBlkPtr block);
