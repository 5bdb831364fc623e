#include "kelidra/avatar/clothes/seam_welder.h"

#include <algorithm>
#include <unordered_map>

namespace kelidra {
namespace {

constexpr float kSamePlace = 0.01f;  // along each axis
constexpr int kNoPoint = -1;
constexpr const char* kBelly = "ventre";

struct WeldPoint {
    CVector position;
    int owner = 0;
    int newIndex = 0;
};

// The distinct places, sorted into cubes so that a search looks at a few of them only.
class WeldTable {
  public:
    std::vector<WeldPoint> points;

    int FindOrAdd(const CVector& position, int owner) {
        const int found = Find(position);
        if (found != kNoPoint) return found;
        cubes.emplace(Key(CubeOf(position, 0)), points.size());
        points.push_back({position, owner});
        return int(points.size()) - 1;
    }

  private:
    using Cube = std::array<int64_t, 3>;

    static Cube CubeOf(const CVector& p, float shift) {
        const auto along = [&](float value) { return TruncateToInt(std::floor(value + shift)); };
        return {along(p.x), along(p.y), along(p.z)};
    }
    static int64_t Key(const Cube& cube) { return (cube[0] * 4099 + cube[1]) * 4099 + cube[2]; }

    static bool AtSamePlace(const CVector& a, const CVector& b) {
        return std::abs(a.x - b.x) < kSamePlace && std::abs(a.y - b.y) < kSamePlace && std::abs(a.z - b.z) < kSamePlace;
    }

    int Find(const CVector& position) const {
        const Cube low = CubeOf(position, -kSamePlace), high = CubeOf(position, kSamePlace);
        int first = kNoPoint;
        for (int64_t x = low[0]; x <= high[0]; ++x) {
            for (int64_t y = low[1]; y <= high[1]; ++y) {
                for (int64_t z = low[2]; z <= high[2]; ++z) FindInCube({x, y, z}, position, first);
            }
        }
        return first;
    }

    void FindInCube(const Cube& cube, const CVector& position, int& first) const {
        for (auto [each, end] = cubes.equal_range(Key(cube)); each != end; ++each) {
            const int index = each->second;
            if ((first == kNoPoint || index < first) && AtSamePlace(points[index].position, position)) first = index;
        }
    }

    std::unordered_multimap<int64_t, int> cubes;
};

class Welder {
  public:
    Welder(const CMesh& base, std::span<const MemberSource> sources) : sources(sources) {
        welded->name = base.name;
        welded->offset = base.offset;
        welded->scale = base.scale;
        welded->materials = base.materials;
        welded->parts = base.parts;
    }

    MeshPtr Run() {
        const int members = int(sources.size());
        for (int member = 0; member < members; ++member) EnterVertices(member);
        for (int member = 0; member < members; ++member) AddFaces(member);
        for (int member = 0; member < members; ++member) AddVertices(member);
        for (MeshFace& face : welded->faces) {
            for (int& vertex : face.vertices) vertex = table.points[vertex].newIndex;
        }
        return welded;
    }

  private:
    int& PointOf(const CMesh& mesh, int vertex) {
        return pointsOfMeshes.try_emplace(&mesh, mesh.vertices.size(), kNoPoint).first->second[vertex];
    }

    void EnterVertices(int member) {
        const CMesh& mesh = *sources[member].mesh;
        const MeshPart& part = mesh.parts[sources[member].member];
        const int parent = welded->parts[member].parent;
        // A hem that hangs over the waist goes with the hips, as what is worn below it does.
        const bool canHang = parent != kNoPart && welded->parts[member].name == kBelly;
        const float waist = welded->parts[member].position.y - kSamePlace;
        for (int vertex = part.firstVertex; vertex < part.firstVertex + part.vertexCount; ++vertex) {
            const int point = PointOf(mesh, vertex) = table.FindOrAdd(mesh.vertices[vertex], member);
            int& owner = table.points[point].owner;
            if (owner != member && parent != kNoPart && welded->parts[owner].parent == parent) owner = parent;
            if (canHang && mesh.vertices[vertex].y < waist) owner = parent;
        }
    }

    // Their corners are points of the table at first.
    void AddFaces(int member) {
        const CMesh& mesh = *sources[member].mesh;
        MeshPart& part = welded->parts[member];
        part.firstFace = int(welded->faces.size());
        for (MeshFace face : mesh.FacesOf(mesh.parts[sources[member].member])) {
            face.part = member;
            for (int& vertex : face.vertices) {
                int& point = PointOf(mesh, vertex);
                // A corner in a member of the item that is not worn.
                if (point == kNoPoint) point = table.FindOrAdd(mesh.vertices[vertex], member);
                vertex = point;
            }
            welded->faces.push_back(face);
        }
        part.faceCount = int(welded->faces.size()) - part.firstFace;
    }

    void AddVertices(int member) {
        MeshPart& part = welded->parts[member];
        part.firstVertex = int(welded->vertices.size());
        for (WeldPoint& point : table.points) {
            if (point.owner != member) continue;
            point.newIndex = int(welded->vertices.size());
            welded->vertices.push_back(point.position);
        }
        part.vertexCount = int(welded->vertices.size()) - part.firstVertex;
    }

    std::span<const MemberSource> sources;
    MeshPtr welded = std::make_shared<CMesh>();
    WeldTable table;
    std::unordered_map<const CMesh*, std::vector<int>> pointsOfMeshes;
};

}  // namespace

MeshPtr WeldMembers(const CMesh& base, std::span<const MemberSource> sources) {
    return Welder(base, sources).Run();
}

}  // namespace kelidra
