#include "platform/ui/x_window.h"

#include <SDL.h>
#include <SDL_syswm.h>

bool host::AskForShowing(SDL_Window* window) {
    SDL_SysWMinfo info;
    SDL_VERSION(&info.version);
    if (!SDL_GetWindowWMInfo(window, &info) || info.subsystem != SDL_SYSWM_X11) return false;
    XMapRaised(info.info.x11.display, info.info.x11.window);
    XFlush(info.info.x11.display);
    return true;
}

double host::ScaleOfXDesktop() {
    Display* display = XOpenDisplay(nullptr);
    if (!display) return 1;
    const char* setting = XGetDefault(display, "Xft", "dpi");
    const int dotsPerInch = setting ? std::atoi(setting) : 0;
    XCloseDisplay(display);
    return dotsPerInch > 0 ? dotsPerInch / 96.0 : 1;
}
