#include "cvkwriter/simplify/quadric_simplifier.h"

#include <algorithm>
#include <cmath>
#include <unordered_map>

#include "cvkwriter/simplify/pair_queue.h"
#include "cvkwriter/simplify/proximity_grid.h"

namespace kvo {
namespace {

struct Point {
    double x = 0, y = 0, z = 0;
};
Point PointOf(const Vec3& p) {
    return {p.x, p.y, p.z};
}
Point operator-(const Point& a, const Point& b) {
    return {a.x - b.x, a.y - b.y, a.z - b.z};
}
double Dot(const Point& a, const Point& b) {
    return a.x * b.x + a.y * b.y + a.z * b.z;
}
Point Cross(const Point& a, const Point& b) {
    return {a.y * b.z - a.z * b.y, a.z * b.x - a.x * b.z, a.x * b.y - a.y * b.x};
}
Point Unit(const Point& a) {
    const double length = std::sqrt(Dot(a, a));
    return length > 0 ? Point{a.x / length, a.y / length, a.z / length} : Point{};
}

// The sum of squared distances to planes, as a symmetric 4 x 4 matrix.
struct Quadric {
    double xx = 0, xy = 0, xz = 0, xd = 0, yy = 0, yz = 0, yd = 0, zz = 0, zd = 0, dd = 0;

    static Quadric Plane(const Point& n, const Point& through, double weight) {
        const double d = -Dot(n, through), wx = weight * n.x, wy = weight * n.y, wz = weight * n.z, wd = weight * d;
        return {wx * n.x, wx * n.y, wx * n.z, wx * d, wy * n.y, wy * n.z, wy * d, wz * n.z, wz * d, wd * d};
    }
    Quadric& operator+=(const Quadric& q) {
        xx += q.xx, xy += q.xy, xz += q.xz, xd += q.xd, yy += q.yy;
        yz += q.yz, yd += q.yd, zz += q.zz, zd += q.zd, dd += q.dd;
        return *this;
    }
    double ErrorAt(const Point& p) const {
        return std::fabs(p.x * (xx * p.x + 2 * (xy * p.y + xz * p.z + xd)) + p.y * (yy * p.y + 2 * (yz * p.z + yd)) +
                         p.z * (zz * p.z + 2 * zd) + dd);
    }
};

constexpr double kBorderWeight = 3;
constexpr size_t kCrowd = 250;  // pairs at one vertex, as where thousands of triangles meet
constexpr float kRejectedCost = FLT_MAX / 4;

struct QEVertex {
    Point position;
    Quadric quadric;
    bool border = false;  // stays where it is when it is joined with an inner vertex
    std::vector<int> pairs;
};

struct QEPair {
    int a, b;
    float cost = 0;
    bool keepB = false;
    std::vector<int> faces;  // none when the two are only close together

    int Other(int vertex) const { return vertex == a ? b : a; }
    int Kept() const { return keepB ? b : a; }
};

struct ContractionFace {
    int source;  // its index in the mesh
    int corners[3];
    int pairs[3];  // the edges from corner 0 to 1, 1 to 2, 2 to 0
};

void Erase(std::vector<int>& list, int value) {
    list.erase(std::find(list.begin(), list.end(), value));
}

using PairTable = std::unordered_map<uint64_t, int>;  // by the two vertices

class QEVertexPairContractor {
  public:
    QEVertexPairContractor(const IMESH& mesh, const SimplifyOptions& options);
    void ContractAll();
    ContractionRecorder& Recorder() { return recorder_; }

  private:
    void AddFace(const std::array<int32_t, 3>& corners, int source);
    int FindOrCreatePair(int a, int b);
    void InitQuadrics();
    void MarkMaterialSeams(const IMESH& mesh);
    Point NormalOf(const int (&corners)[3]) const;

    void EvaluateCost(QEPair& pair);

    bool ContractNext();
    bool IsRejected(const QEPair& pair) const;
    bool Spoils(const ContractionFace& face, int removed, int kept) const;
    void CollectFaces(int vertex, const QEPair& pair, std::vector<int>& found);
    bool IsCrowded(int vertex) const { return vertices_[size_t(vertex)].pairs.size() > kCrowd; }
    void Contract(int pair);
    void MovePairs(int removed, int kept);
    void MoveToCrowd(int removed, int kept);
    void MergeDuplicates(int kept);
    void Join(int survivor, int pair, int other);
    void ReportProgress();

