#include "kelidra/engine/mesh/welding.h"

namespace kelidra {
namespace {

struct KeptVertex {
    CVector position;
    int part = 0;
};

// Fills `keptOf` with the kept vertex that stands for each of the mesh's.
std::vector<KeptVertex> KeepDistinct(const CMesh& mesh, Welding how, std::vector<int>& keptOf) {
    std::vector<KeptVertex> kept;
    std::map<std::array<float, 3>, int> seen;
    for (int index = 0; index < std::ssize(mesh.parts); ++index) {
        const MeshPart& part = mesh.parts[index];
        if (how == Welding::EachPart) seen.clear();
        for (int vertex = part.firstVertex; vertex < part.firstVertex + part.vertexCount; ++vertex) {
            const CVector& place = mesh.vertices[vertex];
            const auto [entry, isNew] = seen.try_emplace({place.x, place.y, place.z}, static_cast<int>(kept.size()));
            if (isNew) kept.push_back({place, index});
            keptOf[vertex] = entry->second;

            int& owner = kept[entry->second].part;
            const bool siblings = owner != index && part.parent != kNoPart && mesh.parts[owner].parent == part.parent;
            if (siblings && how == Welding::SiblingsToParent) owner = part.parent;
        }
    }
    return kept;
}

}  // namespace

void WeldVertices(CMesh& mesh, Welding how) {
    std::vector<int> keptOf(mesh.vertices.size());
    const std::vector<KeptVertex> kept = KeepDistinct(mesh, how, keptOf);

    for (MeshPart& part : mesh.parts) part.vertexCount = 0;
    for (const KeptVertex& vertex : kept) ++mesh.parts[vertex.part].vertexCount;
    int total = 0;
    for (MeshPart& part : mesh.parts)
        part.firstVertex = std::exchange(total, total + std::exchange(part.vertexCount, 0));

    mesh.vertices.resize(kept.size());
    std::vector<int> placeOf;
    for (const KeptVertex& vertex : kept) {
        MeshPart& part = mesh.parts[vertex.part];
        placeOf.push_back(part.firstVertex + part.vertexCount++);
        mesh.vertices[placeOf.back()] = vertex.position;
    }
    for (MeshFace& face : mesh.faces)
        for (int& vertex : face.vertices) vertex = placeOf[keptOf[vertex]];
}

}  // namespace kelidra
