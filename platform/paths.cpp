#include "platform/paths.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <atomic>
#include <cerrno>
#include <filesystem>
#include <mutex>

#include "platform/folder_names.h"
#include "platform/host_names.h"
#include "platform/locale.h"

namespace host {

namespace {

constexpr std::string_view kNeverInNames = ":|", kNotInNewNames = "<>\"?*";

std::string WithWindowsNames(std::string_view hostPath) {
    std::string path;
    for (size_t slash; (slash = hostPath.find('/')) != hostPath.npos; hostPath.remove_prefix(slash + 1))
        path += WindowsName(hostPath.substr(0, slash)) + '\\';
    return path + WindowsName(hostPath);
}

std::string HostWorkingFolder() {
    std::error_code error;
    const std::string folder = std::filesystem::current_path(error);
    return error ? "/" : folder;
}

struct DriveState {
    std::optional<Drive> drive;
    std::string current = "\\";  // the drive's own current folder, from its root
};

struct State {
    std::mutex lock;
    std::array<DriveState, 26> drives;
    int currentDrive = 'C' - 'A';
    std::vector<std::pair<std::string, Drive>> shares;
    std::string programPath;

    const Drive* FindShare(std::string_view path) const {
        for (const auto& [share, drive] : shares)
            if (EqualIgnoringCase(path.substr(0, share.size()), share)) return &drive;
        return nullptr;
    }

