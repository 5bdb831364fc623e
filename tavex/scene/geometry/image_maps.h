// The images that materials refer to by small numbers: textures and bump maps. Images are read when something that is
// shown or rendered needs them.
#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "tavex/base/math_types.h"
#include "tavex/base/vlcore/PublicAPI/image.h"
#include "tavex/scene/geometry/mesh_measures.h"

class CUniverse;
struct MaterialRecord;

struct ImageMapRecord {
    std::string name;      // as the user sees it
    std::string path;      // tells which image it is; empty = there is none
    bool hasFile = false;  // off after a failed try, which is not repeated
    std::unique_ptr<TVLImage> image;
    std::unique_ptr<TVLImage> preview;  // reduced to what the fillers of the views can take

    bool IsLoaded() const { return image != nullptr; }
};

// Places in both lists count from 1. Place 1 stands for "no image".
class CImageMapRegistry {
  public:
    CImageMapRegistry();

    // Answer the place. Another path is another image, whatever its name; one that was missing is looked for again.
    int AddTextureMap(std::string_view name, std::string_view path) { return Add(textures, name, path); }
    int AddBumpMap(std::string_view name, std::string_view path) { return Add(bumps, name, path); }

    // Null for a place that is not in the list.
    ImageMapRecord* TextureMapAt(int index) { return At(textures, index); }
    ImageMapRecord* BumpMapAt(int index) { return At(bumps, index); }
    int TextureMapCount() const { return int(textures.size()); }
    int BumpMapCount() const { return int(bumps.size()); }
    // From place 2 on, for lists to choose from: images of one name come with their folders.
    std::vector<std::string> TextureMapNames() const { return Names(textures); }
    std::vector<std::string> BumpMapNames() const { return Names(bumps); }

    // Of a chain of materials, or of all that the scene shows. The user is told of images that are missing.
    void LoadMaterialImages(const MaterialRecord* chain, bool loadTextures, bool loadBumps);
    void LoadSceneImages(CUniverse* scene, bool loadTextures, bool loadBumps);
    void ReleaseImages();
    // Above 0, the sides of textures are cut to powers of two up to it. With another limit all are read anew.
    void SetSizeLimit(int32_t limit);

    // A texture as the views show it: its sides are powers of two up to 1024. Null while it is not loaded.
    const TVLPixelMap* PreviewTexture(int index);

    // The colour at (u, v), each component 0 to 1. White and false while there is no image.
    bool SampleTexture(int index, float u, float v, Vector3* colour);
    // The normal as the bumps turn it. The basis tells where u and v lead on the surface.
    Vector3 PerturbNormal(int index, float u, float v, const Vector3& normal, float strength,
                          const TextureBasis* basis);

  private:
    using List = std::vector<ImageMapRecord>;

    static int Add(List& list, std::string_view name, std::string_view path);
    static std::vector<std::string> Names(const List& list);
    static ImageMapRecord* At(List& list, int index);
    bool Load(List& list, int index, std::string* why);
    void LoadMaterials(const MaterialRecord* chain, bool loadTextures, bool loadBumps, std::vector<std::string>& lost);

    List textures;
    List bumps;
    int32_t sizeLimit = 0;
};

extern CImageMapRegistry gImageMaps;
