// The pixels that a context draws into, its clip rectangle and its depth buffer.
#include "tavex/base/fast_loops.h"
#include "tavex/base/vlcore/PublicAPI/image.h"
#include "tavex/render/context/drawers.h"
#include "tavex/render/context/window_target.h"
#include "tavex/render/pixel_colors.h"

bool TVLRenderContext::AttachTarget(const TVLPixelMap* map) {
    const bool sameShape = map->width == target.width && map->height == target.height && map->depth == target.depth;
    target = *map;
    SetClipRect(0, 0, target.width, target.height);
    if (target.depth == 16) {
        switch (target.pixelFormat) {
            case kPixelFormat655: VLSetPixelFormat16(6, 5, 5); break;
            case kPixelFormat556: VLSetPixelFormat16(5, 5, 6); break;
            case kPixelFormat565: VLSetPixelFormat16(5, 6, 5); break;
            default: VLSetPixelFormat16(5, 5, 5);
        }
    }
    if (!sameShape) {
        if (!zBlock.empty() && !CreateZBuffer()) return false;
        SyncTarget();
    }
    return true;
}

void TVLRenderContext::SyncTarget() {
    int32_t* depths = zEnabled ? zBase : nullptr;
    for (TVLSpanDrawer* drawer : drawers->spans) {
        drawer->SetTarget(&target);
        drawer->SetClipRect(&clipRect);
        drawer->zBuffer = depths;
    }
    for (TVLLineRenderer* lines : drawers->lineRenderers) {
        lines->target = &target;
        lines->zBuffer = depths;
        lines->SetSmooth(smoothLines);
    }
    SetClip(&clipRect);
    SelectFillers();
}

void TVLRenderContext::SetClipRect(int left, int top, int right, int bottom) {
    clipRect = {std::max(left, 0), std::max(top, 0), std::min(right, target.width), std::min(bottom, target.height)};
    for (TVLSpanDrawer* drawer : drawers->spans) drawer->SetClipRect(&clipRect);
    for (TVLLineRenderer* lines : drawers->lineRenderers) lines->clipRect = clipRect;
}

void TVLRenderContext::SetClip(const TVLRect* rect) {
    const TVLRect clip = rect ? *rect : target.Bounds();
    SetClipRect(clip.left, clip.top, clip.right, clip.bottom);
}

// --- Depth buffer ---

bool TVLRenderContext::CreateZBuffer() {
    const size_t size = size_t(target.width) * target.height;
    if (zBlock.size() != size) {
        FreeZBuffer();
        try {
            zBlock.assign(size, 0);
        } catch (const std::bad_alloc&) {
            SyncTarget();
            return false;
        }
    }
    const TVLPixelMap view(
        {.base = zBlock.data(), .rowBytes = target.width * 4, .width = target.width, .height = target.height});
    return SetZView(&view);
}

void TVLRenderContext::FreeZBuffer() {
    if (zBase == zBlock.data()) SetZView(nullptr);
    zBlock = {};
}

bool TVLRenderContext::SetZView(const TVLPixelMap* view) {
    const TVLPixelMap none;
    return AttachZView(view ? view : &none);
}

bool TVLRenderContext::AttachZView(const TVLPixelMap* view) {
    zView = *view;
    zBase = reinterpret_cast<int32_t*>(zView.firstRow);
    SyncTarget();
    return true;
}

void TVLRenderContext::NextFrameDepth() {
    constexpr int32_t kLimit = 1 << 30;
    if (!zBase) return;
    depthOffset += kDepthRange;
    if (depthOffset >= kLimit) {
        std::fill_n(zBase, size_t(zView.width) * zView.height, 0);
        depthOffset = 0;
    }
    for (TVLSpanDrawer* drawer : drawers->spans) drawer->zBias = depthOffset;
    for (TVLLineRenderer* lines : drawers->lineRenderers) lines->zOffset = depthOffset;
}

// --- Clearing ---

void TVLRenderContext::SetBackgroundColor(const Vector3& color) {
    backgroundColor = color;
}

FAST_LOOP static void FillWords(uint32_t* words, int count, uint32_t value) {
    for (int i = 0; i < count; ++i) words[i] = value;
}

void TVLRenderContext::ClearRect(const TVLRect* rect) {
    ResetIntensities();  // what is drawn now counts as new
    drawers->lines.ForgetShadows();
    if (!target.valid) return;
    const TVLRect area = Intersection(rect ? *rect : target.Bounds(), clipRect);
    const uint32_t color = PackColor(backgroundColor), pixel = TargetPixel(color, target.depth);
    if (surfaces && lockCount == 0) return surfaces->Fill(area, pixel);
    for (int row = area.top; row < area.bottom; ++row) {
        if (target.depth == 32) FillWords(target.At<uint32_t>(area.left, row), area.Width(), 0xFF000000 | pixel);
        if (target.depth == 16) std::fill_n(target.At<uint16_t>(area.left, row), area.Width(), uint16_t(pixel));
        if (target.depth == 8) std::fill_n(target.At<uint8_t>(area.left, row), area.Width(), uint8_t(0));
    }
}

void TVLRenderContext::Clear(const TVLRect* rect) {
    NextFrameDepth();
    ClearRect(rect);
}
