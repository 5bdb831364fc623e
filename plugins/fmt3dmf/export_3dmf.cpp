#include "plugins/fmt3dmf/export_3dmf.h"

#include <map>
#include <numeric>
#include <tuple>
#include <unordered_map>

#include "platform/files.h"
#include "plugins/fmt3dmf/alerts.h"
#include "plugins/fmt3dmf/mf3d/object_types.h"
#include "plugins/fmt3dmf/mf3d/output_stream.h"
#include "plugins/fmt3dmf/results.h"
#include "plugins/fmt3dmf/retained_list.h"
#include "plugins/kit/file_path.h"
#include "plugins/kit/sound_numbers.h"
#include "plugins/kit/suite_acquisition.h"

namespace {

constexpr int kTextureKinds = 5;

void CheckCancelled() {
    if (gUserSuite->Cancelled()) StopWith(kPlugInCancelled);
}

// The faces of an object that have the same colours, and their mesh. Vertices keep their order, and an object in one
// piece keeps all of them: shapes that are made elsewhere have to fit the same vertices again.
struct Piece {
    std::vector<const MeshViewFace*> faces;
    MF3DMesh mesh;

    void MakeMesh(const ObjectMeshView& view) {
        mesh.type = kMF3DObjMesh;
        mesh.faceCount = uint32_t(faces.size());
        std::vector<bool> isUsed(size_t(view.numVertices), faces.size() == size_t(view.numFaces));
        for (const MeshViewFace* face : faces)
            for (const int32_t vertex : Vertices(*face)) isUsed[size_t(vertex)] = true;
        std::vector<uint32_t> numbers(isUsed.size());
        for (size_t i = 0; i < isUsed.size(); ++i) {
            numbers[i] = uint32_t(mesh.vertices.size());
            if (isUsed[i]) mesh.vertices.push_back(view.vertices[i]);
        }
        for (const MeshViewFace* face : faces) {
            mesh.sizes.push_back(face->count);
            for (const int32_t vertex : Vertices(*face)) mesh.indices.push_back(numbers[size_t(vertex)]);
        }
        while (mesh.vertices.size() < 3) mesh.vertices.emplace_back();  // readers ask for them, whatever the faces are
    }

  private:
    static std::span<const int32_t> Vertices(const MeshViewFace& face) {
        return {face.coordinates, size_t(face.count)};
    }
};

// A corner is a vertex with one value of an attribute, and lists the faces that use the two together.
struct Corners {
    MF3DMeshCorners object;
    std::vector<int32_t> attributes;  // of each corner

    Corners(const Piece& piece, const int32_t* MeshViewFace::*attributesOf) {
        object.type = kMF3DObjMeshCorners;
        std::unordered_map<uint64_t, uint32_t> numbers(piece.faces.size());
        std::vector<std::pair<uint32_t, uint32_t>> uses;  // a corner and a face
        for (uint32_t face = 0; face < piece.faces.size(); ++face)
            for (int i = 0; i < piece.faces[face]->count; ++i) {
                const uint32_t vertex = piece.mesh.indices[uses.size()];
                const int32_t attribute = (piece.faces[face]->*attributesOf)[i];
                const auto [number, isNew] =
                    numbers.try_emplace(uint64_t(vertex) << 32 | uint32_t(attribute), uint32_t(attributes.size()));
                if (isNew) object.corners.push_back({vertex}), attributes.push_back(attribute);
                ++object.corners[number->second].faceCount;
                uses.emplace_back(number->second, face);
            }
        std::vector<size_t> next(attributes.size());
        std::transform_exclusive_scan(object.corners.begin(), object.corners.end(), next.begin(), size_t(0),
                                      std::plus(), std::mem_fn(&MF3DMeshCorners::Corner::faceCount));
        object.faces.resize(uses.size());
        for (const auto& [corner, face] : uses) object.faces[next[corner]++] = face;
    }
};

class SceneWriter {
  public:
    explicit SceneWriter(MF3DOutput& stream) : stream(stream) {}
    void WriteScene();

  private:
    void WriteObject(int object);
    bool Write3dmfObjectTextures(int object);  // true: it has opened a group
    void Write3dmfTexture(const ObjectExtraInfo& info);
    void Write3dmfMesh(const ObjectMeshView& view, int photometry, Piece& piece);
    template <typename ObjectOf>
    void Write3dmfCorners(const Corners& corners, ObjectOf objectOf);
    void WriteColours(int photometry);
    PhotometryRecord PhotometryOf(int number) const;
    int FirstOfItsColours(int photometry);

