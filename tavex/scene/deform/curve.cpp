#include "tavex/scene/deform/curve.h"

#include "tavex/scene/actor/actor.h"
#include "tavex/scene/actor/limbs.h"
#include "tavex/scene/deform/motion_table.h"
#include "tavex/scene/deform/prop_channels.h"
#include "tavex/scene/geometry/mesh_arrays.h"
#include "tavex/scene/geometry/mesh_editing.h"
#include "tavex/scene/globals.h"
#include "tavex/scene/props/base_prop.h"
#include "tavex/scene/universe/universe.h"

namespace {

constexpr int kPathSamples = 300;

Vector3d Wide(const Vector3& v) {
    return {v.x, v.y, v.z};
}
Vector3 Narrow(const Vector3d& v) {
    return {float(v.x), float(v.y), float(v.z)};
}

constexpr PropChannel kCurveChannels[] = {
    {kRotateYChannel, kRotateYId, "yrot"},
    {kScaleChannel, kScaleId, "scale", 1, 0.001f, 100000, 0.004f, 0.004f},
    {kScaleXChannel, kScaleXId, "xScale", 1, 0.001f, 100000, 0.004f, 0.004f},
    {kScaleZChannel, kScaleZId, "zScale", 1, 0.001f, 100000, 0.004f, 0.004f},
    {kTranslateXChannel, kTranslateXId, "xtran", 0, -100000, 100000, 0.002f, 0.002f},
    {kTranslateZChannel, kTranslateZId, "ztran", 0, -100000, 100000, 0.002f, 0.002f},
};

}  // namespace

// ---- A chain of parts bent as one ----

void CCurveChannel::Setup(actor* newOtherActor, std::string_view name, int group, int channelId, actor* owner,
                          int flags, GeomMesh* mesh) {
    ZoneSetup(newOtherActor, name, group, channelId, owner, flags);
    SetZoneGeometry(mesh);
}

void CCurveChannel::SetZoneGeometry(GeomMesh* mesh) {
    places.clear();
    if (mesh) CalcCurveParameters(mesh);
}

void CCurveChannel::RecalcWeights() {
    if (owner && owner->geometry) CalcCurveParameters(owner->geometry);
}

// Where a link is missing the next one to the owner stands in.
std::array<CCurveChannel::JointPoint, 6> CCurveChannel::FindJointPoints() const {
    actor* parent = owner->parent ? owner->parent.Get() : owner;
    actor* grandparent = parent != owner && parent->parent ? parent->parent.Get() : parent;
    const auto nextOf = [](actor* part) {
        actor* const next = NextInLimb(*part);
        return next ? next : part;
    };
    actor* const child = nextOf(owner);
    actor* const grandchild = nextOf(child);
    return {{{grandparent, grandparent->origin},
             {parent, parent->origin},
             {owner, owner->origin},
             {owner, owner->endPoint},
             {child, child->endPoint},
             {grandchild, grandchild->endPoint}}};
}

void CCurveChannel::CalcCurveParameters(GeomMesh* mesh) {
    const std::array<JointPoint, 6> joints = FindJointPoints();
    // The root of the share of the bone: a vertex at a quarter of it goes to the middle of the path.
    auto alongBone = [&](int bone, const Vector3& vertex) {
        const Vector3 direction = joints[bone + 1].point - joints[bone].point;
        const float projection = Dot(direction, vertex - joints[bone].point);
        return projection > 0 ? std::sqrt(projection) / Length(direction) : projection;
    };

    std::ranges::transform(joints, bonesOfPlaces.begin(), &JointPoint::point);
    places.resize(mesh->numbVerts);
    for (size_t i = 0; i < places.size(); ++i) {
        BonePlace place{2, alongBone(2, mesh->verts[i])};
        // Beyond an end the neighbouring bone takes over, unless the vertex lies beside the joint.
        if (place.share > 1) {
            place = {3, alongBone(3, mesh->verts[i])};
            if (place.share < 0) place = {2, 1};
        } else if (place.share < 0) {
            place = {1, alongBone(1, mesh->verts[i])};
            if (place.share > 1) place = {2, 0};
        }
        places[i] = place;
    }
}

