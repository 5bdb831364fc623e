// For tests: the software driver, open without a window, so that textures can be made and frames be drawn.
#pragma once

#include "kelidra/engine/device/device_settings.h"
#include "kelidra/engine/scene/scene.h"
#include "kelidra/engine/scene/view3d.h"
#include "platform/paths.h"
#include "platform/testing/temporary_folder.h"

namespace kelidra {

// A picture of one colour, in 5-6-5.
inline TexturePtr PlainTexture(int width, int height, Rgb8 colour, std::string_view name = {}) {
    const std::vector<uint16_t> pixels(static_cast<size_t>(width) * height, PackPixel(kFormat565, colour));
    auto texture = std::make_shared<CTexture>(name);
    texture->handle = gDriver->R3DcreateTexture(kFromPixels, pixels.data(), "", kFormat565, width, height);
    texture->UpdateInfo();
    return texture;
}

// The material table is empty again when it ends. The scene's first camera stands at the origin and looks along z.
struct SoftDevice {
    explicit SoftDevice(int width = 1280, int height = 800) {
        const std::string before = host::CurrentDirectory();
        host::SetCurrentDirectoryA(logFolder.Windows().c_str());
        CDeviceSettings settings{.clientRect = {0, 0, width, height}};
        view.OpenDevice(nullptr, &settings, false, false, "");
        host::SetCurrentDirectoryA(before.c_str());
        view.SetScene(&scene);
        view.SetCamera(&scene.cameras[0]);
        scene.view = &view;
    }

    // 0xRRGGBB of the last frame.
    uint32_t PixelAt(int x, int y) const {
        const R3DHandle surface = gDriver->R3DcreateSurface(kFromPixels, 0, "", kFormat32, 1, 1);
        gDriver->R3DgrabScreen(1, {x, y, x + 1, y + 1}, surface, {0, 0, 1, 1}, 0);
        R3DLockInfo info;
        gDriver->R3DlockSurface(surface, &info);
        const uint32_t pixel = *static_cast<uint32_t*>(info.pixels);
        gDriver->R3DfreeSurface(surface);
        return pixel;
    }

    host::TemporaryFolder logFolder;
    CView3D view;
    CScene scene;
};

}  // namespace kelidra
