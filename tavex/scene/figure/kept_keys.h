// Gives a figure its keys back at the end of a block that poses it in passing.
#pragma once

#include <vector>

#include "tavex/scene/actor/actor.h"
#include "tavex/scene/channels/channel.h"
#include "tavex/scene/figure/figure.h"

class KeptKeys {
  public:
    explicit KeptKeys(const figure& person) {
        for (const actor* part : person.actors)
            for (CChannel* channel : part->channels)
                kept.push_back({ObjectRef<CChannel>(channel), *channel->track, channel->staticValue});
    }
    KeptKeys(const KeptKeys&) = delete;
    void Forget() { kept.clear(); }  // what has been posed stays
    ~KeptKeys() {
        for (const Kept& before : kept) {
            if (!before.channel) continue;
            *before.channel->track = before.track;
            before.channel->staticValue = before.staticValue;
            before.channel->cacheFirstFrame = -1;
            before.channel->owner->MarkChanged();
            before.channel->owner->Invalidate();
        }
    }

  private:
    struct Kept {
        ObjectRef<CChannel> channel;
        CKeyTrack track;
        float staticValue;
    };
    std::vector<Kept> kept;
};
