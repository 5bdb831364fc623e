#include "tavex/fileformat/whole_reading.h"

#include <unordered_set>

#include "platform/files.h"
#include "tavex/base/alert_hook.h"
#include "tavex/base/enough_memory.h"
#include "tavex/scene/actor/actor.h"
#include "tavex/scene/anim_controller.h"
#include "tavex/scene/figure/figure.h"
#include "tavex/scene/geometry/geometry_store.h"
#include "tavex/scene/globals.h"
#include "tavex/scene/props/camera.h"
#include "tavex/scene/universe/universe.h"

namespace {

// Who stands in the scene, and what is chosen there.
class Present {
  public:
    explicit Present(CUniverse& scene) : scene(scene), figures(scene.figures.begin(), scene.figures.end()) {
        scene.ForEachActor([&](actor* object) { actors.insert(object); });
    }

    void SendOthersAway() {
        const Restoring quiet(gBatchUpdate, true);
        SendAway(scene.figures, figures);
        for (figure* object : scene.figures) SendAway(object->actors, actors);
        SendAway(scene.actors, actors);
        gGeometryCache.PurgeUnused();

        scene.animController->SetFrameCount(frameCount, false, false);
        scene.animController->SetCurrentFrame(frame, false, true);
        scene.figureCounter = figureCounter;
        scene.rootActor = rootActor;
        scene.currentCamera = currentCamera;
        scene.SetCurrentFigure(currentFigure, Tools::Stay);
        scene.SelectActor(currentActor, Tools::Stay);
    }

  private:
    // Without a list of them, for which there may be no memory.
    template <typename Objects>
    static void SendAway(Objects& objects, const auto& present) {
        while (auto* other = objects.Find([&](const auto* each) { return !present.contains(each); })) delete other;
    }

    CUniverse& scene;
    const std::unordered_set<const figure*> figures;
    std::unordered_set<const actor*> actors;
    const int32_t figureCounter = scene.figureCounter, frameCount = scene.animController->FrameCount();
    const float frame = scene.animController->CurrentFrame();
    const ObjectRef<actor> rootActor = scene.rootActor, currentActor{scene.currentActor.Get()};
    const ObjectRef<camera> currentCamera = scene.currentCamera;
    const ObjectRef<figure> currentFigure{scene.currentFigure.Get()};
};

}  // namespace

bool ReadWhollyOrNot(CUniverse& scene, const std::string& path, const std::function<void()>& read) {
    Present before(scene);
    if (EnoughMemoryFor(read, [&] { before.SendOthersAway(); })) return true;
    ShowNotOpened(path, host::WhyNotRead(host::ERROR_NOT_ENOUGH_MEMORY));
    return false;
}
