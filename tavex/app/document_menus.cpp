// Which menu items can be chosen, and which are checked, as the document stands.

#include "classlib/application.h"
#include "tavex/app/tui_app.h"
#include "tavex/app/tui_doc.h"
#include "tavex/app/view_settings.h"
#include "tavex/base/dual_strings.h"
#include "tavex/scene/anim_controller.h"
#include "tavex/scene/globals.h"
#include "tavex/scene/props/camera.h"
#include "tavex/ui/mode_palette.h"

namespace {

constexpr int16_t kFigureMenu = 138, kObjectMenu = 200, kDisplayMenu = 139;
constexpr int16_t kActorStyleMenu = 147, kFigureStyleMenu = 165, kDocumentStyleMenu = 177, kDeformerMenu = 193;
constexpr int32_t kChains = 1303;

constexpr int32_t kWhenStill[] = {
    // while no animation plays
    cmdClose,
    cmdSaveAs,
    cmdPageSetup,
    cmdPrint,
    cmdCopyPicture,
    1258,
    1161,
    1369,
    1282,
    cmdRestoreAll,
    cmdRestoreLights,
    cmdRestoreFigures,
    cmdRestoreCamera,
    cmdCameraFromKeys,
    cmdLightsFromKeys,
    cmdAllFromKeys,
    cmdRender,
    cmdRenderBest,
    cmdRenderTextured,
    cmdRenderAntialiased,
    cmdRenderPlain,
    cmdUseLimits,
    cmdAutoBalance,
    cmdCreateCurve,
    cmdCreateSpotLight,
    cmdCreateBall,
    cmdCreateBox,
    cmdCreateCane,
    cmdCreateCone,
    cmdCreateCylinder,
    cmdCreateSquare,
    cmdCreateStairs,
    cmdCreateTorus,
    cmdBackgroundPicture,
    cmdBackgroundFromView,
    cmdLoopInterpolation,
    cmdQuaternionInterpolation,
};
constexpr int32_t kAlways[] = {1457,
                               1439,
                               1469,
                               1443,
                               cmdFlyAround,
                               cmdFastTracking,
                               cmdBoxTracking,
                               cmdFullTracking,
                               cmdDepthCue,
                               cmdGroundDisplay,
                               cmdGroundShadows,
                               cmdBendBodies,
                               cmdLightIndicators,
                               cmdDrawNames,
                               cmdForegroundColour,
                               cmdBackgroundColour,
                               cmdGreenOnBlack,
                               cmdBlueOnWhite,
                               cmdShowDeformers,
                               cmdHideDeformers,
                               cmdCurrentDeformer,
                               cmdNoPaper,
                               cmdEditingTools};
constexpr int32_t kWithFigure[] = {1147,
                                   1073,
                                   cmdRestoreFigure,
                                   cmdFigureFromKeys,
                                   cmdLockFigure,
                                   cmdDeleteFigure,
                                   cmdDropToFloor,
                                   cmdHandLock,
                                   cmdLeftToRight,
                                   cmdRightToLeft,
                                   cmdRightArmToLeft,
                                   cmdRightLegToLeft,
                                   cmdLeftArmToRight,
                                   cmdLeftLegToRight,
                                   cmdSwapArms,
                                   cmdSwapLegs,
                                   cmdSwapSides,
                                   cmdStraightenTorso};

template <size_t count>
void Enable(const int32_t (&commands)[count], bool on = true) {
    for (int32_t command : commands) on ? gBartender->Enable(command) : gBartender->Disable(command);
}
void Enable(int32_t command, bool on) {
    on ? gBartender->Enable(command) : gBartender->Disable(command);
}

// The style that something is drawn in is checked, or that it takes its parent's.
void CheckStyles(int32_t StyleCommands::*command, int own, int effective) {
    for (const StyleCommands& style : kStyleCommands) {
        if (!(style.*command)) continue;
        const int shown = own == kUseParent ? kUseParent : effective;
        gBartender->Enable(style.*command);
        gBartender->Check(style.*command, !gCustomRendered && style.style == shown);
    }
}

void UpdateFileItems(const TUIDoc& document) {
    Enable(cmdSave, document.dirty);
    Enable(cmdRevert, document.dirty && document.file);
}

void UpdateDisplayItems(const TUIDoc& document) {
    Enable(kAlways);
    for (int16_t menu : {kDocumentStyleMenu, kDeformerMenu}) gBartender->EnableMenu(menu, true);
    for (int32_t command : kCameraCommands) {
        gBartender->Enable(command);
        gBartender->Check(command, document.currentCamera && document.CurrentCameraCommand() == command);
    }
    for (const GuideCommand& guide : kGuideCommands) {
        gBartender->Enable(guide.command);
        gBartender->Check(guide.command, document.display.*guide.setting);
    }
    CheckStyles(&StyleCommands::document, document.displayStyle, document.displayStyle);

    const actor* object = gCurrentActor;
    gBartender->EnableMenu(kActorStyleMenu, object);
    Enable(1441, object);
    if (object) CheckStyles(&StyleCommands::ofActor, object->displayMode, object->DisplayMode());
    const figure* person = document.currentFigure;
    gBartender->EnableMenu(kFigureStyleMenu, person);
    Enable(1440, person);
    if (person) CheckStyles(&StyleCommands::ofFigure, person->displayMode, person->EffectiveDisplayMode());

    const SceneDisplaySettings& shown = document.display;
    const struct {
        int32_t command;
        bool on;
    } checks[] = {
        {cmdFastTracking, shown.fastTracking},
        {cmdBoxTracking, shown.boxesAlways},
        {cmdFullTracking, !shown.fastTracking && !shown.boxesAlways},
        {cmdGroundShadows, gGroundShadows},
        {cmdDepthCue, shown.depthCue},
        {cmdGroundDisplay, shown.groundDisplay},
        {cmdBendBodies, gBendBodies},
        {cmdLightIndicators, shown.lightDisplay},
        {cmdDrawNames, shown.cameraLabels},
        {cmdShowBackground, shown.bgPicOn},
        {cmdShowFootage, document.animController->backgroundMovie.shown},
        {cmdGreenOnBlack, gBackgroundColor == RGBColor{}},
        {cmdBlueOnWhite, gBackgroundColor == RGBColor{0xFFFF, 0xFFFF, 0xFFFF}},
        {cmdCurrentDeformer, document.deformerDisplay == DeformerDisplay::CurrentOnly},
        {cmdUseLimits, gUseLimits},
        {cmdAutoBalance, gDoBalance},
        {cmdHandLock, document.handLockOn},
        {cmdGenitalia, !document.disableGenitals},
        {cmdLoopInterpolation, document.loopInterpolation},
        {cmdQuaternionInterpolation, gQuatInterpolation},
        {cmdNoPaper, document.paperTexture < 0},
    };
    for (const auto& [command, on] : checks) gBartender->Check(command, on);
    for (int32_t command = cmdFirstPaper; command <= cmdLastPaper; ++command) {
        gBartender->Enable(command);
        gBartender->Check(command, document.paperTexture == command - cmdFirstPaper);
    }
    Enable(cmdShowBackground, document.backgroundBuffer != nullptr);
    Enable(cmdClearBackground, document.backgroundBuffer != nullptr);
    const bool hasMovie = !document.animController->backgroundMovie.file.empty();
    Enable(cmdShowFootage, hasMovie);
    Enable(cmdClearFootage, hasMovie);
}

void UpdateFigureItems(const TUIDoc& document) {
    const figure* person = document.currentFigure;
    Enable(kWithFigure, person);
    Enable(cmdGenitalia, person && person->PartNamed("genital"));
    for (const HeightCommand& height : kHeightCommands) {
        Enable(height.command, person);
        gBartender->Check(height.command, person && person->CanonTypeCommand() == height.command);
    }
    gBartender->Check(cmdLockFigure, person && person->IsLocked());

    int shown = 0;
    for (const figure* object : document.figures) shown += object->displayOn;
    Enable(cmdHideFigure, person && person->displayOn && shown > 1);
    Enable(cmdShowFigures, shown < document.figures.GetCount());
}

void UpdateActorItems(const TUIDoc& document) {
    actor* object = gCurrentActor;
    const bool isProp = object && object->IsKindOf(kAnyProp), isGround = object && object->HasBaseName("GROUND");
    const bool isCamera = object && object->IsKindOf(kCameraType), isLight = object && object->IsKindOf(kLightType);
    Enable(cmdRestoreActor, object);
    Enable(cmdActorFromKeys, object);
    Enable(cmdLockActor, object);
    gBartender->Check(cmdLockActor, object && object->IsLocked());
    Enable(cmdShowOrigin, isProp);
    gBartender->Check(cmdShowOrigin, isProp && object->showOrigin);
    const bool isMainCamera = isCamera && object == static_cast<actor*>(document.mainCamera);
    Enable(cmdDeleteObject, (isProp && !isGround) || isLight || (isCamera && !isMainCamera));
    Enable(cmdCreateMagnet, object && !isCamera && !isLight);
    Enable(cmdCreateWave, object && !isCamera && !isLight);
    if (isProp) gBartender->Enable(cmdDropToFloor);
}

}  // namespace

