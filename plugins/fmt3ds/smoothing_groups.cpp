#include "plugins/fmt3ds/smoothing_groups.h"

#include <algorithm>
#include <memory>

#include "plugins/fmt3ds/record_sort.h"
#include "plugins/kit/memory_pools.h"
#include "plugins/kit/rings.h"

namespace {

constexpr int kSmoothingGroups = 32;

struct Edge {
    int32_t lower = 0, higher = 0;  // vertices
    int32_t triangle = 0;
    int side = 0;

    bool Joins(const Edge& other) const { return lower == other.lower && higher == other.higher; }
};

// One end of the edge at least is the same corner in both triangles, with the same normal.
bool IsSmooth(const WeldedMesh::Triangle& triangle, int side, const WeldedMesh::Triangle& other) {
    for (const size_t corner : {size_t(side), size_t(side + 1) % 3})
        for (size_t i = 0; i < 3; ++i)
            if (triangle.vertices[corner] == other.vertices[i] && triangle.normals[corner] == other.normals[i])
                return true;
    return false;
}

// Triangles whose neighbours have still to be looked at. Without memory it throws.
class TriangleQueue {
  public:
    bool IsEmpty() const { return RingIsEmpty(&head); }
    void Enqueue(size_t triangle) {
        void* block = pool ? FixedAlloc(pool.get()) : nullptr;
        if (!block) throw std::bad_alloc();
        RingInsertAfter(head.previous, new (block) Node(triangle));
    }
    size_t Take() {
        auto* node = static_cast<Node*>(head.next);
        const size_t triangle = node->triangle;
        RingRemove(node);
        FixedFree(pool.get(), node);
        return triangle;
    }

  private:
    static constexpr int16_t kNodesPerChunk = 10000;
    struct Node : RingNode {
        explicit Node(size_t triangle) : triangle(triangle) {}
        size_t triangle;
    };
    RingNode head;
    const std::unique_ptr<FixedPool, void (*)(FixedPool*)> pool{NewFixedPool(sizeof(Node), kNodesPerChunk),
                                                                DisposeFixedPool};
};

}  // namespace

std::vector<TriangleLinks> BuildTriangleLinks(const WeldedMesh& mesh) {
    std::vector<Edge> edges;
    edges.reserve(mesh.triangles.size() * 3);
    for (size_t i = 0; i < mesh.triangles.size(); ++i)
        for (int side = 0; side < 3; ++side) {
            const auto& vertices = mesh.triangles[i].vertices;
            const auto [lower, higher] = std::minmax(vertices[size_t(side)], vertices[size_t(side + 1) % 3]);
            edges.push_back({lower, higher, int32_t(i), side});
        }
    SortRecords(edges, [](const Edge& edge) { return std::pair(edge.lower, edge.higher); });

    std::vector<TriangleLinks> links(mesh.triangles.size(), {-1, -1, -1});
    for (size_t i = 0; i + 1 < edges.size(); ++i) {
        const Edge &first = edges[i], &second = edges[i + 1];
        if (!first.Joins(second)) continue;
        links[size_t(first.triangle)][size_t(first.side)] = second.triangle;
        links[size_t(second.triangle)][size_t(second.side)] = first.triangle;
        while (i + 1 < edges.size() && first.Joins(edges[i + 1])) ++i;
    }
    return links;
}

void AssignSmoothingGroups(WeldedMesh& mesh) {
    const std::vector<TriangleLinks> links = BuildTriangleLinks(mesh);
    std::vector<bool> isReached(mesh.triangles.size());
    TriangleQueue waiting;
    int pieces = 0;
    for (size_t start = 0; start < mesh.triangles.size(); ++start) {
        if (isReached[start]) continue;
        const auto group = uint8_t(pieces++ % kSmoothingGroups);
        isReached[start] = true;
        waiting.Enqueue(start);
        while (!waiting.IsEmpty()) {
            const size_t triangle = waiting.Take();
            mesh.triangles[triangle].smoothingGroup = group;
            for (int side = 0; side < 3; ++side) {
                const int32_t next = links[triangle][size_t(side)];
                if (next < 0 || isReached[size_t(next)]) continue;
                if (!IsSmooth(mesh.triangles[triangle], side, mesh.triangles[size_t(next)])) continue;
                isReached[size_t(next)] = true;
                waiting.Enqueue(size_t(next));
            }
        }
    }
}
