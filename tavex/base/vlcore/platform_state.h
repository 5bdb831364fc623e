// What the core library knows about the machine and the process. The application opens it at start, before anything
// else of the core library, and closes it when its windows are gone.
#pragma once

#include <cstdint>
#include <optional>
#include <vector>

#include "platform/gdi.h"
#include "tavex/base/small_blocks.h"
#include "tavex/base/vlcore/PublicAPI/file_path.h"
#include "tavex/base/vlcore/PublicAPI/geometry.h"

using VLMouseHook = void (*)(host::HWND window, const TVLPoint& point);

// The module whose resources hold the templates of the host dialogs.
constexpr int32_t kVLDialogModule = 25001;

// Opens and closes in pairs; the first opener's wishes hold.
bool VLCoreOpen(host::HMODULE module, bool openDrawDib);
void VLCoreClose();

bool VLPlatformInit(host::HMODULE module, bool openDrawDib, VLMouseHook hook);

// The same module may be registered for several kinds, once each.
bool VLRegisterModule(host::HMODULE module, int32_t kind, const TVLFilePath& path);
bool VLUnregisterModule(int32_t kind);
host::HMODULE VLFindModule(int32_t kind);

// False without a hook, and while it is running.
bool VLCallMouseHook(host::HWND window, const TVLPoint& point);

// Only once each, however often they are called.
void VLHideCursor();
void VLShowCursor();

// A library that draws images faster than the system, on machines that have it.
class VLDrawDib {
  public:
    static std::optional<VLDrawDib> Open();
    void Close();
    bool Draw(host::HDC dc, const TVLRect& dest, const host::BITMAPINFO* info, void* bits, const TVLRect& source) const;

  private:
    host::HMODULE library = nullptr;
    void* handle = nullptr;
};

enum class VLSystemKind { NewTechnology = 1, Win32s = 2, Windows95 = 3 };

struct TVLPlatformState : SmallBlockObject {
    struct Module {
        host::HMODULE module = nullptr;
        int32_t kind = 0;
        TVLFilePath path;
    };

    int32_t references = 1;
    std::vector<Module> modules;
    bool cursorHidden = false;
    VLSystemKind systemKind = VLSystemKind::NewTechnology;
    int32_t processorCount = 1;
    int32_t screenDepth = 0;
    VLMouseHook mouseHook = nullptr;
    bool hookRunning = false;
    std::optional<VLDrawDib> drawDib;
};

// Null while the core library is closed.
TVLPlatformState* VLCurrentPlatform();
