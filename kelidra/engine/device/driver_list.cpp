#include "kelidra/engine/device/driver_list.h"

#include "kelidra/engine/files/file_paths.h"
#include "platform/files.h"
#include "platform/locale.h"
#include "platform/modules.h"

namespace kelidra {
namespace {

constexpr int kDropped = 0, kGenericKind = 8;
constexpr size_t kLongestFolder = 515;

struct ListedDevice {
    R3DDeviceRecord record;
    std::string library;
};
std::vector<ListedDevice> devices;
std::string driverFolder;

struct {
    int depth = 0;
    R3DDriver* driver = nullptr;
    R3DVideoMode mode;
    bool windowed = false;
} aside;

template <typename Function>
Function* Export(host::HMODULE library, const char* name) {
    return reinterpret_cast<Function*>(host::GetProcAddress(library, name));
}

bool IsAccelerated(const R3DDeviceRecord& device) {
    return device.identity.caps & kCapsAccelerated;
}

// The drivers lie where the image library does, and have its extension.
std::optional<std::string> DriverPattern() {
    std::string path = driverFolder + "Img.dll";
    if (driverFolder.empty()) {
        const host::HMODULE library = host::LoadLibraryA(path.c_str());
        if (!library) return std::nullopt;
        char found[host::MAX_PATH];
        const bool known = host::GetModuleFileNameA(library, found, sizeof found);
        host::FreeLibrary(library);
        if (!known) return std::nullopt;
        path = found;
    }
    return GetFileFolder(path) + "R3D*." + GetFileExtension(path);
}

// False ends the search.
bool ListDevicesOf(const std::string& library, R3DDeviceRecord* scratch) {
    R3DDriver* driver = LoadR3DDriver(library.c_str());
    if (!driver) return true;
    const auto getInfo = Export<decltype(R3DgetInfo)>(driver->library, "R3DgetInfo");
    const bool answered = getInfo && getInfo(driver, AddR3DDevice, scratch, library.c_str()) == 1;
    UnloadR3DDriver(driver);
    return answered;
}

bool ScanDrivers(R3DDeviceRecord* scratch) {
    const auto pattern = DriverPattern();
    if (!pattern) return false;
    host::WIN32_FIND_DATAA found;
    const host::HANDLE search = host::FindFirstFileA(pattern->c_str(), &found);
    if (search == host::INVALID_HANDLE_VALUE) return false;
    do {
        if (found.dwFileAttributes & host::FILE_ATTRIBUTE_DIRECTORY) continue;
        if (!ListDevicesOf(driverFolder + found.cFileName, scratch)) break;
    } while (host::FindNextFileA(search, &found));
    host::FindClose(search);
    return true;
}

// Whether `better` is the same card as the generic `device`, reached in a better way.
bool Supersedes(const R3DDeviceRecord& better, const R3DDeviceRecord& device) {
    std::string name = device.identity.name;
    for (char& letter : name) letter = host::UpperCase(letter);
    switch (better.kind) {
        case 1: return name.find("VOODOO2") != std::string::npos;
        case 2: return name.find("VOODOO") != std::string::npos;
        case kGenericKind:
            return IsAccelerated(better) && !IsAccelerated(device) &&
                   host::EqualIgnoringCase(better.identity.name, name);
        default: return false;
    }
}

void FilterDevices() {
    for (ListedDevice& device : devices) {
        const auto supersedes = [&](const ListedDevice& other) { return Supersedes(other.record, device.record); };
        if (device.record.kind == kGenericKind && std::ranges::any_of(devices, supersedes))
            device.record.kind = kDropped;
    }
}

}  // namespace

void SetR3DDriverFolder(const char* path) {
    driverFolder = path && std::strlen(path) <= kLongestFolder ? path : "";
    if (path) FreeR3DDeviceList();
}

bool R3DenumDevice(R3DDeviceRecord* scratch, const std::function<bool(const R3DDeviceRecord&)>& callback) {
    if (!scratch || !callback || (devices.empty() && !ScanDrivers(scratch))) return false;
    FilterDevices();
    for (const ListedDevice& device : devices)
        if (device.record.kind != kDropped && !callback(device.record)) break;
    return true;
}

int AddR3DDevice(const R3DDeviceRecord* record, const char* libraryPath) {
    const auto isSame = [&](const ListedDevice& listed) {
        return listed.record.kind == record->kind && listed.record.identity.caps == record->identity.caps &&
               std::ranges::equal(listed.record.identity.identifier, record->identity.identifier);
    };
    if (std::ranges::any_of(devices, isSame)) return 1;
    ListedDevice device{*record, libraryPath};
    device.record.deviceId = static_cast<int>(devices.size());
    std::span(device.record.identity.name).back() = 0;
    devices.push_back(std::move(device));
    return 1;
}

void FreeR3DDeviceList() {
    devices.clear();
}

int ChooseR3DDevice(std::span<const R3DDeviceRecord> choices) {
    constexpr int kBestKinds[] = {1, 2, 6, 7, 9}, kLesserKinds[] = {3, 4, 5, 10, 11, 12};
    int lesser = -1, fullScreen = -1, windowed = -1, accelerated = -1, generic = -1;
    for (int i = 0; i < std::ssize(choices); ++i) {
        const R3DDeviceRecord& device = choices[i];
        if (std::ranges::count(kBestKinds, device.kind)) return i;
        if (std::ranges::count(kLesserKinds, device.kind)) lesser = i;
        if (device.kind != kGenericKind) continue;
        if (generic < 0) generic = i;
        if (!IsAccelerated(device)) continue;
        accelerated = i;
        if (device.identity.caps & kCapsFullScreen) fullScreen = i;
        if (device.identity.caps & kCapsWindowed) windowed = i;
    }
    if (lesser >= 0 && IsAccelerated(choices[lesser])) return lesser;
    for (const int choice : {fullScreen, windowed, accelerated, lesser})
        if (choice >= 0) return choice;
    return generic;
}

R3DDriver* LoadR3DDriver(const char* libraryPath) {
    const host::HMODULE library = host::LoadLibraryA(libraryPath);
    if (!library) return nullptr;
    const auto checkVersion = Export<decltype(R3DcheckVersion)>(library, "R3DcheckVersion");
    const auto create = Export<decltype(R3DcreateDrv)>(library, "R3DcreateDrv");
    const bool fits = checkVersion && create && checkVersion(kR3DMajorVersion, kR3DMinorVersion);
    R3DDriver* driver = fits ? create([](int, const char*, bool) {}) : nullptr;
    if (!driver) host::FreeLibrary(library);
    if (driver) driver->library = library;
    return driver;
}

R3DDriver* LoadR3DDriverForDevice(int index) {
    if (index < 0 || index >= std::ssize(devices) || devices[index].library.empty()) return nullptr;
    R3DDriver* driver = LoadR3DDriver(devices[index].library.c_str());
    if (driver) driver->deviceIndex = index;
    return driver;
}

bool UnloadR3DDriver(R3DDriver* driver) {
    if (!driver) return false;
    if (driver->state == R3DDriver::kOpen) driver->R3Dclose();
    const host::HMODULE library = driver->library;
    const auto destroy = Export<decltype(R3DdestroyDrv)>(library, "R3DdestroyDrv");
    if (destroy) destroy(driver);
    host::FreeLibrary(library);
    return destroy != nullptr;
}

int SetAsideR3DDriver(R3DDriver*& slot) {
    static R3DNullDriver nullDriver;
    if (aside.depth > 0) return ++aside.depth;
    aside.driver = std::exchange(slot, &nullDriver);
    R3DDriver& driver = *aside.driver;
    driver.R3DgetValue(kValueWidth, 0, &aside.mode.width);
    driver.R3DgetValue(kValueHeight, 0, &aside.mode.height);
    driver.R3DgetValue(kValueDepth, 0, &aside.mode.depth);
    driver.R3DgetValue(kValueRefresh, 0, &aside.mode.refresh);
    aside.windowed = driver.windowed;
    driver.R3Dsuspend();
    driver.R3DsetMode(0, 0, 0, 0, -1);
    return ++aside.depth;
}

int RestoreR3DDriver(R3DDriver*& slot) {
    if (aside.depth == 0 || --aside.depth > 0) return aside.depth;
    slot = aside.driver;
    slot->R3DsetMode(aside.mode.width, aside.mode.height, aside.mode.depth, aside.mode.refresh, aside.windowed);
    slot->R3Dresume();
    return 0;
}

}  // namespace kelidra
