// Keys a walk on a figure of the document: frame by frame over a range, along a path or on the spot.
//
// The feet carry the figure: it goes on as fast as they move backwards.

#include <algorithm>
#include <cmath>
#include <map>
#include <numbers>

#include "tavex/base/rotation_angles.h"
#include "tavex/base/vectors_and_matrices.h"
#include "tavex/scene/actor/actor.h"
#include "tavex/scene/channels/channel.h"
#include "tavex/scene/figure/figure.h"
#include "tavex/scene/figure/switched_limbs.h"
#include "tavex/scene/globals.h"
#include "tavex/scene/services.h"
#include "tavex/ui/walk/walk_run.h"

namespace {

constexpr double kTurn = 2 * std::numbers::pi;
constexpr double kNothing = 0.000001;
constexpr int kPathSamples = 300;
constexpr const char* kFeet[] = {"lFoot", "rFoot"};

Vector3d PointOn(CPathCurve& path, double distance) {
    Vector3d point, direction;
    path.PointAtDistance(distance, point, direction);
    return point;
}

// Where the path turns most and least sharply, and its end.
std::vector<CPathCurve::Sample> TurnPoints(const std::vector<CPathCurve::Sample>& samples) {
    std::vector<CPathCurve::Sample> turns;
    for (size_t i = 2; i < samples.size(); ++i) {
        const double before = samples[i - 1].curvature - samples[i - 2].curvature;
        const double after = samples[i].curvature - samples[i - 1].curvature;
        if (before * after < 0) turns.push_back(samples[i - 1]);
    }
    turns.push_back(samples.back());
    return turns;
}

// Channels that stand still through the range get no keys.
void MirrorKeys(CChannel& channel, int first, int last) {
    std::vector<float> values;
    for (int frame = first; frame <= last; ++frame) values.push_back(channel.track->ValueAt(float(frame)));
    if (std::ranges::count(values, values.front()) == std::ssize(values)) return;
    for (int frame = first; frame <= last; ++frame) channel.track->SetKey(frame, values[size_t(last - frame)]);
    channel.InvalidateSpline();
}

// A channel that the walk keys, and the values that it had at the ends of the range.
struct Ends {
    CChannel* channel = nullptr;
    float start = 0, end = 0;
};

// The walk leads the feet and turns the arms, whose hands inverse kinematics would hold where they are.
std::vector<inkyChain*> LimbsToSwitch(const figure& walker, const std::vector<actor*>& onSomething) {
    std::vector<inkyChain*> limbs;
    for (const auto& chain : walker.chains) {
        const actor* const goal = chain->Goal();
        if (!goal) continue;
        const bool isLeg = std::ranges::any_of(kFeet, [&](const char* foot) { return goal->HasBaseName(foot); });
        if (isLeg ? !chain->IsOn() : chain->IsOn() && !std::ranges::count(onSomething, goal))
            limbs.push_back(chain.get());
    }
    return limbs;
}

// What inverse kinematics holds on something stays there, and its limb reaches for it.
class StayingEnds {
  public:
    explicit StayingEnds(const std::vector<actor*>& onSomething) {
        for (actor* end : onSomething) {
            if (!end->goalOfChain->IsOn()) continue;
            KeepKeysOf(*end, keys);
            ends.emplace_back(end, end->isRigid);
        }
    }
    StayingEnds(const StayingEnds&) = delete;
    ~StayingEnds() {
        for (const auto& [end, isRigid] : ends) end->isRigid = isRigid;
        for (const ChannelKeys& before : keys) before.PutBack();
    }

  private:
    std::vector<std::pair<actor*, bool>> ends;
    std::vector<ChannelKeys> keys;
};

void BlendEnds(const Ends& ends, const WalkOptions& options, int first, int last) {
    CKeyTrack& track = *ends.channel->track;
    const auto blend = [&](int frame, float old, double share) {
        track.SetKey(frame, old + float(share) * (track.ValueAt(float(frame)) - old));
    };
    const int length = last - first + 1;
    for (int k = 0; options.blendIn && k < std::min(options.blendInFrames, length); ++k)
        blend(first + k, ends.start, double(k) / options.blendInFrames);
    for (int k = 0; options.blendOut && k < std::min(options.blendOutFrames, length); ++k)
        blend(last - k, ends.end, double(k) / options.blendOutFrames);
    ends.channel->InvalidateSpline();
    ends.channel->owner->Invalidate();
}

}  // namespace

