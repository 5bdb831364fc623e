// The keys of channels as they were, for whoever poses a figure in passing.
#pragma once

#include <utility>
#include <vector>

#include "tavex/scene/actor/actor.h"
#include "tavex/scene/channels/channel.h"
#include "tavex/scene/figure/figure.h"

struct ChannelKeys {
    explicit ChannelKeys(CChannel& channel)
        : channel(&channel), track(*channel.track), staticValue(channel.staticValue) {}

    void PutBack() const {
        if (!channel) return;
        *channel->track = track;
        channel->staticValue = staticValue;
        TellThatReplaced(*channel);
    }
    static void TellThatReplaced(CChannel& channel) {
        channel.cacheFirstFrame = -1;
        if (!channel.owner) return;
        channel.owner->MarkChanged();
        channel.owner->Invalidate();
    }

    ObjectRef<CChannel> channel;  // null when it has gone since
    CKeyTrack track;
    float staticValue;
};

inline void KeepKeysOf(const actor& part, std::vector<ChannelKeys>& in) {
    for (CChannel* channel : part.channels) in.emplace_back(*channel);
}

// Gives a figure its keys back at the end of a block.
class KeptKeys {
  public:
    explicit KeptKeys(const figure& person) {
        for (const actor* part : person.actors) KeepKeysOf(*part, kept);
    }
    KeptKeys(const KeptKeys&) = delete;
    void Forget() { kept.clear(); }  // what has been posed stays
    ~KeptKeys() {
        for (const ChannelKeys& before : kept) before.PutBack();
    }

  private:
    std::vector<ChannelKeys> kept;
};
