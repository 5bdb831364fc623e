#include "macshim/files/catalogue.h"

#include "macshim/files/directory_services.h"
#include "macshim/files/open_files.h"
#include "macshim/files/paths_and_volumes.h"
#include "macshim/session.h"
#include "macshim/toolboxui/toolboxui.h"
#include "platform/locale.h"

StandardFileChoice gLastStandardFileChoice;

namespace {

constexpr OSType kUnknownType = 0x3F3F3F3F;  // four question marks
constexpr int kDrives = 26;

// Walks go on where they were: a program that descends into a directory comes back to the one above. The one used last
// stands first.
struct Walk {
    int32_t dirID = kNoDirectory;
    int16_t index = 0;
    FolderSearch search;
    host::WIN32_FIND_DATAA entry;
};
constexpr size_t kWalks = 32;
std::vector<Walk> walks;

bool IsDots(const host::WIN32_FIND_DATAA& entry) {
    return !strcmp(entry.cFileName, ".") || !strcmp(entry.cFileName, "..");
}
bool IsDirectory(const host::WIN32_FIND_DATAA& entry) {
    return entry.dwFileAttributes & host::FILE_ATTRIBUTE_DIRECTORY;
}

bool Advance(Walk& walk, const std::string& directory) {
    do {
        const host::DWORD error = walk.index == 0 && walk.entry.cFileName[0] == 0
                                      ? walk.search.First(directory + "*.*", &walk.entry)
                                      : walk.search.Next(&walk.entry);
        if (error) return false;
    } while (IsDots(walk.entry));
    ++walk.index;
    return true;
}

const host::WIN32_FIND_DATAA* EntryAt(int32_t dirID, const std::string& directory, int16_t index) {
    auto walk = std::find_if(walks.begin(), walks.end(), [&](const Walk& known) { return known.dirID == dirID; });
    const bool fresh = walk == walks.end() || index == 1 || index < walk->index || dirID == kRootDirectory;
    if (walk == walks.end()) {
        if (walks.size() == kWalks) walks.pop_back();
        walk = walks.insert(walks.end(), Walk{.dirID = dirID});
    } else if (fresh) {
        *walk = Walk{.dirID = dirID};
    }
    std::rotate(walks.begin(), walk, walk + 1);
    Walk& current = walks.front();
    while (current.index < index) {
        if (Advance(current, directory)) continue;
        walks.erase(walks.begin());
        return nullptr;
    }
    return &current.entry;
}

FInfo FinderInfoOf(std::string_view name) {
    Str255 text;
    CopyName(name, text);
    return {.fdType = FileTypeOf(text), .fdCreator = kUnknownType};
}

// Gives the directory of a block its ID and its parent's.
void DescribeDirectory(ParmBlkPtr block, std::string path) {
    if (!path.ends_with('\\')) path += '\\';
    block->ioDirID = RegisterDirectory(path);
    path.pop_back();
    block->ioFlParID = RegisterDirectory(DirectoryIn(path));
}

void DescribeFile(ParmBlkPtr block, const std::string& path, const host::WIN32_FIND_DATAA& entry) {
    constexpr host::DWORD kDosAttributes = host::FILE_ATTRIBUTE_READONLY | host::FILE_ATTRIBUTE_HIDDEN;
    block->ioFlFndrInfo = IsDirectory(entry) ? FInfo{} : FinderInfoOf(entry.cFileName);
    block->ioFlAttrib = IsDirectory(entry) ? kDirectoryAttribute : 0;
    if ((entry.dwFileAttributes & kDosAttributes) == host::FILE_ATTRIBUTE_READONLY)
        block->ioFlAttrib |= kLockedAttribute;
    block->ioFlLgLen = block->ioFlPyLen = static_cast<int32_t>(std::min<uint64_t>(entry.size, INT32_MAX));
    block->ioFlRLgLen = block->ioFlRPyLen = 0;
    block->ioFlCrDat = block->ioFlMdDat = static_cast<uint32_t>(host::LocalSecondsSince1904(entry.lastWriteTime));
    block->ioRefNum = IsDirectory(entry) ? 0 : std::max<int16_t>(FindOpenFile(path.c_str()), 0);
    if (block->ioRefNum) block->ioFlAttrib |= kOpenAttribute;
}

OSErr GetInfoByName(ParmBlkPtr block, bool withParent, bool directoryMode) {
    if (block->ioDirID == kNoDirectory) block->ioDirID = DirectoryOfVolume(block->ioVRefNum);
    if (block->ioDirID == kNoDirectory) return nsvErr;
    std::string path;
    if (const OSErr error = PathOf(block->ioDirID, block->ioVRefNum, TextOf(block->ioNamePtr), &path)) return error;
    if (block->ioFDirIndex) CopyName(NameIn(path), block->ioNamePtr);

    host::WIN32_FIND_DATAA entry;
    if (path.size() == 3) {
        DescribeFile(block, path, {.dwFileAttributes = host::FILE_ATTRIBUTE_DIRECTORY});
        block->ioFlCrDat = block->ioFlMdDat = 0;
        return noErr;
    }
    FolderSearch search;
    if (search.First(path, &entry)) return fnfErr;
    DescribeFile(block, path, entry);
    if (IsDirectory(entry) && directoryMode && withParent) DescribeDirectory(block, path);
    return noErr;
}

OSErr GetInfoByIndex(ParmBlkPtr block) {
    const int32_t dirID = block->ioDirID ? block->ioDirID : DirectoryOfVolume(block->ioVRefNum);
    std::string directory;
    if (const OSErr error = PathOf(dirID, block->ioVRefNum, {}, &directory)) return error;
    if (!directory.ends_with('\\')) directory += '\\';
    const host::WIN32_FIND_DATAA* entry = EntryAt(dirID, directory, block->ioFDirIndex);
    if (!entry) return fnfErr;
    CopyName(entry->cFileName, block->ioNamePtr);
    const std::string path = directory + entry->cFileName;
    DescribeFile(block, path, *entry);
    if (IsDirectory(*entry) && HasFlag(kFlagDirectoryMode)) DescribeDirectory(block, path);
    block->ioFlParID = dirID;
    return noErr;
}

host::DosTime DosTimeOf(uint32_t secondsSince1904) {
    // Local seconds back to the host's: its offset is that of the moment itself.
    const int64_t offset = host::LocalSecondsSince1904(0);
    const auto guess = static_cast<time_t>(int64_t{secondsSince1904} - offset);
    return host::DosTimeFrom(
        static_cast<time_t>(guess + int64_t{secondsSince1904} - host::LocalSecondsSince1904(guess)));
}

// Which volume a request for volume information means.
int16_t VolumeOf(const ParamBlockRec& block) {
    if (block.ioVolIndex > 0) {
        int left = block.ioVolIndex;
        for (int drive = 0; drive < kDrives; ++drive)
            if (DriveType(drive) && --left == 0) return static_cast<int16_t>(-(drive + 1));
        const int network = block.ioVolIndex + kDrives;
        return network <= KnownVolumes() ? static_cast<int16_t>(-network) : kDefaultVolume;
    }
    const std::string name(TextOf(block.ioNamePtr));
    if (block.ioVolIndex < 0 && !name.empty()) return VRefNumFromPath(name.c_str());
    const std::string directory = DirectoryPath(DirectoryOfVolume(block.ioVRefNum));
    if (!directory.empty()) return VRefNumFromPath(directory.c_str());
    return block.ioVRefNum ? block.ioVRefNum : VRefNumFromPath(host::CurrentDirectory().c_str());
}

void SetSpace(ParmBlkPtr block, const DiskSpace& space) {
    uint32_t total = space.totalClusters, free = space.freeClusters,
             size = space.sectorsPerCluster * space.bytesPerSector;
    if (total >= 0x8000) total /= 2, free /= 2, size *= 2;
    block->ioVNmAlBlks = static_cast<uint16_t>(total);
    block->ioVFrBlk = static_cast<uint16_t>(free);
    block->ioVAlBlkSiz = size;
}

constexpr DiskSpace kUnknownSpace = {
    .sectorsPerCluster = 64, .bytesPerSector = 128, .freeClusters = 1, .totalClusters = 256};

bool IsAskedDirectly(int drive) {
    constexpr int kRamDisk = 6;
    const int type = DriveType(drive);
    return HasFlag(kFlagAskEveryDrive) || drive == CurrentDrive() ||
           (type >= static_cast<int>(host::DRIVE_FIXED) && type <= kRamDisk);
}

// Shares, and drives that may need a disk put in, are looked at through a drive letter lent to them.
OSErr SpaceOfShare(const std::string& root, DiskSpace* space) {
    std::string letter = "D:";
    while (letter[0] <= 'Z' && DriveType(letter[0] - 'A')) ++letter[0];
    *space = {};
    if (letter[0] > 'Z' || host::ConnectNetworkDrive(letter.c_str(), root.c_str())) return noErr;
    const host::DWORD error = FreeDiskSpace(letter[0] - 'A', space);
    host::DisconnectNetworkDrive(letter.c_str());
    if (error) *space = kUnknownSpace;
    return FileManagerError(error);
}

OSErr SetDefaultDirectory(int32_t dirID, int16_t vRefNum) {
    std::string path;
    if (const OSErr error = PathOf(dirID, vRefNum, {}, &path)) return error;
    return FileManagerError(SetCurrentFolder(path.c_str()));
}

}  // namespace

