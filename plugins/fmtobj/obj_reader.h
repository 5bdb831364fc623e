// Reads Wavefront OBJ files, with the libraries of materials that they name, into one mesh.
#pragma once

#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "plugins/host_interface/suites.h"

int32_t ImportObj(const FileFormatMessage& message);

// A mesh for the program over arrays of its own.
struct ObjMesh {
    std::vector<Vector3> vertices;
    std::vector<int32_t> corners, textureCorners;  // as the file has them, less 1: the program checks them
    std::vector<GeomElement> elements;
    std::vector<GeomTexVertex> textureVertices;
    std::vector<GeomTexElement> textureElements;
    std::vector<uint32_t> groupBits;
    std::vector<GeomGroupName> groupNames;
    std::vector<GeomMaterial> materials;
    bool hasMoreMaterials = false;  // in the file: their elements have the last one

    struct Material : ImportedMaterial {
        std::string texturePath, bumpPath;
    };
    std::vector<std::unique_ptr<Material>> records;  // one for each entry of `materials`

    GeomTexture texture;
    GeomMesh mesh;  // complete after ParseObj
};

// Asked now and then how much of the work is done; true stops it.
using ObjProgress = bool (*)(int32_t done, int32_t all);

// Null when there are no points or no elements, or when the user stops it. The folder holds the libraries.
std::unique_ptr<ObjMesh> ParseObj(std::string_view text, const std::string& folder, ObjProgress progress);
