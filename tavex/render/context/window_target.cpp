// Targets of a context's own, for a window: an image, or surfaces of the graphics card.
#include "tavex/render/context/window_target.h"

#include "platform/modules.h"
#include "tavex/base/vlcore/PublicAPI/image.h"
#include "tavex/base/vlcore/PublicAPI/windows_and_events.h"
#include "tavex/base/vlcore/platform_state.h"
#include "tavex/render/context/drawers.h"

static host::RECT HostRect(const TVLRect& rect) {
    return {rect.left, rect.top, rect.right, rect.bottom};
}

// --- Surfaces of the graphics card ---

std::unique_ptr<TVLWindowSurfaces> TVLWindowSurfaces::Create(host::HWND window, int width, int height) {
    const int depth = VLScreenDepth();
    if (depth != 16 && depth != 32) return nullptr;

    std::unique_ptr<TVLWindowSurfaces> surfaces(new TVLWindowSurfaces);
    surfaces->library = host::LoadLibraryA("DDRAW.DLL");
    if (!surfaces->library) return nullptr;
    const auto create =
        reinterpret_cast<host::DirectDrawCreateProc>(host::GetProcAddress(surfaces->library, "DirectDrawCreate"));
    surfaces->card = create ? create() : nullptr;
    if (!surfaces->card) return nullptr;
    surfaces->screen = surfaces->card->CreateScreenSurface(window);
    surfaces->back = surfaces->card->CreateSurface(width, height);
    if (!surfaces->screen || !surfaces->back || !surfaces->screen->ClipToWindow(window)) return nullptr;
    return surfaces;
}

TVLWindowSurfaces::~TVLWindowSurfaces() {
    if (back) back->Release();
    if (screen) screen->Release();
    if (card) card->Release();
    if (library) host::FreeLibrary(library);
}

void TVLWindowSurfaces::RestoreLost() {
    for (host::DirectDrawSurface* surface : {screen, back}) {
        if (surface->IsLost()) surface->Restore();
    }
}

bool TVLWindowSurfaces::Lock(TVLPixelMap& pixels) {
    RestoreLost();
    host::SurfacePixels locked;
    if (!back->Lock(locked)) return false;

    const bool is555 = locked.redMask == 0x7C00 && locked.greenMask == 0x03E0 && locked.blueMask == 0x001F;
    const bool is565 = locked.redMask == 0xF800 && locked.greenMask == 0x07E0 && locked.blueMask == 0x001F;
    if (locked.bitCount != 32 && !(locked.bitCount == 16 && (is555 || is565))) {
        back->Unlock();
        return false;
    }
    pixels.Set({.base = locked.base,
                .rowBytes = locked.pitch,
                .width = locked.width,
                .height = locked.height,
                .depth = int32_t(locked.bitCount),
                .pixelFormat = locked.bitCount == 32 ? kPixelFormatNone
                               : is565               ? kPixelFormat565
                                                     : kPixelFormat555});
    return true;
}

void TVLWindowSurfaces::Fill(const TVLRect& area, uint32_t pixel) {
    RestoreLost();
    back->Fill(HostRect(area), pixel);
}

bool TVLWindowSurfaces::ShowOnScreen(const TVLRect& from, const TVLRect& to) {
    RestoreLost();
    return screen->CopyFrom(HostRect(to), *back, HostRect(from));
}

// --- The context's side ---

bool TVLRenderContext::HasDirectDraw() const {
    return surfaces != nullptr;
}

bool TVLRenderContext::UsesDrawDib() const {
    return windowImage && windowImage->DrawMode() == VLDrawMode::DrawDib;
}

bool TVLRenderContext::SetDrawDib(bool on) {
    return windowImage && windowImage->SetDrawMode(on ? VLDrawMode::DrawDib : VLDrawMode::Stretch);
}

void TVLRenderContext::SetTargetOrigin(int x, int y) {
    targetOrigin = {x, y};
}

