#include "tavex/scene/channels/worn_sizes.h"

#include <algorithm>
#include <cmath>
#include <functional>
#include <set>

#include "tavex/base/vectors_and_matrices.h"
#include "tavex/scene/actor/actor.h"
#include "tavex/scene/anim_controller.h"
#include "tavex/scene/channels/channel_kinds.h"
#include "tavex/scene/figure/body_parts.h"
#include "tavex/scene/figure/figure.h"
#include "tavex/scene/globals.h"
#include "tavex/scene/universe/universe.h"

namespace {

int CurrentFrame() {
    return gCurrentAnimController ? int(gCurrentAnimController->CurrentFrame()) : 0;
}

// A dial as it was.
struct DialState {
    explicit DialState(const CChannel& dial)
        : track(*dial.track), staticValue(dial.staticValue), initValue(dial.initValue) {}

    // The same at each frame.
    DialState(float value, float initValue) : staticValue(value), initValue(initValue) {
        track.SetKeys({{.value = value}});
    }

    // Keys are compared only when somebody has touched them: this is asked whenever a size is.
    bool IsSameAs(const CChannel& dial) {
        const bool isStatic = track.IsStatic();
        if (isStatic != dial.track->IsStatic() || initValue != dial.initValue) return false;
        if (isStatic && staticValue != dial.staticValue) return false;
        if (track.Version() == dial.track->Version()) return true;
        if (!std::ranges::equal(track.Keys(), dial.track->Keys())) return false;
        track = *dial.track;
        return true;
    }
    float ValueAt(int frame) const { return track.IsStatic() ? staticValue : track.ValueAt(float(frame)); }
    std::span<const KeyRecord> Keys() const { return track.IsStatic() ? std::span<const KeyRecord>() : track.Keys(); }
    bool HasKeyAt(int frame) const { return !track.IsStatic() && track.FindKey(frame) >= 0; }
    bool IsConstant() const {
        const auto keys = Keys();
        return std::ranges::all_of(keys, [&](const KeyRecord& key) { return key.value == keys.front().value; });
    }

    // Apart from keys that change nothing.
    bool HasValuesOf(const DialState& other) const {
        if (IsConstant() && other.IsConstant()) return ValueAt(0) == other.ValueAt(0);
        return std::ranges::equal(Keys(), other.Keys());
    }

    CKeyTrack track;
    float staticValue, initValue;
};

// One of the dials that tell the size of who wears it.
struct LeadingDial {
    LeadingDial(CChannel& dial, float share) : dial(&dial), share(share), then(dial), now(dial) {}

    ObjectRef<CChannel> dial;
    float share;  // the only dial of a hat follows those of single axes, too, which are three
    DialState then, now;
};

// Hands and what gives its size to all that hangs on it are no measure for a hat.
bool HasOwnSize(actor& part) {
    const auto* const own = dynamic_cast<const CScaleChannel*>(part.FindChannelById(kScaleXId));
    return own && !own->Propagates() && !part.HasBaseName("lHand") && !part.HasBaseName("rHand");
}

bool IsOnPart(const actor& object) {
    return object.typeCode == kPropType && !object.HasFlag(kActorBeside) && IsFigureBodyPart(object.parent);
}

actor* WearerOfPart(const actor& object) {
    return object.conformingTarget ? object.conformingTarget.Get() : IsOnPart(object) ? object.parent.Get() : nullptr;
}

// In an old file they may wear each other.
bool IsWornBy(const actor& object, const actor& wearer) {
    constexpr int kMostLayers = 100;
    const actor* each = &wearer;
    for (int layer = 0; each && layer < kMostLayers; ++layer, each = WearerOfPart(*each))
        if (each == &object) return false;
    return !each;
}

template <typename Visit>
void ForEachFittedDial(const actor& object, Visit visit) {
    for (CChannel* channel : object.channels)
        if (auto* const dial = dynamic_cast<CFittedChannel*>(channel)) visit(*dial);
}

template <typename Visit>
void ForEachWornDial(const actor& wearer, Visit visit) {
    if (wearer.conformerCount) {
        for (CDependency* object : wearer.dependents)
            if (const auto* part = dynamic_cast<actor*>(object); part && part->conformingTarget == &wearer)
                ForEachFittedDial(*part, visit);
    }
    for (const actor* child : wearer.children)
        if (IsOnPart(*child)) ForEachFittedDial(*child, visit);
}

}  // namespace

