#include "tavex/interchange/pixel_adapters.h"

#include "macshim/quickdraw/gworlds.h"
#include "tavex/base/offscreen_image.h"
#include "tavex/render/context/render_context.h"

namespace {

void InvertAlpha(std::span<uint32_t> pixels) {
    for (uint32_t& pixel : pixels) pixel ^= 0xFF000000;
}

}  // namespace

void CPixelAdapter::ReadRows(std::span<uint32_t> pixels) {
    const size_t width = size_t(Width());
    for (int32_t y = 0; y < Height(); ++y) ReadRow(y, pixels.subspan(size_t(y) * width, width));
    if (invertAlpha) InvertAlpha(pixels);
}

void CPixelAdapter::WriteRows(std::span<uint32_t> pixels) {
    const size_t width = size_t(Width());
    if (invertAlpha) InvertAlpha(pixels);
    for (int32_t y = 0; y < Height(); ++y) WriteRow(y, pixels.subspan(size_t(y) * width, width));
}

int32_t COffscreenImageAdapter::Width() const {
    return buffer->Width();
}

int32_t COffscreenImageAdapter::Height() const {
    return buffer->Height();
}

bool COffscreenImageAdapter::SetSize(int32_t width, int32_t height) {
    if (!buffer->IsValid()) return buffer->Create(width, height, CGWorldBuffer::kScreenDepth);
    return buffer->Resize(width, height);
}

void COffscreenImageAdapter::ReadRow(int32_t row, std::span<uint32_t> pixels) {
    std::copy_n(buffer->LockPixelMap()->At<uint32_t>(0, row), pixels.size(), pixels.begin());
}

void COffscreenImageAdapter::WriteRow(int32_t row, std::span<const uint32_t> pixels) {
    std::ranges::copy(pixels, buffer->LockPixelMap()->At<uint32_t>(0, row));
}

int32_t CGWorldImageAdapter::Width() const {
    return (*pixels)->bounds.right - (*pixels)->bounds.left;
}

int32_t CGWorldImageAdapter::Height() const {
    return (*pixels)->bounds.bottom - (*pixels)->bounds.top;
}

// The bottom row comes first.
void CGWorldImageAdapter::ReadRow(int32_t row, std::span<uint32_t> out) {
    const Ptr from = GetPixBaseAddr(pixels) + size_t(Height() - 1 - row) * out.size_bytes();
    memcpy(out.data(), from, out.size_bytes());
}

int32_t CRenderContextImageAdapter::Width() const {
    return context.Target()->width;
}

int32_t CRenderContextImageAdapter::Height() const {
    return context.Target()->height;
}

void CRenderContextImageAdapter::ReadRow(int32_t row, std::span<uint32_t> pixels) {
    std::copy_n(context.Target()->At<uint32_t>(0, row), pixels.size(), pixels.begin());
}

bool CImageAdapter::SetSize(int32_t width, int32_t height) {
    image = std::make_unique<TVLImage>(width, height, 32, true, VLImageMemory::Plain);
    if (!image->IsValid()) image.reset();
    map = image ? image->PixelMap() : TVLPixelMap();
    return image != nullptr;
}

void CImageAdapter::ReadRow(int32_t row, std::span<uint32_t> pixels) {
    std::copy_n(map.At<uint32_t>(0, row), pixels.size(), pixels.begin());
}

void CImageAdapter::WriteRow(int32_t row, std::span<const uint32_t> pixels) {
    std::ranges::copy(pixels, map.At<uint32_t>(0, row));
}
