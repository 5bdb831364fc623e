#include "cvkwriter/simplify/conversion.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <ctime>

#include "cvkwriter/mesh/mesh_object.h"
#include "cvkwriter/mesh/triangle_mesh.h"
#include "cvkwriter/stream/errors.h"
#include "cvkwriter/testing/mesh_checks.h"
#include "cvkwriter/umf/history.h"

namespace kvo {
namespace {

using Triangles = std::vector<std::array<int32_t, 3>>;

struct Shape {
    std::vector<Vec3> positions;
    Triangles triangles;

    Shape& Add(const Shape& other) {
        const int32_t first = int32_t(positions.size());
        positions.insert(positions.end(), other.positions.begin(), other.positions.end());
        for (const auto& [a, b, c] : other.triangles) triangles.push_back({a + first, b + first, c + first});
        return *this;
    }
};

// A sheet of squares, rolled up to a ring or to a torus when it closes.
Shape Sheet(int columns, int rows, bool closeColumns, bool closeRows, float at = 0) {
    Shape shape;
    const int wide = columns + !closeColumns, high = rows + !closeRows;
    for (int r = 0; r < high; ++r) {
        for (int c = 0; c < wide; ++c) {
            const float u = float(c) / float(columns), v = float(r) / float(rows), turn = 6.2831853f;
            const float radius = closeRows ? 3 + std::cos(v * turn) : 3, z = closeRows ? std::sin(v * turn) : 4 * v;
            shape.positions.push_back(closeColumns
                                          ? Vec3{at + radius * std::cos(u * turn), radius * std::sin(u * turn), z}
                                          : Vec3{at + 5 * u, 5 * v, std::sin(3 * u) * std::cos(4 * v)});
            if (c == columns || r == rows) continue;
            const int right = (c + 1) % wide, up = (r + 1) % high;
            const int32_t a = r * wide + c, b = r * wide + right, d = up * wide + c, e = up * wide + right;
            shape.triangles.push_back({a, b, e});
            shape.triangles.push_back({a, e, d});
        }
    }
    return shape;
}

Shape WithHole(Shape shape) {
    std::erase_if(shape.triangles, [&](const auto& t) { return t[0] % 7 == 3 && t[0] % 5 < 2; });
    return shape;
}

// The same triangles, each with vertices of its own.
Shape Loose(const Shape& shape) {
    Shape loose;
    for (const auto& triangle : shape.triangles) {
        const int32_t first = int32_t(loose.positions.size());
        for (const int32_t index : triangle) loose.positions.push_back(shape.positions[size_t(index)]);
        loose.triangles.push_back({first, first + 1, first + 2});
    }
    return loose;
}

// Triangles that have one point in common.
Shape Bunch(int count) {
    Shape shape{{{0, 0, 0}}, {}};
    for (int32_t i = 0; i < count; ++i) {
        const float turn = float(i) * 2.4f, height = 2 * float(i) / float(count) - 1;
        shape.positions.push_back({std::cos(turn), std::sin(turn), height});
        shape.positions.push_back({std::cos(turn + 0.1f), std::sin(turn + 0.1f), height});
        shape.triangles.push_back({0, 2 * i + 1, 2 * i + 2});
    }
    return shape;
}

// What one sees of a mesh: its triangles with positions and texture coordinates, whatever their numbers.
using Corners = std::array<std::array<float, 5>, 3>;
std::vector<Corners> Seen(const DuTrans& object) {
    std::vector<Corners> seen;
    const MaterialGroupSet* groups = object.MaterialGroups();
    for (Face* face : object.Mesh()->Faces()) {
        Corners& corners = seen.emplace_back();
        for (size_t k = 0; k < 3; ++k) {
            const size_t index = size_t(face->vertices[k]->index);
            const Vec3& p = object.positions.at(index);
            const Vec2 t = groups && groups->cornerSlot
                               ? groups->texCoords.at(size_t(face->Words(groups->cornerSlot)[k]))
                               : (object.texCoords.empty() ? Vec2{} : object.texCoords.at(index));
            corners[k] = {p.x, p.y, p.z, t.u, t.v};
        }
        std::rotate(corners.begin(), std::min_element(corners.begin(), corners.end()), corners.end());
    }
    std::sort(seen.begin(), seen.end());
    return seen;
}

std::unique_ptr<DuTrans> ObjectOf(const Shape& shape) {
    auto object = std::make_unique<DuTrans>();
    object->positions = shape.positions;
    for (const Vec3& p : shape.positions) object->texCoords.push_back({p.x + p.z, p.y - p.z});
    object->SetTriangles(shape.triangles);
    return object;
}

TEST(Conversion, TakesEveryMeshApartAndPutsItTogetherAgain) {
    const Shape triangle = {{{0, 0, 0}, {1, 0, 0}, {0, 1, 0}}, {{0, 1, 2}}};
    const struct {
        const char* what;
        Shape shape;
    } cases[] = {
        {"a single triangle", triangle},
        {"a sheet", Sheet(12, 9, false, false)},
        {"a ring", Sheet(14, 6, true, false)},
        {"a torus", Sheet(16, 10, true, true)},
        {"a torus with holes", WithHole(Sheet(21, 10, true, true))},
        {"triangles that only lie side by side", Loose(Sheet(8, 6, true, true))},
        {"two rings far apart, and a triangle",
         Sheet(9, 3, true, false).Add(Sheet(9, 3, true, false, 20)).Add(triangle)},
        {"three triangles on an edge",
         {{{0, 0, 0}, {1, 0, 0}, {0, 1, 0}, {0, 0, 1}, {0, -1, 0}}, {{0, 1, 2}, {0, 1, 3}, {0, 1, 4}}}},
        {"two tetrahedra that touch at a tip",
         {{{0, 0, 0}, {1, 0, 1}, {0, 1, 1}, {-1, -1, 1}, {1, 0, -1}, {0, 1, -1}, {-1, -1, -1}},
          {{0, 1, 2}, {0, 2, 3}, {0, 3, 1}, {1, 3, 2}, {0, 5, 4}, {0, 6, 5}, {0, 4, 6}, {4, 5, 6}}}},
        {"hundreds of triangles that meet in one point", Bunch(300)},
        {"the same triangle twice, back to back", {triangle.positions, {{0, 1, 2}, {0, 2, 1}}}},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.what);
        const auto object = ObjectOf(c.shape);
        const std::vector<Corners> before = Seen(*object);
        const auto progressive = ConvertToDuTrans(*object);
        ASSERT_TRUE(progressive);
        EXPECT_EQ(Seen(*progressive), before);

        EXPECT_EQ(progressive->SetFaceCount(0), 0);
        EXPECT_EQ(progressive->VertexCount(), 0);
        std::vector<std::vector<Corners>> levels;
        for (int split = 0; split < progressive->SplitCount(); ++split) {
            levels.push_back(Seen(*progressive));
            EXPECT_EQ(progressive->SetSplitPosition(split + 1), split + 1);
            CheckFans(*progressive->Mesh());
            if (testing::Test::HasFatalFailure()) return;
        }
        EXPECT_EQ(Seen(*progressive), before);
        for (int split = progressive->SplitCount(); split-- > 0;) {
            progressive->SetSplitPosition(split);
            ASSERT_EQ(Seen(*progressive), levels[size_t(split)]) << "on the way back, split " << split;
        }
    }
}

TEST(Conversion, ThousandsOfTrianglesMayMeetInOnePoint) {
    const std::clock_t start = std::clock();
    EXPECT_TRUE(ConvertToDuTrans(*ObjectOf(Bunch(8000))));
    EXPECT_LT((std::clock() - start) / CLOCKS_PER_SEC, 30) << "seconds of the processor";
}

TEST(Conversion, HistoryGoesWithACopyOfTheMesh) {
    const auto progressive = ConvertToDuTrans(*ObjectOf(WithHole(Sheet(21, 10, true, true))));
    DuTriang& mesh = *progressive->Mesh();
    DuTrans copy;
    copy.positions = progressive->positions;
    copy.SetMesh(std::make_unique<DuTriang>());
    std::vector<const Vertex*> vertices;
    std::vector<const Face*> faces;
    for (const Vertex* vertex : mesh.Vertices()) vertices.push_back(vertex);
    for (const Face* face : mesh.Faces()) faces.push_back(face);
    std::vector<Vertex*> copies(vertices.size());
    for (size_t i = vertices.size(); i-- > 0;) {
        const int index = vertices[i]->index;
        copies[size_t(index)] = copy.Mesh()->AddVertex(index);
    }
    EXPECT_FALSE(UMFHistoryCopier::Copy(*progressive, copy));
    for (size_t i = faces.size(); i-- > 0;) {
        Face* face = copy.Mesh()->AddFace(faces[i]->index);
        for (int k = 0; k < 3; ++k) face->vertices[k] = copies[size_t(faces[i]->vertices[k]->index)];
    }
    ASSERT_TRUE(UMFHistoryCopier::Copy(*progressive, copy));

    progressive->MaterialGroups()->cornerSlot = 0;  // compares positions only
    for (const int count : {0, 100, 30, 1000, 0, 1000}) {
        EXPECT_EQ(copy.SetFaceCount(count), progressive->SetFaceCount(count));
        EXPECT_EQ(Seen(copy), Seen(*progressive)) << count;
    }
}

TEST(Conversion, CarriesOverWhatTheObjectHasBesideItsShape) {
    // One texture for the whole object, and its colours
    auto object = ObjectOf(Sheet(4, 4, false, false));
    object->material = std::make_unique<MaterialRecord>(MaterialRecord{.colours = {0, 0x0000FF}, .flags = 2});
    object->texture = Ref<TxtInfo>(new TxtInfo);
    object->transform.translation = {1, 2, 3};
    object->properties = std::make_unique<PropertyDictionary>();
    object->properties->Set("name", "Ann");
    auto progressive = ConvertToDuTrans(*object);
    ASSERT_TRUE(progressive->material);
    EXPECT_EQ(*progressive->material, *object->material);
    EXPECT_EQ(progressive->transform.translation, (Vec3{1, 2, 3}));
    EXPECT_STREQ(progressive->GetName(), "Ann");
    ASSERT_TRUE(progressive->HasMaterialTextures());
    ASSERT_EQ(progressive->MaterialGroups()->groups.size(), 1u);
    EXPECT_EQ(progressive->MaterialGroups()->groups[0].texture.get(), object->texture.get());

    // Two groups with smoothing groups
    DuTrans grouped;
    grouped.positions = object->positions;
    grouped.SetMesh(std::make_unique<DuTriang>());
    auto normals = std::make_unique<CreaseNormalSet>();
    normals->UseSmoothingGroups();
    normals->Attach(grouped.Mesh());
    auto groups = std::make_unique<MaterialGroupSet>();
    groups->Attach(grouped.Mesh());
    groups->groups.resize(2);
    groups->groups[1].material = {.colours = {7}, .flags = 1};
    const int groupSlot = groups->groupSlot, smoothingSlot = normals->smoothingSlot;
    grouped.SetCreaseNormals(std::move(normals));
    grouped.SetMaterialGroups(std::move(groups));
    grouped.SetTriangles(Sheet(4, 4, false, false).triangles);
    const auto belongs = [&](const DuTrans& in, const Face* face) {  // the left half
        return in.positions[size_t(face->vertices[0]->index)].x + in.positions[size_t(face->vertices[1]->index)].x +
                   in.positions[size_t(face->vertices[2]->index)].x <
               7.5f;
    };
    for (Face* face : grouped.Mesh()->Faces()) {
        *face->Words(groupSlot) = belongs(grouped, face);
        *face->Words(smoothingSlot) = belongs(grouped, face) ? 4 : 8;
    }
    progressive = ConvertToDuTrans(grouped);
    ASSERT_TRUE(progressive->CreaseNormals()->UsesSmoothingGroups());
    EXPECT_EQ(progressive->MaterialGroups()->groups[1].material, grouped.MaterialGroups()->groups[1].material);
    for (Face* face : progressive->Mesh()->Faces()) {
        EXPECT_EQ(*face->Words(progressive->MaterialGroups()->groupSlot), belongs(*progressive, face));
        EXPECT_EQ(*face->Words(progressive->CreaseNormals()->smoothingSlot), belongs(*progressive, face) ? 4 : 8);
    }
    EXPECT_FALSE(ConvertToDuTrans(grouped, {}, kDropNormals)->CreaseNormals());
}

TEST(Conversion, LeavesOutWhatHasNoArea) {
    Shape shape = Sheet(5, 5, false, false);
    const size_t triangles = shape.triangles.size();
    shape.positions.push_back({9, 9, 9});           // in no triangle
    shape.positions.push_back(shape.positions[0]);  // the same place as another
    shape.triangles.push_back({0, int32_t(shape.positions.size()) - 1, 7});
    shape.triangles.push_back({3, 3, 4});
    const auto progressive = ConvertToDuTrans(*ObjectOf(shape));
    ASSERT_TRUE(progressive);
    EXPECT_EQ(size_t(progressive->FaceCount()), triangles);
    EXPECT_EQ(progressive->VertexCount(), 36);
    EXPECT_EQ(progressive->positions.size(), 36u);
}

TEST(Conversion, RefusesWhatCannotBeSimplified) {
    DuTrans empty;
    EXPECT_THROW(ConvertToDuTrans(empty), ErrorX);
    const auto noArea = ObjectOf({{{0, 0, 0}, {1, 0, 0}, {2, 0, 0}}, {{0, 1, 2}}});
    EXPECT_FALSE(ConvertToDuTrans(*noArea));
    const auto notANumber = ObjectOf({{{0, 0, 0}, {1, 0, 0}, {0, NAN, 0}}, {{0, 1, 2}}});
    EXPECT_FALSE(ConvertToDuTrans(*notANumber));
}

}  // namespace
}  // namespace kvo
