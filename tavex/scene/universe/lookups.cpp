#include "tavex/scene/universe/lookups.h"

#include "tavex/base/alert_hook.h"
#include "tavex/scene/actor/actor.h"
#include "tavex/scene/figure/clothes.h"
#include "tavex/scene/figure/figure.h"
#include "tavex/scene/props/camera.h"
#include "tavex/scene/scene_listener.h"
#include "tavex/scene/universe/universe.h"

std::string_view BaseName(std::string_view name) {
    return name.substr(0, name.rfind(':'));
}

bool IsPlainActor(const actor* object) {
    return object && !object->IsKindOf(kLightType) && !object->IsKindOf(kCameraType);
}

bool FollowsParts(const camera& view) {
    const CUniverse* const scene = view.scene;
    if (!scene) return false;
    const camera* const followers[] = {scene->posingCamera, scene->faceCamera, scene->rHandCamera, scene->lHandCamera};
    return std::ranges::count(followers, &view);
}

actor* PartToFollow(const camera& view, actor* parent) {
    return parent && parent->figure && FollowsParts(view) ? parent : nullptr;
}

std::string IncrementNameSuffix(std::string_view name) {
    std::string_view base = BaseName(name);
    const std::string_view figureNumber = name.substr(base.size());

    // The number behind the last blank or underscore, when there is one.
    std::string separator = " ";
    int number = 1;
    const size_t place = base.size() < 2 ? std::string::npos : base.find_last_of(" _", base.size() - 2);
    if (place != std::string::npos) {
        separator = base[place];
        const std::string_view tail = base.substr(place + 1);
        if (tail.size() < 10 && tail.find_first_not_of("0123456789") == std::string::npos) {
            number = std::atoi(std::string(tail).c_str()) + 1;
            base = base.substr(0, place);
        }
    }
    return std::string(base) + separator + std::to_string(number) + std::string(figureNumber);
}

std::string StripNumberSuffix(std::string name) {
    const size_t separator = name.find_last_of("_ ");
    if (separator == std::string::npos || separator == 0 || separator + 1 == name.size()) return name;
    const bool isNumber = std::all_of(name.begin() + ptrdiff_t(separator) + 1, name.end(),
                                      [](unsigned char c) { return c >= '0' && c <= '9'; });
    if (isNumber) name.resize(separator);
    return name;
}

namespace {

constexpr size_t kLongestName = 31;

// A long name loses the end of its base, not the number that makes it unique.
void Increment(std::string& name) {
    name = IncrementNameSuffix(name);
    if (name.size() <= kLongestName) return;
    const size_t excess = name.size() - kLongestName;
    name.erase(BaseName(name).find_last_of(" _") - excess, excess);
}

// True when the object had a name of the other, which keeps it.
template <typename Named>
bool CountOn(Named& object, const Named& other) {
    const bool looksSame = !object.displayName.empty() && object.displayName == other.displayName;
    const bool isSame = object.internalName == other.internalName;
    if (looksSame) Increment(object.displayName);
    if (isSame) Increment(object.internalName);
    return looksSame || isSame;
}

void TellThatNamesChanged() {
    constexpr int32_t kNamesNumbered = 28;
    ShowMessage(kNamesNumbered);
}

actor* FindByBaseName(const PointerListOf<actor>& list, std::string_view base) {
    return list.Find([&](const actor* object) { return BaseName(object->internalName) == base; });
}

}  // namespace

std::string FreeName(std::string_view name, const std::function<bool(const std::string& name)>& isTaken) {
    std::string free(name.substr(0, kLongestName));
    while (isTaken(free)) Increment(free);
    return free;
}

std::string FreeChannelName(actor& owner, std::string_view name) {
    return FreeName(name, [&](const std::string& taken) {
        return owner.FindChannelByDisplayName(taken) || owner.FindChannelByName(taken);
    });
}

// A loose prop that the user has called "head" is not taken for the head of the figure.
actor* CUniverse::FindActor(std::string_view name) const {
    const std::string_view base = BaseName(name);
    actor* found = FindByBaseName(actors, base);
    if (currentFigure && (!found || found->IsKindOf(kAnyProp))) {
        actor* part = FindByBaseName(currentFigure->actors, base);
        if (part && (!found || !part->IsKindOf(kAnyProp))) found = part;
    }
    for (auto it = figures.begin(); !found && it != figures.end(); ++it) found = FindByBaseName((*it)->actors, base);
    return found;
}

actor* CUniverse::FindActorByDisplayName(std::string_view name) const {
    const auto matches = [&](const actor* object) { return object->displayName == name; };
    actor* found = actors.Find(matches);
    return found || !currentFigure ? found : currentFigure->actors.Find(matches);
}

actor* FindForCurrentFigure(const CUniverse& scene, std::string_view name) {
    for (const figure* object : ForWhom(scene, Whom::Both).figures)
        if (actor* part = object->PartNamed(BaseName(name))) return part;
    return FindByBaseName(scene.actors, BaseName(name));
}

figure* CUniverse::FindFigure(std::string_view name) const {
    return figures.Find([&](const figure* object) { return object->displayName == name; });
}

figure* CUniverse::FindFigureBySecondName(std::string_view internalName) const {
    return figures.Find([&](const figure* object) { return object->internalName == internalName; });
}

// The names of body parts count within their figure, also while it is being read; everything else is one of a kind.
void CUniverse::MakeActorNameUnique(actor* object, bool warn) {
    const auto isPart = [](const actor* other) {
        return !other->IsKindOf(kAnyProp) && !other->IsKindOf(kCameraType) && !other->IsKindOf(kLightType);
    };
    const bool belongsToFigure = isPart(object) && (object->figure || !actors.Contains(object));
    if (object->IsKindOf(kAnyProp) && object->HasBaseName("BODY")) Increment(object->internalName);  // of no figure
    bool changedAny = false;
    for (bool changed = true; changed; changedAny |= changed) {
        changed = false;
        ForEachActor([&](const actor* other) {
            if (other == object || object->internalName.empty() || other->internalName.empty()) return;
            const bool countsWithin = belongsToFigure || (other->figure && (object->figure || isPart(other)));
            if (countsWithin && (!object->figure || object->figure != other->figure)) return;

            changed |= CountOn(*object, *other);
        });
    }
    if (changedAny && warn) TellThatNamesChanged();
}

void CUniverse::MakeActorNamesUnique() {
    ForEachActor([&](actor* object) { MakeActorNameUnique(object, false); });
}

// Among figures: an actor may have the name of one, whichever had it first.
void CUniverse::MakeFigureNameUnique(figure* object, bool warn) {
    bool changedAny = false;
    for (bool changed = true; changed; changedAny |= changed) {
        changed = false;
        figures.ForEach([&](const figure* other) {
            if (other == object || object->internalName.empty() || other->internalName.empty()) return;
            changed |= CountOn(*object, *other);
        });
    }
    if (changedAny && warn) TellThatNamesChanged();
}