// Since when a dial has fitted, and who leads it.
struct CFittedChannel::Fit {
    Fit(CFittedChannel& own, actor& wearer) : wearer(&wearer), then(own), now(own) {
        if (!IsWornBy(*own.owner, wearer)) return;
        if (own.owner->conformingTarget) {
            if (CChannel* const dial = wearer.FindChannelById(own.channelId)) leading.emplace_back(*dial, 1.0f);
        } else if (own.channelId == kScaleId && HasOwnSize(wearer)) {
            for (const int id : {kScaleXId, kScaleYId, kScaleZId, kScaleId})
                if (CChannel* const dial = wearer.FindChannelById(id))
                    leading.emplace_back(*dial, id == kScaleId ? 1 : 1 / 3.0f);
        }
    }

    // How wide it is where it was as wide as given, and the wearer has changed.
    float Fitted(float value, bool adds, auto valueOf) const {
        constexpr float kLeast = 1e-6f;
        for (const LeadingDial& each : leading) {
            const float before = valueOf(each.then), after = valueOf(each.now);
            if (before == after) continue;
            if (adds)
                value += after - before;
            else if (std::min(before, after) > kLeast)
                value *= each.share == 1 ? after / before : std::pow(after / before, each.share);
        }
        return value;
    }

    // Its keys stand where it or the wearer has some. Those that it owes to the wearer go with the wearer's.
    std::vector<KeyRecord> FittedKeys(bool adds) const {
        std::set<int> frames;
        for (const KeyRecord& key : then.track.Keys()) {
            const auto had = [&](const LeadingDial& each) { return each.then.HasKeyAt(key.frame); };
            const auto has = [&](const LeadingDial& each) { return each.now.HasKeyAt(key.frame); };
            if (key.frame == 0 || std::ranges::none_of(leading, had) || std::ranges::any_of(leading, has))
                frames.insert(key.frame);
        }
        if (frames.empty()) frames.insert(then.track.KeyAt(0)->frame);
        for (const LeadingDial& each : leading)
            for (const KeyRecord& key : each.now.Keys()) frames.insert(key.frame);

        std::vector<KeyRecord> keys;
        for (const int frame : frames) {
            KeyRecord key = *then.track.KeyAt(std::max(then.track.KeyIndexAtOrBefore(frame), 0));
            for (const LeadingDial& each : leading)
                if (each.now.HasKeyAt(frame)) key = *each.now.track.KeyAt(each.now.track.FindKey(frame));
            key.frame = frame;
            key.value = Fitted(then.track.ValueAt(float(frame)), adds,
                               [&](const DialState& dial) { return dial.ValueAt(frame); });
            keys.push_back(key);
        }
        return keys;
    }

    ObjectRef<actor> wearer;
    std::vector<LeadingDial> leading;
    DialState then, now;
};

CFittedChannel::CFittedChannel(ObjectTypeCode typeCode, CSceneListener* listener) : CChannel(typeCode, listener) {}

CFittedChannel::~CFittedChannel() = default;

actor* CFittedChannel::Wearer() const {
    const bool follows = owner && (owner->conformingTarget || valueOps.empty());  // hair has operations for that
    return follows ? WearerOfPart(*owner) : nullptr;
}

void CFittedChannel::SetValue(float value) {
    KeepInStep();
    CChannel::SetValue(value);
    KeepInStep();
}

float CFittedChannel::GetValue() {
    KeepInStep();
    return CChannel::GetValue();
}

void CFittedChannel::FitsNow() {
    actor* const wearer = Wearer();
    fit = wearer ? std::make_unique<Fit>(*this, *wearer) : nullptr;
}

// What has been given to the garment itself counts from there: its own values, keys that came with a file or by undo.
void CFittedChannel::KeepInStep() {
    const actor* const wearer = Wearer();
    if (!wearer) {
        fit.reset();
        return;
    }
    if (isStaying || (scene && scene->isBeingRead)) return;
    const auto hasChanged = [](LeadingDial& each) { return each.dial && !each.now.IsSameAs(*each.dial); };
    if (fit && fit->wearer == wearer)
        for (const LeadingDial& each : fit->leading)
            if (each.dial) each.dial->KeepInStep();
    if (!fit || fit->wearer != wearer || !fit->now.IsSameAs(*this)) return FitsNow();
    if (std::ranges::none_of(fit->leading, hasChanged)) return;
    if (owner->IsLocked()) return FitsNow();

    bool isSame = true;
    for (LeadingDial& each : fit->leading) {
        if (each.dial) each.now = DialState(*each.dial);
        isSame = isSame && each.then.HasValuesOf(each.now);
    }
    const int frame = CurrentFrame();
    const bool adds = IsTaper();
    track->SetKeys(isSame ? std::vector(fit->then.track.Keys().begin(), fit->then.track.Keys().end())
                          : fit->FittedKeys(adds));
    staticValue = fit->Fitted(fit->then.staticValue, adds, [&](const DialState& dial) { return dial.ValueAt(frame); });
    initValue = fit->Fitted(fit->then.initValue, adds, std::mem_fn(&DialState::initValue));
    fit->now = DialState(*this);
    owner->Invalidate();
    owner->MarkChanged();
}

