#include "tavex/scene/channels/channel.h"
#include "tavex/scene/actor/turn_keys.h"

#include "tavex/base/safe_numbers.h"
#include "tavex/scene/actor/actor.h"
#include "tavex/scene/anim_controller.h"
#include "tavex/scene/channels/value_operations.h"
#include "tavex/scene/globals.h"
#include "tavex/scene/object_factory.h"
#include "tavex/scene/universe/universe.h"

namespace {

constexpr size_t kNameLength = 31;

float CurrentFrame() {
    return gCurrentAnimController ? gCurrentAnimController->CurrentFrame() : 0;
}
int FrameCount() {
    return gCurrentAnimController ? gCurrentAnimController->FrameCount() : 1;
}

// Lets the animation stand at another frame for the length of a block. Nobody is told.
class AtFrame {
  public:
    explicit AtFrame(float frame) {
        if (!controller) return;
        hadChanged = controller->HasFrameChanged();
        controller->SetCurrentFrame(frame, false, false);
    }
    ~AtFrame() {
        if (!controller) return;
        controller->SetCurrentFrame(oldFrame, false, false);
        if (!hadChanged) controller->ClearFrameChanged();
    }
    AtFrame(const AtFrame&) = delete;

  private:
    CAnimController* controller = gCurrentAnimController;
    float oldFrame = CurrentFrame();
    bool hadChanged = false;
};

}  // namespace

CChannel::CChannel(ObjectTypeCode newTypeCode, CSceneListener* newListener) {
    typeCode = newTypeCode;
    listener = newListener;
}

CChannel::~CChannel() = default;

void CChannel::Init(std::string_view name, int newGroup, int newChannelId, actor* newOwner, int newFlags) {
    owner = newOwner;
    scene = owner ? owner->scene : nullptr;
    displayName = internalName = name.substr(0, kNameLength);
    group = newGroup;
    channelId = newChannelId;
    flags = newFlags;
}

void CChannel::SetInternalName(std::string_view name) {
    internalName = name.substr(0, kNameLength);
    if (scene) scene->sceneFlags |= kNamesChanged;
}

void CChannel::SetDisplayName(std::string_view name) {
    displayName = name.substr(0, kNameLength);
    if (scene) scene->sceneFlags |= kNamesChanged;
}

void CChannel::Apply(float weight) {
    if (flags & kDisposeOnApply && owner) owner->ChannelRemoved(this);
}

// How far a wrist or an ankle turns counts from its limb. While hand or foot hangs on something else, its dials don't.
static bool CountsFromElsewhere(const CChannel& channel) {
    const bool turns = channel.channelId >= kRotateXId && channel.channelId <= kRotateZId;
    return turns && channel.owner && channel.owner->parent != channel.owner->AnatomicalParent();
}

bool CChannel::LimitsApply() const {
    return (gUseLimits && !CountsFromElsewhere(*this)) || flags & kForceLimits;
}

float CChannel::Clamped(float value) const {
    if (clampMin && value < min) value = min;
    if (clampMax && value > max) value = max;
    return value;
}

void CChannel::SetValue(float value) {
    if (!owner || std::isnan(value)) return;
    if (owner->IsLocked() && owner->channels.Contains(this)) return;  // one that is being made gets its first value
    value = Bounded(value, kLargestValue);
    staticValue = LimitsApply() ? Clamped(value) : value;
    cacheFirstFrame = -1;

    bool inserted = false;
    const int frame = int(CurrentFrame());
    KeyTurnAsShown(*this, frame, frame);
    track->SetKey(frame, staticValue, &inserted);
    PushToLink();
    if (inserted) owner->Invalidate();
    owner->MarkChanged();
}

float CChannel::GetValue() {
    float value = track->IsStatic() ? staticValue : TrackValue();
    // Channels that follow each other in a circle: the one asked first sees the others without it.
    if (!valueOps.empty() && !isEvaluated && !(scene && scene->rawValues)) {
        const Restoring guard(isEvaluated, true);
        for (const auto& op : valueOps) value = op->Apply(value);
    }
    value = Bounded(value, kLargestValue);
    return LimitsApply() ? Clamped(value) : value;
}

float CChannel::TrackValue() {
    return track->ValueAt(CurrentFrame());
}

void CChannel::SetValueAtFrame(float value, int frame) {
    if (frame >= FrameCount()) return;
    const AtFrame there(static_cast<float>(frame));
    SetValue(value);
}

float CChannel::ValueAtFrame(float frame) {
    if (frame >= float(FrameCount())) return 0;
    const AtFrame there(frame);
    return GetValue();
}

void CChannel::Reapply() {
    SetValue(initValue);
    dragStartValue = initValue;
}

void CChannel::RefreshValue() {
    KeepInStep();
    initValue = track->IsStatic() ? staticValue : TrackValue();
}

void CChannel::KeyAtCurrentFrame() {
    KeyTurnAsShown(*this, int(CurrentFrame()), int(CurrentFrame()));
    track->SetKey(int(CurrentFrame()), track->ValueAt(CurrentFrame()));
    if (owner) owner->Invalidate();
}

void CChannel::KeyAllWithValue(float value) {
    const std::vector<KeyRecord> keys(track->Keys().begin(), track->Keys().end());
    for (const KeyRecord& key : keys) SetValueAtFrame(value, key.frame);
}

