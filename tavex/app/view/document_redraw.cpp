#include "macshim/quickdraw/quickdraw.h"
#include "macshim/toolboxui/toolboxui.h"
#include "tavex/app/document/tui_doc.h"
#include "tavex/app/output/document_rendering.h"
#include "tavex/app/shell/tui_app.h"
#include "tavex/app/view/main_view_pane.h"
#include "tavex/base/enough_memory.h"
#include "tavex/base/offscreen_image.h"
#include "tavex/base/safe_numbers.h"
#include "tavex/base/vlcore/PublicAPI/interface_images.h"
#include "tavex/fileformat/preferences.h"
#include "tavex/render/context/render_context.h"
#include "tavex/render/image/image_renderer.h"
#include "tavex/scene/actor/view_drawing.h"
#include "tavex/scene/anim_controller.h"
#include "tavex/scene/figure/figure.h"
#include "tavex/scene/geometry/image_maps.h"
#include "tavex/scene/globals.h"
#include "tavex/scene/props/camera.h"
#include "tavex/scene/props/light.h"
#include "tavex/ui/animation/anim_palette.h"
#include "tavex/ui/animation/parameter_graph_window.h"
#include "tavex/ui/editors/joint_editor.h"
#include "tavex/ui/manager/manager.h"
#include "tavex/ui/panes/actor_popups.h"
#include "tavex/ui/panes/document_window.h"

namespace {

constexpr int16_t kCompositedWindow = 500, kClassicWindow = 502;
constexpr int32_t kPaletteRoom = 202;  // at the right edge of the screen
constexpr int32_t kLibraryRoom = 220;  // left of it, when it opens
constexpr LongPt kClassicMargin = {kScrollBarRoom + TUIPopupBar::kHeight, kScrollBarRoom};  // below and beside the view

// The place kept by a scene that nobody has moved yet.
bool IsFirstPlace(const CUniverse& scene) {
    return scene.windowLeft == 6 && scene.windowTop == 44;
}

// The palette stands at the right, the document takes what is left.
struct ViewSize {
    int32_t width, height;
};
ViewSize RoomForView(int left, int top) {
    constexpr int32_t kLeast = 200;
    const Rect screen = (*GetGrayRgn())->rgnBBox;
    return {std::max<int32_t>(screen.right - left - kPaletteRoom - kClassicMargin.h, kLeast),
            std::max<int32_t>(screen.bottom - top - kClassicMargin.v - 3, kLeast)};
}

// Exactly 4 : 3, so that images come out in the usual sizes. In a wider view the figure would lose its head and feet.
ViewSize SizeOfFirstView(const ViewSize& room) {
    const int32_t unit = std::min(room.width / 4, room.height / 3);
    return {4 * unit, 3 * unit};
}

// By one factor, so that the view shows what it showed.
ViewSize ShrunkInto(const ViewSize& room, const ViewSize& view) {
    const double factor =
        std::min({1.0, double(room.width) / std::max(view.width, 1), double(room.height) / std::max(view.height, 1)});
    return {int32_t(std::lround(view.width * factor)), int32_t(std::lround(view.height * factor))};
}

}  // namespace

CConstrainedWindow* TUIDoc::DocumentWindow() const {
    return static_cast<CConstrainedWindow*>(Window());
}

void TUIDoc::BuildWindow() {
    const Restoring quiet(gBatchUpdate, true);
    auto made = std::make_unique<CConstrainedWindow>();
    made->Init(gInterfaceManager ? kCompositedWindow : kClassicWindow, false, nullptr, this);
    CConstrainedWindow* frame = made.get();
    SetWindow(std::move(made));

    constexpr int kTitle = 20;
    const int top = std::max<int>(windowTop, GetMBarHeight() + kTitle);
    const ViewSize room = RoomForView(windowLeft, top);
    const bool isFirst = IsFirstPlace(*this);
    const ViewSize size = isFirst ? SizeOfFirstView(room) : ShrunkInto(room, {viewRect.Width(), viewRect.Height()});
    frame->SetMargin(kClassicMargin);
    frame->SetViewSize(size.width, size.height);
    const ViewSize spare = isFirst ? ViewSize{room.width - size.width, room.height - size.height} : ViewSize{};
    const int32_t besideLibrary = spare.width - kLibraryRoom;
    frame->Move(windowLeft + (besideLibrary < 0 ? spare.width / 2 : std::min(spare.width / 2, besideLibrary)),
                top + spare.height / 2);

    const int32_t below = size.height + kScrollBarRoom;
    scrollPane = frame->Add<TUIScrollPane>(this, size.width + kScrollBarRoom, below, 0, 0, sizELASTIC, sizELASTIC, true,
                                           true, false);
    mainView = scrollPane->Add<TUIPane>(this, size.width, size.height, 0, 0, sizELASTIC, sizELASTIC);
    scrollPane->InstallPanorama(mainView);
    mainPane = mainView;
    firstReceiver = mainView;
    popupBar = frame->Add<TUIPopupBar>(this, size.width + kScrollBarRoom, TUIPopupBar::kHeight, 0, below, sizELASTIC,
                                       sizFIXEDBOTTOM);
    figurePopup = popupBar->AddPopup<TUIFigurePopupPane>();
    actorPopup = popupBar->AddPopup<TUIActorPopupPane>();
    for (TUIActorPopupPane* popup : {static_cast<TUIActorPopupPane*>(figurePopup), actorPopup}) {
        popup->ClearItems();
        popup->AddDependent(this);
    }
    if (gInterfaceManager) ArrangeWindow();
    SetViewRect(0, 0, mainView->ViewHeight(), mainView->ViewWidth());
    UpdateWindowTitle();
}

