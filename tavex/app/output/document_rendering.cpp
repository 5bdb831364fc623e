#include "tavex/app/output/document_rendering.h"

#include "classlib/application.h"
#include "classlib/failure.h"
#include "tavex/app/commands/document_commands.h"
#include "tavex/app/document/tui_doc.h"
#include "tavex/app/document/ui_anim_controller.h"
#include "tavex/app/output/document_printing.h"
#include "tavex/app/output/document_sketches.h"
#include "tavex/app/output/movie_making.h"
#include "tavex/app/output/render_window.h"
#include "tavex/app/shell/tui_app.h"
#include "tavex/app/view/background_footage.h"
#include "tavex/app/view/main_view_pane.h"
#include "tavex/base/alert_hook.h"
#include "tavex/base/arrays.h"
#include "tavex/base/offscreen_image.h"
#include "tavex/base/resource_ids.h"
#include "tavex/base/safe_numbers.h"
#include "tavex/base/text_lines_and_paths.h"
#include "tavex/interchange/image_file_request.h"
#include "tavex/interchange/preview_picture.h"
#include "tavex/render/context/render_context.h"
#include "tavex/render/image/cancel_check.h"
#include "tavex/render/image/image_renderer.h"
#include "tavex/scene/actor/actor.h"
#include "tavex/scene/anim_controller.h"
#include "tavex/scene/geometry/image_maps.h"
#include "tavex/scene/globals.h"
#include "tavex/scene/movie_size.h"
#include "tavex/scene/props/camera.h"
#include "tavex/scene/props/light.h"
#include "tavex/scene/services.h"
#include "tavex/ui/dialogs/output_size_dialog.h"
#include "tavex/ui/dialogs/render_options_dialog.h"
#include "tavex/ui/manager/manager.h"
#include "tavex/ui/panes/document_window.h"
#include "tavex/ui/panes/status_bar.h"
#include "tavex/ui/support/command_numbers.h"
#include "tavex/ui/support/port_keeper.h"

