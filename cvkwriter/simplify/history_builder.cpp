#include "cvkwriter/simplify/history_builder.h"

#include <algorithm>
#include <ranges>

#include "cvkwriter/mesh/mesh_object.h"
#include "cvkwriter/mesh/triangle_mesh.h"
#include "cvkwriter/simplify/attributes.h"
#include "cvkwriter/umf/history.h"
#include "cvkwriter/umf/mesh_context.h"

namespace kvo {
namespace {

// Takes the full mesh apart again, in the order of the simplification and now on linked corners. Each step that takes
// faces away becomes a split of the history.
class UmfHistoryBuilder {
  public:
    UmfHistoryBuilder(const SimplifiedMesh& simplified, DuTrans& source, bool keepNormals, DuTrans& object)
        : imesh_(simplified.mesh), records_(simplified.history), source_(source), object_(object) {
        BuildFullMesh(keepNormals);
        RotateSplitFaces();
        CopyProgressiveAttributes(imesh_, rotations_, source_, object_);
        BuildHistory();
    }

  private:
    void BuildFullMesh(bool keepNormals);
    void AddSets(bool keepNormals);
    void RotateSplitFaces();
    void BuildHistory();
    void Collapse(const SplitRecord& record, Vertex* added, Vertex* kept, std::span<Face*> faces);
    std::vector<Vertex*> CountDown(Vertex* added, Vertex* kept, std::span<Face* const> faces);
    void KeepFirstCorners(std::span<Face* const> faces);
    Corner FindSplitCorner(const Vertex* vertex) const;
    std::vector<int32_t> CoarseTexCoords(const SplitRecord& record, Corner start) const;

    bool IsRemoved(Corner corner) const { return removed_[size_t(corner.F()->index)]; }
    Corner& FirstCorner(const Vertex* vertex) { return firstCorners_[size_t(vertex->index)]; }
    int& FaceCount(const Vertex* vertex) { return faceCounts_[size_t(vertex->index)]; }

