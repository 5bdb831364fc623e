// Draws a mesh of an actor in its display style, through the render context of the view.

#include "tavex/base/vectors_and_matrices.h"
#include "tavex/render/context/mesh_edges.h"
#include "tavex/render/context/render_context.h"
#include "tavex/render/context/triangle_list.h"
#include "tavex/render/lines/line_renderer.h"
#include "tavex/scene/actor/actor.h"
#include "tavex/scene/actor/outlines.h"
#include "tavex/scene/actor/view_drawing.h"
#include "tavex/scene/geometry/image_maps.h"
#include "tavex/scene/geometry/material.h"
#include "tavex/scene/globals.h"
#include "tavex/scene/props/camera.h"
#include "tavex/scene/props/light.h"
#include "tavex/scene/universe/universe.h"

namespace {

constexpr float kBrightest = 255 / 256.0f;
constexpr Vector3 kHighlighted = {kBrightest, 0.1f, 0.1f}, kNotHighlighted = {0.2f, 0.2f, 0.2f};
constexpr Vector3 kOriginMarkerColour = {0.9f, 0, 0}, kEndMarkerColour = {0, 0.9f, 0};
constexpr Vector3 kSketchLineColour = {0.1f, 0.1f, 0.1f};

enum ShadeModes { kShadedOnce = 0, kColoursAsTheyAre = 2, kNotShaded = 4 };

// What the scene is drawn for.
enum DrawingPass { kNormalPass = 1, kActorPickPass = 2, kGroupPickPass = 3 };
// What a hit in an actor pick stands for when it is no material.
constexpr intptr_t kGroundShadowHit = 0x123456, kPlainHit = 0x654321;

// ---- What the styles are made of ----

enum class Light : uint8_t {
    None,     // the colour as it is
    Material  // shaded by the lights
};

struct StyleLook {
    Light light = Light::None;
    int contextMode = kModeFlat;
    bool glows = false;     // shines in the ambient colour of the material; else the ambient light falls on it
    bool filled = false;    // polygons are drawn
    bool lined = false;     // edges are drawn
    bool byFace = false;    // one colour for each polygon, from its normal
    bool outlined = false;  // only edges where the shape ends
};

// By number.
constexpr StyleLook kStyles[] = {
    {},
    {.lined = true},                                                                        // WIREFRAME
    {.lined = true, .outlined = true},                                                      // EDGESONLY
    {.filled = true, .byFace = true},                                                       // SILHOUETTE
    {.filled = true, .lined = true},                                                        // HIDLINE
    {.light = Light::Material, .contextMode = kModeSmooth, .glows = true, .filled = true},  // SHADED
    {.light = Light::Material, .contextMode = kModeWire, .filled = true},                   // SHADEDOUTLINE
    {.light = Light::Material,
     .contextMode = kModeCartoon,
     .filled = true,
     .lined = true,
     .outlined = true},                                                         // SKETCHSHADED
    {.light = Light::Material, .glows = true, .filled = true, .byFace = true},  // FLATSHADED
    {},
    {.light = Light::Material, .contextMode = kModeSmooth, .glows = true, .filled = true},  // TEXTURESHADED
    {.contextMode = kModeSmooth, .filled = true},
    {.contextMode = kModeSmooth, .filled = true},
    {.contextMode = kModeSmooth, .filled = true},
    {.light = Light::Material,
     .contextMode = kModeSmooth,
     .glows = true,
     .filled = true,
     .lined = true},                                                                           // SMOOTHLINED
    {.light = Light::Material, .glows = true, .filled = true, .lined = true, .byFace = true},  // FLATLINED
    {.light = Light::Material, .contextMode = kModeCartoon, .filled = true},                   // CARTOONNOLINE
};

bool IsSketchPass(int style) {
    return style >= kSketchLightPass && style <= kSketchTexturePass;
}

// Components times the fourth, as materials keep them.
Vector3 Scaled(const float colour[4]) {
    return Vector3{colour[0], colour[1], colour[2]} * colour[3];
}

Vector3 Limited(const Vector3& colour) {
    return {std::min(colour.x, kBrightest), std::min(colour.y, kBrightest), std::min(colour.z, kBrightest)};
}

// Normals as colours, as seen along the axes of a matrix.
std::vector<Vector3> ColorsFromNormals(const Vector3* normals, int count, const Matrix4& matrix) {
    Vector3 axes[3];
    for (int column = 0; column < 3; ++column)
        axes[column] = Normalized({matrix[column], matrix[4 + column], matrix[8 + column]}) * 0.5f;
    std::vector<Vector3> colours(count);
    for (int i = 0; i < count; ++i)
        for (int axis = 0; axis < 3; ++axis) colours[i][axis] = 0.5f - Dot(normals[i], axes[axis]);
    return colours;
}

// Where a ray from the eye that is mirrored at a point meets the surrounding picture.
GeomTexVertex ReflectionCoords(const Vector3& point, const Vector3& normal, const Vector3& eye) {
    const Vector3 sight = Normalized(eye - point);
    const Vector3 r = Normalized(normal * (2 * Dot(sight, normal)) - sight);
    const bool isUpright = r.x == 0 && r.z == 0;
    return {isUpright ? 0.5f : std::atan2(r.z, -r.x) / float(2 * kPi) + 0.25f, (r.y + 1) / 2};
}

// ---- One mesh in one view ----

// Elements that are drawn alike, one after the other.
struct Run {
    int material = 0;
    bool isFaces = false, hasTexCorners = false;
    int first = 0, end = 0;
    size_t firstTriangle = 0, endTriangle = 0;
};

class MeshPainter {
  public:
    MeshPainter(actor& object, GeomMesh& mesh, GeomDisplayMesh& display)
        : object(object),
          mesh(mesh),
          display(display),
          scene(*object.scene),
          eye(*scene.currentCamera),
          context(*gCurrentRenderContext),
          pass(scene.drawingState),
          focal(eye.FocalFactor()),
          isMarker(&mesh == object.markerGeometry.get()),
          showsGroup(ShowsAids() && scene.group.picked &&
                     (scene.group.owner == &object || !object.HasBaseName("GROUND"))),
          style(object.DisplayMode()),
          look(&kStyles[style]),
          colour(Limited(ColourFloats(object.colour))) {}

