// Changes the keys of a part or of one of its parameters at many frames at once.
#pragma once

#include <functional>
#include <set>

#include "tavex/base/math_types.h"

class CChannel;
class actor;

void ChannelChangeValues(CChannel* object, const std::function<float(float)>& change);  // of all frames, locked or not

// What hangs on a part counts its place from the ground. The joint of another build is elsewhere, and it goes along.
void ActorMoveAtAllKeys(actor* object, const Vector3& way);
void ActorKeyRange(actor* object, int fromFrame, int toFrame);    // every frame, which changes no motion
void ActorDropKeysBehind(actor* object, int lastFrame);           // what was on the way to them goes as far as it came
void ActorKeyFrames(const actor* object, std::set<int>& frames);  // adds those at which it has keys
