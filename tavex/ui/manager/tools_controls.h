// The editing tools: their bar, and the four that also lie in a corner of the view.
#pragma once

#include "macshim/toolbox_types.h"
#include "tavex/ui/toolkit/element_list.h"

class TUIPane;

void SelectTool(int tool);  // one without a button is ignored
std::string ToolName(int tool);

class CToolOverlay {
  public:
    enum class Click { Beside, Taken, ToolChosen };

    // The place, from the view's lower left corner, is changed when the user drags the overlay.
    CToolOverlay(TUIPane& view, TVLPoint& place);

    void Refresh();                       // and shows what has changed
    void Paint();                         // the view's port is prepared, and shows the picture
    bool TrackHover(const Point* where);  // true: it is over a button
    Click DoClick(Point where, int16_t modifiers);

  private:
    void Arrange();
    void NoteNames() const;
    void Drag(Point start);

    TUIPane& view;
    TVLPoint& place;
    CElementList buttons;
};
