// Poses one side of a figure like the other. Mirrored at the middle of the body, turns about y and z and moves along x
// change their sign.

#include "tavex/app/commands/document_commands.h"
#include "tavex/base/alert_hook.h"
#include "tavex/base/resource_ids.h"
#include "tavex/base/text_lines_and_paths.h"
#include "tavex/scene/actor/actor.h"
#include "tavex/scene/actor/unlocked.h"
#include "tavex/scene/channels/channel.h"
#include "tavex/scene/figure/clothes.h"
#include "tavex/scene/figure/figure.h"
#include "tavex/scene/globals.h"
#include "tavex/scene/universe/lookups.h"
#include "tavex/scene/universe/scene_editing.h"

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

void UpdateBody(CUniverse& scene) {
    if (actor* body = FindForCurrentFigure(scene, "BODY")) body->UpdateTransforms();
}

bool HasBothSides(const CUniverse& scene, const std::string& part) {
    const figure* posed = scene.currentFigure;
    return posed && posed->PartNamed("l" + part) && posed->PartNamed("r" + part);
}

// The end of a limb may hang on something else, as a hand does on a knee or on another's shoulder. While sides change
// it hangs on the body, as that of the other side does.
class LimbsOnBody {
  public:
    explicit LimbsOnBody(figure* posed) {
        if (!posed || !posed->root) return;
        for (actor* part : posed->actors) {
            if (!RestsOnSomething(*part)) continue;
            held.emplace_back(part, part->parent);
            Hang(*part, *posed->root);
        }
    }
    ~LimbsOnBody() {
        if (!held.empty()) held[0].first->scene->UpdateAndSolve();  // the knee has moved, too
        for (const auto& [part, holder] : held) Hang(*part, *holder);
    }

  private:
    static void Hang(actor& part, actor& parent) {
        Unlocked values;
        values.Add(part);
        const CarrierPlace there = part.CarriedBy(&parent);
        const bool isRigidThere = part.IsRigidOn(&parent);
        part.ReexpressUnderParent(there.world, there.joints, true);
        part.SetParent(&parent);
        part.isRigid = isRigidThere;
        part.UpdateTransforms();
    }
    std::vector<std::pair<actor*, actor*>> held;
};

void CopySide(CUniverse& scene, std::span<const char* const> parts, const char* from, const char* to, bool joints) {
    const LimbsOnBody home(scene.currentFigure);
    for (const std::string part : parts) {
        if (!HasBothSides(scene, part)) continue;
        for (const auto& [id, factor] : kMirroredChannels)
            if (IsMirrored(id, part)) scene.CopyChannelValue(from + part, "", to + part, "", factor, id);
        if (joints) scene.MirrorJointSetup(from + part, to + part);
    }
    UpdateBody(scene);
}

void CopyWholeSide(CUniverse& scene, const char* from, const char* to, bool joints) {
    const LimbsOnBody home(scene.currentFigure);
    CopySide(scene, kArmParts, from, to, joints);
    CopySide(scene, kLegParts, from, to, joints);
}

// Claws and the fingers of animals change sides in size only.
bool IsExchanged(int id, std::string_view part) {
    const bool isTurn = id >= kRotateXId && id <= kRotateZId;
    return IsMirrored(id, part) && !(isTurn && (part.starts_with("Claw") || part.starts_with("Finger")));
}

