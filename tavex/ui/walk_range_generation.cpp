// Keys a walk on a figure of the document: frame by frame over a range, along a path or on the spot.
//
// The feet carry the figure. While a foot is down, the point at which it touches the ground stays where it is.

#include <algorithm>
#include <cmath>
#include <numbers>

#include "tavex/base/rotation_angles.h"
#include "tavex/base/vectors_and_matrices.h"
#include "tavex/scene/actor/actor.h"
#include "tavex/scene/anim_controller.h"
#include "tavex/scene/channels/channel.h"
#include "tavex/scene/figure/figure.h"
#include "tavex/scene/globals.h"
#include "tavex/scene/universe/universe.h"
#include "tavex/ui/walk_generator.h"

namespace {

constexpr double kTurn = 2 * std::numbers::pi;
constexpr double kNothing = 0.000001;
constexpr int kPathSamples = 300;

double YawOf(const Vector3d& direction) {
    return std::atan2(direction.x, direction.z);
}

// Within half a turn.
double ShortWay(double angle) {
    return std::remainder(angle, kTurn);
}

}  // namespace

class RangeWalk {
  public:
    RangeWalk(CWalkGenerator& generator, figure& walker);
    bool Run();

  private:
    using Values = CWalkGenerator::Values;

    // The point at which a foot touches the ground.
    struct Contact {
        actor* part = nullptr;
        int32_t vertex = 0;
        Vector3 place = {0, 1e9f, 0};
    };
    struct Foot {
        actor* part = nullptr;
        double forward = 0;  // in the figure, at the frame before
        double scale = 1;    // of its steps
        bool isDown = false;
        Contact contact;     // of the frame before
        Vector3 shift;       // from where the cycle puts it to where it stays on the ground
        double turn = 0;     // likewise, about the vertical axis
        double fading = 0;   // of both after it has been lifted
        double heading = 0;  // of the figure when the foot came down
    };

    bool IsAlongPath() const { return !range.onTheSpot; }
    double StepScale(double distance);
    void TimeCycles();
    void FindTurns();
    void FitFeetToFigure();
    void MeasureHeight();

    void GenerateFrame(int frame);
    void Advance(Values& values, int frame);
    void PlaceBody(Values& values);
    void TurnHead();
    void PlaceFeet(bool isFirst);

    Contact LowestPoint(const actor& foot) const;
    void MoveFoot(actor& foot, const Vector3& offset);
    void TurnFoot(actor& foot, double angle);

    // Every channel that the walk keys.
    std::vector<CChannel*> Keyed() const;
    void Reverse(const std::vector<CChannel*>& channels);
    void Blend(const std::vector<CChannel*>& channels, const std::vector<std::array<float, 2>>& ends);

    CWalkGenerator& generator;
    figure& walker;
    CUniverse& scene;
    CAnimController& animation;
    WalkRange range;
    CPathCurve path;
    actor* body = nullptr;
    std::array<CChannel*, 6> placement{};  // of the body: rotations, translations
    std::array<float, 6> startPlacement{};
    std::array<Foot, 2> feet;
    std::vector<std::pair<double, Vector3d>> turns;  // of the path, by the way to them

    double duration = 1;  // of a cycle, in seconds
    double fit = 1;
    double distance = 0;
    double phase = 0;
    double heading = 0;  // of the figure, in radians from z towards x
    double groundOffset = 0;
    bool turnsRight = false;
};

RangeWalk::RangeWalk(CWalkGenerator& generator, figure& walker)
    : generator(generator),
      walker(walker),
      scene(*walker.scene),
      animation(*scene.animController),
      range(generator.range),
      path(range.path),
      body(walker.root) {
    for (size_t side = 0; side < 2; ++side) feet[side].part = walker.PartNamed(side == 0 ? "lFoot" : "rFoot");
}

