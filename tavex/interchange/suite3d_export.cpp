#include "tavex/interchange/suite3d_export.h"

#include <algorithm>
#include <map>
#include <tuple>
#include <unordered_map>

#include "tavex/base/arrays.h"
#include "tavex/base/resource_ids.h"
#include "tavex/base/text_lines_and_paths.h"
#include "tavex/interchange/host_suites.h"
#include "tavex/interchange/plugin_host.h"
#include "tavex/interchange/suite3d_table.h"
#include "tavex/scene/actor/actor.h"
#include "tavex/scene/export_receiver.h"
#include "tavex/scene/figure/figure.h"
#include "tavex/scene/geometry/material.h"
#include "tavex/scene/geometry/mesh_measures.h"
#include "tavex/scene/globals.h"
#include "tavex/scene/scene_listener.h"
#include "tavex/scene/universe/universe.h"

namespace {

constexpr int16_t kTransferringText = 40;
constexpr int16_t kManyMaterialsText = 23;

ExportFrames exportFrames;
ExportMode exportMode = ExportMode::None;
bool isFirstFrame = true;
bool onePerPart = false;

struct Polygon {
    int16_t object = 0, photometry = 0;
    int32_t first = 0, count = 0;  // in the lists of corners
};

// The scene as flat arrays, from BeginExport to EndExport. Objects are the figures, or their parts, and the props.
class ExportTables final : public ExportReceiver {
  public:
    int32_t Build(CUniverse& scene, bool usePolygons, bool useMaterials, bool onePerPart);

    std::vector<Vector3> coordinates, normals;
    std::vector<GeomTexVertex> textureCoordinates;
    std::vector<IndexedTriangle> triangles;
    std::vector<Polygon> polygons;
    std::vector<int32_t> polygonCorners, polygonTextureCorners;
    std::vector<ObjectRecord> objects;
    std::vector<MeshCountsRecord> firsts, counts;  // of each object: where it begins, and how much it has
    std::vector<PhotometryRecord> photometries;
    size_t nextPolygon = 0;

    bool HasPolygonLayout() const { return usePolygons; }
    MeshCountsRecord All() const {
        return {int32_t(usePolygons ? polygons.size() : triangles.size()), int32_t(coordinates.size()),
                int32_t(normals.size()), int32_t(textureCoordinates.size()), largestPolygon};
    }
    GeomTexVertex TextureCoordinate(int32_t index) const {
        const GeomTexVertex& place = textureCoordinates[size_t(index)];
        return {place.u, lowestV + highestV - place.v};
    }
    ResolvedTriangle Resolve(const IndexedTriangle& triangle) const;

  private:
    struct Owner {  // a prop or a figure
        const CSceneElement* element;
        std::vector<actor*> actors;
        bool isFigure;
    };
    static std::vector<Owner> FindOwners(CUniverse& scene);
    int32_t Emit(const Owner& owner, int number, PlugInProgress& progress);
    void BeginObject(const std::string& name);
    void EndObject();
    void AddPolygons(int32_t vertexBase, int32_t textureBase);
    void AddPhotometries(const Owner& owner, int number);
    int16_t PhotometryOf(int material) const;
    void JoinWelds();

    int AddExportCoords(int count, const Vector3* points) override;
    int AddExportTexCoords(int count, const GeomTexVertex* points) override;
    int AddExportNormals(int count, const Vector3* points) override;
    int AddExportTriangleTexIndices(int base, const int32_t* corners, int count) override;
    int AddExportTriangle(int base, const int32_t* corners, int material) override;

    bool usePolygons = false, useMaterials = false, onePerPart = false;
    int32_t largestPolygon = 3;
    float lowestV = 0, highestV = 1;
    bool manyObjects = false;

