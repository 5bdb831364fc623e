#include <gtest/gtest.h>

#include <set>

#include "cvkwriter/mesh/triangle_mesh.h"
#include "cvkwriter/simplify/mesh_compaction.h"

namespace kvo {
namespace {

const std::vector<Vec3> kCorners = {{0, 0, 0}, {1, 0, 0}, {1, 1, 0}, {0, 1, 0},
                                    {0, 0, 1}, {1, 0, 1}, {1, 1, 1}, {0, 1, 1}};
const std::vector<std::array<int32_t, 3>> kCube = {{0, 2, 1}, {0, 3, 2}, {4, 5, 6}, {4, 6, 7}, {0, 1, 5}, {0, 5, 4},
                                                   {1, 2, 6}, {1, 6, 5}, {2, 3, 7}, {2, 7, 6}, {3, 0, 4}, {3, 4, 7}};

TEST(CreaseNormals, BreakAtSharpEdgesOrBetweenSmoothingGroups) {
    const struct {
        const char* what;
        float angle;
        std::vector<int32_t> groups;  // of the cube's six sides; none: by the angle
        size_t triangles, normals;
    } cases[] = {
        {"sharp edges: a normal for each side", 60, {}, 12, 6},
        {"smooth: one for each corner", 95, {}, 12, 8},
        {"an open sheet", 60, {}, 2, 1},
        {"no group in common", 180, {1, 2, 4, 8, 16, 32}, 12, 6},
        {"all in one group, whatever the angle", 10, {3, 1, 1, 5, 1, 1}, 12, 8},
        {"the lid apart from the rest", 60, {1, 2, 1, 1, 1, 1}, 12, 9},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.what);
        DuTriang mesh;
        CreaseNormalSet set;
        if (!c.groups.empty()) set.UseSmoothingGroups();
        set.Attach(&mesh);
        set.creaseAngle = c.angle;
        BuildTriangleMesh({kCube.begin(), kCube.begin() + ptrdiff_t(c.triangles)}, mesh, 8);
        if (!c.groups.empty())
            for (Face* face : mesh.Faces()) *face->Words(set.smoothingSlot) = c.groups[size_t(face->index) / 2];
        set.ComputeCreaseNormals(kCorners);

        EXPECT_EQ(set.normals.size(), c.normals);
        if (c.normals == 6) {  // the sides around one corner come one after the other
            EXPECT_EQ(Dot(set.normals[0], set.normals[2]), 0);
            EXPECT_EQ(Dot(set.normals[1], set.normals[2]), 0);
        }
        for (Face* face : mesh.Faces()) {
            const Vec3 flat = Normalised(
                Cross(kCorners[size_t(face->vertices[1]->index)] - kCorners[size_t(face->vertices[0]->index)],
                      kCorners[size_t(face->vertices[2]->index)] - kCorners[size_t(face->vertices[0]->index)]));
            for (int k = 0; k < 3; ++k) {
                const Vec3& normal = set.normals.at(size_t(face->Words(set.normalSlot)[k]));
                EXPECT_NEAR(Length(normal), 1, 1e-5);
                EXPECT_GT(Dot(normal, flat), 0.5f);  // towards the same side as the face
            }
        }
    }
}

}  // namespace
}  // namespace kvo
