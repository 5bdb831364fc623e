#include "cvkwriter/umf/history.h"

#include <algorithm>

#include "cvkwriter/mesh/mesh_object.h"
#include "cvkwriter/stream/errors.h"
#include "cvkwriter/umf/mesh_context.h"

namespace kvo {
namespace {

constexpr uint32_t kAnyAttributes = HistorySplit::kAttributes | HistorySplit::kOneAttribute;

void Require(bool holds) {
    if (!holds) throw ErrorX("UMF Reader", "File is corrupt");
}

bool AreOpposite(Corner a, Corner b) {
    return a && b && a.O() == b && b.O() == a;
}

// The two faces of a manifold split fit between two edges of the mesh and share the edge from the split vertex to the
// new one.
void CheckManifold(Face* first, Face* second, const Vertex* vertex) {
    const Corner a(first, 0), b(second, 0);
    Require(a.Prev().V() == vertex && b.Next().V() == vertex && a.V() == b.V());
    Require(AreOpposite(a.O(), a.Prev().O()) && AreOpposite(b.O(), b.Next().O()));
    Require(AreOpposite(a.Next(), b.Prev()));
}

void Join(Corner a, Corner b) {
    a.O() = b;
    b.O() = a;
}

}  // namespace

UMFHistory::UMFHistory(DuTriang& mesh)
    : mesh_(mesh),
      minVertexCount_(mesh.vertexCount),
      maxVertexCount_(mesh.vertexCount),
      minFaceCount_(mesh.faceCount),
      maxFaceCount_(mesh.faceCount) {}

void UMFHistory::PrependSplit(const HistorySplit& split, std::span<Vertex* const> vertices,
                              std::span<Face* const> faces) {
    Record& record = splits_.emplace_back(end_);
    record.flags = split.flags;
    record.bareVertices = split.bareVertices;
    record.u = split.u;
    record.v = split.v;
    if (!(split.flags & HistorySplit::kManifold)) ends_.resize(ends_.size() + faces.size() * 3);
    flips_.insert(flips_.end(), split.flips.begin(), split.flips.end());
    attributes_.insert(attributes_.end(), split.attributes.begin(), split.attributes.end());
    normals_.insert(normals_.end(), split.normals.begin(), split.normals.end());
    end_.firstEnd = int32_t(ends_.size());
    end_.firstFlip = int32_t(flips_.size());
    end_.firstAttribute = int32_t(attributes_.size());
    end_.firstNormal = int32_t(normals_.size());

    mesh_.RelinkRecords(faces, vertices);
    maxVertexCount_ += int(vertices.size());
    maxFaceCount_ += int(faces.size());
    position_ = 1;
    UndoSplit();
}

HistorySplit UMFHistory::Split(int position) {
    const size_t place = splits_.size() - 1 - size_t(position);
    const Record &record = splits_[place], &after = position == 0 ? end_ : splits_[place + 1];
    const auto part = [](auto& list, int32_t from, int32_t to) {
        return std::span(list).subspan(size_t(from), size_t(to - from));
    };
    return {.flags = record.flags,
            .bareVertices = record.bareVertices,
            .u = record.u,
            .v = record.v,
            .ends = part(ends_, record.firstEnd, after.firstEnd),
            .flips = part(flips_, record.firstFlip, after.firstFlip),
            .attributes = part(attributes_, record.firstAttribute, after.firstAttribute),
            .normals = part(normals_, record.firstNormal, after.firstNormal)};
}

void UMFHistory::FaceCountRange(int& least, int& current, int& most) const {
    least = minFaceCount_, current = mesh_.faceCount, most = maxFaceCount_;
}

void UMFHistory::VertexCountRange(int& least, int& current, int& most) const {
    least = minVertexCount_, current = mesh_.vertexCount, most = maxVertexCount_;
}

void UMFHistory::SplitRange(int& first, int& current, int& count) const {
    first = firstSplit_, current = position_, count = SplitCount();
}

template <typename Measure>
int UMFHistory::Approach(int target, Measure measure) {
    if (measure() < target)
        while (measure() < target && position_ < SplitCount()) ApplySplit();
    else
        while (measure() > target && position_ > 0) UndoSplit();
    return measure();
}

int UMFHistory::SetFaceCount(int count) {
    return Approach(std::clamp(count, minFaceCount_, maxFaceCount_), [this] { return mesh_.faceCount; });
}

int UMFHistory::SetVertexCount(int count) {
    return Approach(std::clamp(count, minVertexCount_, maxVertexCount_), [this] { return mesh_.vertexCount; });
}

int UMFHistory::SetSplitPosition(int position) {
    return Approach(std::clamp(position, 0, SplitCount()), [this] { return position_; });
}

Vertex* UMFHistory::TakeVertex() {
    Vertex* vertex = pendingVertices_;
    pendingVertices_ = vertex->next;
    mesh_.Link(vertex);
    return vertex;
}

Face* UMFHistory::TakeFace() {
    Face* face = pendingFaces_;
    pendingFaces_ = face->next;
    mesh_.Link(face);
    return face;
}

Vertex* UMFHistory::ReturnVertex() {
    Vertex* vertex = mesh_.firstVertex;
    mesh_.firstVertex = vertex->next;
    --mesh_.vertexCount;
    vertex->next = pendingVertices_;
    return pendingVertices_ = vertex;
}

Face* UMFHistory::ReturnFace() {
    Face* face = mesh_.firstFace;
    mesh_.firstFace = face->next;
    --mesh_.faceCount;
    face->next = pendingFaces_;
    return pendingFaces_ = face;
}

int UMFHistory::CornerSlot() const {
    return materialGroups && materialGroups->textured ? materialGroups->cornerSlot : 0;
}

void UMFHistory::ReassignFan(const HistorySplit& split, Vertex* vertex, Corner from, Corner to,
                             std::vector<Face*>* moved) {
    const int slot = split.flags & kAnyAttributes ? CornerSlot() : 0;
    const bool isOneWord = slot && split.flags & HistorySplit::kOneAttribute;
    const int32_t oneWord = isOneWord ? split.attributes[0] : 0;
    size_t count = 0;
    Corner corner = from;
    do {
        const Corner moving = corner.Next();
        moving.V() = vertex;
        if (moved) moved->push_back(corner.F());
        if (isOneWord && count)
            moving.F()->Words(slot)[moving.Number()] = oneWord;
        else if (slot)
            std::swap(moving.F()->Words(slot)[moving.Number()], split.attributes[count++]);
        corner = corner.Swing();
    } while (corner != to);
}

void UMFHistory::ExchangeNormals(const HistorySplit& split, int faceCount) {
    if (!creaseNormals || !creaseNormals->normalSlot) return;
    const auto normalAt = [slot = creaseNormals->normalSlot](Corner corner) -> int32_t& {
        return corner.F()->Words(slot)[corner.Next().Number()];
    };
    for (size_t first = 0; first < split.normals.size();) {
        const std::span<NormalChange> group = split.normals.subspan(first, size_t(split.normals[first].group));
        for (size_t i = 0; i < group.size(); ++i) {
            const Corner start = group[i].corner, end = group[(i + 1) % group.size()].corner;
            const int32_t before = std::exchange(normalAt(start), group[i].normal);
            for (Corner corner = start.Swing(); corner != end; corner = corner.Swing()) {
                if (corner.F()->index >= faceCount) continue;
                Require(normalAt(corner) == before);
                normalAt(corner) = group[i].normal;
            }
            group[i].normal = before;
        }
        first += group.size();
    }
}

void UMFHistory::ApplySplit() {
    if (position_ == SplitCount()) return;
    const HistorySplit split = AdvanceSplit();
    const int faceCount = mesh_.faceCount;
    if (split.flags & HistorySplit::kManifold) {
        Vertex* vertex = TakeVertex();
        Face* first = TakeFace();
        Face* second = TakeFace();
        CheckManifold(first, second, vertex);
        for (const Corner corner : {Corner(first, 2), Corner(first, 0), Corner(second, 1), Corner(second, 0)})
            corner.O().O() = corner;
        ReassignFan(split, vertex, Corner(first, 0).O(), Corner(second, 0), nullptr);
    } else {
        Vertex* vertex = TakeVertex();
        for (int i = 0; i < split.bareVertices; ++i) TakeVertex();
        if (split.flags & HistorySplit::kCutFan) {
            const Corner start = split.u ? split.u.O() : split.v.Next();
            if (split.u) std::swap(split.u.O(), split.v.O());
            ReassignFan(split, vertex, start, start, nullptr);
        }
        for (size_t i = 0; i < split.ends.size(); i += 3) {
            Face* face = TakeFace();
            for (int k = 0; k < 3; ++k) split.ends[i + size_t(k)].O() = Corner(face, k);
        }
    }
    for (const Corner corner : split.flips) FlipEdge(corner, CornerSlot());
    ExchangeNormals(split, faceCount);
}

void UMFHistory::UndoSplit() {
    if (position_ == 0) return;
    const HistorySplit split = Split(--position_);
    ExchangeNormals(split, mesh_.faceCount - split.NewFaces());
    for (size_t i = split.flips.size(); i-- > 0;) UnflipEdge(split.flips[i], CornerSlot());

    if (split.flags & HistorySplit::kManifold) {
        Face* second = ReturnFace();
        Face* first = ReturnFace();
        Vertex* vertex = ReturnVertex();
        const Corner a(first, 0), b(second, 0);
        ReassignFan(split, a.V(), a.O(), b, nullptr);
        Join(a.O(), a.Prev().O());
        Join(b.O(), b.Next().O());
        CheckManifold(first, second, vertex);
        return;
    }
    for (size_t i = split.ends.size(); i > 0; i -= 3) {
        Face* face = ReturnFace();
        for (int k = 2; k >= 0; --k) {
            const Corner corner(face, k);
            Corner& end = split.ends[i - 3 + size_t(k)];
            if (!end) end = LeadingTo(corner);
            end.O() = corner.Prev().O();
        }
    }
    if (split.flags & HistorySplit::kCutFan) {
        Vertex* splitVertex = split.u ? split.u.Prev().V() : pendingFaces_->vertices[0];
        const Corner start = split.u ? split.v.O() : split.v.Next();
        ReassignFan(split, splitVertex, start, start, nullptr);
        if (split.u) std::swap(split.u.O(), split.v.O());
    }
    for (int i = 0; i <= split.bareVertices; ++i) ReturnVertex();
}

void UMFHistory::Truncate() {
    if (position_ == SplitCount()) return;
    while (Face* face = pendingFaces_) {
        pendingFaces_ = face->next;
        mesh_.FreeFace(face);
    }
    while (Vertex* vertex = pendingVertices_) {
        pendingVertices_ = vertex->next;
        mesh_.FreeVertex(vertex);
    }
    splits_.erase(splits_.begin(), splits_.end() - position_);
    maxVertexCount_ = mesh_.vertexCount;
    maxFaceCount_ = mesh_.faceCount;
}

void UMFHistory::StripAttributeData(bool dropNormals, bool dropAttributes) {
    const uint32_t dropped =
        (dropNormals ? uint32_t(HistorySplit::kNormals) : 0) | (dropAttributes ? kAnyAttributes : 0);
    const auto strip = [&](Record& record) {
        record.flags &= ~dropped;
        if (dropNormals) record.firstNormal = 0;
        if (dropAttributes) record.firstAttribute = 0;
    };
    std::for_each(splits_.begin(), splits_.end(), strip);
    strip(end_);
    if (dropNormals) normals_.clear(), creaseNormals = nullptr;
    if (dropAttributes) attributes_.clear(), materialGroups = nullptr;
}

bool UMFHistoryCopier::Copy(const DuTrans& source, DuTrans& object, uint32_t flags) {
    if (!source.Mesh() || !source.Mesh()->History()) return false;
    const UMFHistory& from = *source.Mesh()->History();
    DuTriang* mesh = object.Mesh();
    if (!mesh || mesh == &from.mesh_ || from.position_ != from.SplitCount()) return false;
    if (mesh->faceCount != from.mesh_.faceCount || mesh->vertexCount != from.mesh_.vertexCount) return false;

    // Splits take vertices and faces in the order of the lists: these have to be the same, corner by corner.
    std::vector<Face*> faces(size_t(from.mesh_.FaceIndexEnd()));
    const Vertex* vertex = mesh->firstVertex;
    for (const Vertex* own : from.mesh_.Vertices()) {
        if (vertex->index != own->index) return false;
        vertex = vertex->next;
    }
    Face* face = mesh->firstFace;
    for (const Face* own : from.mesh_.Faces()) {
        const auto isSame = [](const Vertex* a, const Vertex* b) { return a->index == b->index; };
        if (face->index != own->index || !std::equal(own->vertices, own->vertices + 3, face->vertices, isSame))
            return false;
        faces[size_t(own->index)] = face;
        face = face->next;
    }
    const auto translate = [&](Corner& corner) {
        if (corner) corner = Corner(faces[size_t(corner.F()->index)], corner.Number());
    };
    for (const Face* own : from.mesh_.Faces()) {
        Face& copy = *faces[size_t(own->index)];
        std::copy(own->opposite, own->opposite + 3, copy.opposite);
        std::for_each(copy.opposite, copy.opposite + 3, translate);
    }
    mesh->fansClosed = from.mesh_.fansClosed;

    auto copy = std::make_unique<UMFHistory>(*mesh);
    copy->splits_ = from.splits_;
    copy->end_ = from.end_;
    copy->ends_ = from.ends_;
    copy->flips_ = from.flips_;
    copy->attributes_ = from.attributes_;
    copy->normals_ = from.normals_;
    copy->position_ = from.position_;
    copy->firstSplit_ = from.firstSplit_;
    copy->minVertexCount_ = from.minVertexCount_;
    copy->minFaceCount_ = from.minFaceCount_;
    if (from.qualityCurve) copy->qualityCurve = std::make_unique<QualityCurve>(*from.qualityCurve);
    for (auto& record : copy->splits_) translate(record.u), translate(record.v);
    for (std::vector<Corner>* corners : {&copy->ends_, &copy->flips_})
        std::for_each(corners->begin(), corners->end(), translate);
    for (NormalChange& change : copy->normals_) translate(change.corner);
    copy->creaseNormals = object.CreaseNormals();
    copy->materialGroups = object.MaterialGroups();
    copy->StripAttributeData(flags & kWithoutNormals || !from.creaseNormals || !copy->creaseNormals,
                             flags & kWithoutAttributes || !from.CornerSlot() || !copy->CornerSlot());
    mesh->SetHistory(std::move(copy));
    return true;
}

FullDetail::FullDetail(DuTriang* mesh) : history_(mesh ? mesh->History() : nullptr) {
    if (!history_) return;
    position_ = history_->SplitPosition();
    history_->SetSplitPosition(history_->SplitCount());
}

FullDetail::~FullDetail() {
    if (history_) history_->SetSplitPosition(position_);
}

}  // namespace kvo
