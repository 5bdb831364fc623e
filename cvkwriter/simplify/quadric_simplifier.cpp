#include "cvkwriter/simplify/quadric_simplifier.h"

#include <algorithm>
#include <cmath>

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
    uint32_t queued = 0;     // number of its entry in the queue, 0 = none
    std::vector<int> faces;  // none when the two are only close together

    int Other(int vertex) const { return vertex == a ? b : a; }
    int Kept() const { return keepB ? b : a; }
};

struct ContractionFace {
    int source;  // its index in the mesh
    int corners[3];
    int pairs[3];  // the edges from corner 0 to 1, 1 to 2, 2 to 0
};

class VertexPairContractor {
  public:
    VertexPairContractor(const IMESH& mesh, const SimplifyOptions& options);
    void ContractAll();
    ContractionRecorder& Recorder() { return recorder_; }

  private:
    struct Entry {
        float cost;
        uint32_t number;
        int pair;
        bool operator<(const Entry& other) const {  // the heap has its largest in front
            return cost != other.cost ? cost > other.cost : number > other.number;
        }
    };

    void AddFace(const std::array<int32_t, 3>& corners, int source);
    int FindOrCreatePair(int a, int b);
    void AddProximityPairs(double threshold);
    void InitQuadrics();
    void MarkMaterialSeams(const IMESH& mesh);
    Point NormalOf(const int (&corners)[3]) const;

    void EvaluateCost(QEPair& pair);
    void Enqueue(int pair, float cost);
    void Dequeue(QEPair& pair);
    int TakeCheapest();

    bool ContractNext();
    bool IsRejected(const QEPair& pair) const;
    bool Spoils(const ContractionFace& face, int removed, int kept) const;
    void CollectFaces(int vertex, const QEPair& pair, std::vector<int>& found);
    int Contract(int pair);
    void MergeDuplicates(int kept);
    void ReportProgress();

    ContractionRecorder recorder_;
    const SimplifyOptions& options_;
    std::vector<QEVertex> vertices_;
    std::vector<QEPair> pairs_;
    std::vector<ContractionFace> faces_;
    std::vector<Entry> queue_;  // a heap; entries whose pair has another number are void
    uint32_t entries_ = 0;
    int queuedPairs_ = 0, rejections_ = 0, contractions_ = 0;
    uint32_t random_ = 1;
    std::vector<int> moving_, staying_;  // faces around the pair that is looked at
    std::vector<int> pairTo_;            // by vertex, while duplicates are merged
};

void Erase(std::vector<int>& list, int value) {
    list.erase(std::find(list.begin(), list.end(), value));
}

VertexPairContractor::VertexPairContractor(const IMESH& mesh, const SimplifyOptions& options)
    : recorder_(mesh), options_(options), vertices_(mesh.vertices.size()), pairTo_(mesh.vertices.size(), -1) {
    for (size_t i = 0; i < vertices_.size(); ++i) vertices_[i].position = PointOf(mesh.vertices[i]);
    pairs_.reserve(vertices_.size() * 3);
    faces_.reserve(mesh.faces.size());
    for (size_t i = 0; i < mesh.faces.size(); ++i) AddFace(mesh.faces[i], int(i));
    if (options.proximity >= 0) AddProximityPairs(std::max(double(options.proximity), 0x1p-23));
    InitQuadrics();
    if (!mesh.faceAttributes.empty()) MarkMaterialSeams(mesh);
    for (size_t i = 0; i < pairs_.size(); ++i) {
        EvaluateCost(pairs_[i]);
        Enqueue(int(i), pairs_[i].cost);
    }
    random_ = 10;
}

void VertexPairContractor::AddFace(const std::array<int32_t, 3>& corners, int source) {
    ContractionFace face = {source, {corners[0], corners[1], corners[2]}, {}};
    const Point normal = NormalOf(face.corners);
    if (!(Dot(normal, normal) > 0)) return;
    for (int k = 0; k < 3; ++k) {
        face.pairs[k] = FindOrCreatePair(corners[size_t(k)], corners[size_t(k + 1) % 3]);
        pairs_[size_t(face.pairs[k])].faces.push_back(int(faces_.size()));
    }
    faces_.push_back(face);
}

int VertexPairContractor::FindOrCreatePair(int a, int b) {
    for (const int pair : vertices_[size_t(a)].pairs)
        if (pairs_[size_t(pair)].Other(a) == b) return pair;
    const int pair = int(pairs_.size());
    pairs_.push_back({a, b});
    vertices_[size_t(a)].pairs.push_back(pair);
    vertices_[size_t(b)].pairs.push_back(pair);
    return pair;
}

