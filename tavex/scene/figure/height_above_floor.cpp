#include "tavex/scene/figure/height_above_floor.h"

#include "tavex/scene/actor/actor.h"
#include "tavex/scene/actor/all_keys.h"
#include "tavex/scene/anim_controller.h"
#include "tavex/scene/channels/channel.h"
#include "tavex/scene/figure/body_parts.h"
#include "tavex/scene/figure/figure.h"
#include "tavex/scene/figure/restoring.h"
#include "tavex/scene/globals.h"
#include "tavex/scene/universe/scene_state.h"
#include "tavex/scene/universe/universe.h"

void FigureRaise(figure* object, float up) {
    actor* const body = object->PartNamed("BODY");
    if (body && !body->IsLocked()) ActorMoveAtAllKeys(body, body->DialsForWay({0, up, 0}));
}

float FigureLowestPointAtRest(figure* object) {
    SceneState present(*object->scene);
    FigureResetOrigin(object);
    object->scene->UpdateFigure(object);
    object->SolveChains();
    const float lowest = object->LowestPoint();
    present.PutBack();
    object->scene->UpdateFigure(object);
    object->SolveChains();
    return lowest;
}

void FigureRaiseAtRest(figure* object, float up) {
    actor* const body = object->PartNamed("BODY");
    if (!body) return;
    const Vector3 way = body->DialsForWay({0, up, 0});
    for (int axis = 0; axis < 3; ++axis)
        if (CChannel* const place = body->FindChannelById(kTranslateXId + axis))
            place->SetStoredValue(place->initValue + way[axis]);
}

// How far the poses at these frames lift a figure of that height above where it stands when it is restored.
static std::vector<float> LiftsWithHeight(figure& person, float heads, const std::vector<int>& frames) {
    CUniverse& scene = *person.scene;
    CAnimController& time = *scene.animController;
    const float frameBefore = time.CurrentFrame();
    SceneState present(scene);
    if (heads != person.canonType) {
        person.canonType = heads;
        person.ApplyCanonType(person.CanonTypeCommand());
    }
    const auto lowestPoints = [&](auto restore) {
        std::vector<float> lowest;
        for (const int frame : frames) {
            time.SetCurrentFrame(float(frame), false, false);
            restore();
            scene.UpdateFigure(&person);
            lowest.push_back(person.LowestPoint());
        }
        return lowest;
    };
    std::vector<float> lifts = lowestPoints([&] { ActorReapplyAndRefresh(person.root); });
    const std::vector<float> atRest = lowestPoints([&] { FigureResetOrigin(&person); });
    std::ranges::transform(lifts, atRest, lifts.begin(), std::minus());
    time.SetCurrentFrame(frameBefore, false, false);
    present.PutBack();
    scene.UpdateFigure(&person);
    return lifts;
}

void FigureLiftLike(figure* object, float heads, int fromFrame, int toFrame) {
    actor* const trunk = TrunkOf(*object);
    CChannel* const height = trunk ? trunk->FindChannelById(kTranslateYId) : nullptr;
    if (heads == object->canonType || !height || trunk->IsLocked()) return;
    std::vector<int> frames;
    if (height->track->IsStatic()) frames = {int(object->scene->animController->CurrentFrame())};
    for (const KeyRecord& key : height->track->Keys())
        if (!height->track->IsStatic() && key.frame >= fromFrame && key.frame <= toFrame) frames.push_back(key.frame);

    const Restoring quiet(gBatchUpdate, true);
    const std::vector<float> wanted = LiftsWithHeight(*object, heads, frames),
                             present = LiftsWithHeight(*object, object->canonType, frames);
    for (size_t i = 0; i < frames.size(); ++i) {
        const Vector3 missing = trunk->DialsForWay({0, wanted[i] - present[i], 0});
        for (int axis = 0; axis < 3; ++axis) {
            CChannel* const place = missing[axis] == 0 ? nullptr : trunk->FindChannelById(kTranslateXId + axis);
            if (place) place->SetValueAtFrame(place->ValueAtFrame(float(frames[i])) + missing[axis], frames[i]);
        }
    }
}