OSType FileTypeOf(ConstStringPtr name) {
    const std::string_view text = TextOf(name);
    OSType type = kUnknownType;
    if (!text.empty() && host::EqualIgnoringCase(text, gLastStandardFileChoice.name))
        type = gLastStandardFileChoice.type;
    const size_t point = text.rfind('.');
    const std::string_view extension = point == text.npos ? "" : text.substr(point + 1).substr(0, 3);
    for (const FileTypeEntry* entry = fileTypes; entry && entry->type; ++entry) {
        const std::string_view known(entry->extension, strnlen(entry->extension, sizeof entry->extension));
        if (!extension.empty() && host::EqualIgnoringCase(known, extension)) return entry->type;
    }
    return type;
}

OSErr GetFInfo(ConstStringPtr name, int16_t vRefNum, FInfo* info) {
    if (TextOf(name).empty()) return bdNamErr;
    std::string path;
    if (const OSErr error = PathOf(kNoDirectory, vRefNum, TextOf(name), &path)) return error;
    *info = FinderInfoOf(NameIn(path));
    return FileAttributes(path.c_str()) == -1 ? FileManagerError(host::GetLastError()) : noErr;
}

OSErr HGetFInfo(int16_t vRefNum, int32_t dirID, ConstStringPtr name, FInfo* info) {
    ParamBlockRec block = {.ioNamePtr = const_cast<StringPtr>(name), .ioVRefNum = vRefNum, .ioDirID = dirID};
    const OSErr result = PBHGetFInfo(&block);
    *info = block.ioFlFndrInfo;
    return result;
}