// The composited interface shows the whole view and has pop-ups of its own: scroll bars and the window's pop-ups go.
void TUIDoc::ArrangeWindow() {
    CConstrainedWindow& frame = *DocumentWindow();
    const int32_t width = mainView->ViewWidth(), height = mainView->ViewHeight();
    const bool isClassic = !gInterfaceManager;
    const int32_t below = isClassic ? TUIPopupBar::kHeight : 0;
    scrollPane->ChangeSize({0, 0, frame.GetFrame().bottom - below - scrollPane->Height(), 0}, true);
    scrollPane->ShowBars(isClassic);
    frame.SetMargin(isClassic ? kClassicMargin : LongPt{});
    frame.CWindow::ChangeSize(width + frame.Margin().h, height + frame.Margin().v);
    isClassic ? popupBar->Show() : popupBar->Hide();
    frame.Refresh();
    if (gInterfaceManager) return gInterfaceManager->AttachView(*this);
    frame.SetRoom({});
    frame.FitToScreen();
    // The palette that comes now would cover the boxes in its title.
    const Rect place = frame.GetBounds();
    const int32_t covered = place.right - ((*GetGrayRgn())->rgnBBox.right - kPaletteRoom);
    if (covered > 0) frame.Move(std::max(place.left - covered, 0), place.top);
}

static void ForgetLockSigns() {
    gLockMarkers.clear();
    if (gLockMarkerPicture) KillPicture(std::exchange(gLockMarkerPicture, nullptr));
}

// On the actors that hold still while others are dragged.
static void DrawLockSigns(const CGWorldBuffer& view) {
    if (gLockMarkerPicture) DrawPicture(gLockMarkerPicture, &(*gLockMarkerPicture)->picFrame);
    static const ImageRef sign = LoadInterfaceImage(19006);
    if (!sign) return;
    for (const Vector3& place : gLockMarkers)
        DrawImageCentred(*view.LockPixelMap(), *sign, ToInt(place.x), ToInt(place.y));
}

static void DrawView(TUIDoc& document) {
    gImageMaps.LoadSceneImages(&document, true, false);
    if (document.BeginViewDrawing() != 0) return;

    ForgetLockSigns();
    if (gCurrentRenderContext) gCurrentRenderContext->lights.clear();
    for (light* object : document.lights) object->AddToRenderContext();
    document.DrawBackgroundLayers();
    document.currentCamera->RenderView();
    document.DrawActorHighlight();
    DrawLockSigns(*document.drawingBuffer);
    ForgetLockSigns();
    document.EndViewDrawing();
    if (gAnimPalette) gAnimPalette->Refresh();
    UpdateGraphWindows();
    if (gInterfaceManager && document.drawingState == 1 && !gOffscreenOutput) gInterfaceManager->Refresh();
}

void TUIDoc::Redraw() {
    if (gBatchUpdate || !mainView || !currentCamera || !rootActor) return;
    gRedrawPending = false;
    gDrawingInterrupted = false;
    if (gJointEditor) gJointEditor->UpdateSphereInverses();
    SolveChains();
    if (gCustomRendered && !gAnimationPlaying) return DrawFinalImage(*this);
    renderShown = antialiasedShown = false;
    static bool isShortageTold = false;  // not again at every redraw, but for each picture that somebody wants
    const bool isKnown = pictureSize.width > 0 ? gRenderIncomplete : isShortageTold;
    const auto giveUp = [this] {
        while (drawingBuffer->IsDrawing()) drawingBuffer->EndDrawing();
        gRenderIncomplete = pictureSize.width > 0;
    };
    const bool isDrawn = EnoughMemoryFor([this] { DrawView(*this); }, giveUp);
    isShortageTold = !isDrawn;
    if (!isDrawn && !isKnown) ReportMemoryFailure(kMemoryFailed);
}

// Once more, on top of the picture, in the colour of what is selected.
void TUIDoc::DrawActorHighlight() {
    actor* const selected = gCurrentActor;
    if (!selected || !gPreferences.hiliteBodyPart || !ShowsAids() || gAnimationPlaying || gDrawingInterrupted ||
        drawingState != 1 || selected->IsKindOf(kCameraType) || selected->IsKindOf(kLightType) ||
        selected->HasBaseName("BODY"))
        return;
    {
        const Restoring overlay(gOverlayDraw, true);
        selected->SetChangedForDisplay(true);
        selected->Draw(gViewMatrix);
    }
    selected->SetChangedForDisplay(true);  // the display mesh is now that of the overlay
}
