#include "tavex/ui/panes/color_swatch.h"

#include "classlib/view_loader.h"
#include "macshim/toolbox.h"
#include "macshim/toolboxui/appearance.h"
#include "tavex/ui/panes/color_picker.h"

void RegisterColorSwatch() {
    AttachFactory<CColorSwatch>("CColorSwatch");
}

void CColorSwatch::ReadView(const ViewItem& item) {
    CPane::ReadView(item);
    command = item.GetNumber("cmd", 0);
    tabStop = command != 0;
}

void CColorSwatch::SetColor(const RGBColor& wanted) {
    color = wanted;
    Refresh();
}

bool CColorSwatch::AskForColor() {
    RGBColor chosen = color;
    Prepare();
    Point corner = {ToShort(Height()), ToShort(Width())};
    LocalToGlobal(&corner);
    if (!PickColor("", chosen, corner)) return false;
    SetColor(chosen);
    return true;
}

void CColorSwatch::Draw(const Rect&) {
    const Rect frame = ToRect(GetFrame());
    DrawColorBox(&frame, &color, IsActive());
}

void CColorSwatch::DoClick(Point, int16_t, uint32_t) {
    if (command && supervisor) supervisor->DoCommand(command);
}
