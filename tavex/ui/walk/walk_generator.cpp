#include "tavex/ui/walk/walk_generator.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "platform/clock.h"
#include "tavex/base/alert_hook.h"
#include "tavex/base/resource_ids.h"
#include "tavex/base/text_lines_and_paths.h"
#include "tavex/base/vectors_and_matrices.h"
#include "tavex/fileformat/scene_io.h"
#include "tavex/scene/actor/actor.h"
#include "tavex/scene/anim_controller.h"
#include "tavex/scene/channels/channel.h"
#include "tavex/scene/figure/figure.h"
#include "tavex/scene/universe/hierarchy_tree.h"
#include "tavex/scene/universe/lookups.h"
#include "tavex/scene/universe/universe.h"

namespace {

constexpr int kPreviewFrames = 30;
constexpr int kLongestMotion = 1000;  // frames that a motion file may have
constexpr double kTurn = 2 * std::numbers::pi;
constexpr float kNothing = 0.00001f;
constexpr double kTiny = 0.000001;

}  // namespace

PhaseCurve CWalkGenerator::CaptureCurve(const CChannel& channel) {
    PhaseCurve curve;
    const std::span<const KeyRecord> keys = channel.track->Keys();
    if (keys.empty()) return curve;
    const double first = keys.front().frame, length = std::max(keys.back().frame - first, 1.0);
    for (const KeyRecord& key : keys) curve.points.push_back({(key.frame - first) / length, key.value});
    return curve;
}

double EvalPhaseCurve(const PhaseCurve& curve, double phase) {
    const auto& points = curve.points;
    const int last = int(points.size()) - 1;
    if (last < 0) return 0;
    if (last == 0) return points[0].value;
    if (last == 1) return points[0].value + phase * (points[1].value - points[0].value);

    int i = 0;
    while (i < last - 1 && points[i + 1].phase + 0.000001 < phase) ++i;
    const double u = std::clamp((phase - points[i].phase) / (points[i + 1].phase - points[i].phase), 0.0, 1.0);
    const double p1 = points[i].value, p2 = points[i + 1].value;
    const double p0 = i > 0 ? points[i - 1].value : 2 * p1 - p2;
    const double p3 = i + 2 <= last ? points[i + 2].value : 2 * p2 - p1;
    const double u2 = u * u, u3 = u2 * u;
    return 0.5 * (p1 * (3 * u3 - 5 * u2 + 2) + p2 * (u + 4 * u2 - 3 * u3) + p0 * (2 * u2 - u3 - u) + p3 * (u3 - u2));
}

// ---- The figure ----

int CWalkGenerator::IndexOf(std::string_view part, int channelId) const {
    const auto found = std::ranges::find_if(
        driven, [&](const Driven& other) { return other.channelId == channelId && other.part == part; });
    return found == driven.end() ? -1 : int(found - driven.begin());
}

void CWalkGenerator::AttachFigure(figure* newWalker) {
    driven.clear();
    feet.fill({-1, -1, -1});
    SetFigure(newWalker);
    if (walker) SwitchLegsOn();
}

void CWalkGenerator::SetFigure(figure* newWalker) {
    walker = newWalker;
    for (Driven& value : driven) value.channel = nullptr;
    if (!walker) return;

    const auto drive = [&](actor* part, int firstId) {
        const std::string name(BaseName(part->internalName));
        for (int id = firstId; id < firstId + 3; ++id) {
            CChannel* channel = part->FindChannelById(id);
            if (!channel) continue;
            const int index = IndexOf(name, id);
            Driven& value = index < 0 ? driven.emplace_back(Driven{name, id}) : driven[size_t(index)];
            value.channel = channel;
        }
    };
    for (actor* part : walker->actors)
        if (part != walker->root && part->typeCode == kBodyPartType) drive(part, kRotateXId);
    for (const char* name : {"hip", "lFoot", "rFoot"})
        if (actor* part = walker->PartNamed(name)) drive(part, kTranslateXId);

    for (size_t side = 0; side < 2; ++side)
        for (int axis = 0; axis < 3; ++axis)
            feet[side][size_t(axis)] = IndexOf(side == 0 ? "lFoot" : "rFoot", kTranslateXId + axis);
}

