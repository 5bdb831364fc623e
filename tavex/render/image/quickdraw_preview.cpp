#include "tavex/render/image/quickdraw_preview.h"

#include "macshim/quickdraw/quickdraw.h"
#include "tavex/base/offscreen_image.h"
#include "tavex/base/safe_numbers.h"
#include "tavex/scene/actor/actor.h"
#include "tavex/scene/geometry/material.h"
#include "tavex/scene/geometry/mesh.h"
#include "tavex/scene/globals.h"
#include "tavex/scene/universe/universe.h"

namespace {

struct SortedPolygon {
    float depth = 0;       // of its nearest corner; larger is nearer
    float firstDepth = 0;  // of its first corner, by which it fades
    const ImageMesh* source = nullptr;
    int element = 0;
};

constexpr RGBColor kWhite = {0xFFFF, 0xFFFF, 0xFFFF};

class PolygonPreview {
  public:
    PolygonPreview(std::span<const ImageMesh> meshes, int style, bool hasPicture, CLineMask* mask)
        : style(style), paper(gPrinting && !hasPicture ? kWhite : gBackgroundColor), mask(mask) {
        for (const ImageMesh& source : meshes) {
            for (int i = 0; i < source.mesh->numbElems; ++i) {
                const GeomElement& element = source.mesh->elems[i];
                if (element.count < 2 || element.IsHidden() || (source.backFaceFlags && source.backFaceFlags[i]))
                    continue;
                const std::span<const int32_t> corners = source.mesh->Corners(element);
                if (!std::all_of(corners.begin(), corners.end(), [&](int32_t c) { return IsInFront(source, c); }))
                    continue;  // nor does it count for the range that fades
                SortedPolygon polygon{-1e5f, source.vertices[corners[0]].z, &source, i};
                for (const int32_t corner : corners) {
                    polygon.depth = std::max(polygon.depth, source.vertices[corner].z);
                }
                polygons.push_back(polygon);
            }
        }
        std::stable_sort(polygons.begin(), polygons.end(),
                         [](const SortedPolygon& a, const SortedPolygon& b) { return a.depth < b.depth; });
        // Of those at one depth the first comes first, then the others from the last on.
        for (auto first = polygons.begin(); first != polygons.end();) {
            const auto isDeeper = [&](const SortedPolygon& other) { return other.depth > first->depth; };
            const auto end = std::find_if(first, polygons.end(), isDeeper);
            std::reverse(first + 1, end);
            first = end;
        }
    }

    void Draw() {
        for (const SortedPolygon& polygon : polygons) DrawPolygonQD(polygon);
    }

  private:
    void DrawPolygonQD(const SortedPolygon& polygon) const {
        PolyHandle outline = Outline(polygon);
        if (!outline) return;
        Fill(polygon, outline);
        KillPoly(outline);
    }

    static bool IsInFront(const ImageMesh& source, int32_t corner) {
        constexpr float kNearestW = -0.01f;
        return source.vertexW[corner] < kNearestW || source.vertexW[corner] == 1;
    }

    // Null without memory.
    PolyHandle Outline(const SortedPolygon& polygon) const {
        const ImageMesh& source = *polygon.source;
        const GeomElement& element = source.mesh->elems[polygon.element];
        const std::span<const int32_t> corners = source.mesh->Corners(element);
        const auto point = [&](int32_t corner) {
            const Vector3 place = source.vertices[corner] * (1 / source.vertexW[corner]);
            const auto inRange = [](float value) { return int16_t(ToInt(std::clamp(value, -10000.0f, 20000.0f))); };
            return Point{.v = inRange(place.y), .h = inRange(place.x)};
        };
        PolyHandle outline = OpenPoly();
        const Point first = point(corners[0]);
        const auto lineTo = [&](Point to) {
            LineTo(to.h, to.v);
            if (mask) mask->LineTo(to.h, to.v);
        };
        MoveTo(first.h, first.v);
        if (mask) mask->MoveTo(first.h, first.v);
        for (const int32_t corner : corners.subspan(1)) lineTo(point(corner));
        if (element.kind != kLineElement) lineTo(first);
        ClosePoly();
        return outline;
    }

    void Fill(const SortedPolygon& polygon, PolyHandle outline) const {
        const bool isLine = polygon.source->mesh->elems[polygon.element].kind == kLineElement;
        const RGBColor colour =
            Cued(isLine || style == kHiddenLine ? gForegroundColor : SurfaceColour(polygon), polygon);
        RGBBackColor(&paper);
        RGBForeColor(style == kSilhouette ? &gForegroundColor : &colour);
        switch (style) {
            case kHiddenLine:
            case kShadedOutline:
                if (!isLine) ErasePoly(outline);
                FramePoly(outline);
                break;
            case kSmoothLined:
            case kFlatLined: {
                if (!isLine) PaintPoly(outline);
                const auto darker = [](uint16_t channel) { return uint16_t(channel * 0.6f); };
                const RGBColor edge = {darker(colour.red), darker(colour.green), darker(colour.blue)};
                RGBForeColor(&edge);
                FramePoly(outline);
                break;
            }
            default: isLine ? FramePoly(outline) : PaintPoly(outline); break;
        }
    }

    // The actor's first material in the light of a lamp at the eye. Most have no ambient colour: with that alone the
    // figure would be a dark cut-out.
    static RGBColor SurfaceColour(const SortedPolygon& polygon) {
        static const MaterialRecord kDefault = {};
        const ImageMesh& source = *polygon.source;
        const MaterialRecord& material = source.materials ? *source.materials : kDefault;
        const float facing = source.faceNormals ? std::abs(source.faceNormals[polygon.element].z) : 1;
        const auto channel = [&](int i) {
            const float colour =
                material.KaColor[i] * material.KaColor[3] + material.KdColor[i] * material.KdColor[3] * facing;
            return uint16_t(ToInt(std::clamp(colour, 0.0f, 1.0f) * 65535));
        };
        return {channel(0), channel(1), channel(2)};
    }

    // Far polygons fade into the background.
    RGBColor Cued(const RGBColor& colour, const SortedPolygon& polygon) const {
        if (!gDepthCue) return colour;
        const float nearest = polygons.back().depth, range = std::max(nearest - polygons.front().depth, 0.00001f);
        const float weight = 1 - 0.9f * std::clamp((nearest - polygon.firstDepth) / range, 0.0f, 1.0f);
        const auto mixed = [weight](uint16_t back, uint16_t front) {
            return uint16_t(ToInt(back + weight * (front - back)));
        };
        return {mixed(gBackgroundColor.red, colour.red), mixed(gBackgroundColor.green, colour.green),
                mixed(gBackgroundColor.blue, colour.blue)};
    }

    const int style;
    const RGBColor paper;
    CLineMask* const mask;  // gets the outlines too; may be null
    std::vector<SortedPolygon> polygons;
};

}  // namespace

void DrawDepthTree(std::span<const ImageMesh> meshes, const CUniverse& scene) {
    const bool hasMask = gUseOffscreen && scene.drawingBuffer && scene.drawingBuffer->HasLineMask();
    PenNormal();
    PolygonPreview(meshes, gCustomRendered ? int(kShaded) : scene.displayStyle, scene.display.bgPicOn,
                   hasMask ? &scene.drawingBuffer->LineMask() : nullptr)
        .Draw();
    constexpr RGBColor kBlack = {};
    PenNormal();
    RGBForeColor(&kBlack);  // other colours would tint pictures copied into the port
    RGBBackColor(&kWhite);
}