    void Draw() {
        SetUpView();
        if (look->filled && !isMarker && !IsPicking()) TakeElements();
        if (scene.drawingStage == CUniverse::DrawingStage::Whole && CastsShadowOnGround()) CastShadow();
        context.TransformLights(Matrix4{}.m);
        context.SetEyeFromMatrix(eye.WorldMatrix().m, true);
        Transform(gViewMatrix);
        SetUpColours();
        SetUpTexture();
        if (look->filled && !isMarker) {
            context.SetCarriesLines(CarriesLines());
            DrawPolygons();
            context.SetCarriesLines(false);
        }
        if (look->lined || isMarker) DrawLines();
        context.SetColorArray(nullptr, 0);
        context.SetZEnabled(true);
        if (isMarker) context.SetSmoothLines(true);
    }

    void DrawShadow() {
        if (!CastsShadowOnGround()) return;
        SetUpView();
        if (look->filled && !IsPicking()) TakeElements();
        CastShadow();
    }

  private:
    Vector3 ViewScale() const { return focal == 0 ? Vector3{1, 1, -1} : Vector3{-1, -1, -1}; }

    // A parallel view also shows what stands behind the camera, however near it has come: all is moved away from it.
    float ParallelDistance() const {
        constexpr float kRoom = 4;  // before the middle of the scene; when the view is small, in its own scale
        return std::max(gViewMatrix[14], 0.0f) + kRoom / std::min(eye.GetScaleMatrix()[10], 1.0f);
    }
    void Transform(Matrix4 toPixels) {
        if (focal == 0) toPixels[14] -= ParallelDistance();
        context.TransformMesh(toPixels.m, ViewScale(), {});
    }

    bool IsPicking() const { return pass != kNormalPass; }

