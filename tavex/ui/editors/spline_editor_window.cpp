#include "tavex/ui/editors/spline_editor_window.h"

#include "classlib/view_loader.h"
#include "macshim/toolboxui/toolboxui.h"
#include "tavex/app/document/tui_doc.h"
#include "tavex/scene/deform/falloff_zones.h"
#include "tavex/ui/animation/parameter_graph_window.h"
#include "tavex/ui/panes/float_resize_box.h"
#include "tavex/ui/support/port_colours.h"

// ---- The curve ----

void CQelSplineView::SetCurve(CTensionSpline* edited) {
    spline = edited;
    band.reset();
    curve = {};
    if (spline) curve = [this](float x) { return spline->Evaluate(x); };
    SetXRange({0, 1});
    SetVisibleX({0, 1});
    ShowAll();
}

// What the curve overshoots, and at least from 0 to 1.
void CQelSplineView::ShowAll() {
    GraphRange values{0, 1};
    for (int column = 0; spline && column < width; ++column) {
        const float value = spline->Evaluate(ColumnToPosition(column));
        values = {std::min(values.min, value), std::max(values.max, value)};
    }
    const float margin = 0.1f * values.Length();
    SetVisibleY({values.min - margin, values.max + margin});
}

void CQelSplineView::DrawAxes() {
    DrawColumn((width - 1) / 2, Rule::Grid);
    for (const float value : {0.0f, 1.0f}) DrawRow(int(ValueToRow(value)), Rule::Axis);
}

void CQelSplineView::DrawMarks() {
    constexpr int kHalf = 3;
    float x, y;
    for (int32_t point = 1; spline && point <= spline->KeyCount(); ++point) {
        if (!spline->GetKey(point, x, y)) continue;
        const int h = int(PositionToColumn(x)), v = int(ValueToRow(y));
        Fill({ToShort(v - kHalf), ToShort(h - kHalf), ToShort(v + kHalf), ToShort(h + kHalf)},
             host::look::kTextOnAccent);
    }
}

void CQelSplineView::DoClick(Point where, int16_t modifiers, uint32_t) {
    if (!spline) return;
    if (!IsOnCurve(where)) return ClickBand(where, modifiers);
    band.reset();
    modifiers&(cmdKey | optionKey) ? Refresh() : DragPoint(where);
}

// A press between two points makes one that leaves the curve as it is.
void CQelSplineView::DragPoint(Point where) {
    constexpr float kNear = 3;
    spline->SetTolerance(kNear / float(std::max(width - 1, 1)));
    const float x = ColumnToPosition(where.h), start = spline->Evaluate(x), perPixel = ValuePerPixel();
    float nearX = x, nearY = start;
    int32_t point = spline->KeyNear(nearX, nearY, true);
    if (!point) point = spline->AddKey(x, start);
    FollowMouse(where, [&](Point now) {
        point = spline->MoveKey(point, x, std::clamp(start - float(now.v - where.v) * perPixel, 0.0f, 1.0f));
        spline->Solve();
        BroadcastChange(kSplineChanged, nullptr);
    });
    ShowAll();
}

void CQelSplineView::DeleteSelectedPoints() {
    if (!spline || !band) return;
    float x, y;
    for (int32_t point = spline->KeyCount() - 1; point >= 2; --point)
        if (spline->GetKey(point, x, y) && band->Contains(x)) spline->DeleteKey(point);
    spline->Solve();
    ShowAll();
    BroadcastChange(kSplineChanged, nullptr);
}

void CQelSplineView::DoKeyDown(int16_t character, int16_t keyCode, const EventRecord* event) {
    if (keyCode == kKeyBackspace || keyCode == kKeyDelete) return DeleteSelectedPoints();
    CGraphView::DoKeyDown(character, keyCode, event);
}

// ---- The window ----

void EditFalloff(TUIDoc& document, CZoneProp& zone) {
    if (zone.onDestroyed) return;
    auto* window = new CQelSplineWindow;
    try {
        window->Init(document, zone);
    } catch (...) {
        delete window;
        throw;
    }
    window->OpenFirst();
}

void CQelSplineWindow::Init(TUIDoc& shown, CZoneProp& edited) {
    constexpr int32_t kCurve = 392 * 256 + 1, kResizeBox = kCurve + 1;
    CFloatDirector::Init(&shown);
    document = &shown;
    AttachFactory<CQelSplineView>("CQelSplineView");
    AttachFactory<CFloatResizeBox>("CFloatResizeBox");
    SetWindow(LoadView("QelSplineWindow", this));
    Window()->Find<CFloatResizeBox>(kResizeBox)->SetTargetWindow(Window());
    view = Window()->Find<CQelSplineView>(kCurve);
    view->AddDependent(this);
    zone = &edited;
    view->SetCurve(&zone->falloffCurve);
    zone->onDestroyed = [this] {  // maybe with the whole document
        zone = nullptr;
        delete this;
    };
}

CQelSplineWindow::~CQelSplineWindow() {
    if (zone) zone->onDestroyed = {};
}

void CQelSplineWindow::ProviderChanged(CCollaborator* provider, int32_t reason, void* info) {
    if (provider != view || reason != kSplineChanged || !zone)
        return CFloatDirector::ProviderChanged(provider, reason, info);
    zone->MarkChanged();
    document->DoCommand(cmdSceneChanged);
    document->DoCommand(cmdEvaluateRedraw);
}

void CQelSplineWindow::CloseWindow(CWindow*) {
    Close(false);
}

bool CQelSplineWindow::Close(bool) {
    if (document->firstReceiver) document->firstReceiver->BecomeGopher(true);
    delete this;
    return true;
}
