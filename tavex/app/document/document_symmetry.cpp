// Poses one side of a figure like the other, and shapes that of a chosen garment likewise. Mirrored at the middle of
// the body, turns about y and z and moves along x change their sign.

#include "tavex/app/commands/document_commands.h"
#include "tavex/base/alert_hook.h"
#include "tavex/base/resource_ids.h"
#include "tavex/base/text_lines_and_paths.h"
#include "tavex/scene/actor/actor.h"
#include "tavex/scene/channels/channel.h"
#include "tavex/scene/figure/clothes.h"
#include "tavex/scene/figure/figure.h"
#include "tavex/scene/figure/switched_limbs.h"
#include "tavex/scene/globals.h"
#include "tavex/scene/universe/for_each_object.h"
#include "tavex/scene/universe/lookups.h"
#include "tavex/scene/universe/other_side.h"
#include "tavex/ui/support/command_numbers.h"

namespace {

constexpr struct {
    int id;
    float factor;
} kMirroredChannels[] = {{kRotateXId, 1},     {kRotateYId, -1},   {kRotateZId, -1},  {kScaleId, 1},  {kScaleXId, 1},
                         {kScaleYId, 1},      {kScaleZId, 1},     {kTaperXId, 1},    {kTaperYId, 1}, {kTaperZId, 1},
                         {kTranslateXId, -1}, {kTranslateYId, 1}, {kTranslateZId, 1}};

// Without the side.
constexpr const char* kArmParts[] = {"Collar", "Shldr",  "UpArm",  "ForeArm", "Wrist",   "Hand",   "Thumb1",
                                     "Thumb2", "Thumb3", "Index1", "Index2",  "Index3",  "Mid1",   "Mid2",
                                     "Mid3",   "Ring1",  "Ring2",  "Ring3",   "Pinky1",  "Pinky2", "Pinky3",
                                     "Claw1",  "Claw2",  "Claw3",  "Finger1", "Finger2", "Finger3"};
constexpr const char* kLegParts[] = {"Thigh", "Shin", "Leg", "Ankle", "Foot", "Toe", "Toe1", "Toe2"};

// Parts taper along their own length. Only what IK can carry away moves against its parent.
bool IsMirrored(int id, std::string_view part) {
    const bool isFoot = part == "Foot", isToe = part.starts_with("Toe");
    const bool isOfLeg = isFoot || isToe || std::ranges::count(kLegParts, part);
    switch (id) {
        case kTaperXId: return !isOfLeg && part != "Collar";
        case kTaperYId: return isOfLeg && !isToe;
        case kTaperZId: return isFoot || isToe;
        case kTranslateXId:
        case kTranslateYId:
        case kTranslateZId: return isFoot || part == "Hand";
        default: return true;
    }
}

void UpdateBodies(const ForWhom& whom) {
    for (const figure* object : whom.figures)
        if (actor* body = object->PartNamed("BODY")) body->UpdateTransforms();
}

template <typename Change>
void ForEachPair(const ForWhom& whom, std::span<const char* const> parts, const char* from, const char* to,
                 Change change) {
    for (const figure* object : whom.figures) {
        for (const std::string part : parts) {
            actor *const source = object->PartNamed(from + part), *const target = object->PartNamed(to + part);
            if (source && target) change(part, *source, *target);
        }
    }
}

struct SameDials {
    CChannel *source, *target;
    float factor;
};

// What poses a garment is left to who wears it.
std::vector<SameDials> MirroredDials(std::string_view part, actor& source, actor& target) {
    std::vector<SameDials> all;
    for (const auto& [id, factor] : kMirroredChannels) {
        CChannel *const from = source.FindChannelById(id), *const to = target.FindChannelById(id);
        if (from && to && IsMirrored(id, part) && ChannelToSet(to) == to) all.push_back({from, to, factor});
    }
    return all;
}

void CopySide(const ForWhom& whom, std::span<const char* const> parts, const char* from, const char* to, bool joints) {
    ForEachPair(whom, parts, from, to, [joints](std::string_view part, actor& source, actor& target) {
        for (const SameDials& dials : MirroredDials(part, source, target))
            ChannelCopyValue(dials.source, dials.target, dials.factor);
        if (joints) ActorMirrorJoints(&source, &target);
    });
    UpdateBodies(whom);
}

void CopyWholeSide(const ForWhom& whom, const char* from, const char* to, bool joints) {
    CopySide(whom, kArmParts, from, to, joints);
    CopySide(whom, kLegParts, from, to, joints);
}

// Claws and the fingers of animals change sides in size only.
bool IsExchanged(int id, std::string_view part) {
    const bool isTurn = id >= kRotateXId && id <= kRotateZId;
    return !(isTurn && (part.starts_with("Claw") || part.starts_with("Finger")));
}

// A garment grows with who wears it: its sizes are read before those of the body change.
void ExchangeSides(const ForWhom& whom, std::span<const char* const> parts) {
    const Restoring raw(whom.Figure()->scene->rawValues, true);
    std::vector<std::pair<CChannel*, float>> values;
    ForEachPair(whom, parts, "l", "r", [&values](std::string_view part, actor& left, actor& right) {
        for (const auto& [ofLeft, ofRight, factor] : MirroredDials(part, left, right)) {
            if (!IsExchanged(ofLeft->channelId, part)) continue;
            values.emplace_back(ofLeft, ofRight->GetValue() * factor);
            values.emplace_back(ofRight, ofLeft->GetValue() * factor);
        }
    });
    for (const auto& [channel, value] : values) channel->SetValue(value);
    UpdateBodies(whom);
}

}  // namespace

