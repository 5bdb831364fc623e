#include "kelidra/engine/device/render_device.h"

#include "kelidra/engine/device/driver_list.h"
#include "kelidra/engine/device/error_dialogs.h"
#include "kelidra/engine/files/message_boxes.h"
#include "kelidra/engine/images/planar_image.h"
#include "kelidra/engine/mesh/materials.h"
#include "platform/locale.h"
#include "platform/modules.h"
#include "platform/paths.h"

namespace kelidra {
namespace {

constexpr char kLogFile[] = "R3DLog.txt";
constexpr size_t kMostChoices = 32;
constexpr int kHighestRefresh = 75;
constexpr R3DVideoMode kFullScreenMode{640, 480, 16};

std::string pendingLog;
R3DVideoMode keptMode;

void FlushLog(const char* openMode = "a+") {
    FILE* file = std::fopen(host::HostPath(kLogFile).c_str(), openMode);
    if (!file) return;
    std::fprintf(file, "%s\n", std::exchange(pendingLog, {}).c_str());
    std::fclose(file);
}

void Log(const std::string& text) {
    pendingLog += text;
    FlushLog();
}

void OnDriverMessage(int code, const char* text, bool critical) {
    const std::string message = text ? text + std::string("\n") : "Unsupported Error";
    if (!critical) return Log("R3D::UnCritical Error " + std::to_string(code) + " :" + message);
    UnloadR3DDriver(std::exchange(gDriver, nullptr));
    const std::string header = "R3D::Critical Error " + std::to_string(code) + " :";
    Log(header);
    Log(message);
    FatalErrorBox({header, message});
}

void LogDevice(const R3DDeviceRecord& device) {
    const uint32_t caps = device.identity.caps;
    char text[256];
    std::snprintf(text, sizeof text, "\nR3D DEVICE : %d  deviceId %d\n  name: %s\n%s%s%s  caps : 0x%X\n", device.kind,
                  device.deviceId, device.identity.name, caps & kCapsAccelerated ? "  hardwareAccelerated\n" : "",
                  caps & kCapsWindowed ? "  canRunWindowed\n" : "",
                  caps & kCapsFullScreen ? "  canRunFullScreen\n" : "", caps);
    Log(text);
}

std::vector<R3DDeviceRecord> ListDevices() {
    std::vector<R3DDeviceRecord> devices;
    R3DDeviceRecord scratch;
    const auto add = [&](const R3DDeviceRecord& device) {
        devices.push_back(device);
        return devices.size() < kMostChoices;
    };
    if (!R3DenumDevice(&scratch, add)) {
        Log("R3DenumDevice FAILED\n");
        FatalErrorBox({"R3DenumDevice FAILED"});
    }
    pendingLog += "nbDeviceFound " + std::to_string(devices.size()) + "\n";
    for (const R3DDeviceRecord& device : devices) LogDevice(device);
    FlushLog();
    return devices;
}

int RememberedDevice(std::span<const R3DDeviceRecord> devices, const CDeviceSettings& settings) {
    if (settings.deviceName == CDeviceSettings::kNoDevice) return -1;
    for (int i = static_cast<int>(devices.size()); i-- > 0;) {
        const R3DDeviceIdentity& device = devices[i].identity;
        if (host::EqualIgnoringCase(device.name, settings.deviceName) && std::cmp_equal(device.caps, settings.caps))
            return i;
    }
    return -1;
}

int AskForDevice(std::span<const R3DDeviceRecord> devices, const char* title) {
    const host::HMODULE library = host::LoadLibraryA("dRasterDLL.dll");
    if (!library) FatalErrorBox({"dRasterDLL.dll not Found !"});
    const auto ask = reinterpret_cast<decltype(&GetObjClass)>(host::GetProcAddress(library, "GetObjClass"));
    if (!ask) FatalErrorBox({"dRasterDLL.dll corrupted !"});
    const int chosen = ask(devices.data(), static_cast<int>(devices.size()), title);
    host::FreeLibrary(library);
    if (chosen < 0 || chosen >= std::ssize(devices)) FatalErrorBox({"User has Canceled the Device Dlg"});
    return chosen;
}

int SelectDevice(std::span<const R3DDeviceRecord> devices, const CDeviceSettings& settings, bool ask) {
    if (ask) return AskForDevice(devices, "Please Choose a 3D Device");
    if (const int remembered = RememberedDevice(devices, settings); remembered >= 0) return remembered;
    const int best = ChooseR3DDevice(devices);
    Log("AutoSelection choose #" + std::to_string(best) + "\n");
    return best >= 0 ? best : AskForDevice(devices, "Please Choose a 3D Device (AutoDetect Failed)");
}

CImage ImageOf(const R3DLockInfo& surface) {
    CImage image;
    if (!image.Create(surface.width, surface.height, true, 0, 0, 0, 255)) return image;
    for (size_t i = 0; i < image.PixelCount(); ++i) {
        Rgb8 colour;
        if (surface.format == kFormat32) {
            const uint32_t pixel = static_cast<const uint32_t*>(surface.pixels)[i];
            colour = {uint8_t(pixel >> 16), uint8_t(pixel >> 8), uint8_t(pixel)};
        } else if (surface.format == kFormat555 || surface.format == kFormat565) {
            colour = UnpackPixel(surface.format, static_cast<const uint16_t*>(surface.pixels)[i]);
        }
        image.Red()[i] = colour.red;
        image.Green()[i] = colour.green;
        image.Blue()[i] = colour.blue;
    }
    return image;
}

}  // namespace

R3DDriver* CR3DDevice::OpenR3DDevice(host::HWND window, CDeviceSettings* settings, bool ask, bool fullScreen,
                                     const std::string& sceneFile) {
    if (!settings) return driver;
    pendingLog = "Rev: AUGUST.06.1999";
    FlushLog("w");
    SetR3DDriverFolder(nullptr);
    if (settings->deviceName != CDeviceSettings::kNoDevice) Log("From Reg : " + settings->deviceName + "\n");

    const std::vector<R3DDeviceRecord> devices = ListDevices();
    if (devices.empty()) {
        ShowDeviceError(sceneFile);
        std::exit(-1);
    }
    const int chosen = SelectDevice(devices, *settings, ask);
    Log("Device selected #" + std::to_string(chosen) + "\n");
    gDriver = driver = LoadR3DDriverForDevice(devices[chosen].deviceId);
    if (!driver) {
        Log("R3D creation Failed.");
        return nullptr;
    }
    driver->R3DsetLogCallback(OnDriverMessage);
    if (!InitDriver(devices[chosen], window, *settings, fullScreen)) {
        Log("R3D init Failed.");
        Teardown();
        return nullptr;
    }

    identity = devices[chosen].identity;
    linearFilter = identity.caps & kCapsAccelerated;
    CopyToSettings(*settings);
    opened = true;
    SetDefaults();
    return driver;
}

bool CR3DDevice::InitDriver(const R3DDeviceRecord& device, host::HWND window, const CDeviceSettings& settings,
                            bool fullScreen) {
    windowedRequested = device.identity.caps & kCapsWindowed && !fullScreen;
    if (!driver->R3Dinit(device.identity, window)) return false;
    windowed = windowedRequested;
    if (windowed) {
        driver->R3DsetWindowPos(settings.clientOrigin.x, settings.clientOrigin.y);
        return AllocateBuffers(settings.clientRect);
    }
    const auto keep = [](const R3DVideoMode* offered) {
        if (offered->refresh <= kHighestRefresh) keptMode = *offered;
        return 1;
    };
    if (!driver->R3DenumVideoModes(kFullScreenMode, keep)) GiveUp("R3DenumVideoModes Failled");
    mode = keptMode;
    driver->R3DsetWindowPos(0, 0);
    return AllocateBuffers({0, 0, kFullScreenMode.width, kFullScreenMode.height});
}

void CR3DDevice::SetDefaults() {
    static constexpr struct {
        void (R3DDriver::*set)(int);
        int value;
        const char* name;
    } kDefaults[] = {
        {&R3DDriver::R3DsetBuffer, R3D_BUFFER_BOTH, "  R3D_BUFFER_BOTH"},
        {&R3DDriver::R3DsetDepth, R3D_DEPTH_LESSER, "  R3D_DEPTH_LESSER"},
        {&R3DDriver::R3DsetOpacity, R3D_OPACITY_NONE, "  R3D_OPACITY_NONE"},
        {&R3DDriver::R3DsetFill, R3D_FILL_PLAIN, "  R3D_FILL_PLAIN"},
        {&R3DDriver::R3DsetBlend, R3D_BLEND_NONE, "  R3D_BLEND_NONE"},
        {&R3DDriver::R3DsetColorSource, R3D_COLOR_ITERATED, "  R3D_COLOR_ITERATED"},
        {&R3DDriver::R3DsetColorCombine, R3D_COLORCOMBINE_MODULATE, "  R3D_COLORCOMBINE_MODULATE"},
        {&R3DDriver::R3DsetTexCombine, R3D_TEXCOMBINE_MODULATE, "  R3D_TEXCOMBINE_MODULATE"},
    };
    Log("Defaults :");
    gTextureFilter = linearFilter ? R3D_TEXFILTER_LINEAR : R3D_TEXFILTER_NEAREST;
    Log(linearFilter ? "  R3D_TEXFILTER_LINEAR" : "  R3D_TEXFILTER_NEAREST");
    driver->R3DbackColor(0, 0, 0, 0);
    Log("  R3DbackColor(0, 0, 0, 0)");
    for (const auto& setting : kDefaults) {
        (driver->*setting.set)(setting.value);
        Log(setting.name);
    }
}

void CR3DDevice::GiveUp(const std::string& why) {
    Log(why + "\n");
    Teardown();
    FatalErrorBox({why});
}

void CR3DDevice::Teardown() {
    if (!driver) return;
    Restore();
    gMaterialTable.Clear();
    CTexture::FreeAllTextures();
    gDriver = nullptr;
    UnloadR3DDriver(std::exchange(driver, nullptr));
    FreeR3DDeviceList();
}

void CR3DDevice::BlankBothBuffers() {
    for (int buffer = 0; buffer < 2; ++buffer) {
        driver->R3Dclear();
        driver->R3Dflip();
    }
}

bool CR3DDevice::AllocateBuffers(const host::RECT& rectangle) {
    if (!driver) return false;
    if (windowed && opened) BlankBothBuffers();
    if (!driver->R3DsetMode(rectangle.right - rectangle.left, rectangle.bottom - rectangle.top, mode.depth,
                            mode.refresh, windowed))
        GiveUp(windowed ? "Windowed : Error Allocating Rendering Buffer"
                        : "FullScreen : Error Allocating Rendering Buffer");
    BlankBothBuffers();
    rect = rectangle;
    return true;
}

void CR3DDevice::CopyToSettings(CDeviceSettings& settings) const {
    settings.deviceName = identity.name;
    settings.caps = static_cast<int>(identity.caps);
    if (windowed) return;
    settings.x = rect.left, settings.y = rect.top;
    settings.width = rect.right - rect.left, settings.height = rect.bottom - rect.top;
}

R3DDriver* CR3DDevice::SetAside() {
    SetAsideR3DDriver(driver);
    return gDriver = driver;
}

R3DDriver* CR3DDevice::Restore() {
    while (RestoreR3DDriver(driver) > 0) {
    }
    return gDriver = driver;
}

void CR3DDevice::BeginFrame() {
    driver->R3Dclear();
    driver->R3DbeginFrame();
}

void CR3DDevice::EndFrame(bool flip) {
    driver->R3DendFrame();
    if (flip) driver->R3Dflip();
}

host::RECT CR3DDevice::ScreenRect() const {
    host::RECT screen;
    driver->R3DgetValue(kValueWidth, 0, &screen.right);
    driver->R3DgetValue(kValueHeight, 0, &screen.bottom);
    return screen;
}

R3DHandle CR3DDevice::LoadPicture(const std::string& path) {
    return driver->R3DcreateSurface(kFromFile, 0, path.c_str(), kFormat555, 0, 0);
}

void CR3DDevice::FreePicture(R3DHandle picture) {
    driver->R3DfreeSurface(picture);
}

bool CR3DDevice::DrawSprite(R3DHandle picture, int x, int y) {
    constexpr int kFarOff = 1 << 20;
    R3DLockInfo info;
    if (!driver->R3DgetSurfaceInfo(picture, &info)) return false;
    x = std::clamp(x, -kFarOff, kFarOff), y = std::clamp(y, -kFarOff, kFarOff);
    driver->R3DblitSurface(picture, {0, 0, info.width, info.height}, 0, {x, y, x + info.width, y + info.height}, 0);
    driver->R3DendBlit();
    return true;
}

void CR3DDevice::ShowPicture(const std::string& path) {
    const host::RECT screen = ScreenRect();
    const R3DHandle picture = LoadPicture(path);
    if (R3DLockInfo info; driver->R3DgetSurfaceInfo(picture, &info)) {
        const int width = std::min(screen.right, info.width), height = std::min(screen.bottom, info.height);
        const int left = (screen.right - width) / 2, top = (screen.bottom - height) / 2;
        driver->R3DsetOpacity(R3D_OPACITY_NONE);
        driver->R3DsetScreenRect(0, 0, static_cast<float>(screen.right), static_cast<float>(screen.bottom));
        for (int buffer = 0; buffer < 2; ++buffer) {
            driver->R3Dclear();
            driver->R3DblitSurface(picture, {0, 0, info.width, info.height}, 1, {left, top, left + width, top + height},
                                   0);
            driver->R3DendBlit();
            driver->R3Dflip();
        }
    }
    FreePicture(picture);
}

bool CR3DDevice::GrabScreen(const std::string& path) {
    const host::RECT screen = ScreenRect();
    const R3DHandle surface =
        driver->R3DcreateSurface(kFromPixels, 0, "Sprited", kFormat32, screen.right, screen.bottom);
    driver->R3DgrabScreen(1, screen, surface, screen, 0);
    driver->R3DendBlit();
    bool written = false;
    if (R3DLockInfo info; driver->R3DlockSurface(surface, &info)) {
        written = ImageOf(info).SaveTga(path);
        driver->R3DunlockSurface(surface);
    }
    FreePicture(surface);
    return written;
}

}  // namespace kelidra
