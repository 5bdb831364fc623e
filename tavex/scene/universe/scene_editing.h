// What the document's commands do to every actor, light or figure at once, and how much memory they need. Most take one
// object, for use in a walk over a list: scene->figures.ForEach(FigureRotationTrack).
#pragma once

#include <climits>
#include <cstdint>
#include <functional>
#include <set>
#include <utility>
#include <vector>

#include "tavex/base/math_types.h"

class CChannel;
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
void FigureClampKeys(figure* object);
void FigureRotationTrack(figure* object);
void FigureSolveChains(figure* object);

void ChannelChangeValues(CChannel* object, const std::function<float(float)>& change);  // of all frames, locked or not

void ActorReapplyAndRefresh(actor* object);
void ActorHangOn(actor* object, actor* parent);  // in its own size, whatever the size of that
void ActorKeepSize(actor* object, const Vector3& sizeOfOldHolder);
// What hangs on a part counts its place from the ground. The joint of another build is elsewhere, and it goes along.
void ActorMoveAtAllKeys(actor* object, const Vector3& way);
// What a reset brings back is of the same size under a new parent, and what a hand holds stays as large as it is. The
// answer is by how much the dials change for it.
Vector3 ActorKeepStoredSize(actor* object, const Vector3& sizeOfOldHolder);

// Hands and feet that rest on somebody else. They keep their size when that one changes, or another takes the place.
class HandsOfOthers {
  public:
    explicit HandsOfOthers(const figure& holder);
    void KeepSizeOn(const figure& holder) const;

  private:
    std::vector<std::pair<actor*, Vector3>> sizesOfHolder;
};

// By how much a part's own dials enlarge it. Hats and other props that are worn fit it only when they are larger by as
// much. What a hand holds has its own size, and the answer is 1.
float SizeForWorn(actor& part);
void ActorGrow(actor* object, float factor);  // for good

// The props that a figure wears. They fit when its proportions have changed.
class WornProps {
  public:
    explicit WornProps(const figure& wearer);
    void Fit() const;

  private:
    std::vector<std::pair<actor*, float>> sizesOfPart;
};

void ActorKeepAim(actor* object);       // its own dials take the direction in which it points
void ActorStopPointing(actor* object);  // what is no body part goes on looking where it did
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