bool RangeWalk::Run() {
    for (const Foot& foot : feet)
        if (!foot.part || !foot.part->goalOfChain) return false;
    const bool isReversed = range.lastFrame < range.firstFrame;
    if (isReversed) {
        std::swap(range.firstFrame, range.lastFrame);
        std::ranges::reverse(path.Controls());
    }
    if (IsAlongPath()) {
        path.Resample(kPathSamples);
        path.MeasureSamples();
        if (path.Samples().size() < 2 || path.TotalLength() <= kNothing) return false;
    }
    if (range.firstFrame < 0) return false;
    if (animation.FrameCount() <= range.lastFrame) animation.SetFrameCount(range.lastFrame + 1, false, false);
    if (animation.FrameCount() <= range.lastFrame) return false;

    const Restoring controller(gCurrentAnimController, &animation);
    const Restoring batch(gBatchUpdate, true);
    const float frameBefore = animation.CurrentFrame();
    walker.SetQuaternionRotation(false);
    for (int i = 0; i < 6; ++i) placement[size_t(i)] = body->FindChannelById(kRotateXId + i);

    const std::vector<CChannel*> channels = Keyed();
    std::vector<std::array<float, 2>> ends;
    for (const CChannel* channel : channels)
        ends.push_back(
            {channel->track->ValueAt(float(range.firstFrame)), channel->track->ValueAt(float(range.lastFrame))});

    animation.SetCurrentFrame(float(range.firstFrame), false, false);
    for (size_t i = 0; i < 6; ++i) startPlacement[i] = placement[i] ? placement[i]->GetValue() : 0;
    const std::vector<CWalkGenerator::Driven> curves = generator.driven;
    const CWalkGenerator::Cycle cycle = generator.cycle;
    FitFeetToFigure();
    generator.cycle = generator.MeasureCycle();
    TimeCycles();
    if (range.look == WalkRange::Look::NextTurn) FindTurns();
    MeasureHeight();
    for (int frame = range.firstFrame; frame <= range.lastFrame; ++frame) GenerateFrame(frame);
    generator.driven = curves;
    generator.cycle = cycle;

    if (isReversed) Reverse(channels);
    Blend(channels, ends);
    for (CChannel* channel : channels) {
        channel->InvalidateSpline();
        channel->owner->Invalidate();
    }
    animation.SetCurrentFrame(frameBefore, false, false);
    return true;
}

// ---- Before the first frame ----

// The feet stand where the figure's own thighs and shins reach, whatever figure the motions were made for.
void RangeWalk::FitFeetToFigure() {
    for (int level = -1; level < int(generator.style.levels.size()); ++level) {
        const auto curveOf = [&](CWalkGenerator::Driven& value) -> PhaseCurve* {
            if (level < 0) return &value.base;
            return level < int(value.levels.size()) ? &value.levels[size_t(level)] : nullptr;
        };
        for (size_t side = 0; side < 2; ++side) {
            const actor& foot = *feet[side].part;
            if (!foot.nonInkyParent) continue;
            for (int axis = 0; axis < 3; ++axis) {
                const int index = generator.feet[side][size_t(axis)];
                PhaseCurve* curve = index < 0 ? nullptr : curveOf(generator.driven[size_t(index)]);
                if (!curve) continue;
                for (PhaseCurve::Point& point : curve->points) {
                    Values pose(generator.driven.size());
                    for (size_t i = 0; i < pose.size(); ++i)
                        if (const PhaseCurve* other = curveOf(generator.driven[i]))
                            pose[i] = EvalPhaseCurve(*other, point.phase);
                    generator.SetValues(pose);
                    scene.UpdateFigure(&walker);
                    Matrix4 fromWorld;
                    MatrixInvert(body->displayMatrix, fromWorld);
                    const Vector3 ankle = MatrixTransformPoint(foot.origin, foot.nonInkyParent->displayMatrix);
                    point.value = MatrixTransformPoint(ankle, fromWorld)[size_t(axis)] - foot.origin[size_t(axis)];
                }
            }
        }
    }
}

// Steps are shorter where the path turns.
double RangeWalk::StepScale(double from) {
    Vector3d point, now, then;
    path.PointAtDistance(from, point, now);
    path.PointAtDistance(from + generator.cycle.travel, point, then);
    turnsRight = Cross(now, then).y <= 0;
    return 0.75 + 0.25 * Dot(now, then);
}