bool TVLRenderContext::CreateWindowTarget(int width, int height, int depth, host::HWND window, bool useDirectDraw) {
    width = std::max(width, 2);
    height = std::max(height, 2);
    if (depth == 0) depth = VLScreenDepth();
    if (width == target.width && height == target.height && depth == target.depth && useDirectDraw == HasDirectDraw() &&
        (windowImage || surfaces)) {
        return true;
    }

    FreeTarget();
    if (useDirectDraw && (depth == 16 || VLScreenDepth() == 32)) {
        surfaces = TVLWindowSurfaces::Create(window, width, height);
        TVLPixelMap pixels;
        if (surfaces && surfaces->Lock(pixels)) {
            const bool attached = AttachTarget(&pixels);
            surfaces->Unlock();
            return attached;
        }
        surfaces = nullptr;
    }
    windowImage = std::make_unique<TVLImage>(width, height, depth == 16 ? 0 : 32, false, VLImageMemory::DibSection);
    if (windowImage->IsValid()) return AttachTarget(&windowImage->PixelMap());
    windowImage = nullptr;
    return false;
}

void TVLRenderContext::FreeTarget() {
    while (dcCount > 0) ReleaseDC();
    if (!windowImage && !surfaces) return;
    windowImage = nullptr;
    surfaces = nullptr;
    target = {};
    SyncTarget();
}

// The card has let the target down: an image of the same size takes its place.
bool TVLRenderContext::ReplaceSurfaces() {
    return CreateWindowTarget(target.width, target.height, target.depth, nullptr, false);
}

bool TVLRenderContext::Lock() {
    if (surfaces && lockCount == 0) {
        TVLPixelMap pixels;
        if (surfaces->Lock(pixels)) {
            target = pixels;
            SyncTarget();
        } else if (!ReplaceSurfaces()) {
            return false;
        }
    }
    ++lockCount;
    return true;
}

void TVLRenderContext::Unlock() {
    if (lockCount > 0 && --lockCount == 0 && surfaces) surfaces->Unlock();
}

host::HDC TVLRenderContext::GetDC() {
    if (dcCount == 0) targetDC = windowImage ? windowImage->GetDC() : surfaces ? surfaces->Back().GetDC() : nullptr;
    if (targetDC) ++dcCount;
    return targetDC;
}

void TVLRenderContext::ReleaseDC() {
    if (dcCount == 0 || --dcCount > 0) return;
    if (windowImage)
        windowImage->ReleaseDC();
    else if (surfaces)
        surfaces->Back().ReleaseDC(targetDC);
    targetDC = nullptr;
}

// DrawDib does not know all layouts of 16-bit pixels.
static bool ShowImage(TVLImage& image, host::HDC dc, const TVLRect& dest, const TVLRect& source) {
    if (image.PixelMap().depth == 16) image.SetDrawMode(VLDrawMode::Stretch);
    return image.DrawPart(dc, dest, source);
}

bool TVLRenderContext::PresentToDC(host::HDC dc) {
    if (!windowImage && !surfaces) return false;
    TVLRect dest = clipRect;
    dest.Offset(targetOrigin.x, targetOrigin.y);
    if (clipRect.IsEmpty()) return true;
    if (lockCount > 0) return false;
    if (windowImage) return ShowImage(*windowImage, dc, dest, clipRect);

    if (surfaces->IsLost()) return false;
    if (host::HDC source = GetDC()) {
        const bool copied = VLStretchCopy(dc, source, dest, clipRect);
        ReleaseDC();
        return copied;
    }
    ReplaceSurfaces();
    return false;
}

bool TVLRenderContext::PresentToWindow(host::HWND window, bool centre) {
    if (!windowImage && !surfaces) return false;
    if (clipRect.IsEmpty()) return true;

    TVLRect client;
    TVLPoint place = targetOrigin;
    if (centre && VLGetWindowBounds(window, false, client)) {
        place = {(client.Width() - target.width) / 2, (client.Height() - target.height) / 2};
    }
    TVLRect dest = clipRect;
    dest.Offset(place.x, place.y);

    if (windowImage) {
        const host::HDC dc = host::GetDC(window);
        ShowImage(*windowImage, dc, dest, clipRect);
        host::ReleaseDC(window, dc);
        return true;
    }
    if (surfaces->IsLost() || !VLClientToScreenRect(window, dest)) return false;
    VLHideCursor();  // the copy would go over it
    const bool isShown = surfaces->ShowOnScreen(clipRect, dest);
    VLShowCursor();
    if (isShown) return true;
    ReplaceSurfaces();
    return false;
}
