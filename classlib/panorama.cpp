#include "classlib/panorama.h"

#include "classlib/application.h"
#include "classlib/view_loader.h"
#include "classlib/window.h"
#include "macshim/toolbox.h"

CPanorama::~CPanorama() {
    if (scrollPane && scrollPane->Panorama() == this) scrollPane->InstallPanorama(static_cast<CPanorama*>(nullptr));
}

void CPanorama::ReadView(const ViewItem& item) {
    CPane::ReadView(item);
    int16_t left = 0, top = 0, right = ToShort(width), bottom = ToShort(height);
    item.GetShorts("bounds", {&left, &top, &right, &bottom});
    SetBounds({top, left, bottom, right});
}

void CPanorama::SetBounds(const LongRect& newBounds) {
    bounds = newBounds;
    ScrollTo(position, true);
}

void CPanorama::ScrollTo(LongPt wanted, bool redraw) {
    const LongPt last{std::max(bounds.top, bounds.bottom - height), std::max(bounds.left, bounds.right - width)};
    const LongPt pinned{std::clamp(wanted.v, bounds.top, last.v), std::clamp(wanted.h, bounds.left, last.h)};
    if (pinned != position) {
        position = pinned;
        ForceNextPrepare();
        if (redraw) Refresh();
    }
    if (scrollPane) scrollPane->Calibrate();
}

void CPanorama::AutoScroll(Point where) {
    const LongRect frame = GetFrame();
    const auto step = [](int32_t at, int32_t low, int32_t high) { return at < low ? -16 : at >= high ? 16 : 0; };
    const int32_t dh = step(where.h, frame.left, frame.right), dv = step(where.v, frame.top, frame.bottom);
    if (dh || dv) Scroll(dh, dv, true);
}

void CPanorama::ResizeFrame(const LongRect& delta) {
    CPane::ResizeFrame(delta);
    ScrollTo(position, redrawOnResize);
}

void CScrollBar::Create(CScrollPane* pane, bool isVertical) {
    scrollPane = pane;
    vertical = isVertical;
    wantsClicks = true;
    static const Str255 kNoTitle = {};
    MakeControl(scrollBarProc, kNoTitle);
    if (!control) return;
    SetControlReference(control, reinterpret_cast<intptr_t>(this));
}

void CScrollBar::SetRange(int32_t at, int32_t greatest, int32_t pageSize) {
    position = at;
    page = pageSize;
    scale = greatest / 32000 + 1;
    if (!control) return;
    Prepare();
    SetControlMaximum(control, ToShort(greatest / scale));
    SetControlValue(control, ToShort(at / scale));
}

void CScrollBar::Step(ControlHandle control, int16_t part) {
    auto* bar = reinterpret_cast<CScrollBar*>(GetControlReference(control));
    const int32_t step = bar->scrollPane->stepSize;
    const int32_t distance = part == inUpButton     ? -step
                             : part == inDownButton ? step
                             : part == inPageUp     ? -bar->page
                             : part == inPageDown   ? bar->page
                             : part == inThumb      ? GetControlValue(control) * bar->scale - bar->position
                                                    : 0;
    if (!distance) return;
    bar->scrollPane->ScrollBy(bar->vertical, distance);
    gApplication->UpdateWindows();
    ForceNextPrepare();
    bar->Prepare();
}

void CScrollBar::DoClick(Point where, int16_t, uint32_t) {
    if (!control) return;
    Prepare();
    TrackControl(control, where, Step);
}

CScrollPane::~CScrollPane() {
    if (panorama) panorama->scrollPane = nullptr;
}

void CScrollPane::Init(CView* enclosing, CBureaucrat* chief, int32_t w, int32_t h, int32_t hPlace, int32_t vPlace,
                       int16_t hSize, int16_t vSize, bool hasHorizontal, bool hasVertical, bool hasSizeBox) {
    Init(enclosing, chief, w, h, hPlace, vPlace, hSize, vSize);
    MakeBars(hasHorizontal, hasVertical, hasSizeBox);
}

void CScrollPane::ReadView(const ViewItem& item) {
    CPane::ReadView(item);
    const int32_t bars = item.GetNumber("bars", 3);
    MakeBars(bars & 1, bars & 2, bars & 4);
}

void CScrollPane::MakeBars(bool hasHorizontal, bool hasVertical, bool hasSizeBox) {
    sizeBox = hasSizeBox;
    const int32_t corner = (hasHorizontal && hasVertical) || hasSizeBox ? kScrollBarRoom : 0;
    if (hasHorizontal) {
        horizontal = Add<CScrollBar>(this, width - corner, kScrollBarWidth, 0, height - kScrollBarRoom, sizELASTIC,
                                     sizFIXEDBOTTOM);
        horizontal->Create(this, false);
    }
    if (hasVertical) {
        vertical = Add<CScrollBar>(this, kScrollBarWidth, height - corner, width - kScrollBarRoom, 0, sizFIXEDRIGHT,
                                   sizELASTIC);
        vertical->Create(this, true);
    }
}

CPanorama* CScrollPane::InstallPanorama(std::unique_ptr<CPanorama> shown) {
    CPanorama* installed = shown.get();
    AddSubview(std::move(shown));
    InstallPanorama(installed);
    return installed;
}

void CScrollPane::InstallPanorama(CPanorama* shown) {
    if (panorama) panorama->scrollPane = nullptr;
    panorama = shown;
    if (!panorama) return;
    panorama->scrollPane = this;
    const auto roomOf = [](const CScrollBar* bar) { return bar && bar->IsShown() ? kScrollBarRoom : 0; };
    const int32_t right = width - roomOf(vertical), bottom = height - roomOf(horizontal);
    if (panorama->enclosure == this) {
        const LongPt place = panorama->GetPlace();
        panorama->ChangeSize(
            {-place.v, -place.h, bottom - place.v - panorama->Height(), right - place.h - panorama->Width()}, false);
    }
    Calibrate();
}

void CScrollPane::Calibrate() {
    if (!panorama) return;
    const LongRect bounds = panorama->GetBounds();
    const LongPt at = panorama->GetPosition();
    if (horizontal)
        horizontal->SetRange(at.h - bounds.left, std::max(0, bounds.Width() - panorama->Width()),
                             std::max(stepSize, panorama->Width() - stepSize));
    if (vertical)
        vertical->SetRange(at.v - bounds.top, std::max(0, bounds.Height() - panorama->Height()),
                           std::max(stepSize, panorama->Height() - stepSize));
}

void CScrollPane::ScrollBy(bool isVertical, int32_t distance) {
    if (panorama) panorama->Scroll(isVertical ? 0 : distance, isVertical ? distance : 0, true);
}

bool CScrollPane::DoWheel(int notches) {
    constexpr int32_t kStepsOfNotch = 3;
    const int32_t distance = std::min(kStepsOfNotch * stepSize, std::max(stepSize, height / 2));
    ScrollBy(vertical != nullptr, -notches * distance);
    return true;
}
