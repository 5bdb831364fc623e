// Grows hair, twigs and the like from guide lines. Every branch sprouts children at random places along it, bent by a
// spiral and a swerve and pulled up or down; the children sprout too, down to a number of levels. The result is a mesh
// of lines, one group for each level ("level_2" ...).
#pragma once

#include <functional>
#include <vector>

#include "tavex/base/math_types.h"
#include "tavex/scene/geometry/mesh.h"

struct BranchParameters {
    float subLevels = 1;                      // levels that still sprout, 1 to 8
    float PtsPerSec = 7;                      // points of a branch, 1 to 20
    float LengthScale = 3.25f;                // length of a guide line, of the distance between its ends
    float SpiralMin = -100, SpiralMax = 100;  // degrees along a whole branch
    float SwerveMin = -100, SwerveMax = 100;
    float Upfactor = 0.35f;              // pull of a branch's direction upwards, -1 to 1
    float Stray = 0.4f;                  // from the parent's direction (0) to any (1)
    float Shrink = 0.6f;                 // length of a child, of its parent's
    int Density = 21;                    // most children of a branch
    float SubPosMin = 0, SubPosMax = 1;  // where along the parent children start
    float Seed = 1;
    float Droop = 0;  // weight that pulls a branch down towards its end, 0 to 1
};

class CBranchGrower {
  public:
    BranchParameters parameters;

    // The lines to grow from: its group "hack", or all its elements when there is none. Not owned.
    void SetSourceMesh(const GeomMesh* mesh) { source = mesh; }

    // Grows pass by pass: in each, every branch gets a section longer or sprouts one child. The same parameters give
    // the same branches.
    void Regrow();

    std::function<bool()> isCancelled;  // asked between steps
    std::function<void()> passDone;     // the output has grown
    bool includeGuideLines = false;

    // What has grown so far; null before the first pass. The grower's own, until the next pass is done.
    const GeomMesh* Output() const { return output.get(); }

  private:
    struct Branch {
        std::vector<Vector3> points;
        int level = 1;
        int revealed = 0;  // sections that are visible
        float length = 0;
        int children = 0;
    };

    void AddGuideBranch(int element);
    bool GrowStep(size_t index);
    void Sprout(const Branch& parent);
    bool WriteStep();

    const GeomMesh* source = nullptr;
    GeomMeshPtr output;
    std::vector<Branch> branches;
};