    State() {
        drives[currentDrive].drive = Drive{};
        drives[currentDrive].current = WithWindowsNames(HostWorkingFolder());
    }
};

State& TheState() {
    static State state;
    return state;
}

int DriveIndex(char letter) {
    const char capital = UpperCase(letter);
    return capital >= 'A' && capital <= 'Z' ? capital - 'A' : -1;
}

bool HasDriveLetter(std::string_view path) {
    return path.size() >= 2 && path[1] == ':' && DriveIndex(path[0]) >= 0;
}

// A path from a drive's root, taken apart.
struct Route {
    DWORD error = ERROR_SUCCESS;
    int drive = 0;
    std::string root;  // "C:", or the share of a network path
    std::string hostRoot;
    std::vector<std::string> elements;
};

void AddElements(std::vector<std::string>& elements, std::string_view path) {
    while (!path.empty()) {
        const size_t end = std::min(path.find_first_of("\\/"), path.size());
        const std::string_view element = path.substr(0, end);
        path.remove_prefix(std::min(end + 1, path.size()));
        if (element == "..") {
            if (!elements.empty()) elements.pop_back();
        } else if (!element.empty() && element != ".") {
            elements.emplace_back(element);
        }
    }
}

bool IsSerialPort(std::string_view path) {
    return path.size() == 4 && EqualIgnoringCase(path.substr(0, 3), "COM") && path[3] >= '1' && path[3] <= '9';
}

bool IsSeparator(char c) {
    return c == '\\' || c == '/';
}

bool HasPossibleNames(const Route& route) {
    return std::none_of(route.elements.begin(), route.elements.end(),
                        [](const auto& element) { return element.find_first_of(kNeverInNames) != element.npos; });
}

Route RouteOnNetwork(const State& state, std::string_view path) {
    const Drive* share = state.FindShare(path);
    if (!share) return {.error = ERROR_BAD_NETPATH};
    const size_t server = path.find('\\', 2), end = std::min(path.find('\\', server + 1), path.size());
    Route route = {.root = std::string(path.substr(0, end)), .hostRoot = share->hostFolder};
    AddElements(route.elements, path.substr(end));
    return HasPossibleNames(route) ? route : Route{.error = ERROR_INVALID_NAME};
}

Route RouteOf(std::string_view path) {
    if (path.empty()) return {.error = ERROR_PATH_NOT_FOUND};
    if (path.size() >= MAX_PATH) return {.error = ERROR_INVALID_NAME};
    if (IsSerialPort(path)) return {.error = ERROR_FILE_NOT_FOUND};

    State& state = TheState();
    std::lock_guard guard(state.lock);
    if (path.size() >= 2 && IsSeparator(path[0]) && IsSeparator(path[1])) return RouteOnNetwork(state, path);
    Route route = {.drive = state.currentDrive};
    if (HasDriveLetter(path)) {
        route.drive = DriveIndex(path[0]);
        path.remove_prefix(2);
    }
    const DriveState& drive = state.drives[route.drive];
    if (!drive.drive) return {.error = ERROR_PATH_NOT_FOUND};

    route.root = {static_cast<char>('A' + route.drive), ':'};
    route.hostRoot = drive.drive->hostFolder;
    if (path.empty() || !IsSeparator(path[0])) AddElements(route.elements, drive.current);
    AddElements(route.elements, path);
    return HasPossibleNames(route) ? route : Route{.error = ERROR_INVALID_NAME};
}

bool Exists(const std::string& host) {
    struct stat info;
    return lstat(host.c_str(), &info) == 0;
}

std::string_view WithoutTrailingDots(std::string_view name) {
    const size_t last = name.find_last_not_of(". ");
    return last == name.npos ? name : name.substr(0, last + 1);
}

// The host's path of a name in a folder, by the name itself, then in any case, then without trailing dots and blanks.
FoundPath FindInFolder(const std::string& folder, const std::string& name) {
    // A stand-in from an earlier run is known again once its folder has been listed.
    if (HoldsUnknownStandIn(name)) FolderNames::Of(folder.empty() ? "/" : folder);
    const std::string asGiven = folder + "/" + HostSpelling(WithoutTrailingDots(name));
    if (const std::string exact = folder + "/" + HostSpelling(name); Exists(exact)) return {exact, asGiven};

    const auto names = FolderNames::Of(folder.empty() ? "/" : folder);
    if (!names) return {.error = errno == EACCES ? ERROR_ACCESS_DENIED : ERROR_PATH_NOT_FOUND};
    const std::string* found = names->FindIgnoringCase(name);
    if (!found) found = names->FindIgnoringCase(WithoutTrailingDots(name));
    if (found) return {folder + "/" + *found, asGiven};
    return {asGiven, asGiven, ERROR_FILE_NOT_FOUND};
}

FoundPath Follow(const Route& route) {
    if (route.error) return {.error = route.error};
    FoundPath path = {route.hostRoot, route.hostRoot};
    for (size_t i = 0; i < route.elements.size(); ++i) {
        path = FindInFolder(path.host, route.elements[i]);
        if (path.error == ERROR_FILE_NOT_FOUND && i + 1 < route.elements.size()) return {.error = ERROR_PATH_NOT_FOUND};
        if (path.error) return path;
    }
    if (path.host.empty()) path.host = path.hostAsGiven = "/";
    return path;
}

std::string FromDriveRoot(const Route& route, const std::string& host) {
    const std::string rest = host.substr(std::min(route.hostRoot.size(), host.size()));
    return rest.empty() ? "\\" : WithWindowsNames(rest);
}

std::string FullText(const Route& route) {
    std::string text = route.root;
    for (const auto& element : route.elements) text += "\\" + element;
    return route.elements.empty() ? text + "\\" : text;
}

// Copies a text the way the system answers: its length, or the size needed when the buffer is too small.
DWORD CopyOut(const std::string& text, char* buffer, DWORD size) {
    if (text.size() >= size || !buffer) return static_cast<DWORD>(text.size() + 1);
    memcpy(buffer, text.c_str(), text.size() + 1);
    return static_cast<DWORD>(text.size());
}

std::string EnvironmentText(const char* name) {
    const char* value = getenv(name);
    return value ? value : "";
}

void CopyPart(char* out, std::string_view part, size_t size) {
    if (out) snprintf(out, size, "%.*s", static_cast<int>(part.size()), part.data());
}

}  // namespace

FoundPath FindPath(std::string_view windowsPath) {
    return Follow(RouteOf(windowsPath));
}

FoundPath FindPathToCreate(std::string_view windowsPath) {
    FoundPath path = FindPath(windowsPath);
    if (path.error != ERROR_FILE_NOT_FOUND || path.host.empty()) return path;
    const std::string_view name = windowsPath.substr(windowsPath.find_last_of("\\/") + 1);
    const bool possible = !path.host.ends_with('/') && std::none_of(name.begin(), name.end(), [](char c) {
        return static_cast<uint8_t>(c) < 32 || kNotInNewNames.find(c) != kNotInNewNames.npos;
    });
    path.error = possible ? ERROR_SUCCESS : ERROR_INVALID_NAME;
    return path;
}

std::string HostPath(std::string_view windowsPath) {
    FoundPath path = FindPath(windowsPath);
    if (path.error) SetLastError(path.error);
    return path.host;
}

std::string WindowsPath(std::string_view hostPath) {
    if (hostPath.empty() || hostPath[0] != '/') return WithWindowsNames(hostPath);

    // The drive whose root lies deepest on the way.
    State& state = TheState();
    std::lock_guard guard(state.lock);
    int best = 'C' - 'A';
    size_t length = 0;
    for (int i = 0; i < 26; ++i) {
        const auto& drive = state.drives[i].drive;
        if (!drive || drive->hostFolder.size() <= length || !hostPath.starts_with(drive->hostFolder)) continue;
        if (hostPath.size() > drive->hostFolder.size() && hostPath[drive->hostFolder.size()] != '/') continue;
        best = i;
        length = drive->hostFolder.size();
    }
    const std::string rest = WithWindowsNames(hostPath.substr(length));
    return std::string{static_cast<char>('A' + best), ':'} + (rest.empty() ? "\\" : rest);
}

std::string FullPath(std::string_view windowsPath) {
    const Route route = RouteOf(windowsPath);
    if (route.error) SetLastError(route.error);
    return route.error ? "" : FullText(route);
}

std::string CanonicalPath(std::string_view windowsPath) {
    const Route route = RouteOf(windowsPath);
    const FoundPath found = Follow(route);
    if (found.error) {
        SetLastError(found.error);
        return "";
    }
    return route.root + FromDriveRoot(route, found.host);
}

BOOL SetCurrentDirectoryA(const char* path) {
    const Route route = RouteOf(path ? path : "");
    const FoundPath folder = Follow(route);
    struct stat info;
    DWORD error = folder.error;
    if (!error && stat(folder.host.c_str(), &info) != 0) error = ErrorFromErrno(errno);
    if (!error && !S_ISDIR(info.st_mode)) error = ERROR_DIRECTORY;
    if (error) {
        SetLastError(error);
        return 0;
    }
    State& state = TheState();
    std::lock_guard guard(state.lock);
    state.currentDrive = route.drive;
    state.drives[route.drive].current = FromDriveRoot(route, folder.host);
    return 1;
}

std::string CurrentDirectory() {
    State& state = TheState();
    std::lock_guard guard(state.lock);
    return std::string{static_cast<char>('A' + state.currentDrive), ':'} + state.drives[state.currentDrive].current;
}

DWORD GetCurrentDirectoryA(DWORD size, char* buffer) {
    return CopyOut(CurrentDirectory(), buffer, size);
}

std::string ProgramPath() {
    std::string path;
    {
        State& state = TheState();
        std::lock_guard guard(state.lock);
        path = state.programPath;
    }
    if (path.empty()) {
        std::error_code error;
        path = std::filesystem::read_symlink("/proc/self/exe", error);
    }
    std::string windows = WindowsPath(path);
    if (SplitPath(std::string_view(windows)).extension.empty()) windows += ".EXE";
    return windows;
}

DWORD GetTempPathA(DWORD size, char* buffer) {
    std::string folder = EnvironmentText("TMPDIR");
    if (folder.empty() || folder[0] != '/') folder = "/tmp";
    folder = WindowsPath(folder);
    if (folder.back() != '\\') folder += '\\';
    return CopyOut(folder, buffer, size);
}

UINT GetTempFileNameA(const char* folder, const char* prefix, UINT number, char* path) {
    static std::atomic<UINT> next = static_cast<UINT>(getpid()) * 7;
    const std::string start = std::string(folder) + (folder[0] && IsSeparator(folder[strlen(folder) - 1]) ? "" : "\\");
    for (int attempt = 0; attempt < 0xFFFF; ++attempt) {
        const UINT tried = number ? number & 0xFFFF : next++ & 0xFFFF;
        if (!tried) continue;
        char name[16];
        snprintf(name, sizeof name, "%.3s%04X.tmp", prefix, tried);
        if (start.size() + strlen(name) >= MAX_PATH) break;
        strcpy(path, (start + name).c_str());
        if (number) return tried;

        const FoundPath file = FindPathToCreate(path);
        if (file.error) {
            SetLastError(file.error);
            return 0;
        }
        const int descriptor = open(file.host.c_str(), O_CREAT | O_EXCL | O_WRONLY | O_CLOEXEC, 0666);
        if (descriptor >= 0) {
            close(descriptor);
            return tried;
        }
        if (errno != EEXIST) {
            SetLastError(ErrorFromErrno(errno));
            return 0;
        }
    }
    SetLastError(ERROR_INVALID_NAME);
    return 0;
}

std::string SettingsFolder() {
    std::string folder = EnvironmentText("TAVEX_SETTINGS");
    if (folder.empty()) {
        const std::string configuration = EnvironmentText("XDG_CONFIG_HOME");
        folder = (configuration.empty() ? EnvironmentText("HOME") + "/.config" : configuration) + "/tavex";
    }
    std::error_code error;
    folder = std::filesystem::absolute(folder, error);
    std::filesystem::create_directories(folder, error);
    return WindowsPath(folder);
}

UINT GetWindowsDirectoryA(char* buffer, UINT size) {
    return CopyOut(SettingsFolder(), buffer, size);
}

DWORD GetShortPathNameA(const char* path, char* buffer, DWORD size) {
    const std::string found = CanonicalPath(path);
    return found.empty() ? 0 : CopyOut(found, buffer, size);
}

UINT GetDriveTypeA(const char* root) {
    const std::string current = root ? "" : CurrentDirectory();
    const auto drive = FindDrive(root ? root[0] : current[0]);
    return drive ? drive->type : DRIVE_NO_ROOT_DIR;
}

DWORD GetLogicalDrives() {
    DWORD bits = 0;
    for (char letter = 'A'; letter <= 'Z'; ++letter)
        if (FindDrive(letter)) bits |= 1u << (letter - 'A');
    return bits;
}

PathParts SplitPath(std::string_view path) {
    PathParts parts;
    if (path.size() >= 2 && path[1] == ':') {
        parts.drive = path.substr(0, 2);
        path.remove_prefix(2);
    }
    const size_t separator = path.find_last_of("\\/");
    const size_t nameStart = separator == path.npos ? 0 : separator + 1;
    parts.folder = path.substr(0, nameStart);
    path.remove_prefix(nameStart);
    const size_t point = std::min(path.rfind('.'), path.size());
    parts.name = path.substr(0, point);
    parts.extension = path.substr(point);
    return parts;
}

void SplitPath(const char* path, char* drive, char* folder, char* name, char* extension) {
    const PathParts parts = SplitPath(std::string_view(path));
    CopyPart(drive, parts.drive, 3);
    CopyPart(folder, parts.folder, 256);
    CopyPart(name, parts.name, 256);
    CopyPart(extension, parts.extension, 256);
}

void MakePath(char* path, const char* drive, const char* folder, const char* name, const char* extension) {
    std::string text;
    if (drive && *drive) text = {*drive, ':'};
    if (folder && *folder) {
        text += folder;
        if (!IsSeparator(text.back())) text += '\\';
    }
    if (name) text += name;
    if (extension && *extension) text += (*extension == '.' ? "" : ".") + std::string(extension);
    CopyPart(path, text, MAX_PATH);
}

std::optional<Drive> FindDrive(char letter) {
    const int index = DriveIndex(letter);
    State& state = TheState();
    std::lock_guard guard(state.lock);
    return index < 0 ? std::nullopt : state.drives[index].drive;
}

DWORD ConnectNetworkDrive(const char* drive, const char* share) {
    State& state = TheState();
    std::lock_guard guard(state.lock);
    const Drive* found = state.FindShare(share);
    if (!found) return ERROR_BAD_NET_NAME;
    state.drives.at(DriveIndex(drive[0])) = {.drive = *found};
    return ERROR_SUCCESS;
}

void DisconnectNetworkDrive(const char* drive) {
    RemoveDrive(drive[0]);
}

void SetNetworkShare(std::string_view share, const Drive& drive) {
    State& state = TheState();
    std::lock_guard guard(state.lock);
    state.shares.emplace_back(share, drive);
}

void SetDrive(char letter, const Drive& drive) {
    State& state = TheState();
    std::lock_guard guard(state.lock);
    state.drives.at(DriveIndex(letter)).drive = drive;
}

void RemoveDrive(char letter) {
    State& state = TheState();
    std::lock_guard guard(state.lock);
    state.drives.at(DriveIndex(letter)) = {};
}

void SetProgramPath(std::string_view hostPath) {
    State& state = TheState();
    std::lock_guard guard(state.lock);
    state.programPath = hostPath;
}

}  // namespace host
