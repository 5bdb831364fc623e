// The floating windows of the composited interface: host dialogs without controls, which receive events of the core
// library instead of messages.
#pragma once

#include <functional>
#include <memory>
#include <optional>
#include <vector>

#include "tavex/base/small_blocks.h"
#include "tavex/base/vlcore/PublicAPI/file_path.h"
#include "tavex/base/vlcore/PublicAPI/windows_and_events.h"

// Further kinds of events for a window's callback.
constexpr VLEventKind kVLBeforeWatched{2};  // A watched window is about to handle an event,
constexpr VLEventKind kVLAfterWatched{3};   // and has handled it.
constexpr VLEventKind kVLUnregistered{6};   // The last one.

struct VLDialogEvent {
    TVLEvent event;
    host::MSG message;

    TVLRect clientRect;  // While sizing: what the client area would become. The callback may change it.
    host::HDC paintDC = nullptr;
    TVLRect paintRect;
    TVLPoint dropPoint;
    std::vector<TVLFilePath> droppedFiles;  // A path that is too long is empty.
};

// True when the event has been dealt with. A window whose closing is not dealt with is forgotten.
using VLEventCallback = std::function<bool(VLEventKind kind, VLDialogEvent& event)>;

struct VLDialogEntry {
    // Which events of other windows this one is told about.
    struct Listener {
        host::HWND targetWindow = nullptr;  // Null: all.
        bool timerOnly = false;
    };

    host::HWND window = nullptr;
    host::HWND parentWindow = nullptr;
    VLEventCallback eventCallback;
    std::optional<Listener> listener;
    bool reenableParent = false;  // When this window is closed.
    bool active = true;           // Receives events.
    bool closing = false;
};

class TVLDialogHost : public SmallBlockObject {
  public:
    enum Style { kPlain, kBorder, kTitle, kSizeableTitle, kButtons, kSizeableButtons };

    ~TVLDialogHost();

    // The one in the core library's slot for it, or null.
    static TVLDialogHost* Current();
    static constexpr uint32_t kSlot = 31;

    // Null when it can't be made. Register it to receive its events.
    host::HWND OpenDialogWindow(host::HWND parent, int32_t x, int32_t y, int32_t clientWidth, int32_t clientHeight,
                                Style style);
    void CloseDialogWindow(host::HWND window);

    // False when there are too many.
    bool Register(VLDialogEntry entry);

    // With its children, which go first. Each hears of it.
    bool Unregister(host::HWND window);
    bool RemoveListener(host::HWND window);

    VLDialogEntry* Find(host::HWND window) const;
    size_t Count() const { return entries.size(); }

    // What the system calls for each message of a window.
    intptr_t HandleMessage(const host::MSG& message);

  private:
    using Entry = std::shared_ptr<VLDialogEntry>;  // A callback may remove its own window.

    Entry Share(host::HWND window) const;
    bool Deliver(const Entry& entry, VLEventKind kind, VLDialogEvent& event);
    void NotifyListeners(host::HWND window, VLEventKind kind, VLDialogEvent& event);
    bool HandleSizing(const Entry& entry, VLDialogEvent& event);
    bool HandlePainting(const Entry& entry, VLDialogEvent& event);
    bool HandleDroppedFiles(const Entry& entry, VLDialogEvent& event);

    std::vector<Entry> entries;  // In the order in which they came.
};
