#include "cvkwriter/simplify/mesh_compaction.h"

#include <unordered_map>

#include "cvkwriter/mesh/mesh_object.h"
#include "cvkwriter/mesh/triangle_mesh.h"
#include "cvkwriter/umf/history.h"
#include "cvkwriter/umf/mesh_context.h"

namespace kvo {
namespace {

// Pairs the faces on each edge in their order, whichever way they run.
void PairFaces(const std::vector<Face*>& faces) {
    std::unordered_map<uint64_t, Corner> waiting;
    waiting.reserve(faces.size() * 2);
    for (Face* face : faces) {
        for (int k = 0; k < 3; ++k) {
            const Corner corner(face, (k + 2) % 3);
            const auto [low, high] = std::minmax(corner.Next().V()->index, corner.Prev().V()->index);
            const auto [entry, isNew] = waiting.try_emplace(uint64_t(high) << 32 | uint32_t(low), corner);
            if (isNew) continue;
            corner.O() = entry->second;
            entry->second.O() = corner;
            waiting.erase(entry);
        }
    }
}

bool Agree(Corner a, Corner b) {
    return b.Next().V() == a.Prev().V();
}

// Turns the face round; the edge opposite the corner keeps its place in the face as the one opposite the next corner.
Corner ReverseAt(Corner corner) {
    const Corner next = corner.Next();
    std::swap(corner.V(), next.V());
    std::swap(corner.O(), next.O());
    if (const Corner across = corner.O()) across.O() = corner;
    return next;
}

void ReverseAll(const std::vector<Face*>& faces) {
    const auto turned = [](Corner c) { return c && c.Number() ? Corner(c.F(), 3 - c.Number()) : c; };
    for (Face* face : faces) {
        std::swap(face->vertices[1], face->vertices[2]);
        std::swap(face->opposite[1], face->opposite[2]);
        for (Corner& corner : face->opposite) corner = turned(corner);
    }
}

// Gives the faces of every connected piece the orientation that most of them have. Where that cannot be, as on a band
// with a twist, they are parted.
void OrientFaces(DuTriang& mesh) {
    const FaceMark visited(mesh);
    std::vector<Face*> piece;
    for (Face* root : mesh.Faces()) {
        if (root->flags & visited.bits) continue;
        root->flags |= visited.bits;
        piece.assign(1, root);
        size_t turned = 0;
        for (size_t i = 0; i < piece.size(); ++i) {
            for (int k = 0; k < 3; ++k) {
                const Corner corner(piece[i], k);
                const Corner across = corner.O();
                if (!across) continue;
                const bool agree = Agree(corner, across);
                if (across.F()->flags & visited.bits) {
                    if (!agree) corner.O() = across.O() = Corner();
                    continue;
                }
                across.F()->flags |= visited.bits;
                piece.push_back(across.F());
                if (agree) continue;
                corner.O() = ReverseAt(across);
                ++turned;
            }
        }
        if (turned > piece.size() / 2) ReverseAll(piece);
    }
}

template <typename Value>
void Renumber(std::vector<Value>& values, const std::vector<int>& oldIndices) {
    if (values.empty()) return;
    std::vector<Value> renumbered(oldIndices.size());
    for (size_t i = 0; i < oldIndices.size(); ++i)
        if (size_t(oldIndices[i]) < values.size()) renumbered[i] = values[size_t(oldIndices[i])];
    values = std::move(renumbered);
}

}  // namespace

void BuildTriangleMesh(const std::vector<std::array<int32_t, 3>>& triangles, DuTriang& mesh, int positionCount) {
    std::vector<Vertex*> vertices(size_t(std::max(positionCount, 0)));
    std::vector<Face*> faces;
    faces.reserve(triangles.size());
    for (size_t t = 0; t < triangles.size(); ++t) {
        const auto& [a, b, c] = triangles[t];
        if (a == b || b == c || c == a) continue;
        if (std::any_of(triangles[t].begin(), triangles[t].end(),
                        [&](int32_t index) { return uint32_t(index) >= vertices.size(); }))
            continue;
        Face* face = faces.emplace_back(mesh.AddFace(int(t)));
        for (int k = 0; k < 3; ++k) {
            Vertex*& vertex = vertices[size_t(triangles[t][size_t(k)])];
            if (!vertex) vertex = mesh.AddVertex(triangles[t][size_t(k)]);
            face->vertices[k] = vertex;
        }
    }
    PairFaces(faces);
    OrientFaces(mesh);
    CloseFans(mesh);
}

void CompactDuTrans(DuTrans& object) {
    if (!object.Mesh()) return;
    DuTriang& mesh = *object.Mesh();
    const FullDetail hold(&mesh);

    int index = mesh.faceCount;
    for (Face* face : mesh.Faces()) face->index = --index;

    const int oldEnd = mesh.VertexIndexEnd();
    mesh.RemoveUnusedVertices();
    std::vector<int> oldIndices(size_t(mesh.vertexCount));
    bool changed = mesh.vertexCount != oldEnd;
    if (changed) object.flags &= ~DuTrans::kBoundsValid;
    index = mesh.vertexCount;
    for (Vertex* vertex : mesh.Vertices()) {
        oldIndices[size_t(--index)] = vertex->index;
        changed |= vertex->index != index;
        vertex->index = index;
    }

    if (changed) {
        Renumber(object.positions, oldIndices);
        Renumber(object.texCoords, oldIndices);
        Renumber(object.normals, oldIndices);
        Renumber(object.vertexColours, oldIndices);
        if (MaterialGroupSet* groups = object.MaterialGroups()) {
            groups->MarkFaceListsInvalid();
            groups->Compact();
        }
        object.TellAggregates([&](DuTransAgg& aggregate) { aggregate.VerticesRenumbered(object, oldIndices); });
    }
    object.TellResolutionChanged();
}

}  // namespace kvo
