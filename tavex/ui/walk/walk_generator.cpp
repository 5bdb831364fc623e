#include "tavex/ui/walk/walk_generator.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "platform/clock.h"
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

PhaseCurve CaptureCurve(const CKeyTrack& track) {
    PhaseCurve curve;
    const std::span<const KeyRecord> keys = track.Keys();
    const double first = keys.front().frame, length = std::max(keys.back().frame - first, 1.0);
    for (const KeyRecord& key : keys) curve.points.push_back({(key.frame - first) / length, key.value});
    return curve;
}

}  // namespace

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
    if (walker != newWalker) switchedOn = {};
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
    SwitchLegsOn();
}

void CWalkGenerator::SwitchLegsOn() {
    const Restoring controller(gCurrentAnimController, walker->scene->animController.get());
    for (size_t side = 0; side < 2; ++side) {
        const actor* foot = walker->PartNamed(side == 0 ? "lFoot" : "rFoot");
        if (!foot || !foot->goalOfChain || foot->goalOfChain->IsOn()) continue;
        walker->BakeChainFromOff(foot->goalOfChain, false);
        switchedOn[side] = true;
    }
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
    scene.SetCurrentFigure(walker);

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
    int status = 0;
    { status = scene.ReadFile(path.c_str(), {kNormalIO | kPoseIO | kFrameRangeIO}); }
    walker->BakeAllChainsFromOff(false);
    if (status != 0) return false;

    for (Driven& value : driven) {
        if (!value.channel) continue;
        if (level >= 0 && int(value.levels.size()) <= level) value.levels.resize(size_t(level) + 1);
        (level < 0 ? value.base : value.levels[size_t(level)]) = CaptureCurve(*value.channel->track);
        value.channel->track->KeepFirstKey();
    }
    MeasureLift();
    return true;
}

bool CWalkGenerator::LoadBaseWalk(const char* path) {
    return LoadMotion(path ? path : GetIndexedString(kWalkTexts, 2), -1);
}

