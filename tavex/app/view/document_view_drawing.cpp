// What surrounds the scene in a picture of the view: its target, what lies behind the scene, and the way to the window.

#include "macshim/quickdraw/quickdraw.h"
#include "tavex/app/document/tui_doc.h"
#include "tavex/app/output/document_printing.h"
#include "tavex/app/output/document_rendering.h"
#include "tavex/app/view/main_view_pane.h"
#include "tavex/base/alert_hook.h"
#include "tavex/base/arrays.h"
#include "tavex/base/dib_holder.h"
#include "tavex/base/offscreen_image.h"
#include "tavex/base/resource_ids.h"
#include "tavex/base/safe_numbers.h"
#include "tavex/base/vlcore/PublicAPI/blitter.h"
#include "tavex/base/vlcore/PublicAPI/image.h"
#include "tavex/render/context/render_context.h"
#include "tavex/render/image/image_renderer.h"
#include "tavex/render/pixel_colors.h"
#include "tavex/scene/actor/view_drawing.h"
#include "tavex/scene/anim_controller.h"
#include "tavex/scene/globals.h"
#include "tavex/scene/services.h"

namespace {

constexpr RGBColor kBlack = {}, kWhite = {0xFFFF, 0xFFFF, 0xFFFF};
constexpr float kBrightest = 255.0f / 256;

// The settings in which pictures are copied as they are.
void UsePlainPen() {
    PenNormal();
    RGBForeColor(&kBlack);
    RGBBackColor(&kWhite);
}

bool RendersElsewhere() {
    return gCustomRendered && gSceneRenderer && gSceneRenderer->toNewWindow;
}

// Whoever wants a picture in place of the view has begun a buffer of its own for it.
bool MakesPicture(const TUIDoc& document) {
    return document.pictureSize.width > 0;
}

Rect TargetBounds(const TUIDoc& document) {
    if (!MakesPicture(document)) return document.drawingBuffer->GetBounds();
    return {0, 0, int16_t(document.pictureSize.height), int16_t(document.pictureSize.width)};
}

// The paper in the colour of the background, made again only when one of them changes.
const std::vector<uint32_t>& TintedPaper(const TVLPixelMap& paper, int32_t index, const RGBColor& colour) {
    static std::vector<uint32_t> pixels;
    static int32_t madeOf = -1;
    static RGBColor madeIn;
    if (madeOf == index && madeIn == colour) return pixels;
    madeOf = index;
    madeIn = colour;
    pixels.clear();
    const auto tinted = [](uint32_t pixel, int shift, uint16_t tint) {
        return (pixel >> shift & 0xFF) * (tint >> 8) / 255 << shift;
    };
    for (int y = 0; y < paper.height; ++y) {
        for (int x = 0; x < paper.width; ++x) {
            const uint32_t pixel = *paper.At<uint32_t>(x, y);
            pixels.push_back(0xFF000000 | tinted(pixel, 16, colour.red) | tinted(pixel, 8, colour.green) |
                             tinted(pixel, 0, colour.blue));
        }
    }
    return pixels;
}

// The first tile lies at the corner, which may be above and left of the target.
void TilePaper(const TVLPixelMap& target, Point corner, const TVLPixelMap& paper, int32_t index) {
    if (target.depth != 32 || paper.depth != 32) return;
    const std::vector<uint32_t>& tile = TintedPaper(paper, index, gBackgroundColor);
    for (int y = 0; y < target.height; ++y) {
        const uint32_t* row = &tile[size_t((y - corner.v) % paper.height) * paper.width];
        for (int x = 0, from = -corner.h % paper.width; x < target.width; x += paper.width - std::exchange(from, 0))
            std::copy_n(row + from, std::min(paper.width - from, target.width - x), target.At<uint32_t>(x, y));
    }
}

}  // namespace

bool TUIDoc::FitDrawingBuffer() {
    const int width = mainView->ViewWidth(), height = mainView->ViewHeight();
    if (drawingBuffer->Width() == width && drawingBuffer->Height() == height) return true;
    if (!drawingBuffer->Resize(width, height)) return false;
    drawingBuffer->SetOrigin(0, 0);
    return true;
}

int TUIDoc::BeginViewDrawing() {
    if (!mainView) return -1;
    if (!MakesPicture(*this)) {
        if (!FitDrawingBuffer()) return -1;
        drawingBuffer->BeginDrawing();
    }
    PenNormal();
    RGBForeColor(&gForegroundColor);
    RGBBackColor(gCustomRendered && gSceneRenderer && gSceneRenderer->renderOver == RenderOver::Black
                     ? &kBlack
                     : &gBackgroundColor);
    if (RendersElsewhere()) return 0;

    const Rect frame = TargetBounds(*this);
    ClipRect(&frame);
    if (TVLRenderContext* context = gCurrentRenderContext) {
        const Vector3 colour = ColourFloats(gBackgroundColor);
        context->SetClip(nullptr);
        context->SetBackgroundColor(
            {std::min(colour.x, kBrightest), std::min(colour.y, kBrightest), std::min(colour.z, kBrightest)});
        context->Clear(nullptr);
    } else {
        EraseRect(&frame);
    }
    return 0;
}

