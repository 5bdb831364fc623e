// The actor's shape for other programs.

#include <iomanip>
#include <sstream>

#include "tavex/base/arrays.h"
#include "tavex/base/vectors_and_matrices.h"
#include "tavex/scene/actor/actor.h"
#include "tavex/scene/anim_controller.h"
#include "tavex/scene/channels/channel.h"
#include "tavex/scene/export_receiver.h"
#include "tavex/scene/figure/figure.h"
#include "tavex/scene/globals.h"
#include "tavex/scene/universe/universe.h"

void actor::PoseForExport() {
    std::copy_n(geometry->verts, geometry->numbVerts, displayMesh->positions);
    DeformByChannels(displayMesh->positions, geometry->numbVerts);
    MatrixTransformPoints(displayMesh->positions, displayMesh->positions, geometry->numbVerts, DrawMatrix());
    displayMesh->isProjected = false;
}

int actor::WriteRib(std::FILE* file) {
    if (!geometry || !displayMesh) return 0;
    PoseForExport();
    if (HasFlag(kActorOff)) return 0;
    if (IsBendingOn()) FollowSeams(false);
    ComputeDisplayNormals(geometry, displayMesh.get(), true);

    const MaterialRecord* material = figure ? &figure->baseMaterial : nullptr;
    const float* colour = material ? material->KdColor : nullptr;
    std::fprintf(file, "AttributeBegin\nAttribute \"identifier\" \"shadinggroup\" [%s]\n",
                 (std::ostringstream() << std::quoted(displayName)).str().c_str());
    std::fprintf(file, "ShadingInterpolation \"smooth\"\nSides 1 \nTransformBegin\nIdentity\nScale 1 1 -1\n");
    if (colour)
        std::fprintf(file, "Color [%f %f %f]\n", colour[0], colour[1], colour[2]);
    else
        std::fprintf(file, "Color [1.0 1.0 1.0]\n");
    std::fprintf(file, "Opacity [1.0 1.0 1.0]\nOrientation \"outside\"\n");
    std::fprintf(file, "Surface \"plastic\"  \"Ka\" [0.0] \"Kd\" [%f] \"Ks\" [%f] \"roughness\" [%f]\n",
                 colour ? colour[3] : 1.0f, material ? material->KsColor[3] : 0.7f,
                 material ? 1 / std::max(material->NsExponent, 0.001f) : 0.02f);
    std::fprintf(file, "Displacement \"null\"\nTransformEnd \n");

    std::fprintf(file, "PointsGeneralPolygons  [");
    for (int i = 0; i < geometry->numbElems; ++i) std::fprintf(file, "1 ");
    std::fprintf(file, "] \n[");
    for (const GeomElement& element : geometry->Elements()) std::fprintf(file, "%d ", element.count);
    std::fprintf(file, "] \n[");
    for (const GeomElement& element : geometry->Elements())
        for (const int32_t vertex : geometry->Corners(element)) std::fprintf(file, "%d ", vertex);
    std::fprintf(file, "]\n");
    const auto writePoints = [&](const char* name, const Vector3* points) {
        std::fprintf(file, "\"%s\" [\n", name);
        for (int i = 0; i < geometry->numbVerts; ++i)
            std::fprintf(file, "%f %f %f ", points[i].x, points[i].y, points[i].z);
        std::fprintf(file, "]\n");
    };
    writePoints("P", displayMesh->positions);
    writePoints("N", displayMesh->vertexNormals);
    return std::fprintf(file, "AttributeEnd\n");
}

int actor::WhyNotExported() const {
    if (!geometry) return 1;
    if (!displayMesh) return 2;
    if (!HasFlag(kActorMarked)) return 3;
    if (geometry->numbVerts == 0) return 4;
    return geometry->numbElems == 0 ? 5 : 0;
}

int actor::CountExportGeometry(int* triangles, int* polygons, int* vertices, int* textureVertices,
                               int* largestPolygon) {
    if (const int reason = WhyNotExported()) return reason;
    for (const GeomElement& element : geometry->Elements()) {
        if (element.IsHidden() || element.count < 3) continue;
        *triangles += element.count - 2;
        *polygons += 1;
        *largestPolygon = std::max(*largestPolygon, element.count);
    }
    *vertices += geometry->numbVerts;
    if (geometry->texture) *textureVertices += geometry->texture->numbTVerts;
    return 0;
}

int actor::ExportGeometry(ExportReceiver& receiver, int vertexBase, int textureBase, bool triangulate) {
    if (const int reason = WhyNotExported()) return reason;
    PoseForExport();
    ComputeDisplayNormals(geometry, displayMesh.get(), false);
    if (IsBendingOn()) FollowSeams(true, true);

    GeomMeshPtr mesh(CopyGeomMesh(geometry));
    if (!mesh) return -1;
    std::copy_n(displayMesh->positions, mesh->numbVerts, mesh->verts);
    if (triangulate) GeomTriangulate(mesh.get());

    if (const int error = receiver.AddExportCoords(mesh->numbVerts, mesh->verts)) return error;
    if (mesh->texture && mesh->texture->numbTVerts > 0)
        if (const int error = receiver.AddExportTexCoords(mesh->texture->numbTVerts, mesh->texture->tverts))
            return error;
    for (int i = 0; triangulate && i < mesh->numbElems; ++i) {
        const GeomElement& element = mesh->elems[i];
        if (element.IsHidden() || element.count != 3) continue;
        if (const std::span<int32_t> corners = mesh->TexCorners(i); !corners.empty())
            if (const int error =
                    receiver.AddExportTriangleTexIndices(textureBase, corners.data(), int(corners.size())))
                return error;
        if (const int error = receiver.AddExportTriangle(vertexBase, mesh->Corners(element).data(), element.material))
            return error;
    }
    return receiver.AddExportNormals(mesh->numbVerts, displayMesh->vertexNormals);
}
