#include "macshim/quickdraw/quickdraw.h"
#include "tavex/app/document/tui_doc.h"
#include "tavex/app/output/document_rendering.h"
#include "tavex/app/output/printing.h"
#include "tavex/app/view/main_view_pane.h"
#include "tavex/base/offscreen_image.h"
#include "tavex/scene/anim_controller.h"
#include "tavex/scene/globals.h"
#include "tavex/ui/support/port_keeper.h"

std::unique_ptr<CPrinter> TUIDoc::MakePrinter() {
    return std::make_unique<TUIPrinter>(this);
}

int16_t TUIDoc::FirstPrintPage() const {
    return int16_t(animController->CurrentFrame() + 1);
}

// A finished image is one page.
int16_t TUIDoc::SetPrintRange(int16_t& first, int16_t& last) {
    first = std::max<int16_t>(first, 1);
    last =
        renderShown ? first : int16_t(std::clamp<int>(last, first, std::max<int>(first, animController->FrameCount())));
    return CDocument::SetPrintRange(first, last);
}

// The view fills the page as far as its proportions allow. What the view shows of a finished image is printed as it is.
void TUIDoc::PrintPage(int16_t page) {
    GrafPtr port;
    GetPort(&port);
    const Rect& paper = port->portRect;
    const double width = paper.right - paper.left, height = paper.bottom - paper.top;
    const double scale = std::min(width / mainView->Width(), height / mainView->Height());
    const double across = mainView->Width() * scale, down = mainView->Height() * scale;

    constexpr double kLargestSide = 4000;  // of what the Toolbox copies at once
    const double fine = std::min(1.0, kLargestSide / std::max(across, down));
    CGWorldBuffer picture;
    CGWorldBuffer* source = drawingBuffer;
    std::optional<PortKeeper> toPaper(std::in_place);
    if (!renderShown && picture.Create(int(across * fine), int(down * fine), CGWorldBuffer::kWithRenderContext)) {
        const Restoring forScreen(gPrinting, false);
        animController->SetCurrentFrame(float(page - 1), false, false);
        DrawPicture(*this, picture, PictureStyle::AsDisplayed);
        source = &picture;
    }
    toPaper.reset();
    const int16_t left = int16_t(paper.left + (width - across) / 2), top = int16_t(paper.top + (height - down) / 2);
    source->SetTransferMode(0);
    source->CopyToPort(source->GetBounds(), {top, left, int16_t(top + down), int16_t(left + across)});
}
