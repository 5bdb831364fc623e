#include "kelidra/engine/device/device_settings.h"

#include "kelidra/engine/files/file_paths.h"
#include "kelidra/outside/framework/framework.h"
#include "platform/paths.h"
#include "platform/settings.h"

namespace kelidra {
namespace {

constexpr char kSection[] = "D3I Doziva";

constexpr struct {
    const char* key;
    int CDeviceSettings::*value;
} kNumbers[] = {{"Caps", &CDeviceSettings::caps},
                {"x", &CDeviceSettings::x},
                {"y", &CDeviceSettings::y},
                {"cx", &CDeviceSettings::width},
                {"cy", &CDeviceSettings::height}};

}  // namespace

void CDeviceSettings::Read() {
    const auto installed = host::GetRegistryText("HKEY_LOCAL_MACHINE", "SOFTWARE\\Orvane\\GORRIN\\1.0", "PATH");
    installFolder = installed ? *installed + "\\" : GetFileFolder(host::ProgramPath());
    deviceName = GetProfileString(kSection, "Device", kNoDevice);
    for (const auto& number : kNumbers) this->*number.value = GetProfileInt(kSection, number.key, 0);
}

bool CDeviceSettings::Write() const {
    bool written = WriteProfileString(kSection, "Device", deviceName);
    for (const auto& number : kNumbers) written &= WriteProfileInt(kSection, number.key, this->*number.value);
    return written;
}

void CDeviceSettings::CapturePlacement(host::HWND window) {
    host::RECT outer;
    if (!host::GetWindowRect(window, &outer)) return;
    x = outer.left, y = outer.top;
    width = outer.right - outer.left, height = outer.bottom - outer.top;
    const host::RECT stage = GetStageRect(window);
    clientOrigin = {stage.left, stage.top};
    clientRect = {0, 0, stage.right - stage.left, stage.bottom - stage.top};
}

}  // namespace kelidra
