// Keys a walk on a figure of the document: frame by frame over a range, along a path or on the spot.
//
// The feet carry the figure: it goes on as fast as they move backwards on the ground. While a foot is down, the point
// at which it touches the ground stays where it is.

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
#include "tavex/ui/walk/walk_generator.h"

namespace {

constexpr double kTurn = 2 * std::numbers::pi;
constexpr double kNothing = 0.000001;
constexpr int kPathSamples = 300;

}  // namespace

class RangeWalk {
  public:
    RangeWalk(CWalkGenerator& generator, figure& walker);
    bool Run();

  private:
    using Values = CWalkGenerator::Values;

    // The point at which a foot touches the ground.
    struct Contact {
        const actor* part = nullptr;
        int32_t vertex = 0;
        Vector3 place = {0, 1e9f, 0};
        Vector3 PlaceNow() const { return MatrixTransformPoint(part->geometry->verts[vertex], part->displayMatrix); }
    };
    // A held foot keeps to its place on the ground; after it has been lifted the way back to the cycle fades in.
    struct Foot {
        actor* part = nullptr;
        bool isHeld = false;
        Contact contact;     // of the frame before
        Vector3 shift;       // from where the cycle puts it
        double turn = 0;     // likewise, about the vertical axis
        double share = 0;    // of both
        double heading = 0;  // of the foot on the ground
    };
    // What the feet do at times of the cycle.
    struct Step {
        double way = 0;  // of the figure since the cycle began
        std::array<bool, 2> isDown{};
    };

    bool FindFeet();
    void FitFeetToFigure();
    void MeasureSteps();
    double WayAt(double phaseOfCycle) const;
    double StepScale(double from);
    void TimeCycles();
    void FindTurns();

    void GenerateFrame(int frame);
    void PlaceOnPath(Values& values);
    void TurnHead();
    void PlaceFeet();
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
    const double rate;
    WalkRange range;
    actor* body;
    std::array<CChannel*, 6> placement{};  // of the body: rotations, translations
    std::array<float, 6> startPlacement{};
    std::array<Foot, 2> feet;
    std::array<Step, 61> steps;
    std::vector<std::pair<double, Vector3d>> turns;  // of the path, by the way to them

    double duration = 1;      // of a cycle, in seconds
    double fit = 1;           // of the steps to the path
    double groundOffset = 0;  // by which the figure stands too high
    double phase = 0;
    double distance = 0;  // along the path
    double heading = 0;   // of the figure, in radians from z towards x
    Matrix4 headTurn;
    bool turnsRight = false;
};

RangeWalk::RangeWalk(CWalkGenerator& generator, figure& walker)
    : generator(generator),
      walker(walker),
      scene(*walker.scene),
      animation(*scene.animController),
      rate(std::max(animation.framesPerSecond, 1)),
      range(generator.range),
      body(walker.root) {}

