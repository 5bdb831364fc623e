#include "macshim/files/paths_and_volumes.h"

#include "macshim/session.h"
#include "macshim/utilities/system.h"
#include "platform/files.h"
#include "platform/locale.h"

namespace {

constexpr int kDrives = 26, kMostVolumes = 48;
constexpr int32_t kFirstDirectory = 3;  // 1 and 2 mean the volume's parent and root
// Numbers from here up would be taken for volumes, and one of them for "no volume".
constexpr int kMostWorkingDirectories = 0x7FFF - kMostVolumes;
constexpr int kNoVolumeCounter = kNoVolume & 0x7FFF;

struct Directory {
    std::string path;  // as the host spells it, with a trailing backslash
    int16_t number = 0;
};

std::vector<std::string> networkVolumes;
std::vector<Directory> directories;
std::unordered_map<std::string, int32_t> directoryByPath;  // two host folders may differ in case alone
std::unordered_map<int16_t, int32_t> directoryByNumber;
int lastCounter = 0;

bool IsSeparator(char c) {
    return c == '\\' || c == '/';
}
bool IsLetter(char c) {
    return (c >= 'A' && c <= 'Z') || (c >= 'a' && c <= 'z');
}
bool IsDrivePath(std::string_view path) {
    return path.size() >= 2 && path[1] == ':' && IsLetter(path[0]);
}
bool IsNetworkPath(std::string_view path) {
    return path.starts_with("\\\\");
}

// "\\server\share" of a network path.
std::string_view ShareOf(std::string_view path) {
    const size_t server = path.find('\\', 2);
    return server == path.npos ? path : path.substr(0, path.find('\\', server + 1));
}

int16_t NetworkVolume(std::string_view path) {
    const std::string_view share = ShareOf(path);
    const auto known = std::find_if(networkVolumes.begin(), networkVolumes.end(),
                                    [&](const auto& volume) { return host::EqualIgnoringCase(volume, share); });
    const auto index = static_cast<int>(known - networkVolumes.begin());
    if (known == networkVolumes.end()) {
        if (KnownVolumes() >= kMostVolumes) return kNoVolume;
        networkVolumes.emplace_back(share);
    }
    return static_cast<int16_t>(-(kDrives + 1 + index));
}

// One backslash where there are several, but for the two that begin a network path.
std::string CollapseSeparators(const std::string& path) {
    std::string result;
    for (size_t i = 0; i < path.size(); ++i)
        if (path[i] != '\\' || i < 2 || path[i - 1] != '\\') result += path[i];
    return result;
}

bool IsRoot(std::string_view path) {
    return (IsDrivePath(path) && path.size() == 3) || (IsNetworkPath(path) && path.size() <= ShareOf(path).size() + 1);
}

int16_t NewNumber() {
    if (lastCounter >= kMostWorkingDirectories) return kNoVolume;
    if (++lastCounter == kNoVolumeCounter) ++lastCounter;
    return static_cast<int16_t>(0x8000 | lastCounter);
}

const Directory* Find(int32_t dirID) {
    const int64_t index = int64_t{dirID} - kFirstDirectory;
    return index >= 0 && index < static_cast<int64_t>(directories.size()) ? &directories[index] : nullptr;
}

}  // namespace

std::string_view TextOf(ConstStringPtr string) {
    return string ? std::string_view(reinterpret_cast<const char*>(string + 1), string[0]) : std::string_view();
}

void CopyName(std::string_view name, StringPtr out) {
    if (!out) return;
    out[0] = static_cast<uint8_t>(std::min<size_t>(name.size(), 255));
    memcpy(out + 1, name.data(), out[0]);
}

std::string_view NameIn(std::string_view path) {
    return path.substr(path.find_last_of("\\:/") + 1);
}
std::string_view DirectoryIn(std::string_view path) {
    return path.substr(0, path.find_last_of("\\:/") + 1);
}

bool IsAbsolutePath(std::string_view path) {
    return path.size() >= 3 && ((IsDrivePath(path) && IsSeparator(path[2])) || IsNetworkPath(path));
}

int KnownVolumes() {
    return kDrives + static_cast<int>(networkVolumes.size());
}

int32_t RegisterDirectory(std::string_view path) {
    std::string full = host::CanonicalPath(path);
    if (full.empty()) {
        if (librarySettings[kSettingExistingFoldersOnly]) return kNoDirectory;
        full = path;
    }
    if (!full.ends_with('\\')) full += '\\';
    full[0] = host::UpperCase(full[0]);
    if (IsNetworkPath(full)) NetworkVolume(full);
    if (IsRoot(full)) return kRootDirectory;

    const auto [place, isNew] = directoryByPath.try_emplace(full, 0);
    if (isNew) {
        place->second = kFirstDirectory + static_cast<int32_t>(directories.size());
        directories.push_back({full, NewNumber()});
        directoryByNumber.emplace(directories.back().number, place->second);
    }
    return place->second;
}

int32_t DirectoryOfVolume(int16_t vRefNum) {
    if (vRefNum == kDefaultVolume) vRefNum = MSH_CurDirvRefNum(nullptr);
    if (vRefNum < 0 && vRefNum >= -KnownVolumes()) return kRootDirectory;
    if (vRefNum == kNoVolume) return kNoDirectory;
    const auto found = directoryByNumber.find(vRefNum);
    return found == directoryByNumber.end() ? kNoDirectory : found->second;
}

