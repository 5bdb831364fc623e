#include "plugins/testing/test_host.h"

#include <csignal>

#include "macshim/files/open_files.h"
#include "plugins/kit/plugin_entry.h"

namespace {

TestHost* current = nullptr;

// ---- Scene ----

Vector3 PlaceOf(const TestMesh& mesh, size_t vertex, float frame) {
    return mesh.vertices[vertex] + Vector3{mesh.moveWithFrame * frame, 0, 0};
}

std::vector<Vector3> Normals(const TestMesh& mesh) {
    std::vector<Vector3> normals(mesh.vertices.size());
    for (const TestFace& face : mesh.faces) {
        if (face.corners.size() < 3) continue;
        const auto corner = [&](size_t i) { return mesh.vertices[size_t(face.corners[i])]; };
        const Vector3 normal = Cross(corner(1) - corner(0), corner(2) - corner(0));
        for (const int32_t vertex : face.corners) normals[size_t(vertex)] += normal;
    }
    for (Vector3& normal : normals) normal = Normalized(normal);
    return normals;
}

// ---- The flat tables of an export ----

struct Tables {
    std::vector<Vector3> coordinates, normals;
    std::vector<GeomTexVertex> textureCoordinates;  // v from the top
    std::vector<IndexedTriangle> triangles;
    std::vector<ObjectRecord> objects;
    std::vector<MeshCountsRecord> counts;  // of each object
    std::vector<PhotometryRecord> photometries;
    Handle packed = nullptr;

