// Takes the posed meshes of the scene when a plug-in exports it. Every answer other than 0 ends the export.
#pragma once

#include <cstdint>

#include "tavex/base/math_types.h"
#include "tavex/scene/geometry/mesh.h"

class ExportReceiver {
  public:
    virtual int AddExportCoords(int count, const Vector3* points) = 0;
    virtual int AddExportTexCoords(int count, const GeomTexVertex* points) = 0;
    virtual int AddExportNormals(int count, const Vector3* normals) = 0;
    // Indices count from the start of the mesh; the base is where its points begin among all. The texture corners of
    // a triangle come before its corners.
    virtual int AddExportTriangleTexIndices(int base, const int32_t* corners, int count) = 0;
    virtual int AddExportTriangle(int base, const int32_t* corners, int material) = 0;

  protected:
    ~ExportReceiver() = default;
};
