#include <functional>

#include "macshim/resources/resource_manager.h"
#include "tavex/base/arrays.h"
#include "tavex/base/folder_scanning.h"
#include "tavex/base/vectors_and_matrices.h"
#include "tavex/scene/actor/actor.h"
#include "tavex/scene/channels/channel.h"
#include "tavex/scene/figure/figure.h"
#include "tavex/scene/geometry/geometry_store.h"
#include "tavex/scene/geometry/mesh_editing.h"
#include "tavex/scene/globals.h"
#include "tavex/scene/props/camera.h"
#include "tavex/scene/universe/universe.h"

// Meshes from the geometry cache go back there: other actors may show them too.
void actor::ReleaseGeometry() {
    EndVertexEdit();
    UnbindGeometryMaterials();  // others may share the mesh
    if (geometry && !gGeometryCache.Release(geometry)) DisposeGeomMesh(geometry);
    geometry = nullptr;
}

void actor::MakeGeometryOwn() {
    if (!geometry || !gGeometryCache.Holds(geometry)) return;
    GeomMesh* copy = CopyGeomMesh(geometry);
    if (!copy) return;
    for (int i = 0; i < copy->numbMaterials; ++i) copy->materials[i] = geometry->materials[i];
    ReleaseGeometry();
    geometry = copy;
}

int actor::SetGeometry(GeomMesh* mesh) {
    const bool hadGeometry = geometry;
    weldSeamsCounted = false;
    ReleaseGeometry();
    FreeDisplayMeshes();
    DisposeGeomMesh(std::exchange(savedBaseGeometry, nullptr));
    selectedAltGeometry = 0;
    geometry = mesh;
    SetChangedForDisplay(true);
    if (!mesh) return 1;

    Vector3 minimum, maximum;
    GeomBounds(mesh, &minimum, &maximum, &geometryCentre);
    mass = 1;
    const Vector3 size = maximum - minimum;
    BuildBoxGeometry(size.x, size.y, size.z, geometryCentre.x, geometryCentre.y, geometryCentre.z);
    RecomputeBounds();
    if (hadGeometry) {
        for (CChannel* channel : channels) channel->SetZoneGeometry(mesh);
        RebuildSeams();
    }
    storageOffset = gGeomHandlerOffset;

    if (figure && !IsKindOf(kAnyProp) && !HasFlag(kActorCustomMaterial))
        figure->MergeActorMaterials(this);
    else
        BindGeometryMaterials();
    return BuildDisplayMeshes() ? 0 : 1;
}

bool actor::ReadActorResource(int id) {
    const int16_t fileBefore = CurResFile();
    UseResourceFile();
    GeomMesh* mesh = ReadActrResource(id);
    UseResFile(fileBefore);
    if (!mesh) return false;
    SetGeometrySource(kGeomResource, id);
    return SetGeometry(mesh) == 0;
}

void actor::SetGeometrySource(int kind, int id, std::string_view name, int volume, int folder, std::string_view path) {
    geometrySourceKind = kind;
    geometrySourceId = id;
    geometrySourceName = name.substr(0, 31);
    geometrySourceVolume = volume;
    geometrySourceFolder = folder;
    geometrySourcePath = path;
    if (!IsKindOf(kAnyProp) && kind != kGeomCustom) SetFlag(kActorCustomMaterial, false);
}

void actor::NormalizeGeometry() {
    MakeGeometryOwn();
    if (geometry) GeomNormalizeSize(geometry);
}

void actor::RecomputeBounds() {
    constexpr float kLeastSize = 0.2f;
    boundsMin = boundsMax = {};
    Vector3 centre;
    if (const GeomMesh* mesh = altGeometry ? altGeometry.get() : geometry)
        GeomBounds(mesh, &boundsMin, &boundsMax, &centre);
    for (int axis = 0; axis < 3; ++axis)
        if (boundsMax[axis] == boundsMin[axis]) boundsMax[axis] += kLeastSize;
}

bool actor::BuildDisplayMeshes() {
    FreeDisplayMeshes();
    const auto build = [](GeomMesh* mesh, GeomDisplayMeshPtr& display) {
        if (mesh) display.reset(NewDisplayMesh(mesh));
        return !mesh || display;
    };
    return build(geometry, displayMesh) && build(altGeometry.get(), altDisplayMesh) &&
           build(markerGeometry.get(), originMarkerMesh) && build(markerGeometry.get(), endMarkerMesh);
}

