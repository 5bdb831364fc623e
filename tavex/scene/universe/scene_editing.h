// What the document's commands do to every actor, light or figure at once, and how much memory they need. Most take one
// object, for use in a walk over a list: scene->figures.ForEach(FigureRotationTrack).
#pragma once

#include <climits>
#include <cstdint>
#include <functional>
#include <set>

#include "tavex/base/math_types.h"

class CChannel;
class CUniverse;
class actor;
class figure;

void FigureRefreshFromKeys(figure* object);
void FigureResetOrigin(figure* object);  // every channel returns to its stored value, the root to its place
// The body turns about the abdomen. Where a frame turns it already, its centre stays: the figure would jump there.
void FigureCentreBody(figure* object);
void FigureRaise(figure* object, float up);     // at every frame, so that it moves as before
float FigureLowestPointAtRest(figure* object);  // when it is restored, which it is in passing
// Each pose from one frame to the other comes to have the figure as far above the floor as it has one of that many
// heads. The body stays, the trunk moves. Limbs must not be held by inverse kinematics.
void FigureLiftLike(figure* object, float heads, int fromFrame = 0, int toFrame = INT_MAX);
// Clothes hang where their wearer does: what changes its size changes theirs.
void FigureTakeClothesAlong(figure* wearer);
void FigureShow(figure* wearer, bool on);  // and the clothes
// What comes next is meant for whoever a garment was taken off, or else for the first figure that is shown.
figure* FigureNext(const CUniverse& scene, figure* wearer);
void FigureClampKeys(figure* object);
void FigureRotationTrack(figure* object);
void FigureSolveChains(figure* object);

void ChannelChangeValues(CChannel* object, const std::function<float(float)>& change);  // of all frames, locked or not
void ChannelCopyValue(CChannel* source, CChannel* target, float factor);  // while Alt is held, limits, too

void ActorReapplyAndRefresh(actor* object);
// What hangs on a part counts its place from the ground. The joint of another build is elsewhere, and it goes along.
void ActorMoveAtAllKeys(actor* object, const Vector3& way);
void ActorKeepAim(actor* object);                      // its own dials take the direction in which it points
void ActorMirrorJoints(const actor* from, actor* to);  // for the other side of the body
void ActorStopPointing(actor* object);                 // what is no body part goes on looking where it did
void ActorClampKeys(actor* object);
void ActorKeyAtCurrentFrame(actor* object);
void ActorKeyRange(actor* object, int fromFrame, int toFrame);    // every frame, which changes no motion
void ActorDropKeysBehind(actor* object, int lastFrame);           // what was on the way to them goes as far as it came
void ActorKeyFrames(const actor* object, std::set<int>& frames);  // adds those at which it has keys

// These pass over everything that is no light.
void LightRefreshChannels(actor* object);
void LightReapplyAndUpdate(actor* object);
void LightRotationTrack(actor* object);
void LightApplyDisplaySetting(actor* object);

// Bytes that adding a built-in figure takes, by the number of its command.
int32_t BuiltInFigureMemory(int command);
// Tells the user when there is too little.
bool CheckFreeMemory(int32_t bytes);
