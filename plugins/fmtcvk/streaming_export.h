// Writes the scene in the streaming format: a file for each frame, in it one object for each figure.
#pragma once

#include <map>

#include "plugins/fmtcvk/writer_binding.h"
#include "plugins/host_interface/suites.h"

int32_t ExportCorvisk(const FileFormatMessage& message);

// All meshes of one figure.
class CorviskObjectEntry {
  public:
    void AddMaterials(CPlugInSceneAccess& scene, const GeomMesh& mesh);
    void AddGeometry(const GeomMesh& mesh, const Vector3* vertexNormals);  // of the mesh whose materials came last
    // Null without triangles, or when the library fails.
    CvkPtr<ICvkObject> Build(const CorviskWriterLibrary& library, ICvkCallback& status);
    bool IsEmpty() const { return triangles.empty(); }

  private:
    using Triple = std::array<int32_t, 3>;

    struct Group {  // the triangles of one material that have texture coordinates
        CorviskMaterial material;
        CorviskTexture* texture = nullptr;
        std::vector<int32_t> triangles;
        std::vector<Triple> textureCorners;
    };

    CorviskTexture* FindTexture(CPlugInSceneAccess& scene, int32_t number);

    std::vector<Vector3> positions, normals;  // of the same vertices
    std::vector<GeomTexVertex> textureCoordinates;
    std::vector<Triple> triangles;
    std::vector<Group> groups;
    std::map<int32_t, CorviskTexture> textures;  // by the program's numbers
};

// Gathers the meshes of one frame.
class CorviskGeometryEnumerator final : public TvxGeometryEnumerator {
  public:
    explicit CorviskGeometryEnumerator(CPlugInSceneAccess& scene) : scene(scene) {}
    int32_t Enumerate(const char* internalName, const char* displayName, GeomMesh* mesh, const Vector3* vertexNormals,
                      const Vector3* elementNormals) override;

    std::map<int, CorviskObjectEntry> entries;  // by the number of the figure; 0 holds what belongs to none

  private:
    CPlugInSceneAccess& scene;
};

// "C:\walk_0003.cvk", the name of the first frame in a series, is "C:\walk_0007.cvk" for frame 7.
std::string CorviskFramePath(std::string_view firstPath, int32_t frame);
