// The one host window: SDL on a desktop, a picture in memory with scripted input and virtual time in tests.
#pragma once

#include <string>
#include <vector>

#include "platform/ui.h"

namespace host {

// Something the user did, in the order in which it happened.
struct HostInput {
    enum Kind {
        Move,       // place
        Down,       // place, button
        Up,         // place, button
        Wheel,      // place, amount: 120 for each notch away from the user
        KeyDown,    // key, position, repeated
        KeyUp,      // key, position
        Character,  // character, and as key in Windows-1252; position, repeated of the key that made it
        Resize,     // place: new width and height
        Focus,      // on
        Close,
        EndSession,  // the user logs out, or somebody tells the program to end
        Drop,        // place, paths
        Tick,        // time has passed; only loops over the screen see it
    } kind = Move;
    POINT place;
    int button = 0;    // 0 left, 1 right, 2 middle
    int key = 0;       // virtual key by the user's layout
    int position = 0;  // virtual key that stands there on a US keyboard
    char32_t character = 0;
    int amount = 0;
    bool repeated = false, on = false;
    std::optional<bool> capsLock;  // as the host knows it, with keys
    DWORD time = 0;
    std::vector<std::string> paths;  // Windows paths
};

class Backend {
  public:
    virtual ~Backend() = default;
    virtual void Open(const std::string& title, bool fullScreen) = 0;
    virtual void Close() = 0;
    virtual SIZE Size() = 0;  // of the screen; before it is open, the size that it will have
    virtual bool Next(HostInput& input) = 0;
    virtual void Wait(DWORD milliseconds) = 0;  // until there is input or the time is over
    virtual void Present(const ScreenPixels& picture, const RECT& changed) = 0;
    virtual void SetTitle(const std::string&) {}  // Windows-1252
    virtual void Show(bool) {}
    virtual void ShowMaximised() {}  // Size is the new one afterwards
    virtual void SetIcon(const IconImage&) {}
    virtual void Minimise() {}
    virtual void Restore() {}
    virtual void Raise() {}
    virtual void SetPointer(const IconImage*) {}  // null: hidden
    virtual void MovePointer(POINT) {}
};

// Chosen at the first call: HOST_BACKEND=memory or the user's display. Without either the program ends with a message.
Backend& HostBackend();
std::unique_ptr<Backend> MakeMemoryBackend();
std::unique_ptr<Backend> MakeSdlBackend();  // null without a display

// 1280 x 800 on a desktop until it is maximised, 1024 x 768 in memory, or HOST_SCREEN=WxH for good.
SIZE WantedScreenSize(SIZE otherwise);

}  // namespace host
