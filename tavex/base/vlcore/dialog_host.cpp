#include "tavex/base/vlcore/PublicAPI/dialog_host.h"

#include <algorithm>

#include "platform/clipboard.h"
#include "tavex/base/vlcore/PublicAPI/memory.h"
#include "tavex/base/vlcore/platform_state.h"

namespace {

using host::HWND;

constexpr size_t kMostWindows = 100;

constexpr uint32_t kCommonStyle = host::WS_POPUP | host::WS_CLIPSIBLINGS | host::WS_CLIPCHILDREN;
constexpr uint32_t kButtonStyle = host::WS_SYSMENU | host::WS_MINIMIZEBOX | host::WS_MAXIMIZEBOX;
constexpr uint32_t kStyles[] = {
    kCommonStyle,
    kCommonStyle | host::WS_BORDER,
    kCommonStyle | host::WS_CAPTION,
    kCommonStyle | host::WS_CAPTION | host::WS_THICKFRAME,
    kCommonStyle | host::WS_CAPTION | kButtonStyle,
    kCommonStyle | host::WS_CAPTION | kButtonStyle | host::WS_THICKFRAME,
};

intptr_t VLDialogProc(HWND window, host::UINT message, host::WPARAM wParam, host::LPARAM lParam) {
    if (message == host::WM_INITDIALOG) return true;
    TVLDialogHost* dialogs = TVLDialogHost::Current();
    return dialogs ? dialogs->HandleMessage({.hwnd = window, .message = message, .wParam = wParam, .lParam = lParam})
                   : false;
}

}  // namespace

TVLDialogHost::~TVLDialogHost() {
    while (!entries.empty()) Unregister(entries.front()->window);
}

TVLDialogHost* TVLDialogHost::Current() {
    return static_cast<TVLDialogHost*>(VLGetSlotData(kSlot));
}

// ---- Windows -------------------------------------------------------------------------------------------------------

HWND TVLDialogHost::OpenDialogWindow(HWND parent, int32_t x, int32_t y, int32_t clientWidth, int32_t clientHeight,
                                     Style style) {
    const host::DLGTEMPLATE description = {.style = kStyles[style]};
    const HWND window =
        host::CreateDialogIndirectParamA(VLFindModule(kVLDialogModule), &description, parent, VLDialogProc, 0);
    if (!window) return nullptr;
    VLMoveWindowTo(window, {x, y});
    VLSetClientSize(window, clientWidth, clientHeight);
    return window;
}

void TVLDialogHost::CloseDialogWindow(HWND window) {
    const VLDialogEntry* entry = Find(window);
    if (entry && entry->reenableParent) VLEnableWindow(entry->parentWindow);
    host::DestroyWindow(window);
}

bool TVLDialogHost::Register(VLDialogEntry entry) {
    if (!entry.window || Find(entry.window) || entries.size() == kMostWindows) return false;
    entries.push_back(std::make_shared<VLDialogEntry>(std::move(entry)));
    return true;
}

bool TVLDialogHost::Unregister(HWND window) {
    const Entry entry = Share(window);
    if (!entry || entry->closing) return false;
    entry->closing = true;

    for (const Entry& other : entries) {
        if (other->listener && other->listener->targetWindow == window) other->listener.reset();
    }
    const auto isChild = [window](const Entry& other) { return other->parentWindow == window && !other->closing; };
    for (auto child = entries.begin();
         (child = std::find_if(entries.begin(), entries.end(), isChild)) != entries.end();) {
        Unregister((*child)->window);
    }

    VLDialogEvent event;
    event.event.window = event.message.hwnd = window;
    Deliver(entry, kVLUnregistered, event);
    std::erase(entries, entry);
    return true;
}

bool TVLDialogHost::RemoveListener(HWND window) {
    VLDialogEntry* entry = Find(window);
    if (!entry || !entry->listener) return false;
    entry->listener.reset();
    return true;
}

TVLDialogHost::Entry TVLDialogHost::Share(HWND window) const {
    const auto found =
        std::find_if(entries.begin(), entries.end(), [window](const Entry& entry) { return entry->window == window; });
    return found == entries.end() ? nullptr : *found;
}

VLDialogEntry* TVLDialogHost::Find(HWND window) const {
    return Share(window).get();
}

