#include "tavex/app/shell/event_pump.h"

#include "classlib/application.h"
#include "tavex/scene/globals.h"

int gPumping = 0;

void PumpEvents(int count) {
    const Restoring depth(gPumping, gPumping + 1);
    if (count == 1) gSleepTime = 0;
    for (; count > 0; --count) gApplication->ProcessOneEvent();
}
