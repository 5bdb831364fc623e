#include "tavex/interchange/suite3d_import.h"

#include <algorithm>
#include <cmath>
#include <memory>

#include "macshim/files/paths_and_volumes.h"
#include "platform/files.h"
#include "tavex/base/alert_hook.h"
#include "tavex/base/arrays.h"
#include "tavex/base/resource_ids.h"
#include "tavex/base/safe_numbers.h"
#include "tavex/base/text_lines_and_paths.h"
#include "tavex/interchange/host_suites.h"
#include "tavex/interchange/image_engine.h"
#include "tavex/interchange/plugin_host.h"
#include "tavex/interchange/suite3d_table.h"
#include "tavex/scene/actor/actor.h"
#include "tavex/scene/geometry/image_maps.h"
#include "tavex/scene/geometry/material.h"
#include "tavex/scene/geometry/mesh_editing.h"
#include "tavex/scene/geometry/mesh_measures.h"
#include "tavex/scene/globals.h"
#include "tavex/scene/scene_listener.h"
#include "tavex/scene/universe/universe.h"

ImportOptions gImportOptions;

namespace {

constexpr int16_t kImportedName = 11;
constexpr int16_t kMaterialName = 57;
constexpr int16_t kTransferringText = 40;
constexpr float kFigureHeight = 0.6975f;
constexpr size_t kLongestName = 31;

int importCounter = 1;
std::string importedPath;

// ---- From a mesh to a prop ----

std::string Formatted(std::string text, std::string_view name, int number) {
    if (!text.empty()) text = WithName(text, name);
    if (const size_t place = text.find("%d"); place != text.npos) text.replace(place, 2, std::to_string(number));
    return text;
}

void Place(GeomMesh* mesh) {
    const ImportOptions& options = gImportOptions;
    Vector3 minimum, maximum, centre;
    GeomBounds(mesh, &minimum, &maximum, &centre);
    if (options.centre) GeomTranslate(mesh, -centre.x, -centre.y, -centre.z);
    if (options.normalize) {
        const Vector3 size = maximum - minimum;
        const float extent = std::max({size.x, size.y, size.z}), share = options.sizePercent * 0.01f;
        GeomScale(mesh, extent > 0 ? share * kFigureHeight / extent : share);
    }
    GeomTranslate(mesh, options.offset[0], options.offset[1], options.offset[2]);
    if (options.setOnFloor) GeomSetFloor(mesh, 0);
}

// The next number that no object of the scene has.
std::string FreeName(std::string_view fileName) {
    const std::string format = GetIndexedString(kObjectNameTexts, kImportedName);
    for (;; ++importCounter) {
        const size_t room = kLongestName - std::to_string(importCounter).size() - 1;
        const std::string name = Formatted(format, fileName.substr(0, room), importCounter);
        if (name.empty() || !gCurrentScene->FindActor(name)) return ++importCounter, name;
    }
}

// The prop finds its materials by their names.
void Bind(GeomMaterial& entry, MaterialRecord& material) {
    static_assert(sizeof entry.name == sizeof material.name);
    memcpy(material.name, entry.name, sizeof material.name);
    entry.material = entry.presetMaterial = &material;
}

// A model in pieces turns about the point from which its file measures.
void ShowFileOrigin(actor& prop) {
    prop.SetOriginPoint({}, true);
    prop.SetEndPoint({0.3f, 0.3f, 0});
    prop.SetDisplayOrigin(true, false);
    prop.UpdateTransforms();
    gCurrentScene->Notify(cmdActorsChanged);  // the dials of the origin are there now
    gCurrentScene->Notify(cmdEvaluateRedraw);
}

// The mesh comes from a file of unknown origin: it is checked before anything else walks its corners.
int32_t MakeProp(GeomMesh* mesh, std::string_view fileName, bool isInPieces) {
    if (!gCurrentScene) return kPlugInCannot;
    for (Vector3& vertex : mesh->Vertices())
        for (float* part : {&vertex.x, &vertex.y, &vertex.z}) *part = Bounded(*part, kLargestFileNumber);
    if (gImportOptions.weldVertices && !GeomWeldVertices(mesh)) return kPlugInNoMemory;
    GeomValidateElements(mesh);
    if (!mesh->numbElems) return kPlugInCannot;
    Place(mesh);
    actor* prop = gCurrentScene->CreatePropFromGeometry(mesh, FreeName(fileName));
    if (prop && isInPieces) ShowFileOrigin(*prop);
    return prop ? kPlugInDone : kPlugInNoMemory;
}

// ---- Meshes that arrive whole ----

// The place of the only image with the name that the scene shows, or 0.
int ShownImage(std::string_view name, bool isBump) {
    const int count = isBump ? gImageMaps.BumpMapCount() : gImageMaps.TextureMapCount();
    int found = 0;
    for (int place = 2; place <= count; ++place) {
        const ImageMapRecord* map = isBump ? gImageMaps.BumpMapAt(place) : gImageMaps.TextureMapAt(place);
        if (map->name != name || !map->IsLoaded()) continue;
        if (found) return 0;
        found = place;
    }
    return found;
}

int TextureOf(const char* file, bool isBump) {
    if (!file || !*file) return 1;
    const std::string_view name = NameIn(file);
    std::string path = file;
    if (path == name) {
        if (const int shown = ShownImage(name, isBump)) return shown;
        path.insert(0, DirectoryIn(importedPath));
        std::string own;  // of the program, perhaps
        if (!host::FileExists(path.c_str())) own = FindInFavoriteFolders(ProgramFolderPath() + file);
        if (!own.empty()) path = own;
    }
    return isBump ? gImageMaps.AddBumpMap(name, path) : gImageMaps.AddTextureMap(name, path);
}

const MaterialRecord kPlain = {.KdColor = {0.8f, 0.8f, 0.8f, 1}, .KsColor = {0.2f, 0.2f, 0.2f, 1}};

struct MeshReceiver final : TvxGeometryEnumerator {
    int32_t Enumerate(const char*, const char* displayName, GeomMesh* given, const Vector3*, const Vector3*) override {
        if (!given || !given->numbVerts || !given->numbSets || !given->numbElems) return kPlugInCannot;
        const GeomMeshPtr mesh(CopyGeomMesh(given));
        if (!mesh) return kPlugInNoMemory;
        if (!mesh->numbMaterials) GeomAddPreviewMaterial(mesh.get());
        std::vector<MaterialRecord> materials(size_t(mesh->numbMaterials), kPlain);
        for (size_t i = 0; i < materials.size(); ++i) {
            const MaterialRecord* own = i < size_t(given->numbMaterials) ? given->materials[i].material : nullptr;
            if (const auto* imported = static_cast<const ImportedMaterial*>(own)) {
                CopyMaterial(&materials[i], *imported);
                materials[i].textureIndex = TextureOf(imported->textureFile, false);
                materials[i].bumpIndex = TextureOf(imported->bumpFile, true);
            }
            Bind(mesh->materials[i], materials[i]);
        }
        GeomValidateElements(mesh.get());
        if (gImportOptions.reverseWinding) GeomReverseWinding(mesh.get());
        GeomFlipTextureCoords(mesh.get(), gImportOptions.flipU, gImportOptions.flipV);
        return MakeProp(mesh.get(), displayName, false);
    }
};

std::unique_ptr<MeshReceiver> receiver;
std::unique_ptr<PlugInVisitor> visitor;

// ---- Meshes that arrive piece by piece ----

enum class State { Fresh, Indexed, Polygons, Rejected, Array, Stream };

struct Import {
    State state = State::Fresh;
    bool keepWinding = false;
    GeomMeshPtr mesh{NewGeomMeshDefault()};
    std::vector<ObjectRecord> objects;
    std::vector<PhotometryRecord> photometries;  // one more than declared
    MeshCountsRecord counts{};
    std::vector<Vector3> coordinates, normals;
    std::vector<GeomTexVertex> textureCoordinates;
    std::vector<IndexedTriangle> indexed;
    std::vector<ResolvedTriangle> resolved;
    std::vector<int32_t> cornerNormals;  // parallel to the corners of the mesh
    int32_t delivered = 0;
};
std::unique_ptr<Import> import;
void* retainedList = nullptr;
void* retainedTag = nullptr;

int MaterialOf(int photometry, int object) {
    if (photometry > 0) return photometry - 1;
    if (size_t(object - 1) < import->objects.size())
        return std::max(import->objects[size_t(object - 1)].photometry - 1, 0);
    return std::max(object - 1, 0);
}

int32_t BeginImport(ImportHeader* header) {
    import = std::make_unique<Import>();
    retainedList = retainedTag = nullptr;
    if (!import->mesh || !(import->mesh->texture = NewGeomTexture())) return import = nullptr, kPlugInNoMemory;
    if (header) {
        import->keepWinding = header->keepWinding;
        header->kind = 3;
        header->reserved = 0;
    }
    if (gCurrentScene) gCurrentScene->Notify(cmdWatchCursor);
    return kPlugInDone;
}

int32_t AbortImport() {
    if (import && gCurrentScene) gCurrentScene->Notify(cmdArrowCursor);
    import = nullptr;
    return kPlugInDone;
}

int32_t SetObjectCount(int32_t count) {
    if (!import) return kPlugInCannot;
    if (count < 1 || count > kMaxSuiteObjects) return kPlugInBadParameter;
    import->objects.resize(size_t(count), {});
    return kPlugInDone;
}

int32_t SetObject(int32_t object, const ObjectRecord* record) {
    if (!import || import->objects.empty()) return kPlugInCannot;
    if (!record || object < 1 || size_t(object) > import->objects.size()) return kPlugInBadParameter;
    import->objects[size_t(object - 1)] = *record;
    return kPlugInDone;
}

int32_t SetPhotometryCount(int32_t count) {
    if (!import) return kPlugInCannot;
    if (count < 0 || count > kMaxSuiteObjects) return kPlugInBadParameter;
    import->photometries.resize(size_t(count) + 1);
    return kPlugInDone;
}

int32_t SetPhotometry(int32_t photometry, const PhotometryRecord* record) {
    if (photometry == 0) return kPlugInDone;
    if (!import) return kPlugInCannot;
    if (!record || photometry < 0 || size_t(photometry) > import->photometries.size()) return kPlugInBadParameter;
    import->photometries[size_t(photometry - 1)] = *record;
    return kPlugInDone;
}

int32_t CheckIndex(int32_t index, const void*) {
    return index >= 0 && index < kMaxSuiteObjects ? kPlugInDone : kPlugInBadParameter;
}

// Counts that no memory could hold, or that are damaged.
template <typename List>
bool Resize(List& list, int32_t count) {
    constexpr uint64_t kMostBytes = 2'000'000'000;
    if (count < 0 || uint64_t(count) * sizeof(list[0]) > kMostBytes) return false;
    try {
        list.resize(size_t(count));
    } catch (const std::bad_alloc&) {
        return false;
    }
    return true;
}

int32_t BeginMesh(const MeshCountsRecord* counts) {
    if (!import) return kPlugInCannot;
    if (!counts) return kPlugInBadParameter;
    if (counts->largestPolygon == 3 && import->state != State::Polygons) {
        import->state = State::Indexed;
        if (!Resize(import->indexed, counts->triangles)) return kPlugInNoMemory;
    }
    if (!Resize(import->coordinates, counts->coordinates) || !Resize(import->normals, counts->normals) ||
        !Resize(import->textureCoordinates, counts->textureCoordinates))
        return kPlugInNoMemory;
    import->counts = *counts;
    return kPlugInDone;
}

template <typename Record, auto list, State... states>
int32_t Store(int32_t index, const Record* record) {
    if (!import || (... && (import->state != states))) return kPlugInCannot;
    auto& items = (*import).*list;
    if (!record || index < 0 || size_t(index) >= items.size()) return kPlugInBadParameter;
    items[size_t(index)] = *record;
    return kPlugInDone;
}

int32_t SetTri(int32_t index, const IndexedTriangle* triangle) {
    const int32_t result = Store<IndexedTriangle, &Import::indexed, State::Indexed>(index, triangle);
    if (!result) ++import->delivered;
    return result;
}

int32_t SetTriangleCount(int32_t count) {
    if (!import || import->state != State::Fresh) return kPlugInCannot;
    if (!Resize(import->resolved, count)) return kPlugInNoMemory;
    import->state = State::Array;
    return kPlugInDone;
}

int32_t BeginTriangles() {
    if (!import || import->state != State::Fresh) return kPlugInCannot;
    import->state = State::Stream;
    return kPlugInDone;
}

int32_t CheckTriangles() {
    return import && import->state == State::Stream ? kPlugInDone : kPlugInCannot;
}

// To the side that its normal looks to.
void OrientTriangle(ResolvedTriangle& triangle) {
    const auto& [a, b, c] = triangle.coordinates;
    if (!gImportOptions.orientToNormals || import->keepWinding) return;
    if (Dot(Cross(b - a, c - a), triangle.normals[0]) >= 0) return;
    std::swap(triangle.coordinates[0], triangle.coordinates[2]);
    std::swap(triangle.textureCoordinates[0], triangle.textureCoordinates[2]);
}

bool AddResolved(ResolvedTriangle triangle) {
    OrientTriangle(triangle);
    return GeomAddTriangle(import->mesh.get(), triangle.coordinates, triangle.textureCoordinates,
                           MaterialOf(triangle.photometry, triangle.object));
}

int32_t AddTriangle(const ResolvedTriangle* triangle) {
    if (!import || import->state != State::Stream) return kPlugInCannot;
    if (!triangle) return kPlugInBadParameter;
    return AddResolved(*triangle) ? kPlugInDone : kPlugInNoMemory;
}

int32_t BeginPolygons() {
    if (!import) return kPlugInCannot;
    import->state = State::Polygons;
    return kPlugInDone;
}

int32_t AddPolygon(const PolygonRecord* polygon) {
    if (!import || import->state != State::Polygons) return kPlugInCannot;
    if (!polygon || polygon->count < 3 || !polygon->coordinates) return kPlugInBadParameter;
    const bool hasTexture = polygon->textureCoordinates && polygon->textureCoordinates[0] != -1;
    if (!GeomAddElement(import->mesh.get(), polygon->coordinates, polygon->count,
                        hasTexture ? polygon->textureCoordinates : nullptr, hasTexture ? polygon->count : 0,
                        kFaceElement, nullptr, MaterialOf(polygon->photometry, polygon->object)))
        return kPlugInCannot;
    for (int i = 0; i < polygon->count; ++i)
        import->cornerNormals.push_back(polygon->normals ? polygon->normals[i] : -1);
    ++import->delivered;
    return kPlugInDone;
}

// ---- The end of an import ----

int32_t TakeResolved() {
    PlugInProgress progress(GetIndexedString(kMessageTexts, kTransferringText),
                            int32_t(import->resolved.size() / 1000 + 1));
    for (size_t i = 0; i < import->resolved.size(); ++i) {
        if (i % 1000 == 999 && progress.Step()) return kPlugInCancelled;
        if (!AddResolved(import->resolved[i])) return kPlugInNoMemory;
    }
    return kPlugInDone;
}

// Replaces an array of the mesh; false without memory.
template <typename Item>
bool Replace(Item*& items, int32_t& count, const std::vector<Item>& with) {
    Item* fresh = NewArrayOf<Item>(int32_t(with.size()));
    if (!fresh) return false;
    std::ranges::copy(with, fresh);
    FreeArray(items);
    items = fresh;
    count = int32_t(with.size());
    return true;
}

int32_t TakeIndexed() {
    GeomMesh* mesh = import->mesh.get();
    if (!Replace(mesh->verts, mesh->numbVerts, import->coordinates) ||
        !Replace(mesh->texture->tverts, mesh->texture->numbTVerts, import->textureCoordinates))
        return kPlugInNoMemory;
    const bool hasTexture = !import->textureCoordinates.empty();
    for (const IndexedTriangle& triangle : import->indexed) {
        if (!GeomAddElement(mesh, triangle.coordinates, 3, hasTexture ? triangle.textureCoordinates : nullptr,
                            hasTexture ? 3 : 0, kFaceElement, nullptr,
                            MaterialOf(triangle.photometry, triangle.object)))
            return kPlugInNoMemory;
        import->cornerNormals.insert(import->cornerNormals.end(), std::begin(triangle.normals),
                                     std::end(triangle.normals));
    }
    return kPlugInDone;
}

void OrientToNormals(GeomMesh* mesh) {
    const auto isNormal = [](int32_t index) { return index >= 0 && size_t(index) < import->normals.size(); };
    const bool isWhole =
        int32_t(import->cornerNormals.size()) == mesh->numbSets && std::ranges::all_of(import->cornerNormals, isNormal);
    if (gImportOptions.orientToNormals && !import->keepWinding && isWhole)
        GeomOrientToNormals(mesh, false, import->normals.data(), import->cornerNormals.data());
}

// One material for each photometry, with its colours.
std::vector<MaterialRecord> MakeMaterials(GeomMesh* mesh) {
    const size_t count = std::clamp<size_t>(import->photometries.size(), 2, 257) - 1;
    std::vector<MaterialRecord> materials(count);
    import->photometries.resize(count + 1);
    FreeArray(std::exchange(mesh->materials, nullptr));  // the one that elements get when there is none
    mesh->numbMaterials = 0;
    for (size_t i = 0; i < count; ++i) {
        const PhotometryRecord& photometry = import->photometries[i];
        std::string name(photometry.name, strnlen(photometry.name, sizeof photometry.name));
        if (name.empty()) name = Formatted(GetIndexedString(kMaterialNameTexts, kMaterialName), "", int(i) + 1);
        const int place = GeomAddMaterial(mesh, name.c_str());
        if (place != int(i)) {  // the name was there: its elements need one of their own all the same
            name = name.substr(0, kLongestName - 4) + "_" + std::to_string(i + 1);
            GeomAddMaterial(mesh, name.c_str());
        }
        for (int part = 0; part < 3; ++part) {
            const float colour = float(photometry.colour >> (16 - 8 * part) & 0xFF) / 255;
            materials[i].KdColor[part] = photometry.diffuse * colour;
            materials[i].KsColor[part] = photometry.specular * colour;
        }
    }
    for (size_t i = 0; i < count && i < size_t(mesh->numbMaterials); ++i) Bind(mesh->materials[i], materials[i]);
    return materials;
}

int32_t Complete() {
    if (import->delivered != import->counts.triangles) return kPlugInCannot;
    switch (import->state) {
        case State::Fresh: return kPlugInCannot;
        case State::Rejected: return kPlugInNotImplemented;
        case State::Stream: break;
        case State::Array:
            if (const int32_t result = TakeResolved()) return result;
            break;
        case State::Indexed:
            if (const int32_t result = TakeIndexed()) return result;
            break;
        case State::Polygons: {
            GeomMesh* mesh = import->mesh.get();
            if (!Replace(mesh->verts, mesh->numbVerts, import->coordinates) ||
                !Replace(mesh->texture->tverts, mesh->texture->numbTVerts, import->textureCoordinates))
                return kPlugInNoMemory;
        }
    }
    GeomMesh* mesh = import->mesh.get();
    if (gMemoryFailed || !mesh->numbElems || !mesh->numbVerts) return kPlugInCannot;
    const std::vector<MaterialRecord> materials = MakeMaterials(mesh);
    GeomFlipTextureCoords(mesh, gImportOptions.flipU, !gImportOptions.flipV);
    // Orienting needs the normals of each corner, and corners that exist.
    const int32_t corners = mesh->numbSets;
    GeomValidateElements(mesh);
    if (corners == mesh->numbSets) OrientToNormals(mesh);
    if (gImportOptions.reverseWinding) GeomReverseWinding(mesh);
    return MakeProp(mesh, BaseNameOfPath(importedPath), true);
}

int32_t EndImport() {
    if (!import) return kPlugInCannot;
    const int32_t result = Complete();
    AbortImport();
    return result;
}

}  // namespace

