// The pass over a keyed walk that puts the figure on the ground and keeps each foot in its place while it pushes.

#include <algorithm>
#include <cmath>

#include "tavex/base/safe_numbers.h"
#include "tavex/base/vectors_and_matrices.h"
#include "tavex/scene/actor/actor.h"
#include "tavex/scene/channels/channel.h"
#include "tavex/scene/figure/figure.h"
#include "tavex/scene/services.h"
#include "tavex/ui/walk/walk_run.h"

namespace {

struct Foot {
    actor* part = nullptr;
    std::vector<Vector3> keyed;  // its translations in each frame of the range, before any was pinned
    bool isPlanted = false;
    Vector3 saved;
    float fade = 1;

    // The ball of the foot, which stays on the ground while the heel rises.
    Vector3 Position() const { return MatrixTransformPoint(part->endPoint, part->displayMatrix); }
    float Lowest() const { return part->WorldBounds().minimum.y; }
};
using Feet = std::array<Foot, 2>;

void MoveActorBy(actor& object, const Vector3& way) {
    object.MoveInWorld(way);
    object.UpdateTransforms();
}

// No foot is below the ground, and a planted one is on it.
void PlantFeet(const Feet& feet, bool isWalk) {
    constexpr float kNear = 0.0001f;
    const float lowest[] = {feet[0].Lowest(), feet[1].Lowest()};
    if (!isWalk && lowest[0] > kNear && lowest[1] > kNear) return;
    for (size_t side = 0; side < 2; ++side)
        if (lowest[side] < -kNear || (feet[side].isPlanted && lowest[side] > kNear))
            MoveActorBy(*feet[side].part, {0, -lowest[side], 0});
}

// A foot that moves back stays where it was; when it leaves, that hold fades out over four frames.
void PinFoot(Foot& foot, size_t index, bool isWalk) {
    constexpr float kFadingStep = 0.2f;
    if (foot.keyed[index].z >= foot.keyed[index - 1].z) {
        if (std::exchange(foot.isPlanted, false)) foot.fade = 1;
        foot.fade = std::max(foot.fade - kFadingStep, 0.0f);
        const Vector3 back = (foot.saved - foot.Position()) * foot.fade;
        MoveActorBy(*foot.part, {back.x, 0, back.z});
    } else if (isWalk || foot.keyed[index].y < 0) {
        foot.isPlanted = true;
        MoveActorBy(*foot.part, foot.saved - foot.Position());
    }
}

}  // namespace

bool CWalkGenerator::LockFeet(const Run& run) const {
    constexpr float kAhead = 0.02f, kMostFlightOfWalk = 0.1f, kShareOfFoot = 0.2f;
    const int length = run.last - run.first + 1;
    if (length < 2) return true;
    Feet pair;
    for (size_t side = 0; side < 2; ++side) {
        pair[side].part = run.feet[side];
        pair[side].keyed.resize(size_t(length));
        for (int i = 0; i < length; ++i)
            for (size_t axis = 0; axis < 3; ++axis)
                pair[side].keyed[size_t(i)][axis] =
                    driven[size_t(feet[side][axis])].channel->track->ValueAt(float(run.first + i));
    }

    const int cycleFrames = std::clamp(ToInt(frameRate * run.duration), 1, length);
    int flying = 0;
    float lowest = kLargestValue;
    for (int i = 0; i < cycleFrames; ++i) {
        flying += pair[0].keyed[size_t(i)].z > kAhead && pair[1].keyed[size_t(i)].z > kAhead;
        run.GoTo(run.first + i);
        run.scene.UpdateFigure(walker);
        lowest = std::min({lowest, pair[0].Lowest(), pair[1].Lowest()});
    }
    const bool isWalk = float(flying) <= kMostFlightOfWalk * float(cycleFrames);

    // Feet that would hang in the air, or stand deep in the ground, lower or raise the figure. The knees do the rest.
    const BoundingBox box = pair[0].part->WorldBounds();
    const float tolerance = kShareOfFoot * Length(box.maximum - box.minimum);
    const float offset = std::abs(lowest) >= tolerance ? lowest + tolerance : 0;
    actor* lowered = offset < 0 ? walker->PartNamed("hip") : walker->root.Get();

    for (size_t i = 0; i < size_t(length); ++i) {
        if (!GoesOn(length + int(i), 2 * length)) return false;
        run.GoTo(run.first + int(i));
        if (lowered && offset != 0) lowered->MoveInWorld({0, -offset, 0});
        run.scene.UpdateFigure(walker);
        PlantFeet(pair, isWalk);
        if (options.onTheSpot) continue;
        if (i > 0) {
            for (Foot& foot : pair) PinFoot(foot, i, isWalk);
            PlantFeet(pair, isWalk);
        }
        for (Foot& foot : pair)
            if (!foot.isPlanted) foot.saved = foot.Position();
    }
    return true;
}