void actor::FreeDisplayMeshes() {
    for (GeomDisplayMeshPtr* display : {&displayMesh, &altDisplayMesh, &originMarkerMesh, &endMarkerMesh})
        display->reset();
}

void actor::BindGeometryMaterials() {
    for (GeomMesh* mesh : {geometry, altGeometry.get()}) {
        if (!mesh) continue;
        for (GeomMaterial& entry : mesh->Materials())
            if (!FindMaterial(entry.name, &entry.material, &entry.presetMaterial)) AddMaterial(&entry);
    }
}

void actor::UnbindGeometryMaterials() {
    for (GeomMesh* mesh : {geometry, altGeometry.get()}) {
        if (!mesh) continue;
        for (GeomMaterial& entry : mesh->Materials()) entry.material = entry.presetMaterial = nullptr;
    }
}

bool actor::FindMaterial(std::string_view name, MaterialRecord** material, MaterialRecord** preset) {
    return FindMaterialInChains(materials, presetMaterials, name, material, preset);
}

void actor::AddMaterial(GeomMaterial* entry) {
    AddMaterialToChains(&materials, &presetMaterials, entry);
}

// Clothes and hair bend with the part that carries them.
bool actor::IsBendingOn() const {
    const bool isAtJoint = !IsKindOf(kAnyProp) || (parent && parent->IsKindOf(kBodyPartType));
    return gBendBodies && HasFlag(kActorBend) && figure && figure->AllowsBending() && isAtJoint;
}

void actor::CopyGeometryAsAlternate() {
    altGeometry.reset(geometry ? CopyGeomMesh(geometry) : nullptr);
}

// ---- The markers of origin and end point ----

void actor::BuildOriginMarker() {
    if (markerGeometry) return;
    constexpr Vector3 kEnds[] = {{0, -1, 0}, {0, 1, 0}, {0, 0, -1}, {0, 0, 1}, {-1, 0, 0}, {1, 0, 0}};
    GeomMeshPtr marker(NewGeomMeshDefault());
    if (!marker) return;
    for (int line = 0; line < 3; ++line)
        if (!GeomAddPolyline(marker.get(), kEnds + 2 * line, 2, kLineElement)) return;
    markerGeometry = std::move(marker);
}

void actor::SetDisplayOrigin(bool show, bool hideOffsets) {
    showOrigin = show;
    PrepareMarkers();
    if (show || hideOffsets) {
        for (const int id : {kXOffsetAId, kYOffsetAId, kZOffsetAId})
            if (CChannel* offset = FindChannelById(id)) offset->SetHidden(!show);
    }
}

void actor::SetDisplayCentre(bool show) {
    showCentreMarker = show;
    PrepareMarkers();
}

void actor::SetDisplayEndPoint(bool show) {
    showEndMarker = show;
    PrepareMarkers();
}

void actor::PrepareMarkers() {
    if (showOrigin || showCentreMarker || showEndMarker) {
        BuildOriginMarker();
        for (GeomDisplayMeshPtr* display : {&originMarkerMesh, &endMarkerMesh})
            if (markerGeometry && !*display) display->reset(NewDisplayMesh(markerGeometry.get()));
    }
    SetChangedForDisplay(true);
}

// ---- The shape as it is posed ----

void actor::DeformByChannels(Vector3* vertices, int count) {
    for (CChannel* channel : channels) channel->Deform(vertices, count, origin);
}

const Matrix4& actor::DrawMatrix() const {
    return hasSmoothScaling && IsBendingOn() ? worldMatrix : displayMatrix;
}

BoundingBox actor::WorldBounds(Vector3* centre) {
    BoundingBox box = {{100000, 100000, 100000}, {-100000, -100000, -100000}};
    if (!geometry || geometry->numbVerts == 0) return box;
    InitBounds(&box);
    for (const Vector3& vertex : geometry->Vertices()) {
        const Vector3 point = MatrixTransformPoint(vertex, displayMatrix);
        ::ExtendBounds(&point, 1, &box);
    }
    if (centre) *centre = (box.minimum + box.maximum) * 0.5f;
    return box;
}

