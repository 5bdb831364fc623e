#include "plugins/fmtcvk/streaming_export.h"

#include <charconv>

#include "platform/files.h"
#include "plugins/kit/file_path.h"
#include "plugins/kit/sound_numbers.h"
#include "plugins/kit/suite_acquisition.h"
#include "plugins/kit/text_file.h"

namespace {

constexpr int16_t kWritingText = 3, kNotWrittenText = 5;
constexpr int16_t kReplaceSeriesAlert = 16100;
constexpr int32_t kLargestTexture = 256;
constexpr std::string_view kDigits = "0123456789";

// "hip:2" belongs to figure 2.
int FigureNumber(std::string_view internalName) {
    int number = 0;
    const size_t colon = internalName.rfind(':');
    if (colon != internalName.npos)
        std::from_chars(internalName.data() + colon + 1, internalName.data() + internalName.size(), number);
    return std::max(number, 0);
}

// A face that shows, and whose corners lie in the mesh.
bool IsWritten(const GeomMesh& mesh, const GeomElement& element) {
    if (element.IsHidden() || !element.IsFace() || element.count < 3) return false;
    if (element.first < 0 || int64_t(element.first) + element.count > mesh.numbSets) return false;
    const auto isVertex = [&](int32_t corner) { return corner >= 0 && corner < mesh.numbVerts; };
    return std::ranges::all_of(mesh.Corners(element), isVertex);
}

// The texture corners of a face, when it has one for each of its corners.
std::span<const int32_t> TextureCorners(const GeomMesh& mesh, int element) {
    const std::span<const int32_t> corners = mesh.TexCorners(element);
    const auto isThere = [&](int32_t corner) { return corner >= 0 && corner < mesh.texture->numbTVerts; };
    const bool isWhole = int32_t(corners.size()) == mesh.elems[element].count && std::ranges::all_of(corners, isThere);
    return isWhole ? corners : std::span<const int32_t>();
}

}  // namespace

// ---- The object of a figure ----

CorviskTexture* CorviskObjectEntry::FindTexture(CPlugInSceneAccess& scene, int32_t number) {
    constexpr int32_t kNoImage = 1;
    if (number <= kNoImage) return nullptr;
    CorviskTexture& texture = textures.try_emplace(number, scene, number).first->second;
    return texture.IsValid() ? &texture : nullptr;
}

void CorviskObjectEntry::AddMaterials(CPlugInSceneAccess& scene, const GeomMesh& mesh) {
    scene.SetMaxTextureSize(kLargestTexture);
    for (const GeomMaterial& entry : mesh.Materials()) {
        MaterialRecord record = entry.material ? *entry.material : MaterialRecord();
        record.next = nullptr;  // its images only
        scene.LoadMaterialImages(&record);
        groups.push_back({CorviskMaterial(record), FindTexture(scene, record.textureIndex)});
    }
}

void CorviskObjectEntry::AddGeometry(const GeomMesh& mesh, const Vector3* vertexNormals) {
    const size_t firstGroup = groups.size() - size_t(mesh.numbMaterials);

    // Only what the faces use is taken over.
    std::vector<int32_t> places(size_t(mesh.numbVerts), -1);
    std::vector<int32_t> texturePlaces(size_t(mesh.texture ? mesh.texture->numbTVerts : 0), -1);
    const auto vertex = [&](int32_t corner) {
        int32_t& place = places[size_t(corner)];
        if (place >= 0) return place;
        positions.push_back(mesh.verts[corner]);
        normals.push_back(vertexNormals ? vertexNormals[corner] : Vector3());
        return place = int32_t(positions.size()) - 1;
    };
    const auto textureVertex = [&](int32_t corner) {
        int32_t& place = texturePlaces[size_t(corner)];
        if (place >= 0) return place;
        textureCoordinates.push_back(mesh.texture->tverts[corner]);
        return place = int32_t(textureCoordinates.size()) - 1;
    };

    for (int i = 0; i < mesh.numbElems; ++i) {
        const GeomElement& element = mesh.elems[i];
        if (!IsWritten(mesh, element)) continue;
        const auto corners = mesh.Corners(element);
        const auto textureCorners = TextureCorners(mesh, i);
        Group* group = element.material < mesh.numbMaterials && !textureCorners.empty()
                           ? &groups[firstGroup + element.material]
                           : nullptr;
        for (size_t k = 1; k + 1 < corners.size(); ++k) {
            if (group) {
                group->triangles.push_back(int32_t(triangles.size()));
                group->textureCorners.push_back({textureVertex(textureCorners[0]), textureVertex(textureCorners[k]),
                                                 textureVertex(textureCorners[k + 1])});
            }
            triangles.push_back({vertex(corners[0]), vertex(corners[k]), vertex(corners[k + 1])});
        }
    }
    std::erase_if(groups, [](const Group& group) { return group.triangles.empty(); });
}

