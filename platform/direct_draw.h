// Pixels in the memory of a graphics card, as the library DDRAW.DLL offered them. No machine of today has it: programs
// find out and draw into images. Tests plug one in (standins/direct_draw.h).
#pragma once

#include "platform/gdi.h"

namespace host {

struct SurfacePixels {
    void* base = nullptr;
    LONG pitch = 0, width = 0, height = 0;
    DWORD bitCount = 0, redMask = 0, greenMask = 0, blueMask = 0;
};

// The card may take a surface away; it is lost until it is restored, and its pixels are gone.
class DirectDrawSurface {
  public:
    virtual bool IsLost() = 0;
    virtual bool Restore() = 0;
    virtual bool Lock(SurfacePixels& pixels) = 0;
    virtual void Unlock() = 0;
    virtual bool Fill(const RECT& area, DWORD pixel) = 0;
    virtual bool CopyFrom(const RECT& to, DirectDrawSurface& source, const RECT& from) = 0;
    virtual HDC GetDC() = 0;
    virtual void ReleaseDC(HDC dc) = 0;
    virtual bool ClipToWindow(HWND window) = 0;  // only where the window can be seen; null: everywhere
    virtual void Release() = 0;

  protected:
    ~DirectDrawSurface() = default;
};

class DirectDraw {
  public:
    virtual DirectDrawSurface* CreateScreenSurface(HWND window) = 0;
    virtual DirectDrawSurface* CreateSurface(LONG width, LONG height) = 0;
    virtual void Release() = 0;

  protected:
    ~DirectDraw() = default;
};

// What the library exports as "DirectDrawCreate". Null: there is no such card.
using DirectDrawCreateProc = DirectDraw* (*)();

}  // namespace host
