// Checks of linked meshes for tests.
#pragma once

#include <gtest/gtest.h>

#include <vector>

#include "cvkwriter/mesh/triangle_mesh.h"

namespace kvo {

// Every fan is one closed cycle that holds each face at its vertex once.
inline void CheckFans(const DuTriang& mesh) {
    std::vector<int> faces(size_t(mesh.VertexIndexEnd()));
    for (const Face* face : mesh.Faces())
        for (const Vertex* vertex : face->vertices) ++faces[size_t(vertex->index)];
    for (Face* face : mesh.Faces()) {
        for (int k = 0; k < 3; ++k) {
            const Corner start(face, k);
            const Vertex* vertex = start.Next().V();
            int size = 0;
            for (Corner corner = start; size == 0 || corner != start; corner = corner.Swing(), ++size) {
                ASSERT_TRUE(corner);
                ASSERT_EQ(corner.Next().V(), vertex);
                ASSERT_LE(size, faces[size_t(vertex->index)]);
            }
            ASSERT_EQ(size, faces[size_t(vertex->index)]);
        }
    }
}

}  // namespace kvo