int16_t WorkingDirectoryNumber(int32_t dirID) {
    if (dirID == kRootDirectory) return 0;
    const Directory* directory = Find(dirID);
    return directory ? directory->number : kNoVolume;
}

std::string DirectoryPath(int32_t dirID) {
    const Directory* directory = Find(dirID);
    return directory ? directory->path : "";
}

std::string VolumeRoot(int16_t vRefNum) {
    const int index = -vRefNum - 1;
    if (index >= 0 && index < kDrives) {
        const std::string root = {static_cast<char>('A' + index), ':', '\\'};
        return host::GetDriveTypeA(root.c_str()) > host::DRIVE_NO_ROOT_DIR ? root : "";
    }
    if (index >= kDrives && index < KnownVolumes()) return networkVolumes[index - kDrives] + "\\";
    return "";
}

int16_t VRefNumFromPath(const char* path) {
    const std::string_view text = path ? path : "";
    if (IsDrivePath(text) || (text.size() == 1 && IsLetter(text[0])))
        return static_cast<int16_t>('A' - 1 - host::UpperCase(text[0]));
    return IsNetworkPath(text) ? NetworkVolume(text) : kNoVolume;
}

OSErr PathOf(int32_t dirID, int16_t vRefNum, std::string_view name, std::string* path) {
    path->clear();
    std::string directory;
    if (IsAbsolutePath(name)) {
        RegisterDirectory(DirectoryIn(name));
    } else {
        if (dirID == kNoDirectory) dirID = DirectoryOfVolume(vRefNum);
        if (dirID == kNoDirectory && vRefNum != kNoVolume) dirID = DirectoryOfVolume(vRefNum = kDefaultVolume);
        if (dirID == kNoDirectory) return dirNFErr;
        if (dirID == kRootDirectory) {
            // A working directory lies on its path's drive; without a volume the current drive is meant.
            const std::string own = DirectoryPath(DirectoryOfVolume(vRefNum));
            if (!own.empty()) vRefNum = VRefNumFromPath(own.c_str());
            if (vRefNum == kDefaultVolume) vRefNum = VRefNumFromPath(host::CurrentDirectory().c_str());
            directory = VolumeRoot(vRefNum);
            if (directory.empty()) return nsvErr;
        } else {
            directory = DirectoryPath(dirID);
            if (directory.empty()) return dirNFErr;
        }
    }
    std::string full = CollapseSeparators(directory + std::string(name));
    if (name.empty() && full.size() > 3 && full.ends_with('\\')) full.pop_back();
    if (full.size() >= kPathSize) return bdNamErr;
    *path = full;
    return noErr;
}

OSErr MSH_HFSpec(int32_t dirID, int16_t vRefNum, ConstStringPtr name, char* path) {
    std::string full;
    const OSErr error = PathOf(dirID, vRefNum, TextOf(name), &full);
    strcpy(path, full.c_str());
    return error;
}

OSErr MSH_FSpec(int16_t vRefNum, ConstStringPtr name, char* path) {
    return MSH_HFSpec(kNoDirectory, vRefNum, name, path);
}

int32_t MSH_DirIDFromPath(const char* path, int16_t* vRefNum, int16_t* workingDirectory) {
    const std::string_view folder = DirectoryIn(path);
    const int32_t directory = folder.empty() ? kRootDirectory : RegisterDirectory(folder);
    if (vRefNum) *vRefNum = VRefNumFromPath(path);
    if (workingDirectory) *workingDirectory = WorkingDirectoryNumber(directory);
    return directory;
}

int16_t MSH_CurDirvRefNum(const char* path) {
    const std::string full = path ? path : host::CurrentDirectory();
    const int32_t directory = RegisterDirectory(full);
    // File dialogs begin there: a mere question for the current folder doesn't move them.
    if (path || !*toolboxGlobals.CurDirStore) *toolboxGlobals.CurDirStore = directory;
    return directory == kRootDirectory ? VRefNumFromPath(full.c_str()) : WorkingDirectoryNumber(directory);
}

void ResetDirectories() {
    networkVolumes.clear();
    directories.clear();
    directoryByPath.clear();
    directoryByNumber.clear();
    lastCounter = 0;
}

int DriveType(int drive) {
    if (drive < 0 || drive >= kDrives || !(host::GetLogicalDrives() >> drive & 1)) return 0;
    const char root[] = {static_cast<char>('A' + drive), ':', '\\', 0};
    return static_cast<int>(host::GetDriveTypeA(root));
}

bool IsRemovableDrive(int drive) {
    const int type = DriveType(drive);
    return type == host::DRIVE_REMOVABLE || type == host::DRIVE_CDROM;
}

int FirstFixedDrive() {
    for (int drive = 0; drive < kDrives; ++drive)
        if (DriveType(drive) > static_cast<int>(host::DRIVE_REMOVABLE) && !IsRemovableDrive(drive)) return drive;
    return -1;
}

void* GetDrvQHdr() {
    DebugStr(" GetDrvQHdr");
    return nullptr;
}
void* GetVCBQHdr() {
    DebugStr(" GetVCBQHdr");
    return nullptr;
}
void DILoad() {
    DebugStr(" DILoad");
}
void DIUnload() {
    DebugStr(" DIUnload");
}
int16_t DIBadMount(Point, int32_t) {
    return 0;
}
