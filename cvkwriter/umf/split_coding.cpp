#include "cvkwriter/umf/split_coding.h"

#include <algorithm>
#include <set>

#include "cvkwriter/umf/umf_writers.h"

namespace kvo {

namespace {

struct ByNumber {
    bool operator()(const Vertex* a, const Vertex* b) const { return a->index < b->index; }
};
using VertexSet = std::set<Vertex*, ByNumber>;

int PlaceIn(const VertexSet& set, Vertex* vertex) {
    return int(std::distance(set.begin(), set.find(vertex)));
}

template <typename Visit>
void ForEachInFan(Corner first, Visit visit) {
    if (!first) return;
    Corner corner = first;
    do {
        visit(corner);
        corner = corner.Swing();
    } while (corner != first);
}

class SplitEncoder {
  public:
    explicit SplitEncoder(UMFWriter& writer)
        : writer_(writer), context_(writer.Mesh()), mesh_(*context_.Mesh()), history_(*context_.History()) {}
    void Encode();

  private:
    void EncodeManifold();
    void EncodeGeneral();
    void EncodeVertices(int vertexCount);
    void CutFan();
    void AddFaces();
    void EncodeFlips();

    Vertex* OtherVertex(const Face* face) const {
        return face->vertices[1] == state_.vertex ? face->vertices[2] : face->vertices[1];
    }