// IK on one side and off on the other would pull the copied pose apart.
bool TUIDoc::CheckSymmetryPair(std::string_view first, std::string_view second) {
    constexpr int16_t kDifferentIK = 25;
    const auto state = [this](std::string_view name) {
        const actor* part = FindForCurrentFigure(*this, name);
        const inkyChain* chain = !part ? nullptr : part->goalOfChain ? part->goalOfChain : part->linkOfChain;
        return !part ? 0 : !chain ? 1 : chain->IsOn() ? 3 : 2;
    };
    if (state(first) == state(second)) return true;
    ShowWarningText(GetIndexedString(kMessageTexts, kDifferentIK));
    return false;
}

bool TUIDoc::MirrorRightArmToLeft(const ForWhom& whom, bool mirrorJoints) {
    if (!CheckSymmetryPair("rHand", "lHand")) return false;
    CopySide(whom, kArmParts, "r", "l", mirrorJoints);
    return true;
}

bool TUIDoc::MirrorLeftArmToRight(const ForWhom& whom, bool mirrorJoints) {
    if (!CheckSymmetryPair("rHand", "lHand")) return false;
    CopySide(whom, kArmParts, "l", "r", mirrorJoints);
    return true;
}

bool TUIDoc::MirrorRightLegToLeft(const ForWhom& whom, bool mirrorJoints) {
    if (!CheckSymmetryPair("lFoot", "rFoot")) return false;
    CopySide(whom, kLegParts, "r", "l", mirrorJoints);
    return true;
}

bool TUIDoc::MirrorLeftLegToRight(const ForWhom& whom, bool mirrorJoints) {
    if (!CheckSymmetryPair("lFoot", "rFoot")) return false;
    CopySide(whom, kLegParts, "l", "r", mirrorJoints);
    return true;
}

bool TUIDoc::MirrorLeftToRight(const ForWhom& whom, bool mirrorJoints) {
    if (!CheckSymmetryPair("rHand", "lHand") || !CheckSymmetryPair("lFoot", "rFoot")) return false;
    CopyWholeSide(whom, "l", "r", mirrorJoints);
    return true;
}

bool TUIDoc::MirrorRightToLeft(const ForWhom& whom, bool mirrorJoints) {
    if (!CheckSymmetryPair("rHand", "lHand") || !CheckSymmetryPair("lFoot", "rFoot")) return false;
    CopyWholeSide(whom, "r", "l", mirrorJoints);
    return true;
}

bool TUIDoc::SwapArms(const ForWhom& whom) {
    if (!CheckSymmetryPair("rHand", "lHand")) return false;
    ExchangeSides(whom, kArmParts);
    return true;
}