    void Write(const MF3DObject& object) { Check(MF3DWriteObject(stream, object)); }
    void Write(MF3DType type) { Write(MF3DObject{type}); }
    template <typename... Objects>
    void WriteContainer(const Objects&... members) {
        Write(kMF3DObjContainer);
        (Write(members), ...);
        Write(kMF3DObjEndContainer);
    }
    void BeginGroup() { Write(MF3DBeginGroup{{kMF3DObjBeginGroup}, MF3DNewObject(kMF3DObjDisplayGroup)}); }

    MF3DOutput& stream;
    int32_t trianglesBefore = 0;                                  // of the objects that have been written
    std::map<std::tuple<uint32_t, float, float>, int> firstWith;  // photometries by their colours
    std::map<int, int> firstOfItsColours;
};

void SceneWriter::WriteScene() {
    Write(MF3DMetafile{{kMF3DObjMetafile}});
    int16_t count = 0;
    if (gSuite3D->CountObjects(&count)) StopWith(kNoObjectCount);
    for (int object = 1; object <= count; ++object) {
        std::string text = ListText(kObjectOfObjectsText);
        for (const int number : {object, int(count)})
            if (const size_t place = text.find("%d"); place != text.npos)
                text.replace(place, 2, std::to_string(number));
        gUserSuite->EndProgress();
        gUserSuite->ProgressText(text.c_str());
        WriteObject(object);
    }
}

void SceneWriter::WriteObject(int object) {
    constexpr int32_t kIndexedTriangles = 2;
    ObjectMeshView* given = nullptr;
    const int32_t result = gSuite3D->GetObjectMeshView(object, &given);
    if (result == kPlugInCannot) return;
    if (result) StopWith(result == kPlugInNoMemory ? int32_t(kMF3DOutOfMemory) : kNoMeshView);
    const std::unique_ptr<ObjectMeshView, int32_t (*)(ObjectMeshView*)> view(given, gSuite3D->FreeObjectMeshView);

    std::map<int, Piece> pieces;  // by the first photometry of their colours
    for (int32_t face = 0; view->kind == kIndexedTriangles && face < view->numFaces; ++face) {
        IndexedTriangle triangle;
        CheckHost(gSuite3D->GetTri(trianglesBefore + face, &triangle));
        pieces[FirstOfItsColours(triangle.photometry)].faces.push_back(&view->faces[face]);
    }
    trianglesBefore += view->numFaces;

    const bool hasGroup = Write3dmfObjectTextures(object);
    int32_t facesWritten = 0;
    for (auto& [photometry, piece] : pieces) {
        gUserSuite->Progress(facesWritten, view->numFaces);
        Write3dmfMesh(*view, photometry, piece);
        facesWritten += int32_t(piece.faces.size());
        CheckCancelled();
    }
    if (hasGroup) Write(kMF3DObjEndGroup);
}

bool SceneWriter::Write3dmfObjectTextures(int object) {
    bool hasGroup = false;
    for (int kind = kTextureKinds - 1; kind >= 0; --kind) {
        ObjectExtraInfo info;
        Require(!gSuite3D->GetObjectExtraInfo(&info, object, kind), kMF3DOutOfMemory);
        if (!info.pixels) continue;
        const std::unique_ptr<ObjectExtraInfo, int32_t (*)(ObjectExtraInfo*)> held(&info,
                                                                                   gSuite3D->ReleaseObjectExtraInfo);
        if (!std::exchange(hasGroup, true)) BeginGroup();
        Write3dmfTexture(info);
    }
    return hasGroup;
}

void SceneWriter::Write3dmfTexture(const ObjectExtraInfo& info) {
    const auto* pixels = static_cast<const uint8_t*>(info.pixels);
    MF3DPixmapTexture texture{{{kMF3DObjPixmapTexture}, info.width, info.height, info.rowBytes},
                              info.pixelSize,
                              {info.pixelType},
                              {info.bitOrder},
                              {info.byteOrder}};
    texture.image.assign(pixels, pixels + size_t(info.height) * info.rowBytes);
    WriteContainer(kMF3DObjTextureShader, texture);
}

void SceneWriter::Write3dmfMesh(const ObjectMeshView& view, int photometry, Piece& piece) {
    piece.MakeMesh(view);
    BeginGroup();
    Write(kMF3DObjContainer);
    Write(piece.mesh);
    Write3dmfCorners(Corners(piece, &MeshViewFace::normals), [&](int32_t normal) {
        return MF3DVectorObject{{kMF3DObjNormal}, view.normals[normal]};
    });
    if (view.numTextureCoordinates > 1)
        Write3dmfCorners(Corners(piece, &MeshViewFace::textureCoordinates), [&](int32_t index) {
            const GeomTexVertex& place = view.textureCoordinates[index];
            return MF3DUVObject{{kMF3DObjSurfaceUV}, {place.u, place.v}};
        });
    WriteColours(photometry);
    Write(kMF3DObjEndContainer);
    Write(kMF3DObjEndGroup);
}

template <typename ObjectOf>
void SceneWriter::Write3dmfCorners(const Corners& corners, ObjectOf objectOf) {
    Write(kMF3DObjContainer);
    Write(corners.object);
    for (const int32_t attribute : corners.attributes) WriteContainer(kMF3DObjAttributeSet, objectOf(attribute));
    Write(kMF3DObjEndContainer);
}

// The program tells only so many: in a crowded scene the others are plain.
PhotometryRecord SceneWriter::PhotometryOf(int number) const {
    PhotometryRecord photometry;
    if (number < kMaxSuiteObjects && gSuite3D->GetPhotometry(number, &photometry)) StopWith(kNoPhotometry);
    return photometry;
}

int SceneWriter::FirstOfItsColours(int number) {
    const auto [known, isNew] = firstOfItsColours.try_emplace(number, number);
    if (isNew) {
        const PhotometryRecord photometry = PhotometryOf(number);
        const std::tuple colours(photometry.colour, photometry.diffuse, photometry.specular);
        known->second = firstWith.try_emplace(colours, number).first->second;
    }
    return known->second;
}

void SceneWriter::WriteColours(int number) {
    const PhotometryRecord photometry = PhotometryOf(number);
    const auto colour = [&](MF3DType type, double strength) {
        const auto part = [&](int shift) { return float((photometry.colour >> shift & 0xFF) * strength / 255); };
        return MF3DVectorObject{{type}, {part(16), part(8), part(0)}};
    };
    WriteContainer(kMF3DObjAttributeSet, colour(kMF3DObjDiffuseColor, photometry.diffuse),
                   colour(kMF3DObjSpecularColor, photometry.specular));
}

void WriteRetained(MF3DOutput& stream, const RetainedObjectList& list) {
    constexpr size_t kObjectsBetweenReports = 1000;
    for (size_t i = 0; i < list.count; ++i) {
        if (i % kObjectsBetweenReports == 0) gUserSuite->Progress(int32_t(i), int32_t(list.count)), CheckCancelled();
        Check(MF3DWriteObject(stream, *list.Objects()[i]));
    }
}

}  // namespace

