#include "platform/ui/x_window.h"

#include <SDL.h>
#include <SDL_syswm.h>
#include <X11/XKBlib.h>
#include <unistd.h>

#include <utility>

// Null on other screens than X.
static Display* DisplayOf(SDL_Window* window, SDL_SysWMinfo& info) {
    SDL_VERSION(&info.version);
    const bool isOnX = SDL_GetWindowWMInfo(window, &info) && info.subsystem == SDL_SYSWM_X11;
    return isOnX ? info.info.x11.display : nullptr;
}

bool host::AskForShowing(SDL_Window* window) {
    SDL_SysWMinfo info;
    Display* const display = DisplayOf(window, info);
    if (!display) return false;
    XMapRaised(display, info.info.x11.window);
    XFlush(display);
    return true;
}

void host::FollowKeyboardLayout(SDL_Window* window) {
    static int layout = -1;
    SDL_SysWMinfo info;
    Display* const display = DisplayOf(window, info);
    XkbStateRec state{};
    if (!display || XkbGetState(display, XkbUseCoreKbd, &state) != Success) return;
    if (std::exchange(layout, state.group) == state.group) return;
    XEvent event{};
    event.xmapping.type = MappingNotify;
    event.xmapping.display = display;
    event.xmapping.request = MappingKeyboard;
    XPutBackEvent(display, &event);
    SDL_PumpEvents();
}

void host::EndWithScreen() {
    XSetIOErrorHandler([](Display*) -> int { _exit(1); });
}

double host::ScaleOfXDesktop() {
    Display* display = XOpenDisplay(nullptr);
    if (!display) return 1;
    const char* setting = XGetDefault(display, "Xft", "dpi");
    const int dotsPerInch = setting ? std::atoi(setting) : 0;
    XCloseDisplay(display);
    return dotsPerInch > 0 ? dotsPerInch / 96.0 : 1;
}
