#include "tavex/render/context/mesh_edges.h"

#include <gtest/gtest.h>

TEST(EdgeTable, FacesShareTheEdgeBetweenThem) {
    TVLEdgeTable table;
    ASSERT_TRUE(table.Init(5));
    auto addFace = [&](int face, std::initializer_list<int> corners) {
        const int* corner = corners.begin();
        for (size_t i = 0; i < corners.size(); ++i)
            ASSERT_TRUE(table.AddFaceEdge(corner[i], corner[(i + 1) % corners.size()], face, 10 * face + int(i)));
    };
    addFace(0, {0, 1, 2});
    addFace(1, {2, 1, 3});
    EXPECT_EQ(table.edges.Count(), 5u);
    EXPECT_EQ(table.edges[1].face1, 1);
    EXPECT_EQ(table.edgeFaceValues[1].value0, 1);
    EXPECT_EQ(table.edgeFaceValues[1].value1, 10);

    addFace(2, {1, 2, 4});  // A third face at an edge begins a new one.
    EXPECT_EQ(table.edges.Count(), 8u);

    ASSERT_TRUE(table.Finish());
    EXPECT_EQ(table.faceWords.Count(), 3u);
    EXPECT_EQ(table.edgeFaceValues.Capacity(), 0u);

    int edgesAtVertex1 = 0;
    table.ForEachEdgeAt(1, [&](int edge) {
        EXPECT_TRUE(table.edges[edge].vertex0 == 1 || table.edges[edge].vertex1 == 1);
        ++edgesAtVertex1;
    });
    EXPECT_EQ(edgesAtVertex1, 5);
}