void TUIDoc::UpdateMenus() {
    CDocument::UpdateMenus();
    for (int16_t menu : {kFigureMenu, kObjectMenu, kDisplayMenu}) gBartender->EnableMenu(menu, true);

    UpdateDisplayItems(*this);
    const bool isPlaying = animController->IsPlaying();
    Enable(kWhenStill, !isPlaying);
    if (isPlaying) {
        for (int32_t command : {cmdNew, cmdOpen, cmdSave, cmdRevert, cmdQuit}) gBartender->Disable(command);
        return;
    }
    UpdateFileItems(*this);
    UpdateFigureItems(*this);
    UpdateActorItems(*this);
    RebuildChainMenu(currentFigure);
}

void TUIDoc::RebuildChainMenu(figure* object) {
    gBartender->ClearMenu(kChainMenu);
    int16_t item = 0;
    if (object) {
        for (const auto& chain : object->chains) {
            gBartender->AppendItem(kChainMenu, CDualString(chain->displayName.c_str()).PString(), -1);
            const int32_t command = MenuItemCommand(kChainMenu, ++item);
            gBartender->Enable(command);
            gBartender->Check(command, chain->IsOn());
        }
    }
    Enable(kChains, item > 0);
    gBartender->EnableMenu(kChainMenu, item > 0);
}