OSErr FSpGetFInfo(const FSSpec* spec, FInfo* info) {
    return HGetFInfo(spec->vRefNum, spec->parID, spec->name, info);
}

OSErr PBGetFInfo(ParmBlkPtr block, Boolean) {
    block->ioDirID = kNoDirectory;
    return Finish(block, GetInfoByName(block, false, HasFlag(kFlagDirectoryMode)));
}
OSErr PBGetFInfoSync(ParmBlkPtr block) {
    return PBGetFInfo(block);
}
OSErr PBHGetFInfo(ParmBlkPtr block, Boolean) {
    return Finish(block, GetInfoByName(block, true, HasFlag(kFlagDirectoryMode)));
}
OSErr PBHGetFInfoSync(ParmBlkPtr block) {
    return PBHGetFInfo(block);
}

OSErr PBGetCatInfo(ParmBlkPtr block, Boolean) {
    if (block->ioFDirIndex > 0) return Finish(block, GetInfoByIndex(block));
    if (block->ioFDirIndex < 0) {
        if (block->ioNamePtr) block->ioNamePtr[0] = 0;
        return Finish(block, GetInfoByName(block, true, true));
    }
    const OSErr result = GetInfoByName(block, true, HasFlag(kFlagDirectoryMode));
    if (!(block->ioFlAttrib & kDirectoryAttribute) || !HasFlag(kFlagDirectoryMode)) block->ioFlParID = block->ioDirID;
    return Finish(block, result);
}
OSErr PBGetCatInfoSync(ParmBlkPtr block) {
    return PBGetCatInfo(block);
}

