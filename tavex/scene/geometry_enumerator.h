// Receives the mesh of every object in the scene, posed and in world coordinates. Plug-ins derive from it.
#pragma once

#include <cstdint>

#include "tavex/base/math_types.h"

struct GeomMesh;

class TvxGeometryEnumerator {
  public:
    // The mesh and the normals are the scene's own, for the time of the call. An answer other than 0 ends the walk.
    virtual int32_t Enumerate(const char* internalName, const char* displayName, GeomMesh* mesh,
                              const Vector3* vertexNormals, const Vector3* elementNormals) = 0;

  protected:
    ~TvxGeometryEnumerator() = default;
};
