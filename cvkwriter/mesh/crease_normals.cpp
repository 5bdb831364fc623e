#include <numbers>
#include <unordered_map>

#include "cvkwriter/mesh/triangle_mesh.h"
#include "cvkwriter/umf/history.h"

namespace kvo {
namespace {

constexpr float kPi = std::numbers::pi_v<float>;

// Close enough for weights, and the same on every machine.
float ArcTangent(float y, float x) {
    const auto f = [](float u) { return u * (0.37592638f + 1.1907659f / (u * u + 1.9080535f)); };
    const float a = std::fabs(y);
    const float angle = x > 0 && x >= a     ? f(a / (x + FLT_MIN))
                        : x <= 0 && -x >= a ? kPi + f(a / (x == 0 ? FLT_MIN : x - FLT_MIN))
                                            : kPi / 2 - f(x / (a + FLT_MIN));
    return y < 0 ? -angle : angle;
}

// Keeps normals that point nearly the same way once.
class NormalMerger {
  public:
    NormalMerger(std::vector<Vec3>& normals, float mergeAngle) : normals_(normals) {
        const float angle = mergeAngle * kPi / 180;
        scale_ = std::min(512.0f, 1.73205f / (2 * std::sin(angle / 2) + FLT_MIN));
    }

    int32_t Add(const Vec3& normal) {
        const uint32_t key = (Cell(normal.x) * 1024 + Cell(normal.y)) * 1024 + Cell(normal.z);
        const auto [entry, isNew] = indices_.try_emplace(key, int32_t(normals_.size()));
        if (isNew) normals_.push_back(normal);
        return entry->second;
    }

  private:
    uint32_t Cell(float c) const {
        const float cell = (c + 1) * scale_;
        return cell >= 1 ? uint32_t(std::min(cell, 1023.0f)) : 0;
    }

    std::vector<Vec3>& normals_;
    float scale_;
    std::unordered_map<uint32_t, int32_t> indices_;
};

struct FaceShape {
    Vec3 normal;
    float angles[3] = {};
    bool creases[3] = {};  // the edge opposite each corner
};

FaceShape ShapeOf(const Face& face, const std::vector<Vec3>& positions) {
    const Vec3& p0 = positions[size_t(face.vertices[0]->index)];
    const Vec3 e1 = positions[size_t(face.vertices[1]->index)] - p0;
    const Vec3 e2 = positions[size_t(face.vertices[2]->index)] - p0;
    const Vec3 n = Cross(e1, e2);
    const float length = Length(n) + FLT_MIN;

    FaceShape shape;
    shape.normal = n * (1 / length);
    shape.angles[0] = ArcTangent(length, Dot(e1, e2));
    shape.angles[2] = ArcTangent(length, Dot(e2, e2) - Dot(e1, e2));
    shape.angles[1] = kPi - shape.angles[0] - shape.angles[2];
    return shape;
}

}  // namespace

void CreaseNormalSet::Attach(DuTriang* mesh) {
    if (mesh_ && mesh_->History() && mesh_->History()->creaseNormals == this)
        mesh_->History()->StripAttributeData(true, false);
    normals.clear();
    normalSlot = smoothingSlot = 0;
    mesh_ = mesh;
    if (!mesh) return;
    normalSlot = mesh->ReserveFaceAttribute(3 * sizeof(int32_t));
    if (usesSmoothingGroups_) smoothingSlot = mesh->ReserveFaceAttribute(sizeof(int32_t));
}

void CreaseNormalSet::ComputeCreaseNormals(const std::vector<Vec3>& positions) {
    normals.clear();
    if (!mesh_ || !normalSlot) return;

    std::vector<FaceShape> shapes(size_t(mesh_->FaceIndexEnd()));
    const auto shapeOf = [&](const Face* face) -> FaceShape& { return shapes[size_t(face->index)]; };
    for (Face* face : mesh_->Faces()) {
        shapeOf(face) = ShapeOf(*face, positions);
        std::fill_n(face->Words(normalSlot), 3, -1);
    }

    const float smooth = std::cos(creaseAngle * kPi / 180);
    const auto isCrease = [&](Corner corner) {
        const Corner across = corner.O();
        if (!across || across.O() != corner) return true;
        if (usesSmoothingGroups_ && smoothingSlot)
            return !(*corner.F()->Words(smoothingSlot) & *across.F()->Words(smoothingSlot));
        return Dot(shapeOf(corner.F()).normal, shapeOf(across.F()).normal) < smooth;
    };
    for (Face* face : mesh_->Faces())
        for (int k = 0; k < 3; ++k) shapeOf(face).creases[k] = isCrease(Corner(face, k));

    // A smooth segment are the corners around a vertex from one crease to the next, or all of them. The segments of a
    // vertex get their normals one after the other.
    const auto broken = [&](Corner edge) { return shapeOf(edge.F()).creases[edge.Number()]; };
    NormalMerger merger(normals, mergeAngle);
    std::vector<Corner> segment;
    Vec3 sum;
    const auto endSegment = [&] {
        if (segment.empty()) return;
        const int32_t normal = merger.Add(Normalised(sum));
        for (Corner corner : segment) corner.F()->Words(normalSlot)[corner.Number()] = normal;
        segment.clear();
        sum = {};
    };
    for (Face* face : mesh_->Faces()) {
        for (int k = 0; k < 3; ++k) {
            if (face->Words(normalSlot)[k] != -1) continue;
            Corner start(face, k);
            while (!broken(start.Prev())) {
                start = start.Prev().O().Prev();
                if (start == Corner(face, k)) break;
            }
            Corner corner = start;
            do {
                segment.push_back(corner);
                const FaceShape& shape = shapeOf(corner.F());
                sum += shape.normal * shape.angles[corner.Number()];
                if (broken(corner.Next())) endSegment();
                const Corner across = corner.Next().O();
                if (!across) break;
                corner = across.Next();
            } while (corner != start);
            endSegment();
        }
    }
}

}  // namespace kvo