void CWalkGenerator::SetFrameRange(int32_t start, int32_t end, int32_t rate) {
    startFrame = std::max(start, 0);
    endFrame = std::max(end, 0);
    frameRate = std::max(rate, 1);
}

bool CWalkGenerator::Generate() {
    if (!walker || !walker->root) return false;
    const Restoring controller(gCurrentAnimController, walker->scene->animController.get());
    bool isDone = false;
    {
        const std::vector<actor*> onSomething = EndsOnSomething(*walker);
        const StayingEnds held(onSomething);
        const SwitchedLimbs limbs(*walker, LimbsToSwitch(*walker, onSomething), onSomething);
        isDone = CanWalk() && KeyRange();
    }
    walker->UpdateInkyChannels();
    walker->SetQuaternionRotation(gQuatInterpolation);  // off while the range is keyed
    return isDone;
}

// A foot without vertices has no sole to stand on.
bool CWalkGenerator::CanWalk() const {
    for (size_t side = 0; side < 2; ++side) {
        const actor* foot = walker->PartNamed(kFeet[side]);
        if (!foot || !foot->geometry || foot->geometry->numbVerts == 0) return false;
        if (!foot->goalOfChain || !foot->nonInkyParent || !foot->parent) return false;
        for (const int index : feet[side])
            if (index < 0 || !driven[size_t(index)].channel) return false;
    }
    return true;
}

bool CWalkGenerator::KeyRange() {
    Run run{*walker->scene, std::min(startFrame, endFrame), std::max(startFrame, endFrame), options.path};
    const bool isReversed = endFrame < startFrame;
    if (!options.onTheSpot) {
        if (isReversed) std::ranges::reverse(run.path.Controls());
        run.path.Resample(kPathSamples);
        run.path.MeasureSamples();
        if (!(run.path.TotalLength() > kNothing)) return false;
    }
    CAnimController& animation = *run.scene.animController;
    if (animation.FrameCount() <= run.last) animation.SetFrameCount(run.last + 1, false, false);
    if (animation.FrameCount() <= run.last) return false;

    const Restoring batch(gBatchUpdate, true);
    const float frameBefore = animation.CurrentFrame();
    walker->SetQuaternionRotation(false);
    for (size_t side = 0; side < 2; ++side) run.feet[side] = walker->PartNamed(kFeet[side]);
    for (size_t i = 0; i < run.placement.size(); ++i)
        run.placement[i] = walker->root->FindChannelById(kRotateXId + int(i));

    std::vector<Ends> keyed;
    const auto remember = [&](CChannel* channel) {
        if (!channel) return;
        keyed.push_back({channel, channel->track->ValueAt(float(run.first)), channel->track->ValueAt(float(run.last))});
    };
    for (const Driven& value : driven)
        if (!value.base.points.empty()) remember(value.channel);
    for (CChannel* channel : run.placement) remember(channel);

    // The curves of the feet are this figure's for the run only: the preview keeps its own.
    const Restoring curves(driven, driven);
    run.GoTo((run.first + run.last) / 2);
    for (int level = -1; level < std::ssize(style.levels); ++level) MeasureFootCurves(run, level);
    ComputeCycleStats();
    ComputeCycleTiming(run);
    if (!options.onTheSpot) {
        run.distance = 0;
        run.scale.fill(StepScale(run));
        run.lookTarget = PointOn(run.path, run.path.TotalLength() + cycle.step[0]);
        if (options.look == WalkOptions::Look::NextTurn) run.turns = TurnPoints(run.path.Samples());
    }
    // A second pass puts the feet on the ground.
    const int length = run.last - run.first + 1;
    bool goesOn = true;
    for (int done = 0; goesOn && done < length; ++done) {
        GenerateFrame(run, run.first + done);
        goesOn = GoesOn(done, 2 * length);
    }
    if (!goesOn || !LockFeet(run)) {
        animation.SetCurrentFrame(frameBefore, false, false);
        return false;
    }
    if (isReversed)
        for (actor* part : walker->actors)
            for (CChannel* channel : part->channels) MirrorKeys(*channel, run.first, run.last);
    for (const Ends& ends : keyed) {
        BlendEnds(ends, options, run.first, run.last);
        // What the figure does before and after the walk doesn't swing with its steps.
        for (const int frame : {run.first, run.last}) ends.channel->track->SetBreakAtFrame(frame);
    }
    animation.SetCurrentFrame(frameBefore, false, false);
    return true;
}