void RangeWalk::TimeCycles() {
    const double rate = std::max(animation.framesPerSecond, 1);
    const double total = (range.lastFrame - range.firstFrame) / rate, length = path.TotalLength();
    const auto& [left, right] = generator.cycle.step;
    duration = total;
    fit = 1;
    if (!IsAlongPath()) {
        if (range.cycleCount > 0) duration = total / range.cycleCount;
    } else if (constexpr double kMostSteps = 100000; std::min(left, right) * kMostSteps > length) {
        // Right and left by turns, until the next step would lead past the end.
        int steps = 0;
        double way = 0, next = right * StepScale(0);
        for (; way + next < length; next = (steps % 2 == 0 ? right : left) * StepScale(way)) {
            way += next;
            ++steps;
        }
        if (range.fitStepsToPath) {
            fit = length / (way + next);
            duration = total * 2 / (steps + 1);
        } else {
            duration = total * 2 / ((length - way) / next + steps);
        }
    }
    duration = std::max(duration, 1 / rate);
    for (Foot& foot : feet) foot.scale = IsAlongPath() ? StepScale(0) : 1;
}

void RangeWalk::FindTurns() {
    const std::vector<CPathCurve::Sample>& samples = path.Samples();
    for (size_t i = 2; i < samples.size(); ++i) {
        const double before = samples[i - 1].curvature - samples[i - 2].curvature;
        const double after = samples[i].curvature - samples[i - 1].curvature;
        if (before * after < 0) turns.emplace_back(samples[i - 1].length, samples[i - 1].point);
    }
    turns.emplace_back(samples.back().length, samples.back().point);
}

// A figure whose feet would hang in the air, or stand deep in the ground, is lowered or raised as a whole.
void RangeWalk::MeasureHeight() {
    constexpr int kPoses = 15;
    double lowest = 1e9;
    for (int i = 0; i < kPoses; ++i) {
        generator.SetValues(generator.ValuesAt(double(i) / kPoses));
        scene.UpdateFigure(&walker);
        for (const Foot& foot : feet) lowest = std::min<double>(lowest, LowestPoint(*foot.part).place.y);
    }
    const BoundingBox box = feet[0].part->WorldBounds();
    const double tolerance = 0.2 * Length(box.maximum - box.minimum);
    groundOffset = std::abs(lowest) >= tolerance ? lowest + tolerance : 0;
}

// ---- A frame ----

void RangeWalk::GenerateFrame(int frame) {
    const bool isFirst = frame == range.firstFrame;
    animation.SetCurrentFrame(float(frame), false, false);
    const double seconds = double(frame - range.firstFrame) / std::max(animation.framesPerSecond, 1);
    phase = std::fmod(seconds, duration) / duration;

    Values values = generator.ValuesAt(phase);
    if (IsAlongPath()) {
        Advance(values, frame);
        PlaceBody(values);
    } else {
        for (size_t i = 0; i < 6; ++i)
            if (placement[i]) placement[i]->SetValue(startPlacement[i] - (i == 4 ? float(groundOffset) : 0));
    }
    generator.SetValues(values);
    scene.UpdateFigure(&walker);
    if (IsAlongPath() && range.look != WalkRange::Look::Ahead) TurnHead();
    PlaceFeet(isFirst);
}

// The body goes as far as the feet push it.
void RangeWalk::Advance(Values& values, int frame) {
    std::array<double, 2> moves{};
    for (size_t side = 0; side < 2; ++side) {
        Foot& foot = feet[side];
        double& forward = values[size_t(generator.feet[side][2])];
        const double unscaled = forward * fit;
        forward = unscaled * foot.scale;
        if (frame == range.firstFrame) {
            foot.isDown = side == 0;
        } else {
            moves[side] = (unscaled - foot.forward) * foot.scale;
            if (moves[side] > 0 && foot.isDown) foot.scale = StepScale(distance);
            foot.isDown = moves[side] <= 0;
        }
        foot.forward = unscaled;
    }
    if (generator.cycle.IsFlyingAt(phase)) {
        const double samples = CWalkGenerator::Cycle::kSamples / std::max(animation.framesPerSecond * duration, 1.0);
        distance += generator.cycle.flightSpeed * fit * feet[phase >= 0.5 ? 0 : 1].scale * samples;
    } else {
        distance += CWalkGenerator::AdvanceOfFeet(moves[0], moves[1]);
    }
}

