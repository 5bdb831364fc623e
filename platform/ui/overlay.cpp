#include "platform/ui/overlay.h"

#include <algorithm>

#include "platform/clock.h"
#include "platform/ui/input.h"
#include "platform/ui/paint.h"
#include "platform/ui/queue.h"
#include "platform/ui/script.h"

namespace host {

namespace {
std::vector<Overlay*> overlays;
std::vector<RECT> outline;
int loops = 0;
}  // namespace

const std::vector<Overlay*>& Overlays() {
    return overlays;
}
const std::vector<RECT>& DragOutline() {
    return outline;
}

Overlay::Overlay(const RECT& place) : place(place) {
    BITMAPINFO info{};
    info.bmiHeader.biWidth = std::max(1, place.right - place.left);
    info.bmiHeader.biHeight = -std::max(1, place.bottom - place.top);
    info.bmiHeader.biBitCount = 32;
    context = CreateCompatibleDC(nullptr);
    bitmap = CreateDIBSection(nullptr, &info, DIB_RGB_COLORS, reinterpret_cast<void**>(&pixels));
    before = SelectObject(context, bitmap);
    SetTextSmoothing(context, true);
    overlays.push_back(this);
    Changed();
}

Overlay::~Overlay() {
    Changed();
    overlays.erase(std::find(overlays.begin(), overlays.end(), this));
    SelectObject(context, before);
    DeleteDC(context);
    DeleteObject(bitmap);
}

void Overlay::MoveTo(POINT corner) {
    Changed();
    for (auto& [text, rect] : texts) {
        const int dx = corner.x - place.left, dy = corner.y - place.top;
        rect = {rect.left + dx, rect.top + dy, rect.right + dx, rect.bottom + dy};
    }
    place = {corner.x, corner.y, corner.x + place.right - place.left, corner.y + place.bottom - place.top};
    Changed();
}

void Overlay::Changed() const {
    ChangeOverlay(place);
}

void ShowDragOutline(const RECT* screenRect) {
    for (const RECT& rect : outline) ChangeOverlay(rect);
    outline.clear();
    if (!screenRect) return;
    outline.push_back(*screenRect);
    ChangeOverlay(*screenRect);
}

bool IsHostLoopRunning() {
    return loops > 0;
}

void RunHostLoop(const std::function<bool(const HostInput&)>& handle) {
    struct Running {
        Running() { ++loops; }
        ~Running() { --loops; }
    } running;
    for (;;) {
        CollectInput();
        HostInput input;
        if (TakeHostInput(&input)) {
            if (handle(input)) return;
            continue;
        }
        RunTimersAndPainting();
        input.kind = HostInput::Tick;
        input.time = GetTickCount();
        if (handle(input)) return;
        PresentScreen(true);
        ScriptSeesSleep();
        HostBackend().Wait(50);
    }
}

}  // namespace host
