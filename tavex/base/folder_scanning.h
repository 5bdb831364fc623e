// The program's folder, changing the Toolbox's default folder around a piece of work, and looking through folders.
#pragma once

#include <array>
#include <cstdint>
#include <functional>
#include <span>
#include <string>

#include "macshim/files/catalogue.h"

struct FolderPlace {
    int16_t volume = 0;
    int32_t directory = 0;
    bool operator==(const FolderPlace&) const = default;
};

// Where the program's own files lie; found by the first CFolderContext.
extern FolderPlace gProgramFolder;

// Made on the stack of one operation: save, switch, work, restore.
class CFolderContext {
  public:
    // Up to four; the first 0 ends the list.
    using FileTypes = std::array<OSType, 4>;

    explicit CFolderContext(const FileTypes& types = {});

    void SetFileTypes(const FileTypes& types);
    std::span<const OSType> Types() const { return {types.data(), typeCount}; }

    OSErr SaveVolume();
    OSErr RestoreVolume();
    OSErr SetVolume(int16_t volume, int32_t directory);

    // A colon path from the program's folder, or that folder itself.
    OSErr EnterProgramSubfolder(const char* path = nullptr);

    // Where the last switch that worked has led.
    const FolderPlace& Place() const { return place; }

  private:
    FileTypes types = {};
    size_t typeCount = 0;
    FolderPlace saved, place;
};

struct FolderScan {
    FolderPlace start;                  // The default folder, unless it says otherwise.
    std::span<const OSType> types;      // None: every file.
    bool filesFirst = false;            // All files of a folder before its subfolders.
    bool reportsFolders = false;        // Folders are reported before what is in them.
    bool isFlat = false;                // Only the folder itself.
    std::function<bool()> isCancelled;  // Asked before each item.
};

struct FolderItem {
    std::string name;  // In the Windows character set.
    int16_t volume = 0;
    const ParamBlockRec& catalogue;  // ioFlParID is the folder that it lies in.
    bool IsFolder() const { return catalogue.ioFlAttrib & kDirectoryAttribute; }
};

struct FolderCounts {
    int32_t files = 0;  // Of the types asked for.
    int32_t folders = 0;
};

// Calls for each file in the folder and in all folders below it. A link back up is not followed.
FolderCounts ScanFolder(const FolderScan& scan, const std::function<void(const FolderItem&)>& callback = {});
