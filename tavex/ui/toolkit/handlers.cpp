#include "tavex/ui/toolkit/handlers.h"

#include "tavex/base/vlcore/PublicAPI/coverage_mask.h"
#include "tavex/base/vlcore/PublicAPI/draw_context.h"

void CTextElement::SetText(const std::string& newText, Align newAlign) {
    if (text == newText && align == newAlign) return;
    text = newText;
    align = newAlign;
    mask.reset();
    Invalidate();
}

void CTextElement::Draw(const TVLPixelMap& target, TVLPoint offset, TVLBlitter& blitter) const {
    const TVLRect& bounds = Bounds();
    if (text.empty() || bounds.IsEmpty()) return;
    if (!mask || mask->Width() < bounds.Width() || mask->Height() < bounds.Height()) {
        constexpr int32_t kFiner = 4;  // a coverage mask is drawn in this scale
        TVLCoverageMask drawn;
        {
            TVLDrawContext context(drawn.Allocate(bounds.Width(), bounds.Height()));
            context.SetFont({.points = points * kFiner, .weight = weight});
            context.SetColor(255, 255, 255);
            context.SetTextMode(TVLDrawContext::kOneLine);
            context.SetHorizontalAlign(align == Align::Left     ? TVLDrawContext::kLeft
                                       : align == Align::Middle ? TVLDrawContext::kMiddle
                                                                : TVLDrawContext::kRight);
            context.SetVerticalAlign(TVLDrawContext::kCentre);
            context.DrawTextInRect({0, 0, bounds.Width() * kFiner, bounds.Height() * kFiner}, text);
        }
        drawn.ReleaseDC();
        if (drawn.Reduce() != kVLMaskDone) return;
        mask = std::make_shared<TVLImage>(drawn.CoverageImage());
    }
    const TVLRect place = {bounds.left + offset.x, bounds.top + offset.y, bounds.left + offset.x + mask->Width(),
                           bounds.top + offset.y + mask->Height()};
    blitter.transparency = 1 - opacity;
    blitter.PaintThroughMask(target, &place, mask->PixelMap(), nullptr, color);
}
