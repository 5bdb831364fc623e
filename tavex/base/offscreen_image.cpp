#include "tavex/base/offscreen_image.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>

#include "macshim/quickdraw/copy_bits.h"
#include "macshim/quickdraw/gworlds.h"
#include "macshim/quickdraw/ports.h"
#include "macshim/quickdraw/rectangles.h"
#include "tavex/base/arrays.h"
#include "tavex/base/vlcore/PublicAPI/blitter.h"
#include "tavex/base/vlcore/PublicAPI/image.h"
#include "tavex/base/vlcore/PublicAPI/image_scaling.h"
#include "tavex/render/context/render_context.h"
#include "tavex/scene/globals.h"

bool gBufferResizeFailed = false;

namespace {

// Toolbox coordinates have 16 bits.
constexpr int kLargestSide = INT16_MAX;

TVLPixelMap ViewOf(const host::PixelBlock& block) {
    const bool topDown = block.rowBytes >= 0;
    auto* const topRow = static_cast<uint8_t*>(block.topRow);
    return TVLPixelMap({.base = topDown ? topRow : topRow + block.rowBytes * (block.height - 1),
                        .rowBytes = static_cast<int32_t>(std::abs(block.rowBytes)),
                        .width = block.width,
                        .height = block.height,
                        .depth = block.depth,
                        .topDown = topDown});
}

// Empty for a picture without pixels in memory.
TVLPixelMap ViewOf(const PixMap& pixels) {
    host::PixelBlock block;
    if (pixels.pmBitmap) {
        if (!host::GetBitmapPixels(pixels.pmBitmap, &block)) return {};
    } else {
        if (reinterpret_cast<uintptr_t>(pixels.baseAddr) < kLowestRealBase) return {};
        block = {.topRow = pixels.baseAddr,
                 .rowBytes = RowBytesOf(pixels),
                 .width = Width(pixels.bounds),
                 .height = Height(pixels.bounds),
                 .depth = pixels.pixelSize};
    }
    return ViewOf(block);
}

// From a picture's own coordinates to its pixels.
TVLRect PixelsOf(const Rect& rect, const Rect& bounds) {
    return {rect.left - bounds.left, rect.top - bounds.top, rect.right - bounds.left, rect.bottom - bounds.top};
}

}  // namespace

CGWorldBuffer::CGWorldBuffer() = default;

CGWorldBuffer::~CGWorldBuffer() {
    Dispose();
}

// ---- Making and changing it ----------------------------------------------------------------------------------------

bool CGWorldBuffer::MakeWorld(int newWidth, int newHeight) {
    if (newWidth <= 0 || newHeight <= 0 || newWidth > kLargestSide || newHeight > kLargestSide) return false;
    const Rect bounds = {0, 0, static_cast<int16_t>(newHeight), static_cast<int16_t>(newWidth)};
    GWorldPtr world = nullptr;
    if (NewGWorld(&world, 32, &bounds, nullptr, nullptr, 0) != noErr || !world) return false;

    if (gworld) DisposeGWorld(gworld);
    gworld = world;
    width = newWidth;
    height = newHeight;
    pixelView = ViewOf(GetWorldPixels(gworld));
    lineMask.reset();
    scaled.reset();
    if (renderContext) AttachContext();
    return true;
}

bool CGWorldBuffer::Create(int newWidth, int newHeight, int16_t requestedDepth) {
    Dispose();
    transferMode = srcCopy;
    if (!MakeWorld(newWidth, newHeight)) {
        gMemoryFailed = true;
        return false;
    }
    if (requestedDepth == kWithRenderContext) renderContext = std::make_unique<TVLRenderContext>();
    return true;
}

void CGWorldBuffer::Dispose() {
    while (IsDrawing()) EndDrawing();
    DropShadow();
    FreeCopy();
    renderContext.reset();
    lineMask.reset();
    scaled.reset();
    pixelView = {};
    if (gworld) DisposeGWorld(gworld);
    gworld = nullptr;
}

bool CGWorldBuffer::Resize(int newWidth, int newHeight) {
    const bool wasCurrent = IsCurrent();
    gBufferResizeFailed = !gworld || !MakeWorld(newWidth, newHeight);
    if (!gBufferResizeFailed && wasCurrent) MakeCurrent();
    return !gBufferResizeFailed;
}

Rect CGWorldBuffer::GetBounds() const {
    return gworld ? (*GetGWorldPixMap(gworld))->bounds : Rect();
}

void CGWorldBuffer::SetOrigin(int16_t h, int16_t v) {
    if (!gworld) return;
    Rect& bounds = (*GetGWorldPixMap(gworld))->bounds;
    OffsetRect(&bounds, h - bounds.left, v - bounds.top);
}

// ---- Drawing -------------------------------------------------------------------------------------------------------

bool CGWorldBuffer::IsCurrent() const {
    GrafPtr port = nullptr;
    GetPort(&port);
    return gworld && port == gworld;
}

void CGWorldBuffer::MakeCurrent() {
    SetGWorld(gworld, nullptr);
    if (!renderContext || gCustomRendered || gShadowPass) return;
    AttachContext();
    gCurrentRenderContext = renderContext.get();
}

void CGWorldBuffer::AttachContext() {
    renderContext->AttachTarget(&pixelView);
    renderContext->SyncTarget();
    if (!renderContext->ZView()) renderContext->CreateZBuffer();  // without memory, what is drawn last shows
}

void CGWorldBuffer::BeginDrawing() {
    if (!gworld) return;
    scaled.reset();
    SavedState state = {.context = gCurrentRenderContext};
    GetGWorld(&state.port, &state.device);
    savedStates.push_back(state);
    MakeCurrent();
}