void RangeWalk::PlaceBody(Values& values) {
    Vector3d point, direction;
    path.PointAtDistance(distance, point, direction);
    point.y -= groundOffset;
    for (size_t axis = 0; axis < 3; ++axis)
        if (placement[axis + 3]) placement[axis + 3]->SetValue(float(point[axis]));

    if (direction.x != 0 || direction.z != 0) heading += ShortWay(YawOf(direction) - heading);
    Matrix4 turn;
    MatrixRotation('y', heading, turn);
    Vector3 angles;
    MatrixToAngles(turn, angles, body->RotationOrder().order, body->rotationAngles);
    for (size_t axis = 0; axis < 3; ++axis)
        if (placement[axis]) placement[axis]->SetValue(angles[axis]);

    // In tight turns the inner foot steps aside.
    const size_t inner = turnsRight ? 0 : 1;
    const double scale = feet[inner].scale;
    if (scale < 0.7 && (phase < 0.5) == turnsRight)
        values[size_t(generator.feet[inner][0])] += std::sin(kTurn * phase) * (1 - scale) * 0.1;
}

void RangeWalk::TurnHead() {
    actor* head = walker.PartNamed("head");
    if (!head || !head->parent) return;
    Vector3d here, target, direction;
    path.PointAtDistance(distance, here, direction);
    const double step = std::max(generator.cycle.step[0], 0.01);
    if (range.look == WalkRange::Look::NextTurn) {
        const auto next = std::ranges::find_if(turns, [&](const auto& turn) { return turn.first > distance; });
        target = next == turns.end() ? turns.back().second : next->second;
    } else {
        const bool isBeyondEnd = distance + step > path.TotalLength();
        const bool isAtEnd = range.look == WalkRange::Look::EndOfPath || isBeyondEnd;
        path.PointAtDistance(isAtEnd ? path.TotalLength() + step : distance + step, target, direction);
    }

    // In the frame of the neck, about its vertical axis. What lies behind the figure it doesn't look at.
    Matrix4 fromWorld;
    MatrixInvert(head->parent->worldMatrix, fromWorld);
    Vector3 wish = MatrixTransformDirection(ToFloat(target - here), fromWorld);
    Vector3 ahead = MatrixTransformDirection({0, 0, 1}, AffineProduct(head->worldMatrix, fromWorld));
    wish.y = ahead.y = 0;
    if (wish.z < 0.0001f) return;
    Matrix4 turn;
    MatrixRotationBetween(ahead, wish, turn);
    head->ApplyRotationMatrix(turn, false, false);
    scene.UpdateActor(head);
}

// ---- The feet on the ground ----

RangeWalk::Contact RangeWalk::LowestPoint(const actor& foot) const {
    Contact lowest;
    const auto search = [&](const actor& part) {
        if (!part.geometry) return;
        for (int32_t i = 0; i < part.geometry->numbVerts; ++i) {
            const Vector3 place = MatrixTransformPoint(part.geometry->verts[i], part.displayMatrix);
            if (place.y < lowest.place.y) lowest = {const_cast<actor*>(&part), i, place};
        }
    };
    search(foot);
    for (const actor* toe : foot.children)
        if (toe->typeCode == kBodyPartType) search(*toe);
    return lowest;
}

void RangeWalk::MoveFoot(actor& foot, const Vector3& offset) {
    if (offset == Vector3{}) return;
    Matrix4 fromWorld;
    MatrixInvert(foot.parent->displayMatrix, fromWorld);
    const Vector3 move = MatrixTransformDirection(offset, fromWorld);
    for (int axis = 0; axis < 3; ++axis)
        if (CChannel* channel = foot.FindChannelById(kTranslateXId + axis))
            channel->SetValue(channel->GetValue() + move[size_t(axis)]);
    foot.UpdateTransforms();
}