namespace {

constexpr int16_t kRenderingText = 8, kShadowsText = 9;

constexpr int kSmoothLevel = 2;  // pictures across and down for one with smooth edges

// The rows that were finished last go to the window at once.
void ShowFinishedRows(int32_t top, int32_t bottom) {
    TUIDoc* document = gTavex->document;
    if (!document || !document->mainView || document->pictureSize.width) return;
    const PortKeeper port;
    document->mainView->Prepare();
    const Rect rows{int16_t(top), 0, int16_t(bottom), int16_t(document->mainView->ViewWidth())};
    document->drawingBuffer->CopyToPort(rows, rows);
}

bool MakeDepthMaps(TUIDoc& document, CTavexStatusBar* status) {
    const std::string text = GetIndexedString(kProgressTexts, kShadowsText);
    for (light* source : document.lights) {
        if (!source->CastsShadow()) continue;
        if (status) status->SetText(text + source->displayName);
        source->RenderDepthMap();
        if (gMemoryFailed || UserCancelled()) return false;
    }
    return true;
}

void Render(TUIDoc& document) {
    if (!document.currentCamera || !gSceneRenderer) return;
    gApplication->UpdateWindows();  // what a menu or dialog has covered
    SetWatchCursor();
    {
        const Restoring rendered(gCustomRendered, true);
        document.DoCommand(cmdEvaluateRedraw);
    }
    document.ForEachActor([](actor* object) { object->SetChangedForDisplay(true); });
    const bool stopped = std::exchange(gRenderIncomplete, false);
    document.antialiasedShown = false;
    document.renderShown = !stopped && !gSceneRenderer->toNewWindow;
    if (document.renderShown) return document.DoCommand(cmdSceneChanged);  // saving keeps the image, too
    gMemoryFailed = false;
    document.DoCommand(cmdRedraw);
}

// With settings of its own in place of those of Render Options.
enum : int32_t { kPlain = 0, kWithSmoothEdges = 1, kWithMaps = 2 };

void RenderWithPreset(TUIDoc& document, const DocumentCommand& command) {
    document.lastRenderCommand = command.number;
    const Restoring smooth(gSceneRenderer->antialiasing, (command.value & kWithSmoothEdges) != 0);
    const Restoring textures(gSceneRenderer->useTexture, (command.value & kWithMaps) != 0);
    const Restoring bumps(gSceneRenderer->useBump, (command.value & kWithMaps) != 0);
    Render(document);
}

void RedrawAll(TUIDoc& document) {
    document.InvalidateAllForDisplay();
    document.Redraw();
}

// A smooth view gives way to the plain one; a final image is made once more, with smooth edges.
void AntialiasView(TUIDoc& document, const DocumentCommand&) {
    if (document.renderShown && document.antialiasedShown) return document.DoCommand(cmdRedraw);
    if (document.renderShown) {
        if (document.lastRenderCommand == cmdRenderTextured) return document.DoCommand(cmdRenderBest);
        if (document.lastRenderCommand == cmdRenderPlain) return document.DoCommand(cmdRenderAntialiased);
        const Restoring smooth(gSceneRenderer->antialiasing, true);
        return document.DoCommand(cmdRender);
    }
    SetWatchCursor();
    const Restoring busy(document.viewRenderBusy, true);
    const Restoring withoutMarks(gOffscreenOutput, true);
    const bool isMade = gInterfaceManager->RenderAntialiasedView(kSmoothLevel, *document.drawingBuffer);
    document.renderShown = document.antialiasedShown = isMade;
    document.mainView->Refresh();
}

void SaveViewAsImage(TUIDoc& document, const DocumentCommand&) {
    CGWorldBuffer own;
    CGWorldBuffer* const picture = PictureOfView(document, own);
    if (!picture) return;
    CImageFileRequest request(std::make_unique<COffscreenImageAdapter>(picture));
    request.vitals.dotsPerInch = newWinDPI;
    request.message = document.renderShown ? "Save the rendered picture" : "Export image";
    std::string name = SetPathExtension(document.FileName(), "");
    if (request.Save(name) > kImageCancelled) ShowNotWritten(request.path);
}

// The size of what stands behind the scene; nothing without it.
LongPt BackgroundSize(const TUIDoc& document) {
    const CAnimController& controller = *document.animController;
    if (const Rect footage = FootageRect(controller); controller.backgroundMovie.shown)
        return {footage.bottom, footage.right};
    if (!document.backgroundBuffer) return {};
    return {document.backgroundBuffer->Height(), document.backgroundBuffer->Width()};
}

void AskOutputSize(TUIDoc& document, const DocumentCommand&) {
    CConstrainedWindow& window = *document.DocumentWindow();
    const OutputSize before = {document.mainView->ViewWidth(), document.mainView->ViewHeight(),
                               window.AreProportionsConstrained(), window.IsSizeLocked()};
    CAspectDLOGDirector dialog;
    dialog.Init(&document, before, window.LargestView(), BackgroundSize(document));
    if (dialog.RunModal() != cmdOK) return;

    const OutputSize size = dialog.GetValues();
    if (size == before) return;
    window.RestoreIfMaximized();
    document.SetAspect(size.width, size.height);
    window.SetConstrainProportions(size.keepProportions);
    window.SetSizeLocked(size.isLocked);
    document.DoCommand(cmdSceneChanged);
    document.DoCommand(cmdRedraw);
}

void AskRenderOptions(TUIDoc& document, const DocumentCommand&) {
    CSceneRenderer& renderer = *gSceneRenderer;
    const ImageSize size = SizeInNewWindow();
    const RenderOptions present = {size.width,           size.height,           newWinHasOwnShape, newWinDPI,
                                   renderer.toNewWindow, renderer.antialiasing, renderer.useBump,  renderer.useTexture,
                                   renderer.castShadows, renderer.renderOver};
    TUIRenderOptionDLOGDirector dialog;
    dialog.Init(&document, present, BackgroundSize(document).h > 0, CurrentViewAspect());
    const int32_t command = dialog.RunModal();
    if (command != cmdOK && command != cmdRender) return;

    const RenderOptions& chosen = dialog.GetValues();
    newWinWidth = chosen.width, newWinHeight = chosen.height, newWinDPI = chosen.dotsPerInch;
    newWinHasOwnShape = !HasShapeOfView(newWinWidth, newWinHeight);
    renderer.toNewWindow = chosen.toNewWindow;
    renderer.antialiasing = chosen.antialiasing;
    renderer.useBump = chosen.useBump;
    renderer.useTexture = chosen.useTexture;
    renderer.castShadows = chosen.castShadows;
    renderer.renderOver = chosen.over;
    if (chosen != present) document.DoCommand(cmdSceneChanged);
    if (command == cmdRender) Render(document);
}

bool ShowsSketch(const TUIDoc& document, const DocumentCommand& command) {
    return document.renderShown && !document.antialiasedShown && document.lastRenderCommand == command.number;
}

using enum CommandRow::Needs;

constexpr CommandRow kCommands[] = {
    {cmdRender, Still | OnlyShows,
     [](TUIDoc& document, auto& command) {
         document.lastRenderCommand = command.number;
         Render(document);
     }},
    {cmdRenderBest, Still | OnlyShows, RenderWithPreset, kWithSmoothEdges | kWithMaps},
    {cmdRenderTextured, Still | OnlyShows, RenderWithPreset, kWithMaps},
    {cmdRenderAntialiased, Still | OnlyShows, RenderWithPreset, kWithSmoothEdges},
    {cmdRenderPlain, Still | OnlyShows, RenderWithPreset, kPlain},
    {cmdRenderOptions, Still | OnlyShows, AskRenderOptions},
    {cmdLastRender, Still | OnlyShows,
     [](TUIDoc& document, auto& command) {
         document.lastRenderCommand = command.number;
         AskRenderOptions(document, command);
     }},
    {cmdOutputSize, Still | OnlyShows, AskOutputSize},
    {cmdAddFootage, Still | OnlyShows, [](TUIDoc& document, auto&) { ChooseFootage(document); }},
    {cmdMakeMovie, Still | OnlyShows, [](TUIDoc& document, auto&) { AskAndMakeMovie(document); }},
    {cmdPlayMovie, Still | OnlyShows, [](TUIDoc&, auto&) { TUIAnimController::PlayMovieFile(); }},
    {cmdSketchRender, Still | OnlyShows,
     [](TUIDoc& document, auto& command) {
         document.lastRenderCommand = command.number;
         document.SketchRender(true);
     },
     0, ShowsSketch},
    {cmdSketchDesigner, Still | OnlyShows, [](TUIDoc& document, auto&) { document.SketchRender(false); }},
    {cmdAntialiasView, Still | OnlyShows, AntialiasView, 0,
     [](const TUIDoc& document, auto&) { return document.renderShown && document.antialiasedShown; },
     [](const TUIDoc& document, auto&) { return document.CanAntialiasView(); }},
    {cmdSaveImage, Still | OnlyShows, SaveViewAsImage},
    {cmdSaveImage2, Still | OnlyShows, SaveViewAsImage},
    {cmdSaveImage3, Still | OnlyShows, SaveViewAsImage},
    {cmdSaveImage4, Still | OnlyShows, SaveViewAsImage},
};

float AspectOf(const Rect& rect) {
    return float(rect.right - rect.left) / float(std::max(rect.bottom - rect.top, 1));
}

}  // namespace

