#include "plugins/fmt3ds/reader.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <map>
#include <optional>
#include <string>
#include <vector>

#include "plugins/fmt3ds/chunks.h"
#include "plugins/kit/binary_file.h"
#include "plugins/kit/file_path.h"
#include "plugins/kit/import_surroundings.h"
#include "plugins/kit/suite_acquisition.h"
#include "plugins/kit/text_file.h"

namespace {

constexpr size_t kMapKinds = 5;
constexpr struct {
    Chunk chunk;
    size_t kind;
} kMaps[] = {{Chunk::TextureMap, 0},         {Chunk::BumpMap, 1},       {Chunk::BumpMask, 1},
             {Chunk::ShininessMap, 2},       {Chunk::ShininessMask, 2}, {Chunk::ReflectionMask, 3},
             {Chunk::SelfIlluminationMap, 4}};

struct MaterialEntry {
    PhotometryRecord photometry;
    std::array<std::string, kMapKinds> maps;
};

struct StudioObject {
    struct Face {
        std::array<uint16_t, 3> corners = {};
        int material = -1;
    };
    std::vector<Vector3> vertices;
    std::vector<GeomTexVertex> textureVertices;  // v from the top; none, or one for each vertex
    std::vector<Face> faces;
    int lastMaterial = -1;
};

// ---- The file ----

class StudioFile {
  public:
    explicit StudioFile(BufferedFile& bytes) : bytes(bytes), length(size_t(bytes.length)) {}
    bool Read();  // false: there is a problem

    std::vector<MaterialEntry> materials;
    std::vector<StudioObject> objects;
    std::optional<uint32_t> background;
    bool isTooOld = false, isStopped = false;

  private:
    struct Header {
        Chunk kind;
        size_t end;
    };
    std::optional<Header> ReadChunkHeader(int depth);  // nothing for one that cannot be
    bool CheckChunk(int depth);
    bool ReadChunk(int depth);
    bool ReadContents(Chunk kind, size_t end, int depth);
    bool ReadChunks(size_t end, int depth);
    bool ReadMesh(size_t end, int depth);
    bool ReadPartOfMesh(Chunk kind, size_t end, int depth);
    void ReadFaceMaterial(StudioObject& object);
    int FindMaterial(const std::string& name, const PhotometryRecord& fresh);

    // Within the current chunk. What goes beyond its end is zero, and the file is damaged.
    template <typename Value>
    Value Take();
    std::string TakeText();
    size_t TakeCount(size_t itemSize);  // 0 when there is no room for so many
    float TakeFloat() {
        const auto number = Take<float>();
        return std::isfinite(number) ? number : 0;
    }

    size_t Place() const { return size_t(TellRead(&bytes)); }
    void GoBehind(size_t end) { SeekRead(&bytes, int32_t(std::max(Place(), end))); }

    BufferedFile& bytes;
    const size_t length;
    size_t limit = 0;
    bool isDamaged = false;

