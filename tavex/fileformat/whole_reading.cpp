#include "tavex/fileformat/whole_reading.h"

#include <unordered_set>

#include "platform/files.h"
#include "tavex/base/alert_hook.h"
#include "tavex/base/enough_memory.h"
#include "tavex/fileformat/scene_io.h"
#include "tavex/scene/actor/actor.h"
#include "tavex/scene/anim_controller.h"
#include "tavex/scene/figure/figure.h"
#include "tavex/scene/geometry/geometry_store.h"
#include "tavex/scene/globals.h"
#include "tavex/scene/props/camera.h"
#include "tavex/scene/universe/universe.h"

// Who stands in the scene, and what is chosen there.
struct Newcomers::Present {
    explicit Present(CUniverse& scene) : scene(scene), figures(scene.figures.begin(), scene.figures.end()) {
        scene.ForEachActor([&](actor* object) { actors.insert(object); });
    }

    // Without a list of them, for which there may be no memory.
    template <typename Objects>
    static void SendOthersAway(Objects& objects, const auto& present) {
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

Newcomers::Newcomers(CUniverse& scene) : before(std::make_unique<Present>(scene)) {}

Newcomers::~Newcomers() = default;

// A figure is seen by its body, whatever that wears.
bool Newcomers::LackTheirShape() const {
    const bool haveBody = before->scene.figures.GetCount() > int(before->figures.size());
    bool isAnySeen = false, isAnyMissing = false;
    before->scene.ForEachActor([&](const actor* object) {
        const bool counts =
            haveBody ? object->typeCode == kBodyPartType : object->IsKindOf(kAnyProp) && !IsDeformerPart(*object);
        if (!counts || before->actors.contains(object)) return;
        isAnySeen |= object->geometry != nullptr;
        isAnyMissing |= !object->geometry && object->geometrySourceKind != kNoGeometrySource;
    });
    return isAnyMissing && !isAnySeen;
}

void Newcomers::SendAway() {
    CUniverse& scene = before->scene;
    const Restoring quiet(gBatchUpdate, true);
    Present::SendOthersAway(scene.figures, before->figures);
    for (figure* object : scene.figures) Present::SendOthersAway(object->actors, before->actors);
    Present::SendOthersAway(scene.actors, before->actors);
    gGeometryCache.PurgeUnused();

    scene.animController->SetFrameCount(before->frameCount, false, false);
    scene.animController->SetCurrentFrame(before->frame, false, true);
    scene.figureCounter = before->figureCounter;
    scene.rootActor = before->rootActor;
    scene.currentCamera = before->currentCamera;
    scene.SetCurrentFigure(before->currentFigure, Tools::Stay);
    scene.SelectActor(before->currentActor, Tools::Stay);
}

bool ReadWhollyOrNot(CUniverse& scene, const std::string& path, const std::function<void()>& read) {
    Newcomers added(scene);
    if (EnoughMemoryFor(read, [&] { added.SendAway(); })) return true;
    ShowNotOpened(path, host::WhyNotRead(host::ERROR_NOT_ENOUGH_MEMORY));
    return false;
}
