// Which actors and channels pass a filter.

#include "tavex/scene/actor/actor.h"
#include "tavex/scene/channels/channel.h"
#include "tavex/scene/figure/figure.h"
#include "tavex/scene/universe/hierarchy_tree.h"
#include "tavex/scene/universe/universe.h"

bool CActorFilter::AcceptsActor(const actor* object) const {
    const actor* universe = object->scene ? object->scene->rootActor.Get() : nullptr;
    const bool isHidden = object->HasFlag(kActorHidden);
    const bool isFree = !object->figure && object->parent == universe;
    const bool isFigureRoot = object->figure && object->figure->root == object;
    const bool isBelow = object->parent && object != universe && !isFree && !isFigureRoot;
    const auto isOneOf = [&](auto... kinds) { return (object->IsKindOf(kinds) || ...); };

    const struct {
        uint32_t flag;
        bool needsIt;
    } rules[] = {
        {kAcceptHiddenFree, isFree && isHidden},
        {kAcceptHidden, isHidden},
        {kAcceptFreeActors, isFree},
        {kAcceptFigureRoots, isFigureRoot},
        {kAcceptAllLevels, isBelow},
        {kAcceptCameras, isOneOf(kCameraType)},
        {kAcceptLights, isOneOf(kLightType)},
        {kAcceptDeformers, isOneOf(kBasePropType, kAnyDeformerProp, kAnyZoneProp)},
        {kAcceptProps, isOneOf(kAnyProp)},
    };
    for (const auto& [flag, needsIt] : rules) {
        if (needsIt && !(word & flag)) return false;
    }
    return word & (kAcceptBodyParts | kAcceptHidden) || !object->IsKindOf(kBodyPartType);
}

bool CActorFilter::AcceptsChannel(const CChannel* channel) const {
    if (channel->IsHidden()) return false;
    if (word & kAcceptAllChannels) return true;
    if (!(word & kAcceptPoseChannels)) return false;
    for (const uint32_t kind : {kTargetGeomChannel, kRotateXChannel, kRotateYChannel, kRotateZChannel,
                                kTranslateXChannel, kTranslateYChannel, kTranslateZChannel}) {
        if (channel->IsKindOf(kind)) return true;
    }
    return false;
}