void CWalkGenerator::SwitchLegsOn() {
    const Restoring controller(gCurrentAnimController, walker->scene->animController.get());
    for (const char* name : {"lFoot", "rFoot"})
        if (const actor* foot = walker->PartNamed(name)) walker->BakeChainFromOff(foot->goalOfChain, false);
    walker->UpdateInkyChannels();
}

// ---- Motion files ----

bool CWalkGenerator::LoadMotion(const std::string& path, int level) {
    if (!walker || !walker->root) return false;
    CUniverse& scene = *walker->scene;
    CAnimController& animation = *scene.animController;
    const Restoring controller(gCurrentAnimController, &animation);
    const Restoring batch(gBatchUpdate, true);
    if (animation.FrameCount() < kLongestMotion) animation.SetFrameCount(kLongestMotion, false, false);
    animation.SetCurrentFrame(0, false, false);
    const Selection::StandIn posed(scene, walker);

    // The file turns thighs and shins. Switching the chains on again gives the way of the feet.
    walker->SetQuaternionRotation(false);
    const auto clear = [&] {
        for (const Driven& value : driven) {
            if (!value.channel) continue;
            value.channel->track->KeepFirstKey();
            value.channel->SetValue(0);
        }
    };
    clear();
    walker->BakeAllChains(false);
    clear();
    const int status = scene.ReadFile(path.c_str(), {kNormalIO | kPoseIO | kFrameRangeIO});
    walker->BakeAllChainsFromOff(false);
    if (status != 0) return false;

    for (Driven& value : driven) {
        if (!value.channel) continue;
        if (level >= 0 && int(value.levels.size()) <= level) value.levels.resize(size_t(level) + 1);
        (level < 0 ? value.base : value.levels[size_t(level)]) = CaptureCurve(*value.channel);
        value.channel->track->KeepFirstKey();
    }
    return true;
}

bool CWalkGenerator::LoadBaseWalk(const char* path) {
    return LoadMotion(path ? path : GetIndexedString(kWalkTexts, 2), -1);
}

static std::string LevelPath(const std::string& name) {
    return WithName(GetIndexedString(kWalkTexts, 14), name);
}

bool CWalkGenerator::AddStyleLevel(const char* name, float weight) {
    if (!LoadMotion(LevelPath(name), int(style.levels.size()))) return false;
    style.levels.push_back({name, weight});
    return true;
}

bool CWalkGenerator::ReloadStyleLevels() {
    for (size_t level = 0; level < style.levels.size(); ++level)
        if (!LoadMotion(LevelPath(style.levels[level].name), int(level))) return false;
    return true;
}

// ---- The walk at a phase ----

double CWalkGenerator::BlendStyleLevels(int index, double phase) const {
    if (index < 0) return 0;
    const Driven& value = driven[size_t(index)];
    const double base = EvalPhaseCurve(value.base, phase);
    double mixed = base;
    for (size_t level = 0; level < std::min(value.levels.size(), style.levels.size()); ++level) {
        const float weight = style.levels[level].weight;
        if (std::abs(weight) >= kNothing && !value.levels[level].points.empty())
            mixed += (EvalPhaseCurve(value.levels[level], phase) - base) * weight;
    }
    return mixed;
}

CWalkGenerator::Values CWalkGenerator::ValuesAt(double phase) const {
    Values values(driven.size());
    for (size_t i = 0; i < driven.size(); ++i) values[i] = BlendStyleLevels(int(i), phase);
    const auto change = [&](int index, auto&& newValue) {
        if (index >= 0) values[size_t(index)] = newValue(values[size_t(index)]);
    };

    if (std::abs(style.headBounce) > kTiny) {
        const double nod = FastSin(2 * kTurn * phase) * 60 * style.headBounce;
        change(IndexOf("head", kRotateXId), [&](double) { return nod; });
    }
    for (size_t side = 0; side < 2; ++side) {
        constexpr double kFullLift = 0.25;
        const double height = cycle.footHeight[side];
        change(feet[side][2], [&](double forward) { return forward * (1 + style.stride); });
        change(feet[side][1], [&](double lift) {
            if (lift <= 0 || height <= 0) return lift;
            return lift + (kFullLift - height) * (lift / height) * style.legLift;
        });
        const char* shoulder = side == 0 ? "lShldr" : "rShldr";
        change(IndexOf(shoulder, kRotateYId), [&](double swing) { return swing * (1 + style.armSwing); });
        change(IndexOf(shoulder, kRotateZId), [&](double lift) { return lift * (1 - style.armOut); });
    }
    if (std::abs(style.hipSwing) > kTiny) {
        const double sway = FastSin(kTurn * phase) * 45 * style.hipSwing;
        change(IndexOf("hip", kRotateZId), [&](double) { return sway; });
        change(IndexOf("abdomen", kRotateZId), [&](double lean) { return lean - sway; });
    }
    // Strong styles would fold a leg until its foot is at the hip, from where it swings out to any side.
    constexpr double kMostBent = 140;
    for (const char* shin : {"lShin", "rShin"})
        change(IndexOf(shin, kRotateXId), [&](double bend) { return std::min(bend, kMostBent); });
    return values;
}

