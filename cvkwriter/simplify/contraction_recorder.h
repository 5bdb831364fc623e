// Turns the contractions of a simplification into a mesh whose every level of detail is the beginning of its lists, and
// the records that lead from one level to the next.
#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "cvkwriter/simplify/indexed_mesh.h"

namespace kvo {

// One change of a face corner. The code says which of its indices: see kVertexCodes.
struct SplitUpdate {
    int32_t face, code;
    int32_t coarse, fine;  // the value on the coarser and the finer side
};
enum SplitCode { kVertexCodes = 1, kNormalCodes = 4, kTexCoordCodes = 7 };  // + the number of the corner

// Record k adds vertex k, and the next facesAdded faces, normalsAdded normals and texCoordsAdded texture coordinates.
struct SplitRecord {
    int32_t newVertex = 0;
    int32_t sourceVertex = 0;  // it splits from this one; itself when it stands alone
    int32_t facesAdded = 0, normalsAdded = 0, texCoordsAdded = 0;
    std::vector<SplitUpdate> updates;
};
using ContractionHistory = std::vector<SplitRecord>;

void ApplySplitRecord(IMESH& mesh, const SplitRecord& record, bool refine);
void RefineMesh(const ContractionHistory& history, IMESH& mesh, int steps);  // as far as it goes
void CoarsenMesh(const ContractionHistory& history, IMESH& mesh, int steps);
void SetMeshLevel(const ContractionHistory& history, IMESH& mesh, int vertexCount);

// Finds the normal that points most nearly in a direction.
class NormalGrid {
  public:
    explicit NormalGrid(const std::vector<Vec3>& normals);
    int FindNearest(const Vec3& direction) const;  // -1 without normals

  private:
    struct Angles {
        float theta = 0, phi = 0;
    };
    static Angles AnglesOf(const Vec3& direction);
    int Row(const Angles& angles) const;
    int Column(const Angles& angles) const;

    int columns_, rows_;
    std::vector<Angles> angles_;
    std::vector<std::vector<int>> cells_;
};

class ContractionRecorder {
  public:
    explicit ContractionRecorder(const IMESH& mesh);

    // Called before each contraction, with faces as indices into the mesh: those that vanish, those that move to the
    // kept vertex, those that are at the kept vertex already.
    void Record(int kept, int removed, std::span<const int> vanishing, std::span<const int> moving,
                std::span<const int> staying);
    void RecordRoot(int vertex) { Record(vertex, vertex, {}, {}, {}); }
    void Finish();  // the mesh is then at full detail

    IMESH mesh;
    ContractionHistory history;

  private:
    void UpdateTexCoord(SplitRecord& record, int face, int corner, int removed, std::span<const int> vanishing);
    void UpdateNormals(SplitRecord& record, std::span<const int> moving, std::span<const int> staying);
    Vec3 FaceNormal(int face) const;

    std::vector<int> vertexOrder_, faceOrder_;  // when they vanished; -1 = they did not
    int vanishedFaces_ = 0;
    NormalGrid grid_;
};

}  // namespace kvo