    MeshCountsRecord All() const {
        return {int32_t(triangles.size()), int32_t(coordinates.size()), int32_t(normals.size()),
                int32_t(textureCoordinates.size())};
    }
    Handle Pack(int bytesMissing) const {
        std::string bytes;
        const auto add = [&](const auto& item) { bytes.append(reinterpret_cast<const char*>(&item), sizeof item); };
        const MeshCountsRecord all = All();
        add(PackedMesh{all.triangles, all.coordinates, all.normals, all.textureCoordinates});
        for (const IndexedTriangle& t : triangles) {
            PackedTriangle packed{uint32_t(t.object) | uint32_t(t.edges) << 29};
            std::ranges::copy(t.coordinates, packed.coordinates);
            std::ranges::copy(t.normals, packed.normals);
            std::ranges::copy(t.textureCoordinates, packed.textureCoordinates);
            add(packed);
        }
        std::ranges::for_each(coordinates, add);
        std::ranges::for_each(normals, add);
        std::ranges::for_each(textureCoordinates, add);
        const Handle handle = NewHandle(Size(bytes.size() - size_t(bytesMissing)));
        memcpy(*handle, bytes.data(), bytes.size() - size_t(bytesMissing));
        return handle;
    }
    ResolvedTriangle Resolve(const IndexedTriangle& t) const {
        ResolvedTriangle out{.object = t.object, .edges = t.edges, .photometry = t.photometry};
        for (int i = 0; i < 3; ++i) {
            out.coordinates[i] = coordinates.at(size_t(t.coordinates[i]));
            if (!normals.empty()) out.normals[i] = normals.at(size_t(t.normals[i]));
            if (!textureCoordinates.empty())
                out.textureCoordinates[i] = textureCoordinates.at(size_t(t.textureCoordinates[i]));
        }
        return out;
    }
};
Tables tables;  // of the export or import at work
int importState = 0;

template <typename Record>
Record Named(Record record, const std::string& name) {
    name.copy(record.name, sizeof record.name - 1);
    return record;
}

Tables MakeTables(const std::vector<TestMesh>& scene, bool useMaterials) {
    Tables out;
    for (const TestMesh& mesh : scene) {
        if (!mesh.isMarked) continue;
        const int32_t vertexBase = int32_t(out.coordinates.size());
        const int32_t textureBase = int32_t(out.textureCoordinates.size());
        const auto number = int16_t(out.objects.size() + 1);
        const auto photometry = int16_t(out.photometries.size() + 1);
        const size_t firstTriangle = out.triangles.size();
        if (useMaterials)
            for (size_t i = 0; i < mesh.materials.size(); ++i) {
                const float* colour = mesh.materials[i].KdColor;
                const auto part = [&](int c) { return uint32_t(colour[c] * 255) << (16 - 8 * c); };
                out.photometries.push_back(
                    Named<PhotometryRecord>({.colour = part(0) | part(1) | part(2)}, mesh.materialNames[i]));
            }
        else
            out.photometries.push_back(Named<PhotometryRecord>({}, mesh.displayName));
        out.objects.push_back(
            Named<ObjectRecord>({.photometry = photometry, .selected = number == 1}, mesh.displayName));
        const std::vector<Vector3> normals = Normals(mesh);
        out.coordinates.insert(out.coordinates.end(), mesh.vertices.begin(), mesh.vertices.end());
        out.normals.insert(out.normals.end(), normals.begin(), normals.end());
        for (const GeomTexVertex& place : mesh.textureVertices)
            out.textureCoordinates.push_back({place.u, 1 - place.v});
        for (const TestFace& face : mesh.faces)
            for (size_t i = 2; i < face.corners.size(); ++i) {
                IndexedTriangle triangle{.object = number};
                triangle.photometry = int16_t(photometry + (useMaterials ? face.material : 0));
                const size_t corners[] = {0, i - 1, i};
                for (int c = 0; c < 3; ++c) {
                    triangle.coordinates[c] = triangle.normals[c] = vertexBase + face.corners[corners[c]];
                    if (!face.textureCorners.empty())
                        triangle.textureCoordinates[c] = textureBase + face.textureCorners[corners[c]];
                }
                out.triangles.push_back(triangle);
            }
        const auto vertices = int32_t(mesh.vertices.size());
        out.counts.push_back(
            {int32_t(out.triangles.size() - firstTriangle), vertices, vertices, int32_t(mesh.textureVertices.size())});
    }
    return out;
}

template <typename List, typename Value>
int32_t Get(const List& list, int32_t index, Value* value) {
    if (index < 0 || size_t(index) >= list.size() || !value) return kPlugInBadParameter;
    *value = list[size_t(index)];
    return kPlugInDone;
}

template <typename List, typename Value>
int32_t Set(List& list, int32_t index, const Value* value) {
    if (index < 0 || size_t(index) >= list.size() || !value) return kPlugInBadParameter;
    list[size_t(index)] = *value;
    return kPlugInDone;
}

template <typename Record>
int32_t Fixed(Record* record) {
    *record = {};
    return kPlugInDone;
}

template <typename Record>
int32_t FixedAt(int32_t, Record* record) {
    *record = {};
    return kPlugInDone;
}

template <int16_t number>
int32_t Number(int16_t* out) {
    *out = number;
    return kPlugInDone;
}

// ---- Blocks, each behind its size ----

constexpr int32_t kBlockHead = 16;

int32_t& SizeOf(void* block) {
    return *reinterpret_cast<int32_t*>(static_cast<char*>(block) - kBlockHead);
}

int32_t Reallocate(void* block, int32_t size, void** out) {
    *out = block;
    if (size < 0 || size > current->memoryLeft) return kPlugInNoMemory;
    auto* memory = static_cast<char*>(
        realloc(block ? static_cast<char*>(block) - kBlockHead : nullptr, size_t(size) + kBlockHead));
    if (!memory) return kPlugInNoMemory;
    if (!block) {
        ++current->blocksInUse;
        memset(memory, 0xA5, size_t(size) + kBlockHead);
    }
    *out = memory + kBlockHead;
    SizeOf(*out) = size;
    return kPlugInDone;
}

const BlockSuite kBlocks = {
    .Allocate = [](int32_t size, void** block) { return Reallocate(nullptr, size, block); },
    .Free = [](void* block) -> int32_t {
        if (!block) return kPlugInDone;
        --current->blocksInUse;
        free(static_cast<char*>(block) - kBlockHead);
        return kPlugInDone;
    },
    .Reallocate = Reallocate,
    .GetSize = [](const void* block, int32_t* size) -> int32_t {
        if (!block || !size) return kPlugInBadParameter;
        *size = SizeOf(const_cast<void*>(block));
        return kPlugInDone;
    },
    .ReleaseSuite = SuiteNotImplemented,
    .ClearPair = SuiteNotImplemented,
};

// ---- Formats, user ----

std::string Text(ConstStringPtr text) {
    return {reinterpret_cast<const char*>(text + 1), text[0]};
}

const FileFormatSuite kFormats = {
    .AddFileFormat = [](intptr_t, const char*, const FileFormatParams* params, int32_t options, void*) -> int32_t {
        current->formats.push_back({params->fileType, 0, Text(params->title), "", options});
        return kPlugInDone;
    },
};

const QnfFileFormatSuite kQnfFormats = {
    .AddFileFormat = [](intptr_t, const char*, QnfFileFormatRecord* record, int32_t options, void*) -> int32_t {
        current->formats.push_back(
            {record->fileType, record->secondType, Text(record->title), Text(record->extension), options});
        return kPlugInDone;
    },
};

const UserSuite kUser = {
    .Cancelled = []() -> int32_t { return current->cancelled || current->largestProgress > current->cancelsBeyond; },
    .Progress = [](int32_t now, int32_t maximum) -> int32_t {
        EXPECT_LE(now, maximum);
        current->largestProgress = std::max(current->largestProgress, now);
        return 0;
    },
    .ProgressText = SuiteNotImplemented,
    .EndProgress = SuiteNotImplemented,
};

// ---- The scene itself ----

struct Mesh {  // a GeomMesh over the arrays of an object
    explicit Mesh(const TestMesh& from, float frame) {
        for (size_t i = 0; i < from.vertices.size(); ++i) vertices.push_back(PlaceOf(from, i, frame));
        textureVertices = from.textureVertices;
        groupNames.resize((from.groupNames.size() / 32 + 1) * 32);
        for (size_t i = 0; i < from.groupNames.size(); ++i) from.groupNames[i].copy(groupNames[i].text, 15);
        records = from.materials;
        for (size_t i = 0; i < records.size(); ++i) {
            GeomMaterial& material = materials.emplace_back();
            from.materialNames[i].copy(material.name, 31);
            from.materialNames[i].copy(records[i].name, 31);
            material.material = &records[i];
        }
        for (const TestFace& face : from.faces) {
            elements.push_back({int32_t(sets.size()), int32_t(face.corners.size()), 0,
                                face.corners.size() > 2 ? face.kind : kLineElement, face.material});
            textureElements.push_back({int32_t(textureSets.size()), int32_t(face.textureCorners.size())});
            sets.insert(sets.end(), face.corners.begin(), face.corners.end());
            textureSets.insert(textureSets.end(), face.textureCorners.begin(), face.textureCorners.end());
            groupBits.resize(groupBits.size() + groupNames.size() / 32);
            for (const int group : face.groups) groupBits[groupBits.size() - 1] |= 1u << group;
        }
        mesh = {.verts = vertices.data(),
                .numbVerts = int32_t(vertices.size()),
                .sets = sets.data(),
                .numbSets = int32_t(sets.size()),
                .elems = elements.data(),
                .numbElems = int32_t(elements.size()),
                .texture = textureVertices.empty() ? nullptr : &texture,
                .numbMaterials = int32_t(materials.size()),
                .materials = materials.data(),
                .groupCapacity = int32_t(groupNames.size()),
                .groupNames = groupNames.data(),
                .groupBits = groupBits.data(),
                .flags = from.isMarked ? kMeshMarked : 0u};
        texture = {textureVertices.data(),      int32_t(textureVertices.size()), textureSets.data(),
                   int32_t(textureSets.size()), textureElements.data(),          int32_t(textureElements.size())};
    }
    Mesh(const Mesh&) = delete;

