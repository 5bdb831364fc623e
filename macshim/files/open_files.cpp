#include "macshim/files/open_files.h"

#include "macshim/devices/tablet_and_serial.h"
#include "macshim/files/directory_services.h"
#include "macshim/files/paths_and_volumes.h"
#include "macshim/utilities/system.h"
#include "platform/locale.h"

namespace {

constexpr int16_t kFirstSlot = 2, kSlots = 64;
constexpr int kReadOnlyAttribute = 1;

struct OpenFile {
    bool used = false;
    host::HANDLE file = host::INVALID_HANDLE_VALUE;  // invalid while the host's file is closed
    int32_t position = 0;                            // to go back to when it is opened again
    std::string path, canonical;
    host::DWORD access = 0;

    bool Writes() const { return access & host::GENERIC_WRITE; }
};

OpenFile slots[kSlots];
int16_t nextSlot = -1;

OpenFile* Find(int16_t refNum) {
    return refNum >= kFirstSlot && refNum < kSlots && slots[refNum].used ? &slots[refNum] : nullptr;
}

host::HANDLE OpenHostFile(const std::string& path, host::DWORD access) {
    return host::CreateFileA(path.c_str(), access, 0, nullptr, host::OPEN_EXISTING, host::FILE_ATTRIBUTE_NORMAL);
}

bool SameFile(const OpenFile& slot, const std::string& canonical) {
    return slot.used && host::EqualIgnoringCase(slot.canonical, canonical);
}

// The slot with its host file open, or null.
OpenFile* Ready(int16_t refNum) {
    OpenFile* slot = Find(refNum);
    if (slot && slot->file == host::INVALID_HANDLE_VALUE) MSH_FHReOpen(1, refNum);
    return Find(refNum);
}

int16_t TakeSlot() {
    const int16_t preferred = std::exchange(nextSlot, -1);
    if (preferred >= kFirstSlot && preferred < kSlots && !slots[preferred].used) return preferred;
    for (int16_t slot = kFirstSlot; slot < kSlots; ++slot)
        if (!slots[slot].used) return slot;
    return -1;
}

OSErr OpenWithPermission(const std::string& path, int8_t permission, int16_t* refNum) {
    constexpr int16_t kModes[] = {kReadWrite, kReadOnly, kReadWrite, kReadWrite | kNoSharing, kReadWrite};
    const bool anyAccess = permission <= 0 || permission > 4;
    OSErr error = noErr;
    *refNum = MSH_FHOpen(path.c_str(), kModes[anyAccess ? 0 : permission], &error);
    if (*refNum < 0 && anyAccess) {
        OSErr readingError = noErr;
        *refNum = MSH_FHOpen(path.c_str(), kReadOnly, &readingError);
    }
    if (*refNum >= 0) return noErr;
    *refNum = std::max<int16_t>(FindOpenFile(path.c_str()), 0);
    return error;
}

ParamBlockRec BlockFor(ConstStringPtr name, int16_t vRefNum, int32_t dirID = kNoDirectory) {
    return {.ioNamePtr = const_cast<StringPtr>(name), .ioVRefNum = vRefNum, .ioDirID = dirID};
}

OSErr PathOfBlock(const ParamBlockRec& block, bool withDirectory, std::string* path) {
    return PathOf(withDirectory ? block.ioDirID : kNoDirectory, block.ioVRefNum, TextOf(block.ioNamePtr), path);
}

OSErr Open(ParmBlkPtr block, bool withDirectory) {
    std::string path;
    block->ioRefNum = 0;
    if (const OSErr error = PathOfBlock(*block, withDirectory, &path)) return Finish(block, error);
    return Finish(block, OpenWithPermission(path, block->ioPermssn, &block->ioRefNum));
}

OSErr CreateNew(ParmBlkPtr block, bool withDirectory) {
    std::string path;
    block->ioRefNum = 0;
    if (const OSErr error = PathOfBlock(*block, withDirectory, &path)) return Finish(block, error);
    const host::HANDLE file = host::CreateFileA(path.c_str(), host::GENERIC_READ | host::GENERIC_WRITE, 0, nullptr,
                                                host::CREATE_NEW, host::FILE_ATTRIBUTE_NORMAL);
    if (file == host::INVALID_HANDLE_VALUE) return Finish(block, FileManagerError(host::GetLastError()));
    return Finish(block, host::CloseHandle(file) ? noErr : fnfErr);
}

OSErr Delete(ParmBlkPtr block, bool withDirectory) {
    std::string path;
    if (const OSErr error = PathOfBlock(*block, withDirectory, &path)) return Finish(block, error);
    if (FindOpenFile(path.c_str()) >= 0) return Finish(block, fBsyErr);
    return Finish(block, FileManagerError(DeleteHostFile(path.c_str())));
}

// An open file is found under its new path when it is opened again.
void FollowRename(const std::string& from, const std::string& to) {
    for (OpenFile& slot : slots)
        if (SameFile(slot, from)) slot.path = to, slot.canonical = host::CanonicalPath(to);
}

host::DWORD RenameAndFollow(const std::string& from, const std::string& to) {
    const std::string canonical = host::CanonicalPath(from);
    const host::DWORD error = MoveHostFile(from.c_str(), to.c_str());
    if (!error) FollowRename(canonical, to);
    return error;
}

OSErr RenameError(host::DWORD error) {
    switch (error) {
        case host::ERROR_SUCCESS: return noErr;
        case host::ERROR_FILE_NOT_FOUND:
        case host::ERROR_PATH_NOT_FOUND:
        case host::ERROR_INVALID_NAME: return bdNamErr;
        case host::ERROR_ACCESS_DENIED:
        case host::ERROR_FILE_EXISTS:
        case host::ERROR_ALREADY_EXISTS: return dupFNErr;
        case host::ERROR_NOT_SAME_DEVICE: return extFSErr;
        default: return ioErr;
    }
}

// Moves a file to a free name beside it: its own with an extension from ".aaa" on.
host::DWORD MoveAside(const std::string& path, std::string* aside) {
    const size_t nameStart = path.size() - NameIn(path).size(), point = path.rfind('.');
    const std::string base = path.substr(0, point == path.npos || point < nameStart ? path.size() : point);
    for (std::string extension = ".aaa";;) {
        *aside = base + extension;
        const host::DWORD error = RenameAndFollow(path, *aside);
        if (error != host::ERROR_ALREADY_EXISTS && error != host::ERROR_ACCESS_DENIED) return error;
        size_t letter = 3;
        while (letter > 0 && extension[letter] == 'z') extension[letter--] = 'a';
        if (letter == 0) return error;
        ++extension[letter];
    }
}

OSErr SetReadOnly(ConstStringPtr name, int16_t vRefNum, bool on) {
    std::string path;
    if (const OSErr error = PathOf(kNoDirectory, vRefNum, TextOf(name), &path)) return error;
    return host::SetFileAttributesA(path.c_str(), on ? host::FILE_ATTRIBUTE_READONLY : host::FILE_ATTRIBUTE_NORMAL)
               ? noErr
               : fnfErr;
}

OSErr PathOfSpec(const FSSpec& spec, std::string* path) {
    return PathOf(spec.parID, spec.vRefNum, TextOf(spec.name), path);
}

OSErr Unsupported(const char* name, OSErr result = -1) {
    DebugStr(name);
    return result;
}

}  // namespace