    void SetUpView() {
        context.SetVertexArray(&display.positions->x, 3, display.numbVerts);
        context.SetNormalArray(&display.vertexNormals->x, 3, display.numbVerts);
        context.cornerNormalIndices = context.cornerTexCoordIndices = nullptr;
        context.SetDepthScale(focal == 0 ? 1.1f : 0.0025f);
        context.ResyncDrawers(false);  // outsides run counter-clockwise
        context.SetSpanOptions(context.SpanOptions() | 0x10);
        // What was drawn before may have left thin or pale lines.
        context.SetSmoothLines(true);
        context.SetOpacity(1);
        context.LineRenderer()->SetOpacity(256);
        SetUpPicking();

        context.depthCue = gDepthCue && !IsPicking();
        if (!context.depthCue) return;
        // The context measures from the eye, in focal lengths and in the scale of the camera.
        const float scale = eye.GetScaleMatrix()[10], nearest = gDepthMax / scale, farthest = gDepthMin / scale;
        const float eyeDepth = (eye.IsPerspective() ? 1.1f : 0) + (focal == 0 ? ParallelDistance() : 0);
        const float unit = focal == 0 ? 1 : focal;
        context.fogColor = Limited(ColourFloats(gBackgroundColor));
        context.fogNear = (eyeDepth - nearest) / unit;
        context.fogScale = unit / std::max((nearest - farthest) * 1.25f, 1e-6f);
    }

    // In a wireframe everything can be picked, hidden or not.
    void SetUpPicking() {
        const bool seesThrough = pass == kGroupPickPass && scene.displayStyle == kWireframe;
        context.SetBackfaceCulling(!seesThrough);
        context.SetZEnabled(!seesThrough);
    }

    // Its edges, or lines of its own, as the floor has. What lies on the floor stays in front of it.
    bool CarriesLines() const {
        if (object.LiesOnGround()) return false;
        return look->lined || look->contextMode == kModeWire ||
               (!IsPicking() && std::ranges::any_of(runs, [](const Run& run) { return !run.isFaces; }));
    }

    // ---- The shadow on the ground: the mesh once more, squashed flat ----

    // From below it would hide whoever casts it. A group takes no polygon by its shadow.
    bool CastsShadowOnGround() const {
        return pass != kGroupPickPass && focal != 0 && gGroundShadows && eye.EyePoint().y > 0 &&
               object.HasFlag(kActorCastsShadow) && !isMarker && !object.IsKindOf(kAnyCurveProp) &&
               !object.IsKindOf(kLightType) && !object.HasBaseName("GROUND") && !object.LiesOnGround();
    }

    void CastShadow() {
        constexpr float kFlat = 0.001f;
        // What is below the floor casts none on it: it stays there.
        std::vector<Vector3> points;
        const auto isBelow = [](const Vector3& point) { return point.y < 0; };
        if (std::ranges::any_of(display.Positions(), isBelow)) {
            points.assign(display.positions, display.positions + display.numbVerts);
            for (Vector3& point : points)
                if (isBelow(point)) point.y /= kFlat;
            context.SetVertexArray(&points[0].x, 3, display.numbVerts);
        }
        Matrix4 flat;
        MatrixScale(1, kFlat, 1, flat);
        MatrixMultiply(flat, gViewMatrix, flat);
        Transform(flat);
        if (style == kSketchShaded) ChooseSketchStroke();
        const Vector3 shadow = Limited(GetShadowColorFloats());
        // Also on a floor that is darker than the colour of the shadows. What fades with the distance has only that.
        constexpr float kDarkest = 3 / 16.0f;
        context.SetDarkening(context.depthCue ? 0 : kDarkest);
        if (look->filled && style != kHiddenLine && style != kShadedOutline) {
            SetFlatColours(shadow);
            DrawShadowPolygons(context.depthCue ? Vector3{} : shadow);
        } else if (!IsPicking()) {
            const Restoring thin(context.LineRenderer()->thickness, 1.0f);
            context.LineRenderer()->SetOpacity(128);
            for (const TVLEdgeTable::Edge& edge : PrepareEdges(0, ViewScale(), shadow))
                DrawEdge(edge, context.depthCue ? context.Fogged(edge.vertex0, shadow) : shadow);
            context.LineRenderer()->SetOpacity(256);
        }
        context.SetDarkening({});
        context.SetVertexArray(&display.positions->x, 3, display.numbVerts);
    }

