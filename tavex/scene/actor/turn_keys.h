// New keys of parts that turn along the shortest way. Between their keys they don't follow the curves of the three
// angles, from which a new key takes its value.
#pragma once

#include <span>

class CChannel;

// Before a key is made: where the part has none yet, all three angles get one that holds what is shown there. Does
// nothing for other parameters.
void KeyTurnAsShown(const CChannel& channel, std::span<const int> frames);
void KeyTurnAsShown(const CChannel& channel, int fromFrame, int toFrame);
