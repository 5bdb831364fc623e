#include "tavex/base/arrays.h"
#include "tavex/base/vectors_and_matrices.h"
#include "tavex/render/context/mesh_edges.h"
#include "tavex/scene/actor/actor.h"
#include "tavex/scene/actor/outlines.h"
#include "tavex/scene/actor/prop.h"
#include "tavex/scene/actor/view_drawing.h"
#include "tavex/scene/anim_controller.h"
#include "tavex/scene/figure/figure.h"
#include "tavex/scene/globals.h"
#include "tavex/scene/props/camera.h"
#include "tavex/scene/universe/universe.h"

namespace {

constexpr uint32_t Styles(std::initializer_list<int> styles) {
    uint32_t bits = 0;
    for (const int style : styles) bits |= 1u << style;
    return bits;
}
constexpr uint32_t kNeedsNormals =
    Styles({kHiddenLine, kShaded, kShadedOutline, kSketchShaded, kFlatShaded, kTextureShaded, kSketchLightPass,
            kSketchFlatPass, kSketchTexturePass, kSmoothLined, kFlatLined, kCartoonNoLine});
constexpr uint32_t kNeedsFacing = Styles({kEdgesOnly, kSketchShaded});

bool IsIn(uint32_t styles, int style) {
    return styles >> style & 1;
}

// In these tools a drag of the camera changes more than the view.
bool ToolChangesMeshes() {
    return gCurrentTool >= 9 && gCurrentTool <= 11;
}

// The normals as the current camera sees them (x right, y up, z towards the viewer), which elements turn away, and for
// bump maps the directions of the texture.
void UpdateFacing(GeomMesh* mesh, GeomDisplayMesh* display, const Matrix4& world, camera* eye, bool hasBumps) {
    static std::vector<Vector3> points;
    points.resize(mesh->numbVerts);
    Matrix4 toCamera = world;
    if (eye) MatrixMultiplyAffine(world, eye->InverseWorldMatrix(), toCamera);
    MatrixTransformPoints(display->positions, points.data(), mesh->numbVerts, toCamera);
    const Restoring seen(mesh->verts, points.data());
    GeomElementNormals(mesh, display->faceNormals);
    FreeArray(std::exchange(display->elemBasis, hasBumps ? GeomTextureBasis(mesh) : nullptr));

    const bool isParallel = eye && eye->FocalFactor() == 0;
    const Vector3 eyePoint =
        eye ? MatrixTransformPoint(eye->EyePoint(), eye->InverseWorldMatrix()) : Vector3{0, 0, 1.1f};
    for (int i = 0; i < mesh->numbElems; ++i) {
        GeomElement& element = mesh->elems[i];
        if (!element.IsFace() || element.count < 3) continue;
        const Vector3& normal = display->faceNormals[i];
        const Vector3 sight = isParallel ? Vector3{0, 0, -1} : points[mesh->sets[element.first]] - eyePoint;
        display->faceAway[i] = Dot(sight, normal) >= 0;
        if (gCustomRendered)
            element.elemFlags =
                display->faceAway[i] ? element.elemFlags | kElementFacesAway : element.elemFlags & ~kElementFacesAway;
    }
}

// Depths are those of the camera: it looks along -z, so that the nearest is the greatest.
void WidenDepthRange(const GeomDisplayMesh* display, const Matrix4& toCamera, float* least, float* greatest) {
    const Vector3* inWorld = display->isProjected ? display->positions2 : display->positions;
    for (int i = 0; i < display->numbVerts; ++i) {
        const float z = MatrixTransformPoint(inWorld[i], toCamera).z;
        *least = std::min(*least, z);
        *greatest = std::max(*greatest, z);
    }
}

}  // namespace

bool IsBoxMode() {
    return gBoxesAlways || (gAnimationPlaying && gFastTracking);
}

actor::ShownMesh actor::MeshInView() const {
    return IsBoxMode() ? ShownMesh{altGeometry.get(), altDisplayMesh.get()} : ShownMesh{geometry, displayMesh.get()};
}

// The render context of a view takes meshes from the world. All others get them as they lie on the screen.
bool IsDrawnOnScreen(const CUniverse* scene) {
    if (scene && scene->collectOutlines) return true;
    return gOverlayDraw || gCustomRendered || !gCurrentRenderContext;
}

bool gPicturesEntry = false, gHasOneStyle = false;

bool ShowsAids() {
    return !gCustomRendered && !gOffscreenOutput && !gPrinting;
}

bool actor::IsDrawnInPass() const {
    if (ShowsAids() || gPicturesEntry) return true;
    return std::ranges::none_of(
        std::array{kLightType, kAnyZoneProp, kAnyCurveProp, kBasePropType, kAnyDeformerProp, kMatSphereType},
        [this](ObjectTypeCode aid) { return IsKindOf(aid); });
}

