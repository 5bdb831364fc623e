#include "plugins/fmt3ds/writer.h"

#include <algorithm>
#include <bit>
#include <map>

#include "plugins/fmt3ds/corner_welding.h"
#include "plugins/fmt3ds/packed_mesh.h"
#include "plugins/fmt3ds/record_sort.h"
#include "plugins/fmt3ds/smoothing_groups.h"
#include "plugins/kit/binary_file.h"
#include "plugins/kit/file_path.h"
#include "plugins/kit/sound_numbers.h"
#include "plugins/kit/suite_acquisition.h"
#include "plugins/kit/text_file.h"

void ChunkWriter::BeginChunk(Chunk kind) {
    starts.push_back(TellWrite(&file));
    Put(kind);
    Put(int32_t(0));
}

void ChunkWriter::EndChunk() {
    const int32_t start = starts.back(), end = TellWrite(&file);
    starts.pop_back();
    SeekWrite(&file, start + int32_t(sizeof(Chunk)));
    Put(end - start);
    SeekWrite(&file, end);
}

std::vector<StudioMesh> CutIntoParts(StudioMesh mesh, size_t most) {
    std::vector<StudioMesh> parts;
    if (mesh.vertices.size() <= most && mesh.faces.size() <= most) {
        parts.push_back(std::move(mesh));
        return parts;
    }
    std::vector<int32_t> places;  // of the vertices in the current part
    for (StudioMesh::Face face : mesh.faces) {
        if (parts.empty() || parts.back().faces.size() == most || parts.back().vertices.size() + 3 > most) {
            parts.emplace_back();
            places.assign(mesh.vertices.size(), -1);
        }
        StudioMesh& part = parts.back();
        for (int32_t& corner : face.corners) {
            int32_t& place = places[size_t(corner)];
            if (place < 0) {
                place = int32_t(part.vertices.size());
                part.vertices.push_back(mesh.vertices[size_t(corner)]);
            }
            corner = place;
        }
        part.faces.push_back(face);
    }
    return parts;
}

namespace {

constexpr uint16_t kWrapsInU = 8, kWrapsInV = 16;

// The program counts edges from the first corner on, the file from the last.
uint16_t EdgeFlags(int16_t edges) {
    return uint16_t((edges & 1) << 2 | (edges & 2) | (edges >> 2 & 1));
}

class StudioWriter {
  public:
    explicit StudioWriter(BufferedFile& bytes) : file(bytes) {}
    int32_t WriteScene(float scale);

  private:
    using Open = ChunkWriter::Open;

    void Write3dsMaterial(int number);
    void WriteColour(Chunk kind, uint8_t red, uint8_t green, uint8_t blue);
    void WritePercentage(Chunk kind, float share);
    int32_t WriteIndexedObjects(int objects);
    int32_t Write3dsIndexedObject(int object, const MeshCountsRecord& counts, const MeshCountsRecord& before);
    int32_t WriteTriangleObjects(bool isPacked);
    int32_t Write3dsTriangleObject(std::span<const ResolvedTriangle> triangles);
    int32_t WriteObject(int object, StudioMesh mesh);
    void WriteMesh(const std::string& name, const StudioMesh& mesh);