bool RangeWalk::Run() {
    const bool isReversed = range.lastFrame < range.firstFrame;
    if (isReversed) {
        std::swap(range.firstFrame, range.lastFrame);
        std::ranges::reverse(range.path.Controls());
    }
    if (!range.onTheSpot) {
        range.path.Resample(kPathSamples);
        range.path.MeasureSamples();
    }
    if (!FindFeet() || range.firstFrame < 0 || (!range.onTheSpot && range.path.TotalLength() <= kNothing)) return false;
    if (animation.FrameCount() <= range.lastFrame) animation.SetFrameCount(range.lastFrame + 1, false, false);
    if (animation.FrameCount() <= range.lastFrame) return false;

    const Restoring batch(gBatchUpdate, true);
    const float frameBefore = animation.CurrentFrame();
    walker.SetQuaternionRotation(false);
    const std::vector<CChannel*> channels = Keyed();
    std::vector<std::array<float, 2>> ends;
    for (const CChannel* channel : channels)
        ends.push_back(
            {channel->track->ValueAt(float(range.firstFrame)), channel->track->ValueAt(float(range.lastFrame))});

    animation.SetCurrentFrame(float(range.firstFrame), false, false);
    for (size_t i = 0; i < 6; ++i) startPlacement[i] = placement[i] ? placement[i]->GetValue() : 0;
    const std::vector<CWalkGenerator::Driven> curves = generator.driven;
    FitFeetToFigure();
    generator.MeasureLift();
    MeasureSteps();
    TimeCycles();
    if (range.look == WalkRange::Look::NextTurn) FindTurns();
    for (int frame = range.firstFrame; frame <= range.lastFrame; ++frame) GenerateFrame(frame);
    generator.driven = curves;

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

bool RangeWalk::FindFeet() {
    for (int i = 0; i < 6; ++i) placement[size_t(i)] = body->FindChannelById(kRotateXId + i);
    for (size_t side = 0; side < 2; ++side) {
        feet[side].part = walker.PartNamed(side == 0 ? "lFoot" : "rFoot");
        const actor* foot = feet[side].part;
        if (!foot || !foot->geometry || !foot->goalOfChain || !foot->nonInkyParent) return false;
        if (std::ranges::count(generator.feet[side], -1)) return false;
    }
    return true;
}

// The feet stand where the figure's own thighs and shins reach, whatever figure the motions were made for.
void RangeWalk::FitFeetToFigure() {
    constexpr int kPoses = 30;
    for (int level = -1; level < int(generator.style.levels.size()); ++level) {
        std::vector<PhaseCurve*> curves;
        for (CWalkGenerator::Driven& value : generator.driven) {
            const bool hasLevel = level < int(value.levels.size());
            curves.push_back(level < 0 ? &value.base : hasLevel ? &value.levels[size_t(level)] : nullptr);
        }
        std::array<std::array<PhaseCurve, 3>, 2> fitted;
        for (int k = 0; k < kPoses; ++k) {
            const double at = double(k) / (kPoses - 1);
            Values pose;
            for (const PhaseCurve* curve : curves) pose.push_back(curve ? EvalPhaseCurve(*curve, at) : 0);
            generator.SetValues(pose);
            scene.UpdateFigure(&walker);
            Matrix4 fromWorld;
            MatrixInvert(body->displayMatrix, fromWorld);
            for (size_t side = 0; side < 2; ++side) {
                const actor& foot = *feet[side].part;
                const Vector3 ankle = MatrixTransformPoint(foot.origin, foot.nonInkyParent->displayMatrix);
                const Vector3 move = MatrixTransformPoint(ankle, fromWorld) - foot.origin;
                for (size_t axis = 0; axis < 3; ++axis) fitted[side][axis].points.push_back({at, move[axis]});
            }
        }
        for (size_t side = 0; side < 2; ++side)
            for (size_t axis = 0; axis < 3; ++axis)
                if (PhaseCurve* curve = curves[size_t(generator.feet[side][axis])]) *curve = fitted[side][axis];
    }
}

void RangeWalk::MeasureSteps() {
    constexpr double kTouch = 0.004;
    const size_t count = steps.size() - 1;
    Matrix4 fromWorld;
    std::vector<std::array<double, 2>> heights(count), moves(count);  // of the feet, until the next step
    std::array<Contact, 2> contacts;
    for (size_t k = 0; k <= count; ++k) {
        generator.SetValues(generator.ValuesAt(double(k) / double(count)));
        scene.UpdateFigure(&walker);
        MatrixInvert(body->displayMatrix, fromWorld);
        for (size_t side = 0; side < 2; ++side) {
            Contact& contact = contacts[side];
            if (k > 0) moves[k - 1][side] = MatrixTransformDirection(contact.PlaceNow() - contact.place, fromWorld).z;
            contact = LowestPoint(*feet[side].part);
            if (k < count) heights[k][side] = contact.place.y;
        }
    }
    double lowest = 1e9;
    for (const auto& [left, right] : heights) lowest = std::min({lowest, left, right});

    // In the air the figure goes on as fast as on the ground.
    double travel = 0;
    int carried = 0;
    std::vector<double> advance(count, -1);
    for (size_t k = 0; k < count; ++k) {
        double sum = 0;
        int down = 0;
        for (size_t side = 0; side < 2; ++side) {
            steps[k].isDown[side] = heights[k][side] < lowest + kTouch && moves[k][side] <= 0;
            if (!steps[k].isDown[side]) continue;
            sum -= moves[k][side];
            ++down;
        }
        if (down == 0) continue;
        advance[k] = sum / down;
        travel += advance[k];
        ++carried;
    }
    for (size_t k = 0; k < count; ++k)
        steps[k + 1].way = steps[k].way + (advance[k] >= 0 ? advance[k] : travel / std::max(carried, 1));
    steps[count].isDown = steps[0].isDown;

    // Feet that would hang in the air, or stand deep in the ground, lower or raise the whole figure. The knees do the
    // rest.
    const BoundingBox box = feet[0].part->WorldBounds();
    const double tolerance = 0.2 * Length(box.maximum - box.minimum);
    groundOffset = std::abs(lowest) >= tolerance ? lowest + tolerance : 0;
}

double RangeWalk::WayAt(double phaseOfCycle) const {
    const double place = phaseOfCycle * double(steps.size() - 1);
    const size_t before = std::min(size_t(place), steps.size() - 2);
    return steps[before].way + (steps[before + 1].way - steps[before].way) * (place - double(before));
}

// Steps are shorter where the path turns.
double RangeWalk::StepScale(double from) {
    Vector3d point, now, then;
    range.path.PointAtDistance(from, point, now);
    range.path.PointAtDistance(from + steps.back().way, point, then);
    turnsRight = Cross(now, then).y <= 0;
    return 0.75 + 0.25 * Dot(now, then);
}

void RangeWalk::TimeCycles() {
    constexpr double kMostSteps = 100000;
    const double total = (range.lastFrame - range.firstFrame) / rate, length = range.path.TotalLength();
    const double step = steps.back().way / 2;
    duration = total;
    if (range.onTheSpot) {
        if (range.cycleCount > 0) duration = total / range.cycleCount;
    } else if (step * kMostSteps > length) {
        int count = 0;
        double way = 0, next = step * StepScale(0);
        for (; way + next < length; next = step * StepScale(way)) {
            way += next;
            ++count;
        }
        if (range.fitStepsToPath) fit = length / (way + next);
        duration = total * 2 / (count + (range.fitStepsToPath ? 1 : (length - way) / next));
    }
    duration = std::max(duration, 1 / rate);
}

void RangeWalk::FindTurns() {
    const std::vector<CPathCurve::Sample>& samples = range.path.Samples();
    for (size_t i = 2; i < samples.size(); ++i) {
        const double before = samples[i - 1].curvature - samples[i - 2].curvature;
        const double after = samples[i].curvature - samples[i - 1].curvature;
        if (before * after < 0) turns.emplace_back(samples[i - 1].length, samples[i - 1].point);
    }
    turns.emplace_back(samples.back().length, samples.back().point);
}

// ---- A frame ----

void RangeWalk::GenerateFrame(int frame) {
    animation.SetCurrentFrame(float(frame), false, false);
    const double phaseBefore = phase;
    phase = std::fmod((frame - range.firstFrame) / rate, duration) / duration;

    Values values = generator.ValuesAt(phase);
    if (range.onTheSpot) {
        for (size_t i = 0; i < 6; ++i)
            if (placement[i]) placement[i]->SetValue(startPlacement[i] - (i == 4 ? float(groundOffset) : 0));
    } else {
        const double way = WayAt(phase) - WayAt(phaseBefore) + (phase < phaseBefore ? steps.back().way : 0);
        const double scale = StepScale(distance) * fit;
        distance += way * scale;
        for (const auto& foot : generator.feet) values[size_t(foot[2])] *= scale;
        PlaceOnPath(values);
    }
    generator.SetValues(values);
    scene.UpdateFigure(&walker);
    if (!range.onTheSpot && range.look != WalkRange::Look::Ahead) TurnHead();
    PlaceFeet();
}

void RangeWalk::PlaceOnPath(Values& values) {
    Vector3d point, direction;
    range.path.PointAtDistance(distance, point, direction);
    point.y -= groundOffset;
    for (size_t axis = 0; axis < 3; ++axis)
        if (placement[axis + 3]) placement[axis + 3]->SetValue(float(point[axis]));

    if (direction.x != 0 || direction.z != 0)
        heading += std::remainder(std::atan2(direction.x, direction.z) - heading, kTurn);
    Matrix4 turn;
    MatrixRotation('y', heading, turn);
    Vector3 angles;
    MatrixToAngles(turn, angles, body->RotationOrder().order, body->rotationAngles);
    for (size_t axis = 0; axis < 3; ++axis)
        if (placement[axis]) placement[axis]->SetValue(angles[axis]);

    // In tight turns the inner foot steps aside.
    const size_t inner = turnsRight ? 0 : 1;
    const double scale = StepScale(distance);
    if (scale < 0.7 && (phase < 0.5) == turnsRight)
        values[size_t(generator.feet[inner][0])] += std::sin(kTurn * phase) * (1 - scale) * 0.1;
}

void RangeWalk::TurnHead() {
    actor* head = walker.PartNamed("head");
    if (!head || !head->parent) return;
    const double step = std::max(steps.back().way / 2, 0.01), length = range.path.TotalLength();
    Vector3d here, target, direction;
    range.path.PointAtDistance(distance, here, direction);
    if (range.look == WalkRange::Look::NextTurn) {
        const auto next = std::ranges::find_if(turns, [&](const auto& turn) { return turn.first > distance; });
        target = next == turns.end() ? turns.back().second : next->second;
    } else {
        const bool isNear = range.look == WalkRange::Look::AlongPath && distance < length;
        range.path.PointAtDistance((isNear ? distance : length) + step, target, direction);
    }

    // About the axis of the neck. When the target comes to lie behind the figure, the head stays as it is.
    Matrix4 fromWorld;
    MatrixInvert(head->parent->worldMatrix, fromWorld);
    Vector3 wish = MatrixTransformDirection(ToFloat(target - here), fromWorld);
    Vector3 ahead = MatrixTransformDirection({0, 0, 1}, AffineProduct(head->worldMatrix, fromWorld));
    wish.y = ahead.y = 0;
    if (wish.z >= 0.0001f) MatrixRotationBetween(ahead, wish, headTurn);
    head->ApplyRotationMatrix(headTurn, false, false);
    scene.UpdateActor(head);
}

// ---- The feet on the ground ----

RangeWalk::Contact RangeWalk::LowestPoint(const actor& foot) const {
    Contact lowest;
    const auto search = [&](const actor& part) {
        if (!part.geometry) return;
        for (int32_t i = 0; i < part.geometry->numbVerts; ++i) {
            const Vector3 place = MatrixTransformPoint(part.geometry->verts[i], part.displayMatrix);
            if (place.y < lowest.place.y) lowest = {&part, i, place};
        }
    };
    search(foot);
    for (const actor* toe : foot.children)
        if (toe->typeCode == kBodyPartType) search(*toe);
    return lowest;
}

void RangeWalk::MoveFoot(actor& foot, const Vector3& offset) {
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

void RangeWalk::PlaceFeet() {
    constexpr double kFadingStep = 0.2;
    const Step& step = steps[size_t(phase * double(steps.size() - 1) + 0.5)];
    for (size_t side = 0; side < 2; ++side) {
        Foot& foot = feet[side];
        const bool wasHeld = foot.isHeld;
        foot.isHeld = !range.onTheSpot && step.isDown[side];
        if (foot.isHeld && !wasHeld) {
            foot.shift *= float(foot.share);
            foot.heading = heading + foot.turn * foot.share;
        }
        foot.share = foot.isHeld ? 1 : std::max(foot.share - kFadingStep, 0.0);
        if (foot.isHeld) foot.turn = foot.heading - heading;
        TurnFoot(*foot.part, foot.turn * foot.share);
        MoveFoot(*foot.part, foot.shift * float(foot.share));

        if (foot.isHeld && wasHeld) {
            Vector3 slip = foot.contact.place - foot.contact.PlaceNow();
            slip.y = 0;
            MoveFoot(*foot.part, slip);
            foot.shift += slip;
        }
        const float height = LowestPoint(*foot.part).place.y;
        if (height < 0 || foot.isHeld) MoveFoot(*foot.part, {0, -height, 0});
        foot.contact = LowestPoint(*foot.part);
    }
    generator.ReachFeet();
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
    const int length = range.lastFrame - range.firstFrame + 1;
    for (size_t i = 0; i < channels.size(); ++i) {
        CKeyTrack& track = *channels[i]->track;
        const auto blend = [&](int frame, float end, double share) {
            track.SetKey(frame, end + float(share) * (track.ValueAt(float(frame)) - end));
        };
        for (int k = 0; range.blendIn && k < std::min(range.blendInFrames, length); ++k)
            blend(range.firstFrame + k, ends[i][0], double(k) / range.blendInFrames);
        for (int k = 0; range.blendOut && k < std::min(range.blendOutFrames, length); ++k)
            blend(range.lastFrame - k, ends[i][1], double(k) / range.blendOutFrames);
    }
}

bool CWalkGenerator::Generate() {
    if (!walker || !walker->root) return false;
    const Restoring controller(gCurrentAnimController, walker->scene->animController.get());
    SwitchLegsOn();
    const bool isDone = RangeWalk(*this, *walker).Run();
    for (size_t side = 0; side < 2; ++side) {
        const actor* foot = walker->PartNamed(side == 0 ? "lFoot" : "rFoot");
        if (switchedOn[side] && foot) walker->BakeChain(foot->goalOfChain, false);
        switchedOn[side] = false;
    }
    walker->UpdateInkyChannels();
    return isDone;
}