    GeomMesh mesh;
    GeomTexture texture;
    std::vector<Vector3> vertices;
    std::vector<int32_t> sets, textureSets;
    std::vector<GeomElement> elements;
    std::vector<GeomTexVertex> textureVertices;
    std::vector<GeomTexElement> textureElements;
    std::vector<GeomMaterial> materials;
    std::vector<ImportedMaterial> records;
    std::vector<GeomGroupName> groupNames;
    std::vector<uint32_t> groupBits;
};

// Map n is a picture of 4 x 2 pixels, the first row red, the second blue. Map 13 has the name of map 3.
struct SceneAccess : CPlugInSceneAccess {
    int32_t NewScene(int32_t) override { return -1; }
    int32_t GetFrameRate() override { return 30; }
    int32_t GetFrameCount() override { return 30; }
    int32_t SetFrame(float to) override {
        frame = to;
        return 0;
    }
    int32_t EnumerateGeometry(TvxGeometryEnumerator* enumerator) override {
        for (const TestMesh& object : current->scene) {
            if (frame > float(object.lastFrameShown)) continue;
            Mesh mesh(object, frame);
            const std::vector<Vector3> normals = Normals(object);
            if (enumerator->Enumerate(object.internalName.c_str(), object.displayName.c_str(), &mesh.mesh,
                                      normals.data(), nullptr))
                return -1;
        }
        return 0;
    }
    int32_t WalkHierarchy(PlugInVisitor*) override { return 0; }
    int32_t GetImageMapRecord(int32_t map, ImageMapFile* file) override {
        snprintf(file->path, sizeof file->path, "%s%s\\map%d.png", current->textureFolder.c_str(),
                 map < 10 ? "" : "\\more", map % 10);
        return 0;
    }
    int32_t GetSecondListRecord(int32_t map, ImageMapFile* file) override {
        snprintf(file->path, sizeof file->path, "C:\\textures\\bump%d.png", map);
        return 0;
    }
    int32_t SetMaxTextureSize(int32_t) override { return 0; }
    int32_t ReleaseImages() override { return 0; }
    int32_t LoadMaterialImages(MaterialRecord*) override { return 0; }
    int32_t SelectTexture(int32_t, int32_t* width, int32_t* height) override {
        *width = 4;
        *height = 2;
        return 0;
    }
    int32_t GetTextureName(char* name) override {
        strcpy(name, "map.png");
        return 0;
    }
    int32_t ReadTextureRows(int32_t x, int32_t y, int32_t count, int32_t rows, uint8_t* pixels) override {
        if (x < 0 || y < 0 || x + count > 4 || y + rows > 2) return -1;
        for (int row = y; row < y + rows; ++row)
            for (int i = 0; i < count; ++i) {
                *pixels++ = row ? 0 : 255;
                *pixels++ = 0;
                *pixels++ = row ? 255 : 0;
            }
        return 0;
    }
    float frame = 0;
} sceneAccess;

struct Receiver : TvxGeometryEnumerator {
    int32_t Enumerate(const char* internalName, const char* displayName, GeomMesh* mesh, const Vector3*,
                      const Vector3*) override {
        const auto isThere = [&](int32_t corner) { return corner >= 0 && corner < mesh->numbVerts; };
        if (std::ranges::none_of(std::span(mesh->sets, size_t(mesh->numbSets)), isThere)) return kPlugInCannot;
        TestMesh& out = current->meshes.emplace_back();
        out.internalName = internalName;
        out.displayName = displayName;
        const auto vertices = mesh->Vertices();
        out.vertices.assign(vertices.begin(), vertices.end());
        if (mesh->texture)
            out.textureVertices.assign(mesh->texture->tverts, mesh->texture->tverts + mesh->texture->numbTVerts);
        for (int i = 0; i < mesh->groupCapacity && mesh->groupNames[i].text[0]; ++i)
            out.groupNames.push_back(mesh->groupNames[i].text);
        for (const GeomMaterial& material : mesh->Materials()) {
            const auto& record = static_cast<const ImportedMaterial&>(*material.material);
            out.materialNames.push_back(material.name);
            out.textureFiles.push_back(record.textureFile ? record.textureFile : "");
            out.materials.push_back(record);
        }
        for (int i = 0; i < mesh->numbElems; ++i) {
            TestFace& face = out.faces.emplace_back();
            const auto corners = mesh->Corners(mesh->elems[i]), textureCorners = mesh->TexCorners(i);
            face.corners.assign(corners.begin(), corners.end());
            face.textureCorners.assign(textureCorners.begin(), textureCorners.end());
            face.material = mesh->elems[i].material;
            for (int slot = 0; slot < mesh->groupCapacity; ++slot)
                if (mesh->IsInGroup(i, slot)) face.groups.push_back(slot);
        }
        return 0;
    }
} receiver;
PlugInVisitor visitor;

// ---- The 3D suite ----

enum { kFresh, kIndexed, kPolygons, kRejected, kArray, kStream };

template <typename List, typename Value>
int32_t SetIn(int state, List& list, int32_t index, const Value* value) {
    return importState == state ? Set(list, index, value) : int32_t(kPlugInCannot);
}

const FileFormat3DSuite k3D = {
    .GetObjectMeshView = [](int32_t object, ObjectMeshView** out) -> int32_t {
        *out = nullptr;
        if (object < 1 || size_t(object) > tables.objects.size()) return kPlugInBadParameter;
        MeshCountsRecord base{};
        for (int i = 0; i < object - 1; ++i) {
            base.triangles += tables.counts[i].triangles;
            base.coordinates += tables.counts[i].coordinates;
            base.textureCoordinates += tables.counts[i].textureCoordinates;
        }
        const MeshCountsRecord& counts = tables.counts[object - 1];
        auto* view = *out = new ObjectMeshView{.photometry = tables.objects[object - 1].photometry};
        view->object = uint8_t(object);
        view->numFaces = counts.triangles;
        view->numVertices = view->numNormals = counts.coordinates;
        view->numTextureCoordinates = counts.textureCoordinates;
        view->vertices = tables.coordinates.data() + base.coordinates;
        view->normals = tables.normals.data() + base.coordinates;
        view->textureCoordinates = tables.textureCoordinates.data() + base.textureCoordinates;
        auto* faces = new MeshViewFace[counts.triangles];
        auto* indices = new int32_t[counts.triangles * 9];
        view->faces = faces;
        for (int i = 0; i < counts.triangles; ++i) {
            const IndexedTriangle& triangle = tables.triangles[base.triangles + i];
            for (int c = 0; c < 3; ++c) {
                indices[9 * i + c] = triangle.coordinates[c] - base.coordinates;
                indices[9 * i + 3 + c] = triangle.normals[c] - base.coordinates;
                indices[9 * i + 6 + c] = triangle.textureCoordinates[c] - base.textureCoordinates;
            }
            faces[i] = {3, indices + 9 * i, indices + 9 * i + 3, indices + 9 * i + 6};
        }
        return kPlugInDone;
    },
    .FreeObjectMeshView = [](ObjectMeshView* view) -> int32_t {
        if (view->numFaces) delete[] view->faces[0].coordinates;
        delete[] view->faces;
        delete view;
        return kPlugInDone;
    },
    .GetRetainedImport = [](void*** list, void*** tag) -> int32_t {
        *list = &current->retainedList;
        *tag = &current->retainedTag;
        return kPlugInDone;
    },
    .RetainImport = [](void* list, void* tag) -> int32_t {
        current->retainedList = list;
        current->retainedTag = tag;
        return kPlugInDone;
    },
    .BeginTextures = SuiteNotImplemented,
    .CreateTexture = [](ConstStringPtr, int32_t, int32_t, void* texture) -> int32_t {
        *static_cast<void**>(texture) = current;
        return kPlugInDone;
    },
    .GetObjectExtraInfo = [](ObjectExtraInfo* info, int32_t object, int32_t kind) -> int32_t {
        *info = object == 1 && kind == 0 ? current->texture : ObjectExtraInfo();
        return kPlugInDone;
    },
    .DuplicateTexture = [](void* texture, void** copy) -> int32_t {
        *copy = texture;
        return kPlugInDone;
    },
    .SetTextureMap = [](int32_t, int32_t material, void*, int32_t) -> int32_t {
        current->textureMaps.push_back(material);
        return kPlugInDone;
    },

    .BeginExport = [](ExportHeader* header) -> int32_t {
        if (current->cancelled) return kPlugInCancelled;
        tables = MakeTables(current->scene, header && header->useMaterials);
        if (header) {
            header->creator = 'TV3A';
            header->scale = 103.2258f;
        }
        return tables.objects.empty() ? kPlugInCannot : kPlugInDone;
    },
    .GetSceneName = [](char* name) -> int32_t {
        strcpy(name, " Untitled");
        return kPlugInDone;
    },
    .GetViewport = Fixed,
    .GetView = Fixed,
    .CountObjects = [](int16_t* count) -> int32_t {
        *count = int16_t(tables.objects.size());
        return kPlugInDone;
    },
    .GetObject = [](int32_t object, ObjectRecord* out) { return Get(tables.objects, object - 1, out); },
    .GetMaxObjects = Number<kMaxSuiteObjects>,
    .CountPhotometries = [](int16_t* count) -> int32_t {
        *count = int16_t(tables.photometries.size());
        return kPlugInDone;
    },
    .GetPhotometry =
        [](int32_t photometry, PhotometryRecord* out) {
            return photometry ? Get(tables.photometries, photometry - 1, out) : Fixed(out);
        },
    .FindPhotometryObject = [](int32_t photometry, int16_t* object) -> int32_t {
        *object = -1;
        for (size_t i = tables.objects.size(); i-- > 0;)
            if (tables.objects[i].photometry == photometry) *object = int16_t(i + 1);
        return kPlugInDone;
    },
    .GetPhotometrySlots = [](int16_t* count) -> int32_t {
        *count = int16_t(tables.photometries.size() + 1);
        return kPlugInDone;
    },
    .CountLights = Number<1>,
    .GetAmbient = Fixed,
    .GetLight = FixedAt,
    .GetMaxLights = Number<3>,
    .GetTextureMap = FixedAt,
    .GetTextureFile = FixedAt,
    .GetTexturePlacement = FixedAt,
    .GetTextureWrap = FixedAt,
    .GetTextureAccuracy = FixedAt,
    .GetMaxTextureObjects = Number<kMaxSuiteObjects>,
    .GetBackground = Fixed,
    .GetEmptyFlag = {Fixed, Fixed, Fixed},
    .GetMaxMapIndex = Number<5>,
    .HasIndexedMesh = [](uint8_t* answer) -> int32_t {
        *answer = current->meshForms;
        return kPlugInDone;
    },
    .GetExportOption = [](Handle* packedMesh) -> int32_t {
        *packedMesh = tables.packed = tables.Pack(current->packedBytesMissing);
        return kPlugInDone;
    },
    .GetMeshCounts = [](int32_t object, MeshCountsRecord* counts) -> int32_t {
        if (object) return Get(tables.counts, object - 1, counts);
        *counts = tables.All();
        return kPlugInDone;
    },
    .GetTri = [](int32_t index, IndexedTriangle* out) { return Get(tables.triangles, index, out); },
    .GetCoord = [](int32_t index, Vector3* out) { return Get(tables.coordinates, index, out); },
    .GetVertexNormal = [](int32_t index, Vector3* out) { return Get(tables.normals, index, out); },
    .GetTextureCoord =
        [](int32_t index, GeomTexVertex* out) {
            return tables.textureCoordinates.empty() ? Fixed(out) : Get(tables.textureCoordinates, index, out);
        },
    .CountTriangles = [](int32_t* count) -> int32_t {
        *count = int32_t(tables.triangles.size());
        return kPlugInDone;
    },
    .GetTriangle = [](int32_t index, ResolvedTriangle* out) -> int32_t {
        IndexedTriangle triangle;
        if (const int32_t result = Get(tables.triangles, index, &triangle)) return result;
        *out = tables.Resolve(triangle);
        return kPlugInDone;
    },
    .EndExport = []() -> int32_t {
        tables = {};
        return kPlugInDone;
    },

    .BeginImport = [](ImportHeader*) -> int32_t {
        tables = {};
        importState = kFresh;
        current->triangles.clear();
        current->retainedList = current->retainedTag = nullptr;
        return kPlugInDone;
    },
    .SetImportName = SuiteNotImplemented,
    .SetViewport = SuiteNotImplemented,
    .SetView = SuiteNotImplemented,
    .SetObjectCount = [](int32_t count) -> int32_t {
        if (count < 1 || count > kMaxSuiteObjects) return kPlugInBadParameter;
        tables.objects.resize(size_t(count));
        return kPlugInDone;
    },
    .SetObject = [](int32_t object, const ObjectRecord* record) { return Set(tables.objects, object - 1, record); },
    .SetPhotometryCount = [](int32_t count) -> int32_t {
        if (count < 0 || count > kMaxSuiteObjects) return kPlugInBadParameter;
        tables.photometries.resize(size_t(count));
        return kPlugInDone;
    },
    .SetPhotometry = [](int32_t photometry, const PhotometryRecord* record) -> int32_t {
        return photometry ? Set(tables.photometries, photometry - 1, record) : int32_t(kPlugInDone);
    },
    .SetLightCount = SuiteNotImplemented,
    .SetAmbient = SuiteNotImplemented,
    .SetLight = SuiteNotImplemented,
    .CheckObjectIndex = SuiteNotImplemented,
    .SetTextureFile = SuiteNotImplemented,
    .SetTexturePlacement = SuiteNotImplemented,
    .CheckTextureIndex = SuiteNotImplemented,
    .CheckObjectIndexFlag = SuiteNotImplemented,
    .SetBackground = SuiteNotImplemented,
    .SetBackgroundFile = SuiteNotImplemented,
    .SetEnvironmentFile = SuiteNotImplemented,
    .SetFlatPhotometry = SuiteNotImplemented,
    .RejectImport = [](int32_t) -> int32_t {
        importState = kRejected;
        return kPlugInNotImplemented;
    },
    .BeginMesh = [](const MeshCountsRecord* counts) -> int32_t {
        if (importState != kPolygons) importState = kIndexed;
        tables.triangles.resize(size_t(counts->triangles));
        tables.coordinates.resize(size_t(counts->coordinates));
        tables.normals.resize(size_t(counts->normals));
        tables.textureCoordinates.resize(size_t(counts->textureCoordinates));
        return kPlugInDone;
    },
    .SetTri = [](int32_t i, const IndexedTriangle* in) { return SetIn(kIndexed, tables.triangles, i, in); },
    .SetCoord = [](int32_t i, const Vector3* in) { return SetIn(kIndexed, tables.coordinates, i, in); },
    .SetVertexNormal = [](int32_t i, const Vector3* in) { return SetIn(kIndexed, tables.normals, i, in); },
    .SetTextureCoord = [](int32_t i,
                          const GeomTexVertex* in) { return SetIn(kIndexed, tables.textureCoordinates, i, in); },
    .SetTriangleCount = [](int32_t count) -> int32_t {
        if (importState != kFresh) return kPlugInCannot;
        importState = kArray;
        current->triangles.resize(size_t(count));
        return kPlugInDone;
    },
    .SetTriangle = [](int32_t i, const ResolvedTriangle* in) { return SetIn(kArray, current->triangles, i, in); },
    .BeginTriangles = []() -> int32_t {
        if (importState != kFresh) return kPlugInCannot;
        importState = kStream;
        return kPlugInDone;
    },
    .AddTriangle = [](const ResolvedTriangle* triangle) -> int32_t {
        if (importState != kStream) return kPlugInCannot;
        current->triangles.push_back(*triangle);
        return kPlugInDone;
    },
    .CheckTriangles = []() -> int32_t { return importState == kStream ? kPlugInDone : kPlugInCannot; },
    .EndImport = []() -> int32_t {
        if (importState == kFresh) return kPlugInCannot;
        if (importState == kRejected) return kPlugInNotImplemented;
        if (importState == kIndexed) try {
                for (const IndexedTriangle& triangle : tables.triangles)
                    current->triangles.push_back(tables.Resolve(triangle));
            } catch (const std::out_of_range&) {  // of a corner
                return kPlugInBadParameter;
            }
        current->objects = tables.objects;
        current->photometries = tables.photometries;
        current->isImported = true;
        return kPlugInDone;
    },
    .AbortImport = []() -> int32_t {
        current->triangles.clear();
        current->isAborted = true;
        return kPlugInDone;
    },
    .ShowImportMessage = [](const char* text) -> int32_t {
        current->messages.push_back(text);
        return kPlugInDone;
    },
    .ReleaseObjectExtraInfo = SuiteNotImplemented,
    .ImportOptionsDialog = [](int16_t*, int16_t*, uint8_t* cancelled) -> int32_t {
        *cancelled = current->cancelsOptions;
        return kPlugInDone;
    },
    .GetPolygon = SuiteNotImplemented,
    .BeginPolygons = SuiteNotImplemented,
    .AddPolygon = SuiteNotImplemented,
    .EndPolygons = SuiteNotImplemented,
    .OpenSceneAccess = [](SceneAccessInfo* info) -> int32_t {
        *info = {&sceneAccess, current->firstFrame, current->lastFrame};
        return kPlugInDone;
    },
    .CloseSceneAccess = SuiteNotImplemented,
    .OpenImportReceivers = [](ImportReceivers* receivers) -> int32_t {
        *receivers = {&receiver, &visitor};
        return kPlugInDone;
    },
    .CloseImportReceivers = SuiteNotImplemented,
};

// ---- Finding a suite ----

const BasicSuite kBasic = {
    .AcquireSuite = [](const char* name, int32_t version, const void** suite) -> int32_t {
        const struct {
            const char* name;
            int32_t newest;
            const void* table;
        } all[] = {{BlockSuite::kName, 2, &kBlocks},
                   {FileFormatSuite::kName, 4, &kFormats},
                   {FileFormat3DSuite::kName, 4, &k3D},
                   {UserSuite::kName, 2, &kUser},
                   {QnfFileFormatSuite::kName, 1, &kQnfFormats}};
        *suite = nullptr;
        for (const auto& entry : all) {
            if (std::string_view(name) != entry.name) continue;
            const auto other = current->newestVersions.find(name);
            if (version > (other == current->newestVersions.end() ? entry.newest : other->second)) break;
            *suite = entry.table;
            return kPlugInDone;
        }
        return kPlugInNoSuite;
    },
    .ReleaseSuite = SuiteNotImplemented,
};

}  // namespace