// ---- Events --------------------------------------------------------------------------------------------------------

void TVLDialogHost::NotifyListeners(HWND window, VLEventKind kind, VLDialogEvent& event) {
    const std::vector<Entry> present = entries;
    for (const Entry& entry : present) {
        if (!entry->listener || entry->window == window || entry->closing) continue;
        const auto [target, timerOnly] = *entry->listener;
        if (target && target != window) continue;
        if (timerOnly && event.event.kind != kVLTimer) continue;
        entry->eventCallback(kind, event);
    }
}

bool TVLDialogHost::Deliver(const Entry& entry, VLEventKind kind, VLDialogEvent& event) {
    const HWND window = entry->window;
    NotifyListeners(window, kVLBeforeWatched, event);
    if (kind == kVLMouseMove) VLCallMouseHook(window, {event.event.x, event.event.y});
    const bool handled = entry->eventCallback(kind, event);
    NotifyListeners(window, kVLAfterWatched, event);
    return handled;
}

intptr_t TVLDialogHost::HandleMessage(const host::MSG& message) {
    const Entry entry = Share(message.hwnd);
    if (!entry || !entry->active || entry->closing) return false;

    VLDialogEvent event;
    event.message = message;
    event.event = VLTranslateMessage(message);
    bool handled = false;
    switch (event.event.kind) {
        case kVLSizing: handled = HandleSizing(entry, event); break;
        case kVLPaint: handled = HandlePainting(entry, event); break;
        case kVLDropFiles: handled = HandleDroppedFiles(entry, event); break;
        default: handled = Deliver(entry, event.event.kind, event); break;
    }
    if (message.message == host::WM_DISPLAYCHANGE && VLCurrentPlatform()) {
        VLCurrentPlatform()->screenDepth = VLScreenDepth();
    }
    if (event.event.kind == kVLClose && !handled) Unregister(message.hwnd);
    return handled;
}

// The system proposes the whole window, the callback sees the client area.
bool TVLDialogHost::HandleSizing(const Entry& entry, VLDialogEvent& event) {
    auto& proposed = *reinterpret_cast<host::RECT*>(event.message.lParam);
    int32_t left = 0, top = 0, right = 0, bottom = 0;
    VLGetFrameMargins(entry->window, left, top, right, bottom);
    event.clientRect = {proposed.left + left, proposed.top + top, proposed.right - right, proposed.bottom - bottom};
    VLScreenToClientRect(entry->window, event.clientRect);
    if (!Deliver(entry, kVLSizing, event)) return false;

    TVLRect client = event.clientRect;
    VLClientToScreenRect(entry->window, client);
    proposed = {client.left - left, client.top - top, client.right + right, client.bottom + bottom};
    return true;
}

bool TVLDialogHost::HandlePainting(const Entry& entry, VLDialogEvent& event) {
    bool handled = false;
    host::RECT area;
    while (!entry->closing && host::GetUpdateRect(entry->window, &area, false)) {
        host::PAINTSTRUCT paint;
        event.paintDC = host::BeginPaint(entry->window, &paint);
        event.paintRect = {paint.rcPaint.left, paint.rcPaint.top, paint.rcPaint.right, paint.rcPaint.bottom};
        handled = Deliver(entry, kVLPaint, event);
        host::EndPaint(entry->window, &paint);
    }
    return handled;
}

bool TVLDialogHost::HandleDroppedFiles(const Entry& entry, VLDialogEvent& event) {
    const auto files = reinterpret_cast<host::HDROP>(event.message.wParam);
    host::POINT point;
    host::DragQueryPoint(files, &point);
    event.dropPoint = {point.x, point.y};

    const host::UINT count = host::DragQueryFileA(files, host::kCountOfDroppedFiles, nullptr, 0);
    event.droppedFiles.resize(count);
    for (host::UINT i = 0; i < count; ++i) {
        std::string path(host::DragQueryFileA(files, i, nullptr, 0) + 1, '\0');
        host::DragQueryFileA(files, i, path.data(), static_cast<host::UINT>(path.size()));
        event.droppedFiles[i].Set(path.c_str());
    }
    host::DragFinish(files);
    return Deliver(entry, kVLDropFiles, event);
}
