#include "kelidra/shell/gadgets/screenshots.h"

#include "kelidra/engine/files/message_boxes.h"
#include "kelidra/engine/scene/scene.h"
#include "kelidra/engine/scene/view3d.h"
#include "platform/files.h"
#include "platform/ui.h"

namespace kelidra {
namespace {

constexpr int kScreenshotKey = host::VK_F1 + 10;  // F11

}  // namespace

CScreenshotGadget::CScreenshotGadget(CGadgetManager* manager, CScene& scene) : CGadget(manager), scene(scene) {
    wantsKeys = true;
}

void CScreenshotGadget::KeyUp(int key, int, int) {
    if (key != kScreenshotKey || !scene.view) return;
    const std::string path = scene.dataFolder + "img" + std::to_string(taken++) + ".tga";
    if (!scene.view->GrabScreen(path))
        ShowWarning({"Cannot write the picture", path, host::WhyNotWritten(host::GetLastError())});
}

CScreenshotGadget* CreateScreenshotGadget(CGadgetManager& manager, CScene& scene) {
    auto* gadget = new CScreenshotGadget(&manager, scene);
    gadget->Activate();
    return gadget;
}

}  // namespace kelidra
