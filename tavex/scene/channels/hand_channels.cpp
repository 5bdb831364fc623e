#include "tavex/scene/channels/hand_channels.h"

#include "tavex/scene/actor/actor.h"
#include "tavex/scene/anim_controller.h"
#include "tavex/scene/globals.h"

namespace {

// How the joints of the right hand follow a dial. Those of the left one turn the other way.
struct JointRule {
    const char* joint;  // without the side
    float closing;      // share of a growing dial value, and of a shrinking one
    float opening;
};

constexpr JointRule kGraspRules[] = {
    {"Index1", 0.9f, 1}, {"Mid1", 0.9f, 1}, {"Ring1", 0.9f, 1}, {"Pinky1", 0.9f, 1},
    {"Index2", 1, 1},    {"Mid2", 1, 1},    {"Ring2", 1, 1},    {"Pinky2", 1, 1},
    {"Index3", 1, 0.9f}, {"Mid3", 1, 0.9f}, {"Ring3", 1, 0.9f}, {"Pinky3", 1, 0.9f},
};
constexpr JointRule kThumbRules[] = {{"Thumb1", -0.9f, -1}, {"Thumb2", -1, -1}, {"Thumb3", -1, -0.9f}};
constexpr JointRule kSpreadRules[] = {{"Index1", 1, 1}, {"Mid1", 0.5f, 1}, {"Ring1", -0.5f, -1}, {"Pinky1", -1, -1}};

struct HandDial {
    std::span<const JointRule> rules;
    int placeInOrder;  // which of the joint's rotations, in their order; -1 = the one about y
};

HandDial DialFor(ObjectTypeCode type) {
    switch (type) {
        case kHandGraspChannel: return {kGraspRules, 2};
        case kThumbGraspChannel: return {kThumbRules, -1};
        default: return {kSpreadRules, 1};
    }
}

void TurnJoints(actor* joint, float change, const HandDial& dial) {
    for (actor* child : joint->children) TurnJoints(child, change, dial);
    for (const JointRule& rule : dial.rules) {
        const bool isRight = joint->HasBaseName("r" + std::string(rule.joint));
        if (!isRight && !joint->HasBaseName("l" + std::string(rule.joint))) continue;
        const RotationChannels rotations = joint->RotationOrder();
        CChannel* channel = dial.placeInOrder < 0 ? rotations.channels[1] : rotations.InOrder(dial.placeInOrder);
        if (!channel) return;

        const Restoring limits(gUseLimits, true);
        const float share = (change > 0 ? rule.closing : rule.opening) * (isRight ? 1.0f : -1.0f);
        channel->SetValue(channel->GetValue() + change * share);
        return;
    }
}

}  // namespace

void CHandChannel::Init(std::string_view name, int newGroup, int newChannelId, actor* newOwner, int newFlags) {
    CChannel::Init(name, newGroup, newChannelId, newOwner, newFlags | kRelativeChannel);
}

void CHandChannel::Apply(float weight) {
    const float value = GetValue(), change = value - dragStartValue;
    dragStartValue = value;
    if (gChannelTracking && change != 0)
        for (actor* child : owner->children) TurnJoints(child, change, DialFor(typeCode));
    CChannel::Apply(weight);
}
