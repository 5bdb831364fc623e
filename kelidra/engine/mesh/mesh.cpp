#include "kelidra/engine/mesh/mesh.h"

#include "platform/locale.h"

namespace kelidra {

void CBox3::Add(const CVector& point) {
    minX = std::min(minX, point.x), maxX = std::max(maxX, point.x);
    minY = std::min(minY, point.y), maxY = std::max(maxY, point.y);
    minZ = std::min(minZ, point.z), maxZ = std::max(maxZ, point.z);
}

int CMesh::FindPart(std::string_view partName) const {
    for (int part = 0; part < std::ssize(parts); ++part)
        if (host::EqualIgnoringCase(parts[part].name, partName)) return part;
    return kNoPart;
}

void CMesh::LinkParts() {
    const int count = static_cast<int>(parts.size());
    for (int part = 0; part < count; ++part) {
        parts[part].firstChild = parts[part].nextSibling = kNoPart;
        // Damaged files, and parts named like their parent, make rings: the first part of a ring becomes a root.
        int above = parts[part].parent;
        for (int steps = 0; above != kNoPart && above != part && steps < count; ++steps) above = parts[above].parent;
        if (above == part) parts[part].parent = kNoPart;
    }
    for (int part = count; part-- > 0;) {
        const int parent = parts[part].parent;
        if (parent != kNoPart) parts[part].nextSibling = std::exchange(parts[parent].firstChild, part);
    }
}

std::vector<int> CMesh::PartsParentsFirst() const {
    std::vector<int> order;
    for (int part = 0; part < std::ssize(parts); ++part)
        if (parts[part].parent == kNoPart) order.push_back(part);
    for (size_t next = 0; next < order.size(); ++next) {
        for (int child = parts[order[next]].firstChild; child != kNoPart; child = parts[child].nextSibling)
            order.push_back(child);
    }
    return order;
}

void CMesh::SetScale(float newScale) {
    if (newScale == scale || scale == 0) return;
    const float factor = newScale / std::exchange(scale, newScale);
    offset.Scale(factor);
    for (MeshPart& part : parts) part.position.Scale(factor);
    for (CVector& vertex : vertices) vertex.Scale(factor);
}

CBox3 CMesh::GetBounds() {
    CBox3 box;
    for (const int index : PartsParentsFirst()) {
        MeshPart& part = parts[index];
        part.positionCopy = part.parent == kNoPart ? VectorZero : parts[part.parent].positionCopy.Plus(part.position);
        for (const CVector& vertex : VerticesOf(part)) box.Add(vertex.Plus(part.positionCopy));
    }
    return box;
}

void MakeRelative(CMesh& mesh) {
    const std::vector<int> order = mesh.PartsParentsFirst();
    for (auto index = order.rbegin(); index != order.rend(); ++index) {
        MeshPart& part = mesh.parts[*index];
        for (CVector& vertex : mesh.VerticesOf(part)) vertex.Sub(part.position);
        if (part.parent != kNoPart) part.position.Sub(mesh.parts[part.parent].position);
    }
}

void MakeAbsolute(CMesh& mesh) {
    for (const int index : mesh.PartsParentsFirst()) {
        MeshPart& part = mesh.parts[index];
        if (part.parent != kNoPart) part.position.Add(mesh.parts[part.parent].position);
        for (CVector& vertex : mesh.VerticesOf(part)) vertex.Add(part.position);
    }
}

CBox3 GetPartBounds(const CMesh& mesh, const MeshPart& part) {
    CBox3 box;
    for (const CVector& vertex : mesh.VerticesOf(part)) box.Add(vertex);
    return box;
}

}  // namespace kelidra