    void DrawShadowPolygons(const Vector3& shadow) {
        if (!IsPicking()) {
            DrawTriangles(0, triangles.count, &shadow);
            for (const Run& run : runs)
                if (!run.isFaces) DrawShadowLines(run, shadow);
            return;
        }
        TVLPrimitiveDrawer& drawer = *context.ActiveDrawerForMode(kModePick);
        for (int i = 0; i < mesh.numbElems; ++i) {
            const GeomElement& element = mesh.elems[i];
            if (element.IsHidden() || !element.IsFace() || element.count < 3) continue;
            context.SetLineParams(kGroundShadowHit, reinterpret_cast<intptr_t>(&object));
            drawer.DrawTriangleFan(mesh.Corners(element).data(), element.count, &shadow);
        }
    }

    // Of hair and branches.
    void DrawShadowLines(const Run& run, const Vector3& shadow) {
        TVLPrimitiveDrawer& drawer = *context.ActiveDrawerForMode();
        for (int i = run.first; i < run.end; ++i) {
            const GeomElement& element = mesh.elems[i];
            if (element.kind == kLineElement && !element.IsHidden())
                drawer.DrawLines(mesh.Corners(element).data(), element.count, &shadow, true);
        }
    }

    // ---- Colours ----

    // With depth cue the colour has to go through the shading, as a glow.
    void SetFlatColours(const Vector3& glow) {
        context.SetShadeMode(kShadedOnce);
        context.SetSpecularColor({});
        context.SetMaterialColor({});
        context.SetEmissiveColor(context.depthCue ? glow : Vector3{});
        context.SetDisplayMode(context.depthCue ? kModeSmooth : kModeFlat);
        context.SetOpacity(1);
    }

    // The sketch renderer takes directions and texture coordinates as colours.
    void SetUpColours() {
        if (style == kSketchLightPass) {
            const light* source = scene.sketchLight;
            vertexColours = ColorsFromNormals(display.vertexNormals, display.numbVerts,
                                              source ? source->worldMatrix : eye.InverseWorldMatrix());
        } else if (style == kSketchTexturePass) {
            vertexColours.assign(display.numbVerts, {});
            for (int i = 0; mesh.texture && i < mesh.numbElems; ++i) {
                const std::span<int32_t> corners = mesh.Corners(mesh.elems[i]), texCorners = mesh.TexCorners(i);
                for (size_t k = 0; k < std::min(corners.size(), texCorners.size()); ++k) {
                    const GeomTexVertex& point = mesh.texture->tverts[texCorners[k]];
                    vertexColours[corners[k]] = {point.u, point.v, 0};
                }
            }
        }
        context.SetColorArray(vertexColours.empty() ? nullptr : vertexColours.data(), int(vertexColours.size()));
    }

    void SetUpTexture() {
        const GeomTexture* texture = mesh.texture;
        if (style != kTextureShaded || !texture || texture->numbTVerts == 0) {
            if (style == kTextureShaded) look = &kStyles[style = kShaded];
            return context.SetTextureArray(nullptr, 2, 0);
        }
        context.SetTextureArray(&texture->tverts->u, 2, texture->numbTVerts);
        context.SetTextureRepeat(1, -1);
        context.PrepareTextureCoords();
    }

    bool IsHighlighted(int element) const {
        const GroupSelection& group = scene.group;
        if (group.owner != &object) return false;
        if (group.showManyGroups) return mesh.elems[element].elemFlags & kElementManyGroups;
        if (group.showNoGroup) return mesh.elems[element].elemFlags & kElementNoGroup;
        return group.word < mesh.GroupWords() && mesh.Groups(element)[group.word] & group.bit;
    }

    // The Group Editor tells which elements of its object are in no group or in many.
    bool ShowsElementsByCount() const {
        return scene.group.owner == &object && (scene.group.showManyGroups || scene.group.showNoGroup);
    }