int16_t MSH_FHOpen(const char* path, int16_t mode, OSErr* error) {
    const std::string canonical = host::CanonicalPath(path);
    const bool writes = mode & kAccessBits;
    const int16_t refNum = TakeSlot();
    OSErr result = refNum < 0 ? tmfoErr : noErr;
    for (const OpenFile& slot : slots)
        if (!result && writes && slot.Writes() && SameFile(slot, canonical)) result = opWrErr;

    host::HANDLE file = host::INVALID_HANDLE_VALUE;
    const host::DWORD access = host::GENERIC_READ | (writes ? host::GENERIC_WRITE : 0);
    if (!result) {
        file = OpenHostFile(path, access);
        if (file == host::INVALID_HANDLE_VALUE) result = FileManagerError(host::GetLastError());
    }
    if (error) *error = result;
    if (result) return -1;
    slots[refNum] = {.used = true, .file = file, .path = path, .canonical = canonical, .access = access};
    return refNum;
}

int16_t MSH_FHCreate(const char* path, int16_t mode) {
    const bool readOnly = (mode & kAccessBits) == 1;
    const host::HANDLE file =
        host::CreateFileA(path, host::GENERIC_READ | host::GENERIC_WRITE, 0, nullptr, host::CREATE_NEW,
                          readOnly ? host::FILE_ATTRIBUTE_READONLY : host::FILE_ATTRIBUTE_NORMAL);
    if (file == host::INVALID_HANDLE_VALUE || !host::CloseHandle(file)) return -1;
    return MSH_FHOpen(path, readOnly ? kReadOnly : mode, nullptr);
}

