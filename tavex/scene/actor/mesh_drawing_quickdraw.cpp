// Draws a mesh without the render context of a view: the image renderer gets what has surfaces, lines are drawn here.

#include "macshim/quickdraw/colour_state.h"
#include "macshim/quickdraw/lines.h"
#include "macshim/quickdraw/patterns.h"
#include "platform/ui.h"
#include "tavex/base/arrays.h"
#include "tavex/base/offscreen_image.h"
#include "tavex/base/safe_numbers.h"
#include "tavex/render/context/mesh_edges.h"
#include "tavex/render/context/render_context.h"
#include "tavex/render/image/image_renderer.h"
#include "tavex/render/lines/line_renderer.h"
#include "tavex/scene/actor/actor.h"
#include "tavex/scene/actor/outlines.h"
#include "tavex/scene/actor/screen_cover.h"
#include "tavex/scene/actor/view_drawing.h"
#include "tavex/scene/geometry/material.h"
#include "tavex/scene/globals.h"
#include "tavex/scene/props/camera.h"
#include "tavex/scene/universe/universe.h"

bool actor::NeedsBumpFrames() {
    if (gShadowPass || !gCustomRendered || !gSceneRenderer || !gSceneRenderer->useBump || !geometry->texture)
        return false;
    const MaterialRecord* material = MaterialList();
    while (material && material->bumpIndex < 2) material = material->next;
    return material;
}

// ---- To the renderer of final images ----

// Normals and texture directions of the vertices. On seams the normals are those of the whole skin and the directions
// those of the neighbour, or the seam would show.
bool actor::MakeVertexNormals(GeomMesh* mesh, GeomDisplayMesh* display) {
    vertexNormals = nullptr;
    vertexFrames = nullptr;
    if (!gCustomRendered || gAnimationPlaying) return true;

    if (display->elemBasis) vertexFrames = std::make_shared<std::vector<TextureBasis>>(mesh->numbVerts);
    Vector3* normals = nullptr;
    if (!GeomVertexNormalsAndBasis(mesh, display->faceNormals, &normals, display->elemBasis,
                                   vertexFrames ? vertexFrames->data() : nullptr))
        return false;
    vertexNormals = std::make_shared<std::vector<Vector3>>(normals, normals + mesh->numbVerts);
    FreeArray(normals);
    FreeArray(std::exchange(display->elemBasis, nullptr));
    if (gBoxesAlways || !IsBendingOn()) return true;

    for (int slot = 0; slot < weldCount; ++slot) {
        const actor* other = weldedActors[slot];
        if (!other || other->HasFlag(kActorOff) || !other->vertexNormals) continue;
        for (size_t i = 0; i < weldMaps[slot].size(); ++i) {
            const int32_t m = weldMaps[slot][i];
            if (m < 0) continue;
            Vector3& theirs = (*other->vertexNormals)[m];
            (*vertexNormals)[i] = theirs = Normalized((*vertexNormals)[i] + theirs);
            if (vertexFrames && other->vertexFrames) (*vertexFrames)[i] = (*other->vertexFrames)[m];
        }
    }
    return true;
}

void actor::HandToImageRenderer(GeomMesh* mesh, GeomDisplayMesh* display) {
    if (!gSceneRenderer || !MakeVertexNormals(mesh, display)) return;
    gSceneRenderer->AddMesh({.mesh = mesh,
                             .vertices = display->positions,
                             .vertexW = display->vertexValues,
                             .vertexPositions = display->positions2,
                             .faceNormals = display->faceNormals,
                             .backFaceFlags = display->faceAway,
                             .materials = MaterialList(),
                             .vertexNormals = vertexNormals,
                             .bumpFrames = vertexFrames,
                             // From below, the floor hides nobody; to lights it is like all else.
                             .isFloor = !gShadowPass && HasBaseName("GROUND")});
}

// ---- As lines ----

