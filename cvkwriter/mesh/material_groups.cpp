#include "cvkwriter/mesh/material_groups.h"

#include <algorithm>

#include "cvkwriter/mesh/triangle_mesh.h"
#include "cvkwriter/umf/history.h"

namespace kvo {

void MaterialGroupSet::Attach(DuTriang* mesh) {
    if (mesh_ && mesh_->History() && mesh_->History()->materialGroups == this)
        mesh_->History()->StripAttributeData(false, true);
    texCoords.clear();
    faceListsValid_ = false;
    groupSlot = cornerSlot = 0;
    mesh_ = mesh;
    if (!mesh) return;
    if (mesh->HasRecords()) {
        textured = false;
        return;
    }
    groupSlot = mesh->ReserveFaceAttribute(4);
    if (textured) cornerSlot = mesh->ReserveFaceAttribute(12);
}

void MaterialGroupSet::RebuildFaceLists(bool force) {
    if (!mesh_ || !groupSlot || (faceListsValid_ && !force)) return;
    for (MaterialGroup& group : groups) group.faces.clear();
    const auto add = [this](Face* face) {
        const size_t group = size_t(face->Words(groupSlot)[0]);
        if (group < groups.size()) groups[group].faces.push_back(face);
    };
    for (Face* face : mesh_->Faces()) add(face);
    if (mesh_->History())
        for (Face* face : RecordList<Face>(mesh_->History()->PendingFaces())) add(face);
    for (MaterialGroup& group : groups) std::ranges::sort(group.faces, {}, &Face::index);
    faceListsValid_ = true;
}

void MaterialGroupSet::Compact() {
    if (!mesh_ || mesh_->History() || texCoords.empty() || !cornerSlot) return;
    std::vector<Vec2> used;
    std::vector<int32_t> newIndex(texCoords.size(), -1);
    for (Face* face : mesh_->Faces()) {
        const size_t group = size_t(face->Words(groupSlot)[0]);
        if (group >= groups.size() || !groups[group].texture) continue;
        for (int corner = 0; corner < 3; ++corner) {
            int32_t& index = face->Words(cornerSlot)[corner];
            int32_t& moved = newIndex[index];
            if (moved < 0) {
                moved = int32_t(used.size());
                used.push_back(texCoords[index]);
            }
            index = moved;
        }
    }
    texCoords = std::move(used);
}

}  // namespace kvo