// What has no size of its own takes that of the wearer. Else it was made to fit who wears it now, or has keys for that.
void CFittedChannel::PutOn() {
    FitsNow();
    if (!fit || fit->leading.empty() || !fit->then.IsConstant()) return;
    const float atRest = IsTaper() ? 0 : 1;
    LeadingDial& leading = fit->leading.front();
    const bool isAtRest = fit->then.ValueAt(0) == atRest;
    const int frame = CurrentFrame();
    leading.then = isAtRest ? DialState(atRest, atRest) : DialState(leading.now.ValueAt(frame), leading.now.initValue);
    leading.now = leading.then;
    KeepInStep();
}

// What is as large as its wearer has that size from him: whoever comes next gives it another.
void CFittedChannel::TakeOff() {
    CChannel* const wearers = owner->conformingTarget->FindChannelById(channelId);
    if (!wearers || owner->IsLocked()) return;
    KeepInStep();
    const DialState own(*this), his(*wearers);
    const float atRest = IsTaper() ? 0 : 1;
    const auto isHis = [&](const KeyRecord& key) {
        return std::abs(own.ValueAt(key.frame) - his.ValueAt(key.frame)) < 1e-4f;
    };
    const auto isAtRest = [&](const KeyRecord& key) { return key.value == atRest; };
    if (!std::ranges::all_of(track->Keys(), isHis) || std::ranges::all_of(track->Keys(), isAtRest)) return;
    staticValue = initValue = atRest;
    track->SetKeys({{.value = atRest}});
}

void TakeOff(actor& part) {
    ForEachFittedDial(part, std::mem_fn(&CFittedChannel::TakeOff));
}

void PutOn(actor& part) {
    ForEachFittedDial(part, std::mem_fn(&CFittedChannel::PutOn));
}

void KeepWornInStep(actor& wearer) {
    ForEachWornDial(wearer, std::mem_fn(&CFittedChannel::KeepInStep));
}

void KeepAllInStep(CUniverse& scene) {
    scene.ForEachActor([](actor* object) {
        for (CChannel* channel : object->channels) channel->KeepInStep();
    });
}

void TakeAllAsFitting(CUniverse& scene) {
    scene.ForEachActor([](actor* object) { ForEachFittedDial(*object, std::mem_fn(&CFittedChannel::FitsNow)); });
}

WornStays::WornStays(actor& wearer) {
    ForEachWornDial(wearer, [&](CFittedChannel& dial) {
        if (dial.isStaying) return;
        dial.KeepInStep();
        dial.isStaying = true;
        dials.emplace_back(&dial);
    });
}

WornStays::~WornStays() {
    for (CFittedChannel* dial : dials) {
        if (!dial) continue;
        dial->isStaying = false;
        dial->FitsNow();
    }
}

// By their boxes in the space of the part.
bool Touches(const actor& object, const actor& part) {
    constexpr float kNear = 0.01f;
    Matrix4 toPart;
    if (!object.geometry || !part.geometry || !MatrixInvert(part.displayMatrix, toPart)) return true;
    toPart = AffineProduct(object.displayMatrix, toPart);
    const auto boxOf = [](const GeomMesh& mesh, const Matrix4& place) {
        std::vector<Vector3> points(mesh.numbVerts);
        MatrixTransformPoints(mesh.verts, points.data(), mesh.numbVerts, place);
        BoundingBox box;
        InitBounds(&box);
        ExtendBounds(points.data(), int(points.size()), &box);
        return box;
    };
    const BoundingBox own = boxOf(*object.geometry, toPart), other = boxOf(*part.geometry, {});
    for (int axis = 0; axis < 3; ++axis)
        if (own.minimum[axis] > other.maximum[axis] + kNear || other.minimum[axis] > own.maximum[axis] + kNear)
            return false;
    return true;
}

float SizeForWorn(actor& part) {
    if (!HasOwnSize(part)) return 1;
    float volume = 1;
    for (const int id : {kScaleXId, kScaleYId, kScaleZId, kScaleId, kScaleId, kScaleId})
        if (CChannel* const scale = part.FindChannelById(id)) volume *= scale->GetValue();
    return std::cbrt(volume);
}
