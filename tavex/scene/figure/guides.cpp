// Drawing aids over a figure: a box of its canonical height, a ladder of head heights, bars at hip and shoulders, and
// where the parallel lines of the box meet in the picture.

#include "tavex/base/vectors_and_matrices.h"
#include "tavex/render/context/render_context.h"
#include "tavex/render/lines/line_renderer.h"
#include "tavex/scene/actor/actor.h"
#include "tavex/scene/actor/view_drawing.h"
#include "tavex/scene/figure/figure.h"
#include "tavex/scene/globals.h"
#include "tavex/scene/universe/universe.h"

namespace {

constexpr float kBoxHalfWidth = 0.1f, kBoxHalfDepth = 0.15f;
constexpr uint32_t kDashes = 4;

// One head, in the figure's units, for each height in heads. Box and ladder differ a little.
struct HeadHeight {
    float heads, box, ladder;
};
constexpr HeadHeight kHeadHeights[] = {
    {4, 0.058333274f, 0.058333274f}, {5, 0.063194424f, 0.063194424f}, {6, 0.068055488f, 0.06805549f},
    {7, 0.072916634f, 0.072916634f}, {7.5f, 0.0875f, 0.08225f},       {8, 0.0875f, 0.08495145f},
};

HeadHeight HeadHeightFor(float heads) {
    for (const HeadHeight& row : kHeadHeights) {
        if (row.heads == heads) return row;
    }
    return {heads, 0.0875f, 0.0875f};
}

void AddSquare(FigureGuide& guide, float halfWidth, float y, float halfDepth) {
    const int first = int(guide.points.size());
    for (const Vector3& corner : {Vector3{-halfWidth, y, halfDepth},
                                  {halfWidth, y, halfDepth},
                                  {halfWidth, y, -halfDepth},
                                  {-halfWidth, y, -halfDepth}}) {
        guide.points.push_back(corner);
    }
    for (int i = 0; i < 4; ++i) guide.lines.push_back({first + i, first + (i + 1) % 4});
}

struct ProjectedPoint {
    Vector3 position;
    bool isVisible = false;
};

std::vector<ProjectedPoint> Projected(const FigureGuide& guide, const Matrix4& toPixels) {
    std::vector<ProjectedPoint> projected(guide.points.size());
    for (size_t i = 0; i < projected.size(); ++i) {
        Vector3& point = projected[i].position;
        float w = 1;
        MatrixTransformPointsW(&guide.points[i], &point, &w, 1, toPixels);
        projected[i].isVisible = w < -0.00001f || w == 1;  // before the eye, or without perspective
        if (w < 0) point = {point.x / w, point.y / w, 0};
    }
    return projected;
}

// Lines lie before everything else.
class GuidePen {
  public:
    GuidePen() : lines(*gCurrentRenderContext->LineRenderer()), color(lines.color), dashMask(lines.dashMask) {}
    ~GuidePen() {
        lines.color = color;
        lines.dashMask = dashMask;
    }

    void Use(uint32_t newColor, uint32_t newDashes) {
        lines.color = newColor;
        lines.dashMask = newDashes;
    }
    void Line(const Vector3& from, const Vector3& to) { lines.DrawLine({from.x, from.y, 1}, {to.x, to.y, 1}); }
    void Draw(const FigureGuide& guide, const Matrix4& toPixels, size_t firstLine = 0) {
        const std::vector<ProjectedPoint> points = Projected(guide, toPixels);
        for (size_t i = firstLine; i < guide.lines.size(); ++i) {
            const ProjectedPoint &from = points[guide.lines[i][0]], &to = points[guide.lines[i][1]];
            if (from.isVisible && to.isVisible) Line(from.position, to.position);
        }
    }

  private:
    TVLLineRenderer& lines;
    const uint32_t color, dashMask;
};

// Black on light backgrounds, white on dark ones.
uint32_t ContrastColour() {
    const int brightness = gBackgroundColor.red * 3 + gBackgroundColor.green * 6 + gBackgroundColor.blue;
    return brightness > 5 * 65535 ? 0x000000 : 0xFFFFFF;
}

// Two parallel edges of the box, each by its corners.
struct EdgePair {
    int a, b, c, d;
};
constexpr EdgePair kDepthEdges[] = {{3, 7, 2, 6}, {0, 4, 1, 5}};
constexpr EdgePair kWidthEdges[] = {{3, 2, 7, 6}, {0, 1, 4, 5}};
constexpr EdgePair kHeightEdges[] = {{0, 3, 1, 2}, {4, 7, 5, 6}};

std::optional<Vector3> VanishingPoint(const std::vector<ProjectedPoint>& box, const EdgePair& edges) {
    Vector3 point;
    const bool meet = LineIntersect2D(box[edges.a].position, box[edges.b].position, box[edges.c].position,
                                      box[edges.d].position, point.x, point.y);
    return meet ? std::optional(point) : std::nullopt;
}

}  // namespace