std::vector<TestMesh> TestScene() {
    TestMesh cube{.internalName = "box:1", .displayName = "Big Box"};
    for (const float y : {-1.0f, 1.0f})
        for (const auto& [x, z] : {std::pair(-1.0f, 1.0f), {1.0f, 1.0f}, {1.0f, -1.0f}, {-1.0f, -1.0f}})
            cube.vertices.push_back({x, y, z});
    cube.textureVertices = {{0, 0}, {1, 0}, {1, 1}, {0, 1}};
    const std::vector<int32_t> square = {0, 1, 2, 3};
    cube.faces = {{{0, 1, 5, 4}, square}, {{1, 2, 6, 5}, square}, {{2, 3, 7, 6}, square},
                  {{3, 0, 4, 7}, square}, {{3, 2, 1, 0}, square}, {{4, 5, 6, 7}, square, 1}};
    cube.materials.resize(2);
    cube.materialNames = {"red", "green"};
    const float red[] = {1, 0, 0, 1}, green[] = {0, 1, 0, 1};
    std::copy_n(red, 4, cube.materials[0].KdColor);
    std::copy_n(green, 4, cube.materials[1].KdColor);

    TestMesh plate{.internalName = "plate:1", .displayName = "Plate"};
    plate.vertices = {{2, 0, 0}, {3, 0, 0}, {3, 1, 0}, {2, 1, 0}};
    plate.faces = {{square, {}}};
    plate.materials = {cube.materials[0]};
    plate.materialNames = {"red"};
    return {cube, plate};
}

