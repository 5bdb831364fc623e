#include "tavex/app/output/document_printing.h"

#include "classlib/failure.h"
#include "macshim/quickdraw/quickdraw.h"
#include "macshim/toolboxui/toolboxui.h"
#include "tavex/app/document/tui_doc.h"
#include "tavex/app/output/document_rendering.h"
#include "tavex/app/output/printing.h"
#include "tavex/base/offscreen_image.h"
#include "tavex/scene/anim_controller.h"
#include "tavex/scene/globals.h"
#include "tavex/scene/props/camera.h"
#include "tavex/ui/support/port_keeper.h"

std::optional<Rect> gBandedPicture;

namespace {

constexpr int kBands = 4;  // across and down

Rect RectOfSize(int left, int top, int width, int height) {
    return {int16_t(top), int16_t(left), int16_t(top + height), int16_t(left + width)};
}

// As large as the paper allows, in its middle, and so that it can be cut into equal bands.
Rect PlaceOnPaper(const Rect& paper, const CGWorldBuffer& picture) {
    const int width = paper.right - paper.left, height = paper.bottom - paper.top;
    const double scale = std::min(double(width) / picture.Width(), double(height) / picture.Height());
    const auto enlarged = [scale](int side) { return std::max(int(side * scale) / kBands, 1) * kBands; };
    const int across = enlarged(picture.Width()), down = enlarged(picture.Height());
    return RectOfSize(paper.left + (width - across) / 2, paper.top + (height - down) / 2, across, down);
}

// The camera's picture reaches beyond the band on all sides where there are further ones. False when memory does not
// suffice: the user knows.
bool DrawBand(TUIDoc& document, CGWorldBuffer& band, int column, int row) {
    camera& eye = *document.currentCamera;
    const Restoring left(eye.viewportLeft, eye.viewportLeft * kBands - float(column));
    const Restoring right(eye.viewportRight, eye.viewportRight * kBands - float(column));
    const Restoring top(eye.viewportTop, eye.viewportTop * kBands - float(row));
    const Restoring bottom(eye.viewportBottom, eye.viewportBottom * kBands - float(row));
    const int width = band.Width(), height = band.Height();
    const Restoring whole(gBandedPicture,
                          std::optional(RectOfSize(-column * width, -row * height, kBands * width, kBands * height)));
    const Restoring forScreen(gPrinting, false);
    const PortKeeper paper;
    return DrawPicture(document, band, PictureStyle::AsDisplayed);
}

// False without memory for a band. A page with a band that could not be drawn ends the job, and nothing is written.
bool PrintInBands(TUIDoc& document, const Rect& place) {
    const int width = (place.right - place.left) / kBands, height = (place.bottom - place.top) / kBands;
    // Whole bands give the page not quite the shape of the view. A photo that fills the view fills the page, too: no
    // line of the colour behind remains at its edge.
    constexpr float kUnseen = 0.01f;
    const float shape = float(width) / float(height);
    const Restoring photo(gOutputAspect, std::abs(shape / gOutputAspect - 1) < kUnseen ? shape : gOutputAspect);
    CGWorldBuffer band;
    if (!band.Create(width, height, CGWorldBuffer::kWithRenderContext)) return false;
    for (int row = 0; row < kBands; ++row) {
        for (int column = 0; column < kBands; ++column) {
            if (!DrawBand(document, band, column, row)) return PrSetError(iPrAbort), true;
            band.CopyToPort(band.GetBounds(),
                            RectOfSize(place.left + column * width, place.top + row * height, width, height));
        }
    }
    return true;
}

}  // namespace

std::unique_ptr<CPrinter> TUIDoc::MakePrinter() {
    return std::make_unique<TUIPrinter>(this);
}

int16_t TUIDoc::FirstPrintPage() const {
    return int16_t(animController->CurrentFrame() + 1);
}

// A finished image is one page.
int16_t TUIDoc::SetPrintRange(int16_t& first, int16_t& last) {
    const int frames = animController->FrameCount();
    first = int16_t(std::clamp<int>(first, 1, frames));
    last = renderShown ? first : int16_t(std::clamp<int>(last, first, frames));
    return CDocument::SetPrintRange(first, last);
}

// What the view shows of a finished image is printed as it is.
void TUIDoc::PrintPage(int16_t page) {
    GrafPtr paper;
    GetPort(&paper);
    const Rect place = PlaceOnPaper(paper->portRect, *drawingBuffer);
    if (!renderShown && currentCamera) {
        const auto goTo = [this](float frame) {
            const PortKeeper toPaper;
            const Restoring forScreen(gPrinting, false);
            animController->SetCurrentFrame(frame, false, false);
        };
        const float before = animController->CurrentFrame();
        goTo(float(page - 1));
        AtEnd back([&] { goTo(before); });
        if (PrintInBands(*this, place)) return;
    }
    drawingBuffer->SetTransferMode(0);
    drawingBuffer->CopyToPort(drawingBuffer->GetBounds(), place);
}