bool actor::LiesOnGround() const {
    constexpr float kFlat = 0.0001f;
    const GeomMesh* mesh = MeshInView().mesh;
    return mesh && !HasBaseName("GROUND") && std::ranges::all_of(mesh->Vertices(), [&](const Vector3& point) {
               return std::abs(MatrixTransformPoint(point, DrawMatrix()).y) < kFlat;
           });
}

MaterialRecord* actor::MaterialList() {
    if (HasFlag(kActorCustomMaterial)) return gUsePresetMaterials ? presetMaterials : materials;
    if (!figure) return nullptr;
    return gUsePresetMaterials ? figure->presetMaterials : figure->materials;
}

MaterialRecord* prop::MaterialList() {
    return gUsePresetMaterials ? presetMaterials : materials;
}

// A drag of the camera leaves the meshes alone, which stand in the world. What is drawn from its view is made anew.
bool actor::CanKeepDisplayGeometry() const {
    const int style = DisplayMode();
    return scene && !scene->rebuildAll && gAnimationPlaying && scene->onlyViewMoves && !IsDrawnOnScreen(scene) &&
           !displayMesh->isProjected && !IsIn(kNeedsFacing, style) &&
           !(gCurrentAnimController && gCurrentAnimController->HasFrameChanged()) && !ToolChangesMeshes();
}

void actor::UpdateDisplayGeometry(const Matrix4& view) {
    if (!gHoldJointPoints) worldOrigin = MatrixTransformPoint(origin, displayMatrix);
    if (!geometry || !displayMesh || CanKeepDisplayGeometry()) return;
    PlaceMesh(geometry, displayMesh.get(), DrawMatrix(), view);
    if (!gOverlayDraw && IsBendingOn()) FollowSeams(!gCustomRendered && IsIn(kNeedsNormals, DisplayMode()));
    UpdateScreenPlace(view);
}

void actor::UpdateAltDisplayGeometry(const Matrix4& view) {
    if (!gHoldJointPoints && !gAnimationPlaying) worldOrigin = MatrixTransformPoint(origin, displayMatrix);
    if (!altGeometry || !altDisplayMesh) return;
    PlaceMesh(altGeometry.get(), altDisplayMesh.get(), displayMatrix, view);
    UpdateScreenPlace(view);
}

// The mesh as it looks in this frame: in the world, where the preview takes it from, or projected onto the screen.
void actor::PlaceMesh(GeomMesh* mesh, GeomDisplayMesh* display, const Matrix4& world, const Matrix4& view) {
    const int style = DisplayMode();
    const bool isOnScreen = IsDrawnOnScreen(scene);
    std::copy_n(mesh->verts, mesh->numbVerts, display->positions);
    DeformByChannels(display->positions, mesh->numbVerts);

    if (isOnScreen || IsIn(kNeedsFacing, style)) {
        UpdateFacing(mesh, display, world, scene ? scene->currentCamera.Get() : nullptr,
                     mesh == geometry && NeedsBumpFrames());
    }

    MatrixTransformPoints(display->positions, display->positions, mesh->numbVerts, world);
    display->isProjected = isOnScreen;
    if (isOnScreen) {
        std::copy_n(display->positions, mesh->numbVerts, display->positions2);
        MatrixTransformPointsW(display->positions, display->positions, display->vertexValues, mesh->numbVerts, view);
        if (scene && scene->collectOutlines) {
            // The lines on the floor help while one works, and would shine through a sketch.
            const GeomMesh* const withoutLines = HasBaseName("GROUND") ? mesh : nullptr;
            CollectOutlinePolylines(*display, scene->outlines, withoutLines);
        }
    } else if (IsIn(kNeedsNormals, style) || (style == kSilhouette && gDepthCue)) {
        const Restoring placed(mesh->verts, display->positions);
        GeomElementNormals(mesh, display->elemNormals);
        GeomVertexNormals(mesh, display->elemNormals, display->vertexNormals);
    }
}

// Vertices on a seam take the place of their counterparts, so that no gap opens.
void actor::FollowSeams(bool takeNormals, bool inExport) {
    if (weldCount > 0 && !weldSeamsCounted) CountSeamEdges();
    for (int slot = 0; slot < weldCount; ++slot) {
        const actor* other = weldedActors[slot];
        if (!other || !other->displayMesh) continue;
        if (inExport ? !other->HasFlag(kActorMarked) : other->HasFlag(kActorOff)) continue;
        const GeomDisplayMesh& theirs = *other->displayMesh;
        GeomDisplayMesh& mine = *displayMesh;
        if (theirs.isProjected != mine.isProjected) continue;
        for (const auto& [i, m] : weldedVertices[slot]) {
            mine.positions[i] = theirs.positions[m];
            mine.positions2[i] = theirs.positions2[m];
            mine.vertexValues[i] = theirs.vertexValues[m];
            if (takeNormals) mine.vertexNormals[i] = theirs.vertexNormals[m];
        }
    }
}

