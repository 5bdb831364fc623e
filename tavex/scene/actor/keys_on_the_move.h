// Keys of some parameters that are moved or copied in time. Where parts turn along the shortest way and single angles
// arrive, the others get keys there that hold what is shown.
#pragma once

#include <span>
#include <vector>

#include "tavex/scene/channels/key_track.h"

class CChannel;

class KeysOnTheMove {
  public:
    KeysOnTheMove(std::span<CChannel* const> channels, int fromFrame, int toFrame);
    // Always from where they were at first.
    void MoveBy(int offset, bool keepsSource);

  private:
    struct Track {
        CChannel* channel;
        std::vector<KeyRecord> keys;
        bool isAngle;  // that arrives without the others
    };
    std::vector<Track> moved, others;
    int fromFrame, toFrame;
};
