#include "tavex/scene/geometry/branch_growth.h"

#include <numbers>

#include "tavex/base/random_numbers.h"
#include "tavex/base/vectors_and_matrices.h"
#include "tavex/scene/geometry/mesh_editing.h"

namespace {

constexpr char kGuideGroup[] = "hack";

float RandomBetween(float low, float high) {
    return float(RandomRange(low, high));
}
double Radians(double degrees) {
    return degrees * std::numbers::pi / 180;
}

Vector3 Blend(const Vector3& a, const Vector3& b, float share) {
    return a + (b - a) * share;
}

}  // namespace

void CBranchGrower::Regrow() {
    if (!source) return;
    SeedRandom(uint32_t(int32_t(parameters.Seed)));
    branches.clear();
    for (int i = 0; i < source->numbElems; ++i) AddGuideBranch(i);

    bool grown = true;
    while (grown) {
        grown = false;
        // Branches that sprout in this pass begin to grow in the next.
        const size_t count = branches.size();
        for (size_t i = 0; i < count; ++i) {
            grown |= GrowStep(i);
            if (isCancelled && isCancelled()) return;
        }
        if (!WriteStep()) return;
        if (passDone) passDone();
    }
}

void CBranchGrower::AddGuideBranch(int index) {
    const GeomElement& element = source->elems[index];
    const int guideGroup = GeomFindGroup(source, kGuideGroup);
    if (element.count < 2 || (guideGroup >= 0 && !source->IsInGroup(index, guideGroup))) return;

    Branch branch;
    for (int32_t vertex : source->Corners(element)) branch.points.push_back(source->verts[vertex]);
    branch.length = Length(branch.points.back() - branch.points.front()) * parameters.LengthScale;
    branches.push_back(std::move(branch));
}

// One more section or one more child. False when the branch has all it can have.
bool CBranchGrower::GrowStep(size_t index) {
    Branch& branch = branches[index];
    if (branch.revealed < int(branch.points.size()) - 1) {
        ++branch.revealed;
        return true;
    }
    if (branch.level > parameters.subLevels || branch.children >= parameters.Density) return false;
    ++branch.children;
    Sprout(Branch(branch));
    return true;
}

void CBranchGrower::Sprout(const Branch& parent) {
    const int pointCount = std::max(int(parameters.PtsPerSec), 1);
    const float segments = std::max(pointCount - 1, 1);
    const double spiral = Radians(RandomBetween(parameters.SpiralMin, parameters.SpiralMax));
    const double swerve = Radians(RandomBetween(parameters.SwerveMin, parameters.SwerveMax));

    // Where on the parent, and which way the parent goes there.
    const auto& line = parent.points;
    const int last = int(line.size()) - 1;
    const float place = RandomBetween(parameters.SubPosMin, parameters.SubPosMax) * (float(line.size()) - 0.95f);
    const int at = std::clamp(int(place), 0, last);
    const Vector3 start = at < last ? Blend(line[at], line[at + 1], place - float(at)) : line[at];
    const Vector3 along = Normalized(at < last ? line[at + 1] - line[at] : line[at] - line[std::max(at - 1, 0)]);

    const float x = RandomBetween(-1, 1), y = RandomBetween(-1, 1), z = RandomBetween(-1, 1);
    Vector3 direction = Blend(along, Normalized({x, y, z}), parameters.Stray);
    const float up = parameters.Upfactor;
    direction = Normalized(
        {direction.x - direction.x * up, direction.y + (1 - direction.y) * up, direction.z - direction.z * up});

    Branch child;
    child.level = parent.level + 1;
    child.revealed = std::min(1, pointCount - 1);
    child.length = parameters.Shrink * parent.length;
    for (int i = 0; i < pointCount; ++i)
        child.points.push_back(start + direction * (child.length * float(i) / segments));

    // The bend is made in a frame at the start, turned as far as the branch leans.
    Matrix4 frame, toStart, turn, fromFrame;
    MatrixRotationBetween({0, 1, 0}, direction, turn);
    MatrixTranslation(-start.x, -start.y, -start.z, toStart);
    MatrixMultiply(toStart, turn, frame);
    MatrixInvert(frame, fromFrame);
    float weight = child.length * parameters.Droop;
    for (int i = 1; i < pointCount; ++i) {
        Matrix4 aboutZ, aboutY, bend;
        MatrixRotation('z', i * spiral / pointCount, aboutZ);
        MatrixRotation('y', i * swerve / pointCount, aboutY);
        MatrixMultiply(frame, aboutZ, bend);
        MatrixMultiply(bend, aboutY, bend);
        MatrixMultiply(bend, fromFrame, bend);
        child.points[i] = MatrixTransformPoint(child.points[i], bend);

        weight = std::clamp(weight * 1.25f, -parent.length, parent.length);
        child.points[i].y -= weight;
    }
    branches.push_back(std::move(child));
}

// All that is visible, in a new mesh. False without memory: the last output stays.
bool CBranchGrower::WriteStep() {
    GeomMeshPtr mesh(NewGeomMeshDefault());
    if (!mesh) return false;
    for (const Branch& branch : branches) {
        if (branch.level == 1 && !includeGuideLines) continue;
        if (branch.revealed == 0) continue;
        if (!GeomAddPolyline(mesh.get(), branch.points.data(), branch.revealed + 1, kLineElement)) return false;
        const std::string group = "level_" + std::to_string(branch.level);
        GeomAddElementToGroup(mesh.get(), group.c_str(), mesh->numbElems - 1);
    }
    output = std::move(mesh);
    return true;
}
