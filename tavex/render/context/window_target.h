// A target in the memory of the graphics card: drawn into a hidden surface, shown by a copy to the screen's.
#pragma once

#include <memory>

#include "platform/direct_draw.h"
#include "tavex/base/vlcore/PublicAPI/pixel_map.h"

class TVLWindowSurfaces {
  public:
    // Null on a machine without such a card or with a screen of other than 16 or 32 bits.
    static std::unique_ptr<TVLWindowSurfaces> Create(host::HWND window, int width, int height);
    ~TVLWindowSurfaces();
    TVLWindowSurfaces(const TVLWindowSurfaces&) = delete;
    TVLWindowSurfaces& operator=(const TVLWindowSurfaces&) = delete;

    // The pixels can be written until Unlock. False when the card refuses or has pixels of an unknown kind.
    bool Lock(TVLPixelMap& pixels);
    void Unlock() { back->Unlock(); }

    bool IsLost() { return back->IsLost(); }
    void Fill(const TVLRect& area, uint32_t pixel);
    bool ShowOnScreen(const TVLRect& from, const TVLRect& to);
    host::DirectDrawSurface& Back() { return *back; }

  private:
    TVLWindowSurfaces() = default;
    void RestoreLost();

    host::HMODULE library = nullptr;
    host::DirectDraw* card = nullptr;
    host::DirectDrawSurface *screen = nullptr, *back = nullptr;
};