    ContractionRecorder recorder_;
    const SimplifyOptions options_;
    std::vector<QEVertex> vertices_;
    std::vector<QEPair> pairs_;
    std::vector<ContractionFace> faces_;
    PairTable table_;  // while the pairs are made
    PairQueue queue_;
    int rejections_ = 0, contractions_ = 0;
    uint32_t random_ = 1;
    std::vector<int> moving_, staying_;  // faces around the pair that is looked at
    std::vector<int> pairTo_;            // by vertex, while duplicates are merged
    std::vector<int> changed_;           // pairs that the last contraction gives another cost
};

QEVertexPairContractor::QEVertexPairContractor(const IMESH& mesh, const SimplifyOptions& options)
    : recorder_(mesh), options_(options), vertices_(mesh.vertices.size()), pairTo_(mesh.vertices.size(), -1) {
    for (size_t i = 0; i < vertices_.size(); ++i) vertices_[i].position = PointOf(mesh.vertices[i]);
    pairs_.reserve(vertices_.size() * 3);
    faces_.reserve(mesh.faces.size());
    for (size_t i = 0; i < mesh.faces.size(); ++i) AddFace(mesh.faces[i], int(i));
    if (options.proximity >= 0)
        ProximityGrid(mesh.vertices, options.proximity).ForEachPair([this](int a, int b) { FindOrCreatePair(a, b); });
    table_ = {};
    InitQuadrics();
    if (!mesh.faceAttributes.empty()) MarkMaterialSeams(mesh);
    for (size_t i = 0; i < pairs_.size(); ++i) {
        EvaluateCost(pairs_[i]);
        queue_.Enqueue(int(i), pairs_[i].cost);
    }
    random_ = 10;
}

void QEVertexPairContractor::AddFace(const std::array<int32_t, 3>& corners, int source) {
    ContractionFace face = {source, {corners[0], corners[1], corners[2]}, {}};
    const Point normal = NormalOf(face.corners);
    if (!(Dot(normal, normal) > 0)) return;
    for (int k = 0; k < 3; ++k) {
        face.pairs[k] = FindOrCreatePair(corners[size_t(k)], corners[size_t(k + 1) % 3]);
        pairs_[size_t(face.pairs[k])].faces.push_back(int(faces_.size()));
    }
    faces_.push_back(face);
}

int QEVertexPairContractor::FindOrCreatePair(int a, int b) {
    const int pair = int(pairs_.size());
    const auto [known, isNew] = table_.try_emplace(uint64_t(std::min(a, b)) << 32 | uint32_t(std::max(a, b)), pair);
    if (!isNew) return known->second;
    pairs_.push_back({a, b});
    vertices_[size_t(a)].pairs.push_back(pair);
    vertices_[size_t(b)].pairs.push_back(pair);
    return pair;
}

Point QEVertexPairContractor::NormalOf(const int (&corners)[3]) const {
    const Point& p = vertices_[size_t(corners[0])].position;
    return Cross(vertices_[size_t(corners[1])].position - p, vertices_[size_t(corners[2])].position - p);
}

void QEVertexPairContractor::InitQuadrics() {
    for (const ContractionFace& face : faces_) {
        const Quadric plane =
            Quadric::Plane(Unit(NormalOf(face.corners)), vertices_[size_t(face.corners[0])].position, 1);
        for (const int corner : face.corners) vertices_[size_t(corner)].quadric += plane;
    }
    // An open edge is held by a plane that stands upright on its face.
    for (const QEPair& pair : pairs_) {
        if (pair.faces.size() != 1) continue;
        QEVertex &a = vertices_[size_t(pair.a)], &b = vertices_[size_t(pair.b)];
        const Point normal = Unit(NormalOf(faces_[size_t(pair.faces[0])].corners));
        const Quadric plane = Quadric::Plane(Cross(normal, Unit(b.position - a.position)), a.position, kBorderWeight);
        a.quadric += plane;
        b.quadric += plane;
        a.border = b.border = true;
    }
}

void QEVertexPairContractor::MarkMaterialSeams(const IMESH& mesh) {
    const auto material = [&](int face) { return mesh.faceAttributes[size_t(faces_[size_t(face)].source)].material; };
    for (const QEPair& pair : pairs_)
        if (pair.faces.size() >= 2 && material(pair.faces[0]) != material(pair.faces[1]))
            vertices_[size_t(pair.a)].border = vertices_[size_t(pair.b)].border = true;
}

void QEVertexPairContractor::EvaluateCost(QEPair& pair) {
    const QEVertex &a = vertices_[size_t(pair.a)], &b = vertices_[size_t(pair.b)];
    Quadric sum = a.quadric;
    sum += b.quadric;
    const double errorA = sum.ErrorAt(a.position), errorB = sum.ErrorAt(b.position);
    pair.keepB = a.border != b.border ? b.border : !(errorA < errorB);
    if (IsCrowded(pair.a) || IsCrowded(pair.b)) pair.keepB = b.pairs.size() > a.pairs.size();

    // Equal costs, as in flat places, are taken in a mixed order.
    random_ = random_ * 214013 + 2531011;
    pair.cost = float((pair.keepB ? errorB : errorA) + (random_ >> 16 & 0x7FFF) * 3.0518508e-17);
}

// Whether the face would fold over or become a line when one of its corners moves.
bool QEVertexPairContractor::Spoils(const ContractionFace& face, int removed, int kept) const {
    constexpr double kLeastArea = 1e-6;
    constexpr double kLeastCosine = 0.001;
    int corners[3];
    std::replace_copy(std::begin(face.corners), std::end(face.corners), corners, removed, kept);
    const Point before = NormalOf(face.corners), after = NormalOf(corners);
    const auto area = [](const Point& normal) { return std::sqrt(Dot(normal, normal)) / 2; };
    // A face that is smaller already is measured by itself. In a small or dense mesh all pairs would be refused
    // otherwise, each of them again at every step.
    if (area(after) < kLeastArea * (area(before) < kLeastArea ? area(before) : 1)) return true;
    return Dot(Unit(before), Unit(after)) < kLeastCosine;
}

bool QEVertexPairContractor::IsRejected(const QEPair& pair) const {
    const int kept = pair.Kept(), removed = pair.Other(kept);
    return std::any_of(moving_.begin(), moving_.end(),
                       [&](int face) { return Spoils(faces_[size_t(face)], removed, kept); });
}

// The faces around a vertex, in their order, without those of the pair.
void QEVertexPairContractor::CollectFaces(int vertex, const QEPair& pair, std::vector<int>& found) {
    found.clear();
    for (const int other : vertices_[size_t(vertex)].pairs) {
        const std::vector<int>& faces = pairs_[size_t(other)].faces;
        found.insert(found.end(), faces.begin(), faces.end());
    }
    std::sort(found.begin(), found.end());
    found.erase(std::unique(found.begin(), found.end()), found.end());
    std::erase_if(found,
                  [&](int face) { return std::find(pair.faces.begin(), pair.faces.end(), face) != pair.faces.end(); });
}

// Every face at the kept vertex has two of its pairs there. Pairs that lead to the same vertex become one.
void QEVertexPairContractor::MergeDuplicates(int kept) {
    std::vector<int>& pairs = vertices_[size_t(kept)].pairs;
    std::erase_if(pairs, [&](int pair) {
        const int other = pairs_[size_t(pair)].Other(kept);
        int& survivor = pairTo_[size_t(other)];
        if (survivor < 0) {
            survivor = pair;
            return false;
        }
        Join(survivor, pair, other);
        return true;
    });
    for (const int pair : pairs) pairTo_[size_t(pairs_[size_t(pair)].Other(kept))] = -1;
}

// The faces of one of two pairs to the same vertex become those of the other.
void QEVertexPairContractor::Join(int survivor, int pair, int other) {
    std::vector<int>& faces = pairs_[size_t(pair)].faces;
    for (const int face : faces)
        std::replace(faces_[size_t(face)].pairs, faces_[size_t(face)].pairs + 3, pair, survivor);
    std::vector<int>& joined = pairs_[size_t(survivor)].faces;
    joined.insert(joined.end(), faces.begin(), faces.end());
    faces.clear();
    Erase(vertices_[size_t(other)].pairs, pair);
}

void QEVertexPairContractor::MovePairs(int removed, int kept) {
    std::vector<int>& pairs = vertices_[size_t(kept)].pairs;
    pairs.insert(pairs.end(), vertices_[size_t(removed)].pairs.begin(), vertices_[size_t(removed)].pairs.end());
    MergeDuplicates(kept);
    changed_ = pairs;
}

// The pairs that are there already are not gone through: they keep their costs.
void QEVertexPairContractor::MoveToCrowd(int removed, int kept) {
    changed_.clear();
    for (const int pair : vertices_[size_t(removed)].pairs) {
        const int other = pairs_[size_t(pair)].Other(kept);
        const std::vector<int>& there = vertices_[size_t(other)].pairs;
        const auto known = std::find_if(there.begin(), there.end(), [&](int candidate) {
            return candidate != pair && pairs_[size_t(candidate)].Other(other) == kept;
        });
        if (known == there.end())
            changed_.push_back(pair);
        else
            Join(*known, pair, other);
    }
    std::vector<int>& pairs = vertices_[size_t(kept)].pairs;
    pairs.insert(pairs.end(), changed_.begin(), changed_.end());
}

void QEVertexPairContractor::Contract(int index) {
    QEPair& pair = pairs_[size_t(index)];
    const int kept = pair.Kept(), removed = pair.Other(kept);
    const bool isCrowded = IsCrowded(kept);
    staying_.clear();
    if (!isCrowded) CollectFaces(kept, pair, staying_);
    const auto toSource = [&](std::vector<int>& faces) {
        for (int& face : faces) face = faces_[size_t(face)].source;
    };
    std::vector<int> vanishing = pair.faces;
    for (const int face : moving_) {
        ContractionFace& moved = faces_[size_t(face)];
        std::replace(moved.corners, moved.corners + 3, removed, kept);
    }
    toSource(vanishing), toSource(moving_), toSource(staying_);
    recorder_.Record(kept, removed, vanishing, moving_, staying_);

    Erase(vertices_[size_t(kept)].pairs, index);
    Erase(vertices_[size_t(removed)].pairs, index);
    for (const int face : pair.faces)
        for (const int other : faces_[size_t(face)].pairs)
            if (other != index) Erase(pairs_[size_t(other)].faces, face);
    pair.faces.clear();

    for (const int other : vertices_[size_t(removed)].pairs)
        (pairs_[size_t(other)].a == removed ? pairs_[size_t(other)].a : pairs_[size_t(other)].b) = kept;
    isCrowded ? MoveToCrowd(removed, kept) : MovePairs(removed, kept);
    vertices_[size_t(removed)].pairs = {};

    vertices_[size_t(kept)].quadric += vertices_[size_t(removed)].quadric;
    for (const int other : changed_) EvaluateCost(pairs_[size_t(other)]);
}

// False when nothing is left. A pair that would spoil a face waits until all others have been refused as well.
bool QEVertexPairContractor::ContractNext() {
    const int index = queue_.TakeCheapest();
    if (index < 0) return false;
    QEPair& pair = pairs_[size_t(index)];
    CollectFaces(pair.Other(pair.Kept()), pair, moving_);
    if (rejections_ < queue_.Count() && IsRejected(pair)) {
        queue_.Enqueue(index, kRejectedCost);
        ++rejections_;
        return true;
    }
    rejections_ = 0;
    const int kept = pair.Kept();
    for (const int vertex : {pair.a, pair.b})
        if (vertex != kept || !IsCrowded(kept))
            for (const int other : vertices_[size_t(vertex)].pairs) queue_.Dequeue(other);

    Contract(index);
    if (vertices_[size_t(kept)].pairs.empty()) recorder_.RecordRoot(kept);
    for (const int other : changed_) {
        QEPair& next = pairs_[size_t(other)];
        // Nothing holds a loose vertex.
        const bool loose = next.faces.empty() &&
                           std::min(vertices_[size_t(next.a)].pairs.size(), vertices_[size_t(next.b)].pairs.size()) < 2;
        queue_.Enqueue(other, loose ? 0 : next.cost);
    }
    ReportProgress();
    return true;
}

void QEVertexPairContractor::ReportProgress() {
    if (options_.progress && contractions_ % std::max(options_.progressInterval, 1) == 0)
        options_.progress(queue_.Count());
    ++contractions_;
}

void QEVertexPairContractor::ContractAll() {
    while (ContractNext()) {
    }
    recorder_.Finish();
}

}  // namespace

std::optional<SimplifiedMesh> SimplifyMesh(const IMESH& mesh, const SimplifyOptions& options) {
    if (mesh.vertices.size() < 3) return {};
    QEVertexPairContractor contractor(mesh, options);
    contractor.ContractAll();
    return SimplifiedMesh{std::move(contractor.Recorder().mesh), std::move(contractor.Recorder().history)};
}

}  // namespace kvo