int16_t MSH_FHClose(int16_t refNum) {
    OpenFile* slot = Find(refNum);
    if (!slot) return -1;
    const bool closed = slot->file == host::INVALID_HANDLE_VALUE || host::CloseHandle(slot->file);
    *slot = {};
    return closed ? 0 : -1;
}

int32_t MSH_FHRead(int16_t refNum, void* buffer, int32_t count) {
    OpenFile* slot = Ready(refNum);
    host::DWORD read = 0;
    return slot && count >= 0 && host::ReadFile(slot->file, buffer, count, &read) ? static_cast<int32_t>(read) : -1;
}

int32_t MSH_FHWrite(int16_t refNum, const void* buffer, int32_t count) {
    OpenFile* slot = Ready(refNum);
    host::DWORD written = 0;
    return slot && count >= 0 && host::WriteFile(slot->file, buffer, count, &written) ? static_cast<int32_t>(written)
                                                                                      : -1;
}

int32_t MSH_FHLSeek(int16_t refNum, int32_t offset, int16_t from) {
    OpenFile* slot = Ready(refNum);
    return slot ? static_cast<int32_t>(host::SetFilePointer(slot->file, offset, nullptr, from)) : -1;
}

host::HANDLE MSH_FHMap(int16_t refNum) {
    const OpenFile* slot = Find(refNum);
    return slot ? slot->file : host::INVALID_HANDLE_VALUE;
}

int16_t MSH_FHUnMap(host::HANDLE file) {
    for (int16_t refNum = kFirstSlot; refNum < kSlots; ++refNum)
        if (slots[refNum].used && slots[refNum].file == file) return refNum;
    return -1;
}

int MSH_FHGetAttr(int16_t refNum) {
    const OpenFile* slot = Find(refNum);
    return slot ? FileAttributes(slot->path.c_str()) : -1;
}

int16_t MSH_FHReOpen(int16_t open, int16_t refNum) {
    OpenFile* slot = Find(refNum);
    if (!slot) return -1;
    const bool isOpen = slot->file != host::INVALID_HANDLE_VALUE;
    if (isOpen == static_cast<bool>(open)) return 0;
    if (isOpen) {
        slot->position = MSH_FHLSeek(refNum, 0, host::FILE_CURRENT);
        return host::CloseHandle(std::exchange(slot->file, host::INVALID_HANDLE_VALUE)) ? 0 : -1;
    }
    slot->file = OpenHostFile(slot->path, slot->access);
    if (slot->file == host::INVALID_HANDLE_VALUE) {
        *slot = {};
        return -1;
    }
    host::SetFilePointer(slot->file, slot->position, nullptr, host::FILE_BEGIN);
    return 0;
}

void MSH_FHReOpenAll(int16_t open) {
    for (int16_t refNum = kFirstSlot; refNum < kSlots; ++refNum) MSH_FHReOpen(open, refNum);
}

OSErr ReopenForWriting(int16_t refNum) {
    OpenFile* slot = Ready(refNum);
    if (!slot) return rfNumErr;
    if (slot->Writes()) return noErr;
    const host::HANDLE file = OpenHostFile(slot->path, slot->access | host::GENERIC_WRITE);
    if (file == host::INVALID_HANDLE_VALUE) return wrPermErr;
    host::SetFilePointer(file, MSH_FHLSeek(refNum, 0, host::FILE_CURRENT), nullptr, host::FILE_BEGIN);
    host::CloseHandle(std::exchange(slot->file, file));
    slot->access |= host::GENERIC_WRITE;
    return noErr;
}

OSErr MSH_FHSetEOF0(int16_t refNum) {
    return SetEOF(refNum, 0);
}

