// Commands that change how the scene is shown: cameras, styles, drawing aids, what lies behind it.

#include "macshim/quickdraw/quickdraw.h"
#include "platform/files.h"
#include "tavex/app/commands/document_commands.h"
#include "tavex/app/document/ui_anim_controller.h"
#include "tavex/app/view/main_view_pane.h"
#include "tavex/base/alert_hook.h"
#include "tavex/base/resource_ids.h"
#include "tavex/base/text_lines_and_paths.h"
#include "tavex/fileformat/scene_io.h"
#include "tavex/render/image/image_renderer.h"
#include "tavex/scene/anim_controller.h"
#include "tavex/scene/channels/channel.h"
#include "tavex/scene/figure/clothes.h"
#include "tavex/scene/props/camera.h"
#include "tavex/scene/props/light.h"
#include "tavex/ui/modes/mode_palette.h"
#include "tavex/ui/panes/color_picker.h"
#include "tavex/ui/support/command_numbers.h"
#include "tavex/ui/support/file_chooser.h"
#include "tavex/ui/support/pascal_strings.h"

// ---- Cameras ----

namespace {

using enum CommandRow::Needs;

struct CameraView {
    int32_t command;
    ObjectRef<camera> CUniverse::*slot;
    const char* name;                // where the scene has no slot for it, or the slot is empty
    const char* bodyPart = nullptr;  // that it stays with
    Vector3 offset = {};             // from there
};
constexpr CameraView kCameraViews[] = {
    {cmdMainCamera, &CUniverse::mainCamera, "MAIN_CAMERA"},
    {cmdAuxCamera, &CUniverse::auxCamera, "AUX_CAMERA"},
    {cmdLeftCamera, &CUniverse::leftCamera, "LEFT_CAMERA"},
    {cmdRightCamera, &CUniverse::rightCamera, "SIDE_CAMERA"},
    {cmdFrontCamera, &CUniverse::frontCamera, "FRONT_CAMERA"},
    {cmdBackCamera, nullptr, "BACK_CAMERA"},
    {cmdTopCamera, &CUniverse::topCamera, "TOP_CAMERA"},
    {cmdBottomCamera, nullptr, "BOTTOM_CAMERA"},
    {cmdDollyCamera, &CUniverse::dollyCamera, "DOLLY_CAMERA"},
    {cmdPosingCamera, &CUniverse::posingCamera, "POSING_CAMERA", "hip", {0, -0.088f, 0}},
    {cmdFaceCamera, &CUniverse::faceCamera, "FACE_CAMERA", "head", {0, 0.028f, 0}},
    {cmdLeftHandCamera, &CUniverse::lHandCamera, "LHAND_CAMERA", "lHand", {0.018f, -0.006f, 0}},
    {cmdRightHandCamera, &CUniverse::rHandCamera, "RHAND_CAMERA", "rHand", {-0.018f, -0.006f, 0}},
};

camera* CameraOf(const TUIDoc& scene, const CameraView& view) {
    if (view.slot && scene.*view.slot) return scene.*view.slot;
    actor* found = scene.FindActor(view.name);
    return found && found->IsKindOf(kCameraType) ? static_cast<camera*>(found) : nullptr;
}

const CameraView& ViewOf(const DocumentCommand& command) {
    return *std::ranges::find(kCameraViews, command.number, &CameraView::command);
}

// Clothing hides parts of its own.
actor* PartInView(const TUIDoc& scene, const CameraView& view) {
    const figure* person = WearerOf(scene.currentFigure);
    return person ? person->PartNamed(view.bodyPart) : nullptr;
}

// Its dials count from the part. One that has another parent counts from there, but has kept the offset: it begins
// anew.
void FollowBodyPart(const TUIDoc& scene, camera& follower, const CameraView& view) {
    actor* part = PartInView(scene, view);
    if (!part && scene.currentFigure && follower.target) return;  // it stays with the one before
    const bool followedIt = follower.target && follower.target->HasBaseName(view.bodyPart);
    const bool wasTakenAway = !followedIt && follower.origin != Vector3{};
    if (!follower.Follow(part) || !part) return;
    if (wasTakenAway)
        for (CChannel* channel : follower.channels) channel->SetForGood(channel->initValue);
    follower.SetOriginPoint(view.offset, false);
}

// The face camera needs a face; the others that stay with a body part do without it.
bool HasCamera(const TUIDoc& document, const DocumentCommand& command) {
    const CameraView& view = ViewOf(command);
    return CameraOf(document, view) && (command.number != cmdFaceCamera || PartInView(document, view));
}

void LookThrough(TUIDoc& document, const DocumentCommand& command) {
    document.ShowCamera(CameraOf(document, ViewOf(command)));
}

bool LooksThrough(const TUIDoc& document, const DocumentCommand& command) {
    return document.currentCamera && document.CurrentCameraCommand() == command.number;
}

void FlyAround(TUIDoc& document, const DocumentCommand&) {
    const ObjectRef<camera> before = document.currentCamera;
    document.OrbitCamera();
    document.ShowCamera(before);
}

// The scene's listeners hear of it, and the document is one of them: it comes back here once.
void TellListeners(TUIDoc& document, const DocumentCommand& command) {
    static bool isTelling = false;
    if (isTelling) return;
    const Restoring telling(isTelling, true);
    document.BeginUndoStep();
    if (document.currentCamera) document.Notify(command.number);
    document.DoCommand(cmdSceneChanged);
}

void SetViewCount(TUIDoc& document, const DocumentCommand& command) {
    gFourViews = command.number == cmdFourViews;
    document.DoCommand(cmdRedraw);
}

// ---- Styles: of the document, the current figure, the current actor ----

void SetDocumentStyle(TUIDoc& document, const DocumentCommand& command) {
    gCustomRendered = false;
    document.displayStyle = command.value;
    document.InvalidateAllForDisplay();
    document.UpdateAll();
    document.DoCommand(cmdSceneChanged);
    document.DoCommand(cmdRedraw);
}

void SetFigureStyle(TUIDoc& document, const DocumentCommand& command) {
    command.whom.Figure()->displayMode = command.value;
    document.InvalidateAllForDisplay();
    FinishChange(document);
}

void SetActorStyle(TUIDoc& document, const DocumentCommand& command) {
    command.whom.Element()->displayMode = command.value;
    command.whom.Element()->SetChangedForDisplay(true);
    FinishChange(document);
}

// What something looks like, or that it looks like its parent.
bool IsStyle(int32_t own, int32_t effective, int32_t style) {
    return !gCustomRendered && (own == kUseParent ? own : effective) == style;
}

bool HasDocumentStyle(const TUIDoc& document, const DocumentCommand& command) {
    return IsStyle(document.displayStyle, document.displayStyle, command.value);
}

bool HasFigureStyle(const TUIDoc&, const DocumentCommand& command) {
    const figure& object = *command.whom.Figure();
    return IsStyle(object.displayMode, object.EffectiveDisplayMode(), command.value);
}

bool HasActorStyle(const TUIDoc&, const DocumentCommand& command) {
    const actor& object = *command.whom.Element();
    return IsStyle(object.displayMode, object.DisplayMode(), command.value);
}

// ---- What is on or off ----

// The scene keeps it.
void ShowSetting(TUIDoc& document) {
    document.DoCommand(cmdSceneChanged);
    document.DoCommand(cmdRedraw);
}

template <bool SceneDisplaySettings::*setting, bool isKept = true>
void ToggleGuide(TUIDoc& document, const DocumentCommand&) {
    document.display.*setting = !(document.display.*setting);
    isKept ? ShowSetting(document) : document.DoCommand(cmdRedraw);
}

template <bool SceneDisplaySettings::*setting>
bool Shows(const TUIDoc& document, const DocumentCommand&) {
    return document.display.*setting;
}

template <bool& setting>
void ToggleDrawing(TUIDoc& document, const DocumentCommand&) {
    setting = !setting;
    document.InvalidateAllForDisplay();
    FinishChange(document);
}

template <bool& setting>
bool IsOn(const TUIDoc&, const DocumentCommand&) {
    return setting;
}

void ToggleGround(TUIDoc& document, const DocumentCommand&) {
    if (actor* ground = document.FindActor("GROUND")) ground->SetVisible(!document.display.groundDisplay);
    FinishChange(document);
}

void ToggleLightIndicators(TUIDoc& document, const DocumentCommand&) {
    bool& shown = document.display.lightDisplay;
    shown = gShowLights = !shown;
    for (light* object : document.lights) {
        object->SetVisible(shown || object == gCurrentActor);
        object->SetChangedForDisplay(true);
    }
    ShowSetting(document);
}

// What the view draws while something moves.
enum Tracking : int32_t { kFullTracking, kFastTracking, kBoxTracking };

bool HasTracking(const TUIDoc&, const DocumentCommand& command) {
    return command.value == (gBoxesAlways ? kBoxTracking : gFastTracking ? kFastTracking : kFullTracking);
}

void SetTracking(TUIDoc& document, const DocumentCommand& command) {
    if (HasTracking(document, command)) return;
    gFastTracking = command.value == kFastTracking;
    gBoxesAlways = command.value == kBoxTracking;
    FinishChange(document);
}

void SetDeformerDisplay(TUIDoc& document, const DocumentCommand& command) {
    document.ShowDeformers(DeformerDisplay(command.value));
    ShowSetting(document);
}

bool HasDeformerDisplay(const TUIDoc& document, const DocumentCommand& command) {
    return document.deformerDisplay == DeformerDisplay(command.value);
}

// ---- Colours and paper ----

constexpr RGBColor kBlack = {}, kWhite = {0xFFFF, 0xFFFF, 0xFFFF}, kGreen = {0, 0xFFFF, 0}, kBlue = {0, 0, 0xFFFF};

void SetColourScheme(TUIDoc& document, const DocumentCommand& command) {
    const bool onBlack = command.number == cmdGreenOnBlack;
    gForegroundColor = onBlack ? kGreen : kBlue;
    gBackgroundColor = onBlack ? kBlack : kWhite;
    document.InvalidateAllForDisplay();
    document.DoCommand(cmdSceneChanged);
    document.DoCommand(cmdRedraw);
}

bool HasColourScheme(const TUIDoc&, const DocumentCommand& command) {
    const bool onBlack = command.number == cmdGreenOnBlack;
    return gForegroundColor == (onBlack ? kGreen : kBlue) && gBackgroundColor == (onBlack ? kBlack : kWhite);
}

template <RGBColor& colour>
void ChooseColour(TUIDoc& document, const DocumentCommand&) {
    const auto show = [&document](const RGBColor& shown) {
        colour = shown;
        document.InvalidateAllForDisplay();
        document.DoCommand(cmdRedraw);
    };
    const Rect view = document.Window()->GetBounds();
    const Point beside = {int16_t((view.top + view.bottom) / 2), view.right};
    RGBColor chosen = colour;
    if (PickColor(&colour == &gForegroundColor ? "Foreground Color" : "Background Color", chosen, beside, show))
        document.DoCommand(cmdSceneChanged);
}

void SetPaper(TUIDoc& document, const DocumentCommand& command) {
    document.SetPaperTexture(command.value);
    ShowSetting(document);
}

bool HasPaper(const TUIDoc& document, const DocumentCommand& command) {
    return document.paperTexture == command.value;
}

// ---- The picture or movie behind the scene ----

void ShowBackground(TUIDoc& document, bool on) {
    document.display.bgPicOn = on;
    if (on) document.animController->backgroundMovie.shown = false;
    ShowSetting(document);
}

void TakeBackgroundFromView(TUIDoc& document, const DocumentCommand&) {
    const auto* const before = document.backgroundBuffer.get();
    bool& showsMovie = document.animController->backgroundMovie.shown;
    const bool showedMovie = std::exchange(showsMovie, false);
    document.BackgroundFromView();
    if (document.backgroundBuffer.get() == before) return void(showsMovie = showedMovie);  // memory did not suffice
    if (gSceneRenderer) gSceneRenderer->renderOver = RenderOver::Picture;
    ShowBackground(document, true);
}

void ClearBackground(TUIDoc& document, const DocumentCommand&) {
    document.DisposeBackground();
    document.backgroundFile.clear();
    ShowBackground(document, false);
}

void ChooseBackground(TUIDoc& document, const DocumentCommand&) {
    if (document.ChooseBackgroundImage() != 0) return;
    if (gSceneRenderer) gSceneRenderer->renderOver = RenderOver::Picture;
    ShowBackground(document, true);
}

bool HasBackground(const TUIDoc& document, const DocumentCommand&) {
    return document.backgroundBuffer != nullptr;
}

bool NamesBackground(const TUIDoc& document, const DocumentCommand& command) {
    return HasBackground(document, command) || !document.backgroundFile.empty();  // one that is missing, too
}

void ToggleFootage(TUIDoc& document, const DocumentCommand&) {
    BackgroundMovie& footage = document.animController->backgroundMovie;
    footage.shown = !footage.shown;
    if (footage.shown) document.display.bgPicOn = false;
    ShowSetting(document);
}

void ClearFootage(TUIDoc& document, const DocumentCommand&) {
    document.animController->backgroundMovie = {};
    ShowSetting(document);
}

bool HasFootage(const TUIDoc& document, const DocumentCommand&) {
    return !document.animController->backgroundMovie.file.empty();
}

bool ShowsFootage(const TUIDoc& document, const DocumentCommand&) {
    return document.animController->backgroundMovie.shown;
}

// ---- The sound of the animation ----

TUIAnimController& TimeLine(const TUIDoc& document) {
    return static_cast<TUIAnimController&>(*document.animController);
}

void ChooseSound(TUIDoc& document, const DocumentCommand&) {
    CFileChooser chooser({'WAV '});
    BeginInExportFolder();
    if (!chooser.AskOpenFile("Import sound")) return;
    KeepExportFolder(chooser.ChosenPath());
    if (!TimeLine(document).SetSoundClip(chooser.ChosenPath()))
        return ShowNotOpened(chooser.ChosenPath(), host::WhyNotRead(host::GetLastError(), "WAV file"));
    document.DoCommand(cmdSceneChanged);
}

void ToggleMute(TUIDoc& document, const DocumentCommand&) {
    TimeLine(document).MuteSound(!document.animController->sound.muted);
    document.DoCommand(cmdSceneChanged);
}

void ClearSound(TUIDoc& document, const DocumentCommand&) {
    TimeLine(document).ClearSoundClip();
    document.DoCommand(cmdSceneChanged);
}

bool HasSound(const TUIDoc& document, const DocumentCommand&) {
    return !document.animController->sound.file.empty();
}

bool IsMuted(const TUIDoc& document, const DocumentCommand&) {
    return document.animController->sound.muted;
}

// ---- Drawing ----

void EvaluateAndDraw(TUIDoc& document, const DocumentCommand&) {
    if (gBatchUpdate || !document.currentCamera || !document.rootActor) return;
    document.UpdateAll();
    document.Redraw();
}

// Each page is a frame, and the last one printed stays the current one.
void Print(TUIDoc& document, const DocumentCommand&) {
    document.CDocument::DoCommand(cmdPrint);
    if (document.renderShown) return;
    document.DoCommand(cmdEvaluateRedraw);
    document.DoCommand(cmdShowParameters);
}

constexpr CommandRow kCommands[] = {
    {cmdEvaluateRedraw, OnlyShows, EvaluateAndDraw},
    {cmdRedraw, OnlyShows, [](TUIDoc& document, auto&) { document.Redraw(); }},
    {cmdDragEndPoint, Nothing, [](TUIDoc& document, auto&) { document.SolveDragChain(); }},
    {cmdEndPointDragged, Nothing, [](TUIDoc& document, auto&) { FinishChange(document); }},
    {cmdPrint, Still | OnlyShows, Print},
    {cmdCopyPicture, Still | OnlyShows, [](TUIDoc& document, auto&) { document.CopyViewToClipboard(); }},
    {cmdCopyPictureWithAlpha, Still | OnlyShows, [](TUIDoc& document, auto&) { document.CopyViewToClipboard(); }},

    {cmdMainCamera, OnlyShows, LookThrough, 0, LooksThrough, HasCamera},
    {cmdAuxCamera, OnlyShows, LookThrough, 0, LooksThrough, HasCamera},
    {cmdLeftCamera, OnlyShows, LookThrough, 0, LooksThrough, HasCamera},
    {cmdRightCamera, OnlyShows, LookThrough, 0, LooksThrough, HasCamera},
    {cmdFrontCamera, OnlyShows, LookThrough, 0, LooksThrough, HasCamera},
    {cmdBackCamera, OnlyShows, LookThrough, 0, LooksThrough, HasCamera},
    {cmdTopCamera, OnlyShows, LookThrough, 0, LooksThrough, HasCamera},
    {cmdBottomCamera, OnlyShows, LookThrough, 0, LooksThrough, HasCamera},
    {cmdDollyCamera, OnlyShows, LookThrough, 0, LooksThrough, HasCamera},
    {cmdPosingCamera, OnlyShows, LookThrough, 0, LooksThrough, HasCamera},
    {cmdFaceCamera, OnlyShows, LookThrough, 0, LooksThrough, HasCamera},
    {cmdLeftHandCamera, OnlyShows, LookThrough, 0, LooksThrough, HasCamera},
    {cmdRightHandCamera, OnlyShows, LookThrough, 0, LooksThrough, HasCamera},
    {cmdFlyAround, Still | OnlyShows, FlyAround},
    {cmdOneView, OnlyShows, SetViewCount},
    {cmdFourViews, OnlyShows, SetViewCount},
    {cmdStartOver, Nothing, [](TUIDoc&, auto&) {}},  // only the application without a document answers it
    {cmdCameraZoomed, Nothing, TellListeners},
    {cmdCameraTurned, Nothing, TellListeners},

    {cmdWireframe, OnlyShows, SetDocumentStyle, kWireframe, HasDocumentStyle},
    {cmdWireframeButton, OnlyShows, SetDocumentStyle, kWireframe},
    {cmdOutline, OnlyShows, SetDocumentStyle, kEdgesOnly, HasDocumentStyle},
    {cmdSilhouette, OnlyShows, SetDocumentStyle, kSilhouette, HasDocumentStyle},
    {cmdHiddenLine, OnlyShows, SetDocumentStyle, kHiddenLine, HasDocumentStyle},
    {cmdSmoothShaded, OnlyShows, SetDocumentStyle, kShaded, HasDocumentStyle},
    {cmdShadedOutline, OnlyShows, SetDocumentStyle, kShadedOutline, HasDocumentStyle},
    {cmdSketchShaded, OnlyShows, SetDocumentStyle, kSketchShaded, HasDocumentStyle},
    {cmdFlatShaded, OnlyShows, SetDocumentStyle, kFlatShaded, HasDocumentStyle},
    {cmdTextureShaded, OnlyShows, SetDocumentStyle, kTextureShaded, HasDocumentStyle},
    {cmdSmoothLined, OnlyShows, SetDocumentStyle, kSmoothLined, HasDocumentStyle},
    {cmdFlatLined, OnlyShows, SetDocumentStyle, kFlatLined, HasDocumentStyle},
    {cmdCartoon, OnlyShows, SetDocumentStyle, kCartoonNoLine, HasDocumentStyle},

    {cmdFigureWireframe, Figure | OnlyShows, SetFigureStyle, kWireframe, HasFigureStyle},
    {cmdFigureOutline, Figure | OnlyShows, SetFigureStyle, kEdgesOnly, HasFigureStyle},
    {cmdFigureSilhouette, Figure | OnlyShows, SetFigureStyle, kSilhouette, HasFigureStyle},
    {cmdFigureHiddenLine, Figure | OnlyShows, SetFigureStyle, kHiddenLine, HasFigureStyle},
    {cmdFigureSmoothShaded, Figure | OnlyShows, SetFigureStyle, kShaded, HasFigureStyle},
    {cmdFigureShadedOutline, Figure | OnlyShows, SetFigureStyle, kShadedOutline, HasFigureStyle},
    {cmdFigureSketchShaded, Figure | OnlyShows, SetFigureStyle, kSketchShaded, HasFigureStyle},
    {cmdFigureFlatShaded, Figure | OnlyShows, SetFigureStyle, kFlatShaded, HasFigureStyle},
    {cmdFigureTextureShaded, Figure | OnlyShows, SetFigureStyle, kTextureShaded, HasFigureStyle},
    {cmdFigureSmoothLined, Figure | OnlyShows, SetFigureStyle, kSmoothLined, HasFigureStyle},
    {cmdFigureFlatLined, Figure | OnlyShows, SetFigureStyle, kFlatLined, HasFigureStyle},
    {cmdFigureCartoon, Figure | OnlyShows, SetFigureStyle, kCartoonNoLine, HasFigureStyle},
    {cmdFigureParentStyle, Figure | OnlyShows, SetFigureStyle, kUseParent, HasFigureStyle},

    {cmdActorWireframe, Actor | OnlyShows, SetActorStyle, kWireframe, HasActorStyle},
    {cmdActorOutline, Actor | OnlyShows, SetActorStyle, kEdgesOnly, HasActorStyle},
    {cmdActorSilhouette, Actor | OnlyShows, SetActorStyle, kSilhouette, HasActorStyle},
    {cmdActorHiddenLine, Actor | OnlyShows, SetActorStyle, kHiddenLine, HasActorStyle},
    {cmdActorSmoothShaded, Actor | OnlyShows, SetActorStyle, kShaded, HasActorStyle},
    {cmdActorShadedOutline, Actor | OnlyShows, SetActorStyle, kShadedOutline, HasActorStyle},
    {cmdActorSketchShaded, Actor | OnlyShows, SetActorStyle, kSketchShaded, HasActorStyle},
    {cmdActorFlatShaded, Actor | OnlyShows, SetActorStyle, kFlatShaded, HasActorStyle},
    {cmdActorTextureShaded, Actor | OnlyShows, SetActorStyle, kTextureShaded, HasActorStyle},
    {cmdActorSmoothLined, Actor | OnlyShows, SetActorStyle, kSmoothLined, HasActorStyle},
    {cmdActorFlatLined, Actor | OnlyShows, SetActorStyle, kFlatLined, HasActorStyle},
    {cmdActorCartoon, Actor | OnlyShows, SetActorStyle, kCartoonNoLine, HasActorStyle},
    {cmdActorParentStyle, Actor | OnlyShows, SetActorStyle, kUseParent, HasActorStyle},

    {cmdFullTracking, OnlyShows, SetTracking, kFullTracking, HasTracking},
    {cmdFastTracking, OnlyShows, SetTracking, kFastTracking, HasTracking},
    {cmdBoxTracking, OnlyShows, SetTracking, kBoxTracking, HasTracking},
    {cmdShowDeformers, OnlyShows, SetDeformerDisplay, int32_t(DeformerDisplay::Shown), HasDeformerDisplay},
    {cmdHideDeformers, OnlyShows, SetDeformerDisplay, int32_t(DeformerDisplay::Hidden), HasDeformerDisplay},
    {cmdCurrentDeformer, OnlyShows, SetDeformerDisplay, int32_t(DeformerDisplay::CurrentOnly), HasDeformerDisplay},

    {cmdGroundDisplay, OnlyShows, ToggleGround, 0, Shows<&SceneDisplaySettings::groundDisplay>},
    {cmdFigureBoxGuide, OnlyShows, ToggleGuide<&SceneDisplaySettings::canonGuide, false>, 0,
     Shows<&SceneDisplaySettings::canonGuide>},
    {cmdHeadGuides, OnlyShows, ToggleGuide<&SceneDisplaySettings::headGuides>, 0,
     Shows<&SceneDisplaySettings::headGuides>},
    {cmdHipShoulderGuides, OnlyShows, ToggleGuide<&SceneDisplaySettings::hipShoulder>, 0,
     Shows<&SceneDisplaySettings::hipShoulder>},
    {cmdVanishingLines, OnlyShows, ToggleGuide<&SceneDisplaySettings::vanishingLines>, 0,
     Shows<&SceneDisplaySettings::vanishingLines>},
    {cmdHorizon, OnlyShows, ToggleGuide<&SceneDisplaySettings::horizon>, 0, Shows<&SceneDisplaySettings::horizon>},
    {cmdDrawNames, OnlyShows, ToggleGuide<&SceneDisplaySettings::cameraLabels, false>, 0,
     Shows<&SceneDisplaySettings::cameraLabels>},
    {cmdLightIndicators, OnlyShows, ToggleLightIndicators, 0, Shows<&SceneDisplaySettings::lightDisplay>},
    {cmdDepthCue, OnlyShows, ToggleDrawing<gDepthCue>, 0, IsOn<gDepthCue>},
    {cmdGroundShadows, OnlyShows, ToggleDrawing<gGroundShadows>, 0, IsOn<gGroundShadows>},
    {cmdBendBodies, OnlyShows, ToggleDrawing<gBendBodies>, 0, IsOn<gBendBodies>},

    {cmdGreenOnBlack, OnlyShows, SetColourScheme, 0, HasColourScheme},
    {cmdBlueOnWhite, OnlyShows, SetColourScheme, 0, HasColourScheme},
    {cmdForegroundColour, OnlyShows, ChooseColour<gForegroundColor>},
    {cmdBackgroundColour, OnlyShows, ChooseColour<gBackgroundColor>},
    {cmdNoPaper, OnlyShows, SetPaper, -1, HasPaper},
    {cmdPaper1, OnlyShows, SetPaper, 0, HasPaper},
    {cmdPaper2, OnlyShows, SetPaper, 1, HasPaper},
    {cmdPaper3, OnlyShows, SetPaper, 2, HasPaper},
    {cmdPaper4, OnlyShows, SetPaper, 3, HasPaper},
    {cmdPaper5, OnlyShows, SetPaper, 4, HasPaper},
    {cmdPaper6, OnlyShows, SetPaper, 5, HasPaper},
    {cmdPaper7, OnlyShows, SetPaper, 6, HasPaper},
    {cmdPaper8, OnlyShows, SetPaper, 7, HasPaper},
    {cmdPaper9, OnlyShows, SetPaper, 8, HasPaper},
    {cmdPaper10, OnlyShows, SetPaper, 9, HasPaper},

    {cmdShowBackground, OnlyShows, [](TUIDoc& document, auto&) { ShowBackground(document, !document.display.bgPicOn); },
     0, Shows<&SceneDisplaySettings::bgPicOn>, HasBackground},
    {cmdBackgroundFromView, Still | OnlyShows, TakeBackgroundFromView},
    {cmdClearBackground, OnlyShows, ClearBackground, 0, nullptr, NamesBackground},
    {cmdBackgroundPicture, Still | OnlyShows, ChooseBackground},
    {cmdShowFootage, OnlyShows, ToggleFootage, 0, ShowsFootage, HasFootage},
    {cmdClearFootage, OnlyShows, ClearFootage, 0, nullptr, HasFootage},
    {cmdAddSound, Still | OnlyShows, ChooseSound},
    {cmdMuteSound, OnlyShows, ToggleMute, 0, IsMuted, HasSound},
    {cmdClearSound, Still | OnlyShows, ClearSound, 0, nullptr, HasSound},
};

}  // namespace

constinit const std::span<const CommandRow> kViewCommands = kCommands;

// Through which camera the view looks. In camera mode it is also what the tools move.
void TUIDoc::ShowCamera(camera* chosen) {
    if (!chosen) return;
    gFourViews = false;
    for (const CameraView& view : kCameraViews)
        if (view.bodyPart && CameraOf(*this, view) == chosen) FollowBodyPart(*this, *chosen, view);
    HideAllCameras();
    chosen->SetVisible(true);
    currentCamera = chosen;
    chosen->SetViewport(0, 1, 1, 0);
    chosen->UpdateTransforms();
    if (gCurrentMode == kCameraMode) SelectActor(chosen, Tools::Stay);
    UpdateWindowTitle();
    DoCommand(cmdEvaluateRedraw);
}

void TUIDoc::FollowCurrentFigure() {
    for (const CameraView& view : kCameraViews)
        if (view.bodyPart && currentCamera && CameraOf(*this, view) == currentCamera) return ShowCamera(currentCamera);
}