OSErr PBHSetFInfo(ParmBlkPtr block, Boolean) {
    std::string path;
    if (const OSErr error = PathOf(block->ioDirID, block->ioVRefNum, TextOf(block->ioNamePtr), &path))
        return Finish(block, error);
    const host::HANDLE file = host::CreateFileA(path.c_str(), host::GENERIC_READ | host::GENERIC_WRITE, 0, nullptr,
                                                host::OPEN_EXISTING, host::FILE_ATTRIBUTE_NORMAL);
    if (file == host::INVALID_HANDLE_VALUE) return Finish(block, fnfErr);
    const host::DWORD error = SetFileDate(file, DosTimeOf(block->ioFlMdDat));
    host::CloseHandle(file);
    return Finish(block, error ? fLckdErr : noErr);
}
OSErr PBHSetFInfoSync(ParmBlkPtr block) {
    return PBHSetFInfo(block);
}
OSErr PBSetFInfo(ParmBlkPtr block, Boolean) {
    block->ioDirID = kNoDirectory;
    return PBHSetFInfo(block);
}

OSErr PBGetVInfo(ParmBlkPtr block, Boolean) {
    const int16_t volume = VolumeOf(*block);
    if (volume == kDefaultVolume || volume == kNoVolume) return Finish(block, nsvErr);
    const std::string root = VolumeRoot(volume);
    const int drive = -volume - 1;
    DiskSpace space = kUnknownSpace;
    OSErr result = noErr;
    block->ioVAtrb = 0;
    if (!root.empty() && drive < kDrives && IsAskedDirectly(drive)) {
        const bool isOldSystem = (host::GetVersion() & 0x80000000) && (host::GetVersion() & 0xFF) < 4;
        const host::DWORD error = FreeDiskSpace(drive, &space);
        if (error) space = kUnknownSpace;
        result = FileManagerError(error);
        if (DriveType(drive) == static_cast<int>(host::DRIVE_CDROM) || (isOldSystem && !space.freeClusters))
            block->ioVAtrb = 0x80;
    } else if (!root.empty()) {
        result = SpaceOfShare(root, &space);
    }
    SetSpace(block, space);
    CopyName(root, block->ioNamePtr);
    block->ioVRefNum = volume;
    return Finish(block, result);
}
OSErr PBGetVInfoSync(ParmBlkPtr block) {
    return PBGetVInfo(block);
}
OSErr PBHGetVInfo(ParmBlkPtr block, Boolean) {
    return PBGetVInfo(block);
}
OSErr PBHGetVInfoSync(ParmBlkPtr block) {
    return PBGetVInfo(block);
}

OSErr GetVInfo(int16_t drive, StringPtr name, int16_t* vRefNum, int32_t* freeBytes) {
    ParamBlockRec block = {.ioNamePtr = name, .ioVolIndex = drive < 0 ? int16_t{0} : drive};
    const OSErr result = PBGetVInfo(&block);
    *vRefNum = block.ioVRefNum;
    *freeBytes = static_cast<int32_t>(std::min<uint64_t>(uint64_t{block.ioVFrBlk} * block.ioVAlBlkSiz, INT32_MAX));
    return result;
}

OSErr PBHGetVolParms(ParmBlkPtr block, Boolean) {
    constexpr int32_t kParameters = 24, kVersionSize = 6;
    const int32_t size = std::min(block->ioReqCount, kParameters);
    if (size < kVersionSize || !block->ioBuffer) return Finish(block, -1);
    memset(block->ioBuffer, 0, size);
    const int16_t version = 1;
    memcpy(block->ioBuffer, &version, sizeof version);
    block->ioActCount = size;
    return Finish(block, noErr);
}
OSErr PBHGetVolParmsSync(ParmBlkPtr block) {
    return PBHGetVolParms(block);
}

OSErr FlushVol(ConstStringPtr name, int16_t vRefNum) {
    ParamBlockRec block = {.ioNamePtr = const_cast<StringPtr>(name), .ioVRefNum = vRefNum};
    return PBFlushVol(&block);
}

