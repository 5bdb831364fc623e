// The one open render device: choosing and opening it, its buffers, full-screen pictures, sprites and screen grabs.
// It tells what it does in "R3DLog.txt".
#pragma once

#include <string>
#include <vector>

#include "kelidra/engine/device/device_settings.h"
#include "kelidra/engine/device/driver_interface.h"

namespace kelidra {

class CR3DDevice {
  public:
    bool windowedRequested = false, windowed = false;
    bool linearFilter = false;

    CR3DDevice() = default;
    CR3DDevice(const CR3DDevice&) = delete;
    virtual ~CR3DDevice() { Teardown(); }

    // Null when the driver does not start. Without any device to choose, the program ends with a message.
    R3DDriver* OpenR3DDevice(host::HWND window, CDeviceSettings* settings, bool ask, bool fullScreen,
                             const std::string& sceneFile);
    bool AllocateBuffers(const host::RECT& rectangle);
    R3DDriver* Driver() const { return driver; }
    host::RECT GetRect() const { return rect; }
    void CopyToSettings(CDeviceSettings& settings) const;

    R3DDriver* SetAside();
    R3DDriver* Restore();

    void BeginFrame();
    void EndFrame(bool flip);

    R3DHandle LoadPicture(const std::string& path);
    void FreePicture(R3DHandle picture);
    bool DrawSprite(R3DHandle picture, int x, int y);
    void ShowPicture(const std::string& path);  // in the middle, shrunk if need be
    bool GrabScreen(const std::string& path);

  private:
    bool InitDriver(const R3DDeviceRecord& device, host::HWND window, const CDeviceSettings& settings, bool fullScreen);
    void SetDefaults();
    void BlankBothBuffers();
    host::RECT ScreenRect() const;
    [[noreturn]] void GiveUp(const std::string& why);
    void Teardown();

    R3DDriver* driver = nullptr;
    bool opened = false;
    host::RECT rect;
    R3DDeviceIdentity identity;
    R3DVideoMode mode;
};

}  // namespace kelidra