void CCurveChannel::Deform(Vector3* vertices, int count, const Vector3& origin) {
    if (!owner || size_t(count) != places.size() || !owner->IsBendingOn()) return;
    const float value = GetValue();
    if (value <= 0) return;

    const std::array<JointPoint, 6> joints = FindJointPoints();
    if (!std::ranges::equal(joints, bonesOfPlaces, {}, &JointPoint::point)) RecalcWeights();
    std::array<Vector3, 6> points;
    std::array<Vector3d, 6> controls;
    for (size_t i = 0; i < joints.size(); ++i) {
        points[i] = MatrixTransformPoint(joints[i].point, joints[i].part->displayMatrix);
        controls[i] = Wide(points[i]);
    }
    const CPathCurve path(controls, CPathCurve::kOpen);

    // From the straight bone to the path: to the point as far along it, and into its direction there.
    auto motionsOf = [&](int bone) {
        const actor* part = bone == 1 ? joints[1].part : bone == 3 ? joints[4].part : owner;
        const Vector3 direction = points[bone + 1] - points[bone];
        return MakeMotionTable<32>([&, bone, part, direction](float share) {
            const Vector3 from = points[bone] + direction * share, to = Narrow(path.EvaluateSegment(bone, share));
            Matrix4 away, turn, back;
            MatrixTranslation(-from.x, -from.y, -from.z, away);
            MatrixRotationBetween(direction, Narrow(path.SegmentTangent(bone, share)), turn);
            MatrixTranslation(to.x, to.y, to.z, back);
            return Product({&part->displayMatrix, &away, &turn, &back, &owner->inverseDisplayMatrix});
        });
    };
    const std::array motions = {motionsOf(1), motionsOf(2), motionsOf(3)};
    for (int i = 0; i < count; ++i)
        vertices[i] += (motions[places[i].bone - 1].Move(vertices[i], places[i].share) - vertices[i]) * value;
}

// ---- A path as a prop ----

void curveProp::Reset() {
    prop::Reset();
    displayMode = kSilhouette;
    path = std::make_unique<CPathCurve>();
    for (const Vector3d& point :
         {Vector3d{-0.04, 0, -0.2}, {0, 0, 0}, {0.2, 0, 1}, {-0.2, 0, 2}, {0, 0, 3}, {0.04, 0, 3.2}})
        path->AddPoint(point);
    path->Resample(kPathSamples);
    worldPath = nullptr;
}

void curveProp::CreateCurvePropChannels() {
    AddPropChannels(this, kCurveChannels);
}

void curveProp::AddControlPoint(const Vector3& point) {
    if (!path) path = std::make_unique<CPathCurve>();
    path->AddPoint(Wide(point));
}

int curveProp::ControlPointCount() const {
    return path ? int(path->Controls().size()) : 0;
}

void curveProp::SetControlPoint(int index, const Vector3& point) {
    if (index >= 0 && index < ControlPointCount()) path->Controls()[index] = Wide(point);
}

bool curveProp::GetControlPoint(int index, Vector3* point) const {
    if (index < 0 || index >= ControlPointCount()) return false;
    *point = Narrow(path->Controls()[index]);
    return true;
}

void curveProp::ClearCurve() {
    path = nullptr;
}

CPathCurve* curveProp::WorldPath() {
    if (!path) return nullptr;
    worldPath = std::make_unique<CPathCurve>();
    for (const Vector3d& control : path->Controls())
        worldPath->AddPoint(Wide(MatrixTransformPoint(Narrow(control), displayMatrix)));
    worldPath->Resample(kPathSamples);
    return worldPath.get();
}

// A line along the path, and its control points.
void curveProp::BuildGeometry() {
    if (!path) return;
    path->Resample(kPathSamples);
    if (path->Samples().empty()) return;
    std::vector<Vector3> line, controls;
    for (const CPathCurve::Sample& sample : path->Samples()) line.push_back(Narrow(sample.point));
    for (const Vector3d& control : path->Controls()) controls.push_back(Narrow(control));

    GeomMeshPtr mesh(NewGeomMeshDefault());
    if (!mesh || !GeomAddPolyline(mesh.get(), line.data(), int(line.size()), kLineElement) ||
        !GeomAddPolyline(mesh.get(), controls.data(), int(controls.size()), kPointElement))
        return;
    SetGeometry(mesh.release());
}

int curveProp::Draw(const Matrix4& view) {
    if (!geometry) BuildGeometry();
    if (!geometry) return 0;
    return prop::Draw(view);
}
