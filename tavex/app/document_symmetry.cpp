// Poses one side of a figure like the other. Mirrored at the middle of the body, turns about y and z and moves along x
// change their sign.

#include "tavex/app/tui_doc.h"
#include "tavex/base/alert_hook.h"
#include "tavex/base/text_lines_and_paths.h"
#include "tavex/scene/actor/actor.h"
#include "tavex/scene/channels/channel.h"
#include "tavex/scene/figure/figure.h"
#include "tavex/scene/globals.h"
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

// Only what IK can carry away moves against its parent.
bool IsMirrored(int id, std::string_view part) {
    return id < kTranslateXId || id > kTranslateZId || part == "Hand" || part == "Foot";
}

void UpdateBody(CUniverse& scene) {
    if (actor* body = scene.FindActor("BODY")) body->UpdateTransforms();
}

void CopySide(CUniverse& scene, std::span<const char* const> parts, const char* from, const char* to, bool joints) {
    for (const std::string part : parts) {
        for (const auto& [id, factor] : kMirroredChannels)
            if (IsMirrored(id, part)) scene.CopyChannelValue(from + part, "", to + part, "", factor, id);
        if (joints) scene.MirrorJointSetup(from + part, to + part);
    }
    UpdateBody(scene);
}

void ExchangeSides(CUniverse& scene, std::span<const char* const> parts) {
    const Restoring raw(scene.rawValues, true);
    for (const std::string part : parts) {
        actor *left = scene.FindActor("l" + part), *right = scene.FindActor("r" + part);
        if (!left || !right) continue;
        for (const auto& [id, factor] : kMirroredChannels) {
            CChannel *ofLeft = left->FindChannelById(id), *ofRight = right->FindChannelById(id);
            if (!ofLeft || !ofRight || !IsMirrored(id, part)) continue;
            const float value = ofLeft->GetValue();
            ofLeft->SetValue(ofRight->GetValue() * factor);
            ofRight->SetValue(value * factor);
        }
    }
    UpdateBody(scene);
}

// IK on one side and off on the other would pull the copied pose apart.
bool HaveSameIK(const CUniverse& scene, const char* left, const char* right) {
    const auto state = [&](const char* name) {
        const actor* part = scene.FindActor(name);
        const inkyChain* chain = !part ? nullptr : part->goalOfChain ? part->goalOfChain : part->linkOfChain;
        return !part ? 0 : !chain ? 1 : chain->IsOn() ? 3 : 2;
    };
    if (state(left) == state(right)) return true;
    ShowWarningText(GetIndexedString(1031, 25));
    return false;
}
bool CanMirrorArms(const CUniverse& scene) {
    return HaveSameIK(scene, "lHand", "rHand");
}
bool CanMirrorLegs(const CUniverse& scene) {
    return HaveSameIK(scene, "lFoot", "rFoot");
}

}  // namespace

void TUIDoc::MirrorRightArmToLeft(bool mirrorJoints) {
    if (CanMirrorArms(*this)) CopySide(*this, kArmParts, "r", "l", mirrorJoints);
}

void TUIDoc::MirrorLeftArmToRight(bool mirrorJoints) {
    if (CanMirrorArms(*this)) CopySide(*this, kArmParts, "l", "r", mirrorJoints);
}

void TUIDoc::MirrorRightLegToLeft(bool mirrorJoints) {
    if (CanMirrorLegs(*this)) CopySide(*this, kLegParts, "r", "l", mirrorJoints);
}

void TUIDoc::MirrorLeftLegToRight(bool mirrorJoints) {
    if (CanMirrorLegs(*this)) CopySide(*this, kLegParts, "l", "r", mirrorJoints);
}

void TUIDoc::MirrorLeftToRight(bool mirrorJoints) {
    if (!CanMirrorArms(*this) || !CanMirrorLegs(*this)) return;
    CopySide(*this, kArmParts, "l", "r", mirrorJoints);
    CopySide(*this, kLegParts, "l", "r", mirrorJoints);
}

void TUIDoc::MirrorRightToLeft(bool mirrorJoints) {
    if (!CanMirrorArms(*this) || !CanMirrorLegs(*this)) return;
    CopySide(*this, kArmParts, "r", "l", mirrorJoints);
    CopySide(*this, kLegParts, "r", "l", mirrorJoints);
}

void TUIDoc::SwapArms() {
    if (CanMirrorArms(*this)) ExchangeSides(*this, kArmParts);
}

void TUIDoc::SwapLegs() {
    if (CanMirrorLegs(*this)) ExchangeSides(*this, kLegParts);
}

void TUIDoc::SwapSides() {
    if (!CanMirrorArms(*this) || !CanMirrorLegs(*this)) return;
    for (const char* part : {"hip", "abdomen", "chest", "neck", "head"})
        for (int id : {kRotateYId, kRotateZId}) NegateChannel(part, "", id);
    ExchangeSides(*this, kArmParts);
    ExchangeSides(*this, kLegParts);
}

void TUIDoc::StraightenTorso() {
    for (const char* name : {"abdomen", "chest", "neck", "head"}) {
        actor* part = FindActor(name);
        if (!part) continue;
        for (int id : {kRotateXId, kRotateYId, kRotateZId})
            if (CChannel* channel = part->FindChannelById(id)) channel->SetValue(0);
    }
    UpdateBody(*this);
}

// ---- As commands

void TUIDoc::ChangeSymmetry(void (TUIDoc::*change)()) {
    if (!currentFigure) return;
    BeginUndoStep();
    (this->*change)();
    currentFigure->KeyAllAtCurrentFrame();
    FigureRotationTrack(currentFigure);
    FinishChange();
}

void TUIDoc::MirrorPose(void (TUIDoc::*mirror)(bool)) {
    if (!currentFigure) return;
    constexpr int32_t kPoseOnly = 1;
    const bool mirrorJoints = CallAlertHook(0, 171, 3014, 5) != kPoseOnly;
    BeginUndoStep();
    (this->*mirror)(mirrorJoints);
    currentFigure->KeyAllAtCurrentFrame();
    FigureRotationTrack(currentFigure);
    FinishChange();
}
