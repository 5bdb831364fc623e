#include "tavex/render/image/cancel_check.h"

#include "macshim/toolboxui/toolboxui.h"
#include "tavex/scene/services.h"

static bool IsCancelKey(const EvQEl& event) {
    constexpr char kEscape = 27;
    if (event.evtQWhat != keyDown) return false;
    const char character = char(event.evtQMessage & 255);
    return event.evtQModifiers & cmdKey ? character == '.' || character == '`' : character == kEscape;
}

bool UserCancelled() {
    return gServices.cancelled ? gServices.cancelled() : CancelKeyWaits();
}

bool CancelKeyWaits() {
    for (const QElem* element = GetEvQHdr()->qHead; element; element = element->qLink) {
        if (!IsCancelKey(static_cast<const EvQEl&>(*element))) continue;
        FlushEvents(keyDownMask | keyUpMask | autoKeyMask, 0);
        return true;
    }
    return false;
}
