// Height in heads: a choice of nine canons that rescale the parts of a standard person.

#include "tavex/base/vectors_and_matrices.h"
#include "tavex/fileformat/internal_names.h"
#include "tavex/scene/actor/actor.h"
#include "tavex/scene/channels/channel.h"
#include "tavex/scene/figure/body_parts.h"
#include "tavex/scene/figure/figure.h"
#include "tavex/scene/figure/height_above_floor.h"
#include "tavex/scene/scene_listener.h"
#include "tavex/scene/universe/carried_sizes.h"
#include "tavex/scene/universe/universe.h"

namespace {

struct Scale {
    float x = 1, y = 1, z = 1;
    float all = 1;
};

// Left and right parts share a row.
enum PartRow { kHead, kNeck, kChest, kAbdomen, kHip, kThigh, kShin, kUpperArm, kForeArm, kHand, kFoot, kPartRows };

struct Canon {
    int command;
    float heads;
    float bodyHeight, bodyScale;  // the body's place over the floor, and its size
    float breastSize;             // 0 = stays as it is
    Scale parts[kPartRows];
};

constexpr Canon kCanons[] = {
    {1148,
     7.5f,
     -0.064f,
     1,
     0,
     {{},
      {0.65f, 1.2f, 1},
      {0.77f, 0.912f, 0.73f},
      {0.84f, 0.912f, 0.95f},
      {0.88f, 0.96f, 0.95f, 0.9f},
      {0.75f, 0.912f, 0.84f},
      {0.79f, 0.864f, 0.9f},
      {0.95f, 0.8f, 0.8f, 0.98f},
      {0.9f, 0.75f, 0.75f},
      {0.91f, 0.9216f, 1, 0.87f},
      {0.9f, 0.8448f, 0.85f}}},
    {1149, 8, -0.01f, 1, 0, {{}, {}, {}, {}, {}, {}, {}, {}, {1, 1, 1.14f}, {}, {}}},
    {1150,
     8.5f,
     0.037f,
     1.05f,
     0,
     {{},
      {0.8f, 1.045f, 1},
      {0.99f, 1.034f, 1},
      {0.88f, 1.045f, 0.9f},
      {0.91f, 0.99f, 1},
      {0.92f, 1.1f, 1},
      {0.96f, 1.045f, 1},
      {1, 0.858f, 0.78f},
      {1.06f, 0.891f, 0.81f},
      {0.88f, 1.034f, 0.85f, 0.91f},
      {}}},
    {1152,
     4,
     -0.326f,
     0.35f,
     -1.6f,
     {{1.0925f, 1.04f, 1, 1.75f},
      {1.064f, 1.27f, 1},
      {1.0545f, 0.77f, 1},
      {1.501f, 1.66f, 1.34f},
      {1.387f, 0.87f, 1.39f},
      {0.9215f, 0.77f, 1},
      {1.2065f, 0.66f, 0.93f},
      {0.95f, 1, 1},
      {0.684f, 1.09f, 1.21f},
      {0.665f, 1.6f, 1.08f},
      {1.349f, 1.14f, 0.79f}}},
    {1153,
     5,
     -0.268f,
     0.51f,
     -1.6f,
     {{1.15f, 1.15f, 1.17f, 1.14f},
      {1, 1.26f, 1},
      {0.87f, 0.89f, 0.9f},
      {1.13f, 1.02f, 0.95f},
      {0.98f, 0.71f, 0.96f},
      {0.77f, 0.94f, 0.75f},
      {0.87f, 0.64f, 0.8f},
      {0.95f, 0.93f, 0.7f},
      {0.72f, 0.81f, 0.85f, 0.95f},
      {0.65f, 0.75f, 0.7f},
      {1.1f, 0.91f, 0.84f}}},
    {1154,
     6,
     -0.211f,
     0.54f,
     -1,
     {{1.42f, 1.3534f, 1.35f},
      {1, 1.26f, 0.9f},
      {0.91f, 1.18f, 0.9f},
      {1.04f, 1.1514f, 1},
      {1.05f, 0.909f, 1},
      {0.82f, 1.1514f, 0.8f},
      {0.87f, 0.8282f, 0.7f},
      {1.04f, 0.7777f, 0.74f},
      {0.85f, 0.8585f, 0.74f},
      {0.89f, 1.0908f, 0.73f},
      {1.08f, 1.1514f, 0.9f}}},
    {1155,
     7,
     -0.143f,
     0.71f,
     -0.4f,
     {{1.32f, 1.34f, 1.29f, 0.95f},
      {0.9f, 1.07f, 1},
      {0.9f, 1.18f, 0.9f},
      {1.04f, 1.14f, 1},
      {1.05f, 0.9f, 1},
      {0.82f, 1.14f, 0.8f},
      {0.87f, 0.82f, 0.7f},
      {0.97f, 0.84f, 0.77f},
      {0.99f, 0.77f, 0.74f},
      {0.76f, 0.97f, 0.73f, 0.8f},
      {1.08f, 1.14f, 0.9f}}},
    {1156,
     9,
     0.048f,
     1.08f,
     0,
     {{1.12f, 1.0812f, 1},
      {},
      {1.25f, 1.06f, 1.15f},
      {1.15f, 1.325f, 1.15f},
      {},
      {1.15f, 1.06f, 1},
      {1.15f, 1.06f, 1},
      {1, 1.06f, 1.15f},
      {1, 1.06f, 1.2f},
      {},
      {}}},
};

const struct {
    const char* part;
    PartRow row;
} kParts[] = {
    {"head", kHead},       {"neck", kNeck},       {"chest", kChest},     {"lCollar", kChest},    {"rCollar", kChest},
    {"abdomen", kAbdomen}, {"hip", kHip},         {"lThigh", kThigh},    {"rThigh", kThigh},     {"lShin", kShin},
    {"rShin", kShin},      {"lShldr", kUpperArm}, {"rShldr", kUpperArm}, {"lForeArm", kForeArm}, {"rForeArm", kForeArm},
    {"lHand", kHand},      {"rHand", kHand},      {"lFoot", kFoot},      {"rFoot", kFoot},
};

// A figure has one build throughout the animation.
void SetChannel(CChannel* channel, float value) {
    if (channel) channel->SetForGood(value);
}

// What changes on the way goes on doing so from its value now.
template <typename Change>
void ChangeKeys(CChannel& channel, float value, Change change) {
    const std::vector<KeyRecord> keys(channel.track->Keys().begin(), channel.track->Keys().end());
    if (keys.size() == 1) return channel.SetForGood(value);
    for (const KeyRecord& key : keys) channel.SetValueAtFrame(change(key.value), key.frame);
    channel.SetStoredValue(value);
}

void SetSize(CChannel* channel, float value) {
    if (!channel) return;
    const float now = channel->GetValue();
    ChangeKeys(*channel, value, [=](float size) { return now == 0 ? value : size * value / now; });
}

void SetTaper(CChannel* channel, float value) {
    if (!channel) return;
    const float now = channel->GetValue();
    ChangeKeys(*channel, value, [=](float taper) { return taper + value - now; });
}

void SetPartScaleChannels(actor* part, const Scale& scale) {
    SetSize(part->FindChannelById(kScaleId), scale.all);
    SetSize(part->FindChannelById(kScaleXId), scale.x);
    SetSize(part->FindChannelById(kScaleYId), scale.y);
    SetSize(part->FindChannelById(kScaleZId), scale.z);
    SetTaper(part->FindChannelByName("taper"), 0);
}

// What hangs on something outside gets its size from there: a limb not from its body, a body not from the scene.
void TakeSizeOfBody(actor& part) {
    if (!IsHeldFromOutside(part)) return;
    const Vector3 holder = SizeOfHolder(part);
    for (int axis = 0; axis < 3; ++axis)
        if (CChannel* const size = part.FindChannelById(kScaleXId + axis))
            SetSize(size, size->GetValue() / holder[axis]);
}

}  // namespace