void ResetImportCounter() {
    importCounter = 1;
}

void SetImportedFile(std::string_view path) {
    importedPath = path;
}

void FillImportEntries(FileFormat3DSuite& suite) {
    suite.GetRetainedImport = [](void*** list, void*** tag) -> int32_t {
        *list = &retainedList;
        *tag = &retainedTag;
        return kPlugInDone;
    };
    suite.RetainImport = [](void* list, void* tag) -> int32_t {
        retainedList = list;
        retainedTag = tag;
        return kPlugInDone;
    };
    suite.BeginImport = BeginImport;
    suite.SetObjectCount = SetObjectCount;
    suite.SetObject = SetObject;
    suite.SetPhotometryCount = SetPhotometryCount;
    suite.SetPhotometry = SetPhotometry;
    suite.CheckObjectIndex = suite.CheckTextureIndex = CheckIndex;
    suite.CheckObjectIndexFlag = [](int32_t index, const void* flag) {
        return flag ? CheckIndex(index, flag) : int32_t(kPlugInBadParameter);
    };
    suite.RejectImport = [](int32_t) -> int32_t {
        if (import) import->state = State::Rejected;
        return kPlugInNotImplemented;
    };
    suite.BeginMesh = BeginMesh;
    suite.SetTri = SetTri;
    suite.SetCoord = Store<Vector3, &Import::coordinates, State::Indexed, State::Polygons>;
    suite.SetVertexNormal = Store<Vector3, &Import::normals, State::Indexed, State::Polygons>;
    suite.SetTextureCoord = Store<GeomTexVertex, &Import::textureCoordinates, State::Indexed, State::Polygons>;
    suite.SetTriangleCount = SetTriangleCount;
    suite.SetTriangle = Store<ResolvedTriangle, &Import::resolved, State::Array>;
    suite.BeginTriangles = BeginTriangles;
    suite.AddTriangle = AddTriangle;
    suite.CheckTriangles = CheckTriangles;
    suite.EndImport = EndImport;
    suite.AbortImport = AbortImport;
    suite.ShowImportMessage = [](const char* text) -> int32_t {
        gPlugInServices.showMessage(text ? text : "");
        return kPlugInDone;
    };
    suite.ImportOptionsDialog = [](int16_t*, int16_t*, uint8_t* cancelled) -> int32_t {
        *cancelled = !gPlugInServices.editImportOptions(gImportOptions);
        return kPlugInDone;
    };
    suite.BeginPolygons = BeginPolygons;
    suite.AddPolygon = AddPolygon;
    suite.OpenImportReceivers = [](ImportReceivers* receivers) -> int32_t {
        if (!receivers) return kPlugInBadParameter;
        receiver = std::make_unique<MeshReceiver>();
        visitor = std::make_unique<PlugInVisitor>();
        *receivers = {receiver.get(), visitor.get()};
        return kPlugInDone;
    };
    suite.CloseImportReceivers = []() -> int32_t {
        receiver = nullptr;
        visitor = nullptr;
        return kPlugInDone;
    };
}