    UMFWriter& writer_;
    UMFMeshContext& context_;
    DuTriang& mesh_;
    UMFHistory& history_;
    UMFSplitState state_;
    VertexSet ring_;  // where the other vertices of new faces are looked for
};

void SplitEncoder::Encode() {
    const int faceCount = mesh_.faceCount;
    state_.split = history_.AdvanceSplit();
    const HistorySplit& split = state_.split;
    const bool manifold = split.flags & HistorySplit::kManifold;
    state_.vertex = history_.PendingVertices();
    state_.parent = split.v ? split.v.Prev().V() : history_.PendingFaces()->vertices[0];

    writer_.Put(SplitNumber::ManifoldFlag, manifold);
    writer_.Put(SplitNumber::Flips, int(split.flips.size()));
    manifold ? EncodeManifold() : EncodeGeneral();
    EncodeFlips();

    if (!split.normals.empty()) {
        VertexSet ring;
        ForEachInFan(context_.FirstCorner(state_.vertex), [&](Corner corner) {
            ring.insert({corner.V(), corner.Prev().V()});
        });
        state_.ring.assign(ring.begin(), ring.end());
    }
    writer_.PutAttributes(state_);
    history_.ExchangeNormals(split, faceCount);
}

// Two new faces open the fan of the split vertex along two of its edges.
void SplitEncoder::EncodeManifold() {
    const int vertexCount = mesh_.vertexCount;
    Face* first = history_.PendingFaces();
    Face* second = first->next;
    context_.RegisterFace(second);
    context_.RegisterFace(first);
    context_.RegisterVertex(state_.vertex);
    history_.TakeVertex();
    history_.TakeFace();
    history_.TakeFace();

    const Corner reference = context_.FirstCorner(state_.parent);
    const int fan = FanSize(reference);
    const Corner a(first, 0), b(second, 0);
    writer_.PutRaw(state_.parent->index, vertexCount);
    writer_.Put(SplitNumber::SpotIndex, reference ? StepsInFan(reference, a.Prev().O().Next()) : 0, fan);
    writer_.Put(SplitNumber::ManifoldIndex2, StepsInFan(a.O(), b.O().Next()), fan - 1);

    state_.newFaces = {second, first};
    for (const Corner corner : {a.Prev(), a, b.Next(), b}) corner.O().O() = corner;
    history_.ReassignFan(state_.split, state_.vertex, a.O(), b, &state_.movedFaces);
    context_.SetFaceCorners(first);
    if (second->vertices[2] != first->vertices[1]) context_.SetFirstCorner(second->vertices[2], b.Next());
}

void SplitEncoder::EncodeGeneral() {
    const int vertexCount = mesh_.vertexCount;
    EncodeVertices(vertexCount);
    writer_.PutRaw(state_.parent->index, vertexCount + state_.split.bareVertices);
    if (state_.split.flags & HistorySplit::kCutFan) CutFan();
    AddFaces();
}

// New faces may reach vertices that are neither new nor next to the parent: those are named.
void SplitEncoder::EncodeVertices(int vertexCount) {
    const int bareCount = state_.split.bareVertices;
    std::vector<Vertex*> bare;
    for (Vertex* vertex = state_.vertex->next; int(bare.size()) < bareCount; vertex = vertex->next) {
        context_.RegisterVertex(vertex);
        if (vertex == state_.parent) state_.bareBeforeParent = int(bare.size());
        bare.push_back(vertex);
    }
    context_.RegisterVertex(state_.vertex);

    const Face* face = history_.PendingFaces();
    for (int i = state_.split.NewFaces(); i > 0; --i, face = face->next) ring_.insert(OtherVertex(face));
    VertexSet others = ring_;
    if (state_.bareBeforeParent < 0) {
        ForEachInFan(context_.FirstCorner(state_.parent), [&](Corner corner) {
            const bool exact = writer_.ExactRing();
            for (Vertex* vertex :
                 {exact ? corner.V() : corner.F()->vertices[1], exact ? corner.Prev().V() : corner.F()->vertices[2]}) {
                ring_.insert(vertex);
                others.erase(vertex);
            }
        });
    }
    for (Vertex* vertex : bare) others.erase(vertex);

    writer_.Put(SplitNumber::OtherVertices, int(others.size()));
    writer_.Put(SplitNumber::BareVertices, bareCount);
    writer_.Put(SplitNumber::SplitFlag, (state_.split.flags & HistorySplit::kCutFan) != 0);
    int least = 0;
    for (const Vertex* vertex : others) {
        writer_.PutRaw(vertex->index - least, vertexCount - least);
        least = vertex->index + 1;
    }

    for (int i = 0; i <= bareCount; ++i) history_.TakeVertex();
    std::erase(bare, state_.parent);
    ring_.insert(bare.begin(), bare.end());
    state_.bareVertices = std::move(bare);
}

// Part of the parent's fan, or all of it, goes to the new vertex.
void SplitEncoder::CutFan() {
    const Corner u = state_.split.u, v = state_.split.v, moving = v.Next();
    const Corner reference = context_.FirstCorner(state_.parent);
    const int fan = FanSize(reference);
    Corner start = moving;
    if (u) {
        const Corner staying = u.Next();
        writer_.Put(SplitNumber::SpotIndex, StepsInFan(reference, staying), fan);
        writer_.Put(SplitNumber::SplitIndex2, StepsInFan(staying, moving), fan);
        start = u.O();
        std::swap(u.O(), v.O());
    } else {
        writer_.Put(SplitNumber::SpotIndex, StepsInFan(reference, moving), fan);
        writer_.Put(SplitNumber::SplitIndex2, 0, fan);
    }
    history_.ReassignFan(state_.split, state_.vertex, start, start, &state_.movedFaces);
    u ? context_.MarkFirstCorner(state_.parent, u.Next()) : context_.SetFirstCorner(state_.parent, Corner());
    context_.MarkFirstCorner(state_.vertex, moving);
}

void SplitEncoder::AddFaces() {
    const std::span<Corner> ends = state_.split.ends;
    std::vector<Face*> pending, faces;
    for (Face* face = history_.PendingFaces(); pending.size() < ends.size() / 3; face = face->next)
        pending.push_back(face);

    // Those that have the new vertex at their corner 1 come first.
    const auto isPosi = [this](const Face* face) { return face->vertices[1] == state_.vertex; };
    std::ranges::copy_if(pending, std::back_inserter(faces), isPosi);
    writer_.Put(SplitNumber::NewFaces, int(pending.size()));
    writer_.Put(SplitNumber::PosiFaces, int(faces.size()), int(pending.size()) + 1);
    std::ranges::remove_copy_if(pending, std::back_inserter(faces), isPosi);
    for (Face* face : faces) context_.RegisterFace(face);
    for (size_t i = 0; i < pending.size(); ++i) {
        history_.TakeFace();
        for (int k = 0; k < 3; ++k) ends[i * 3 + k].O() = Corner(pending[i], k);
        context_.SetFaceCorners(pending[i]);
    }

    // All are taken out again: a reader puts them in one by one and has to know where.
    std::vector<std::array<Corner, 3>> before(faces.size());
    for (size_t i = faces.size(); i-- > 0;)
        for (const int k : {1, 0, 2}) before[i][k] = context_.DetachCorner(Corner(faces[i], k));
    for (size_t i = 0; i < faces.size(); ++i) {
        writer_.PutRaw(PlaceIn(ring_, OtherVertex(faces[i])), int(ring_.size()));
        for (int k = 0; k < 3; ++k) {
            const Corner corner = Corner(faces[i], k).Prev();
            const Corner reference = context_.FirstCorner(faces[i]->vertices[k]);
            const int fan = FanSize(reference);
            before[i][corner.Number()].Prev().O() = corner;
            if (fan > 0) writer_.Put(SplitNumber::SpotIndex, StepsInFan(reference.Swing(), corner), fan);
        }
        context_.SetFaceCorners(faces[i]);
    }
    state_.newFaces = std::move(faces);
}

void SplitEncoder::EncodeFlips() {
    const int cornerSlot = history_.materialGroups ? history_.materialGroups->cornerSlot : 0;
    Corner reference = context_.FirstCorner(state_.vertex);
    int places = FanSize(reference);
    for (const Corner corner : state_.split.flips) {
        const int steps = StepsInFan(reference, corner.Prev());
        writer_.Put(SplitNumber::FlipIndex, steps, places);
        context_.Flip(corner, cornerSlot);
        reference = corner.Prev();
        places += 2 - steps;
    }
}

}  // namespace

void EncodeHistoryStep(UMFWriter& writer) {
    SplitEncoder(writer).Encode();
}

}  // namespace kvo