const CWalkGenerator::CycleStats& CWalkGenerator::ComputeCycleStats() {
    constexpr int kSamples = 100, kMostFlightOfWalk = 10;
    constexpr double kOnTheGround = 0.002, kInTheAir = 0.02, kFlightGain = 1.5;
    std::array<std::array<double, kSamples>, 2> height, forward;
    cycle = {};
    for (size_t side = 0; side < 2; ++side) {
        for (size_t k = 0; k < kSamples; ++k) {
            const double phase = double(k) / (kSamples - 1);
            height[side][k] = BlendStyleLevels(feet[side][1], phase);
            forward[side][k] = BlendStyleLevels(feet[side][2], phase) * (1 + style.stride);
        }
        // A foot that begins on the ground has no height there to measure by: its highest lift stands in.
        cycle.footHeight[side] = height[side][0] > kOnTheGround ? height[side][0] : std::ranges::max(height[side]);
    }

    std::vector<size_t> flight;
    for (size_t k = 0; k < kSamples; ++k)
        if (height[0][k] > kInTheAir && height[1][k] > kInTheAir) flight.push_back(k);
    cycle.isRun = flight.size() > kMostFlightOfWalk;

    // A foot that moves back pushes the body; of two, the slower one.
    double pushedInFlight = 0;
    for (size_t k = 0; k + 1 < kSamples; ++k) {
        const double left = forward[0][k] - forward[0][k + 1], right = forward[1][k] - forward[1][k + 1];
        if (cycle.isRun && k >= flight.front() && k <= flight.back()) {
            pushedInFlight += std::max(left, 0.0) + std::max(right, 0.0);
        } else if (left > 0 && (right <= 0 || left <= right)) {
            cycle.step[0] += left;
        } else if (right > 0) {
            cycle.step[1] += right;
        }
    }
    if (cycle.isRun) {
        const double window = double(flight.back() - flight.front() + 1);
        cycle.flightStart = double(flight.front()) / kSamples;
        cycle.flightEnd = double(flight.back()) / kSamples;
        cycle.flightSpeed = kFlightGain * pushedInFlight / window;
        for (double& step : cycle.step) step += cycle.flightSpeed * window / 2;
    }
    cycle.travel = cycle.step[0] + cycle.step[1];
    return cycle;
}

void CWalkGenerator::SetValues(const Values& values) {
    for (size_t i = 0; i < driven.size(); ++i)
        if (driven[i].channel && !driven[i].base.points.empty()) driven[i].channel->SetValue(float(values[i]));
}

// ---- Live preview ----

void CWalkGenerator::StartPreviewClock() {
    previewStart = host::timeGetTime() - uint32_t(previewFrame * 1000 / kPreviewFrames);
}

bool CWalkGenerator::StepPreview() {
    if (!walker) return false;
    if (previewFrame == 0) previewStart = host::timeGetTime();
    if (int((host::timeGetTime() - previewStart) * kPreviewFrames / 1000) < previewFrame) return false;
    PosePreview(double(previewFrame) / (kPreviewFrames - 1));
    previewFrame = (previewFrame + 1) % kPreviewFrames;
    return true;
}

void CWalkGenerator::PosePreview(double phase) {
    if (!walker) return;
    const Restoring controller(gCurrentAnimController, walker->scene->animController.get());
    if (phase == 0) ComputeCycleStats();
    SetValues(ValuesAt(phase));
    walker->scene->UpdateFigure(walker);
    walker->SolveChains();
}
