#include "tavex/scene/channels/value_operations.h"

#include "tavex/scene/actor/actor.h"
#include "tavex/scene/channels/channel.h"
#include "tavex/scene/figure/figure.h"
#include "tavex/scene/globals.h"
#include "tavex/scene/universe/universe.h"

namespace {

constexpr size_t kNameLength = 31;

// The figure's own actors go before those of the same name elsewhere.
actor* FindSourceActor(CUniverse* scene, std::string_view figureName, std::string_view name) {
    figure* owner = figureName.empty() ? nullptr : scene->FindFigureBySecondName(figureName);
    if (!owner && !figureName.empty()) owner = scene->FindFigure(figureName);
    if (owner) {
        if (actor* part = owner->actors.Find([&](actor* a) { return a->HasBaseName(name); })) return part;
        if (actor* part = owner->actors.Find([&](actor* a) { return a->displayName == name; })) return part;
    }
    actor* found = scene->FindActor(name);
    return found ? found : scene->FindActorByDisplayName(name);
}

}  // namespace

CValueOp::CValueOp(ObjectTypeCode newTypeCode, CUniverse* newScene, CSceneListener* newListener) {
    typeCode = newTypeCode;
    scene = newScene;
    listener = newListener;
}

float CValueOp::Apply(float value) {
    if (!source && !channelName.empty()) Resolve(figureName, actorName, channelName);
    if (!source || isApplying) return value;
    const Restoring applying(isApplying, true);
    return Op(value, source->GetValue());
}

float CValueOp::Op(float value, float sourceValue) const {
    switch (typeCode) {
        case kValueOpPlus: return value + sourceValue;
        case kValueOpMinus: return value - sourceValue;
        case kValueOpTimes: return value * sourceValue;
        case kValueOpDivideBy: return value / sourceValue;
        case kValueOpDivideInto: return sourceValue / value;
        default: return value + sourceValue * delta;
    }
}

void CValueOp::SetSource(CChannel* newSource) {
    if (source) source->DropDependent(this);
    source = newSource;
    if (!source) return;
    source->AddDependent(this);
    channelName = source->internalName;
    actorName = source->owner ? source->owner->internalName : "";
    figureName = source->owner && source->owner->figure ? source->owner->figure->internalName : "";
}

void CValueOp::Resolve(std::string_view figure, std::string_view actorToFind, std::string_view channelToFind) {
    if (!scene || actorToFind.empty() || channelToFind.empty()) return;
    SetSource(nullptr);
    figureName = std::string(figure.substr(0, kNameLength));
    actorName = std::string(actorToFind.substr(0, kNameLength));
    channelName = std::string(channelToFind.substr(0, kNameLength));

    actor* part = presetActor ? presetActor.Get() : FindSourceActor(scene, figureName, actorName);
    if (!part) return;
    CChannel* found = part->FindChannelByName(channelName);
    SetSource(found ? found : part->FindChannelByDisplayName(channelName));
}

// With its source the operation goes too. The channel that it belongs to then evaluates without it.
void CValueOp::DropProvider(CDependency* object) {
    const bool wasSource = object == source.Get();
    CSceneElement::DropProvider(object);
    if (!wasSource) return;
    source = nullptr;
    if (channel) channel->RemoveValueOp(this);
}
