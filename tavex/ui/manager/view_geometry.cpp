// The view with smooth edges.
#include <array>

#include "classlib/failure.h"
#include "tavex/app/document/tui_doc.h"
#include "tavex/app/view/main_view_pane.h"
#include "tavex/base/offscreen_image.h"
#include "tavex/render/context/render_context.h"
#include "tavex/ui/manager/manager.h"

namespace {

// Blue, green and red of a picture, summed up from several.
using PixelSums = std::vector<std::array<uint16_t, 3>>;

template <typename Use>
void ForEachPixel(const TVLPixelMap& map, PixelSums& sums, Use use) {
    auto* sum = sums.data();
    for (int y = 0; y < map.height; ++y)
        for (uint32_t& pixel : std::span(map.At<uint32_t>(0, y), size_t(map.width))) use(pixel, *sum++);
}

}  // namespace

bool CInterfaceManager::RenderAntialiasedView(int level, CGWorldBuffer& buffer) {
    TVLRenderContext* context = buffer.RenderContext();
    if (!attached || !attached->currentCamera || !context || !buffer.LockPixelMap()) return false;

    PixelSums sums(size_t(buffer.Width()) * buffer.Height());
    const float share = HasPerspective(*attached) ? 1 : 0.5f;  // in a parallel view the offset counts twice
    const auto place = [=](int step) { return ((float(step) + 0.5f) / float(level) - 0.5f) * share; };
    AtEnd straight([&] { context->SetViewOffset({}); });
    for (int pass = 0; pass < level * level; ++pass) {
        context->SetViewOffset({place(pass % level), place(pass / level), 0});
        attached->InvalidateAllForDisplay();
        attached->Redraw();
        ForEachPixel(*buffer.LockPixelMap(), sums, [](uint32_t pixel, auto& sum) {
            for (int i = 0; i < 3; ++i) sum[size_t(i)] += uint16_t(pixel >> 8 * i & 255);
        });
    }
    ForEachPixel(*buffer.LockPixelMap(), sums, [level](uint32_t& pixel, const auto& sum) {
        const auto mean = [&](int i) { return uint32_t(sum[size_t(i)] / (level * level)) << 8 * i; };
        pixel = (pixel & 0xFF000000) | mean(2) | mean(1) | mean(0);
    });
    return true;
}
