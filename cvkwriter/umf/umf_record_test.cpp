#include "cvkwriter/umf/umf_record.h"

#include <gmock/gmock.h>

#include <random>

#include "cvkwriter/mesh/triangle_mesh.h"
#include "cvkwriter/object_builder.h"
#include "cvkwriter/ref_counting.h"
#include "cvkwriter/testing/mesh_reader.h"
#include "cvkwriter/testing/program_side.h"

using namespace kvo;

namespace {

std::unique_ptr<DuTrans> Progressive(const Sheet& mesh) {
    irefobj_del<CCvkObjectBuilder> builder;
    mesh.Give(builder);
    builder.SetFlag21();
    return builder.BuildMesh(nullptr);
}

ReadRecord Written(DuTrans& object, const WriterOptions& options = {}) {
    MemBitStream stream;
    stream.Reset(BitStream::kWrite);
    RFOUMFPlugImpl(object, RFOUMFPlugHost(options)).WriteFramed(stream);
    stream.Reset(BitStream::kRead);
    return ReadFramed(stream);
}

// Corners as places on a grid that both sides round to, each triangle from its least corner on.
using Triangle = std::array<std::array<long, 3>, 3>;
std::vector<Triangle> Triangles(const std::vector<Vec3>& positions, const std::vector<std::array<int, 3>>& indices) {
    std::vector<Triangle> triangles(indices.size());
    for (size_t i = 0; i < indices.size(); ++i) {
        for (int k = 0; k < 3; ++k) {
            const Vec3& p = positions[indices[i][k]];
            triangles[i][k] = {std::lround(p.x * 4), std::lround(p.y * 4), std::lround(p.z * 4)};
        }
        std::ranges::rotate(triangles[i], std::ranges::min_element(triangles[i]));
    }
    std::ranges::sort(triangles);
    return triangles;
}

std::vector<Triangle> TrianglesOf(const DuTrans& object) {
    std::vector<std::array<int, 3>> indices;
    for (const Face* face : object.Mesh()->Faces())
        indices.push_back({face->vertices[0]->index, face->vertices[1]->index, face->vertices[2]->index});
    return Triangles(object.positions, indices);
}

Sheet Cube() {
    Sheet box(1);
    box.positions.clear();
    for (int i = 0; i < 8; ++i)
        box.positions.insert(box.positions.end(), {float(i & 1), float(i >> 1 & 1), float(i >> 2)});
    box.triangles = {0, 2, 1, 1, 2, 3, 4, 5, 6, 5, 7, 6, 0, 1, 4, 1, 5, 4,
                     2, 6, 3, 3, 6, 7, 0, 4, 2, 2, 4, 6, 1, 3, 5, 3, 7, 5};
    return box;
}

// Pieces that share vertices and edges in every way, without sense.
Sheet Tangle(unsigned seed, int vertices, int triangles) {
    std::mt19937 random(seed);
    Sheet sheet(1);
    sheet.positions.clear(), sheet.triangles.clear();
    for (int i = 0; i < vertices; ++i)
        sheet.positions.insert(sheet.positions.end(), {float(i % 5), float(i / 5), float(i * i % 7)});
    for (int i = 0; i < triangles * 3; ++i) sheet.triangles.push_back(int32_t(random() % vertices));
    return sheet;
}

}  // namespace

TEST(MeshRecord, CanBeReadBackToTheWholeMesh) {
    struct {
        const char* what;
        Sheet mesh;
    } cases[] = {{"one triangle", Tangle(3, 3, 9)},
                 {"sheet", Sheet(12)},
                 {"cube", Cube()},
                 {"tangle", Tangle(1, 40, 60)},
                 {"dense tangle", Tangle(2, 12, 60)}};
    for (const auto& c : cases) {
        SCOPED_TRACE(c.what);
        const auto object = Progressive(c.mesh);
        const MeshReader read(Written(*object));
        EXPECT_LT(read.baseFaces, 5);
        EXPECT_EQ(read.chunks, 2 + (read.splits + 69) / 70);

        irefobj_del<CCvkObjectBuilder> builder;
        c.mesh.Give(builder);
        const auto before = TrianglesOf(*builder.BuildMesh(nullptr));
        EXPECT_EQ(TrianglesOf(*object), before) << "made progressive";
        EXPECT_EQ(Triangles(read.positions, read.triangles), before) << "written and read";
        const MeshReader uncompressed(Written(*object, {.uncompressed = true}));
        EXPECT_EQ(Triangles(uncompressed.positions, uncompressed.triangles), before) << "uncompressed";
    }
}

TEST(MeshRecord, HasTheTextureCoordinatesOfEachGroupAndTheSmoothingGroups) {
    constexpr int kSquares = 12, kGroups = 3;
    const Sheet sheet(kSquares);
    const auto groupAt = [](float x, float y) { return (int(x / 2) + int(y / 3)) % kGroups; };  // patches
    irefobj_del<CCvkObjectBuilder> builder;
    sheet.Give(builder);

    // The textured groups 0 and 2 have coordinates of their own, also where they meet the one between them.
    std::vector<float> coords = sheet.texCoords;
    for (const float value : sheet.texCoords) coords.push_back(value + 10);
    builder.SetTextureCoords(coords.data(), sheet.Vertices() * 2);
    std::vector<int32_t> triangles[kGroups], corners[kGroups];
    std::vector<uint32_t> smoothing;
    for (int i = 0; i < sheet.Triangles(); ++i) {
        const int square = i / 2, group = groupAt(float(square % kSquares), float(square / kSquares));
        triangles[group].push_back(i);
        for (int k = 0; k < 3; ++k)
            corners[group].push_back(sheet.triangles[i * 3 + k] + (group ? sheet.Vertices() : 0));
        smoothing.push_back(0x80000001u << group);
    }
    ProgramTexture texture;
    texture.width = texture.height = 64;
    ProgramMaterial material;
    builder.SetSmoothingGroups(smoothing.data());
    builder.SetGroupCount(kGroups);
    for (int group = 0; group < kGroups; ++group) {
        builder.SetGroupTriangles(group, triangles[group].data(), int32_t(triangles[group].size()));
        builder.SetGroupTexCoordIndices(group, corners[group].data());
        builder.SetGroupMaterial(group, &material);
        if (group != 1) builder.SetGroupTexture(group, &texture);
    }
    builder.SetFlag21();
    const auto object = builder.BuildMesh(nullptr);
    for (const MaterialGroup& group : object->MaterialGroups()->groups)
        if (group.texture) group.texture->writeId = 0;

    for (const bool uncompressed : {false, true}) {
        const MeshReader read(Written(*object, {.uncompressed = uncompressed}));
        ASSERT_EQ(read.triangles.size(), size_t(sheet.Triangles()));
        for (size_t i = 0; i < read.triangles.size(); ++i) {
            Vec3 middle;
            for (const int vertex : read.triangles[i]) middle += read.positions[vertex] * (1 / 3.0f);
            const int group = groupAt(middle.x, middle.y);
            ASSERT_EQ(read.groupOfFace[i], group);
            EXPECT_EQ(read.smoothing[i], 0x80000001u << group);
            if (group == 1) continue;
            for (int k = 0; k < 3; ++k) {
                const Vec3& p = read.positions[read.triangles[i][k]];
                EXPECT_NEAR(read.texCoords[i * 3 + k].u, p.x / kSquares + (group ? 10 : 0), 0.01f);
                EXPECT_NEAR(read.texCoords[i * 3 + k].v, p.y / kSquares + (group ? 10 : 0), 0.01f);
            }
        }
    }
}
