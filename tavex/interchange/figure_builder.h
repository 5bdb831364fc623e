// Makes new figures: of a joint hierarchy and its meshes, or of objects in a scene that hang together. Where the joints
// lie, where the parts end and how their skin bends follows from the boxes around the parts.
#pragma once

#include <cstdio>
#include <map>
#include <optional>
#include <span>
#include <string>
#include <vector>

#include "tavex/interchange/figure_text.h"
#include "tavex/interchange/mesh_seams.h"
#include "tavex/scene/geometry/mesh_measures.h"
#include "tavex/scene/geometry/obj_reader.h"

class actor;
struct GeomMaterial;

class CFigureBuilder {
  public:
    // Models that are not where it says may lie in the folder. 0, 1 without the figure's geometry, which the user has
    // been told, or a problem of ReadJointHierarchy.
    int ReadHierarchyFile(std::FILE* file, const std::string& folder, const ObjProgress& progress = {});
    // The objects become parts in the shape and place that they have now. 0, -1 without any, -3, after a message,
    // when more than one hangs on none of the others.
    int BuildFromActors(std::span<actor* const> actors);

    bool HasParts() const { return !figure.parts.empty(); }

    // Parts that share one mesh refer to it by their groups: it goes into an OBJ file, which the figure has to name.
    bool HasSharedGeometry() const { return !objText.empty(); }
    void SetGeometryFile(const std::string& colonPath) { figure.geometryFile = colonPath; }

    // Full paths. False: the file can't be written.
    bool WriteObjFile(const std::string& path) const;
    bool WriteFigureFile(const std::string& path) const;

  private:
    const GeomMesh* FindSharedGeometry(std::span<actor* const> actors);
    void ReleaseSharedGeometry(std::span<actor* const> actors);
    bool TakeJointsOf(const class figure& person, std::span<const BoundingBox> covered);
    std::string TakeMaterial(const GeomMaterial& entry);  // its name in the figure

    FigureDescription figure;
    std::map<std::string, std::string> materials;  // their blocks by name
    std::string objText;
};

// Fills in joints, ends, twists and bend angles. An empty box is that of the part it hangs on. A box may stand in axes
// of its own: its place takes it to the scene's.
void PlaceJoints(std::vector<FigurePart>& parts, std::vector<BoundingBox> boxes, std::vector<Matrix4> places = {},
                 std::vector<std::optional<Seam>> seams = {});