OSErr PBFlushVol(ParmBlkPtr block, Boolean) {
    const std::string name(TextOf(block->ioNamePtr));
    const std::string root =
        VolumeRoot(name.empty() ? VolumeOf({.ioVRefNum = block->ioVRefNum}) : VRefNumFromPath(name.c_str()));
    if (root.empty()) return Finish(block, nsvErr);
    OSErr result = noErr;
    for (int16_t refNum = 0; refNum < 64; ++refNum) {
        const std::string* path = IsOpenForWriting(refNum) ? OpenFilePath(refNum) : nullptr;
        if (path && host::EqualIgnoringCase(path->substr(0, root.size()), root) &&
            !host::FlushFileBuffers(MSH_FHMap(refNum)))
            result = ioErr;
    }
    return Finish(block, result);
}

OSErr GetVol(StringPtr name, int16_t* vRefNum) {
    ParamBlockRec block = {.ioNamePtr = name};
    const OSErr result = PBGetVol(&block);
    *vRefNum = block.ioVRefNum;
    return result;
}

OSErr PBGetVol(ParmBlkPtr block, Boolean) {
    block->ioVRefNum = MSH_CurDirvRefNum(nullptr);
    const bool found = block->ioVRefNum != kNoVolume;
    CopyName(found ? std::string_view(host::CurrentDirectory()).substr(0, 3) : "", block->ioNamePtr);
    return Finish(block, found ? noErr : nsvErr);
}

OSErr HGetVol(StringPtr name, int16_t* vRefNum, int32_t* dirID) {
    ParamBlockRec block = {.ioNamePtr = name};
    const OSErr result = PBHGetVol(&block);
    *vRefNum = block.ioWDVRefNum;
    *dirID = block.ioWDDirID;
    return result;
}

OSErr PBHGetVol(ParmBlkPtr block, Boolean) {
    block->ioVRefNum = kDefaultVolume;
    const OSErr result = PBGetWDInfo(block);
    if (block->ioNamePtr && block->ioNamePtr[0] > 3) block->ioNamePtr[0] = 3;
    return result;
}

OSErr SetVol(ConstStringPtr name, int16_t vRefNum) {
    const std::string_view text = TextOf(name);
    if (text.size() > 3 || (text.size() >= 2 && text[1] != ':') || (text.size() == 3 && text[2] != '\\')) return nsvErr;
    ParamBlockRec block = {.ioNamePtr = const_cast<StringPtr>(name), .ioVRefNum = vRefNum};
    return PBSetVol(&block);
}

OSErr PBSetVol(ParmBlkPtr block, Boolean) {
    const std::string name(TextOf(block->ioNamePtr));
    if (!name.empty() && block->ioVRefNum == kDefaultVolume) {
        if (const size_t colon = name.find(':'); colon != name.npos && colon != 1) return Finish(block, nsvErr);
        const std::string path = name.size() == 2 ? name + "\\" : name;
        block->ioDirID = host::FileExists(path.c_str()) ? RegisterDirectory(path) : kNoDirectory;
        block->ioVRefNum =
            block->ioDirID == kRootDirectory ? VRefNumFromPath(path.c_str()) : WorkingDirectoryNumber(block->ioDirID);
    } else {
        block->ioDirID = DirectoryOfVolume(block->ioVRefNum);
    }
    return block->ioDirID == kNoDirectory ? Finish(block, nsvErr) : PBHSetVol(block);
}

OSErr HSetVol(ConstStringPtr name, int16_t vRefNum, int32_t dirID) {
    ParamBlockRec block = {.ioNamePtr = const_cast<StringPtr>(name), .ioVRefNum = vRefNum, .ioDirID = dirID};
    return PBHSetVol(&block);
}

OSErr PBHSetVol(ParmBlkPtr block, Boolean) {
    int32_t dirID = block->ioDirID;
    const std::string_view name = TextOf(block->ioNamePtr);
    if (dirID == kNoDirectory && !name.empty()) dirID = RegisterDirectory(name);
    return Finish(block, SetDefaultDirectory(dirID, block->ioVRefNum));
}

OSErr OpenWD(int16_t vRefNum, int32_t dirID, int32_t procID, int16_t* wdRefNum) {
    ParamBlockRec block = {.ioVRefNum = vRefNum, .ioDirID = dirID, .ioWDProcID = procID};
    const OSErr result = PBOpenWD(&block);
    *wdRefNum = block.ioVRefNum;
    return result;
}