void CGWorldBuffer::EndDrawing() {
    if (savedStates.empty()) return;
    const SavedState state = savedStates.back();
    savedStates.pop_back();
    SetGWorld(state.port, state.device);
    gCurrentRenderContext = state.context;
}

void CGWorldBuffer::CopyFromPort(const Rect& from, const Rect& to, RgnHandle mask) {
    GrafPtr port = nullptr;
    GetPort(&port);
    if (gworld) CopyBits(&port->portBits, *GetGWorldPixMap(gworld), &from, &to, transferMode, mask);
}

void CGWorldBuffer::CopyToPort(const Rect& from, const Rect& to, RgnHandle mask) {
    GrafPtr port = nullptr;
    GetPort(&port);
    if (gworld) CopyBits(*GetGWorldPixMap(gworld), &port->portBits, &from, &to, transferMode, mask);
}

// Alpha 0 is opaque.
static void PutBehind(const TVLPixelMap& picture, const RGBColor& colour) {
    const uint32_t parts[] = {uint32_t(colour.blue >> 8), uint32_t(colour.green >> 8), uint32_t(colour.red >> 8)};
    for (int y = 0; y < picture.height; ++y) {
        for (uint32_t& pixel : std::span(picture.At<uint32_t>(0, y), size_t(picture.width))) {
            const uint32_t clear = pixel >> 24;
            if (clear == 0) continue;
            uint32_t shown = 0;
            for (int i = 0; i < 3; ++i)
                shown |= ((pixel >> 8 * i & 255) * (255 - clear) + parts[i] * clear) / 255 << 8 * i;
            pixel = shown;
        }
    }
}

void CGWorldBuffer::CopyScaledToPort(const Rect& to, std::optional<RGBColor> behind) {
    const int newWidth = to.right - to.left, newHeight = to.bottom - to.top;
    if (newWidth <= 0 || newHeight <= 0 || !gworld) return;
    if (newWidth == width && newHeight == height && !behind) return CopyToPort(GetBounds(), to);
    if (!scaled || scaled->width != newWidth || scaled->height != newHeight || behindScaled != behind) {
        scaled = std::make_unique<CGWorldBuffer>();
        behindScaled = behind;
        TVLImage whole(width, height, 32, true, VLImageMemory::Plain);
        if (behind && whole.IsValid()) {
            TVLBlitter().Blit(whole.PixelMap(), nullptr, pixelView, nullptr, false, false);
            PutBehind(whole.PixelMap(), *behind);
        }
        const TVLPixelMap& source = behind && whole.IsValid() ? whole.PixelMap() : pixelView;
        if (!scaled->MakeWorld(newWidth, newHeight) || !VLScaleImage(source, scaled->pixelView)) scaled.reset();
    }
    scaled ? scaled->CopyToPort(scaled->GetBounds(), to) : CopyToPort(GetBounds(), to);
}

// ---- Pixels --------------------------------------------------------------------------------------------------------

bool CGWorldBuffer::GetPixel(int x, int y, uint16_t& red, uint16_t& green, uint16_t& blue) const {
    red = green = blue = 0xFFFF;
    if (!gworld || x < 0 || x >= width || y < 0 || y >= height) return false;
    const uint32_t pixel = *pixelView.At<uint32_t>(x, y);
    red = pixel >> 16 & 255;
    green = pixel >> 8 & 255;
    blue = pixel & 255;
    return true;
}

void CGWorldBuffer::Use32BitShadow() {
    hasShadow = gShadowPixMapActive = true;
}

void CGWorldBuffer::DropShadow() {
    if (std::exchange(hasShadow, false)) gShadowPixMapActive = false;
}

const TVLImage* CGWorldBuffer::Make32BitCopy(const Rect& from, const Rect& to) {
    if (copy || !gworld) return copy.get();
    copy = std::make_unique<TVLImage>(width, height, 32, true, VLImageMemory::Plain);
    if (!copy->IsValid()) {
        copy.reset();
        return nullptr;
    }
    const TVLRect source = PixelsOf(from, GetBounds()), dest = PixelsOf(to, GetBounds());
    TVLBlitter().Blit(copy->PixelMap(), &dest, pixelView, &source, false, false);
    return copy.get();
}

void CGWorldBuffer::FreeCopy() {
    copy.reset();
}

bool BlitPixMaps(PixMapHandle source, PixMapHandle dest, const Rect& from, const Rect& to) {
    const TVLPixelMap sourceView = ViewOf(**source), destView = ViewOf(**dest);
    const TVLRect sourceRect = PixelsOf(from, (*source)->bounds), destRect = PixelsOf(to, (*dest)->bounds);
    return sourceView.valid && destView.valid &&
           TVLBlitter().Blit(destView, &destRect, sourceView, &sourceRect, false, false);
}

// ---- Line mask -----------------------------------------------------------------------------------------------------

CLineMask& CGWorldBuffer::LineMask() {
    if (!lineMask) lineMask = std::make_unique<CLineMask>(width, height);
    return *lineMask;
}

void CLineMask::MoveTo(int x, int y) {
    penX = std::clamp(x - 1, 0, std::max(width - 1, 0));
    penY = std::clamp(y, 0, std::max(height - 1, 0));
}

void CLineMask::LineTo(int x, int y) {
    if (bytes.empty()) return;
    const int fromX = penX, fromY = penY;
    MoveTo(x, y);
    const int steps = std::max({std::abs(penX - fromX), std::abs(penY - fromY), 1});
    for (int i = 0; i <= steps; ++i) {
        const long atX = std::lround(fromX + double(penX - fromX) * i / steps);
        const long atY = std::lround(fromY + double(penY - fromY) * i / steps);
        bytes[size_t(atY) * width + atX] = 255;
    }
}
