// Makes a prop of the objects of a metafile: triangles in the places that their groups give them, and a material for
// each group. What ends the import is explained to the user and thrown.
#pragma once

#include "plugins/fmt3dmf/pending_geometry.h"

class PropBuilder {
  public:
    explicit PropBuilder(std::string_view fileName);
    void Convert3dmfObject(const MF3DObject& object);
    void Finish();  // all that comes before EndImport

  private:
    static constexpr size_t kTextureSlots = 5;

    struct Colours {
        std::optional<Vector3> diffuse, specular;
        bool operator==(const Colours&) const = default;
    };
    struct Material {
        Colours colours;
        bool isTextured = false;
    };
    struct Texture {
        void* handle = nullptr;
        bool isUsed = false, isAttached = false;
    };
    struct Group {
        M4 matrix = M4Identity();
        std::array<Texture, kTextureSlots> textures;
        int32_t material = 0;  // from 1; 0: none yet
        Colours colours;       // until it has one
    };

    void BeginGroup();
    void EndContainer();
    void BeginGeometry(const MF3DObject& object);
    bool WantsMesh(const MF3DMesh& mesh);
    void ReportPrimitive(MF3DType type);
    void NoteVersion(const MF3DMetafile& header);
    void CreateTexture(const MF3DPixmapTexture& pixmap);
    void FlushIfOutsideContainers();
    void Flush3dmfGeometry();
    void CreateMaterial(Group& group);
    void Attach3dmfTextures(Group& group);
    Colours& CurrentColours();
    std::vector<int16_t> SendMaterials();

    const std::string fileName;
    int16_t materialLimit = 0, textureLimit = 0;
    std::vector<Group> groups{1};  // the file itself is the first
    size_t containerDepth = 0;
    std::optional<PendingGeometry> pending;
    size_t pendingDepth = 0;
    // What the program gets in the end, when it is known how many materials there are.
    std::vector<Material> materials;
    std::vector<std::pair<int32_t, ResolvedTriangle>> triangles;  // each with its material
    struct TextureMap {
        int32_t material = 0;
        void* handle = nullptr;
        int32_t slot = 0;
    };
    std::vector<TextureMap> maps;

    std::string newerVersion;  // of the file, if it has one
    int texturesCreated = 0;
    bool hasReportedPrimitive = false, fillsHoles = false;
};
