#include "tavex/scene/actor/all_keys.h"

#include "tavex/scene/actor/actor.h"
#include "tavex/scene/actor/turn_keys.h"
#include "tavex/scene/anim_controller.h"
#include "tavex/scene/channels/channel.h"
#include "tavex/scene/universe/universe.h"

void ChannelChangeValues(CChannel* object, const std::function<float(float)>& change) {
    object->staticValue = change(object->staticValue);
    for (int i = 0; i < object->track->KeyCount(); ++i) {
        float& value = object->track->KeyAt(i)->value;
        value = change(value);
    }
    object->InvalidateSpline();
    object->owner->MarkChanged();
    object->owner->Invalidate();
}

void ActorMoveAtAllKeys(actor* object, const Vector3& way) {
    for (int axis = 0; axis < 3; ++axis) {
        CChannel* const channel = way[axis] == 0 ? nullptr : object->FindChannelById(kTranslateXId + axis);
        if (channel) ChannelChangeValues(channel, [&](float value) { return value + way[axis]; });
    }
}

static void AddKeysOnTheWay(actor* object, int fromFrame, int toFrame, auto isConcerned) {
    for (CChannel* channel : object->channels) {
        if (!isConcerned(*channel->track)) continue;
        KeyTurnAsShown(*channel, fromFrame, toFrame);
        channel->track->AddKeysInRange(fromFrame, toFrame);
    }
    object->Invalidate();
}

void ActorKeyRange(actor* object, int fromFrame, int toFrame) {
    fromFrame = std::max(fromFrame, 0);
    toFrame = std::min(toFrame, object->scene->animController->LastFrame());
    if (fromFrame <= toFrame) AddKeysOnTheWay(object, fromFrame, toFrame, [](const CKeyTrack&) { return true; });
}

void ActorDropKeysBehind(actor* object, int lastFrame) {
    const auto goesOn = [lastFrame](const CKeyTrack& track) { return track.Keys().back().frame > lastFrame; };
    const bool turnsOn = object->channels.Find(
        [&](const CChannel* channel) { return channel->track->flags & kQuaternionTrack && goesOn(*channel->track); });
    AddKeysOnTheWay(object, lastFrame, lastFrame, [&](const CKeyTrack& track) {
        if (track.flags & kQuaternionTrack) return turnsOn && track.KeyCount() > 1;
        const int before = track.KeyIndexAtOrBefore(lastFrame);
        return goesOn(track) && before >= 0 && track.ValueAt(float(lastFrame)) != track.KeyAt(before)->value;
    });
    for (CChannel* channel : object->channels) channel->track->DeleteKeysInRange(lastFrame + 1, INT32_MAX);
}

void ActorKeyFrames(const actor* object, std::set<int>& frames) {
    for (const CChannel* channel : object->channels)
        for (const KeyRecord& key : channel->track->Keys()) frames.insert(key.frame);
}