    int16_t ownerPhotometry = 0;                                    // the first of the owner at work
    std::map<const actor*, std::vector<int16_t>> partPhotometries;  // of its actors' materials
    const actor* part = nullptr;                                    // at work
    const GeomMesh* mesh = nullptr;                                 // its geometry
    int32_t textureIndices[3] = {};                                 // of the next triangle
    std::unordered_map<const actor*, int32_t> firstCoordinates;
};
std::unique_ptr<ExportTables> tables;

template <typename Record>
void SetName(Record& record, const std::string& name) {
    record.name[name.copy(record.name, sizeof record.name - 1)] = 0;
}

bool IsWanted(const actor* object) {
    return object->HasFlag(kActorMarked) && !object->IsKindOf(kLightType) && !object->IsKindOf(kCameraType) &&
           object->geometry && object->displayMesh && object->geometry->numbVerts && object->geometry->numbElems;
}

std::vector<ExportTables::Owner> ExportTables::FindOwners(CUniverse& scene) {
    std::vector<Owner> owners;
    for (actor* object : scene.actors)
        if (IsWanted(object)) owners.push_back({object, {object}, false});
    for (figure* body : scene.figures) {
        if (!body->root) continue;
        Owner owner{body, {}, true};
        for (actor* part : body->actors)
            if (IsWanted(part)) owner.actors.push_back(part);
        if (!owner.actors.empty()) owners.push_back(owner);
    }
    return owners;
}

int32_t ExportTables::Build(CUniverse& scene, bool polygonLayout, bool withMaterials, bool partByPart) {
    usePolygons = polygonLayout;
    useMaterials = withMaterials;
    onePerPart = partByPart;
    const std::vector<Owner> owners = FindOwners(scene);
    size_t actors = 0, objectCount = 0;
    for (const Owner& owner : owners) {
        actors += owner.actors.size();
        objectCount += onePerPart ? owner.actors.size() : 1;
    }
    if (!objectCount) return kPlugInCannot;
    manyObjects = objectCount > 1;

    PlugInProgress progress(GetIndexedString(kMessageTexts, kTransferringText), int32_t(actors));
    int number = 0;
    for (const Owner& owner : owners)
        if (const int32_t result = Emit(owner, ++number, progress)) return result;
    if (!onePerPart) JoinWelds();
    return gMemoryFailed ? kPlugInNoMemory : kPlugInDone;
}

int32_t ExportTables::Emit(const Owner& owner, int number, PlugInProgress& progress) {
    AddPhotometries(owner, number);
    const bool isWhole = !owner.isFigure || !onePerPart;
    if (isWhole) BeginObject(owner.element->displayName);
    for (actor* each : owner.actors) {
        if (!isWhole) BeginObject(each->displayName);
        const auto vertexBase = int32_t(coordinates.size()), textureBase = int32_t(textureCoordinates.size());
        firstCoordinates[each] = vertexBase;
        part = each;
        mesh = each->geometry;
        if (each->ExportGeometry(*this, vertexBase, textureBase, !usePolygons)) return kPlugInNoMemory;
        if (usePolygons) AddPolygons(vertexBase, textureBase);
        if (!isWhole) EndObject();
        if (progress.Step()) return kPlugInCancelled;
    }
    if (isWhole) EndObject();
    return kPlugInDone;
}

void ExportTables::BeginObject(const std::string& name) {
    ObjectRecord& object = objects.emplace_back();
    object.photometry = ownerPhotometry;
    object.selected = objects.size() == 1;
    SetName(object, name);
    firsts.push_back(All());
}

void ExportTables::EndObject() {
    const MeshCountsRecord now = All(), &first = firsts.back();
    counts.push_back({now.triangles - first.triangles, now.coordinates - first.coordinates, now.normals - first.normals,
                      now.textureCoordinates - first.textureCoordinates, largestPolygon});
}

// Parts of a figure show its materials, if they have none of their own.
static void BindMaterials(actor& part) {
    if (!part.figure || part.HasFlag(kActorCustomMaterial)) return part.BindGeometryMaterials();
    for (GeomMaterial& entry : part.geometry->Materials())
        part.figure->FindMaterial(entry.name, &entry.material, &entry.presetMaterial);
}

static PhotometryRecord LookOf(const MaterialRecord* material) {
    PhotometryRecord photometry;
    if (!material) return photometry;
    const float *colour = material->KdColor, *highlight = material->KsColor;
    const auto byte = [&](int i) { return uint32_t(std::clamp(colour[i], 0.0f, 1.0f) * 255); };
    photometry.colour = byte(0) << 16 | byte(1) << 8 | byte(2);
    photometry.diffuse = colour[3];
    // A photometry has no colour for highlights: a dark one makes them weak.
    photometry.specular = highlight[3] * std::max({highlight[0], highlight[1], highlight[2]});
    return photometry;
}

// Materials of one name are one, unless they look different: a body part can have its own.
void ExportTables::AddPhotometries(const Owner& owner, int number) {
    const auto add = [&](PhotometryRecord photometry, const std::string& name) {
        SetName(photometry, manyObjects ? name + ":" + std::to_string(number) : name);
        photometries.push_back(photometry);
        return int16_t(photometries.size());
    };
    partPhotometries.clear();
    ownerPhotometry = int16_t(photometries.size() + 1);
    std::map<std::tuple<std::string, uint32_t, float, float>, int16_t> known;
    for (actor* each : owner.actors) {
        if (!useMaterials) break;
        BindMaterials(*each);
        for (const GeomMaterial& entry : each->geometry->Materials()) {
            const PhotometryRecord look = LookOf(entry.material);
            int16_t& photometry = known[{entry.name, look.colour, look.diffuse, look.specular}];
            if (!photometry) photometry = add(look, entry.name);
            partPhotometries[each].push_back(photometry);
        }
    }
    if (known.empty()) add({}, owner.element->displayName);
}

int16_t ExportTables::PhotometryOf(int material) const {
    const auto own = partPhotometries.find(part);
    const bool isThere = own != partPhotometries.end() && material >= 0 && size_t(material) < own->second.size();
    return isThere ? own->second[size_t(material)] : ownerPhotometry;
}

int ExportTables::AddExportCoords(int count, const Vector3* points) {
    coordinates.insert(coordinates.end(), points, points + count);
    return 0;
}

int ExportTables::AddExportNormals(int count, const Vector3* points) {
    normals.insert(normals.end(), points, points + count);
    return 0;
}

int ExportTables::AddExportTexCoords(int count, const GeomTexVertex* points) {
    textureCoordinates.insert(textureCoordinates.end(), points, points + count);
    for (int i = 0; i < count; ++i) {
        lowestV = std::min(lowestV, points[i].v);
        highestV = std::max(highestV, points[i].v);
    }
    return 0;
}

int ExportTables::AddExportTriangleTexIndices(int base, const int32_t* corners, int count) {
    for (int i = 0; i < 3; ++i) textureIndices[i] = i < count ? base + corners[i] : 0;
    return 0;
}

int ExportTables::AddExportTriangle(int base, const int32_t* corners, int material) {
    IndexedTriangle& triangle = triangles.emplace_back();
    triangle.object = int16_t(objects.size());
    triangle.photometry = PhotometryOf(material);
    for (int i = 0; i < 3; ++i) {
        triangle.coordinates[i] = triangle.normals[i] = base + corners[i];
        triangle.textureCoordinates[i] = std::exchange(textureIndices[i], 0);
    }
    return 0;
}

void ExportTables::AddPolygons(int32_t vertexBase, int32_t textureBase) {
    for (int i = 0; i < mesh->numbElems; ++i) {
        const GeomElement& element = mesh->elems[i];
        if (element.IsHidden() || !element.IsFace() || element.count < 3) continue;
        polygons.push_back(
            {int16_t(objects.size()), PhotometryOf(element.material), int32_t(polygonCorners.size()), element.count});
        largestPolygon = std::max(largestPolygon, element.count);
        const auto textureCorners = mesh->TexCorners(i);
        for (int32_t corner = 0; corner < element.count; ++corner) {
            polygonCorners.push_back(vertexBase + mesh->Corners(element)[corner]);
            polygonTextureCorners.push_back(textureCorners.empty() ? 0 : textureBase + textureCorners[corner]);
        }
    }
}

// Parts that grow together share their points along the seam, so that a figure is one connected mesh.
void ExportTables::JoinWelds() {
    std::vector<int32_t> same(coordinates.size());
    for (size_t i = 0; i < same.size(); ++i) same[i] = int32_t(i);
    const auto resolve = [&](int32_t point) {
        while (same[size_t(point)] != point) point = same[size_t(point)];
        return point;
    };
    for (const auto& [part, first] : firstCoordinates) {
        for (int weld = 0; weld < part->weldCount; ++weld) {
            const auto other = firstCoordinates.find(part->weldedActors[weld]);
            if (other == firstCoordinates.end() || !part->figure || other->first->figure != part->figure) continue;
            const std::vector<int32_t>& map = part->weldMaps[weld];
            for (size_t i = 0; i < map.size(); ++i) {
                if (map[i] < 0) continue;
                // The smaller index stays: the result does not depend on the order of the parts.
                const int32_t a = resolve(first + int32_t(i)), b = resolve(other->second + map[i]);
                same[size_t(std::max(a, b))] = std::min(a, b);
            }
        }
    }
    for (IndexedTriangle& triangle : triangles)
        for (int i = 0; i < 3; ++i) triangle.coordinates[i] = triangle.normals[i] = resolve(triangle.coordinates[i]);
    for (int32_t& corner : polygonCorners) corner = resolve(corner);
}

ResolvedTriangle ExportTables::Resolve(const IndexedTriangle& triangle) const {
    ResolvedTriangle out{.object = triangle.object, .photometry = triangle.photometry};
    for (int i = 0; i < 3; ++i) {
        out.coordinates[i] = coordinates[size_t(triangle.coordinates[i])];
        out.normals[i] = normals[size_t(triangle.normals[i])];
        if (!textureCoordinates.empty()) out.textureCoordinates[i] = TextureCoordinate(triangle.textureCoordinates[i]);
    }
    return out;
}

// ---- The entries of the suite ----

template <typename Record>
int32_t PutDefault(Record* out) {
    if (!out) return kPlugInBadParameter;
    *out = {};
    return kPlugInDone;
}

template <typename Record>
int32_t PutDefaultAt(int32_t, Record* out) {
    return PutDefault(out);
}

template <int16_t number>
int32_t PutNumber(int16_t* out) {
    *out = number;
    return kPlugInDone;
}

// Items of the tables, by their number from 0.
template <auto list, typename Record>
int32_t Put(int32_t index, Record* out) {
    if (!tables) return kPlugInCannot;
    const auto& items = (*tables).*list;
    if (!out || index < 0 || size_t(index) >= items.size()) return kPlugInBadParameter;
    *out = items[size_t(index)];
    return kPlugInDone;
}

template <auto list>
int16_t Count() {
    return tables ? int16_t(((*tables).*list).size()) : 0;
}

// Plug-ins get so many materials. The faces of all others look plain in the file.
void TellOfManyMaterials() {
    std::string text = GetIndexedString(kPlugInTexts, kManyMaterialsText);
    for (const size_t number : {tables->photometries.size(), size_t(kMaxSuiteObjects - 1)})
        if (const size_t place = text.find("%d"); place != text.npos) text.replace(place, 2, std::to_string(number));
    gPlugInServices.showMessage(text);
}

int32_t BeginExport(ExportHeader* header) {
    tables = nullptr;
    const ExportHeader wanted = header ? *header : ExportHeader();
    const bool usePolygons = wanted.layout == kPolygonLayout;
    if (isFirstFrame) {
        onePerPart = exportFrames.selectionChanged;
        if (!onePerPart && !gPlugInServices.askOnePerPart(onePerPart)) return kPlugInCancelled;
    }
    exportMode = usePolygons ? ExportMode::Polygons : ExportMode::Triangles;
    if (header) {
        *header = {.creator = 'TV3A',
                   .creatorText = "Tavex 4.0",
                   .layout = wanted.layout,
                   .isFirstFrame = isFirstFrame,
                   .plugInFlag = wanted.plugInFlag,
                   .useMaterials = wanted.useMaterials,
                   .scale = 103.22581f};
    }
    if (!gCurrentScene) return kPlugInCannot;
    gCurrentScene->Notify(cmdWatchCursor);
    auto made = std::make_unique<ExportTables>();
    const int32_t result = made->Build(*gCurrentScene, usePolygons, wanted.useMaterials, onePerPart);
    if (result) return gCurrentScene->Notify(cmdArrowCursor), result;
    tables = std::move(made);
    if (isFirstFrame && wanted.useMaterials && tables->photometries.size() >= kMaxSuiteObjects) TellOfManyMaterials();
    return kPlugInDone;
}

int32_t EndExport() {
    tables = nullptr;
    if (gCurrentScene) gCurrentScene->Notify(cmdArrowCursor);
    return kPlugInDone;
}

int32_t GetViewport(ViewportRecord* viewport) {
    ViewRect view;
    if (gCurrentScene) gCurrentScene->GetViewRect(&view);
    *viewport = {int16_t(view.Height()), int16_t(view.Width()), int16_t(view.top), int16_t(view.left)};
    return kPlugInDone;
}

int32_t GetObject(int32_t object, ObjectRecord* record) {
    *record = {};
    return Put<&ExportTables::objects>(object - 1, record);
}

int32_t GetPhotometry(int32_t photometry, PhotometryRecord* record) {
    *record = {};
    if (photometry == 0) return kPlugInDone;
    if (photometry >= kMaxSuiteObjects) return kPlugInBadParameter;
    return Put<&ExportTables::photometries>(photometry - 1, record);
}

int32_t FindPhotometryObject(int32_t photometry, int16_t* object) {
    *object = -1;
    if (!tables) return kPlugInCannot;
    if (photometry < 1 || size_t(photometry) > tables->photometries.size()) return kPlugInBadParameter;
    const auto found = std::ranges::find(tables->objects, photometry, &ObjectRecord::photometry);
    if (found != tables->objects.end()) *object = int16_t(found - tables->objects.begin() + 1);
    return kPlugInDone;
}

int32_t GetLight(int32_t light, LightRecord* record) {
    return light < 0 || light > 3 ? kPlugInBadParameter : PutDefault(record);
}

int32_t GetMeshCounts(int32_t object, MeshCountsRecord* counts) {
    if (!tables) return kPlugInCannot;
    if (object) return Put<&ExportTables::counts>(object - 1, counts);
    *counts = tables->All();
    return kPlugInDone;
}

int32_t GetTextureCoord(int32_t index, GeomTexVertex* place) {
    *place = {};
    if (tables && tables->textureCoordinates.empty()) return kPlugInDone;
    const int32_t result = Put<&ExportTables::textureCoordinates>(index, place);
    if (!result) *place = tables->TextureCoordinate(index);
    return result;
}

int32_t GetTriangle(int32_t index, ResolvedTriangle* record) {
    IndexedTriangle triangle;
    if (const int32_t result = Put<&ExportTables::triangles>(index, &triangle)) return result;
    *record = tables->Resolve(triangle);
    return kPlugInDone;
}

int32_t GetPolygon(int32_t index, PolygonRecord* out) {
    if (!tables) return kPlugInCannot;
    const size_t count = size_t(tables->All().triangles);
    if (!out || !out->coordinates || !out->normals || !out->textureCoordinates || index < 0 || size_t(index) >= count)
        return kPlugInBadParameter;
    if (index == 0) tables->nextPolygon = 0;
    if (tables->nextPolygon >= count) return kPlugInCannot;
    const size_t next = tables->nextPolygon++;
    if (!tables->HasPolygonLayout()) {
        const IndexedTriangle& triangle = tables->triangles[next];
        out->object = triangle.object;
        out->count = 3;
        out->photometry = triangle.photometry;
        std::copy_n(triangle.coordinates, 3, out->coordinates);
        std::copy_n(triangle.normals, 3, out->normals);
        std::copy_n(triangle.textureCoordinates, 3, out->textureCoordinates);
        return kPlugInDone;
    }
    const Polygon& polygon = tables->polygons[next];
    out->object = polygon.object;
    out->count = int16_t(polygon.count);
    out->photometry = polygon.photometry;
    std::copy_n(&tables->polygonCorners[size_t(polygon.first)], polygon.count, out->coordinates);
    std::copy_n(out->coordinates, polygon.count, out->normals);
    std::copy_n(&tables->polygonTextureCorners[size_t(polygon.first)], polygon.count, out->textureCoordinates);
    return kPlugInDone;
}

// A view with everything that it points to.
struct OwnedMeshView : ObjectMeshView {
    std::vector<MeshViewFace> faceList;
    std::vector<int32_t> indices;
    std::vector<GeomTexVertex> textureList;
};

int32_t GetObjectMeshView(int32_t object, ObjectMeshView** out) {
    *out = nullptr;
    if (!tables || tables->HasPolygonLayout()) return kPlugInCannot;
    if (object < 1 || size_t(object) > tables->objects.size()) return kPlugInBadParameter;
    const MeshCountsRecord &first = tables->firsts[size_t(object - 1)], &count = tables->counts[size_t(object - 1)];
    ObjectRecord& record = tables->objects[size_t(object - 1)];
    BoundingBox box;
    InitBounds(&box);
    ExtendBounds(tables->coordinates.data() + first.coordinates, count.coordinates, &box);
    if (count.coordinates)
        record.extents = {box.minimum.x, box.maximum.x, box.minimum.y, box.maximum.y, box.minimum.z, box.maximum.z};
    record.hasExtents = 1;

    auto view = std::make_unique<OwnedMeshView>();
    view->selected = record.selected;
    view->photometry = record.photometry;
    view->extents = record.extents;
    std::ranges::copy(record.textureMap, view->textureMap);
    std::ranges::copy(record.textureVector, view->textureVector);
    view->object = uint8_t(object);
    view->numFaces = count.triangles;
    view->numVertices = count.coordinates;
    view->numNormals = count.normals;
    view->numTextureCoordinates = count.textureCoordinates;
    view->vertices = tables->coordinates.data() + first.coordinates;
    view->normals = tables->normals.data() + first.normals;
    for (int32_t i = 0; i < count.textureCoordinates; ++i)
        view->textureList.push_back(tables->TextureCoordinate(first.textureCoordinates + i));
    view->textureCoordinates = view->textureList.data();

    view->indices.reserve(size_t(count.triangles) * 9);
    for (int32_t i = 0; i < count.triangles; ++i) {
        const IndexedTriangle& triangle = tables->triangles[size_t(first.triangles + i)];
        const int32_t* own = view->indices.data() + view->indices.size();
        for (const int32_t index : triangle.coordinates) view->indices.push_back(index - first.coordinates);
        for (const int32_t index : triangle.normals) view->indices.push_back(index - first.normals);
        for (const int32_t index : triangle.textureCoordinates)
            view->indices.push_back(std::max(index - first.textureCoordinates, 0));
        view->faceList.push_back({3, own, own + 3, own + 6});
    }
    view->faces = view->faceList.data();
    *out = view.release();
    return kPlugInDone;
}

int32_t FreeObjectMeshView(ObjectMeshView* view) {
    delete static_cast<OwnedMeshView*>(view);
    return kPlugInDone;
}

}  // namespace

