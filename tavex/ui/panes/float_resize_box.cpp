#include "tavex/ui/panes/float_resize_box.h"

#include "classlib/pictures.h"
#include "classlib/window.h"
#include "macshim/quickdraw/quickdraw.h"
#include "macshim/toolboxui/toolboxui.h"

void CFloatResizeBox::Draw(const Rect&) {
    constexpr int16_t kPicture = 232;
    if (target) DrawPictureAt(kPicture, 0, 0);
}

void CFloatResizeBox::DoClick(Point where, int16_t modifiers, uint32_t when) {
    if (!target) return;
    Prepare();
    LocalToGlobal(&where);
    target->Grow({.what = mouseDown, .when = when, .where = where, .modifiers = uint16_t(modifiers)});
}
