// Writes an avatar as a 3D Studio file: a mesh object for each part with faces, one material, the tree as nodes.
#pragma once

#include <map>
#include <string>

#include "kelidra/avatar/export/export_atlas.h"
#include "kelidra/engine/scene/part_names.h"
#include "kelidra/engine/scene/scene_object.h"
#include "kelidra/outside/toolkit_3ds/database_3ds.h"

namespace host {
class FileReplacement;
}

namespace kelidra {

class C3dsExporter {
  public:
    void SetMemberNames(const PartNameMap* names) { memberNames = names; }  // the keyframer's; null: names stay

    // The file is there once `output` is committed. False when it could not be written; "3DSLog.txt" says why. The
    // names of the avatar's own textures are not used: the file has only the atlas.
    bool Export3DS(const CSceneObject& object, const std::string& path, const std::string& textureFileName,
                   std::span<const std::string> textureNames, int atlasWidth, int atlasHeight, CExportAtlas& atlas,
                   host::FileReplacement& output);
    void Release();

  private:
    void WriteMeshObjects(const CMesh& mesh, int firstPart);
    void WriteNodes(const CMesh& mesh, int firstPart);
    Mesh3ds BuildPartMesh(const MeshPart& part, const CMesh& mesh);
    int Weld(Mesh3ds& object, const CVector& position, TexCoord uv, const CVector& facing);
    void FillMaterialGroups(Mesh3ds& object) const;

    const PartNameMap* memberNames = nullptr;
    Database3ds database;
    std::string materialName;

    // Of the part at hand. The two sides of a sharp edge, as at a hem, share no corner: smoothed over, it would be
    // black.
    struct Corner {
        int index = 0;
        CVector facing;
    };
    std::multimap<std::array<float, 5>, Corner> welded;
};

}  // namespace kelidra
