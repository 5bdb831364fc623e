#include "tavex/render/sketch/sketch_renderer.h"

#include <algorithm>

#include "tavex/base/random_numbers.h"
#include "tavex/base/safe_numbers.h"
#include "tavex/base/vlcore/PublicAPI/blitter.h"
#include "tavex/render/sketch/dab_renderer.h"

namespace {

constexpr float kThinnest = 0.01f, kWidest = 40;
constexpr float kTipWidth = 4.5f;  // of the radius
constexpr float kDabDistance = 4;  // in pixels of the tip

// Paints over the paper and over what has no alpha either, hardly over the rest.
uint32_t PaintBehindPixel(uint32_t colour, uint32_t pixel) {
    const uint32_t alpha = pixel >> 24;
    const auto channel = [&](int shift) {
        return ((colour >> shift & 255) * (255 - alpha) + (pixel >> shift & 255) * alpha) / 255 << shift;
    };
    return alpha << 24 | channel(16) | channel(8) | channel(0);
}

// The paper is black here: the colour of the scene shows where it is.
uint32_t MultiplyInversePixel(uint32_t source, uint32_t dest) {
    const auto channel = [&](int shift) {
        return (256 - (dest >> shift & 255)) * (source >> shift & 255) / 256 << shift;
    };
    return (source & 0xFF000000) | channel(16) | channel(8) | channel(0);
}

// What comes from a file may be anything.
void Limit(StrokeParms& set) {
    constexpr int32_t kLongest = 300;
    const auto limit = [](float& value, float most) { value = value > 0 ? std::min(value, most) : 0; };
    for (int32_t* cutOff : {&set.britenessLoSegCutOff, &set.britenessSegCutOff}) *cutOff = std::clamp(*cutOff, 0, 256);
    set.lineLength = std::clamp(set.lineLength, 0, kLongest);
    for (float* radius : {&set.minRadius, &set.maxRadius}) limit(*radius, kWidest);
    for (float* share : {&set.density, &set.lineRandomness, &set.strokeHeadLength, &set.strokeTailLength,
                         &set.colorRandom, &set.crossHatch, &set.opacity})
        limit(*share, 1);
}

void StampSegment(const SketchStroke& stroke, size_t i, float radius, TVLDabRenderer& dabs, float opacity,
                  const TVLPixelMap& target) {
    const SketchStroke::Point &from = stroke.points[i], &to = stroke.points[i + 1];
    const float size = kTipWidth * radius / float(stroke.tip->width);
    VLStampDabLine(target, *stroke.tip, dabs, {from.x, from.y, size}, {to.x, to.y, size}, kDabDistance, opacity);
}

void DrawSegment(const SketchStroke& stroke, size_t i, float radius, TVLStrokeContext& context) {
    context.SetRadius(radius);
    context.BeginStroke();
    context.MoveTo(stroke.points[i].x, stroke.points[i].y);
    context.LineTo(stroke.points[i + 1].x, stroke.points[i + 1].y);
    context.EndStroke();
}

}  // namespace

void SketchStroke::Taper(int32_t head, int32_t tail) {
    const int32_t count = int32_t(points.size());
    for (int32_t i = 0; i < std::min(head, count); ++i) points[i].radius *= float(i + 1) / float(head);
    for (int32_t i = 1; i < std::min(tail, count + 1); ++i) points[count - i].radius *= float(i + 1) / float(tail);
}

// ---- Pictures ----

CSketchRenderer::Image CSketchRenderer::CopyOf(const TVLPixelMap& pixels) {
    auto image = std::make_unique<TVLImage>(pixels.width, pixels.height, 32, true, VLImageMemory::Plain);
    if (!image->IsValid() || !TVLBlitter().Blit(image->PixelMap(), nullptr, pixels, nullptr, false, false)) return {};
    return image;
}

void CSketchRenderer::SetSourceImage(const TVLPixelMap& shaded) {
    source = CopyOf(shaded);
}

void CSketchRenderer::SetEdgeSourceImage(const TVLPixelMap& silhouette) {
    edgeSource = CopyOf(silhouette);
}

void CSketchRenderer::AddLightImage(const TVLPixelMap& directions) {
    if (Image image = CopyOf(directions)) lights.push_back(std::move(image));
}

void CSketchRenderer::LoadBrushes() {
    constexpr int32_t kTips[] = {30323, 30325, 30326, 30327, 30328};
    for (size_t i = 0; i < std::size(kTips); ++i) brushes[i + 1] = LoadInterfaceMask(kTips[i]);
}

