// Where the strokes of a sketch run: over the surfaces, behind them, and along the outlines.
#include <algorithm>
#include <cmath>

#include "tavex/base/random_numbers.h"
#include "tavex/render/sketch/sketch_images.h"
#include "tavex/render/sketch/sketch_renderer.h"

namespace {

constexpr float kPointDistance = 2;  // pixels between the points of a stroke
constexpr uint32_t kOpaque = 0xFF000000;

struct Heading {
    float x = 0, y = 0;

    bool IsNone() const { return x == 0 && y == 0; }
    bool DiffersBy(const Heading& other, float most) const {
        return std::abs(x - other.x) > most || std::abs(y - other.y) > most;
    }
    Heading operator-() const { return {-x, -y}; }
};

// By bgStyle, at a place in a picture of this size. Others than 1 to 9: no strokes.
Heading BackgroundStyleDirection(int32_t style, float width, float height, float x, float y) {
    switch (style) {
        case 1: return {0, 1};
        case 2: return {1, 1};
        case 3: return {1, 0};
        case 4: return {1, -1};
        case 5: return {width / 2 - x, height / 2 - y};
        case 6: return {x - width / 2, y - height / 2};
        case 7: return {width / 2 - x, height - y};
        case 8: return {width - x, height - y};
        case 9: return {x - width, height - y};
        default: return {};
    }
}

bool ColoursDifferBy(uint32_t a, uint32_t b, int32_t most) {
    for (const int shift : {16, 8, 0})
        if (std::abs(int32_t(a >> shift & 255) - int32_t(b >> shift & 255)) > most) return true;
    return false;
}

uint32_t JitterColor(uint32_t colour, float amount) {
    const double range = std::min(255 * amount, 255.0f);
    uint32_t moved = kOpaque;
    for (const int shift : {16, 8, 0})
        moved |= uint32_t(std::clamp((colour >> shift & 255) + RandomRange(-range, range), 0.0, 255.0)) << shift;
    return moved;
}

uint32_t StrokeColour(const StrokeParms& set, uint32_t shaded, bool overBlack) {
    const uint32_t colour = kOpaque | (set.coloredLines ? shaded : overBlack ? 0xFFFFFF : 0);
    return set.colorRandom > 0 ? JitterColor(colour, set.colorRandom) : colour;
}

// Which of the lights the strokes of a row follow.
size_t ChooseLight(const IllustrationParms& parms, size_t count) {
    const float shares[] = {parms.liteFactor1, parms.liteFactor2, parms.liteFactor3};
    count = std::min(count, std::size(shares));
    float sum = 0;
    for (size_t i = 0; i < count; ++i) sum += shares[i];
    double drawn = RandomRange(0, 1);
    if (sum <= 0) return std::min(size_t(drawn * double(count)), count - 1);
    for (size_t i = 0; i + 1 < count; ++i) {
        drawn -= shares[i] / sum;
        if (drawn <= 0) return i;
    }
    return count - 1;
}

// Follows the surface, or the direction of the background, from one pixel on.
class StrokeTracer {
  public:
    StrokeTracer(const IllustrationParms& parms, const TVLPixelMap& source, const TVLPixelMap& light,
                 const TVLPixelMap* density)
        : parms(parms), source(source), light(light), density(density) {}

    bool isBackground = false;  // of the stroke
    bool isFlipped = false;     // it runs the other way
    bool isCross = false;       // it runs across

    bool IsBackgroundAt(int32_t x, int32_t y) const { return (*light.At<uint32_t>(x, y) & 0xFFFF00) == 0; }
    uint32_t ColourAt(int32_t x, int32_t y) const { return *source.At<uint32_t>(x, y); }
    int32_t BrightnessAt(int32_t x, int32_t y) const {
        if (!density) return Brightness(ColourAt(x, y));
        const int32_t value = int32_t(*density->At<uint32_t>(x, y) & 255);
        return parms.overBlack ? 255 - value : value;
    }
    Heading HeadingAt(int32_t x, int32_t y) const {
        const uint32_t pixel = *light.At<uint32_t>(x, y);
        const Heading heading = isBackground ? BackgroundStyleDirection(parms.bgStyle, float(source.width),
                                                                        float(source.height), float(x), float(y))
                                             : Heading{float(pixel >> 8 & 255) - 128, float(pixel >> 16 & 255) - 128};
        return isFlipped ? -heading : heading;
    }