const std::string* OpenFilePath(int16_t refNum) {
    const OpenFile* slot = Find(refNum);
    return slot ? &slot->path : nullptr;
}

bool IsOpenForWriting(int16_t refNum) {
    const OpenFile* slot = Find(refNum);
    return slot && slot->Writes();
}

int16_t FindOpenFile(const char* path) {
    if (std::none_of(std::begin(slots), std::end(slots), [](const OpenFile& slot) { return slot.used; })) return -1;
    const std::string canonical = host::CanonicalPath(path);
    for (int16_t refNum = kFirstSlot; refNum < kSlots; ++refNum)
        if (!canonical.empty() && SameFile(slots[refNum], canonical)) return refNum;
    return -1;
}

void SetNextFileSlot(int16_t refNum) {
    nextSlot = refNum;
}

void CloseAllFiles() {
    for (int16_t refNum = kFirstSlot; refNum < kSlots; ++refNum) MSH_FHClose(refNum);
    nextSlot = -1;
}

OSErr FSOpen(ConstStringPtr name, int16_t vRefNum, int16_t* refNum) {
    return HOpen(vRefNum, kNoDirectory, name, 0, refNum);
}

OSErr HOpen(int16_t vRefNum, int32_t dirID, ConstStringPtr name, int8_t permission, int16_t* refNum) {
    ParamBlockRec block = BlockFor(name, vRefNum, dirID);
    block.ioPermssn = permission;
    PBHOpen(&block);
    *refNum = block.ioRefNum;
    return block.ioResult;
}

OSErr HOpenDF(int16_t vRefNum, int32_t dirID, ConstStringPtr name, int8_t permission, int16_t* refNum) {
    return HOpen(vRefNum, dirID, name, permission, refNum);
}

OSErr FSClose(int16_t refNum) {
    if (refNum == 0) return fnOpnErr;
    return MSH_FHClose(refNum) == 0 ? noErr : ioErr;
}

OSErr FSRead(int16_t refNum, int32_t* count, void* buffer) {
    if (refNum < 0) return SerialRead(refNum, count, buffer);
    const int32_t wanted = *count;
    *count = MSH_FHRead(refNum, buffer, wanted);
    return *count < 0 ? ioErr : *count < wanted ? eofErr : noErr;
}

OSErr FSWrite(int16_t refNum, int32_t* count, const void* buffer) {
    if (refNum < 0) return SerialWrite(refNum, count, buffer);
    if (*count < 1) return noErr;
    const int32_t wanted = *count;
    *count = MSH_FHWrite(refNum, buffer, wanted);
    if (*count >= 0) return *count < wanted ? dskFulErr : noErr;
    const int attributes = MSH_FHGetAttr(refNum);
    return attributes >= 0 && (attributes & kReadOnlyAttribute) ? wrPermErr : ioErr;
}

OSErr GetFPos(int16_t refNum, int32_t* position) {
    *position = MSH_FHLSeek(refNum, 0, host::FILE_CURRENT);
    if (*position >= 0) return noErr;
    *position = 0;
    return ioErr;
}

OSErr SetFPos(int16_t refNum, int16_t mode, int32_t offset) {
    constexpr host::DWORD kFrom[] = {host::FILE_CURRENT, host::FILE_BEGIN, host::FILE_END, host::FILE_CURRENT};
    mode &= 3;
    if (mode == fsAtMark) offset = 0;
    if (MSH_FHLSeek(refNum, offset, static_cast<int16_t>(kFrom[mode])) < 0) return ioErr;
    return mode == fsFromLEOF && offset > 0 ? eofErr : noErr;
}

OSErr GetEOF(int16_t refNum, int32_t* length) {
    const OpenFile* slot = Ready(refNum);
    const host::DWORD size = slot ? host::GetFileSize(slot->file, nullptr) : host::INVALID_FILE_SIZE;
    *length = size == host::INVALID_FILE_SIZE ? 0 : static_cast<int32_t>(std::min<host::DWORD>(size, INT32_MAX));
    return size == host::INVALID_FILE_SIZE ? ioErr : noErr;
}