int figure::CanonTypeCommand() const {
    for (const Canon& canon : kCanons) {
        if (canon.heads == canonType) return canon.command;
    }
    return 1156;
}

void figure::NoteCanonType(int command) {
    for (const Canon& canon : kCanons) {
        if (canon.command == command) canonType = canon.heads;
    }
    BuildCanonScale();
    BuildCanonBox();
}

void figure::ApplyCanonType(int command) {
    static constexpr Canon kUnchanged = {};
    const auto found = std::find_if(std::begin(kCanons), std::end(kCanons),
                                    [&](const Canon& canon) { return canon.command == command; });
    const Canon& canon = found == std::end(kCanons) ? kUnchanged : *found;
    const CarriedOthers hands(*this);

    for (const auto& [name, row] : kParts) {
        actor* part = PartNamed(name);
        if (!part) continue;
        if (row == kChest && canon.breastSize != 0) {
            SetChannel(part->FindChannelByName("BreastSize"), canon.breastSize);
        }
        SetPartScaleChannels(part, canon.parts[row]);
    }
    if (actor* body = PartNamed("BODY")) {
        if (canon.command) {
            if (CChannel* height = body->FindChannelById(kTranslateYId)) {
                const float up = canon.bodyHeight - height->initValue;
                FigureRaise(this, up);
                FigureRaiseAtRest(this, up);
            }
            SetPartScaleChannels(body, {.all = canon.bodyScale});
            TakeSizeOfBody(*body);
        }
        body->UpdateTransforms();
        for (const auto& [name, row] : kParts)
            if (actor* part = PartNamed(name)) TakeSizeOfBody(*part);
        hands.KeepSizeOn(*this);
    }
    if (canon.command) canonType = canon.heads;
    BuildCanonScale();
    BuildCanonBox();
    NotifyOwner(cmdBodyPartMoved);
}