CvkPtr<ICvkObject> CorviskObjectEntry::Build(const CorviskWriterLibrary& library, ICvkCallback& status) {
    const CvkPtr<ICvkObjectBuilder> builder = library.GetBuilder();
    if (!builder || triangles.empty()) return nullptr;
    builder->SetTriangles(triangles[0].data(), int32_t(triangles.size()));
    builder->SetPositions(&positions[0].x, int32_t(positions.size()));
    if (!textureCoordinates.empty())
        builder->SetTextureCoords(&textureCoordinates[0].u, int32_t(textureCoordinates.size()));
    builder->SetNormals(&normals[0].x, int32_t(normals.size()));
    builder->SetFlag7();
    builder->SetTriangleNormalIndices(triangles[0].data());
    builder->SetGroupCount(int32_t(groups.size()));
    for (int32_t i = 0; i < int32_t(groups.size()); ++i) {
        Group& group = groups[size_t(i)];
        builder->SetGroupTriangles(i, group.triangles.data(), int32_t(group.triangles.size()));
        builder->SetGroupTexCoordIndices(i, group.textureCorners[0].data());
        builder->SetGroupTexture(i, group.texture);
        builder->SetGroupMaterial(i, &group.material);
    }
    builder->SetFlag21();
    try {
        return TakeCvk(builder->Build(&status));
    } catch (...) {  // of another library
        return nullptr;
    }
}

// ---- Frames ----

int32_t CorviskGeometryEnumerator::Enumerate(const char* internalName, const char*, GeomMesh* mesh,
                                             const Vector3* vertexNormals, const Vector3*) {
    if (!(mesh->flags & kMeshMarked)) return 0;
    CorviskObjectEntry& entry = entries[FigureNumber(internalName)];
    entry.AddMaterials(scene, *mesh);
    entry.AddGeometry(*mesh, vertexNormals);
    return gUserSuite->Cancelled();
}

std::string CorviskFramePath(std::string_view firstPath, int32_t frame) {
    std::string_view name = PathBaseName(firstPath);
    const size_t beforeNumber = name.find_last_not_of(kDigits);
    if (beforeNumber != name.npos && beforeNumber + 1 < name.size() && name[beforeNumber] == '_')
        name = name.substr(0, beforeNumber);
    char ending[32];
    snprintf(ending, sizeof ending, "_%4.4d.cvk", frame);
    return std::string(PathFolder(firstPath)).append(name).append(ending);
}

