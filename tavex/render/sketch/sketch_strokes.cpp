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
    void Wander(float most) {
        if (most <= 0) return;
        x += float(RandomRange(-most, most));
        y += float(RandomRange(-most, most));
    }
};

// By bgStyle, at a place in a picture of this size. Others than 1 to 9: no strokes.
Heading BackgroundStyleDirection(int32_t style, int32_t width, int32_t height, int32_t x, int32_t y) {
    const auto way = [](int32_t dx, int32_t dy) { return Heading{float(dx), float(dy)}; };
    switch (style) {
        case 1: return {0, 1};
        case 2: return {1, 1};
        case 3: return {1, 0};
        case 4: return {1, -1};
        case 5: return way(width / 2 - x, height / 2 - y);
        case 6: return way(x - width / 2, y - height / 2);
        case 7: return way(width / 2 - x, height - y);
        case 8: return way(width - x, height - y);
        case 9: return way(x - width, height - y);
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
    SketchStroke::Point EvaluatePolylineAt(float share) const {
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

// Follows the surface, or the direction of the background, from one pixel on.
class CSketchRenderer::StrokeTracer {
  public:
    StrokeTracer(const IllustrationParms& parms, const TVLPixelMap& source, const TVLPixelMap& light,
                 const TVLPixelMap* density)
        : parms(parms), source(source), light(light), density(density) {}

    bool isBackground = false;  // of the stroke
    bool isFlipped = false;     // it runs the other way
    bool isCross = false;       // it runs across

    bool IsBackgroundAt(int32_t x, int32_t y) const { return (*light.At<uint32_t>(x, y) & 0xFFFF00) == 0; }
    uint32_t ColourAt(int32_t x, int32_t y) const { return *source.At<uint32_t>(x, y); }
    const StrokeParms& Set() const { return isBackground ? parms.background : parms.foreground; }
    int32_t BrightnessAt(int32_t x, int32_t y, bool isStart) const {
        if (!density) return isStart ? Brightness(ColourAt(x, y), kLessGreen) : Brightness(ColourAt(x, y));
        const int32_t value = int32_t(*density->At<uint32_t>(x, y) & 255);
        return parms.overBlack ? 255 - value : value;
    }
    Heading HeadingAt(int32_t x, int32_t y) const {
        const uint32_t pixel = *light.At<uint32_t>(x, y);
        const Heading heading = isBackground
                                    ? BackgroundStyleDirection(parms.bgStyle, source.width - 1, source.height, x, y)
                                    : Heading{float(pixel >> 8 & 255) - 128, float(pixel >> 16 & 255) - 128};
        return isFlipped ? -heading : heading;
    }

    void Trace(int32_t startX, int32_t startY, SketchStroke& stroke) const {
        const StrokeParms& set = Set();
        const Heading first = HeadingAt(startX, startY);
        const uint32_t startColour = ColourAt(startX, startY);
        const float sameWay = float(set.totalNormCutOff), smooth = float(parms.normalSegCutOff);
        float x = float(startX), y = float(startY), radius = RadiusAt(BrightnessAt(startX, startY, true), set);
        Heading last = first, drift;
        stroke.points = {{x, y, radius}};
        for (int32_t i = 0; i < set.lineLength && !last.IsNone(); ++i) {
            const Heading step = StepTowards(last);
            x += step.x + drift.x;
            y += step.y + drift.y;
            if (!(x >= 1 && x < float(source.width - 2) && y >= 1 && y < float(source.height - 1))) return;
            stroke.points.push_back({x, y, radius});

            const int32_t column = int32_t(x), row = int32_t(y), brightness = BrightnessAt(column, row, false);
            if (brightness < set.britenessLoSegCutOff || brightness > set.britenessSegCutOff ||
                (isCross && float(brightness) > set.crossHatch * 256) || IsBackgroundAt(column, row) != isBackground)
                return;
            drift.Wander(set.lineRandomness);
            const Heading heading = HeadingAt(column, row);
            if (heading.DiffersBy(last, smooth) || heading.DiffersBy(first, sameWay) ||
                ColoursDifferBy(ColourAt(column, row), startColour, set.colorSegCutOff))
                return;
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

bool CSketchRenderer::IsStopped() {
    if (!cancelled && shouldStop) cancelled = shouldStop();
    return cancelled;
}

void CSketchRenderer::CountStroke() {
    constexpr int32_t kStrokesBetweenCalls = 41;
    if (++strokes % kStrokesBetweenCalls == 0 && strokesPainted) strokesPainted();
}

const TVLPixelMap* CSketchRenderer::Tip(int32_t brushStyle) const {
    const size_t index = size_t(brushStyle);
    return index < brushes.size() && brushes[index] ? &brushes[index]->PixelMap() : nullptr;
}

void CSketchRenderer::FinishStroke(SketchStroke& stroke, const StrokeParms& set) const {
    const float count = float(stroke.points.size());
    stroke.Taper(int32_t(count * set.strokeHeadLength), int32_t(count * set.strokeTailLength));
    stroke.tip = Tip(set.brushStyle);
}

void CSketchRenderer::ClearPaper(TVLStrokeContext& context) {
    const float white = parms.overBlack ? 0 : 1;
    context.SetPaperColor({white, white, white});
    context.ClearRect();
    if (!paper) return;
    // Without alpha, or background strokes would stay behind the paper. White strokes need a dark one.
    TVLBlitter blitter;
    blitter.pixelCallback = parms.overBlack ? [](uint32_t source, uint32_t) { return ~source & ~kOpaque; }
                                            : [](uint32_t source, uint32_t) { return source & ~kOpaque; };
    TileImageIntoRect(output, paper->PixelMap(), output.Bounds(), 0, 0, blitter);
}

// ---- Between the outlines ----

void CSketchRenderer::Render() {
    TVLStrokeContext context;
    context.SetTarget(output);
    ClearPaper(context);
    SeedRandom(1);
    ComputeLightThresholds();
    strokes = 0;
    if (parms.autoDensity) {
        FillDarkestFirst(context);
    } else {
        FillRowByRow(context);
    }
}

void CSketchRenderer::ComputeLightThresholds() {
    constexpr float kNearlyNone = 0.000001f;
    const size_t count = std::min<size_t>(lights.size(), 3);
    const float first = parms.liteFactor1, both = first + parms.liteFactor2;
    const float sum = both + (count > 2 ? parms.liteFactor3 : 0);
    const bool hasShares = sum >= kNearlyNone;
    lightThresholds[0] = count < 2 ? 1 : hasShares ? first / sum : 1 / float(count);
    lightThresholds[1] = count < 3 ? 1 : hasShares ? both / sum : 2 / float(count);
}

const TVLPixelMap& CSketchRenderer::ChooseLight() const {
    const double drawn = RandomRange(0, 1);
    return lights[drawn <= lightThresholds[0] ? 0 : drawn <= lightThresholds[1] ? 1 : 2]->PixelMap();
}

// Any pixel may start a stroke, the darker the more likely; white strokes, the brighter. Rows come in a random order,
// so that no direction shows.
void CSketchRenderer::FillRowByRow(TVLStrokeContext& context) {
    SketchStroke stroke;
    bool isFlipped = false;
    int32_t done = 0;
    for (const SketchRow* row = usableRows.First(); row; row = RowTree::Next(*row)) {
        const int32_t y = row->y;
        progress = float(++done) / float(output.height);
        if (IsStopped()) return;
        StrokeTracer tracer(parms, source->PixelMap(), ChooseLight(), nullptr);
        for (int32_t x = 0; x < output.width - 1; ++x) {
            tracer.isFlipped = isFlipped = !isFlipped;
            tracer.isBackground = tracer.IsBackgroundAt(x, y);
            const int32_t brightness = tracer.BrightnessAt(x, y, true);
            if (!MayStartStroke(brightness, tracer.isBackground) || RandomRange(0, 1) >= tracer.Set().density) continue;
            if (RandomRange(0, 255) <= (parms.overBlack ? 255 - brightness : brightness)) continue;
            if (!tracer.HeadingAt(x, y).IsNone()) PaintFillStroke(stroke, tracer, x, y, context);
        }
    }
}

// Each stroke starts where its row is darkest, until all is covered.
void CSketchRenderer::FillDarkestFirst(TVLStrokeContext& context) {
    constexpr uint32_t kCovered = 0xFFFFFFFF;
    const TVLPixelMap& open = density->PixelMap();
    TVLStrokeContext marks;
    marks.SetTarget(open);

    SketchStroke stroke;
    bool isFlipped = false;
    const int64_t mostTurns = int64_t(output.height) * (output.width - 1) * 2;
    for (int64_t turn = 1; turn <= mostTurns && usableRows.First(); ++turn) {
        const float ofRows = 1 - float(usableRows.Count()) / float(output.height);
        progress = std::max(float(turn) / float(mostTurns), ofRows);
        if (IsStopped()) return;

        const int32_t x = usableRows.First()->x, y = usableRows.First()->y;
        StrokeTracer tracer(parms, source->PixelMap(), ChooseLight(), &open);
        tracer.isFlipped = isFlipped = !isFlipped;
        tracer.isBackground = tracer.IsBackgroundAt(x, y);
        if (MayStartStroke(tracer.BrightnessAt(x, y, true), tracer.isBackground) && !tracer.HeadingAt(x, y).IsNone()) {
            PaintFillStroke(stroke, tracer, x, y, context);
            MarkStroke(stroke, marks, tracer.Set().opacity);
        } else {
            *open.At<uint32_t>(x, y) = kCovered;
            UpdateRows(y, y);
        }
    }
}

void CSketchRenderer::PaintFillStroke(SketchStroke& stroke, StrokeTracer& tracer, int32_t x, int32_t y,
                                      TVLStrokeContext& context) {
    const StrokeParms& set = tracer.Set();
    tracer.isCross = DrawsAcross(set, tracer.BrightnessAt(x, y, true));
    stroke.colour = StrokeColour(set, tracer.ColourAt(x, y), parms.overBlack);
    if (tracer.isBackground) stroke.colour &= ~kOpaque;
    tracer.Trace(x, y, stroke);
    CountStroke();
    FinishStroke(stroke, set);
    PaintStroke(stroke, context, set);
}

// ---- The outlines ----

// Each lock of hair has outlines of its own, and all of them together would blacken it. So strokes go only where there
// is still room, on an edge with fewer than twice the strokes of one long outline nearby.
class CSketchRenderer::OutlineRoom {
  public:
    OutlineRoom(const TVLPixelMap& edge, const StrokeParms& set)
        : edge(edge),
          mostPoints(std::max(2 * set.density * float(set.lineLength) * kReach, 1.0f)),
          pointsNear(size_t(edge.width) * size_t(edge.height)) {}

    bool IsAt(const SketchStroke::Point& point) const {
        constexpr uint32_t kFaintest = 225;
        if (!(point.x >= 0 && point.y >= 0 && point.x < float(edge.width) && point.y < float(edge.height)))
            return false;
        const int32_t x = int32_t(point.x), y = int32_t(point.y);
        return (*edge.At<uint32_t>(x, y) >> 16 & 255) <= kFaintest && float(pointsNear[Index(x, y)]) < mostPoints;
    }
    void Fill(const SketchStroke& stroke) {
        for (const SketchStroke::Point& point : stroke.points) {
            const int32_t left = int32_t(point.x) - kReach / 2, top = int32_t(point.y) - kReach / 2;
            for (int32_t y = std::max(top, 0); y < std::min(top + kReach, edge.height); ++y)
                for (int32_t x = std::max(left, 0); x < std::min(left + kReach, edge.width); ++x)
                    ++pointsNear[Index(x, y)];
        }
    }

  private:
    static constexpr int32_t kReach = 5;  // pixels, with the point in the middle

    size_t Index(int32_t x, int32_t y) const { return size_t(y) * size_t(edge.width) + size_t(x); }

    const TVLPixelMap& edge;
    float mostPoints;
    std::vector<int32_t> pointsNear;  // by pixel
};

void CSketchRenderer::RenderStrokes() {
    SeedRandom(11);
    strokes = 0;
    TVLStrokeContext context;
    context.SetTarget(output);
    const auto isNear = [&](const Vector3& point) {
        return (point.x >= 0 && point.x <= float(output.width - 1)) ||
               (point.y >= 0 && point.y <= float(output.height));
    };
    OutlineRoom room(edges->PixelMap(), parms.edge);
    for (const std::vector<Vector3>& points : outlines) {
        if (points.size() < 2 || std::ranges::none_of(points, isNear)) continue;
        if (IsStopped()) return;
        StrokeOutline(points, room, context);
    }
}

// Strokes start anywhere on it, and end where it is hidden or has no more room.
void CSketchRenderer::StrokeOutline(const std::vector<Vector3>& points, OutlineRoom& room, TVLStrokeContext& context) {
    constexpr float kLongest = 100'000;  // what stands close to the camera reaches far out of the picture
    const StrokeParms& set = parms.edge;
    const Outline outline(points);
    const float length = outline.Length();
    if (!(length > 0) || std::isinf(length)) return;

    const float share = std::min(kPointDistance * float(set.lineLength) / length, 1.0f);
    // Each piece inks a whole pixel: as many as on a long outline would make a blot of an eye or a nostril.
    const int32_t steps = std::min(set.lineLength, std::max(int32_t(std::min(length, kLongest) / kPointDistance), 1));
    SketchStroke stroke;
    for (int32_t tries = int32_t(std::clamp(length, 1.0f, kLongest)); tries > 0; --tries) {
        if (RandomRange(0, 1) > set.density) continue;
        CountStroke();
        const float start = float(RandomRange(0, 1 - share));
        const SketchStroke::Point from = outline.EvaluatePolylineAt(start);
        if (!room.IsAt(from)) continue;

        stroke.colour =
            StrokeColour(set, *source->PixelMap().At<uint32_t>(int32_t(from.x), int32_t(from.y)), parms.overBlack);
        stroke.points = {{from.x, from.y, set.maxRadius}};
        Heading drift;
        for (int32_t i = 1; i <= steps; ++i) {
            drift.Wander(set.lineRandomness);
            const auto place = outline.EvaluatePolylineAt(std::min(start + share * float(i) / float(steps), 1.0f));
            stroke.points.push_back({place.x + drift.x, place.y + drift.y, set.maxRadius});
            if (!room.IsAt(place)) break;
        }
        FinishStroke(stroke, set);
        PaintStroke(stroke, context, set);
        room.Fill(stroke);
        if (IsStopped()) return;
    }
}