void TUIDoc::DrawBackgroundLayers() {
    if (drawingState != 1 || RendersElsewhere()) return;
    const Rect frame = gBandedPicture.value_or(TargetBounds(*this));
    const bool overPicture = gCustomRendered && gSceneRenderer && gSceneRenderer->renderOver == RenderOver::Picture;
    const bool showsMovie = animController->backgroundMovie.shown;
    const bool showsPicture = backgroundBuffer && !showsMovie && (gCustomRendered ? overPicture : display.bgPicOn);

    constexpr int kFirstDrawnPaper = 5;  // those before it are strokes of the sketch renderer
    if (paperTexture >= kFirstDrawnPaper && paperImage && !showsMovie && !showsPicture && !gCustomRendered &&
        gCurrentRenderContext)
        TilePaper(*gCurrentRenderContext->Target(), {frame.top, frame.left}, paperImage->PixelMap(), paperTexture);

    if (showsMovie && gServices.drawBackgroundMovie && (!gCustomRendered || overPicture)) {
        gServices.drawBackgroundMovie(frame.right - frame.left, frame.bottom - frame.top);
    } else if (showsPicture) {
        UsePlainPen();
        backgroundBuffer->CopyScaledToPort(FitProductionFrame(frame), gBackgroundColor);
        RGBBackColor(&gBackgroundColor);
    }
}

void TUIDoc::EndViewDrawing() {
    if (MakesPicture(*this)) return;
    const bool isHighlight = mainView->IsHighlightRedraw();
    if (isHighlight) mainView->DrawHover();
    if (drawingState == 1 && ShowsAids()) mainView->DrawFigureRing();
    drawingBuffer->EndDrawing();
    if (viewRenderBusy || gShadowPass || drawingState != 1) return;
    if (!isHighlight && !gCustomRendered) ++viewsDrawn;

    mainView->Prepare();
    UsePlainPen();
    drawingBuffer->SetTransferMode(0);
    const Rect frame = ToRect(mainView->GetFrame());
    drawingBuffer->CopyToPort(frame, frame);
    if (!renderShown && !gCustomRendered) mainView->DrawHandles();
    mainView->PaintOverlay();
    sceneFlags &= ~uint32_t(kInterruptRequested);
    CheckInterrupt();
    if (!(sceneFlags & kInterruptRequested)) return;
    char rate[32];
    const int length = snprintf(rate, sizeof rate, "%.2f fps", achievedRate);
    MoveTo(int16_t(frame.left + 5), int16_t(frame.top + 25));
    DrawText(rate, 0, int16_t(length));
}

void TUIDoc::BackgroundFromView() {
    const Rect frame = mainView->ViewBounds();
    auto picture = std::make_unique<CGWorldBuffer>();
    if (!picture->Create(frame.right, frame.bottom, CGWorldBuffer::kScreenDepth)) {
        constexpr int32_t kMemoryTexts = 129, kForBackground = 2;
        gMemoryFailed = false;
        return void(CallAlertHook(AlertKind::Notice, kMessageAlert, kMemoryTexts, kForBackground));
    }
    CGWorldBuffer own;
    CGWorldBuffer* const view = PictureOfView(*this, own);
    if (!view) return;
    picture->BeginDrawing();
    RGBBackColor(&gBackgroundColor);
    EraseRect(&frame);
    UsePlainPen();
    view->CopyToPort(view->GetBounds(), mainView->PlaceOf(*view));
    picture->EndDrawing();
    TVLBlitter().FillAlpha(*picture->LockPixelMap(), nullptr, 0);  // opaque
    backgroundBuffer = std::move(picture);
    backgroundFile.clear();  // it goes beside the scene when that is saved
    // Final images take the shape of the view, which the picture fills.
    const float aspect = float(frame.right) / float(frame.bottom);
    if (aspect > gOutputAspect) gImageWidth = ToInt(float(gImageWidth) * aspect / gOutputAspect);
    gOutputAspect = aspect;
    gProductionFrame = frame;
    ComputeRenderSize(frame);
}

// With Shift held a finished image keeps its alpha.
void TUIDoc::CopyViewToClipboard() {
    CGWorldBuffer own;
    CGWorldBuffer* const view = PictureOfView(*this, own);
    const TVLPixelMap* shown = view ? view->LockPixelMap() : nullptr;
    if (!shown) return;
    const bool withAlpha = renderShown && IsShiftKeyDown();
    TVLImage copy(shown->width, shown->height, 32, true, VLImageMemory::Plain);
    if (withAlpha && copy.IsValid()) {
        const uint32_t background = ImagePixel(gSceneRenderer->Background());
        for (int y = 0; y < shown->height; ++y) {
            const uint32_t* const row = shown->At<uint32_t>(0, y);
            std::transform(row, row + shown->width, copy.PixelMap().At<uint32_t>(0, y),
                           [=](uint32_t pixel) { return WithoutBackground(pixel, background); });
        }
        shown = &copy.PixelMap();
    }
    CDibHolder picture;
    if (picture.FromPixMap(*shown, shown->Bounds(), withAlpha)) picture.CopyToClipboard();
    view->UnlockPixelMap();
    DoCommand(cmdArrowCursor);
}
