// New keys of parts that turn.
#pragma once

#include <span>

class actor;
class CChannel;

// Before a key is made. Between their keys, parts that turn along the shortest way don't follow the curves of the three
// angles, from which a new key takes its value: where such a part has none yet, all three get one that holds what is
// shown there. Does nothing for other parameters.
void KeyTurnAsShown(const CChannel& channel, std::span<const int> frames);
void KeyTurnAsShown(const CChannel& channel, int fromFrame, int toFrame);

// After a key was made at the current frame: the same turn can be told by other angles, and a part that goes far from
// those of one key to those of the next spins on the way. It gets the ones with the shortest way to both neighbours,
// unless the present ones are about as near.
void TurnTheShorterWay(actor& part);
