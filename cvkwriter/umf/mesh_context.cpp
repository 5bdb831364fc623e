#include "cvkwriter/umf/mesh_context.h"

#include <unordered_map>

#include "cvkwriter/stream/errors.h"
#include "cvkwriter/umf/history.h"

namespace kvo {
namespace {

// What a flip and its way back share: the edge leaves `left` and `right`, which face each other across it, and comes to
// lie between `newLeft` and `newRight`. Whoever led to the new ends leads to the old ones.
void MoveEdge(Corner left, Corner right, Corner newLeft, Corner newRight) {
    const Corner toRight = LeadingTo(newRight), toLeft = LeadingTo(newLeft);
    const Corner beyondRight = newRight.O(), beyondLeft = newLeft.O();
    toRight.O() = left;
    toLeft.O() = right;
    left.O() = beyondRight;
    right.O() = beyondLeft;
    newLeft.O() = newRight;
    newRight.O() = newLeft;
}

void CopyCornerWord(int slot, Corner from, Corner to) {
    if (slot) to.F()->Words(slot)[to.Number()] = from.F()->Words(slot)[from.Number()];
}

void RequireEdge(Corner a, Corner b) {
    const bool fits = b && b.O() == a && a.V() != b.V() && a.Next().V() == b.Prev().V() && a.Prev().V() == b.Next().V();
    if (!fits) throw ErrorX("UMF Reader", "File is corrupt");
}

}  // namespace

int StepsInFan(Corner from, Corner to) {
    int steps = 0;
    for (; from != to; from = from.Swing()) ++steps;
    return steps;
}

int FanSize(Corner corner) {
    return corner ? StepsInFan(corner.Swing(), corner) + 1 : 0;
}

Corner LeadingTo(Corner corner) {
    // In the common case the two faces name each other.
    if (const Corner across = corner.O(); across && across.O() == corner) return across;
    Corner before = corner;
    while (before.Swing() != corner) before = before.Swing();
    return before.Prev();
}

void FlipEdge(Corner corner, int cornerSlot) {
    const Corner across = corner.O();
    RequireEdge(corner, across);
    CopyCornerWord(cornerSlot, across, corner.Prev());
    CopyCornerWord(cornerSlot, corner, across.Prev());
    MoveEdge(corner, across, corner.Next(), across.Next());
    corner.Prev().V() = across.V();
    across.Prev().V() = corner.V();
}

void UnflipEdge(Corner corner, int cornerSlot) {
    const Corner across = corner.Next().O().Prev();
    RequireEdge(corner.Next(), across.Next());
    CopyCornerWord(cornerSlot, across.Next(), corner.Prev());
    CopyCornerWord(cornerSlot, corner.Next(), across.Prev());
    MoveEdge(corner.Next(), across.Next(), corner, across);
    corner.Prev().V() = across.Next().V();
    across.Prev().V() = corner.Next().V();
}

void CloseFans(DuTriang& mesh) {
    // Open runs become cycles: their last corner leads to the first.
    std::vector<Corner> firsts;
    for (Face* face : mesh.Faces())
        for (int k = 0; k < 3; ++k)
            if (const Corner corner(face, k); !corner.O()) firsts.push_back(corner);
    for (const Corner first : firsts) {
        Corner last = first;
        while (last.Swing()) last = last.Swing();
        last.Prev().O() = first;
    }

    // A vertex with several fans gets one: two cycles join when they exchange where one of their corners leads. Where
    // there is a choice that is a corner at an open edge, so that no two faces are parted.
    std::vector<Corner> joints(size_t(mesh.VertexIndexEnd()));
    std::vector<bool> visited(size_t(mesh.FaceIndexEnd()) * 3);
    const auto isVisited = [&](Corner corner) {
        return visited[size_t(corner.F()->index) * 3 + size_t(corner.Number())];
    };
    for (Face* face : mesh.Faces()) {
        for (int k = 0; k < 3; ++k) {
            const Corner start(face, k);
            if (isVisited(start)) continue;
            Corner joint = start, corner = start;
            do {
                isVisited(corner) = true;
                if (corner.Swing().O() != corner.Prev()) joint = corner;
                corner = corner.Swing();
            } while (corner != start);
            Corner& kept = joints[size_t(start.Next().V()->index)];
            if (kept)
                std::swap(kept.Prev().O(), joint.Prev().O());
            else
                kept = joint;
        }
    }
    mesh.fansClosed = true;
}

void UMFMeshContext::SetMesh(DuTriang* mesh) {
    Reset();
    if (mesh_) mesh_->ReleaseVertexFlags(dirty_);
    mesh_ = mesh;
    dirty_ = mesh ? mesh->ReserveVertexFlags(1) : 0;
}

void UMFMeshContext::RegisterVertex(Vertex* vertex) {
    oldVertexIndices_.push_back(vertex->index);
    vertex->index = int32_t(vertices_.size());
    vertex->flags |= dirty_;
    vertices_.push_back(vertex);
    firstCorners_.emplace_back();
}

void UMFMeshContext::RegisterFace(Face* face) {
    oldFaceIndices_.push_back(face->index);
    face->index = int32_t(faces_.size());
    faces_.push_back(face);
}

void UMFMeshContext::Reset() {
    for (size_t i = 0; i < oldVertexIndices_.size(); ++i) vertices_[i]->index = oldVertexIndices_[i];
    for (size_t i = 0; i < oldFaceIndices_.size(); ++i) faces_[i]->index = oldFaceIndices_[i];
    oldVertexIndices_.clear();
    oldFaceIndices_.clear();
    vertices_.clear();
    faces_.clear();
    firstCorners_.clear();
}

void UMFMeshContext::InitFirstCorners() {
    firstCorners_.assign(size_t(mesh_->VertexIndexEnd()), Corner());
    for (Face* face : mesh_->Faces()) {
        for (int k = 0; k < 3; ++k) {
            Corner& first = firstCorners_[size_t(face->vertices[k]->index)];
            if (!first || first.F()->index < face->index) first = Corner(face, k).Prev();
        }
    }
    for (Vertex* vertex : mesh_->Vertices()) vertex->flags &= ~dirty_;
}

Corner UMFMeshContext::FirstCorner(Vertex* vertex) {
    Corner& first = firstCorners_[size_t(vertex->index)];
    if (!(vertex->flags & dirty_) || !first) return first;
    const Corner start = first;
    for (Corner corner = start.Swing(); corner != start; corner = corner.Swing())
        if (corner.F()->index > first.F()->index) first = corner;
    vertex->flags &= ~dirty_;
    return first;
}

void UMFMeshContext::SetFirstCorner(Vertex* vertex, Corner corner) {
    firstCorners_[size_t(vertex->index)] = corner;
    vertex->flags &= ~dirty_;
}

void UMFMeshContext::MarkFirstCorner(Vertex* vertex, Corner corner) {
    firstCorners_[size_t(vertex->index)] = corner;
    vertex->flags |= dirty_;
}

void UMFMeshContext::SetFaceCorners(Face* face) {
    for (int k = 0; k < 3; ++k) SetFirstCorner(face->vertices[k], Corner(face, k).Prev());
}

Corner UMFMeshContext::DetachCorner(Corner corner) {
    Vertex* vertex = corner.Next().V();
    const Corner before = LeadingTo(corner).Next();
    if (before == corner) {
        SetFirstCorner(vertex, Corner());
    } else {
        before.Prev().O() = corner.Swing();
        MarkFirstCorner(vertex, before);
    }
    return before;
}

void UMFMeshContext::Flip(Corner corner, int cornerSlot) {
    const Corner across = corner.O();
    FlipEdge(corner, cornerSlot);
    for (const Corner c : {corner, corner.Next(), across, across.Next()}) MarkFirstCorner(c.V(), c.Prev());
}

void UMFMeshContext::BuildMeshAdjacency() {
    mesh_->fansClosed = false;
    mesh_->RemoveInvalidElements();
    mesh_->RemoveUnusedVertices();

    std::unordered_map<uint64_t, Corner> waiting;  // by the edge as the neighbour runs through it
    waiting.reserve(size_t(mesh_->faceCount) * 2);
    const auto key = [](Corner from, Corner to) { return uint64_t(from.V()->index) << 32 | uint32_t(to.V()->index); };
    for (Face* face : mesh_->Faces()) std::fill_n(face->opposite, 3, Corner());
    for (Face* face : mesh_->Faces()) {
        for (int k = 0; k < 3; ++k) {
            const Corner corner(face, k);
            if (const auto found = waiting.find(key(corner.Next(), corner.Prev())); found != waiting.end()) {
                corner.O() = found->second;
                found->second.O() = corner;
                waiting.erase(found);
            } else {
                waiting[key(corner.Prev(), corner.Next())] = corner;
            }
        }
    }
    CloseFans(*mesh_);
}

}  // namespace kvo