    // Prepares the context for elements of a material. Answers their colour.
    Vector3 SetupStyleMaterial(const MaterialRecord* material, int element) {
        const Vector3 highlight = IsHighlighted(element) ? kHighlighted : kNotHighlighted;
        context.SetShadeMode(IsSketchPass(style) ? kColoursAsTheyAre : kShadedOnce);
        context.specularStrength = 2;
        context.specularExponent = material ? material->NsExponent * 10 : 100;
        if (look->light == Light::None || !material) {
            const bool isPaper = style == kHiddenLine;
            const Vector3 plain = isPaper ? Limited(ColourFloats(gBackgroundColor)) : colour;
            const bool isMarked = !isPaper || IsHighlighted(element) || ShowsElementsByCount();
            const Vector3 shown = showsGroup && isMarked ? highlight : plain;
            if (IsSketchPass(style)) {
                context.SetDisplayMode(kModeSmooth);
                return shown;
            }
            SetFlatColours(shown);
            context.SetEmissiveColor(shown);  // edges take it
            if (material) SetOpacityOf(*material);
            return context.depthCue ? Vector3{} : shown;
        }

        const Vector3 diffuse = showsGroup ? highlight : Limited(Scaled(material->KdColor));
        const Vector3 ambient = showsGroup ? Vector3{} : Limited(Scaled(material->KaColor));
        context.SetSpecularColor(Limited(Scaled(material->KsColor)));
        context.SetMaterialColor(look->glows ? Vector3{} : ambient);
        context.SetEmissiveColor(look->glows ? ambient : Vector3{});
        SetOpacityOf(*material);
        usesReflections = false;
        if (style == kTextureShaded && !showsGroup) return SetUpMap(*material, diffuse);
        context.SetDisplayMode(look->contextMode);
        return diffuse;
    }

    void SetOpacityOf(const MaterialRecord& material) { context.SetOpacity(1 - std::min(material.tMax, 0.9f)); }

    Vector3 SetUpMap(const MaterialRecord& material, const Vector3& diffuse) {
        usesReflections = material.reflectionIndex >= 2;
        const TVLPixelMap* map =
            gImageMaps.PreviewTexture(usesReflections ? material.reflectionIndex : material.textureIndex);
        usesReflections &= map != nullptr;
        if (map) {
            context.SetTexture(map);
            TakeTextureCoords();
        }
        context.SetDisplayMode(map ? kModeLitTexture : kModeSmooth);
        return usesReflections ? Limited(Scaled(material.ReflectionColor)) : diffuse;
    }

    // ---- Polygons ----

    void DrawPolygons() {
        if (style == kShadedOutline && !IsPicking() && !object.IsKindOf(kAnyCurveProp)) DrawPaper();
        if (mesh.numbMaterials == 0) GeomAddPreviewMaterial(&mesh);

        if (IsPicking()) {
            for (int i = 0; i < mesh.numbElems; ++i) PickElement(i);
            return;
        }
        for (const Run& run : runs) DrawRun(run);
    }

    // Finds what is drawn alike, and cuts the polygons into triangles: they need not be flat.
    void TakeElements() {
        triangles.Start(style == kTextureShaded, IsLitByFace());
        runs.clear();
        for (int i = 0; i < mesh.numbElems; ++i) {
            if (mesh.elems[i].IsHidden()) continue;
            Run run = RunFrom(i);
            run.firstTriangle = triangles.count;
            if (run.isFaces) TakeTriangles(run);
            run.endTriangle = triangles.count;
            runs.push_back(run);
            i = run.end - 1;
        }
    }

    Run RunFrom(int first) const {
        const GeomElement& start = mesh.elems[first];
        Run run = {start.material, start.IsFace(), HasTexCorners(first), first, first + 1};
        while (run.end < mesh.numbElems && !showsGroup && mesh.elems[run.end].material == run.material &&
               mesh.elems[run.end].IsFace() == run.isFaces && HasTexCorners(run.end) == run.hasTexCorners)
            ++run.end;
        return run;
    }

    bool HasTexCorners(int element) const { return style == kTextureShaded && !mesh.TexCorners(element).empty(); }

