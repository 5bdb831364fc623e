// Meshes, cameras and animations from 3D Studio files. A failure is shown to the user with the file's path.
#pragma once

#include "kelidra/engine/mesh/mesh.h"

namespace kelidra {

class CAnimation;
class CCamera;

// Both prefer a mesh cache ("QKO") of the same name, and enter the materials in gMaterialTable. Null on failure.
MeshPtr ImportMesh3DS(const std::string& path);                     // absolute; each part welded on its own
MeshPtr ImportSceneMesh3DS(const std::string& path, bool weldAll);  // relative

int ImportCameras3DS(const std::string& path, std::span<CCamera> cameras);  // how many were filled

// Null also when no moving node is named like a part of the skeleton.
std::unique_ptr<CAnimation> ImportAnimation3DS(const std::string& path, const CMesh* skeleton);

}  // namespace kelidra