    ChunkWriter file;
    std::vector<std::string> materialNames;                   // of the photometries, from 0
    std::map<std::string, std::pair<uint32_t, float>> known;  // colour and shine by name
    int32_t written = 0, total = 0;                           // triangles
};

int32_t StudioWriter::WriteScene(float scale) {
    constexpr int32_t kFormatVersion = 3;
    uint8_t forms = 0;
    int16_t objects = 0, materials = 0;
    if (const int32_t result = gSuite3D->HasIndexedMesh(&forms)) return result;
    if (const int32_t result = gSuite3D->CountTriangles(&total)) return result;
    if (const int32_t result = gSuite3D->CountObjects(&objects)) return result;
    if (const int32_t result = gSuite3D->CountPhotometries(&materials)) return result;
    gUserSuite->Progress(0, total);

    const Open main(file, Chunk::Main);
    file.PutNumber(Chunk::Version, kFormatVersion);
    const Open editor(file, Chunk::Editor);
    file.PutNumber(Chunk::MeshVersion, kFormatVersion);
    file.PutNumber(Chunk::MasterScale, scale);
    for (int i = 1; i <= materials; ++i) Write3dsMaterial(i);
    return forms & kSharesVertices ? WriteIndexedObjects(objects) : WriteTriangleObjects(forms & kPacksMesh);
}

// ---- Materials ----

void StudioWriter::WriteColour(Chunk kind, uint8_t red, uint8_t green, uint8_t blue) {
    const Open colour(file, kind);
    for (const Chunk form : {Chunk::Colour, Chunk::LinearColour}) {
        const Open chunk(file, form);
        for (const uint8_t part : {red, green, blue}) file.Put(part);
    }
}

void StudioWriter::WritePercentage(Chunk kind, float share) {
    const Open chunk(file, kind);
    file.PutNumber(Chunk::Percentage, int16_t(std::clamp(share * 100.0, 0.0, 32767.0)));
}

void StudioWriter::Write3dsMaterial(int number) {
    constexpr float kShininess = 0.42f;
    constexpr int16_t kPhong = 3;
    PhotometryRecord photometry;
    gSuite3D->GetPhotometry(number, &photometry);  // plain ones where the program has too many
    const auto part = [&](int shift) {
        return uint8_t(std::clamp(float(photometry.colour >> shift & 0xFF) * photometry.diffuse, 0.0f, 255.0f));
    };
    const uint8_t red = part(16), green = part(8), blue = part(0);

    // Faces name their material: two that look different need two names.
    const std::string digits = std::to_string(number);
    std::string name = photometry.name[0] ? photometry.name : "material_" + digits;
    const std::pair look(uint32_t(red << 16 | green << 8 | blue), photometry.specular);
    while (known.try_emplace(name, look).first->second != look) name += "_" + digits;
    materialNames.push_back(name);

    const Open material(file, Chunk::Material);
    {
        const Open chunk(file, Chunk::MaterialName);
        file.PutText(name);
    }
    WriteColour(Chunk::Ambient, 0, 0, 0);
    WriteColour(Chunk::Diffuse, red, green, blue);
    WriteColour(Chunk::Specular, 255, 255, 255);
    WritePercentage(Chunk::Shininess, kShininess);
    WritePercentage(Chunk::ShininessStrength, photometry.specular);
    for (const Chunk kind : {Chunk::Transparency, Chunk::TransparencyFalloff, Chunk::ReflectionBlur})
        WritePercentage(kind, 0);
    file.PutNumber(Chunk::Shading, kPhong);
    WritePercentage(Chunk::SelfIllumination, 0);
    const Open falloff(file, Chunk::FalloffIn);
}

// ---- Objects ----

int32_t StudioWriter::WriteIndexedObjects(int objects) {
    MeshCountsRecord before;
    for (int object = 1; object <= objects; ++object) {
        MeshCountsRecord counts;
        if (const int32_t result = gSuite3D->GetMeshCounts(object, &counts)) return result;
        if (const int32_t result = Write3dsIndexedObject(object, counts, before)) return result;
        before.triangles += counts.triangles;
        before.coordinates += counts.coordinates;
    }
    return kPlugInDone;
}

// The file has one texture coordinate for each vertex: where the texture has a seam, a vertex is written once for each
// of its sides.
int32_t StudioWriter::Write3dsIndexedObject(int object, const MeshCountsRecord& counts,
                                            const MeshCountsRecord& before) {
    StudioMesh mesh;
    mesh.vertices.resize(size_t(counts.coordinates));
    for (int32_t i = 0; i < counts.coordinates; ++i)
        if (const int32_t result = gSuite3D->GetCoord(before.coordinates + i, &mesh.vertices[size_t(i)].place))
            return result;

    std::map<std::pair<int32_t, uint64_t>, int32_t> twins;  // by vertex and texture coordinates
    std::vector<bool> hasTexture(mesh.vertices.size());
    for (int32_t i = 0; i < counts.triangles; ++i) {
        IndexedTriangle triangle;
        if (const int32_t result = gSuite3D->GetTri(before.triangles + i, &triangle)) return result;
        StudioMesh::Face& face = mesh.faces.emplace_back();
        face.flags = EdgeFlags(triangle.edges);
        face.photometry = triangle.photometry;
        for (size_t corner = 0; corner < 3; ++corner) {
            const int32_t vertex = triangle.coordinates[corner] - before.coordinates;
            const int32_t texture = triangle.textureCoordinates[corner];
            if (vertex < 0 || vertex >= counts.coordinates) return kPlugInBadParameter;
            face.corners[corner] = vertex;
            if (!counts.textureCoordinates) continue;
            GeomTexVertex place;
            if (const int32_t result = gSuite3D->GetTextureCoord(texture, &place)) return result;
            GeomTexVertex& known = mesh.vertices[size_t(vertex)].texture;
            if (!hasTexture[size_t(vertex)]) known = place;
            hasTexture[size_t(vertex)] = true;
            const auto bits = std::bit_cast<uint64_t>(place);
            if (std::bit_cast<uint64_t>(known) == bits) continue;
            const auto [twin, isNew] = twins.try_emplace({vertex, bits}, int32_t(mesh.vertices.size()));
            if (isNew) mesh.vertices.push_back({mesh.vertices[size_t(vertex)].place, place});
            face.corners[corner] = twin->second;
        }
    }
    return WriteObject(object, std::move(mesh));
}

// Drops those that belong to no object.
void CompactTriangles(std::vector<ResolvedTriangle>& triangles) {
    std::erase_if(triangles, [](const ResolvedTriangle& triangle) { return triangle.object < 1; });
}

int32_t ReadTriangles(std::vector<ResolvedTriangle>& triangles, int32_t count) {
    triangles.resize(size_t(count));
    for (int32_t i = 0; i < count; ++i)
        if (const int32_t result = gSuite3D->GetTriangle(i, &triangles[size_t(i)])) return result;
    return kPlugInDone;
}

// For a program whose triangles share no vertices.
int32_t StudioWriter::WriteTriangleObjects(bool isPacked) {
    std::vector<ResolvedTriangle> triangles;
    if (const int32_t result = isPacked ? ReadPackedMesh(triangles) : ReadTriangles(triangles, total)) return result;
    CompactTriangles(triangles);
    SortRecords(triangles, &ResolvedTriangle::object);
    for (auto first = triangles.begin(); first != triangles.end();) {
        const auto end = std::ranges::upper_bound(triangles, first->object, {}, &ResolvedTriangle::object);
        if (const int32_t result = Write3dsTriangleObject({first, end})) return result;
        first = end;
    }
    return kPlugInDone;
}

int32_t StudioWriter::Write3dsTriangleObject(std::span<const ResolvedTriangle> triangles) {
    WeldedMesh welded = BuildWeldedMesh(triangles);
    AssignSmoothingGroups(welded);
    StudioMesh mesh;
    for (const WeldedMesh::Vertex& vertex : welded.vertices) mesh.vertices.push_back({vertex.place, vertex.texture});
    for (const WeldedMesh::Triangle& triangle : welded.triangles) {
        const int wraps = triangle.wrapsInU * kWrapsInU | triangle.wrapsInV * kWrapsInV;
        mesh.faces.push_back({triangle.vertices, uint16_t(EdgeFlags(triangle.edges) | wraps), triangle.photometry,
                              1u << triangle.smoothingGroup});
    }
    return WriteObject(triangles[0].object, std::move(mesh));
}

int32_t StudioWriter::WriteObject(int object, StudioMesh mesh) {
    ObjectRecord record;
    if (const int32_t result = gSuite3D->GetObject(object, &record)) return result;
    if (gUserSuite->Cancelled()) return kPlugInCancelled;
    const std::string name = record.name[0] ? record.name : "object_" + std::to_string(object);
    int number = 0;
    for (const StudioMesh& part : CutIntoParts(std::move(mesh)))
        WriteMesh(++number == 1 ? name : name + "_" + std::to_string(number), part);
    return kPlugInDone;
}

void StudioWriter::WriteMesh(const std::string& name, const StudioMesh& mesh) {
    const Open object(file, Chunk::Object);
    file.PutText(name);
    const Open triangles(file, Chunk::Mesh);
    {
        const Open chunk(file, Chunk::Vertices);
        file.Put(uint16_t(mesh.vertices.size()));
        for (const StudioMesh::Vertex& vertex : mesh.vertices) file.Put(vertex.place);
    }
    {
        const Open chunk(file, Chunk::TextureVertices);
        file.Put(uint16_t(mesh.vertices.size()));
        for (const StudioMesh::Vertex& vertex : mesh.vertices)
            file.Put(GeomTexVertex{vertex.texture.u, 1 - vertex.texture.v});
    }
    const Open faces(file, Chunk::Faces);
    file.Put(uint16_t(mesh.faces.size()));
    std::map<int32_t, std::vector<uint16_t>> facesOfMaterial;
    for (size_t i = 0; i < mesh.faces.size(); ++i) {
        const StudioMesh::Face& face = mesh.faces[i];
        for (const int32_t corner : face.corners) file.Put(uint16_t(corner));
        file.Put(face.flags);
        if (face.photometry > 0 && size_t(face.photometry) <= materialNames.size())
            facesOfMaterial[face.photometry].push_back(uint16_t(i));
    }
    for (const auto& [photometry, list] : facesOfMaterial) {
        const Open chunk(file, Chunk::FaceMaterial);
        file.PutText(materialNames[size_t(photometry - 1)]);
        file.Put(uint16_t(list.size()));
        for (const uint16_t face : list) file.Put(face);
    }
    const Open smoothing(file, Chunk::SmoothingGroups);
    for (const StudioMesh::Face& face : mesh.faces) file.Put(face.smoothing);
    written += int32_t(mesh.faces.size());
    gUserSuite->Progress(std::min(written, total), total);
}

}  // namespace

int32_t Export3ds(const FileFormatMessage& message) {
    ExportHeader header{.layout = 2, .plugInFlag = 1, .useMaterials = 1};
    const std::string name = FileName(message.file);
    if (const int32_t result = BeginSoundExport(&header, name)) return result;
    gUserSuite->ProgressText(ListText(kWritingText, name).c_str());
    BinaryFile file;
    const bool isCreated = file.Create(MakeFilePath(message.file));
    int32_t result = isCreated ? StudioWriter(file).WriteScene(header.scale) : kPlugInDone;
    if (!result && !(isCreated && file.Commit())) result = TellNotWritten(kNotWrittenText, name);
    gUserSuite->EndProgress();
    const int32_t ended = gSuite3D->EndExport();
    return result ? result : ended;
}