    // What the last chunks have said
    std::map<std::string, int> materialNumbers;
    uint32_t colour = 0;
    int percentage = 0;
    std::string mapName;
    int material = -1;
    bool isInMesh = false;  // the last object is being read
};

template <typename Value>
Value StudioFile::Take() {
    Value value{};
    if (Place() + sizeof value > limit || ReadBytes(&bytes, &value, sizeof value) != ReadResult::Done) isDamaged = true;
    return value;
}

std::string StudioFile::TakeText() {
    std::string text;
    while (const char c = Take<char>()) text += c;
    return text;
}

size_t StudioFile::TakeCount(size_t itemSize) {
    const size_t count = Take<uint16_t>();
    if (Place() + count * itemSize <= limit) return count;
    isDamaged = true;
    return 0;
}

bool StudioFile::Read() {
    if (!CheckChunk(1)) return false;
    SeekRead(&bytes, 0);
    return ReadChunk(1);
}

std::optional<StudioFile::Header> StudioFile::ReadChunkHeader(int depth) {
    constexpr int kDeepest = 10;
    const size_t start = Place();
    limit = length;
    const auto kind = Take<Chunk>();
    const auto size = Take<uint32_t>();
    if (isDamaged || size < kChunkHead || size > length - start || depth > kDeepest) return std::nullopt;
    limit = start + size;
    return Header{kind, limit};
}

// The first pass: the frame of the file, and the keyframes, which the second one skips.
bool StudioFile::CheckChunk(int depth) {
    const std::optional<Header> header = ReadChunkHeader(depth);
    if (!header) return false;
    if (header->kind == Chunk::Main || header->kind == Chunk::Keyframer || header->kind == Chunk::ObjectNode)
        while (Place() + kChunkHead <= header->end)
            if (!CheckChunk(depth + 1)) return false;
    GoBehind(header->end);
    return true;
}

bool StudioFile::ReadChunk(int depth) {
    const std::optional<Header> header = ReadChunkHeader(depth);
    if (!header || !ReadContents(header->kind, header->end, depth) || isDamaged) return false;
    GoBehind(header->end);
    return true;
}

bool StudioFile::ReadChunks(size_t end, int depth) {
    while (Place() + kChunkHead <= end)
        if (!ReadChunk(depth + 1)) return false;
    return true;
}

bool StudioFile::ReadContents(Chunk kind, size_t end, int depth) {
    constexpr int32_t kOldestVersion = 3;
    const auto byteColour = [](auto red, auto green, auto blue) {
        return uint32_t(red) << 16 | uint32_t(green) << 8 | uint32_t(blue);
    };
    switch (kind) {
        case Chunk::Main:
        case Chunk::Editor: return ReadChunks(end, depth);
        case Chunk::Version: isTooOld = Take<int32_t>() < kOldestVersion; return !isTooOld;
        case Chunk::Object: TakeText(); return ReadChunks(end, depth);
        case Chunk::Mesh: return ReadMesh(end, depth);

        case Chunk::FloatColour:
        case Chunk::LinearFloatColour: {
            const auto part = [&] { return uint8_t(std::clamp(TakeFloat(), 0.0f, 1.0f) * 255); };
            const uint8_t red = part(), green = part(), blue = part();
            colour = byteColour(red, green, blue);
            return true;
        }
        case Chunk::Colour:
        case Chunk::LinearColour: {
            const auto parts = Take<std::array<uint8_t, 3>>();
            colour = byteColour(parts[0], parts[1], parts[2]);
            return true;
        }
        case Chunk::Percentage: percentage = Take<int16_t>(); return true;
        case Chunk::FloatPercentage: percentage = int(std::clamp(TakeFloat(), 0.0f, 1.0f) * 100 + 0.5f); return true;
        case Chunk::Background:
            if (!ReadChunks(end, depth)) return false;
            background = colour;
            return true;

        case Chunk::Material: {
            material = -1;  // until it has a name
            const bool isRead = ReadChunks(end, depth);
            material = -1;
            return isRead;
        }
        case Chunk::MaterialName: material = FindMaterial(TakeText(), {}); return true;
        case Chunk::MapName: mapName = TakeText(); return true;
        default: break;
    }
    if (isInMesh) return ReadPartOfMesh(kind, end, depth);
    if (material < 0) return true;

    const auto* map = std::ranges::find(kMaps, kind, [](const auto& entry) { return entry.chunk; });
    if (map == std::end(kMaps) && kind != Chunk::Diffuse && kind != Chunk::ShininessStrength) return true;
    mapName.clear();
    if (!ReadChunks(end, depth)) return false;
    if (material < 0) return true;
    MaterialEntry& current = materials[size_t(material)];
    if (map != std::end(kMaps)) {
        current.maps[map->kind] = mapName;
    } else if (kind == Chunk::Diffuse) {
        current.photometry.colour = colour;
        current.photometry.diffuse = 1;
    } else if (percentage >= 0 && percentage <= 100) {
        current.photometry.specular = float(percentage) * 0.01f;
    }
    return true;
}

int StudioFile::FindMaterial(const std::string& name, const PhotometryRecord& fresh) {
    const auto [place, isNew] = materialNumbers.try_emplace(name, int(materials.size()));
    if (isNew) {
        materials.push_back({fresh, {}});
        name.copy(materials.back().photometry.name, sizeof fresh.name - 1);
    }
    return place->second;
}

// ---- Meshes ----

bool StudioFile::ReadMesh(size_t end, int depth) {
    gUserSuite->Progress(int32_t(Place()), int32_t(length));
    isStopped = gUserSuite->Cancelled();
    if (isStopped) return false;
    objects.emplace_back();
    isInMesh = true;
    const bool isRead = ReadChunks(end, depth);
    isInMesh = false;
    return isRead;
}

bool StudioFile::ReadPartOfMesh(Chunk kind, size_t end, int depth) {
    StudioObject& object = objects.back();
    switch (kind) {
        case Chunk::Vertices:
            object.vertices.resize(TakeCount(sizeof(Vector3)));
            for (Vector3& vertex : object.vertices) vertex = {TakeFloat(), TakeFloat(), TakeFloat()};
            return true;
        case Chunk::TextureVertices:
            object.textureVertices.resize(TakeCount(sizeof(GeomTexVertex)));
            for (GeomTexVertex& vertex : object.textureVertices) vertex = {TakeFloat(), 1 - TakeFloat()};
            return true;
        case Chunk::Faces:
            object.faces.assign(TakeCount(4 * sizeof(uint16_t)), {});
            for (StudioObject::Face& face : object.faces) {
                face.corners = Take<std::array<uint16_t, 3>>();
                Take<uint16_t>();  // which edges show
            }
            return ReadChunks(end, depth);
        case Chunk::FaceMaterial: ReadFaceMaterial(object); return true;
        default: return true;
    }
}

void StudioFile::ReadFaceMaterial(StudioObject& object) {
    const std::string name = TakeText();
    const size_t count = TakeCount(sizeof(uint16_t));
    if (!count) return;
    const int number = object.lastMaterial =
        FindMaterial(name, {.diffuse = 0, .specular = 0, .reflection = 0, .colour = 0});
    for (size_t i = 0; i < count; ++i) {
        const size_t face = Take<uint16_t>();
        if (face < object.faces.size() && object.faces[face].material < 0) object.faces[face].material = number;
    }
}

// ---- To the program ----

// What cannot be used is left out.
void Clean(std::vector<StudioObject>& objects) {
    for (StudioObject& object : objects) {
        std::erase_if(object.faces, [&](const StudioObject::Face& face) {
            return std::ranges::max(face.corners) >= object.vertices.size();
        });
        if (!object.textureVertices.empty()) object.textureVertices.resize(object.vertices.size());
    }
    std::erase_if(objects, [](const StudioObject& object) { return object.faces.empty(); });
}

// The objects with their textures, as many as the program takes. The meshes are one.
bool SendObjects(const StudioFile& file, const std::string& folder) {
    const auto count = int32_t(std::min<size_t>(file.objects.size(), kMaxSuiteObjects));
    if (gSuite3D->SetObjectCount(count)) return false;
    int16_t textures = 0;
    for (int32_t i = 0; i < count; ++i) {
        ObjectRecord record;
        const int material = file.objects[size_t(i)].lastMaterial;
        for (size_t kind = 0; material >= 0 && kind < kMapKinds; ++kind) {
            const std::string& map = file.materials[size_t(material)].maps[kind];
            if (map.empty() || textures == kMaxSuiteObjects) continue;
            const TextureMapRecord texture{int16_t(i + 1), int16_t(kind), 4, 0};
            if (gSuite3D->CheckObjectIndex(textures, &texture)) return false;
            if (gSuite3D->SetTextureFile(textures, (folder + map).c_str())) continue;  // the image is not there
            record.textureMap[kind] = textures++;
            record.textureVector[kind] = int16_t(kind);
        }
        if (gSuite3D->SetObject(i + 1, &record)) return false;
    }
    return true;
}

// By the numbers of the materials: 1 for those that faces use.
std::vector<int16_t> UsedMaterials(const StudioFile& file) {
    std::vector<int16_t> isUsed(file.materials.size());
    for (const StudioObject& object : file.objects)
        for (const StudioObject::Face& face : object.faces)
            if (face.material >= 0) isUsed[size_t(face.material)] = 1;
    return isUsed;
}

// Result: their numbers from 1, by those in the file.
std::vector<int16_t> SendMaterials(const StudioFile& file) {
    std::vector<int16_t> numbers = UsedMaterials(file);
    int16_t count = 0;
    for (int16_t& number : numbers)
        if (number) number = count = int16_t(std::min(count + 1, kMaxSuiteObjects));
    if (!count) return numbers;
    gSuite3D->SetPhotometryCount(count);
    for (size_t i = 0; i < numbers.size(); ++i)
        if (numbers[i]) gSuite3D->SetPhotometry(numbers[i], &file.materials[i].photometry);
    return numbers;
}

int16_t MaterialOfFace(const StudioObject::Face& face, const std::vector<int16_t>& materialNumbers) {
    return face.material < 0 ? 0 : materialNumbers[size_t(face.material)];
}

bool SendFaces(const StudioObject& object, const std::vector<int16_t>& materialNumbers,
               const MeshCountsRecord& before) {
    int32_t triangle = before.triangles;
    for (const StudioObject::Face& face : object.faces) {
        IndexedTriangle record{.object = 1, .photometry = MaterialOfFace(face, materialNumbers)};
        for (size_t i = 0; i < 3; ++i) {
            record.coordinates[i] = before.coordinates + face.corners[i];
            if (!object.textureVertices.empty())
                record.textureCoordinates[i] = before.textureCoordinates + face.corners[i];
        }
        if (gSuite3D->SetTri(triangle++, &record)) return false;
    }
    return true;
}

bool SendMesh(const StudioFile& file, const std::vector<int16_t>& materialNumbers) {
    MeshCountsRecord counts;
    for (const StudioObject& object : file.objects) {
        counts.triangles += int32_t(object.faces.size());
        counts.coordinates += int32_t(object.vertices.size());
        counts.textureCoordinates += int32_t(object.textureVertices.size());
    }
    if (gSuite3D->BeginMesh(&counts)) return false;

    int32_t triangle = 0, coordinate = 0, texture = 0;
    for (const StudioObject& object : file.objects) {
        const MeshCountsRecord before = {
            .triangles = triangle, .coordinates = coordinate, .textureCoordinates = texture};
        triangle += int32_t(object.faces.size());
        for (const Vector3& vertex : object.vertices)
            if (gSuite3D->SetCoord(coordinate++, &vertex)) return false;
        for (const GeomTexVertex& vertex : object.textureVertices)
            if (gSuite3D->SetTextureCoord(texture++, &vertex)) return false;
        if (!SendFaces(object, materialNumbers, before)) return false;
    }
    return true;
}

// 0, or the text that tells what the program has refused.
int16_t SendAll(const StudioFile& file, const std::string& folder) {
    constexpr ViewRecord kView{.gaze = {0, 0, 0}, .eye = {-4, -8, 3}, .up = {0, 0, 1}};
    if (SendSurroundings(kView)) return kRefusedText;
    if (file.background) {
        const BackgroundRecord background{.colour = *file.background, .shown = 1};
        if (gSuite3D->SetBackground(&background)) return kRefusedText;
    }
    if (!SendObjects(file, folder)) return kRefusedText;
    return SendMesh(file, SendMaterials(file)) ? 0 : int16_t(kMeshRefusedText);
}

}  // namespace

int32_t Import3ds(const FileFormatMessage& message) {
    const std::string path = MakeFilePath(message.file), name = FileName(message.file);
    BinaryFile bytes;
    if (!bytes.Open(path)) return TellNotRead(kNotReadText, name);

    gUserSuite->ProgressText(ListText(kReadingText, name).c_str());
    StudioFile file(bytes);
    const bool isRead = file.Read();
    gUserSuite->EndProgress();
    if (file.isStopped) return kPlugInCancelled;
    if (file.isTooOld) return TellUser(kTooOldText, name);
    if (!isRead) return TellUser(kDamagedText, name);
    Clean(file.objects);
    if (file.objects.empty()) return TellUser(kEmptyText, name);

    ImportHeader header{.keepWinding = 1, .plugInFlag = 1};
    if (const int32_t result = gSuite3D->BeginImport(&header)) return result;
    if (const int16_t problem = SendAll(file, std::string(PathFolder(path)))) {
        gSuite3D->AbortImport();
        return TellUser(problem, name);
    }
    const int32_t result = gSuite3D->EndImport();
    if (!result && std::ranges::count(UsedMaterials(file), 1) > kMaxSuiteObjects) TellUser(kTooManyMaterialsText, name);
    return result;
}