void ExchangeSides(CUniverse& scene, std::span<const char* const> parts) {
    const LimbsOnBody home(scene.currentFigure);
    const Restoring raw(scene.rawValues, true);
    for (const std::string part : parts) {
        if (!HasBothSides(scene, part)) continue;
        actor *left = scene.currentFigure->PartNamed("l" + part), *right = scene.currentFigure->PartNamed("r" + part);
        for (const auto& [id, factor] : kMirroredChannels) {
            CChannel *ofLeft = left->FindChannelById(id), *ofRight = right->FindChannelById(id);
            if (!ofLeft || !ofRight || !IsExchanged(id, part)) continue;
            const float value = ofLeft->GetValue();
            ofLeft->SetValue(ofRight->GetValue() * factor);
            ofRight->SetValue(value * factor);
        }
    }
    UpdateBody(scene);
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

bool TUIDoc::MirrorRightArmToLeft(bool mirrorJoints) {
    if (!CheckSymmetryPair("rHand", "lHand")) return false;
    CopySide(*this, kArmParts, "r", "l", mirrorJoints);
    return true;
}

bool TUIDoc::MirrorLeftArmToRight(bool mirrorJoints) {
    if (!CheckSymmetryPair("rHand", "lHand")) return false;
    CopySide(*this, kArmParts, "l", "r", mirrorJoints);
    return true;
}

bool TUIDoc::MirrorRightLegToLeft(bool mirrorJoints) {
    if (!CheckSymmetryPair("lFoot", "rFoot")) return false;
    CopySide(*this, kLegParts, "r", "l", mirrorJoints);
    return true;
}

bool TUIDoc::MirrorLeftLegToRight(bool mirrorJoints) {
    if (!CheckSymmetryPair("lFoot", "rFoot")) return false;
    CopySide(*this, kLegParts, "l", "r", mirrorJoints);
    return true;
}

bool TUIDoc::MirrorLeftToRight(bool mirrorJoints) {
    if (!CheckSymmetryPair("rHand", "lHand") || !CheckSymmetryPair("lFoot", "rFoot")) return false;
    CopyWholeSide(*this, "l", "r", mirrorJoints);
    return true;
}

bool TUIDoc::MirrorRightToLeft(bool mirrorJoints) {
    if (!CheckSymmetryPair("rHand", "lHand") || !CheckSymmetryPair("lFoot", "rFoot")) return false;
    CopyWholeSide(*this, "r", "l", mirrorJoints);
    return true;
}

bool TUIDoc::SwapArms() {
    if (!CheckSymmetryPair("rHand", "lHand")) return false;
    ExchangeSides(*this, kArmParts);
    return true;
}

bool TUIDoc::SwapLegs() {
    if (!CheckSymmetryPair("lFoot", "rFoot")) return false;
    ExchangeSides(*this, kLegParts);
    return true;
}

bool TUIDoc::SwapSides() {
    if (!CheckSymmetryPair("rHand", "lHand") || !CheckSymmetryPair("lFoot", "rFoot")) return false;
    const LimbsOnBody home(currentFigure);
    ExchangeSides(*this, kArmParts);
    ExchangeSides(*this, kLegParts);
    for (const char* part : {"hip", "abdomen", "chest", "neck", "head"})
        for (int id : {kRotateYId, kRotateZId}) NegateChannel(part, "", id);
    NegateChannel("hip", "", kTranslateXId);  // who leans to one side leans to the other
    return true;
}

bool TUIDoc::StraightenTorso() {
    for (const char* name : {"abdomen", "chest", "neck", "head"}) {
        actor* part = FindForCurrentFigure(*this, name);
        if (!part) continue;
        for (int id : {kRotateXId, kRotateYId, kRotateZId})
            if (CChannel* channel = part->FindChannelById(id)) channel->SetValue(0);
    }
    UpdateBody(*this);
    return true;
}

// ---- As commands

namespace {

using enum DocumentCommand::Needs;

// True: the change was made. Its keys are set at the current frame.
template <typename Change>
void ChangeSides(TUIDoc& document, Change change) {
    const OnWearer body(document);
    ChangePose(document, [&] {
        if (!change()) return;
        document.currentFigure->KeyAllAtCurrentFrame();
        FigureRotationTrack(document.currentFigure);
    });
}

template <bool (TUIDoc::*change)()>
void Exchange(TUIDoc& document, const DocumentCommand&) {
    ChangeSides(document, [&] { return (document.*change)(); });
}

template <bool (TUIDoc::*mirror)(bool)>
void Mirror(TUIDoc& document, const DocumentCommand&) {
    constexpr int32_t kPoseOnly = 1, kQuestion = 5;
    const bool mirrorJoints = CallAlertHook(AlertKind::Question, kNoYesAlert, kPromptTexts, kQuestion) != kPoseOnly;
    ChangeSides(document, [&] { return (document.*mirror)(mirrorJoints); });
}

constexpr DocumentCommand kCommands[] = {
    {cmdLeftToRight, Still | Figure, Mirror<&TUIDoc::MirrorLeftToRight>},
    {cmdRightToLeft, Still | Figure, Mirror<&TUIDoc::MirrorRightToLeft>},
    {cmdRightArmToLeft, Still | Figure, Mirror<&TUIDoc::MirrorRightArmToLeft>},
    {cmdRightLegToLeft, Still | Figure, Mirror<&TUIDoc::MirrorRightLegToLeft>},
    {cmdLeftArmToRight, Still | Figure, Mirror<&TUIDoc::MirrorLeftArmToRight>},
    {cmdLeftLegToRight, Still | Figure, Mirror<&TUIDoc::MirrorLeftLegToRight>},
    {cmdSwapArms, Still | Figure, Exchange<&TUIDoc::SwapArms>},
    {cmdSwapLegs, Still | Figure, Exchange<&TUIDoc::SwapLegs>},
    {cmdSwapSides, Still | Figure, Exchange<&TUIDoc::SwapSides>},
    {cmdStraightenTorso, Still | Figure, Exchange<&TUIDoc::StraightenTorso>},
};

}  // namespace

constinit const std::span<const DocumentCommand> kSymmetryCommands = kCommands;