    void Trace(int32_t startX, int32_t startY, const StrokeParms& set, SketchStroke& stroke) const {
        const Heading first = HeadingAt(startX, startY);
        const uint32_t startColour = ColourAt(startX, startY);
        const float sameWay = float(set.totalNormCutOff), smooth = float(parms.normalSegCutOff);
        float x = float(startX), y = float(startY), radius = RadiusAt(BrightnessAt(startX, startY), set);
        Heading last = first, drift;
        stroke.points = {{x, y, radius}};
        for (int32_t i = 0; i < set.lineLength && !last.IsNone(); ++i) {
            const Heading step = StepTowards(last);
            x += step.x + drift.x;
            y += step.y + drift.y;
            if (!(x >= 1 && x < float(source.width - 2) && y >= 1 && y < float(source.height - 1))) return;
            stroke.points.push_back({x, y, radius});

            const int32_t column = int32_t(x), row = int32_t(y), brightness = BrightnessAt(column, row);
            if (brightness < set.britenessLoSegCutOff || brightness > set.britenessSegCutOff ||
                (isCross && float(brightness) > set.crossHatch * 256) || IsBackgroundAt(column, row) != isBackground)
                return;
            const Heading heading = HeadingAt(column, row);
            if (heading.DiffersBy(last, smooth) || heading.DiffersBy(first, sameWay) ||
                ColoursDifferBy(ColourAt(column, row), startColour, set.colorSegCutOff))
                return;
            if (set.lineRandomness > 0) {
                drift.x += float(RandomRange(-set.lineRandomness, set.lineRandomness));
                drift.y += float(RandomRange(-set.lineRandomness, set.lineRandomness));
            }
            radius = RadiusAt(brightness, set);
            last = heading;
        }
    }

  private:
    // Thick where it is dark; on black paper where it is bright.
    float RadiusAt(int32_t brightness, const StrokeParms& set) const {
        const float range = float(std::max(set.britenessSegCutOff - set.britenessLoSegCutOff, 1));
        const float t = std::clamp(float(brightness - set.britenessLoSegCutOff) / range, 0.0f, 1.0f);
        return std::lerp(set.maxRadius, set.minRadius, parms.overBlack ? 1 - t : t);
    }
    Heading StepTowards(const Heading& way) const {
        const float scale = kPointDistance / std::hypot(way.x, way.y);
        return isCross ? Heading{way.y * scale, -way.x * scale} : Heading{way.x * scale, way.y * scale};
    }

    const IllustrationParms& parms;
    const TVLPixelMap &source, &light;
    const TVLPixelMap* density;  // with automatic density: how dark it still has to get
};

bool DrawsAcross(const StrokeParms& set, int32_t brightness) {
    const float darkEnough = set.crossHatch * 256;
    if (float(brightness) >= darkEnough) return false;
    return RandomRange(0, 1) < 0.5f - 0.5f * (float(brightness) / darkEnough) * (1 - set.crossHatch);
}

// A polyline by the share of its length.
class Outline {
  public:
    explicit Outline(const std::vector<Vector3>& points) : points(points) {
        for (size_t i = 0; i < points.size(); ++i)
            lengths.push_back(
                i == 0 ? 0 : lengths.back() + std::hypot(points[i].x - points[i - 1].x, points[i].y - points[i - 1].y));
    }
    float Length() const { return lengths.empty() ? 0 : lengths.back(); }
    SketchStroke::Point At(float share) const {
        const float place = share * Length();
        const size_t next = std::clamp<size_t>(size_t(std::ranges::upper_bound(lengths, place) - lengths.begin()), 1,
                                               points.size() - 1);
        const float piece = lengths[next] - lengths[next - 1], t = piece > 0 ? (place - lengths[next - 1]) / piece : 0;
        return {std::lerp(points[next - 1].x, points[next].x, t), std::lerp(points[next - 1].y, points[next].y, t)};
    }