    void TakeTriangles(const Run& run) const {
        size_t triangleCount = 0;
        for (int i = run.first; i < run.end; ++i) triangleCount += std::max(mesh.elems[i].count - 2, 0);
        triangles.MakeRoom(triangleCount);
        for (int i = run.first; i < run.end; ++i) {
            if (mesh.elems[i].IsHidden()) continue;
            const std::span<const int> corners = mesh.Corners(mesh.elems[i]);
            triangles.Add(corners, run.hasTexCorners ? mesh.TexCorners(i).data() : corners.data(),
                          display.elemNormals[i]);
        }
    }

    bool IsLitByFace() const { return look->byFace && look->light == Light::Material; }

    void DrawRun(const Run& run) {
        const Vector3 diffuse = SetupStyleMaterial(mesh.materials[run.material].material, run.first);
        const Vector3* shown = IsSketchPass(style) && style != kSketchFlatPass ? nullptr : &diffuse;
        if (run.isFaces && look->contextMode != kModeWire) {
            if (context.DisplayMode() == kModeLitTexture && !usesReflections && !run.hasTexCorners)
                context.SetDisplayMode(kModeSmooth);
            return DrawTriangles(run.firstTriangle, run.endTriangle, shown, IsLitByFace());
        }
        for (int i = run.first; i < run.end; ++i) {
            if (!mesh.elems[i].IsHidden()) DrawElement(i, shown);
        }
    }

    // What is seen of them is handed over in one piece: that takes far less time than one after the other.
    void DrawTriangles(size_t first, size_t end, const Vector3* shown, bool isLitByFace = false) {
        static TriangleList seen;
        seen.TakeSeen(context, triangles, first, end);
        if (seen.count == 0) return;
        TVLPrimitiveDrawer& drawer = *context.ActiveDrawerForMode();
        const Restoring culled(context.cullingOff, context.cullingOff || !context.ClipNear());
        const bool isTextured = context.DisplayMode() == kModeLitTexture;
        if (isTextured && usesReflections)
            for (size_t i = 0; i < seen.count; ++i) seen.texCorners[i] = ReflectedCorners(seen.corners[i]);
        context.cornerTexCoordIndices = isTextured ? seen.texCorners[0].data() : nullptr;
        drawer.faceNormals = isLitByFace ? seen.normals.data() : nullptr;
        drawer.DrawTriangles(seen.corners[0].data(), 3 * int(seen.count), shown);
        drawer.faceNormals = drawer.faceNormalCursor = nullptr;
        context.cornerTexCoordIndices = nullptr;
    }

    // Outlines in the colours of the shading stand before a body of the background's colour.
    void DrawPaper() {
        const Vector3 paper = Limited(ColourFloats(gBackgroundColor));
        SetFlatColours(paper);
        for (const Run& run : runs) {
            if (!run.isFaces) continue;
            const Vector3 shown = !showsGroup ? paper : IsHighlighted(run.first) ? kHighlighted : kNotHighlighted;
            if (context.depthCue && showsGroup) context.SetEmissiveColor(shown);
            const Vector3 body = context.depthCue ? Vector3{} : shown;
            DrawTriangles(run.firstTriangle, run.endTriangle, &body);
        }
    }

    void PickElement(int i) {
        const GeomElement& element = mesh.elems[i];
        if (element.IsHidden() || !element.IsFace() || element.count < 3) return;
        intptr_t id = i;
        if (pass == kActorPickPass) {
            const int ownStyle = object.DisplayMode(true);
            const bool showsMaterial = ownStyle < kWireframe || ownStyle > kHiddenLine;
            id = showsMaterial ? reinterpret_cast<intptr_t>(mesh.materials[element.material].material) : kPlainHit;
        }
        context.SetLineParams(id, reinterpret_cast<intptr_t>(&object));
        context.ActiveDrawerForMode(kModePick)->DrawTriangleFan(mesh.Corners(element).data(), element.count, nullptr);
    }