OSErr SetEOF(int16_t refNum, int32_t length) {
    const OpenFile* slot = Ready(refNum);
    if (!slot) return ioErr;
    if (MSH_FHGetAttr(refNum) & kReadOnlyAttribute) return wrPermErr;
    const int32_t position = MSH_FHLSeek(refNum, 0, host::FILE_CURRENT);
    if (MSH_FHLSeek(refNum, length, host::FILE_BEGIN) < 0) return ioErr;
    const bool done = host::SetEndOfFile(slot->file);
    const host::DWORD error = host::GetLastError();
    MSH_FHLSeek(refNum, done ? std::min(position, length) : position, host::FILE_BEGIN);
    return done ? noErr : error == host::ERROR_DISK_FULL ? dskFulErr : ioErr;
}

OSErr Allocate(int16_t refNum, int32_t* count) {
    if (!Find(refNum)) return rfNumErr;
    int32_t position, length;
    if (GetFPos(refNum, &position) || GetEOF(refNum, &length) || *count > INT32_MAX - position) return ioErr;
    return position + *count > length ? SetEOF(refNum, position + *count) : noErr;
}

OSErr Create(ConstStringPtr name, int16_t vRefNum, OSType creator, OSType fileType) {
    return HCreate(vRefNum, kNoDirectory, name, creator, fileType);
}

OSErr HCreate(int16_t vRefNum, int32_t dirID, ConstStringPtr name, OSType, OSType) {
    ParamBlockRec block = BlockFor(name, vRefNum, dirID);
    return PBHCreate(&block);
}

OSErr FSDelete(ConstStringPtr name, int16_t vRefNum) {
    return HDelete(vRefNum, kNoDirectory, name);
}

OSErr HDelete(int16_t vRefNum, int32_t dirID, ConstStringPtr name) {
    ParamBlockRec block = BlockFor(name, vRefNum, dirID);
    return PBHDelete(&block);
}

OSErr Rename(ConstStringPtr oldName, int16_t vRefNum, ConstStringPtr newName) {
    return HRename(vRefNum, kNoDirectory, oldName, newName);
}

OSErr HRename(int16_t vRefNum, int32_t dirID, ConstStringPtr oldName, ConstStringPtr newName) {
    ParamBlockRec block = BlockFor(oldName, vRefNum, dirID);
    block.ioMisc = reinterpret_cast<intptr_t>(newName);
    return PBHRename(&block);
}

OSErr DirCreate(int16_t vRefNum, int32_t parentDirID, ConstStringPtr name, int32_t* dirID) {
    ParamBlockRec block = BlockFor(name, vRefNum, parentDirID);
    PBDirCreate(&block);
    if (dirID) *dirID = block.ioDirID;
    return block.ioResult;
}

OSErr FSMakeFSSpec(int16_t vRefNum, int32_t dirID, ConstStringPtr name, FSSpec* spec) {
    std::string path;
    if (const OSErr error = PathOf(dirID, vRefNum, TextOf(name), &path)) return error;
    if (TextOf(name).empty() && !path.ends_with('\\')) path += '\\';
    spec->vRefNum = VRefNumFromPath(path.c_str());
    spec->parID = RegisterDirectory(DirectoryIn(path));
    CopyName(NameIn(path), spec->name);
    return FileAttributes(path.c_str()) != -1 ? noErr : FileManagerError(host::GetLastError());
}

OSErr FSpOpenDF(const FSSpec* spec, int8_t permission, int16_t* refNum) {
    return HOpen(spec->vRefNum, spec->parID, spec->name, permission, refNum);
}
OSErr FSpCreate(const FSSpec* spec, OSType creator, OSType fileType, int16_t) {
    return HCreate(spec->vRefNum, spec->parID, spec->name, creator, fileType);
}
OSErr FSpDelete(const FSSpec* spec) {
    return HDelete(spec->vRefNum, spec->parID, spec->name);
}
OSErr FSpRename(const FSSpec* spec, ConstStringPtr newName) {
    return HRename(spec->vRefNum, spec->parID, spec->name, newName);
}

