#include "tavex/base/folder_scanning.h"

#include <algorithm>

#include "macshim/files/paths_and_volumes.h"
#include "macshim/session.h"
#include "platform/files.h"
#include "tavex/base/text_lines_and_paths.h"

FolderPlace gProgramFolder;

// ---- The default folder --------------------------------------------------------------------------------------------

CFolderContext::CFolderContext(const FileTypes& types) {
    SetFileTypes(types);
    if (gProgramFolder == FolderPlace{}) {
        int16_t volume = 0, workingDirectory = 0;
        gProgramFolder.directory = MSH_DirIDFromPath(host::ProgramPath().c_str(), &volume, &workingDirectory);
        gProgramFolder.volume = workingDirectory ? workingDirectory : volume;
    }
}

void CFolderContext::SetFileTypes(const FileTypes& newTypes) {
    types = newTypes;
    typeCount = std::find(types.begin(), types.end(), 0) - types.begin();
}

OSErr CFolderContext::SaveVolume() {
    return HGetVol(nullptr, &saved.volume, &saved.directory);
}

OSErr CFolderContext::RestoreVolume() {
    return HSetVol(nullptr, saved.volume, saved.directory);
}

OSErr CFolderContext::SetVolume(int16_t volume, int32_t directory) {
    const OSErr result = HSetVol(nullptr, volume, directory);
    if (result == noErr) place = {volume, directory};
    return result;
}

OSErr CFolderContext::EnterProgramSubfolder(const char* path) {
    OSErr result = HSetVol(nullptr, gProgramFolder.volume, gProgramFolder.directory);
    if (result == noErr && path && *path) {
        Str255 name;
        CopyName(MacPathToWindows(path), name);
        result = HSetVol(name, gProgramFolder.volume, kNoDirectory);
    }
    return result == noErr ? HGetVol(nullptr, &place.volume, &place.directory) : result;
}

// ---- Looking through folders ---------------------------------------------------------------------------------------

namespace {

class Scanner {
  public:
    Scanner(const FolderScan& scan, const std::function<void(const FolderItem&)>& callback)
        : scan(scan), callback(callback) {
        session.flags |= kFlagDirectoryMode;
    }
    ~Scanner() { session.flags = flagsBefore; }

    void Scan(int32_t directory) {
        std::string path;
        if (PathOf(directory, scan.start.volume, "", &path) != noErr) return;
        path = host::PlaceBehindLinks(path) + '/';
        if (std::ranges::any_of(parents, [&](const std::string& parent) { return parent.starts_with(path); })) return;
        parents.push_back(path);
        if (scan.filesFirst) {
            Pass(directory, kFiles);
            Pass(directory, kFolders);
        } else {
            Pass(directory, kFiles | kFolders);
        }
        parents.pop_back();
    }

    FolderCounts counts;

  private:
    enum { kFiles = 1, kFolders = 2 };

    void Pass(int32_t directory, int kinds) {
        Str255 name = {};
        for (int16_t index = 1; index < INT16_MAX && !cancelled; ++index) {
            cancelled = scan.isCancelled && scan.isCancelled();
            ParamBlockRec record = {.ioNamePtr = name, .ioVRefNum = scan.start.volume, .ioFDirIndex = index};
            record.ioDirID = directory;
            if (cancelled || PBGetCatInfo(&record) != noErr) return;

            const FolderItem item = {std::string(TextOf(name)), scan.start.volume, record};
            if (item.IsFolder()) {
                if (kinds & kFolders) VisitFolder(item);
            } else if (kinds & kFiles) {
                VisitFile(item);
            }
        }
    }

    void VisitFile(const FolderItem& item) {
        const OSType type = item.catalogue.ioFlFndrInfo.fdType;
        if (!scan.types.empty() && std::find(scan.types.begin(), scan.types.end(), type) == scan.types.end()) return;
        ++counts.files;
        if (callback) callback(item);
    }

    void VisitFolder(const FolderItem& item) {
        ++counts.folders;
        if (callback && scan.reportsFolders) callback(item);
        if (!scan.isFlat) Scan(item.catalogue.ioDirID);
    }

    const FolderScan& scan;
    const std::function<void(const FolderItem&)>& callback;
    const uint32_t flagsBefore = session.flags;
    std::vector<std::string> parents;  // of the folder at hand, and itself: where they really lie
    bool cancelled = false;
};

}  // namespace

FolderCounts ScanFolder(const FolderScan& scan, const std::function<void(const FolderItem&)>& callback) {
    Scanner scanner(scan, callback);
    scanner.Scan(scan.start.directory);
    return scanner.counts;
}