// Edges with both ends on a seam get a count of 2: they are no outlines, although they are borders of their mesh.
void actor::CountSeamEdges() {
    weldSeamsCounted = true;
    const auto count = [](const actor& part, const std::vector<bool>& isOnSeam) {
        TVLEdgeTable& table = *part.displayMesh->edgeTable;
        for (int i = 0; i < int(table.edges.Count()); ++i) {
            TVLEdgeTable::Edge& edge = table.edges[i];
            const int ends = isOnSeam[edge.vertex0] + isOnSeam[edge.vertex1];
            edge.flags = std::max(edge.flags, ends);
        }
    };
    for (int slot = 0; slot < weldCount; ++slot) {
        const actor* other = weldedActors[slot];
        if (!other || !other->displayMesh) continue;
        std::vector<bool> mine(displayMesh->numbVerts), theirs(other->displayMesh->numbVerts);
        for (const auto& [i, m] : weldedVertices[slot]) mine[i] = theirs[m] = true;
        count(*this, mine);
        count(*other, theirs);
    }
}

void actor::UpdateScreenPlace(const Matrix4& view) {
    Matrix4 toScreen;
    MatrixMultiply(displayMatrix, view, toScreen);
    if (!gAnimationPlaying) UpdateScreenBox(toScreen);
    if (!gHoldJointPoints) screenCentre = MatrixTransformPoint(geometryCentre, toScreen);
    UpdateOriginMarker(view);
    if (showEndMarker) UpdateEndMarker(view);
}

void actor::UpdateScreenBox(const Matrix4& matrix) {
    screenBox = {};
    if (!altGeometry || altGeometry->numbVerts == 0) return;
    BoundingBox box;
    InitBounds(&box);
    for (const Vector3& corner : altGeometry->Vertices()) {
        const Vector3 pixel = MatrixTransformPoint(corner, matrix);
        ::ExtendBounds(&pixel, 1, &box);
    }
    screenBox = {box.minimum.x, box.maximum.x, box.minimum.y, box.maximum.y};
}

void actor::ScreenDepthRange(const Matrix4& view, float* least, float* greatest) {
    *least = 100000;
    *greatest = -100000;
    if (HasFlag(kActorOff) || !IsDrawnInPass()) return;
    const ShownMesh shown = MeshInView();
    if (!shown.mesh || !shown.display) return;
    UpdateMeshInView(view);
    if (!includeInDepthCue) return;

    // For the image renderer the positions are on the screen already.
    if (gCustomRendered)
        DisplayMeshDepthRange(shown.display, least, greatest);
    else if (scene && scene->currentCamera)
        WidenDepthRange(shown.display, scene->currentCamera->InverseWorldMatrix(), least, greatest);
}

void actor::BuildBoxGeometry(float sizeX, float sizeY, float sizeZ, float centreX, float centreY, float centreZ) {
    constexpr Vector3 kCorners[] = {{-0.5f, -0.5f, 0.5f}, {0.5f, -0.5f, 0.5f},   {0.5f, 0.5f, 0.5f},
                                    {-0.5f, 0.5f, 0.5f},  {-0.5f, -0.5f, -0.5f}, {0.5f, -0.5f, -0.5f},
                                    {0.5f, 0.5f, -0.5f},  {-0.5f, 0.5f, -0.5f}};
    constexpr int32_t kFaces[][4] = {{2, 6, 7, 3}, {4, 5, 1, 0}, {0, 1, 2, 3},
                                     {5, 4, 7, 6}, {1, 5, 6, 2}, {4, 0, 3, 7}};
    constexpr int kTopAndBottom = 2;

    altGeometry.reset(NewGeomMeshDefault());
    if (!altGeometry) return;
    const float share = IsKindOf(kAnyProp) ? 1 : 0.75f;  // body parts overlap their neighbours
    const Vector3 size = Vector3{sizeX, sizeY, sizeZ} * share;
    Vector3 corners[8];
    for (int i = 0; i < 8; ++i)
        corners[i] = Vector3{kCorners[i].x * size.x, kCorners[i].y * size.y, kCorners[i].z * size.z} +
                     Vector3{centreX, centreY, centreZ};
    altGeometry->verts = ArrayAppend(altGeometry->verts, corners, 8);
    altGeometry->numbVerts = ArrayCount(altGeometry->verts);

    bool isComplete = altGeometry->numbVerts == 8;
    const int faces = HasBaseName("GROUND") ? kTopAndBottom : int(std::size(kFaces));
    for (int i = 0; i < faces && isComplete; ++i)
        isComplete = GeomAddElement(altGeometry.get(), kFaces[i], 4, nullptr, 0, kOutlineElement, nullptr, 0);
    if (isComplete)
        GeomAddPreviewMaterial(altGeometry.get());
    else
        altGeometry = nullptr;
}