OSErr PBOpenWD(ParmBlkPtr block, Boolean) {
    int32_t dirID = block->ioDirID ? block->ioDirID : DirectoryOfVolume(block->ioVRefNum);
    if (dirID != kNoDirectory && !TextOf(block->ioNamePtr).empty()) {
        std::string path;
        const bool found = PathOf(dirID, block->ioVRefNum, TextOf(block->ioNamePtr), &path) == noErr;
        const int attributes = found ? FileAttributes(path.c_str()) : -1;
        dirID = attributes != -1 && (attributes & kDirectoryAttribute) ? RegisterDirectory(path) : kNoDirectory;
    }
    if (dirID == kNoDirectory) return Finish(block, dirNFErr);
    block->ioDirID = dirID;
    if (dirID != kRootDirectory) block->ioVRefNum = WorkingDirectoryNumber(dirID);
    return Finish(block, noErr);
}

OSErr CloseWD(int16_t) {
    return noErr;
}
OSErr PBCloseWD(ParmBlkPtr block, Boolean) {
    return Finish(block, noErr);
}

OSErr GetWDInfo(int16_t wdRefNum, int16_t* vRefNum, int32_t* dirID, int32_t* procID) {
    ParamBlockRec block = {.ioVRefNum = wdRefNum};
    const OSErr result = PBGetWDInfo(&block);
    *vRefNum = block.ioWDVRefNum;
    *dirID = block.ioWDDirID;
    *procID = block.ioWDProcID;
    return result;
}

OSErr PBGetWDInfo(ParmBlkPtr block, Boolean) {
    const int32_t dirID = DirectoryOfVolume(block->ioVRefNum);
    block->ioWDProcID = 'MSH ';
    block->ioWDDirID = dirID;
    if (dirID == kNoDirectory) return Finish(block, dirNFErr);
    if (dirID == kRootDirectory) {
        if (block->ioVRefNum == kDefaultVolume) block->ioVRefNum = VolumeOf(*block);
        block->ioWDVRefNum = block->ioVRefNum;
        CopyName(VolumeRoot(block->ioVRefNum), block->ioNamePtr);
    } else {
        const std::string path = DirectoryPath(dirID);
        block->ioVRefNum = WorkingDirectoryNumber(dirID);
        block->ioWDVRefNum = VRefNumFromPath(path.c_str());
        CopyName(path, block->ioNamePtr);
    }
    return Finish(block, noErr);
}
OSErr PBGetWDInfoSync(ParmBlkPtr block) {
    return PBGetWDInfo(block);
}

OSErr PBGetFCBInfo(ParmBlkPtr block, Boolean) {
    const std::string* path = OpenFilePath(block->ioRefNum);
    if (!path) return Finish(block, fnOpnErr);
    CopyName(NameIn(*path), block->ioNamePtr);
    block->ioFlParID = RegisterDirectory(DirectoryIn(*path));
    block->ioVRefNum =
        block->ioFlParID == kRootDirectory ? VRefNumFromPath(path->c_str()) : WorkingDirectoryNumber(block->ioFlParID);
    return Finish(block, noErr);
}
OSErr PBGetFCBInfoSync(ParmBlkPtr block) {
    return PBGetFCBInfo(block);
}

OSErr GetVRefNum(int16_t refNum, int16_t* vRefNum) {
    const std::string* path = OpenFilePath(refNum);
    *vRefNum = path ? VRefNumFromPath(path->c_str()) : kNoVolume;
    return *vRefNum == kNoVolume ? nsvErr : noErr;
}

OSErr FindFolder(int16_t, OSType folderType, Boolean, int16_t* foundVRefNum, int32_t* foundDirID) {
    std::string path = host::CurrentDirectory();
    switch (folderType) {
        case 'amnu':
        case 'ctrl':
        case 'desk':
        case 'extn':
        case 'macs':
        case 'pref':
        case 'strt': path = host::SettingsFolder(); break;
        case 'temp': {
            char folder[host::MAX_PATH];
            if (host::GetTempPathA(sizeof folder, folder) < sizeof folder) path = folder;
        }
    }
    *foundDirID = RegisterDirectory(path);
    *foundVRefNum = *foundDirID == kRootDirectory ? VRefNumFromPath(path.c_str()) : WorkingDirectoryNumber(*foundDirID);
    return noErr;
}
