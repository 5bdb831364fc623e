// Composes the avatar's textures from layers and hands them to the avatar's materials:
//
//     MarkLayer(each that changed);  Begin();  Build(each that is worn, the lowest first);  EndBuild();
#pragma once

#include <set>

#include "kelidra/avatar/paint/patch_layer.h"
#include "kelidra/engine/mesh/mesh.h"

namespace kelidra {

class TextureEngine {
  public:
    TextureEngine() = default;
    TextureEngine(const TextureEngine&) = delete;
    virtual ~TextureEngine();

    bool ReadTextureList(CDPFile& file);  // the section "TEX-LIST"; the avatar's materials must be there already

    int Count() const { return static_cast<int>(textures.size()); }
    std::vector<std::string> Names() const;                                   // of their materials
    int MaterialOf(int texture) const { return textures[texture].material; }  // -1: its name is unknown
    const CImage& PictureOf(int texture) const { return textures[texture].picture; }
    int IndexOfMaterial(int slot) const;             // -1 when it is none of the avatar's textures
    int FaceTexture() const { return faceTexture; }  // -1 when there is none
    int FaceMaterial() const;

    void MarkLayer(const CPatchLayer& layer);  // its textures have to be composed anew
    void MarkAll();
    void Begin();
    void Build(const CPatchLayer& layer);
    void EndBuild();
    void ComposeLayerNow(const CPatchLayer& layer);  // outside a build; seen after the next one

    // A copy of the avatar's assembled (relative) mesh that shows this layer alone.
    MeshPtr BuildPreviewMesh(const CMesh& mesh, const CPatchLayer& layer);
    CImage BuildAtlas() const;  // 256 x 512: seven textures at half their size, and a corner of two more

  private:
    struct Texture {
        std::string name;  // of its material
        int material = -1, previewMaterial = -1;
        CImage picture;
        bool dirty = false;
    };
    static void Prepare(Texture& texture);
    void FreeTextures();
    void ComposeDirty(const CPatchLayer& layer);

    std::vector<Texture> textures;
    int faceTexture = -1;
    bool building = false;
    std::set<std::string> unreadable;  // the user has been told of these pictures
};

}  // namespace kelidra
