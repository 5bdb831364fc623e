#include "tavex/scene/selection.h"

#include "tavex/scene/actor/actor.h"
#include "tavex/scene/figure/clothes.h"
#include "tavex/scene/figure/figure.h"
#include "tavex/scene/globals.h"
#include "tavex/scene/props/camera.h"
#include "tavex/scene/scene_listener.h"
#include "tavex/scene/universe/lookups.h"
#include "tavex/scene/universe/universe.h"

namespace {

bool IsBodyPart(const actor* object) {
    return object && !object->IsKindOf(kCameraType) && !object->IsKindOf(kLightType) && !object->HasBaseName("BODY");
}

// A camera that stays with a part of the figure goes along.
void TakeCameraAlong(CUniverse& scene) {
    const struct {
        camera* follower;
        const char* part;
    } followers[] = {{scene.posingCamera, "hip"},
                     {scene.faceCamera, "head"},
                     {scene.rHandCamera, "rHand"},
                     {scene.lHandCamera, "lHand"}};
    for (const auto& [follower, part] : followers) {
        if (!follower || follower != scene.currentCamera) continue;
        figure* const person = scene.currentFigure;
        actor* target = person ? WearerOf(person)->PartNamed(part) : nullptr;
        if (person && !target) return;  // it stays with the one before
        // Where it hangs is told by the choice: there is nothing new to save, and nothing for Undo.
        const auto follow = [&] {
            const Restoring<CSceneListener*> unheard(scene.listener, nullptr);
            return follower->Follow(target);
        };
        if (!follow() || !target) return;
        follower->UpdateTransforms();
        scene.Notify(cmdEvaluateRedraw);
        return;
    }
}

}  // namespace

actor* FirstChoice(const figure& person) {
    if (person.defaultPick) return person.defaultPick;
    actor* const chest = person.PartNamed("chest");
    return chest ? chest : person.root.Get();
}

actor* ChosenInFront::Get() const {
    return gCurrentScene ? find(*gCurrentScene) : nullptr;
}

void Selection::Choose(actor* element, figure* person, Tools tools) {
    const SelectionChange change = {currentActor, person != currentFigure, tools};
    currentActor = element;
    if (IsBodyPart(element)) {
        lastBodyPart = element;
        if (element->figure) lastPartName = BaseName(element->internalName);
    }
    if (change.isOtherFigure) {
        currentFigure = person;
        if (person) gCurrentFigureType = person->figureType;
        TakeCameraAlong(of);
    }
    of.sceneFlags |= kSelectionChanged;
    if (of.listener) of.listener->OnSelection(&of, change);
}

void Selection::SelectActor(actor* object, Tools tools) {
    Choose(object, object && object->figure ? object->figure : currentFigure.Get(), tools);
}

void Selection::SetCurrentFigure(figure* person, Tools tools) {
    if (person == currentFigure) return;
    actor* next = currentActor;
    if (!next || next->figure) {
        actor* const instead = person ? PartAsBefore(*person) : of.currentCamera.Get();
        if (instead || !person) next = instead;  // the parts of a new figure are still to come
    }
    Choose(next, person, tools);
}

actor* Selection::PartAsBefore(const figure& person) const {
    const bool isPart = currentActor && currentActor->figure;
    const std::string_view name = isPart ? BaseName(currentActor->internalName) : lastPartName;
    actor* const found = name.empty() ? nullptr : person.PartNamed(name);
    return found ? found : FirstChoice(person);
}

actor* Selection::LastBodyPart() const {
    if (lastBodyPart && (!lastBodyPart->figure || lastBodyPart->figure == currentFigure)) return lastBodyPart;
    actor* const found = currentFigure && !lastPartName.empty() ? currentFigure->PartNamed(lastPartName) : nullptr;
    return found || !currentFigure ? found : FirstChoice(*currentFigure);
}

void Selection::ForgetLastBodyPart() {
    lastBodyPart = nullptr;
    lastPartName.clear();
}

// ---- In scene files ----

namespace {

// The part of somebody with whom the camera stays tells it, too.
figure* FigureInView(const CUniverse& scene) {
    const actor* const place = scene.currentCamera ? scene.currentCamera->parent : nullptr;
    return place ? place->figure : nullptr;
}

}  // namespace

actor* Selection::PartThatTellsFigure() const {
    const bool isTold = !currentActor || currentActor->figure || FigureInView(of);
    const figure* const person = isTold ? nullptr : WearerOf(currentFigure);
    return person ? person->defaultPick.Get() : nullptr;
}

// Older files name nobody: then it is the last figure that is no clothing.
void Selection::FindFigureAtWork(bool isAdded) {
    figure* person = currentActor ? currentActor->figure : nullptr;
    if (!person && !isAdded) person = FigureInView(of);
    Choose(currentActor, person ? person : WearerOf(currentFigure), Tools::Stay);
}

// ---- For a while ----

Selection::StandIn::StandIn(CUniverse& scene, figure* person) : selection(scene), chosen(scene.currentFigure) {
    selection.currentFigure = person;
}

Selection::StandIn::~StandIn() {
    selection.currentFigure = chosen.Get();
}
