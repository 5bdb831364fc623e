#include "tavex/ui/panes/sketch_pane.h"

#include "macshim/quickdraw/quickdraw.h"
#include "macshim/toolboxui/appearance.h"
#include "macshim/toolboxui/toolboxui.h"
#include "platform/ui.h"

namespace {

constexpr int32_t kGreatestSide = 4096;

TVLPoint ToElements(Point where) {
    return {where.h, where.v};
}

}  // namespace

void RegisterSketchPanes() {
    AttachFactory<CVeskPane>("CVeskPane");
    AttachFactory<CPixelBucketPane>("CPixelBucketPane");
    AttachFactory<CVeskShellWindow>("CVeskShellWindow");
}

// ---- Elements ----

CVeskPane::CVeskPane() {
    wantsClicks = true;
    elements.invalidated = [this](const TVLRect& rect) {
        if (enclosure) InvalRect({rect.top, rect.left, rect.bottom, rect.right});
    };
}

void CVeskPane::ResizeFrame(const LongRect& delta) {
    CPanorama::ResizeFrame(delta);
    width = std::min(width, kGreatestSide);
    height = std::min(height, kGreatestSide);
    elements.SetArea({0, 0, width, height});
}

void CVeskPane::Draw(const Rect& area) {
    elements.SetArea({0, 0, width, height});
    const TVLImage image(area.right - area.left, area.bottom - area.top, 32, true, VLImageMemory::Plain);
    if (!image.IsValid()) return;
    const RGBColor ground = GroundColor();
    TVLBlitter().FillRect(image.PixelMap(), nullptr,
                          0xFF000000 | (ground.red >> 8) << 16 | (ground.green >> 8) << 8 | ground.blue >> 8);
    elements.Paint(image.PixelMap(), {area.left, area.top});
    DrawTranslucentPixels(image.PixelMap().At<uint32_t>(0, 0), image.Width(), image.Height(), area.left, area.top);
    NoteCaptions();
}

// Scripts press elements by them.
void CVeskPane::NoteCaptions() {
    for (const auto& element : elements.Elements()) {
        if (element->caption.empty() || !element->IsVisible()) continue;
        const TVLRect& bounds = element->Bounds();
        const LongPt corner = FrameToWindow({bounds.top, bounds.left});
        host::HostNoteText(MSH_GethWnd(Window()->MacWindow()), element->caption,
                           {corner.h, corner.v, corner.h + bounds.Width(), corner.v + bounds.Height()});
    }
}

void CVeskPane::DoClick(Point where, int16_t, uint32_t) {
    CInterfaceElement* const element = elements.ElementAt(ToElements(where));
    if (!element) return;
    const bool doubleClick = gClicks > 1;
    bool isInside = false;
    do {
        Prepare();
        GetMouse(&where);
        if (element->IsHit(ToElements(where)) == isInside) continue;
        isInside = !isInside;
        element->SetPressed(isInside);
        Window()->Update();
    } while (StillDown());
    element->SetPressed(false);
    if (isInside && clicked) clicked(*element, doubleClick);
}

void CVeskPane::AdjustCursor(Point where, Region**) {
    const TVLPoint point = ToElements(where);
    elements.TrackHover(&point);
    const CInterfaceElement* element = elements.Hovered();
    SetInterfaceCursor(element ? element->GetCursorAt(point) : 0);
}

CPictureFrameElement::CPictureFrameElement(const CPane& framed) : framed(framed) {
    ignoresMouse = true;
    shadow.Load();
    Follow();
}

void CPictureFrameElement::Follow() {
    const LongPt place = framed.GetPlace();
    SetBounds({place.h, place.v, place.h + framed.Width(), place.v + framed.Height()});
}

void CPictureFrameElement::Draw(const TVLPixelMap& target, TVLPoint offset, TVLBlitter& blitter) const {
    TVLRect place = Bounds();
    place.Offset(offset.x, offset.y);
    shadow.DrawAround(target, place, blitter);
}

// ---- The picture ----

bool CPixelBucketPane::SetPictureSize(int32_t pictureWidth, int32_t pictureHeight) {
    if (buffer.Width() == pictureWidth && buffer.Height() == pictureHeight) return true;
    const bool isMade = buffer.IsValid() ? buffer.Resize(pictureWidth, pictureHeight)
                                         : buffer.Create(pictureWidth, pictureHeight, CGWorldBuffer::kScreenDepth);
    if (!isMade) return false;
    SetBounds({0, 0, pictureHeight, pictureWidth});
    ScrollTo({(pictureHeight - height) / 2, (pictureWidth - width) / 2}, false);
    Refresh();
    return true;
}

void CPixelBucketPane::SetPicture(const TVLPixelMap& picture) {
    if (buffer.IsValid()) TVLBlitter().Blit(*buffer.LockPixelMap(), nullptr, picture, nullptr, true, false);
    Refresh();
}

void CPixelBucketPane::Draw(const Rect& area) {
    const Rect picture = {0, 0, int16_t(buffer.Height()), int16_t(buffer.Width())};
    Rect shown;
    if (!buffer.IsValid() || !SectRect(&area, &picture, &shown)) return;
    const RGBColor black = {}, white = {0xFFFF, 0xFFFF, 0xFFFF};
    PenNormal();
    RGBForeColor(&black);
    RGBBackColor(&white);
    buffer.CopyToPort(shown, shown);
}

void CPixelBucketPane::DoClick(Point where, int16_t, uint32_t) {
    Point last = where;
    while (StillDown()) {
        Prepare();
        Point now;
        GetMouse(&now);  // in the picture: the point that is held stays under the pointer
        if (now == last) continue;
        Scroll(where.h - now.h, where.v - now.v, true);
        Window()->Update();
        Prepare();
        GetMouse(&last);
    }
}

// ---- The window ----

void CVeskShellWindow::ChangeSize(int32_t newWidth, int32_t newHeight) {
    CWindow::ChangeSize(newWidth, newHeight);
    if (resized) resized();
}

void CVeskShellWindow::DrawBackground(const Rect& area) {
    if (fillBackground) CWindow::DrawBackground(area);
}