TestHost::TestHost() {
    current = this;
    head.basicSuite = &kBasic;
}

TestHost::~TestHost() {
    kBlocks.Free(head.globals);
    current = nullptr;
}

int32_t TestHost::Call(const char* selector, PlugInMessage& message) {
    static_cast<PlugInMessage&>(message) = head;
    const int32_t result = ENTRYPOINT(selector, &message);
    head.globals = message.globals;
    return result;
}

int32_t TestHost::Call(const char* selector) {
    PlugInMessage message;
    return Call(selector, message);
}

int32_t TestHost::StartUp() {
    void* const before = head.globals;
    const int32_t result = Call(kSelectStartup);
    Call(kSelectUnload);
    if (head.globals != before) kBlocks.Free(before);
    return result;
}

int32_t TestHost::Run(const std::string& path, FormatTask task) {
    FileFormatMessage message;
    message.task = task;
    FSSpec file;
    FSMakeFSSpec(0, 0, PString(path), &file);
    message.file.volume = file.vRefNum;
    message.file.directory = file.parID;
    memcpy(message.file.name, file.name, sizeof file.name);
    Call(kSelectReload);
    int32_t result = skipsOptions ? kPlugInDone : Call(kSelectGetParameters, message);
    if (!result) result = Call(kSelectGo, message);
    Call(kSelectUnload);
    return result;
}

