#include "macshim/quickdraw/quickdraw.h"
#include "tavex/app/printing.h"
#include "tavex/app/tui_doc.h"
#include "tavex/base/offscreen_image.h"
#include "tavex/scene/anim_controller.h"
#include "tavex/scene/globals.h"
#include "tavex/ui/port_keeper.h"

std::unique_ptr<CPrinter> TUIDoc::MakePrinter() {
    return std::make_unique<TUIPrinter>(this);
}

// A finished image is one page.
int16_t TUIDoc::SetPrintRange(int16_t& first, int16_t& last) {
    first = std::max<int16_t>(first, 1);
    last =
        renderShown ? first : int16_t(std::clamp<int>(last, first, std::max<int>(first, animController->FrameCount())));
    return CDocument::SetPrintRange(first, last);
}

void TUIDoc::PrintPage(int16_t page) {
    if (!renderShown) {
        const PortKeeper paper;
        const Restoring toScreen(gPrinting, false);
        const Restoring notToWindow(viewRenderBusy, true);
        animController->SetCurrentFrame(float(page - 1), false, false);
        UpdateAll(true, true, true);
        Redraw();
    }
    GrafPtr port;
    GetPort(&port);
    const Rect& paper = port->portRect;
    const double width = paper.right - paper.left, height = paper.bottom - paper.top;
    const double scale = std::min(width / drawingBuffer->Width(), height / drawingBuffer->Height());
    const auto place = [](double start, double room, double size) { return int16_t(start + (room - size) / 2); };
    const int16_t left = place(paper.left, width, drawingBuffer->Width() * scale);
    const int16_t top = place(paper.top, height, drawingBuffer->Height() * scale);
    drawingBuffer->SetTransferMode(0);
    drawingBuffer->CopyToPort(drawingBuffer->GetBounds(), {top, left, int16_t(top + drawingBuffer->Height() * scale),
                                                           int16_t(left + drawingBuffer->Width() * scale)});
}
