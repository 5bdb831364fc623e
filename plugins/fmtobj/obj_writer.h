// Writes the scene as Wavefront OBJ: a file for each frame, and one library of materials beside them.
#pragma once

#include <map>
#include <string>
#include <string_view>
#include <vector>

#include "plugins/host_interface/suites.h"

int32_t ExportObj(const FileFormatMessage& message);

using ObjMapNames = std::map<std::string, std::string>;  // in the library, by their paths

// The text of one OBJ file, object after object, and of the materials that the objects use.
class CObjWriter final : public TvxGeometryEnumerator {
  public:
    // The library of materials by its whole path. All frames share the names of its maps.
    CObjWriter(CPlugInSceneAccess& scene, std::string_view materialLibrary, ObjMapNames& maps)
        : scene(scene), library(materialLibrary), maps(maps) {}

    int32_t Enumerate(const char* internalName, const char* displayName, GeomMesh* mesh, const Vector3* vertexNormals,
                      const Vector3* elementNormals) override;

    const std::string& Text() const { return text; }
    const std::string& MaterialText() const { return materialText; }
    bool IsSound() const { return hasSoundNumbers; }

  private:
    using Names = std::vector<std::string>;  // of a mesh's materials in the library

    Names WriteMtl(const GeomMesh& mesh);
    std::string DescribeMaterial(const MaterialRecord& material);
    const std::string& NameOfMap(const std::string& path);
    void WriteElements(const GeomMesh& mesh, const Names& materials, bool hasNormals);
    void WriteGroups(const GeomMesh& mesh, int element);
    std::string NameOfGroup(const std::string& wanted);

    CPlugInSceneAccess& scene;
    std::string text, materialText, library;
    ObjMapNames& maps;
    int32_t vertexBase = 0, textureBase = 0;  // of the objects before
    bool hasSoundNumbers = true;
    std::map<std::string, std::string> writtenMaterials;  // their lines by name
    std::map<std::string, std::string> groupOwners;       // by the name of the group
    std::string object, owner;                            // the object at work, and the figure that it is a part of
};