// ---- Before the first frame ----

// The feet go where the figure's own thighs and shins bring them, whatever figure the motion was made for.
void CWalkGenerator::MeasureFootCurves(const Run& run, int level) {
    const auto curveOf = [level](Driven& value) {
        return level < 0 ? &value.base : level < std::ssize(value.levels) ? &value.levels[size_t(level)] : nullptr;
    };
    std::map<double, std::array<Vector3, 2>> measured;  // by phase: the curves have their points at the same ones
    const auto movesAt = [&](double phase) {
        const auto [place, isNew] = measured.try_emplace(phase);
        if (!isNew) return place->second;
        Values pose;
        for (Driven& value : driven) pose.push_back(curveOf(value) ? EvalPhaseCurve(*curveOf(value), phase) : 0);
        SetValues(pose);
        run.scene.UpdateFigure(walker);
        Matrix4 fromWorld;
        MatrixInvert(walker->root->displayMatrix, fromWorld);
        for (size_t side = 0; side < 2; ++side) {
            const actor& foot = *run.feet[side];
            const Vector3 ankle = MatrixTransformPoint(foot.origin, foot.nonInkyParent->displayMatrix);
            place->second[side] = MatrixTransformPoint(ankle, fromWorld) - foot.origin;
        }
        return place->second;
    };
    for (size_t side = 0; side < 2; ++side)
        for (size_t axis = 0; axis < 3; ++axis)
            if (PhaseCurve* curve = curveOf(driven[size_t(feet[side][axis])]))
                for (PhaseCurve::Point& point : curve->points) point.value = movesAt(point.phase)[side][axis];
}

// Steps are shorter where the path turns: half as long where it turns back.
double CWalkGenerator::StepScale(Run& run) const {
    Vector3d point, now, then;
    run.path.PointAtDistance(run.distance, point, now);
    run.path.PointAtDistance(run.distance + cycle.travel, point, then);
    run.turnsRight = Cross(now, then).y <= 0;
    return 0.75 + 0.25 * Dot(now, then);
}

void CWalkGenerator::ComputeCycleTiming(Run& run) const {
    constexpr double kMostCycles = 100000;  // steps shorter than that get nowhere
    const double total = double(run.last - run.first) / frameRate, length = run.path.TotalLength();
    run.duration = total;
    if (options.onTheSpot) {
        if (options.cycleCount > 0) run.duration = total / options.cycleCount;
    } else if (cycle.travel * kMostCycles > length) {
        run.distance = 0;
        run.scale.fill(StepScale(run));
        int halfCycles = 0;
        double next = 0;
        for (;; ++halfCycles, run.distance += next) {
            const size_t side = halfCycles % 2 == 0 ? 1 : 0;
            run.scale[1 - side] = StepScale(run);
            next = cycle.step[side] * run.scale[side];
            if (!(length > run.distance + next)) break;
        }
        if (options.fitStepsToPath) run.fit = length / (run.distance + next);
        run.duration = total * 2 / (halfCycles + (options.fitStepsToPath ? 1 : (length - run.distance) / next));
    }
    run.duration = std::max(1.0 / frameRate, run.duration);
}

// ---- A frame ----