void actor::ExtendBounds(BoundingBox* box) {
    const ShownMesh shown = MeshInView();
    if (!shown.mesh || !shown.display || HasFlag(kActorOff) || internalName == "GROUND") return;
    static std::vector<Vector3> points;
    points.assign(shown.mesh->Vertices().begin(), shown.mesh->Vertices().end());
    DeformByChannels(points.data(), int(points.size()));
    MatrixTransformPoints(points.data(), points.data(), int(points.size()), DrawMatrix());
    ::ExtendBounds(points.data(), int(points.size()), box);
}

GeomMesh* actor::EditGeometry() {
    if (!geometry) return nullptr;
    MakeGeometryOwn();
    SetGeometrySource(kGeomCustom);
    return geometry;
}

// As it is shown: skin that goes on from part to part ends where the next one begins, in every pose.
void actor::BeginVertexEdit() {
    if (!geometry || geometry->numbVerts == 0 || savedVertices || !displayMesh) return;
    MakeGeometryOwn();  // others who show it don't stand there
    Vector3* posed = NewArrayOf<Vector3>(geometry->numbVerts);
    if (!posed) return;
    std::vector<const actor*> posedParts;
    const std::function<void(actor&)> pose = [&](actor& part) {
        // The mesh of one that is being edited is posed already.
        const bool isPosed = part.savedVertices || std::ranges::count(posedParts, &part);
        if (isPosed || !part.geometry || !part.displayMesh) return;
        posedParts.push_back(&part);
        part.PoseForExport();
        if (!part.IsBendingOn()) return;
        for (actor* neighbour : std::span(part.weldedActors, size_t(part.weldCount)))
            if (neighbour) pose(*neighbour);
        part.FollowSeams(false);
    };
    pose(*this);
    std::copy_n(displayMesh->positions, geometry->numbVerts, posed);
    savedVertices = std::exchange(geometry->verts, posed);
}

void actor::EndVertexEdit() {
    if (!geometry || !savedVertices) return;
    FreeArray(std::exchange(geometry->verts, std::exchange(savedVertices, nullptr)));
}

// ---- Alternate geometries ----

AlternateGeomRecord* actor::FindAlternateGeometry(std::string_view name) {
    for (const auto& alternate : altGeometries)
        if (alternate->internalName == name) return alternate.get();
    return nullptr;
}

void actor::AddAlternateGeometry(std::unique_ptr<AlternateGeomRecord> alternate) {
    altGeometries.push_back(std::move(alternate));
    if (CChannel* selector = FindChannelById(kGeomChanId)) selector->SetMax(float(altGeometries.size()));
}

// Only the shape changes: the scene file goes on naming the base geometry as the source.
void actor::SelectAlternateGeometry(int index) {
    if (index == selectedAltGeometry || index > int(altGeometries.size())) return;
    const Vector3 offset = storageOffset;
    if (index <= 0) {
        if (savedBaseGeometry) SetGeometry(std::exchange(savedBaseGeometry, nullptr));
    } else if (GeomMesh* mesh = LoadAlternate(*altGeometries[index - 1])) {
        GeomMesh* base = std::exchange(savedBaseGeometry, nullptr);
        if (!base && geometry) base = CopyGeomMesh(geometry);
        SetGeometry(mesh);
        savedBaseGeometry = base;
    }
    storageOffset = offset;
    selectedAltGeometry = std::max(index, 0);  // also when it is missing: every update would look for it again
}

// From the figure's resources, or else from its OBJ file.
GeomMesh* actor::LoadAlternate(const AlternateGeomRecord& alternate) {
    if (alternate.path.empty() || resourceFile != -1 || (figure && figure->resourceId != -1)) {
        const int16_t fileBefore = CurResFile();
        UseResourceFile();
        GeomMesh* mesh = ReadActrResource(alternate.resourceId);
        UseResFile(fileBefore);
        if (mesh || alternate.path.empty()) return mesh;
    }
    return LoadObjThroughResourceCache(alternate.path, gProgramFolder.volume, gProgramFolder.directory);
}

// ---- Textures projected from a camera ----

