// Exported avatars have one texture: this lays the textures of a mesh's materials side by side.
#pragma once

#include <string>
#include <vector>

#include "kelidra/engine/mesh/mesh.h"

namespace kelidra {

struct CAtlasEntry {
    std::string name;  // of the material
    int material = 0;
    float width = 0, height = 0;              // of its texture, in pixels
    float placedWidth = 0, placedHeight = 0;  // in the atlas: 256 becomes 128
    float x = 0, y = 0;
    float uOffset = 0, vOffset = 0, uScale = 0, vScale = 0;
};

class CExportAtlas {
  public:
    std::vector<CAtlasEntry> entries;

    // False when a texture found no room: it has no entry, and its faces show the first.
    bool Build(const CMesh& mesh, int width, int height);
    void RemapTexCoords(CMesh& mesh) const;  // v then runs upwards
};

}  // namespace kelidra
