// Materials, and the one table of them whose slots the faces of all meshes name.
#pragma once

#include <array>
#include <optional>
#include <string>
#include <vector>

#include "kelidra/engine/mesh/textures.h"

namespace kelidra {

struct MaterialColour {
    float alpha = 0, red = 1, green = 1, blue = 1;

    void Scale(float light) { red *= light, green *= light, blue *= light; }
};

enum MaterialFlag : uint32_t {
    kMaterialTextured = 1 << 0,
    kMaterialSmooth = 1 << 1,  // `ambient` tints the texture
    kMaterialAllocated = 1 << 2,
    kMaterialColourKey = 1 << 3,
    kMaterialTwoSided = 1 << 4,
    kMaterialTransparent = 1 << 5,
};

struct MaterialValues {
    int sourceIndex = 0;
    MaterialColour ambient;           // group 0: the colour of untextured and of smooth faces
    MaterialColour diffuse;           // group 1: only kept
    MaterialColour specular;          // group 2: what shines is a button, and reacts to the pointer
    MaterialColour tint{1, 1, 1, 1};  // group 3: the colour of textured faces
    uint32_t flags = 0;
    float factor = 0;
};

class CMaterial {
  public:
    std::string name;
    MaterialValues values;
    TexturePtr texture;

    CMaterial() = default;
    CMaterial(const CMaterial&) = delete;
    CMaterial& operator=(const CMaterial& source);  // shares the texture; named "source#n"

    bool Has(MaterialFlag flag) const { return values.flags & flag; }
    bool IsOfButton() const { return Has(kMaterialTextured) && values.specular.red > 0.5f; }
    void Set(MaterialFlag flag, bool on) { values.flags = on ? values.flags | flag : values.flags & ~flag; }
    bool SetTexture(TexturePtr newTexture);
    bool MakeTextureUnique();  // gives it a copy of its own to paint on; false when it is not textured
};

struct MeshFace;
struct ClipVertex;

class CMaterialTable {
  public:
    static constexpr int kSlots = 1024;
    std::string textureFolder;  // ends in a backslash

    explicit CMaterialTable(int count = kSlots);

    // A name that is there already (in any case) gives its slot as it is. -1: the table is full.
    int AddFrom3DS(std::string_view name, const MaterialValues& values, std::string_view textureName, int sourceIndex);
    int Add(std::string_view name, const MaterialValues& values, std::string_view textureName);
    CMaterial* Allocate();  // null: full
    CMaterial* Duplicate(const CMaterial& source);
    bool Free(int slot);
    void Clear();

    CMaterial* At(int slot);  // null for a slot that is free or does not exist
    int Find(std::string_view name) const;
    int IndexOf(const CMaterial* material) const;
    std::string Report() const;

    // The driver's drawing state.
    void ResetDrawingState();
    void ApplyMaterial(int slot);
    void SetupTriangle(const MeshFace& face, ClipVertex& a, ClipVertex& b, ClipVertex& c);

  private:
    int FirstFreeSlot() const;
    void LoadTexture(CMaterial& material, std::string_view textureName);
    void ApplyFlags();

    std::vector<std::optional<CMaterial>> slots;
    MaterialValues current;
    R3DHandle currentTexture = kNoHandle;
};

extern CMaterialTable gMaterialTable;

void CopyImageToMaterialTexture(int slot, const CImage& image);

}  // namespace kelidra
