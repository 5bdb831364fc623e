#include "tavex/scene/universe/for_each_object.h"

#include "tavex/scene/actor/actor.h"
#include "tavex/scene/channels/channel.h"
#include "tavex/scene/figure/figure.h"
#include "tavex/scene/universe/universe.h"

void FigureRefreshFromKeys(figure* object) {
    object->RefreshFromKeys();
}

void FigureClampKeys(figure* object) {
    object->actors.ForEach(ActorClampKeys);
}

void FigureRotationTrack(figure* object) {
    for (actor* part : object->actors) part->RotationTrack();
}

void ActorClampKeys(actor* object) {
    for (CChannel* channel : object->channels) channel->ClampKeys();
}

void ActorKeyAtCurrentFrame(actor* object) {
    object->KeyChannelsAtCurrentFrame(false);
}

void LightRefreshChannels(actor* object) {
    if (object->IsKindOf(kLightType)) object->RefreshChannels();
}

void LightReapplyAndUpdate(actor* object) {
    if (!object->IsKindOf(kLightType)) return;
    object->ReapplyChannels();
    object->UpdateTransforms();
}

void LightRotationTrack(actor* object) {
    if (object->IsKindOf(kLightType)) object->RotationTrack();
}

void LightApplyDisplaySetting(actor* object) {
    if (!object->IsKindOf(kLightType)) return;
    const bool on = object->scene && object->scene->display.lightDisplay;
    if (on) object->SetChangedForDisplay(true);
    object->SetVisible(on);
}