void SetExportFrameRange(const ExportFrames& frames) {
    exportFrames = frames;
}

const ExportFrames& ExportFrameRange() {
    return exportFrames;
}

void SetExportFirstFrame(bool isFirst) {
    isFirstFrame = isFirst;
}

ExportMode GetExportMode() {
    return exportMode;
}

void SetExportMode(ExportMode mode) {
    exportMode = mode;
}

void FillExportEntries(FileFormat3DSuite& suite) {
    suite.GetObjectMeshView = GetObjectMeshView;
    suite.FreeObjectMeshView = FreeObjectMeshView;
    suite.GetObjectExtraInfo = [](ObjectExtraInfo* info, int32_t, int32_t) { return PutDefault(info); };

    suite.BeginExport = BeginExport;
    suite.EndExport = EndExport;
    suite.GetSceneName = [](char* name) -> int32_t {
        strcpy(name, " Untitled");
        return kPlugInDone;
    };
    suite.GetViewport = GetViewport;
    suite.GetView = PutDefault;
    suite.CountObjects = [](int16_t* count) -> int32_t {
        *count = Count<&ExportTables::objects>();
        return kPlugInDone;
    };
    suite.GetObject = GetObject;
    suite.GetMaxObjects = PutNumber<kMaxSuiteObjects>;
    suite.CountPhotometries = [](int16_t* count) -> int32_t {
        *count = Count<&ExportTables::photometries>();
        return kPlugInDone;
    };
    suite.GetPhotometry = GetPhotometry;
    suite.FindPhotometryObject = FindPhotometryObject;
    suite.GetPhotometrySlots = [](int16_t* count) -> int32_t {
        *count = int16_t(Count<&ExportTables::photometries>() + 1);
        return kPlugInDone;
    };
    suite.CountLights = PutNumber<1>;
    suite.GetAmbient = PutDefault;
    suite.GetLight = GetLight;
    suite.GetMaxLights = PutNumber<3>;
    suite.GetTextureMap = PutDefaultAt;
    suite.GetTextureFile = PutDefaultAt;
    suite.GetTexturePlacement = PutDefaultAt;
    suite.GetTextureWrap = PutDefaultAt;
    suite.GetTextureAccuracy = PutDefaultAt;
    suite.GetMaxTextureObjects = PutNumber<kMaxSuiteObjects>;
    suite.GetBackground = PutDefault;
    std::ranges::fill(suite.GetEmptyFlag, PutDefault<char>);
    suite.GetMaxMapIndex = PutNumber<5>;
    suite.HasIndexedMesh = [](uint8_t* answer) -> int32_t {
        *answer = 5;
        return kPlugInDone;
    };
    suite.GetExportOption = [](Handle* packedMesh) -> int32_t {
        *packedMesh = nullptr;
        return kPlugInNotImplemented;
    };

    suite.GetMeshCounts = GetMeshCounts;
    suite.GetTri = Put<&ExportTables::triangles, IndexedTriangle>;
    suite.GetCoord = Put<&ExportTables::coordinates, Vector3>;
    suite.GetVertexNormal = Put<&ExportTables::normals, Vector3>;
    suite.GetTextureCoord = GetTextureCoord;
    suite.CountTriangles = [](int32_t* count) -> int32_t {
        *count = tables ? int32_t(tables->triangles.size()) : 0;
        return kPlugInDone;
    };
    suite.GetTriangle = GetTriangle;
    suite.GetPolygon = GetPolygon;
}
