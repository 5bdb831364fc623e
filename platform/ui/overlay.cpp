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
const std::vector<RECT>& ShownOutline() {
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

RECT DragOutline(const RECT& start, POINT from, int hit, const OutlineLimits& limits) {
    const bool left = hit == HTLEFT || hit == HTTOPLEFT || hit == HTBOTTOMLEFT;
    const bool right = hit == HTRIGHT || hit == HTTOPRIGHT || hit == HTBOTTOMRIGHT;
    const bool top = hit == HTTOP || hit == HTTOPLEFT || hit == HTTOPRIGHT;
    const bool bottom = hit == HTBOTTOM || hit == HTBOTTOMLEFT || hit == HTBOTTOMRIGHT;
    const int width = start.right - start.left, height = start.bottom - start.top;
    const auto between = [](int64_t value, int least, int most) {
        return int(std::clamp<int64_t>(value, least, std::max(least, most)));
    };
    RECT now = start;
    RunHostLoop([&](const HostInput& input) {
        if (input.kind == HostInput::KeyDown && input.key == VK_ESCAPE) {
            now = start;
            return true;
        }
        if (input.kind == HostInput::Tick) return !LastInput().IsDown(VK_LBUTTON);
        if (input.kind != HostInput::Move && input.kind != HostInput::Up) return false;
        const int dx = between(input.place.x, limits.pointer.left, limits.pointer.right) - from.x;
        const int dy = between(input.place.y, limits.pointer.top, limits.pointer.bottom) - from.y;
        now = start;
        if (hit == HTCAPTION) {
            now = {start.left + dx, start.top + dy, start.right + dx, start.bottom + dy};
        } else {
            const int newWidth = between(width + (right ? dx : left ? -dx : 0), limits.least.cx, limits.most.cx);
            const int newHeight = between(height + (bottom ? dy : top ? -dy : 0), limits.least.cy, limits.most.cy);
            (left ? now.left : now.right) = left ? start.right - newWidth : start.left + newWidth;
            (top ? now.top : now.bottom) = top ? start.bottom - newHeight : start.top + newHeight;
        }
        if (now != start) ShowDragOutline(&now);
        return input.kind == HostInput::Up;
    });
    ShowDragOutline(nullptr);
    return now;
}

bool IsHostLoopRunning() {
    return loops > 0;
}

void RunHostLoop(const std::function<bool(const HostInput&)>& handle) {
    struct Running {
        Running() { ++loops; }
        ~Running() {
            --loops;
            // Who had taken the mouse does not see the button go up any more.
            const InputState input = LastInput();
            if (!input.IsDown(VK_LBUTTON) && !input.IsDown(VK_RBUTTON)) ReleaseCapture();
        }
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
