#include "platform/standins/direct_draw.h"

#include <algorithm>
#include <cstring>

#include "platform/modules.h"

namespace {

using namespace host;

DirectDrawStandIn* gCard = nullptr;

class Surface final : public DirectDrawSurface {
  public:
    Surface(int width, int height, std::vector<uint8_t>* shared)
        : width(width), height(height), memory(shared ? *shared : own) {
        own.resize(shared ? 0 : size_t(Pitch()) * height);
        ++gCard->surfaces;
    }

    bool IsLost() override { return generation != gCard->generation; }
    bool Restore() override {
        generation = gCard->generation;
        return true;
    }
    bool Lock(SurfacePixels& pixels) override {
        if (IsLost() || gCard->refuseLocks) return false;
        const bool wide = gCard->bitCount == 32;
        pixels = {memory.data(),
                  Pitch(),
                  width,
                  height,
                  gCard->bitCount,
                  wide                         ? 0xFF0000u
                  : gCard->greenMask == 0x07E0 ? 0xF800u
                                               : 0x7C00u,
                  wide ? 0xFF00u : gCard->greenMask,
                  wide ? 0xFFu : 0x1Fu};
        return true;
    }
    void Unlock() override {}
    bool Fill(const RECT& area, DWORD pixel) override {
        if (IsLost()) return false;
        for (int y = area.top; y < area.bottom; ++y) {
            for (int x = area.left; x < area.right; ++x) std::memcpy(At(x, y), &pixel, BytesPerPixel());
        }
        return true;
    }
    bool CopyFrom(const RECT& to, DirectDrawSurface& source, const RECT& from) override {
        if (IsLost() || source.IsLost()) return false;
        for (int y = std::max(to.top, 0); y < std::min(to.bottom, height); ++y) {
            for (int x = std::max(to.left, 0); x < std::min(to.right, width); ++x) {
                std::memcpy(At(x, y), static_cast<Surface&>(source).At(x - to.left + from.left, y - to.top + from.top),
                            BytesPerPixel());
            }
        }
        return true;
    }
    HDC GetDC() override {
        if (IsLost() || gCard->refuseLocks) return nullptr;
        return CreatePixelDC({memory.data(), Pitch(), width, height, int(gCard->bitCount)});
    }
    void ReleaseDC(HDC dc) override { DeleteDC(dc); }
    bool ClipToWindow(HWND) override { return true; }
    void Release() override {
        --gCard->surfaces;
        delete this;
    }

  private:
    int BytesPerPixel() const { return int(gCard->bitCount / 8); }
    LONG Pitch() const { return (width * BytesPerPixel() + 15) / 16 * 16; }
    uint8_t* At(int x, int y) { return &memory[size_t(y) * Pitch() + x * BytesPerPixel()]; }

    int width, height, generation = gCard->generation;
    std::vector<uint8_t> own;
    std::vector<uint8_t>& memory;
};

class Card final : public DirectDraw {
  public:
    DirectDrawSurface* CreateScreenSurface(HWND) override {
        return new Surface(DirectDrawStandIn::kScreenWidth, DirectDrawStandIn::kScreenHeight, &gCard->screen);
    }
    DirectDrawSurface* CreateSurface(LONG width, LONG height) override { return new Surface(width, height, nullptr); }
    void Release() override { delete this; }
};

DirectDraw* Create() {
    return new Card;
}

}  // namespace

DirectDrawStandIn::DirectDrawStandIn(DWORD bitCount)
    : screen(size_t(kScreenWidth) * kScreenHeight * 4), bitCount(bitCount) {
    gCard = this;
    PlugModule("DDRAW.DLL", {{"DirectDrawCreate", 0, reinterpret_cast<void*>(Create)}});
}

DirectDrawStandIn::~DirectDrawStandIn() {
    UnplugModule("DDRAW.DLL");
    gCard = nullptr;
}

void DirectDrawStandIn::LoseSurfaces() {
    ++generation;
}

uint32_t DirectDrawStandIn::ScreenPixel(int x, int y) const {
    uint32_t pixel = 0;
    std::memcpy(&pixel, &screen[(size_t(y) * kScreenWidth + x) * bitCount / 8], bitCount / 8);
    return pixel;
}