void figure::BuildCanonBox() {
    canonBox = {};
    const float height = HeadHeightFor(canonType).box * canonType;
    for (const float depth : {kBoxHalfDepth, -kBoxHalfDepth}) {
        for (const Vector3& corner : {Vector3{-kBoxHalfWidth, 0, depth},
                                      {kBoxHalfWidth, 0, depth},
                                      {kBoxHalfWidth, height, depth},
                                      {-kBoxHalfWidth, height, depth}}) {
            canonBox.points.push_back(corner);
        }
    }
    // The upright edges come first: they stay away when only the vanishing lines are shown.
    canonBox.lines = {{0, 3}, {1, 2}, {5, 6}, {4, 7}, {3, 7}, {7, 6}, {6, 2}, {2, 3}, {4, 5}, {5, 1}, {1, 0}, {0, 4}};
}

void figure::BuildCanonScale() {
    canonScale = {};
    const float head = HeadHeightFor(canonType).ladder;
    const float halfWidth = head * (canonType == 9 ? 1.3333f : canonType > 7.5f ? 1.16666f : 1);
    const bool hasHalfHead = canonType == 7.5f || canonType == 8.5f;

    float y = 0, left = canonType;
    AddSquare(canonScale, halfWidth, y, 0.75f * head);
    if (hasHalfHead) {
        AddSquare(canonScale, halfWidth, y += head / 2, 0.75f * head);
        left -= 0.5f;
    }
    for (; left > 0; --left) AddSquare(canonScale, halfWidth, y += head, 0.75f * head);
}

void figure::DrawGuides() {
    if (!scene || !root || !gCurrentRenderContext || !ShowsAids()) return;
    const SceneDisplaySettings& shown = scene->display;
    const bool showsBox = shown.canonGuide || shown.vanishingLines || shown.horizon;
    if (!showsBox && !shown.headGuides && !shown.hipShoulder) return;

    // The guides stand on the ground below the hip.
    actor* hip = PartNamed("hip");
    const actor* anchor = hip ? hip : root.Get();
    const Vector3 place = MatrixTransformPoint(anchor->origin, anchor->displayMatrix);
    Matrix4 toPixels;
    MatrixTranslateBy(root->scaleMatrix, place.x, 0, place.z, toPixels);
    MatrixMultiply(toPixels, gViewMatrix, toPixels);

    GuidePen pen;
    pen.Use(ContrastColour(), kDashes);
    if (shown.canonGuide) {
        pen.Draw(canonBox, toPixels);
    } else if (shown.vanishingLines) {
        pen.Draw(canonBox, toPixels, 4);
    }
    if (shown.headGuides) pen.Draw(canonScale, toPixels);
    if (shown.hipShoulder) {
        for (const actor* part : {hip, PartNamed("chest")}) {
            if (!part || !part->geometry) continue;
            Vector3 minimum, maximum, centre;
            GeomBounds(part->geometry, &minimum, &maximum, &centre);
            FigureGuide bar;
            AddSquare(bar, 0.1f, maximum.y, 0.03f);
            Matrix4 partToPixels;
            MatrixMultiply(part->displayMatrix, gViewMatrix, partToPixels);
            pen.Draw(bar, partToPixels);
        }
    }
    if (!shown.vanishingLines && !shown.horizon) return;

    const std::vector<ProjectedPoint> box = Projected(canonBox, toPixels);
    if (!std::all_of(box.begin(), box.end(), [](const ProjectedPoint& corner) { return corner.isVisible; })) return;

    const auto findPoint = [&](std::span<const EdgePair> pairs) {
        std::optional<Vector3> found;
        for (const EdgePair& edges : pairs) {
            const std::optional<Vector3> point = VanishingPoint(box, edges);
            if (!point) continue;
            found = point;
            if (!shown.vanishingLines) continue;
            for (const auto& [from, to] : {std::pair{edges.a, edges.b}, {edges.c, edges.d}}) {
                const Vector3 &start = box[from].position, &end = box[to].position;
                pen.Line(*point, std::abs(start.x - point->x) > std::abs(end.x - point->x) ? start : end);
            }
        }
        return found;
    };
    pen.Use(0x005D00, 0);
    const std::optional<Vector3> depth = findPoint(kDepthEdges), width = findPoint(kWidthEdges);
    if (shown.vanishingLines) findPoint(kHeightEdges);
    if (!shown.horizon || (!depth && !width)) return;

    pen.Use(0x4E4E0F, 0);
    constexpr float kFar = 10000;
    const Vector3 from = depth ? *depth : *width;
    const Vector3 way = depth && width ? *width - *depth : Vector3{1, 0, 0};
    if (std::abs(way.x) >= std::abs(way.y)) {
        const float slope = way.x != 0 ? way.y / way.x : 0;
        pen.Line({0, from.y - from.x * slope, 0}, {kFar, from.y + (kFar - from.x) * slope, 0});
    } else {
        const float slope = way.x / way.y;
        pen.Line({from.x - from.y * slope, 0, 0}, {from.x + (kFar - from.y) * slope, kFar, 0});
    }
}