void CWalkGenerator::GenerateFrame(Run& run, int frame) {
    run.GoTo(frame);
    run.phase = std::fmod(double(frame - run.first) / frameRate, run.duration) / run.duration;
    Values values = ValuesAt(run.phase);
    if (options.onTheSpot) {
        for (CChannel* channel : run.placement)
            if (channel) channel->SetValue(channel->track->ValueAt(float(run.first)));
        return SetValues(values);
    }
    for (size_t side = 0; side < 2; ++side) values[size_t(feet[side][2])] *= run.fit * run.scale[side];
    Advance(run, values, frame == run.first);
    PlaceBody(run, values);
    SetValues(values);
    if (options.look != WalkOptions::Look::Ahead) TurnHead(run, frame);
}

// A foot that moves back pushes the body; of two, the slower one. A foot takes the scale of its step when it leaves.
void CWalkGenerator::Advance(Run& run, const Values& values, bool isFirst) const {
    std::array<double, 2> push;
    for (size_t side = 0; side < 2; ++side) {
        const double forward = values[size_t(feet[side][2])];
        push[side] = std::exchange(run.forward[side], forward) - forward;
    }
    if (isFirst) return;
    for (size_t side = 0; side < 2; ++side)
        if (std::exchange(run.isPlanted[side], push[side] >= 0) && push[side] < 0) run.scale[side] = StepScale(run);

    if (cycle.isRun && run.phase >= cycle.flightStart && run.phase <= cycle.flightEnd) {
        const double hundredths = 100 / (frameRate * run.duration);  // of the cycle, in a frame
        run.distance += cycle.flightSpeed * run.fit * run.scale[run.phase >= 0.5 ? 0 : 1] * hundredths;
    } else {
        const auto [slower, faster] = std::minmax(push[0], push[1]);
        run.distance += slower > 0 ? slower : std::max(faster, 0.0);
    }
}

void CWalkGenerator::PlaceBody(Run& run, Values& values) const {
    Vector3d point, direction;
    run.path.PointAtDistance(run.distance, point, direction);
    Matrix4 turn;
    MatrixRotation('y', std::atan2(direction.x, direction.z), turn);

    // Of the angles that give this turn, those nearest to the last: the figure doesn't spin between two frames.
    actor& body = *walker->root;
    MatrixToAngles(turn, run.angles, body.RotationOrder().order, Vector3(run.angles));
    for (size_t axis = 0; axis < 3; ++axis) {
        if (run.placement[axis]) run.placement[axis]->SetValue(run.angles[axis]);
        if (run.placement[axis + 3]) run.placement[axis + 3]->SetValue(float(point[axis]));
    }

    // In tight turns the inner foot steps aside.
    constexpr double kTight = 0.7, kAside = 0.1;
    const size_t inner = run.turnsRight ? 0 : 1;
    if (run.scale[inner] < kTight && (run.phase < 0.5) == run.turnsRight)
        values[size_t(feet[inner][0])] += FastSin(kTurn * run.phase) * (1 - run.scale[inner]) * kAside;
}

void CWalkGenerator::TurnHead(Run& run, int frame) const {
    actor* head = walker->PartNamed("head");
    if (!head) return;
    run.scene.UpdateFigure(walker);
    Vector3d target = run.lookTarget;
    if (options.look == WalkOptions::Look::NextTurn) {
        const auto next = std::ranges::upper_bound(run.turns, run.distance, {}, &CPathCurve::Sample::length);
        target = (next == run.turns.end() ? run.turns.back() : *next).point;
    } else if (options.look == WalkOptions::Look::AlongPath && run.distance + cycle.step[0] <= run.path.TotalLength()) {
        target = PointOn(run.path, run.distance + cycle.step[0]);
    }

    Matrix4 fromWorld, turn;
    MatrixInvert(head->worldMatrix, fromWorld);
    Vector3 wish = MatrixTransformDirection(ToFloat(target - PointOn(run.path, run.distance)), fromWorld);
    wish.y = 0;
    if (wish.z >= 0.0001f) {
        MatrixRotationBetween({0, 0, 1}, wish, turn);
        head->ApplyRotationMatrix(turn, false, false);
    } else if (frame > run.first) {  // the target lies behind: the head stays as it was
        for (CChannel* channel : head->RotationOrder().channels)
            if (channel) channel->SetValue(channel->track->ValueAt(float(frame - 1)));
    }
}
