#include "cvkwriter/simplify/contraction_recorder.h"

#include <algorithm>
#include <numbers>

namespace kvo {
namespace {

constexpr float kPi = std::numbers::pi_v<float>;

int CornerOf(const std::array<int32_t, 3>& face, int vertex) {
    return face[2] == vertex ? 2 : face[1] == vertex ? 1 : 0;
}

int32_t* Slot(IMESH& mesh, int face, int code) {
    if (code >= kVertexCodes && code < kNormalCodes) return &mesh.faces[size_t(face)][size_t(code - kVertexCodes)];
    if (code >= kNormalCodes && code < kTexCoordCodes)
        return &mesh.faceAttributes[size_t(face)].normals[code - kNormalCodes];
    if (code >= kTexCoordCodes && code < kTexCoordCodes + 3)
        return &mesh.faceAttributes[size_t(face)].texCoords[code - kTexCoordCodes];
    return nullptr;
}

void Change(IMESH& mesh, SplitRecord& record, int face, int code, int value) {
    int32_t& slot = *Slot(mesh, face, code);
    if (slot == value) return;
    record.updates.push_back({face, code, value, slot});
    slot = value;
}

// Numbers the values of a list in the order in which the records use them; those that none uses are dropped.
template <typename Value>
void RenumberByFirstUse(IMESH& mesh, ContractionHistory& history, std::vector<Value>& values, int firstCode,
                        int32_t SplitRecord::*added) {
    std::vector<int32_t> numbers(values.size(), -1);
    std::vector<Value> renumbered;
    const auto renumber = [&](int32_t& index, SplitRecord& record) {
        int32_t& number = numbers[size_t(index)];
        if (number < 0) {
            number = int32_t(renumbered.size());
            renumbered.push_back(values[size_t(index)]);
            ++(record.*added);
        }
        index = number;
    };
    int face = 0;
    for (SplitRecord& record : history) {
        for (const int end = face + record.facesAdded; face < end; ++face)
            for (int k = 0; k < 3; ++k) renumber(*Slot(mesh, face, firstCode + k), record);
        for (SplitUpdate& update : record.updates) {
            if (update.code < firstCode || update.code >= firstCode + 3) continue;
            renumber(update.coarse, record);
            renumber(update.fine, record);
        }
    }
    values = std::move(renumbered);
}

// Value i goes to places[i]; those without a place are dropped.
template <typename Value>
void Reorder(std::vector<Value>& values, const std::vector<int>& places, int count) {
    if (values.empty()) return;
    std::vector<Value> reordered(static_cast<size_t>(count));
    for (size_t i = 0; i < values.size(); ++i)
        if (places[i] >= 0) reordered[size_t(places[i])] = values[i];
    values = std::move(reordered);
}

}  // namespace

void ApplySplitRecord(IMESH& mesh, const SplitRecord& record, bool refine) {
    for (const SplitUpdate& update : record.updates)
        if (int32_t* slot = Slot(mesh, update.face, update.code)) *slot = refine ? update.fine : update.coarse;
    const int sign = refine ? 1 : -1;
    mesh.vertexCount += sign;
    mesh.faceCount += sign * record.facesAdded;
    mesh.normalCount += sign * record.normalsAdded;
    mesh.texCoordCount += sign * record.texCoordsAdded;
}

void RefineMesh(const ContractionHistory& history, IMESH& mesh, int steps) {
    for (; steps > 0 && size_t(mesh.vertexCount) < history.size(); --steps)
        ApplySplitRecord(mesh, history[size_t(mesh.vertexCount)], true);
}

void CoarsenMesh(const ContractionHistory& history, IMESH& mesh, int steps) {
    for (; steps > 0 && mesh.vertexCount > 0; --steps)
        ApplySplitRecord(mesh, history[size_t(mesh.vertexCount) - 1], false);
}

void SetMeshLevel(const ContractionHistory& history, IMESH& mesh, int vertexCount) {
    const int steps = std::max(vertexCount, 0) - mesh.vertexCount;
    steps > 0 ? RefineMesh(history, mesh, steps) : CoarsenMesh(history, mesh, -steps);
}

NormalGrid::NormalGrid(const std::vector<Vec3>& normals)
    : columns_(int(0.5 * std::sqrt(double(normals.size())))), rows_(columns_ / 2) {
    if (columns_ < 5 || rows_ < 3) columns_ = 5, rows_ = 3;
    cells_.resize(size_t(columns_ * rows_));
    angles_.reserve(normals.size());
    for (const Vec3& normal : normals) {
        const Angles& angles = angles_.emplace_back(AnglesOf(normal));
        cells_[size_t(Row(angles) * columns_ + Column(angles))].push_back(int(angles_.size()) - 1);
    }
}

NormalGrid::Angles NormalGrid::AnglesOf(const Vec3& direction) {
    return {std::acos(std::clamp(direction.z, -1.0f, 1.0f)), std::atan2(direction.x, direction.y)};
}

namespace {

// Of 0 to 1; a normal that is not a number goes to the first cell.
int CellOf(float fraction, int cells) {
    return fraction > 0 ? int(float(cells) * std::min(fraction, 0.999f)) : 0;
}

}  // namespace

int NormalGrid::Row(const Angles& angles) const {
    return CellOf(angles.theta / kPi, rows_);
}

int NormalGrid::Column(const Angles& angles) const {
    return CellOf((angles.phi + kPi) / (2 * kPi), columns_);
}

int NormalGrid::FindNearest(const Vec3& direction) const {
    const Angles wanted = AnglesOf(direction);
    int nearest = -1;
    float least = FLT_MAX;
    const auto consider = [&](int index) {
        const Angles& angles = angles_[size_t(index)];
        const float theta = wanted.theta - angles.theta, phi = wanted.phi - angles.phi;
        const float distance = theta * theta + phi * phi;
        if (distance < least) least = distance, nearest = index;
    };
    const int row = Row(wanted), column = Column(wanted);
    // Near the poles and the seam neighbours lie in cells far apart: there all normals are looked at.
    const bool isInside = row > 0 && row + 1 < rows_ && column > 0 && column + 1 < columns_;
    for (int r = row - 1; isInside && r <= row + 1; ++r)
        for (int c = column - 1; c <= column + 1; ++c)
            for (const int index : cells_[size_t(r * columns_ + c)]) consider(index);
    if (nearest < 0)
        for (int i = 0; i < int(angles_.size()); ++i) consider(i);
    return nearest;
}

ContractionRecorder::ContractionRecorder(const IMESH& source)
    : mesh(source),
      vertexOrder_(source.vertices.size(), -1),
      faceOrder_(source.faces.size(), -1),
      grid_(source.normals) {
    history.reserve(source.vertices.size());
}

void ContractionRecorder::Record(int kept, int removed, std::span<const int> vanishing, std::span<const int> moving,
                                 std::span<const int> staying) {
    vertexOrder_[size_t(removed)] = int(history.size());
    for (const int face : vanishing) faceOrder_[size_t(face)] = vanishedFaces_++;

    SplitRecord& record = history.emplace_back();
    record.newVertex = removed;
    record.sourceVertex = kept;
    record.facesAdded = int32_t(vanishing.size());
    record.updates.reserve(moving.size() * 3 + staying.size());
    for (const int face : moving) {
        const int corner = CornerOf(mesh.faces[size_t(face)], removed);
        if (!mesh.faceAttributes.empty()) UpdateTexCoord(record, face, corner, removed, vanishing);
        Change(mesh, record, face, kVertexCodes + corner, kept);
    }
    if (!mesh.faceAttributes.empty() && !mesh.normals.empty()) UpdateNormals(record, moving, staying);
}

// Where the texture runs on over the contracted edge, the face takes the coordinate that its neighbour has at the kept
// vertex. Beyond a seam it keeps its own.
void ContractionRecorder::UpdateTexCoord(SplitRecord& record, int face, int corner, int removed,
                                         std::span<const int> vanishing) {
    if (mesh.texCoords.empty()) return;
    const ImeshFaceAttributes& own = mesh.faceAttributes[size_t(face)];
    const Vec2& coordinate = mesh.texCoords[size_t(own.texCoords[corner])];
    for (const int neighbour : vanishing) {
        const ImeshFaceAttributes& other = mesh.faceAttributes[size_t(neighbour)];
        const std::array<int32_t, 3>& corners = mesh.faces[size_t(neighbour)];
        if (other.material != own.material) continue;
        if (mesh.texCoords[size_t(other.texCoords[CornerOf(corners, removed)])] != coordinate) return;
        Change(mesh, record, face, kTexCoordCodes + corner, other.texCoords[CornerOf(corners, record.sourceVertex)]);
        return;
    }
}

Vec3 ContractionRecorder::FaceNormal(int face) const {
    const auto& [a, b, c] = mesh.faces[size_t(face)];
    const Vec3& p = mesh.vertices[size_t(a)];
    return Normalised(Cross(Normalised(mesh.vertices[size_t(b)] - p), Normalised(mesh.vertices[size_t(c)] - p)));
}

// The faces around the kept vertex that share a smoothing group get one normal, the existing one that fits best.
void ContractionRecorder::UpdateNormals(SplitRecord& record, std::span<const int> moving,
                                        std::span<const int> staying) {
    constexpr size_t kMostFaces = 200;
    struct Around {
        int face, group;
        Vec3 normal;
    };
    std::vector<Around> around;
    for (const std::span<const int> faces : {staying, moving}) {
        for (const int face : faces) {
            if (around.size() == kMostFaces) break;
            around.push_back({face, mesh.faceAttributes[size_t(face)].smoothingGroup, FaceNormal(face)});
        }
    }
    std::stable_sort(around.begin(), around.end(), [](auto& a, auto& b) { return a.group < b.group; });
    for (auto first = around.begin(); first != around.end();) {
        Vec3 sum;
        auto end = first;
        for (; end != around.end() && end->group == first->group; ++end) sum += end->normal;
        const int normal = grid_.FindNearest(sum * (1 / float(end - first)));
        for (; first != end; ++first) {
            if (normal < 0) continue;  // no number fits what is not a number
            const int corner = CornerOf(mesh.faces[size_t(first->face)], record.sourceVertex);
            Change(mesh, record, first->face, kNormalCodes + corner, normal);
        }
    }
}

void ContractionRecorder::Finish() {
    // What vanished last comes first.
    const int vertexCount = int(history.size()), faceCount = vanishedFaces_;
    for (int& order : vertexOrder_) order = order < 0 ? -1 : vertexCount - 1 - order;
    for (int& order : faceOrder_) order = order < 0 ? -1 : faceCount - 1 - order;
    std::reverse(history.begin(), history.end());

    Reorder(mesh.vertices, vertexOrder_, vertexCount);
    Reorder(mesh.sourceVertices, vertexOrder_, vertexCount);
    Reorder(mesh.faces, faceOrder_, faceCount);
    Reorder(mesh.faceAttributes, faceOrder_, faceCount);
    Reorder(mesh.sourceFaces, faceOrder_, faceCount);
    for (auto& face : mesh.faces)
        for (int32_t& vertex : face) vertex = vertexOrder_[size_t(vertex)];
    for (SplitRecord& record : history) {
        record.newVertex = vertexOrder_[size_t(record.newVertex)];
        record.sourceVertex = vertexOrder_[size_t(record.sourceVertex)];
        for (SplitUpdate& update : record.updates) {
            update.face = faceOrder_[size_t(update.face)];
            if (update.code >= kNormalCodes) continue;
            update.coarse = vertexOrder_[size_t(update.coarse)];
            update.fine = vertexOrder_[size_t(update.fine)];
        }
    }

    if (!mesh.faceAttributes.empty()) {
        if (!mesh.normals.empty())
            RenumberByFirstUse(mesh, history, mesh.normals, kNormalCodes, &SplitRecord::normalsAdded);
        if (!mesh.texCoords.empty())
            RenumberByFirstUse(mesh, history, mesh.texCoords, kTexCoordCodes, &SplitRecord::texCoordsAdded);
    }
    mesh.vertexCount = mesh.faceCount = mesh.texCoordCount = mesh.normalCount = 0;
    SetMeshLevel(history, mesh, vertexCount);
}

}  // namespace kvo