  private:
    const std::vector<Vector3>& points;
    std::vector<float> lengths;
};

}  // namespace

bool CSketchRenderer::IsStopped() {
    if (!cancelled && shouldStop) cancelled = shouldStop();
    return cancelled;
}

void CSketchRenderer::FinishStroke(SketchStroke& stroke, const StrokeParms& set) {
    constexpr int32_t kStrokesBetweenCalls = 41;
    if (++strokes % kStrokesBetweenCalls == 0 && strokesPainted) strokesPainted();
    const float count = float(stroke.points.size());
    stroke.Taper(int32_t(count * set.strokeHeadLength), int32_t(count * set.strokeTailLength));
    const ImageRef* brush = size_t(set.brushStyle) < brushes.size() ? &brushes[size_t(set.brushStyle)] : nullptr;
    stroke.tip = brush && *brush ? &(*brush)->PixelMap() : nullptr;
}

void CSketchRenderer::ClearPaper(TVLStrokeContext& context) {
    const float white = parms.overBlack ? 0 : 1;
    context.SetPaperColor({white, white, white});
    context.ClearRect();
    if (!paper) return;
    TVLBlitter blitter;  // without alpha, or background strokes would stay behind the paper
    blitter.pixelCallback = [](uint32_t source, uint32_t) { return source & ~kOpaque; };
    TileImageIntoRect(output, paper->PixelMap(), output.Bounds(), 0, 0, blitter);
}

// ---- Between the outlines ----

void CSketchRenderer::Render() {
    TVLStrokeContext context;
    context.SetTarget(output);
    ClearPaper(context);
    SeedRandom(1);
    if (parms.autoDensity) {
        FillDarkestFirst(context);
    } else {
        FillRowByRow(context);
    }
}

// Any pixel may start a stroke, the darker the more likely. Rows come in a random order, so that no direction shows.
void CSketchRenderer::FillRowByRow(TVLStrokeContext& context) {
    std::vector<int32_t> order;
    for (size_t y = 0; y < rows.size(); ++y)
        if (rows[y].isUsable) order.push_back(int32_t(y));
    std::ranges::stable_sort(order, {}, [&](int32_t y) { return rows[size_t(y)].key; });

    SketchStroke stroke;
    bool isFlipped = false;
    for (size_t i = 0; i < order.size(); ++i) {
        const int32_t y = order[i];
        progress = float(i) / float(order.size());
        if (IsStopped()) return;
        StrokeTracer tracer(parms, source->PixelMap(), lights[ChooseLight(parms, lights.size())]->PixelMap(), nullptr);
        for (int32_t x = 0; x < output.width - 1; ++x) {
            tracer.isFlipped = isFlipped = !isFlipped;
            tracer.isBackground = tracer.IsBackgroundAt(x, y);
            const StrokeParms& set = tracer.isBackground ? parms.background : parms.foreground;
            const int32_t brightness = tracer.BrightnessAt(x, y);
            if (!MayStartStroke(brightness, tracer.isBackground) || RandomRange(0, 1) >= set.density) continue;
            if (RandomRange(0, 255) <= (parms.overBlack ? 255 - brightness : brightness)) continue;
            if (tracer.HeadingAt(x, y).IsNone()) continue;
            tracer.isCross = DrawsAcross(set, brightness);
            tracer.Trace(x, y, set, stroke);
            PaintFillStroke(stroke, set, tracer.isBackground, tracer.ColourAt(x, y), context);
        }
    }
}