OSErr FSpExchangeFiles(const FSSpec* first, const FSSpec* second) {
    std::string one, two, aside;
    if (PathOfSpec(*first, &one) || PathOfSpec(*second, &two)) return paramErr;
    if (!host::FileExists(one.c_str())) return fnfErr;
    if (!host::FileExists(two.c_str())) return paramErr;

    // Host files stay open: they belong to their data, not to their name.
    host::DWORD error = MoveAside(one, &aside);
    if (error) return error == host::ERROR_NOT_SAME_DEVICE ? diffVolErr : paramErr;
    error = RenameAndFollow(two, one);
    if (!error) {
        error = RenameAndFollow(aside, two);
        if (!error) return noErr;
        RenameAndFollow(one, two);
    }
    RenameAndFollow(aside, one);
    return error == host::ERROR_NOT_SAME_DEVICE ? diffVolErr : paramErr;
}

OSErr PBOpen(ParmBlkPtr block, Boolean) {
    return Open(block, false);
}
OSErr PBHOpen(ParmBlkPtr block, Boolean) {
    return Open(block, true);
}
OSErr PBHOpenDeny(ParmBlkPtr block, Boolean) {
    return Open(block, true);
}
OSErr PBClose(ParmBlkPtr block, Boolean) {
    return Finish(block, FSClose(block->ioRefNum));
}

OSErr PBRead(ParmBlkPtr block, Boolean) {
    constexpr int16_t kUpToNewline = 0x80;
    block->ioActCount = 0;
    if (SetFPos(block->ioRefNum, block->ioPosMode, block->ioPosOffset) == ioErr) return Finish(block, ioErr);
    int32_t count = block->ioReqCount;
    OSErr result = FSRead(block->ioRefNum, &count, block->ioBuffer);
    count = std::max(count, 0);
    if (block->ioPosMode & kUpToNewline) {
        const int newline = block->ioPosMode >> 8 & 0xFF;
        if (const void* found = count ? memchr(block->ioBuffer, newline, count) : nullptr) {
            const auto line =
                static_cast<int32_t>(static_cast<const char*>(found) - static_cast<char*>(block->ioBuffer)) + 1;
            MSH_FHLSeek(block->ioRefNum, line - count, host::FILE_CURRENT);
            count = line;
            result = noErr;
        }
    }
    block->ioActCount = count;
    block->ioPosOffset += count;
    return Finish(block, result);
}

OSErr PBWrite(ParmBlkPtr block, Boolean) {
    block->ioActCount = 0;
    if (SetFPos(block->ioRefNum, block->ioPosMode, block->ioPosOffset) == ioErr) return Finish(block, ioErr);
    int32_t count = block->ioReqCount;
    const OSErr result = FSWrite(block->ioRefNum, &count, block->ioBuffer);
    block->ioActCount = std::max(count, 0);
    block->ioPosOffset += block->ioActCount;
    return Finish(block, result);
}

OSErr PBGetFPos(ParmBlkPtr block, Boolean) {
    return Finish(block, GetFPos(block->ioRefNum, &block->ioPosOffset));
}
OSErr PBSetFPos(ParmBlkPtr block, Boolean) {
    return Finish(block, SetFPos(block->ioRefNum, block->ioPosMode, block->ioPosOffset));
}

OSErr PBGetEOF(ParmBlkPtr block, Boolean) {
    int32_t length;
    const OSErr result = GetEOF(block->ioRefNum, &length);
    block->ioMisc = length;
    return Finish(block, result);
}

OSErr PBSetEOF(ParmBlkPtr block, Boolean) {
    return Finish(block, SetEOF(block->ioRefNum, static_cast<int32_t>(block->ioMisc)));
}

OSErr PBFlushFile(ParmBlkPtr block, Boolean) {
    return Finish(block, noErr);
}
OSErr PBFlushFileAsync(ParmBlkPtr block) {
    return Finish(block, noErr);
}
OSErr PBCreate(ParmBlkPtr block, Boolean) {
    return CreateNew(block, false);
}
OSErr PBHCreate(ParmBlkPtr block, Boolean) {
    return CreateNew(block, true);
}
OSErr PBDelete(ParmBlkPtr block, Boolean) {
    return Delete(block, false);
}
OSErr PBHDelete(ParmBlkPtr block, Boolean) {
    return Delete(block, true);
}