int32_t TestHost::Import(const std::string& path) {
    return Run(path, FormatTask::Import);
}

int32_t TestHost::Export(const std::string& path) {
    return Run(path, FormatTask::Export);
}

PlugInTest::PlugInTest()
    : texts(OpenResFile(PString(host::WindowsPath(PLUGIN_FOLDER) + "\\" + kFileFormat.resourceFile))) {
    EXPECT_GT(texts, 0) << kFileFormat.resourceFile;
    SetResLoad(true);
    UseResFile(texts);
    EXPECT_EQ(host.StartUp(), 0);
}

PlugInTest::~PlugInTest() {
    CloseResFile(texts);
}

void PlugInTest::ExpectFailedExportsToBeExplained(const std::string& name) {
    folder.Write(name, "old");
    {
        const FullDisk full;
        EXPECT_EQ(host.Export(folder.Windows(name)), kPlugInCancelled);
    }
    host.scene[1].vertices[0].x = NAN;
    EXPECT_EQ(host.Export(folder.Windows(name)), kPlugInCancelled);
    host.scene.clear();
    EXPECT_EQ(host.Export(folder.Windows(name)), kPlugInCancelled);
    EXPECT_THAT(host.messages,
                testing::ElementsAre(testing::EndsWith("The disk is full."), testing::HasSubstr("extreme value"),
                                     testing::StartsWith('"' + name + "\" has not been written: nothing that")));
    EXPECT_EQ(folder.Read(name), "old");
    EXPECT_EQ(std::distance(std::filesystem::directory_iterator(folder.Host()), {}), 1);
}

int32_t PlugInTest::ExportAnswering(const std::string& name, const std::string& answer) {
    host::HostScript(("wait\n" + answer + "\n").c_str());
    const int32_t result = host.Export(folder.Windows(name));
    for (EventRecord event; !host::HostScriptDone();) WaitNextEvent(everyEvent, &event, 1, nullptr);
    return result;
}

FullDisk::FullDisk() {
    getrlimit(RLIMIT_FSIZE, &before);
    const rlimit little = {100, before.rlim_max};
    std::signal(SIGXFSZ, SIG_IGN);
    setrlimit(RLIMIT_FSIZE, &little);
}

FullDisk::~FullDisk() {
    setrlimit(RLIMIT_FSIZE, &before);
}
