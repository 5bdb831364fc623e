// Materials and textures of groups of faces. Every face carries the number of its group and, when there are textures, a
// texture coordinate for each corner.
#pragma once

#include <vector>

#include "cvkwriter/mesh/material.h"
#include "cvkwriter/mesh/texture_info.h"
#include "cvkwriter/mesh/vectors.h"

namespace kvo {

class DuTriang;
struct Face;

struct MaterialGroup {
    Ref<TxtInfo> texture;
    MaterialRecord material;
    std::vector<Face*> faces;  // sorted by their index, also those that the current level of detail leaves out

    bool HasMaterial() const { return material.flags != 0; }
};

class MaterialGroupSet {
  public:
    std::vector<Vec2> texCoords;
    std::vector<MaterialGroup> groups;
    bool textured = false;              // set before Attach
    int groupSlot = 0, cornerSlot = 0;  // places in the attributes of a face, 1 and 3 words; 0 = none

    void Attach(DuTriang* mesh);  // null: forgets the old one
    DuTriang* Mesh() const { return mesh_; }
    void MarkFaceListsInvalid() { faceListsValid_ = false; }
    void RebuildFaceLists(bool force);
    void Compact();  // drops texture coordinates that no face uses

  private:
    DuTriang* mesh_ = nullptr;
    bool faceListsValid_ = false;
};

}  // namespace kvo