int actor::ProjectTextureFromCamera(camera* from, const char* groupName) {
    if (!from || !geometry || !displayMesh) return -1;
    const int slot = GeomFindGroup(geometry, groupName);
    if (slot < 0) return -1;
    MakeGeometryOwn();

    std::vector<Vector3> picture(geometry->Vertices().begin(), geometry->Vertices().end());
    DeformByChannels(picture.data(), int(picture.size()));
    Matrix4 view;
    MatrixMultiply(DrawMatrix(), from->ComputeViewMatrix(), view);
    MatrixTransformPoints(picture.data(), picture.data(), int(picture.size()), view);

    if (!geometry->texture) geometry->texture = NewGeomTexture();
    GeomTexture* texture = geometry->texture;
    if (!texture) return -1;
    if (texture->numbTElems < geometry->numbElems) {
        texture->telems = ArraySetCount(texture->telems, geometry->numbElems);
        if (gMemoryFailed) return -1;
        std::fill(texture->telems + texture->numbTElems, texture->telems + geometry->numbElems, GeomTexElement{});
        texture->numbTElems = geometry->numbElems;
    }

    std::vector<GeomTexVertex> points;
    std::vector<int32_t> corners;
    for (int i = 0; i < geometry->numbElems; ++i) {
        if (!geometry->IsInGroup(i, slot)) continue;
        const GeomElement& element = geometry->elems[i];
        texture->telems[i] = {texture->numbTSets + int32_t(corners.size()), element.count};
        for (const int32_t vertex : geometry->Corners(element)) {
            corners.push_back(texture->numbTVerts + int32_t(points.size()));
            points.push_back({picture[vertex].x, 1 - picture[vertex].y});
        }
    }
    texture->tverts = ArrayAppend(texture->tverts, points.data(), int32_t(points.size()));
    texture->tsets = ArrayAppend(texture->tsets, corners.data(), int32_t(corners.size()));
    texture->numbTVerts = ArrayCount(texture->tverts);
    texture->numbTSets = ArrayCount(texture->tsets);

    SetGeometrySource(kGeomCustom);
    GeomRemoveUnused(geometry, false, true);  // morph targets and seams know the vertices by their numbers
    BuildDisplayMeshes();
    SetChangedForDisplay(true);
    return 0;
}

void actor::ComputeDisplayNormals(GeomMesh* mesh, GeomDisplayMesh* display, bool smooth) {
    if (!mesh || !display) return;
    const Restoring posed(mesh->verts, display->positions);
    smooth ? GeomElementNormalsFacing(mesh, display->elemNormals) : GeomElementNormals(mesh, display->elemNormals);
    GeomVertexNormals(mesh, display->elemNormals, display->vertexNormals);
}

// ---- Which edges are drawn: those without mark 1 ----

namespace {

template <typename IsLeftOut>
void MarkEdges(GeomDisplayMesh* display, const GeomMesh* mesh, IsLeftOut isLeftOut) {
    for (DisplayEdge& edge : display->Edges()) {
        if (mesh->elems[edge.element].kind == kPointElement) continue;
        edge.marks = isLeftOut(edge) ? edge.marks | 1 : edge.marks & ~1u;
    }
}

}  // namespace

void actor::MarkVisibleEdges(GeomMesh* mesh, GeomDisplayMesh* display) {
    MarkEdges(display, mesh, [&](const DisplayEdge& edge) { return display->faceAway[edge.element]; });
}

void actor::MarkVisibleEdges2(GeomMesh* mesh, GeomDisplayMesh* display) {
    MarkEdges(display, mesh, [&](const DisplayEdge& edge) {
        return display->faceAway[edge.element] || (edge.opposite && !display->faceAway[edge.opposite->element]);
    });
}

void actor::MarkSilhouetteEdges(GeomMesh* mesh, GeomDisplayMesh* display) {
    const auto facesAway = [&](int element) { return mesh->elems[element].elemFlags & kElementFacesAway; };
    MarkEdges(display, mesh, [&](const DisplayEdge& edge) {
        if (facesAway(edge.element)) return true;
        return edge.opposite ? !facesAway(edge.opposite->element) : mesh->elems[edge.element].kind != kLineElement;
    });
}

void actor::ClearEdgeFlags(GeomDisplayMesh* display) {
    for (DisplayEdge& edge : display->Edges()) edge.marks &= ~1u;
}