constinit const std::span<const CommandRow> kRenderCommands = kCommands;

Rect FitProductionFrame(const Rect& view) {
    const int width = view.right - view.left, height = view.bottom - view.top;
    Rect frame = view;
    if (AspectOf(view) > gOutputAspect) {
        const int fitted = ToInt(float(height) * gOutputAspect + 0.49f);
        frame.left = int16_t(view.left + (width - fitted) / 2);
        frame.right = int16_t(frame.left + fitted);
    } else {
        const int fitted = ToInt(float(width) / gOutputAspect + 0.49f);
        frame.top = int16_t(view.top + (height - fitted) / 2);
        frame.bottom = int16_t(frame.top + fitted);
    }
    return frame;
}

void ComputeRenderSize(const Rect& view) {
    const float aspect = AspectOf(view);
    gRenderWidth = gOutputAspect >= aspect ? gImageWidth : ToInt(aspect / gOutputAspect * float(gImageWidth));
    gRenderHeight = ToInt(float(gRenderWidth) / aspect + 0.49f);
}

bool TUIDoc::CanAntialiasView() const {
    constexpr int32_t kSmoothAlready[] = {cmdRenderBest, cmdRenderAntialiased, cmdSketchRender};
    return gInterfaceManager &&
           (!renderShown || antialiasedShown || !std::ranges::count(kSmoothAlready, lastRenderCommand));
}

