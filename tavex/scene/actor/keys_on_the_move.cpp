#include "tavex/scene/actor/keys_on_the_move.h"

#include <algorithm>

#include "tavex/scene/actor/actor.h"
#include "tavex/scene/actor/turn_keys.h"
#include "tavex/scene/channels/channel.h"

KeysOnTheMove::KeysOnTheMove(std::span<CChannel* const> channels, int fromFrame, int toFrame)
    : fromFrame(fromFrame), toFrame(toFrame) {
    const auto add = [](std::vector<Track>& all, CChannel* channel, bool isAngle) {
        const auto keys = channel->track->Keys();
        all.push_back({channel, {keys.begin(), keys.end()}, isAngle});
    };
    const auto isIn = [](const std::vector<Track>& all, const CChannel* channel) {
        return std::ranges::any_of(all, [&](const Track& each) { return each.channel->track == channel->track; });
    };
    for (CChannel* channel : channels) add(moved, channel, false);
    for (Track& each : moved) {
        if (!each.channel->owner || !(each.channel->track->flags & kQuaternionTrack)) continue;
        for (CChannel* angle : each.channel->owner->RotationOrder().channels) {
            if (!angle || isIn(moved, angle)) continue;
            each.isAngle = true;
            if (!isIn(others, angle)) add(others, angle, true);
        }
    }
}

void KeysOnTheMove::MoveBy(int offset, bool keepsSource) {
    const auto takeBack = [](const std::vector<Track>& all) {
        for (const Track& each : all) each.channel->track->SetKeys(each.keys);
    };
    takeBack(moved);
    takeBack(others);
    if (offset == 0) return;

    for (const Track& each : moved) {
        if (!each.isAngle) continue;
        std::vector<int> frames;
        for (const KeyRecord& key : each.keys)
            if (key.frame >= fromFrame && key.frame <= toFrame) frames.push_back(key.frame + offset);
        if (!frames.empty()) KeyTurnAsShown(*each.channel, frames);
    }
    takeBack(moved);
    for (const Track& each : moved) each.channel->MoveKeys(fromFrame, toFrame, offset, keepsSource);
}