int32_t Export3dmf(const std::string& path, MF3DForm form) {
    ExportHeader header{.layout = 2, .useMaterials = 1};
    const std::string name = path.substr(PathFolder(path).size());
    if (const int32_t result = BeginSoundExport(&header, name)) return result;
    gUserSuite->ProgressText(ListText(kWritingText, name).c_str());

    const int32_t result = ResultOf([&] {
        std::unique_ptr<MF3DOutput> stream;
        Check(MF3DOpenOutput(form, path, stream));
        if (const RetainedObjectList* list = FindRetainedList())
            WriteRetained(*stream, *list);
        else
            SceneWriter(*stream).WriteScene();
        Check(MF3DClose(std::move(stream)));
    });
    const bool isOfFile = result == kMF3DCannotOpen || result == kMF3DCannotWrite;
    const std::string reason = isOfFile ? host::WhyNotWritten(host::GetLastError()) : "";
    gUserSuite->EndProgress();
    const bool isEnded = !gSuite3D->EndExport();

    if (!result) return isEnded ? kMF3DNoError : kMF3DExportNotEnded;
    if (!IsHostResult(result))
        ShowAlert(result == kMF3DOutOfMemory ? kNoMemoryAlert : kNotWrittenAlert, {name, reason});
    return result;
}