void DrawFinalImage(TUIDoc& document) {
    if (gShadowPass) return document.currentCamera->RenderView();

    // Whoever makes many images shows a status of his own.
    std::unique_ptr<CTavexStatusBar> status;
    if (!gStatusBar) status = std::make_unique<CTavexStatusBar>();
    AtEnd giveBack([&] {
        for (light* source : document.lights) source->FreeDepthMap();
    });
    gRenderIncomplete = gSceneRenderer->castShadows && !MakeDepthMaps(document, status.get());
    if (gRenderIncomplete) return;

    gImageMaps.LoadSceneImages(&document, gSceneRenderer->useTexture, gSceneRenderer->useBump);
    if (status) status->SetText(GetIndexedString(kProgressTexts, kRenderingText));
    if (document.BeginViewDrawing() != 0) return;
    document.currentCamera->RenderView();
    document.EndViewDrawing();
}

bool DrawPicture(TUIDoc& document, CGWorldBuffer& buffer, PictureStyle style) {
    if (style == PictureStyle::Sketch) return DrawSketch(document, buffer);
    gRenderIncomplete = false;  // nobody may have asked after the picture before
    const Restoring size(document.pictureSize, PictureSize{buffer.Width(), buffer.Height(), !gBandedPicture});
    const Restoring output(gOffscreenOutput, true);
    const Restoring movie(gMakingMovie, true);
    const Restoring rendered(gCustomRendered, style == PictureStyle::FullRender);
    const Restoring toBuffer(gSceneRenderer->toNewWindow, false);
    buffer.BeginDrawing();
    document.UpdateAndSolve();
    const bool isSmooth = style == PictureStyle::SmoothEdges && gInterfaceManager &&
                          gInterfaceManager->RenderAntialiasedView(kSmoothLevel, buffer);
    if (!isSmooth) RedrawAll(document);
    buffer.EndDrawing();
    return !gRenderIncomplete;
}

CGWorldBuffer* PictureOfView(TUIDoc& document, CGWorldBuffer& own) {
    CGWorldBuffer* const view = document.drawingBuffer;
    if (document.renderShown || !own.Create(view->Width(), view->Height(), CGWorldBuffer::kWithRenderContext))
        return view;
    const bool isWhole = DrawPicture(document, own, PictureStyle::AsDisplayed);
    gRedrawPending = true;  // it was drawn where the view is
    return isWhole ? &own : nullptr;
}

void ConnectRendering() {
    ConnectStatusBar();
    gServices.openRenderWindow = OpenRenderWindow;
    gServices.showDrawingBuffer = ShowFinishedRows;
    gServices.drawBackgroundMovie = DrawBackgroundMovieFrame;
    gServices.savePreview = [](const std::string& path) {
        if (!WritePreviewPicture(path, true)) ShowNotWritten(SetPathExtension(path, "rsr"));
        gRedrawPending = true;  // it was drawn where the view is
    };
}
