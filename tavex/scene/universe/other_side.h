// The other side of the body takes over values and joints.
#pragma once

class CChannel;
class actor;

void ChannelCopyValue(CChannel* source, CChannel* target, float factor);  // while Alt is held, limits, too
void ActorMirrorJoints(const actor* from, actor* to);                     // for the other side of the body