// The keys as they stand: limits and value operations take no part, so that a second call undoes the first.
void CChannel::NegateKeysInRange(int fromFrame, int toFrame) {
    for (int i = 0; i < track->KeyCount(); ++i) {
        KeyRecord* key = track->KeyAt(i);
        if (key->frame >= fromFrame && key->frame <= toFrame) key->value = -key->value;
    }
    track->MarkSplineDirty();
    cacheFirstFrame = -1;
}

void CChannel::KeyEveryNth(int fromFrame, int toFrame, int n) {
    if (track->IsLocked() || track->IsStatic() || n < 1) return;
    std::vector<int> frames;
    for (int frame = fromFrame; frame < toFrame; frame += n) frames.push_back(frame);
    KeyTurnAsShown(*this, frames);
    // All values are taken before the first key goes, or the curve would drift while it is being sampled.
    std::vector<KeyRecord> samples;
    for (const int frame : frames) samples.push_back({.frame = frame, .value = track->ValueAt(float(frame))});
    for (int frame = fromFrame; frame < toFrame; ++frame)
        if ((frame - fromFrame) % n != 0) track->DeleteKeyAtFrame(frame);
    for (const KeyRecord& sample : samples) track->SetKey(sample.frame, sample.value);
}

void CChannel::MoveKeys(int fromFrame, int toFrame, int offset, bool keepSource) {
    track->MoveKeys(fromFrame, toFrame, offset, keepSource, FrameCount());
    if (owner) owner->Invalidate();
}

void CChannel::ThinKeys(int fromFrame, int toFrame) {
    track->ThinKeys(fromFrame, toFrame, ThinningTolerance());
}

void CChannel::ClampKeys() {
    if (!LimitsApply()) return;
    for (int i = 0; i < track->KeyCount(); ++i) track->KeyAt(i)->value = Clamped(track->KeyAt(i)->value);
    track->MarkSplineDirty();
    if (owner) owner->MarkChanged();
}

void CChannel::NextKeyAfterCurrent(int* frame) {
    const int current = int(CurrentFrame()), next = track->NextKeyFrame(current);
    if (next > current && next < *frame) *frame = next;
}

void CChannel::PrevKeyBeforeCurrent(int* frame) {
    *frame = std::max(*frame, track->PrevKeyFrame(int(CurrentFrame())));
}

void CChannel::InvalidateSpline() {
    track->MarkSplineDirty();
}

// Along a chain of links; where they run in a circle it ends at the first channel met again.
void CChannel::PushToLink() {
    static bool pushing = false;
    if (!link || pushing) return;
    const Restoring guard(pushing, true);
    const int frame = int(CurrentFrame());
    std::vector<CChannel*> reached = {this};
    for (CChannel* next = link; next && !std::ranges::count(reached, next); next = next->link) {
        next->SetValueAtFrame(reached.back()->GetValue(), frame);
        reached.push_back(next);
    }
}

CValueOp* CChannel::AddValueOp(std::unique_ptr<CValueOp> op) {
    for (const auto& present : valueOps) {
        const bool sameSource = op->source && present->source == op->source;
        if (sameSource || present->HasSameNames(*op)) return nullptr;
    }
    op->channel = this;
    op->AddDependent(this);
    valueOps.push_back(std::move(op));
    return valueOps.back().get();
}

void CChannel::RemoveValueOp(CValueOp* op) {
    const auto found = std::ranges::find(valueOps, op, &std::unique_ptr<CValueOp>::get);
    if (found == valueOps.end()) return;
    const std::unique_ptr<CValueOp> removed = std::move(*found);
    valueOps.erase(found);
}

void CChannel::BeginTracking() {
    gChannelTracking = true;
    if (IsRelative()) dragStartValue = GetValue();
}

void CChannel::EndTracking() {
    gChannelTracking = false;
    if (IsRelative() && GetValue() != 0) SetValue(0);  // a mere click leaves no key
}

CChannel* CChannel::Clone(actor* newOwner) {
    auto* copy = NewObject<CChannel>(typeCode, scene, listener);
    if (!copy) return nullptr;
    copy->Init(internalName, group, channelId, newOwner, flags);
    copy->CopyFrom(this);
    return copy;
}

void CChannel::CopyFrom(const CChannel* source) {
    flags = source->flags;
    sensitivity = source->sensitivity;
    trackingScale = source->trackingScale;
    dragStartValue = source->dragStartValue;
    staticValue = source->staticValue;
    max = source->max;
    min = source->min;
    initValue = source->initValue;
    group = source->group;
    channelId = source->channelId;
    clampMin = source->clampMin;
    clampMax = source->clampMax;
}

int CChannel::ReadOldValues(std::FILE* file) {
    fresh = false;
    float value = 0;
    for (int frame = 0; frame < FrameCount(); ++frame) {
        if (std::fscanf(file, "%f", &value) != 1) return -1;
        if (track->FindKey(frame) >= 0) track->SetKey(frame, value);
    }
    if (std::fscanf(file, "%f %f", &min, &max) != 2) return -1;
    if (gSceneFileVersion > 1.1f && std::fscanf(file, "%f", &initValue) != 1) return -1;
    if (owner) owner->MarkChanged();
    return 0;
}

void KeyChannelAtCurrentFrame(CChannel* channel) {
    channel->KeyAtCurrentFrame();
}