    void DrawElement(int i, const Vector3* diffuse) {
        const GeomElement& element = mesh.elems[i];
        const int32_t* corners = mesh.Corners(element).data();
        TVLPrimitiveDrawer& drawer = *context.ActiveDrawerForMode();
        if (element.kind == kPointElement) {
            if (object.IsCurrentActor()) drawer.DrawPoints(corners, element.count, diffuse);
        } else if (element.kind == kLineElement) {
            // The lines on the floor help while one works, and would shine through a sketch.
            if (!scene.sketchPass || !object.HasBaseName("GROUND")) DrawPolyline(corners, element.count, diffuse);
        } else {
            drawer.DrawPolygon(corners, element.count, diffuse);
        }
    }

    // Lines are lit like thin tubes, on the side that is turned up and to the front.
    Vector3 NormalOfLine(const int32_t* corners, int count) const {
        constexpr Vector3 kTowardsLight = {0.3f, 0.6f, 0.74f}, kOtherwise = {0.74f, 0, 0.67f};
        const Vector3 along = Normalized(display.positions[corners[count - 1]] - display.positions[corners[0]]);
        const auto across = [&along](const Vector3& side) { return side - along * Dot(side, along); };
        const Vector3 normal = across(kTowardsLight);
        return Normalized(Length(normal) > 0.1f ? normal : across(kOtherwise));
    }

    // Lines have no texture coordinates.
    void DrawPolyline(const int32_t* corners, int count, const Vector3* diffuse) {
        const int mode = context.DisplayMode();
        if (mode == kModeLitTexture || look->light == Light::Material) context.SetDisplayMode(kModeFlat);
        TVLPrimitiveDrawer& drawer = *context.ActiveDrawerForMode();
        Vector3 normal = NormalOfLine(corners, count);
        drawer.faceNormalCursor = look->light == Light::Material ? &normal : nullptr;
        drawer.DrawLines(corners, count, diffuse, true);
        drawer.faceNormalCursor = nullptr;
        context.SetDisplayMode(mode);
    }

    // Materials that reflect have reflections in place of the mesh's texture coordinates.
    void TakeTextureCoords() {
        if (std::exchange(hasReflectionsTaken, usesReflections) == usesReflections) return;
        if (!usesReflections) return SetUpTexture();
        if (reflections.empty()) {
            const Vector3 eyePoint = eye.EyePoint();
            for (int i = 0; i < display.numbVerts; ++i)
                reflections.push_back(ReflectionCoords(display.positions[i], display.vertexNormals[i], eyePoint));
            for (int i = 0; i < display.numbVerts; ++i) reflections.push_back({reflections[i].u + 1, reflections[i].v});
        }
        context.SetTextureArray(&reflections[0].u, 2, int(reflections.size()));
        context.PrepareTextureCoords();
    }

    // The surrounding picture runs in a circle: a triangle across its ends takes a piece of the next round.
    std::array<int, 3> ReflectedCorners(std::array<int, 3> corners) const {
        const float right = std::max({reflections[corners[0]].u, reflections[corners[1]].u, reflections[corners[2]].u});
        for (int& corner : corners)
            if (reflections[corner].u < right - 0.5f) corner += display.numbVerts;
        return corners;
    }

    // ---- Edges ----

    std::span<TVLEdgeTable::Edge> PrepareEdges(int stroke, const Vector3& thickness, const Vector3& lineColour) {
        TVLEdgeTable& table = *display.edgeTable;
        table.context = &context;
        table.style = stroke;
        table.thickness = {std::abs(thickness.x), std::abs(thickness.y), std::abs(thickness.z)};
        table.color = lineColour;
        return {table.edges.Count() ? &table.edges[0] : nullptr, table.edges.Count()};
    }

    void DrawEdge(const TVLEdgeTable::Edge& edge, const Vector3& lineColour) {
        display.edgeTable->color = lineColour;
        if (!isMarker) return display.edgeTable->DrawEdge(edge.vertex0, edge.vertex1);

        // Markers lie inside of the parts and have to be seen: they stand before everything.
        if (context.ClipNear()) return;
        Vector3 from = context.ScreenPoints()[edge.vertex0], to = context.ScreenPoints()[edge.vertex1];
        from.z = to.z = 1 / context.NearDistance();
        display.edgeTable->DrawSegment(&from, &to, false);
    }