void VertexPairContractor::AddProximityPairs(double threshold) {
    Point low = vertices_[0].position;
    for (const QEVertex& vertex : vertices_) {
        const Point& p = vertex.position;
        low = {std::min(low.x, p.x), std::min(low.y, p.y), std::min(low.z, p.z)};
    }
    // The vertices by their cell in a grid
    using Cell = std::array<int64_t, 3>;
    std::vector<std::pair<Cell, int>> grid;
    grid.reserve(vertices_.size());
    for (size_t i = 0; i < vertices_.size(); ++i) {
        const Point q = vertices_[i].position - low;
        grid.emplace_back(Cell{int64_t(q.x / threshold), int64_t(q.y / threshold), int64_t(q.z / threshold)}, int(i));
    }
    std::sort(grid.begin(), grid.end());

    // Each looks at those after it: in its own row of cells, which follows, and in the four rows beyond. Where very
    // many lie in one spot a few neighbours do.
    constexpr int kMostNeighbours = 8;
    constexpr int64_t kRows[][2] = {{0, 0}, {0, 1}, {1, -1}, {1, 0}, {1, 1}};
    for (auto home = grid.begin(); home != grid.end(); ++home) {
        const auto& [cell, vertex] = *home;
        int neighbours = 0;
        for (const auto& [x, y] : kRows) {
            const Cell first = {cell[0] + x, cell[1] + y, cell[2] - 1}, last = {first[0], first[1], cell[2] + 1};
            auto near = x || y ? std::lower_bound(home, grid.end(), std::pair(first, 0)) : home + 1;
            for (; near != grid.end() && near->first <= last && neighbours < kMostNeighbours; ++near) {
                const Point gap = vertices_[size_t(near->second)].position - vertices_[size_t(vertex)].position;
                if (Dot(gap, gap) > threshold * threshold) continue;
                FindOrCreatePair(vertex, near->second);
                ++neighbours;
            }
        }
    }
}

Point VertexPairContractor::NormalOf(const int (&corners)[3]) const {
    const Point& p = vertices_[size_t(corners[0])].position;
    return Cross(vertices_[size_t(corners[1])].position - p, vertices_[size_t(corners[2])].position - p);
}