namespace {

// The selection has the accent of the interface: red, green and blue mean axes.
constexpr Vector3 kOverlayColour = {0.31f, 0.765f, 0.816f}, kGhostColour = {0.9f, 0.9f, 0.9f};
constexpr Vector3 kOriginMarkerColour = {0.9f, 0, 0}, kEndMarkerColour = {0, 0.9f, 0};
constexpr int16_t kSrcXor = 2;

// Where a projected vertex lies on the screen. Nothing behind the eye.
std::optional<Point> PixelOf(const GeomDisplayMesh& display, int vertex) {
    const Vector3& position = display.positions[vertex];
    const float w = display.vertexValues[vertex];
    if (w >= -0.00001f && w != 1) return std::nullopt;
    const auto inRange = [](float value) { return int16_t(ToInt(std::clamp(value, -10000.0f, 20000.0f))); };
    return Point{inRange(position.y / w), inRange(position.x / w)};
}

// The actor's colour fades to that of the background from the nearest to the farthest point of the scene.
Vector3 FadedColour(const actor& object, float depth) {
    const Vector3 colour = ColourFloats(object.colour), background = ColourFloats(gBackgroundColor);
    const float range = gDepthMax - gDepthMin, t = (gDepthMax - depth) / (range < 0.000001f ? 1 : range);
    const float share = t > 1 ? 0.1f : t < 0 ? 1 : 1 - t;
    return background + (colour - background) * share;
}

RGBColor ToToolboxColour(const Vector3& colour) {
    const auto channel = [](float value) { return uint16_t(ToInt(std::clamp(value * 65536, 0.0f, 65535.0f))); };
    return {channel(colour.x), channel(colour.y), channel(colour.z)};
}

// Draws with the line renderer of the view, or with the pen of the port while there is none or Control is held.
class EdgePen {
  public:
    EdgePen(const actor& object, bool inverts) {
        // What is marked stays so while shortcuts are typed.
        if (gCurrentRenderContext && (gOverlayDraw || !host::LastInput().IsDown(host::VK_CONTROL))) {
            lines = gCurrentRenderContext->LineRenderer();
            lines->SetOpacity(256);
            gCurrentRenderContext->SetZEnabled(false);
            return;
        }
        const RGBColor background = gPrinting ? RGBColor{65535, 65535, 65535} : gBackgroundColor;
        PenNormal();
        if (inverts) PenMode(kSrcXor);
        RGBBackColor(&background);
        SetColour(ColourFloats(object.colour));
    }
    ~EdgePen() {
        if (lines) {
            gCurrentRenderContext->SetZEnabled(true);
            return;
        }
        constexpr RGBColor black = {}, white = {65535, 65535, 65535};
        PenNormal();
        RGBBackColor(&white);
        RGBForeColor(&black);
    }

    void SetColour(const Vector3& colour) {
        if (lines) {
            lines->color = LineColour(colour);
        } else {
            const RGBColor toolboxColour = ToToolboxColour(colour);
            RGBForeColor(&toolboxColour);
        }
    }

    void DrawLine(Point from, Point to) {
        if (lines) {
            lines->DrawSmoothLine(from.h, from.v, to.h, to.v);
            if (isBold) DrawBeside(from, to);
            return;
        }
        MoveTo(from.h, from.v);
        LineTo(to.h, to.v);
    }

    bool isBold = false;  // two pixels wide

  private:
    void DrawBeside(Point from, Point to) {
        const bool isFlat = std::abs(to.h - from.h) > std::abs(to.v - from.v);
        const int right = !isFlat, down = isFlat;
        lines->DrawSmoothLine(from.h + right, from.v + down, to.h + right, to.v + down);
    }

    TVLLineRenderer* lines = nullptr;
};

}  // namespace