bool TUIDoc::SwapLegs(const ForWhom& whom) {
    if (!CheckSymmetryPair("lFoot", "rFoot")) return false;
    ExchangeSides(whom, kLegParts);
    return true;
}

bool TUIDoc::SwapSides(const ForWhom& whom) {
    if (!CheckSymmetryPair("rHand", "lHand") || !CheckSymmetryPair("lFoot", "rFoot")) return false;
    ExchangeSides(whom, kArmParts);
    ExchangeSides(whom, kLegParts);
    const auto negate = [&](const char* name, int id) {
        actor* const part = whom.Figure()->PartNamed(name);
        CChannel* const channel = part ? part->FindChannelById(id) : nullptr;
        if (channel) channel->SetValue(-channel->GetValue());
    };
    for (const char* part : {"hip", "abdomen", "chest", "neck", "head"})
        for (const int id : {kRotateYId, kRotateZId}) negate(part, id);
    negate("hip", kTranslateXId);  // who leans to one side leans to the other
    return true;
}

bool TUIDoc::StraightenTorso(const ForWhom& whom) {
    for (const char* name : {"abdomen", "chest", "neck", "head"}) {
        actor* const part = whom.Figure()->PartNamed(name);
        if (!part) continue;
        for (const int id : {kRotateXId, kRotateYId, kRotateZId})
            if (CChannel* channel = part->FindChannelById(id)) channel->SetValue(0);
    }
    UpdateBodies(whom);
    return true;
}

// ---- As commands

namespace {

using enum CommandRow::Needs;

// True: the change was made. Its keys are set at the current frame.
template <typename Change>
void ChangeSides(TUIDoc& document, const ForWhom& whom, Change change) {
    ChangePose(document, [&] {
        {
            figure& person = *whom.Figure();
            const SwitchedLimbs endsAtHome(person, {}, EndsOnSomething(person));
            if (!change()) return;
            person.KeyAllAtCurrentFrame();
        }
        std::ranges::for_each(whom.figures, FigureRotationTrack);
    });
}

template <bool (TUIDoc::*change)(const ForWhom&)>
void Exchange(TUIDoc& document, const DocumentCommand& command) {
    ChangeSides(document, command.whom, [&] { return (document.*change)(command.whom); });
}

template <bool (TUIDoc::*mirror)(const ForWhom&, bool)>
void Mirror(TUIDoc& document, const DocumentCommand& command) {
    constexpr int32_t kPoseOnly = 1, kQuestion = 5;
    const bool mirrorJoints = CallAlertHook(AlertKind::Question, kNoYesAlert, kPromptTexts, kQuestion) != kPoseOnly;
    ChangeSides(document, command.whom, [&] { return (document.*mirror)(command.whom, mirrorJoints); });
}

constexpr CommandRow kCommands[] = {
    {cmdLeftToRight, Still | Figure | ForBoth, Mirror<&TUIDoc::MirrorLeftToRight>},
    {cmdRightToLeft, Still | Figure | ForBoth, Mirror<&TUIDoc::MirrorRightToLeft>},
    {cmdRightArmToLeft, Still | Figure | ForBoth, Mirror<&TUIDoc::MirrorRightArmToLeft>},
    {cmdRightLegToLeft, Still | Figure | ForBoth, Mirror<&TUIDoc::MirrorRightLegToLeft>},
    {cmdLeftArmToRight, Still | Figure | ForBoth, Mirror<&TUIDoc::MirrorLeftArmToRight>},
    {cmdLeftLegToRight, Still | Figure | ForBoth, Mirror<&TUIDoc::MirrorLeftLegToRight>},
    {cmdSwapArms, Still | Figure | ForBoth, Exchange<&TUIDoc::SwapArms>},
    {cmdSwapLegs, Still | Figure | ForBoth, Exchange<&TUIDoc::SwapLegs>},
    {cmdSwapSides, Still | Figure | ForBoth, Exchange<&TUIDoc::SwapSides>},
    {cmdStraightenTorso, Still | Figure | ForBoth, Exchange<&TUIDoc::StraightenTorso>},
};

}  // namespace

constinit const std::span<const CommandRow> kSymmetryCommands = kCommands;