static std::string LevelPath(const std::string& name) {
    std::string path = GetIndexedString(kWalkTexts, 14);
    if (const size_t place = path.find("%s"); place != std::string::npos) path.replace(place, 2, name);
    return path;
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

double CWalkGenerator::Mixed(const Driven& value, double phase) const {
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
    for (size_t i = 0; i < driven.size(); ++i) values[i] = Mixed(driven[i], phase);
    const auto change = [&](int index, auto&& newValue) {
        if (index >= 0) values[size_t(index)] = newValue(values[size_t(index)]);
    };

    if (std::abs(style.headBounce) > kNothing) {
        const double nod = std::sin(2 * kTurn * phase) * 60 * style.headBounce;
        change(IndexOf("head", kRotateXId), [&](double) { return nod; });
    }
    for (size_t side = 0; side < 2; ++side) {
        // Lifted by 0.25 at most; less than the walk itself lifts them, they drag over the ground.
        const double height = footLift[side];
        change(feet[side][2], [&](double forward) { return forward * (1 + style.stride); });
        change(feet[side][1], [&](double lift) {
            if (lift <= 0 || height <= 0) return lift;
            return lift + (style.legLift > 0 ? std::max(0.25 - height, 0.0) / height : 1) * lift * style.legLift;
        });
        const char* shoulder = side == 0 ? "lShldr" : "rShldr";
        change(IndexOf(shoulder, kRotateYId), [&](double swing) { return swing * (1 + style.armSwing); });
        change(IndexOf(shoulder, kRotateZId), [&](double lift) { return lift * (1 - style.armOut); });
    }
    if (std::abs(style.hipSwing) > kNothing) {
        const double sway = std::sin(kTurn * phase) * 45 * style.hipSwing;
        change(IndexOf("hip", kRotateZId), [&](double) { return sway; });
        change(IndexOf("abdomen", kRotateZId), [&](double lean) { return lean - sway; });
    }
    return values;
}

void CWalkGenerator::MeasureLift() {
    footLift = {};
    for (size_t side = 0; side < 2; ++side) {
        const int lift = feet[side][1];
        for (int k = 0; lift >= 0 && k < kPreviewFrames; ++k)
            footLift[side] = std::max(footLift[side], Mixed(driven[size_t(lift)], double(k) / kPreviewFrames));
    }
}

void CWalkGenerator::SetValues(const Values& values) {
    for (size_t i = 0; i < driven.size(); ++i)
        if (driven[i].channel && !driven[i].base.points.empty()) driven[i].channel->SetValue(float(values[i]));
}

// ---- Legs ----

namespace {

// A thigh and a shin, where the turns of the cycle put them, and the ankle that they have to reach. In the world.
struct Leg {
    explicit Leg(const actor& foot) : shin(foot.nonInkyParent) {
        thigh = shin ? shin->parent.Get() : nullptr;
        knee = shin ? shin->FindChannelById(kRotateXId) : nullptr;
        if (!thigh || !thigh->parent || !knee) return;
        hip = MatrixTransformPoint(thigh->origin, thigh->displayMatrix);
        const Vector3 middle = MatrixTransformPoint(shin->origin, shin->displayMatrix);
        end = MatrixTransformPoint(foot.origin, shin->displayMatrix);
        ankle = MatrixTransformPoint(foot.origin, foot.displayMatrix);
        upper = Length(middle - hip);
        lower = Length(end - middle);
    }
    bool IsComplete() const { return upper > 0 && lower > 0; }

    actor *shin, *thigh = nullptr;
    CChannel* knee = nullptr;
    Vector3 hip, end, ankle;
    double upper = 0, lower = 0;
};

}  // namespace

// The hip comes down as far as long steps ask for, and the knees bend the way they usually do: from a straight leg the
// chain might bend it backwards.
void CWalkGenerator::ReachFeet() {
    actor* hip = walker->PartNamed("hip");
    CChannel* height = hip ? hip->FindChannelById(kTranslateYId) : nullptr;
    const actor* feetParts[] = {walker->PartNamed("lFoot"), walker->PartNamed("rFoot")};
    double tooHigh = 0;
    for (const actor* foot : feetParts) {
        if (!foot) continue;
        const Leg leg(*foot);
        const Vector3 way = leg.hip - leg.ankle;
        const double reach = (leg.upper + leg.lower) * 0.998, across = std::hypot(way.x, way.z);
        if (leg.IsComplete() && across < reach)
            tooHigh = std::max(tooHigh, way.y - std::sqrt(reach * reach - across * across));
    }
    if (height && tooHigh > 0) {
        height->SetValue(height->GetValue() - float(tooHigh / MatrixGetScale(walker->root->displayMatrix).y));
        hip->UpdateTransforms();
    }

    for (const actor* foot : feetParts) {
        if (!foot) continue;
        Leg leg(*foot);
        if (!leg.IsComplete()) continue;
        const double reach = Length(leg.ankle - leg.hip);
        const double cosine =
            (leg.upper * leg.upper + leg.lower * leg.lower - reach * reach) / (2 * leg.upper * leg.lower);
        const double bend = 180 - RadiansToDegrees(std::acos(std::clamp(cosine, -1.0, 1.0)));
        const int curve = IndexOf(BaseName(leg.shin->internalName), kRotateXId);
        double usual = 0;
        if (curve >= 0)
            for (const PhaseCurve::Point& point : driven[size_t(curve)].base.points) usual += point.value;
        leg.knee->SetValue(float(std::copysign(bend, usual)));
        leg.thigh->UpdateTransforms();

        leg = Leg(*foot);
        Matrix4 fromWorld, turn;
        MatrixInvert(leg.thigh->parent->worldMatrix, fromWorld);
        MatrixRotationBetween(MatrixTransformDirection(leg.end - leg.hip, fromWorld),
                              MatrixTransformDirection(leg.ankle - leg.hip, fromWorld), turn);
        leg.thigh->ApplyRotationMatrix(turn, false, false);
    }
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
    if (phase == 0) MeasureLift();
    SetValues(ValuesAt(phase));
    walker->scene->UpdateFigure(walker);
    ReachFeet();
    walker->scene->UpdateFigure(walker);
    walker->SolveChains();
}