void actor::DrawEdges(GeomMesh* mesh, GeomDisplayMesh* display) {
    const bool isMarker = mesh == markerGeometry.get();
    EdgePen pen(*this, isMarker || (gOverlayDraw && ShowsAids()));
    pen.isBold = gOverlayDraw && !isMarker;
    if (isMarker)
        pen.SetColour(display == endMarkerMesh.get() ? kEndMarkerColour : kOriginMarkerColour);
    else
        pen.SetColour(HasFlag(kActorGhost) ? kGhostColour : gOverlayDraw ? kOverlayColour : ColourFloats(colour));

    // Projected depths are moved against those of the camera, which the range is given in, and count in its scale.
    camera* eye = scene->currentCamera;
    const float toCameraDepth = (eye->IsPerspective() ? 1.1f : 0) + (eye->FocalFactor() != 0 ? 1 : 0);
    const bool fades = gDepthCue && !isMarker && !gOverlayDraw;
    std::optional<ScreenCover> cover;
    if (gOverlayDraw && !isMarker) cover.emplace(*mesh, *display, scene->drawnWidth, scene->drawnHeight);
    CLineMask* mask = gUseOffscreen && scene->drawingBuffer && scene->drawingBuffer->HasLineMask()
                          ? &scene->drawingBuffer->LineMask()
                          : nullptr;
    const auto drawLine = [&](Point from, Point to) {
        pen.DrawLine(from, to);
        if (!mask) return;
        mask->MoveTo(from.h, from.v);
        mask->LineTo(to.h, to.v);
    };
    const auto draw = [&](int start, int end, bool isLine = false) {
        const std::optional<Point> from = PixelOf(*display, start), to = PixelOf(*display, end);
        if (!from || !to) return;
        if (cover) {
            const auto place = [](Point p) { return Vector3{float(p.h), float(p.v), 0}; };
            // Lines that are drawn on a surface, as the floor has, are no rim of it.
            for (const auto& [a, b] :
                 isLine ? cover->AtRim(place(*from), place(*to), 0) : cover->AtRim(place(*from), place(*to)))
                drawLine({int16_t(a.y), int16_t(a.x)}, {int16_t(b.y), int16_t(b.x)});
            return;
        }
        const float depth = std::max(display->positions[start].z, display->positions[end].z);
        if (fades) pen.SetColour(FadedColour(*this, (depth + toCameraDepth) * eye->GetScaleMatrix()[10]));
        drawLine(*from, *to);
    };

    // The outline of the whole figure has no lines where its parts meet; that of a selected part goes all around.
    if (!isMarker && !gOverlayDraw && DisplayMode() != kWireframe) {
        const TVLEdgeTable& table = *display->edgeTable;
        for (int i = 0; i < int(table.edges.Count()); ++i)
            if (IsOutlineEdge(table, i, display->faceAway)) draw(table.edges[i].vertex0, table.edges[i].vertex1);
        return;
    }
    gOverlayDraw ? MarkVisibleEdges2(mesh, display) : ClearEdgeFlags(display);
    for (DisplayEdge& edge : display->Edges()) {
        if (edge.marks & 1 || mesh->elems[edge.element].kind == kPointElement) continue;
        edge.marks |= 1;
        if (edge.opposite) edge.opposite->marks |= 1;
        draw(edge.startVertex, edge.endVertex, mesh->elems[edge.element].kind == kLineElement);
    }
}

namespace {

// The image renderer paints its surfaces when it has the whole scene. Lines have to wait for them, or be covered.
struct WaitingLines {
    actor* object;
    GeomMesh* mesh;
    GeomDisplayMesh* display;
};
std::vector<WaitingLines> gWaitingLines;

}  // namespace

void actor::DrawMeshWithoutContext(GeomMesh* mesh, GeomDisplayMesh* display, bool full) {
    if (display->numbEdges == 0) return;
    const int style = DisplayMode();
    const bool hasSurface = gCustomRendered || (style != kWireframe && style != kEdgesOnly);
    if (full && !gOverlayDraw && hasSurface) {
        const Restoring posed(mesh->verts, display->positions);
        HandToImageRenderer(mesh, display);
        if (gCustomRendered || style != kSketchShaded) return;
    }
    if (gCurrentRenderContext || gOverlayDraw)
        DrawEdges(mesh, display);
    else if (!gCustomRendered)
        gWaitingLines.push_back({this, mesh, display});
}

void actor::FinishWithoutContext(CUniverse* scene) {
    if (gSceneRenderer) {
        const Restoring drawn(gSceneRenderer->scene, scene);
        gSceneRenderer->Render();
    }
    for (const WaitingLines& lines : std::exchange(gWaitingLines, {}))
        lines.object->DrawEdges(lines.mesh, lines.display);
}

int gSketchStroke = 4;

// Asking the host anew for each mesh would slow the view down.
void ChooseSketchStroke() {
    constexpr int kStrokes[] = {4, 1, 2, 3};
    const host::InputState keys = host::LastInput();
    for (int key = 0; keys.IsDown(host::VK_SHIFT) && key < 4; ++key)
        if (keys.IsDown('1' + key)) gSketchStroke = kStrokes[key];
}