// Each stroke starts where it is darkest, until all is covered.
void CSketchRenderer::FillDarkestFirst(TVLStrokeContext& context) {
    const TVLPixelMap& open = density->PixelMap();
    TVLStrokeContext marks;
    marks.SetTarget(open);
    marks.SetColor(0xFFFFFFFF);
    marks.SetQuality(0);

    SketchStroke stroke;
    bool isFlipped = false;
    const int64_t mostStrokes = int64_t(output.height) * (output.width - 1) * 2;
    int64_t painted = 0;
    for (Row* row = FirstRow(); row && painted < mostStrokes; row = FirstRow(), ++painted) {
        const auto used = std::ranges::count_if(rows, [](const Row& one) { return !one.isUsable; });
        progress = std::max(float(painted) / float(mostStrokes), float(used) / float(rows.size()));
        if (IsStopped()) return;

        const int32_t x = row->x, y = int32_t(row - rows.data());
        StrokeTracer tracer(parms, source->PixelMap(), lights[ChooseLight(parms, lights.size())]->PixelMap(), &open);
        tracer.isFlipped = isFlipped = !isFlipped;
        tracer.isBackground = tracer.IsBackgroundAt(x, y);
        const StrokeParms& set = tracer.isBackground ? parms.background : parms.foreground;
        const int32_t brightness = tracer.BrightnessAt(x, y);
        if (MayStartStroke(brightness, tracer.isBackground) && !tracer.HeadingAt(x, y).IsNone()) {
            tracer.isCross = DrawsAcross(set, brightness);
            tracer.Trace(x, y, set, stroke);
            PaintFillStroke(stroke, set, tracer.isBackground, tracer.ColourAt(x, y), context);
            MarkStroke(stroke, marks);
        }
        *open.At<uint32_t>(x, y) = 0xFFFFFFFF;
        UpdateRows(y, y);
    }
}

void CSketchRenderer::PaintFillStroke(SketchStroke& stroke, const StrokeParms& set, bool isBackground,
                                      uint32_t startColour, TVLStrokeContext& context) {
    stroke.colour = StrokeColour(set, startColour, parms.overBlack);
    if (isBackground) stroke.colour &= ~kOpaque;
    FinishStroke(stroke, set);
    PaintStroke(stroke, context, set);
}

// ---- The outlines ----

void CSketchRenderer::RenderStrokes() {
    SeedRandom(11);
    TVLStrokeContext context;
    context.SetTarget(output);
    const StrokeParms& set = parms.edge;
    const TVLPixelMap& edge = edges->PixelMap();
    const auto isOnEdge = [&](const SketchStroke::Point& point) {
        constexpr uint32_t kFaintest = 225;
        return point.x >= 0 && point.y >= 0 && point.x < float(edge.width) && point.y < float(edge.height) &&
               (*edge.At<uint32_t>(int32_t(point.x), int32_t(point.y)) & 255) <= kFaintest;
    };

    SketchStroke stroke;
    for (const std::vector<Vector3>& points : outlines) {
        const Outline outline(points);
        const float length = outline.Length();
        if (IsStopped()) return;
        constexpr float kLongest = 100'000;  // what stands close to the camera reaches far out of the picture
        if (!(length > 0) || std::isinf(length)) continue;

        const float share = std::min(kPointDistance * float(set.lineLength) / length, 1.0f);
        const int32_t steps = std::max(int32_t(std::lround(share * length / kPointDistance)), 1);
        // Small shapes have finer lines: an eye, a nostril.
        const float radius = set.maxRadius * std::min(float(steps) / float(std::max(set.lineLength, 1)), 1.0f);
        for (int32_t tries = int32_t(std::clamp(length, 1.0f, kLongest)); tries > 0; --tries) {
            if (RandomRange(0, 1) > set.density) continue;
            const float start = float(RandomRange(0, 1 - share));
            const SketchStroke::Point from = outline.At(start);
            if (!isOnEdge(from)) continue;

            stroke.points.clear();
            SketchStroke::Point drift;
            for (int32_t i = 0; i <= steps; ++i) {
                const SketchStroke::Point place = outline.At(std::min(start + share * float(i) / float(steps), 1.0f));
                stroke.points.push_back({place.x + drift.x, place.y + drift.y, radius});
                if (!isOnEdge(place)) break;
                if (set.lineRandomness <= 0) continue;
                drift.x += float(RandomRange(-set.lineRandomness, set.lineRandomness));
                drift.y += float(RandomRange(-set.lineRandomness, set.lineRandomness));
            }
            const uint32_t shaded = *source->PixelMap().At<uint32_t>(int32_t(from.x), int32_t(from.y));
            stroke.colour = StrokeColour(set, shaded, parms.overBlack);
            FinishStroke(stroke, set);
            PaintStroke(stroke, context, set);
        }
    }
}