void CSketchRenderer::SetOutputSize(int32_t width, int32_t height) {
    ownOutput = std::make_unique<TVLImage>(width, height, 32, true, VLImageMemory::Plain);
    output = ownOutput->PixelMap();
}

void CSketchRenderer::SetOutput(const TVLPixelMap& pixels) {
    ownOutput.reset();
    output = pixels;
}

// ---- The whole picture ----

bool CSketchRenderer::RenderAll() {
    const auto fits = [&](const Image& image) {
        return image && image->Width() == output.width && image->Height() == output.height;
    };
    if (!output.valid || output.depth != 32 || lights.empty() || !fits(source) || !std::ranges::all_of(lights, fits))
        return false;
    for (StrokeParms* set : {&parms.background, &parms.foreground, &parms.edge}) Limit(*set);
    parms.autoSpacing = std::max(Bounded(parms.autoSpacing, kWidest), 0.0f);
    SeedRandom(17);
    PrepareDensityImage();
    progress = 0;
    cancelled = false;
    if (script) script->Begin(output.width, output.height);

    Render();
    if (!cancelled && fits(edges)) RenderStrokes();
    if (cancelled) return false;

    if (parms.colorBlend > 0) {
        TVLBlitter blitter;
        blitter.transparency = 1 - parms.colorBlend;
        blitter.pixelCallback = parms.overBlack ? MultiplyInversePixel : VLMultiplyPixels;
        blitter.Blit(output, nullptr, source->PixelMap(), nullptr, false, false);
    }
    TVLBlitter().FillAlpha(output, nullptr, 0xFF000000);
    return true;
}

// ---- One stroke ----

void CSketchRenderer::PaintStroke(const SketchStroke& stroke, TVLStrokeContext& context, const StrokeParms& set) {
    if (stroke.points.size() < 2) return;
    const bool isBehind = (stroke.colour >> 24) == 0;
    TVLDabRenderer dabs;
    dabs.colour = stroke.colour;
    dabs.pixelCallback = isBehind ? PaintBehindPixel : nullptr;
    context.SetColor(stroke.colour);
    context.SetCoverageCallback(dabs.pixelCallback);
    context.SetOpacity(uint32_t(set.opacity * 256));

    if (script) script->BeginStroke(set.coloredLines ? std::optional(stroke.colour) : std::nullopt);
    for (size_t i = 0; i + 1 < stroke.points.size(); ++i) {
        const float radius = std::max(stroke.points[i].radius, kThinnest);
        const bool isStamped = stroke.tip && radius > 1;  // a thinner tip could not be seen
        if (isStamped) {
            StampSegment(stroke, i, radius, dabs, set.opacity, context.Target());
        } else {
            DrawSegment(stroke, i, radius, context);
        }
        const SketchStroke::Point& written = stroke.points[isStamped ? i : i + 1];
        if (script) script->AddPoint(written.x, written.y, written.radius);
    }
    if (script) script->EndStroke();
}

// Lightens the density image, so that the next strokes start elsewhere.
void CSketchRenderer::MarkStroke(SketchStroke& stroke, TVLStrokeContext& context, float opacity) {
    constexpr int32_t kMarkingBrush = 2;
    constexpr float kBetweenBristles = 0.4f;
    constexpr uint32_t kWhite = 0xFFFFFFFF, kOfOnePoint = 0x64;
    stroke.tip = Tip(kMarkingBrush);
    TVLDabRenderer dabs;
    dabs.colour = kWhite;
    context.SetColor(kWhite);
    context.SetOpacity(uint32_t(opacity * 256));
    for (size_t i = 0; i + 1 < stroke.points.size(); ++i) {
        const float radius = stroke.points[i].radius + parms.autoSpacing;
        if (stroke.tip) {
            StampSegment(stroke, i, radius + kBetweenBristles, dabs, opacity, context.Target());
        } else {
            DrawSegment(stroke, i, radius, context);
        }
    }
    // Also of longer strokes: where a gap in the tip has spared it, the same stroke would be drawn again and again.
    uint32_t& start = *context.Target().At<uint32_t>(int32_t(stroke.points[0].x), int32_t(stroke.points[0].y));
    start = 0xFF000000 | std::min((start & 255) + kOfOnePoint, 255u) * 0x010101;

    const auto [top, bottom] = std::ranges::minmax(stroke.points, {}, &SketchStroke::Point::y);
    UpdateRows(int32_t(top.y), int32_t(bottom.y));
}
