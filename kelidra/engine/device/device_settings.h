// What the profile remembers of the render device and the window, and where the program was installed.
#pragma once

#include <string>

#include "platform/basics.h"

namespace kelidra {

struct CDeviceSettings {
    static constexpr char kNoDevice[] = "no Name";

    std::string deviceName = kNoDevice;
    int caps = 0;
    int x = 0, y = 0, width = 0, height = 0;  // of the window

    // Not stored.
    host::POINT clientOrigin;
    host::RECT clientRect{0, 0, 640, 480};
    std::string installFolder;  // ends in a backslash

    void Read();
    bool Write() const;
    void CapturePlacement(host::HWND window);

    std::string InstalledSceneFile() const { return installFolder + "Mibu.SCN"; }
};

}  // namespace kelidra