void VertexPairContractor::InitQuadrics() {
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

void VertexPairContractor::MarkMaterialSeams(const IMESH& mesh) {
    const auto material = [&](int face) { return mesh.faceAttributes[size_t(faces_[size_t(face)].source)].material; };
    for (const QEPair& pair : pairs_)
        if (pair.faces.size() >= 2 && material(pair.faces[0]) != material(pair.faces[1]))
            vertices_[size_t(pair.a)].border = vertices_[size_t(pair.b)].border = true;
}

void VertexPairContractor::EvaluateCost(QEPair& pair) {
    const QEVertex &a = vertices_[size_t(pair.a)], &b = vertices_[size_t(pair.b)];
    Quadric sum = a.quadric;
    sum += b.quadric;
    const double errorA = sum.ErrorAt(a.position), errorB = sum.ErrorAt(b.position);
    pair.keepB = a.border != b.border ? b.border : !(errorA < errorB);

    // Equal costs, as in flat places, are taken in a mixed order.
    random_ = random_ * 214013 + 2531011;
    pair.cost = float((pair.keepB ? errorB : errorA) + (random_ >> 16 & 0x7FFF) * 3.0518508e-17);
}

void VertexPairContractor::Enqueue(int pair, float cost) {
    pairs_[size_t(pair)].queued = ++entries_;
    ++queuedPairs_;
    queue_.push_back({cost, entries_, pair});
    std::push_heap(queue_.begin(), queue_.end());
}

void VertexPairContractor::Dequeue(QEPair& pair) {
    if (!pair.queued) return;
    pair.queued = 0;
    --queuedPairs_;
}

int VertexPairContractor::TakeCheapest() {
    while (!queue_.empty()) {
        std::pop_heap(queue_.begin(), queue_.end());
        const Entry entry = queue_.back();
        queue_.pop_back();
        if (pairs_[size_t(entry.pair)].queued != entry.number) continue;
        Dequeue(pairs_[size_t(entry.pair)]);
        return entry.pair;
    }
    return -1;
}

// Whether the face would fold over or become a line when one of its corners moves.
bool VertexPairContractor::Spoils(const ContractionFace& face, int removed, int kept) const {
    constexpr double kLeastArea = 1e-6;  // of the square of the longest edge
    constexpr double kLeastCosine = 0.001;
    int corners[3];
    std::replace_copy(std::begin(face.corners), std::end(face.corners), corners, removed, kept);
    const Point after = NormalOf(corners);
    double longest = 0;
    for (int k = 0; k < 3; ++k) {
        const Point edge = vertices_[size_t(corners[k])].position - vertices_[size_t(corners[(k + 1) % 3])].position;
        longest = std::max(longest, Dot(edge, edge));
    }
    if (std::sqrt(Dot(after, after)) / 2 < kLeastArea * longest) return true;
    return Dot(Unit(NormalOf(face.corners)), Unit(after)) < kLeastCosine;
}

bool VertexPairContractor::IsRejected(const QEPair& pair) const {
    const int kept = pair.Kept(), removed = pair.Other(kept);
    return std::any_of(moving_.begin(), moving_.end(),
                       [&](int face) { return Spoils(faces_[size_t(face)], removed, kept); });
}

// The faces around a vertex, in their order, without those of the pair.
void VertexPairContractor::CollectFaces(int vertex, const QEPair& pair, std::vector<int>& found) {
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
void VertexPairContractor::MergeDuplicates(int kept) {
    std::vector<int>& pairs = vertices_[size_t(kept)].pairs;
    std::erase_if(pairs, [&](int pair) {
        const int other = pairs_[size_t(pair)].Other(kept);
        int& survivor = pairTo_[size_t(other)];
        if (survivor < 0) {
            survivor = pair;
            return false;
        }
        std::vector<int>& faces = pairs_[size_t(pair)].faces;
        for (const int face : faces)
            std::replace(faces_[size_t(face)].pairs, faces_[size_t(face)].pairs + 3, pair, survivor);
        std::vector<int>& joined = pairs_[size_t(survivor)].faces;
        joined.insert(joined.end(), faces.begin(), faces.end());
        faces.clear();
        Erase(vertices_[size_t(other)].pairs, pair);
        return true;
    });
    for (const int pair : pairs) pairTo_[size_t(pairs_[size_t(pair)].Other(kept))] = -1;
}

int VertexPairContractor::Contract(int index) {
    QEPair& pair = pairs_[size_t(index)];
    const int kept = pair.Kept(), removed = pair.Other(kept);
    CollectFaces(kept, pair, staying_);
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

    for (const int other : vertices_[size_t(removed)].pairs) {
        (pairs_[size_t(other)].a == removed ? pairs_[size_t(other)].a : pairs_[size_t(other)].b) = kept;
        vertices_[size_t(kept)].pairs.push_back(other);
    }
    vertices_[size_t(removed)].pairs = {};
    MergeDuplicates(kept);

    vertices_[size_t(kept)].quadric += vertices_[size_t(removed)].quadric;
    for (const int other : vertices_[size_t(kept)].pairs) EvaluateCost(pairs_[size_t(other)]);
    return kept;
}

// False when nothing is left. A pair that would spoil a face waits until all others have been refused as well.
bool VertexPairContractor::ContractNext() {
    const int index = TakeCheapest();
    if (index < 0) return false;
    QEPair& pair = pairs_[size_t(index)];
    CollectFaces(pair.Other(pair.Kept()), pair, moving_);
    if (rejections_ < queuedPairs_ && IsRejected(pair)) {
        Enqueue(index, kRejectedCost);
        ++rejections_;
        return true;
    }
    rejections_ = 0;
    for (const int vertex : {pair.a, pair.b})
        for (const int other : vertices_[size_t(vertex)].pairs) Dequeue(pairs_[size_t(other)]);

    const int kept = Contract(index);
    const std::vector<int>& around = vertices_[size_t(kept)].pairs;
    if (around.empty()) recorder_.RecordRoot(kept);
    for (const int other : around) {
        QEPair& next = pairs_[size_t(other)];
        // Nothing holds a loose vertex.
        const bool loose = next.faces.empty() &&
                           std::min(vertices_[size_t(next.a)].pairs.size(), vertices_[size_t(next.b)].pairs.size()) < 2;
        Enqueue(other, loose ? 0 : next.cost);
    }
    ReportProgress();
    return true;
}

void VertexPairContractor::ReportProgress() {
    if (options_.progress && contractions_ % std::max(options_.progressInterval, 1) == 0)
        options_.progress(queuedPairs_);
    ++contractions_;
}

void VertexPairContractor::ContractAll() {
    while (ContractNext()) {
    }
    recorder_.Finish();
}

}  // namespace

std::optional<SimplifiedMesh> SimplifyMesh(const IMESH& mesh, const SimplifyOptions& options) {
    if (mesh.vertices.size() < 3) return {};
    VertexPairContractor contractor(mesh, options);
    contractor.ContractAll();
    return SimplifiedMesh{std::move(contractor.Recorder().mesh), std::move(contractor.Recorder().history)};
}

}  // namespace kvo
