// The dials of a hand: handGrasp, thumbGrasp and handSpread (0x80038 to 0x8003A) pose all finger joints below it.
//
// They are relative: while a dial is dragged, its movement is handed on to the joints' own channels; then it returns
// to 0. The pose itself is kept by the joints.
#pragma once

#include "tavex/scene/channels/channel.h"

class CHandChannel : public CChannel {
  public:
    using CChannel::CChannel;
    void Init(std::string_view name, int group, int channelId, actor* owner, int flags) override;
    void Apply(float weight) override;
};
