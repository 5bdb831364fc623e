// A screen in memory for tests: the user is a script, and time passes only when the program waits or looks at it.
#include <unistd.h>

#include "platform/clock.h"
#include "platform/ui/backend.h"
#include "platform/ui/paint.h"
#include "platform/ui/script.h"

namespace host {

namespace {

class MemoryBackend : public Backend {
  public:
    MemoryBackend() { SetTestClock(0); }

    void Open(const std::string&, bool) override {}
    void Close() override { size = WantedScreenSize({1024, 768}); }
    SIZE Size() override { return size; }

    bool Next(HostInput& input) override {
        if (handedOut) return handedOut = false;
        if (!NextScriptInput(&input)) return false;
        if (input.kind == HostInput::Resize) size = {input.place.x, input.place.y};
        return handedOut = true;
    }

    void Wait(DWORD milliseconds) override {
        if (!milliseconds) return;
        milliseconds = std::min<DWORD>(milliseconds, 500);  // nothing wakes this screen
        if (WaitForScript()) return Sleep(milliseconds);
        EndAfterScript(milliseconds);
        Sleep(milliseconds);
    }

    void Present(const ScreenPixels&, const RECT&) override {}

  private:
    // A program that goes on for a minute after its script is over would never end; a test neither, when a menu or a
    // dialog still waits for its user.
    void EndAfterScript(DWORD milliseconds) {
        const bool endless = std::getenv("HOST_SCRIPT") || IsHostLoopRunning();
        if (!endless || !HostScriptDone()) {
            idle = 0;
            return;
        }
        if ((idle += milliseconds) < 60'000) return;
        std::fprintf(stderr, "%s\nThe script is over, but the program still runs.\n", HostScriptFailure().c_str());
        std::fflush(nullptr);
        _exit(1);
    }

    SIZE size = WantedScreenSize({1024, 768});
    bool handedOut = false;
    DWORD idle = 0;
};

}  // namespace

std::unique_ptr<Backend> MakeMemoryBackend() {
    return std::make_unique<MemoryBackend>();
}

SIZE WantedScreenSize(SIZE otherwise) {
    const char* wanted = std::getenv("HOST_SCREEN");
    int width = 0, height = 0;
    if (!wanted || std::sscanf(wanted, "%dx%d", &width, &height) != 2) return otherwise;
    return {std::clamp(width, 320, 8192), std::clamp(height, 240, 8192)};
}

Backend& HostBackend() {
    static const std::unique_ptr<Backend> backend = [] {
        const char* wanted = std::getenv("HOST_BACKEND");
        std::unique_ptr<Backend> made =
            wanted && std::string_view(wanted) == "memory" ? MakeMemoryBackend() : MakeSdlBackend();
        if (!made) {
            std::fprintf(stderr, "There is no display to show the program on.\n");
            std::exit(1);
        }
        SetBeforeSleep([] { PresentScreen(true); });  // what has been drawn is seen while the program waits
        return made;
    }();
    return *backend;
}

}  // namespace host