    const IMESH& imesh_;
    const ContractionHistory& records_;
    DuTrans& source_;
    DuTrans& object_;
    DuTriang* mesh_ = nullptr;
    std::vector<Face*> faces_;
    std::vector<Vertex*> vertices_;     // null: has no face
    std::vector<int> rotations_;        // the corner of each face that became corner 0
    std::vector<Corner> firstCorners_;  // of each vertex: any one of its fan
    std::vector<int> faceCounts_;       // of each vertex
    std::vector<bool> removed_;         // faces
};

void UmfHistoryBuilder::AddSets(bool keepNormals) {
    if (keepNormals && !imesh_.normals.empty()) {
        auto set = std::make_unique<CreaseNormalSet>();
        if (source_.CreaseNormals() && source_.CreaseNormals()->UsesSmoothingGroups()) set->UseSmoothingGroups();
        set->Attach(mesh_);
        object_.SetCreaseNormals(std::move(set));
    }
    const bool textured = std::any_of(imesh_.materials.begin(), imesh_.materials.end(),
                                      [](const ImeshMaterial& material) { return material.textured; });
    if (textured || imesh_.materials.size() > 1) {
        auto set = std::make_unique<MaterialGroupSet>();
        set->textured = textured;
        set->Attach(mesh_);
        object_.SetMaterialGroups(std::move(set));
    }
}

void UmfHistoryBuilder::BuildFullMesh(bool keepNormals) {
    object_.SetMesh(std::make_unique<DuTriang>());
    mesh_ = object_.Mesh();
    AddSets(keepNormals);
    if (source_.faceColourSlot) object_.faceColourSlot = mesh_->ReserveFaceAttribute(sizeof(int32_t));
    if (source_.vertexColourSlot) object_.vertexColourSlot = mesh_->ReserveVertexAttribute(sizeof(int32_t));

    vertices_.resize(imesh_.vertices.size());
    for (size_t i = 0; i < imesh_.faces.size(); ++i) {
        Face* face = faces_.emplace_back(mesh_->AddFace(int(i)));
        for (size_t k = 0; k < 3; ++k) {
            const int32_t index = imesh_.faces[i][k];
            if (!vertices_[size_t(index)]) vertices_[size_t(index)] = mesh_->AddVertex(index);
            face->vertices[k] = vertices_[size_t(index)];
        }
        if (object_.faceColourSlot)
            *face->Words(object_.faceColourSlot) = *imesh_.sourceFaces[i]->Words(source_.faceColourSlot);
    }
    object_.positions = imesh_.vertices;

    if (!source_.vertexColours.empty()) object_.vertexColours.resize(vertices_.size());
    for (size_t i = 0; i < vertices_.size(); ++i) {
        Vertex* from = imesh_.sourceVertices[i];
        if (!source_.vertexColours.empty()) object_.vertexColours[i] = source_.vertexColours[size_t(from->index)];
        if (object_.vertexColourSlot && vertices_[i])
            *vertices_[i]->Words(object_.vertexColourSlot) = *from->Words(source_.vertexColourSlot);
    }
    if (!object_.aggregates.empty()) {
        std::vector<int> oldIndices;
        for (const Vertex* vertex : imesh_.sourceVertices) oldIndices.push_back(vertex->index);
        object_.TellAggregates([&](DuTransAgg& aggregate) { aggregate.VerticesRenumbered(object_, oldIndices); });
    }
}

// A face that a split adds has the split vertex at its corner 0.
void UmfHistoryBuilder::RotateSplitFaces() {
    std::vector<std::array<int32_t, 3>> corners = imesh_.faces;
    rotations_.resize(faces_.size());
    size_t end = faces_.size();
    for (auto record = records_.rbegin(); record != records_.rend(); ++record) {
        for (int i = 0; i < record->facesAdded; ++i) {
            --end;
            const auto& face = corners[end];
            rotations_[end] = int(std::find(face.begin(), face.end() - 1, record->sourceVertex) - face.begin());
        }
        for (const SplitUpdate& update : record->updates)
            if (update.code < kNormalCodes)
                corners[size_t(update.face)][size_t(update.code - kVertexCodes)] = update.coarse;
    }
    for (size_t i = 0; i < faces_.size(); ++i)
        std::rotate(faces_[i]->vertices, faces_[i]->vertices + rotations_[i], faces_[i]->vertices + 3);
}

void UmfHistoryBuilder::BuildHistory() {
    UMFMeshContext context;
    context.SetMesh(mesh_);
    context.BuildMeshAdjacency();

    firstCorners_.resize(vertices_.size());
    faceCounts_.resize(vertices_.size());
    removed_.resize(faces_.size());
    for (Face* face : faces_) {
        for (int k = 0; k < 3; ++k) {
            FirstCorner(face->vertices[k]) = Corner(face, k).Prev();
            ++FaceCount(face->vertices[k]);
        }
    }

    // The coarsest mesh is none at all.
    mesh_->firstFace = nullptr;
    mesh_->firstVertex = nullptr;
    mesh_->faceCount = mesh_->vertexCount = 0;
    mesh_->SetHistory(std::make_unique<UMFHistory>(*mesh_));
    UMFHistory& history = *mesh_->History();
    history.creaseNormals = object_.CreaseNormals();
    history.materialGroups = object_.MaterialGroups();

    size_t end = faces_.size();
    for (size_t i = records_.size(); i-- > 0;) {
        const SplitRecord& record = records_[i];
        Vertex* added = vertices_[i];
        Vertex*& kept = vertices_[size_t(record.sourceVertex)];
        end -= size_t(record.facesAdded);
        if (!added || !FaceCount(added)) continue;
        if (kept && FaceCount(kept))
            Collapse(record, added, kept, std::span(faces_).subspan(end, size_t(record.facesAdded)));
        else
            kept = added;  // a loose vertex took this one in: from here on it stands for both
    }
    history.SetSplitPosition(history.SplitCount());
}

// Counts the faces of the vertices down. The result are the vertices that go, in the order in which a split adds them.
std::vector<Vertex*> UmfHistoryBuilder::CountDown(Vertex* added, Vertex* kept, std::span<Face* const> faces) {
    std::vector<Vertex*> going;
    for (Face* face : faces | std::views::reverse) {
        removed_[size_t(face->index)] = true;
        for (Vertex* vertex : face->vertices)
            if (--FaceCount(vertex) == 0 && vertex != added && vertex != kept) going.push_back(vertex);
    }
    FaceCount(kept) += std::exchange(FaceCount(added), 0);
    if (!FaceCount(kept)) going.push_back(kept);
    going.push_back(added);
    std::ranges::reverse(going);
    return going;
}

void UmfHistoryBuilder::KeepFirstCorners(std::span<Face* const> faces) {
    for (const Face* face : faces) {
        for (const Vertex* vertex : face->vertices) {
            Corner& first = FirstCorner(vertex);
            if (!first || !IsRemoved(first)) continue;
            const Corner start = first;
            do {
                first = first.Swing();
            } while (IsRemoved(first) && first != start);
            if (IsRemoved(first)) first = Corner();
        }
    }
}

// Where the fan opens when the removed faces are gone: before the gap that they leave, else where it is open already.
Corner UmfHistoryBuilder::FindSplitCorner(const Vertex* vertex) const {
    const Corner start = firstCorners_[size_t(vertex->index)];
    if (!start) return {};
    Corner found = start.Prev();
    Corner corner = start;
    do {
        const Corner end = corner.Prev(), next = corner.Swing();
        if (IsRemoved(next) && !IsRemoved(corner)) return end;
        if (!IsRemoved(corner) && next.O() != end) found = end;
        corner = next;
    } while (corner != start);
    return found;
}

// For the corners of a fan that move to another vertex, from the given one on, their texture coordinates after the
// move. Nothing when they stay the same.
std::vector<int32_t> UmfHistoryBuilder::CoarseTexCoords(const SplitRecord& record, Corner start) const {
    const MaterialGroupSet* groups = object_.MaterialGroups();
    if (!start || !groups || !groups->cornerSlot) return {};
    std::vector<int32_t> words;
    bool changed = false;
    Corner corner = start;
    do {
        if (!IsRemoved(corner)) {
            const int k = corner.Next().Number();
            int32_t word = corner.F()->Words(groups->cornerSlot)[k];
            const int code = kTexCoordCodes + (k + rotations_[size_t(corner.F()->index)]) % 3;
            for (const SplitUpdate& update : record.updates) {
                if (update.face != corner.F()->index || update.code != code) continue;
                changed |= word != update.coarse;
                word = update.coarse;
            }
            words.push_back(word);
        }
        corner = corner.Swing();
    } while (corner != start);
    return changed ? words : std::vector<int32_t>();
}

// Whether the two faces leave a gap that closes, in a mesh that is sound around them.
bool IsManifoldCollapse(Face* first, Face* second, const Vertex* added) {
    if (first->vertices[2] != added || second->vertices[1] != added) return false;
    if (Corner(first, 1).O() != Corner(second, 2) || Corner(second, 2).O() != Corner(first, 1)) return false;
    for (const Corner corner : {Corner(first, 0), Corner(first, 2), Corner(second, 0), Corner(second, 1)}) {
        const Corner across = corner.O();
        if (across.F() == first || across.F() == second || across.O() != corner) return false;
    }
    return true;
}

void UmfHistoryBuilder::Collapse(const SplitRecord& record, Vertex* added, Vertex* kept, std::span<Face*> faces) {
    const std::vector<Vertex*> going = CountDown(added, kept, faces);
    KeepFirstCorners(faces);

    HistorySplit split;
    if (faces.size() == 2 && going.size() == 1) {
        if (faces[0]->vertices[2] != added) std::swap(faces[0], faces[1]);
        if (IsManifoldCollapse(faces[0], faces[1], added)) split.flags = HistorySplit::kManifold;
    }
    if (!split.flags) {
        // First those that have the new vertex at corner 1
        std::stable_partition(faces.begin(), faces.end(), [&](Face* face) { return face->vertices[1] == added; });
        split.bareVertices = int(going.size()) - 1;
        if (split.bareVertices) split.flags |= HistorySplit::kBareVertices;
        split.v = FindSplitCorner(added);
        if (split.v) {
            split.flags |= HistorySplit::kCutFan;
            split.u = FindSplitCorner(kept);
        }
    }
    // The history visits the corners that move from behind the gap on, or a fan that moves as a whole from v on.
    const bool whole = split.v && !split.u;
    const Corner gap = whole ? split.v : FindSplitCorner(added);
    std::vector<int32_t> texCoords = CoarseTexCoords(record, whole ? gap.Next() : gap ? gap.O() : gap);
    if (!texCoords.empty()) {
        split.flags |= HistorySplit::kAttributes;
        split.attributes = texCoords;
    }
    mesh_->History()->PrependSplit(split, going, faces);
    if (!FirstCorner(kept)) FirstCorner(kept) = FirstCorner(added);
}

}  // namespace

void BuildUmfHistory(const SimplifiedMesh& simplified, DuTrans& source, bool keepNormals, DuTrans& object) {
    UmfHistoryBuilder(simplified, source, keepNormals, object);
}

}  // namespace kvo