    Vector3 LineColour() const {
        if (isMarker) return &display == object.endMarkerMesh.get() ? kEndMarkerColour : kOriginMarkerColour;
        if (style == kSketchShaded) return kSketchLineColour;
        if (showsGroup) return kHighlighted;
        return style == kHiddenLine || !look->filled ? colour : Limited(context.EmissiveColor());
    }

    // What the user takes hold of shows in every style.
    void DrawControlPoints() {
        if (look->filled || isMarker || IsPicking() || !object.IsCurrentActor() || !object.IsKindOf(kAnyCurveProp))
            return;
        for (int i = 0; i < mesh.numbElems; ++i) {
            if (mesh.elems[i].kind != kPointElement) continue;
            const Vector3 diffuse = SetupStyleMaterial(mesh.materials[mesh.elems[i].material].material, i);
            DrawElement(i, &diffuse);
        }
    }

    void DrawLines() {
        if (IsPicking() && isMarker) return;
        DrawControlPoints();
        const bool isSketch = style == kSketchShaded && !isMarker;
        const bool fades = context.depthCue && !isSketch && !isMarker;
        const Vector3 lineColour = LineColour(), stroke = ViewScale() * (isSketch ? 2.0f : 1.0f);
        const std::span<TVLEdgeTable::Edge> edges = PrepareEdges(isSketch ? gSketchStroke : 0, stroke, lineColour);
        context.SetSmoothLines(!isMarker);  // smooth lines leave no depth: what is drawn later would cover the marker
        // The edges of a fine mesh would cover it.
        const bool isFine = !isMarker && !isSketch && style != kHiddenLine;
        float& thickness = context.LineRenderer()->thickness;
        const Restoring thin(thickness, look->outlined ? thickness : 1.0f);
        context.LineRenderer()->SetOpacity(isFine ? 128 : 256);
        for (int i = 0; i < int(edges.size()); ++i) {
            const TVLEdgeTable::Edge& edge = edges[i];
            if (!isMarker && look->outlined && !IsOutlineEdge(*display.edgeTable, i, display.faceAway)) continue;
            if (IsPicking())
                context.SetLineParams(pass == kActorPickPass ? kPlainHit : edge.face0,
                                      reinterpret_cast<intptr_t>(&object));
            Vector3 shown = lineColour;
            if (showsGroup && !isMarker) {
                const bool isHighlighted = IsHighlighted(edge.face0) || (edge.face1 >= 0 && IsHighlighted(edge.face1));
                shown = isHighlighted ? kHighlighted : kNotHighlighted;
            }
            DrawEdge(edge, fades ? context.Fogged(edge.vertex0, shown) : shown);
        }
    }

    // Kept from mesh to mesh, so that drawing allocates nothing.
    static inline std::vector<Run> runs;
    static inline TriangleList triangles;

    actor& object;
    GeomMesh& mesh;
    GeomDisplayMesh& display;
    CUniverse& scene;
    camera& eye;
    TVLRenderContext& context;
    int pass;
    float focal;  // 0 = parallel projection
    bool isMarker;
    bool showsGroup;  // in the colours of a group; the floor keeps its own: dark legs would be lost before a dark floor
    int style;
    const StyleLook* look;
    Vector3 colour;  // of the actor
    bool usesReflections = false, hasReflectionsTaken = false;
    std::vector<Vector3> vertexColours;
    std::vector<GeomTexVertex> reflections;
};

}  // namespace

bool IsDrawnAsLines(const actor& object) {
    return object.geometry && !object.HasFlag(kActorOff) && !object.IsKindOf(kLightType) &&
           !kStyles[object.DisplayMode()].filled;
}

void actor::DrawMesh(GeomMesh* mesh, GeomDisplayMesh* display, bool full) {
    if (!mesh || !display || !scene || !scene->currentCamera) return;
    if (gShadowPass && !HasFlag(kActorCastsShadow)) return;
    if (!gCurrentRenderContext || gOverlayDraw || gCustomRendered) return DrawMeshWithoutContext(mesh, display, full);
    MeshPainter painter(*this, *mesh, *display);
    scene->drawingStage == CUniverse::DrawingStage::Shadows ? painter.DrawShadow() : painter.Draw();
}