OSErr PBHRename(ParmBlkPtr block, Boolean) {
    std::string from, to;
    const std::string_view newName = TextOf(reinterpret_cast<ConstStringPtr>(block->ioMisc));
    OSErr error = PathOfBlock(*block, true, &from);
    // A plain name stays in the folder, wherever the old one has led.
    const bool isPlain = newName.find_first_of(":\\") == newName.npos;
    const int32_t directory = isPlain && !error ? RegisterDirectory(DirectoryIn(from)) : block->ioDirID;
    if (!error) error = PathOf(directory, block->ioVRefNum, newName, &to);
    return Finish(block, error ? error : RenameError(RenameAndFollow(from, to)));
}

OSErr PBDirCreate(ParmBlkPtr block, Boolean) {
    std::string path;
    if (const OSErr error = PathOfBlock(*block, true, &path)) return Finish(block, error);
    if (const host::DWORD error = CreateFolder(path.c_str())) return Finish(block, FileManagerError(error));
    block->ioDirID = RegisterDirectory(path);
    return Finish(block, noErr);
}

OSErr LockFile(ConstStringPtr name, int16_t vRefNum) {
    return SetReadOnly(name, vRefNum, true);
}
OSErr UnlockFile(ConstStringPtr name, int16_t vRefNum) {
    return SetReadOnly(name, vRefNum, false);
}

OSErr OpenRF(ConstStringPtr, int16_t, int16_t*) {
    return Unsupported(" OpenRF", ioErr);
}
OSErr HOpenRF(int16_t, int32_t, ConstStringPtr, int8_t, int16_t*) {
    return Unsupported(" HOpenRF");
}
OSErr SetFInfo(ConstStringPtr, int16_t, const FInfo*) {
    return Unsupported(" SetFInfo", ioErr);
}
OSErr HSetFInfo(int16_t, int32_t, ConstStringPtr, const FInfo*) {
    return noErr;
}
OSErr FSpSetFInfo(const FSSpec*, const FInfo*) {
    return Unsupported(" FSpSetFInfo");
}
OSErr PBOpenRF(ParmBlkPtr block, Boolean) {
    return Finish(block, Unsupported(" PBOpenRF", ioErr));
}
OSErr PBHOpenRF(ParmBlkPtr block, Boolean) {
    return Finish(block, Unsupported(" PBHOpenRF"));
}
OSErr PBHSetFLock(ParmBlkPtr block, Boolean) {
    return Finish(block, Unsupported(" PBHSetFLock"));
}
OSErr PBHRstFLock(ParmBlkPtr block, Boolean) {
    return Finish(block, Unsupported(" PBHRstFLock"));
}
OSErr PBLockRange(ParmBlkPtr block, Boolean) {
    return Finish(block, Unsupported(" PBLockRange"));
}
OSErr PBUnlockRange(ParmBlkPtr block, Boolean) {
    return Finish(block, Unsupported(" PBUnockRange"));
}
OSErr PBCatMove(ParmBlkPtr block, Boolean) {
    return Finish(block, Unsupported(" PBCatMove"));
}
OSErr PBCatMoveSync(ParmBlkPtr block) {
    return Finish(block, Unsupported(" PBCatMoveSync"));
}
OSErr PBCatSearch(ParmBlkPtr block, Boolean) {
    return Finish(block, Unsupported(" PBCatSearch"));
}
OSErr PBSetCatInfoSync(ParmBlkPtr block) {
    return Finish(block, Unsupported(" PBSetCatInfoSync"));
}
OSErr PBControl(ParmBlkPtr block, Boolean) {
    return Finish(block, Unsupported(" PBControl"));
}
OSErr PBControlSync(ParmBlkPtr block) {
    return Finish(block, Unsupported(" PBControlSync"));
}
OSErr PBDTGetPath(ParmBlkPtr block) {
    return Finish(block, Unsupported(" PBDTGetPath"));
}
OSErr PBDTGetIcon(ParmBlkPtr block, Boolean) {
    return Finish(block, Unsupported(" PBDTGetIcon"));
}
OSErr PBDTGetAPPL(ParmBlkPtr block, Boolean) {
    return Finish(block, Unsupported(" PBDTGetAPPL"));
}
OSErr PBDTGetAPPLSync(ParmBlkPtr block) {
    return Finish(block, Unsupported(" PBDTGetAPPLSync"));
}
