#include "cvkwriter/simplify/attributes.h"

#include <algorithm>
#include <cctype>

#include "cvkwriter/mesh/mesh_object.h"
#include "cvkwriter/mesh/triangle_mesh.h"
#include "cvkwriter/stream/jpeg_records.h"

namespace kvo {
namespace {

MaterialRecord MaterialOf(const ImeshMaterial& material) {
    MaterialRecord record;
    for (int i = 0; i < 3; ++i) record.colours[i] = PackColour(material.colours[i]);
    record.shininess = int16_t(std::clamp(material.shininess * 12.8f, 0.0f, 128.0f));
    record.flags = 0x7 | MaterialRecord::kHasShininess;
    return record;
}

std::unique_ptr<MaterialRecord> OverallMaterial(const IMESH& mesh, DuTrans& source) {
    if (mesh.materials.size() == 1) {
        const MaterialGroupSet* groups = source.MaterialGroups();
        if (groups && !groups->groups.empty() && groups->groups[0].HasMaterial())
            return std::make_unique<MaterialRecord>(groups->groups[0].material);
        if (!source.material && mesh.materials[0].hasColours)
            return std::make_unique<MaterialRecord>(MaterialOf(mesh.materials[0]));
    }
    return source.material ? std::make_unique<MaterialRecord>(*source.material) : nullptr;
}

void CopyCorners(const int32_t (&from)[3], int rotation, int32_t* to) {
    std::rotate_copy(from, from + rotation, from + 3, to);
}

std::unique_ptr<Snap> ReadTexture(const std::string& path) {
    const size_t dot = path.rfind('.');
    std::string extension = dot == std::string::npos ? "" : path.substr(dot);
    for (char& c : extension) c = char(std::tolower(uint8_t(c)));
    const auto read = extension == ".bmp" ? ReadBmpFile : OpenJpegFile;
    if (auto image = read(path.c_str())) return image;
    const size_t folder = path.find_last_of("\\/:");
    return folder == std::string::npos ? nullptr : read(path.c_str() + folder + 1);
}

}  // namespace

void CopyProgressiveAttributes(const IMESH& mesh, const std::vector<int>& rotations, DuTrans& source, DuTrans& object) {
    object.material = OverallMaterial(mesh, source);
    object.transform = source.transform;

    CreaseNormalSet* normals = object.CreaseNormals();
    MaterialGroupSet* groups = object.MaterialGroups();
    for (Face* face : object.Mesh()->Faces()) {
        const ImeshFaceAttributes& attributes = mesh.faceAttributes[size_t(face->index)];
        const int rotation = rotations[size_t(face->index)];
        if (normals && normals->smoothingSlot) *face->Words(normals->smoothingSlot) = attributes.smoothingGroup;
        if (normals && normals->normalSlot) CopyCorners(attributes.normals, rotation, face->Words(normals->normalSlot));
        if (groups && groups->groupSlot) *face->Words(groups->groupSlot) = attributes.material;
        if (groups && groups->cornerSlot) CopyCorners(attributes.texCoords, rotation, face->Words(groups->cornerSlot));
    }

    if (normals) {
        normals->normals = mesh.normals;
        if (const CreaseNormalSet* given = source.CreaseNormals()) {
            if (given->IsAngleBased()) normals->creaseAngle = given->creaseAngle;
            normals->mergeAngle = given->mergeAngle;
        }
    }
    if (groups) {
        LoadMaterialTextures(*groups, mesh, source);
        if (groups->textured) groups->texCoords = mesh.texCoords;
        groups->MarkFaceListsInvalid();
    }
}

void LoadMaterialTextures(MaterialGroupSet& set, const IMESH& mesh, DuTrans& source) {
    set.groups.clear();
    if (source.texture) {
        set.groups.emplace_back().texture = source.texture;
        return;
    }
    if (const MaterialGroupSet* given = source.MaterialGroups()) {
        for (const MaterialGroup& group : given->groups)
            set.groups.push_back({.texture = group.texture, .material = group.material, .faces = {}});
        return;
    }
    for (const ImeshMaterial& material : mesh.materials) {
        MaterialGroup& group = set.groups.emplace_back();
        if (mesh.materials.size() > 1 && material.hasColours) group.material = MaterialOf(material);
        if (!material.textured || material.textureFile.empty()) continue;
        if (std::shared_ptr<const Snap> image = ReadTexture(material.textureFile)) {
            group.texture = Ref<TxtInfo>(new TxtInfo);
            group.texture->name = material.name;
            group.texture->image = std::move(image);
        }
    }
}

}  // namespace kvo
