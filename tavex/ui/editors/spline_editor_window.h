// A small window with the falloff curve of a zone: how strongly its deformer works from the middle to the border. The
// scene follows every change.
#pragma once

#include "classlib/director.h"
#include "tavex/base/curves/spline_curves.h"
#include "tavex/ui/panes/graph_view.h"

class CZoneProp;
class TUIDoc;

constexpr int32_t kSplineChanged = 567;  // what dependents of the view hear

class CQelSplineView : public CGraphView {
  public:
    CQelSplineView() { canBeGopher = true; }

    void SetCurve(CTensionSpline* edited);  // null: it is gone
    void DeleteSelectedPoints();            // those in the band, but for the first and the last

    void DoClick(Point where, int16_t modifiers, uint32_t when) override;
    void DoKeyDown(int16_t character, int16_t keyCode, const EventRecord* event) override;

  protected:
    void DrawAxes() override;
    void DrawMarks() override;

  private:
    void DragPoint(Point where);
    void ShowAll();

    CTensionSpline* spline = nullptr;
};

class CQelSplineWindow : public CFloatDirector {
  public:
    ~CQelSplineWindow() override;
    void Init(TUIDoc& document, CZoneProp& zone);

    void ProviderChanged(CCollaborator* provider, int32_t reason, void* info) override;
    void CloseWindow(CWindow* closing) override;
    bool Close(bool quitting) override;

  private:
    TUIDoc* document = nullptr;
    CZoneProp* zone = nullptr;  // null when it is gone
    CQelSplineView* view = nullptr;
};

void EditFalloff(TUIDoc& document, CZoneProp& zone);  // a zone has one window at most