void RangeWalk::TurnFoot(actor& foot, double angle) {
    if (std::abs(angle) < kNothing) return;
    Matrix4 turn;
    MatrixRotation('y', angle, turn);
    foot.ApplyRotationMatrix(turn, false, false);
    foot.UpdateTransforms();
}

void RangeWalk::PlaceFeet(bool isFirst) {
    constexpr float kTouch = 0.003f;
    constexpr double kFadingStep = 0.2;
    for (Foot& foot : feet) {
        const bool wasHeld = foot.fading == 1;
        const bool isNear = !generator.cycle.isRun || LowestPoint(*foot.part).place.y < kTouch;
        const bool isHeld = IsAlongPath() && foot.isDown && isNear;
        if (isHeld) {
            if (!wasHeld) foot.heading = heading + foot.turn;
            foot.turn = foot.heading - heading;
            foot.fading = 1;
        } else {
            foot.fading = std::max(foot.fading - kFadingStep, 0.0);
        }
        TurnFoot(*foot.part, foot.turn * foot.fading);
        MoveFoot(*foot.part, foot.shift * float(foot.fading));

        if (isHeld && wasHeld && !isFirst) {
            const Contact& contact = foot.contact;
            const Vector3 now =
                MatrixTransformPoint(contact.part->geometry->verts[contact.vertex], contact.part->displayMatrix);
            const Vector3 slip = {contact.place.x - now.x, 0, contact.place.z - now.z};
            MoveFoot(*foot.part, slip);
            foot.shift += slip;
        }
        const float height = LowestPoint(*foot.part).place.y;
        if (height < 0 || isHeld) MoveFoot(*foot.part, {0, -height, 0});
        foot.contact = LowestPoint(*foot.part);
        if (foot.fading == 0) {
            foot.shift = {};
            foot.turn = 0;
        }
    }
}

// ---- After the last frame ----

std::vector<CChannel*> RangeWalk::Keyed() const {
    std::vector<CChannel*> channels;
    for (const CWalkGenerator::Driven& value : generator.driven)
        if (value.channel && !value.base.points.empty()) channels.push_back(value.channel);
    for (CChannel* channel : placement)
        if (channel) channels.push_back(channel);
    return channels;
}

void RangeWalk::Reverse(const std::vector<CChannel*>& channels) {
    for (CChannel* channel : channels) {
        CKeyTrack& track = *channel->track;
        for (int first = range.firstFrame, last = range.lastFrame; first < last; ++first, --last) {
            const float value = track.ValueAt(float(first));
            track.SetKey(first, track.ValueAt(float(last)));
            track.SetKey(last, value);
        }
    }
}

void RangeWalk::Blend(const std::vector<CChannel*>& channels, const std::vector<std::array<float, 2>>& ends) {
    for (size_t i = 0; i < channels.size(); ++i) {
        CKeyTrack& track = *channels[i]->track;
        const auto blend = [&](int frame, float end, double share) {
            track.SetKey(frame, end + float(share) * (track.ValueAt(float(frame)) - end));
        };
        const int length = range.lastFrame - range.firstFrame + 1;
        for (int k = 0; range.blendIn && k < std::min(range.blendInFrames, length); ++k)
            blend(range.firstFrame + k, ends[i][0], double(k) / range.blendInFrames);
        for (int k = 0; range.blendOut && k < std::min(range.blendOutFrames, length); ++k)
            blend(range.lastFrame - k, ends[i][1], double(k) / range.blendOutFrames);
    }
}

bool CWalkGenerator::Generate() {
    if (!walker || !walker->root) return false;
    const bool isDone = RangeWalk(*this, *walker).Run();

    const Restoring controller(gCurrentAnimController, walker->scene->animController.get());
    for (size_t side = 0; side < 2; ++side) {
        const actor* foot = walker->PartNamed(side == 0 ? "lFoot" : "rFoot");
        if (switchedOn[side] && foot) walker->BakeChain(foot->goalOfChain, false);
        switchedOn[side] = false;
    }
    walker->UpdateInkyChannels();
    return isDone;
}