namespace {

struct CorviskGeometryCounter final : TvxGeometryEnumerator {
    int32_t Enumerate(const char*, const char*, GeomMesh* mesh, const Vector3* vertexNormals, const Vector3*) override {
        if (!(mesh->flags & kMeshMarked)) return 0;
        isSound = isSound && HasSoundNumbers(*mesh, vertexNormals);
        for (const GeomElement& element : std::span(mesh->elems, size_t(mesh->numbElems)))
            if (IsWritten(*mesh, element)) triangles += element.count - 2;
        return 0;
    }
    int64_t triangles = 0;
    bool isSound = true;
};

// A series with a frame that cannot be written is not begun.
int32_t CountFrames(const SceneAccessInfo& scene, std::string_view fileName) {
    for (int32_t frame = scene.firstFrame; frame <= scene.lastFrame; ++frame) {
        CorviskGeometryCounter counter;
        if (gUserSuite->Cancelled()) return kPlugInCancelled;
        if (scene.access->SetFrame(float(frame)) || scene.access->EnumerateGeometry(&counter)) return kPlugInCannot;
        if (!counter.triangles) return TellNothingToWrite(fileName);
        if (!counter.isSound) return TellOfUnsoundNumbers();
    }
    return kPlugInDone;
}

// The files of a series are named here: the user has not been asked about them.
bool MayWriteSeries(const std::string& path, const SceneAccessInfo& scene) {
    for (int32_t frame = scene.firstFrame; frame <= scene.lastFrame; ++frame)
        if (const std::string file = CorviskFramePath(path, frame); host::FileExists(file.c_str()))
            return ShowAlert(kReplaceSeriesAlert, {file.substr(PathFolder(file).size())}) == 1;
    return true;
}

struct FrameShare {
    float start = 0, length = 1;  // of the whole export
};

int32_t WriteFrame(const CorviskWriterLibrary& library, CPlugInSceneAccess& scene, int32_t frame,
                   const std::string& path, CorviskStatus& status, FrameShare share) {
    constexpr float kGathering = 0.2f, kBuilding = 0.7f;
    status.BeginStep(share.start, share.length * kGathering);
    CorviskGeometryEnumerator geometry(scene);
    if (scene.SetFrame(float(frame))) return kPlugInCannot;
    scene.ReleaseImages();
    const int32_t gathered = scene.EnumerateGeometry(&geometry);
    if (gUserSuite->Cancelled()) return kPlugInCancelled;
    std::erase_if(geometry.entries, [](const auto& entry) { return entry.second.IsEmpty(); });
    if (gathered || geometry.entries.empty()) return kPlugInCannot;

    std::vector<CvkPtr<ICvkObject>> objects;
    const float length = share.length * kBuilding / float(geometry.entries.size());
    for (auto& [number, entry] : geometry.entries) {
        status.BeginStep(share.start + share.length * kGathering + length * float(objects.size()), length);
        objects.push_back(entry.Build(library, status));
        if (gUserSuite->Cancelled()) return kPlugInCancelled;
        if (!objects.back()) return kPlugInCannot;
    }

    CorviskObjectList list(objects);
    CorviskOutputStream stream;
    library.Writer()->Write(&stream, &list);
    if (stream.Bytes().empty()) return kPlugInCannot;
    status.BeginStep(share.start + share.length, 0);
    return WriteBinaryFile(path, stream.Bytes()) ? kPlugInDone : TellNotWritten(kNotWrittenText, path);
}

}  // namespace

int32_t ExportCorvisk(const FileFormatMessage& message) {
    const CorviskWriterLibrary library;
    if (!library.Writer()) return kPlugInBadParameter;
    SceneAccessInfo scene;
    if (const int32_t result = gSuite3D->OpenSceneAccess(&scene)) return result;

    const std::string path = MakeFilePath(message.file);
    const bool isSeries = scene.lastFrame > scene.firstFrame;
    int32_t result = kPlugInCancelled;
    if (!isSeries || MayWriteSeries(path, scene)) {
        CorviskStatus status(ListText(kWritingText, FileName(message.file)));
        const float length = 1 / float(std::max(scene.lastFrame - scene.firstFrame, 0) + 1);
        result = CountFrames(scene, FileName(message.file));
        for (int32_t frame = scene.firstFrame; frame <= scene.lastFrame && !result; ++frame)
            result = WriteFrame(library, *scene.access, frame, isSeries ? CorviskFramePath(path, frame) : path, status,
                                {length * float(frame - scene.firstFrame), length});
    }
    const int32_t closed = gSuite3D->CloseSceneAccess();
    return result ? result : closed;
}
