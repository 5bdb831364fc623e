#include "tavex/scene/deform/smooth_scale.h"

#include "tavex/base/vectors_and_matrices.h"
#include "tavex/scene/actor/actor.h"
#include "tavex/scene/figure/body_parts.h"
#include "tavex/scene/globals.h"

namespace {

constexpr float kSmallestFactor = 0.002f;  // its reciprocal stays usable

bool IsAbove(const actor* upper, const actor* lower) {
    const actor* parent = lower->parent;
    return upper == parent || upper == lower->nonInkyParent || (parent && upper == parent->parent);
}

// How an actor scales itself, along its own axes about its joint.
struct OwnScale {
    explicit OwnScale(const actor& object) : object(object), isOriented(object.HasFlag(kActorOriented)) {
        Matrix4 scale = object.scaleMatrix;
        if (isOriented) {
            MatrixMultiply(object.inverseOrientationMatrix, scale, scale);
            MatrixMultiply(scale, object.orientationMatrix, scale);
        }
        factors = {scale[0], scale[5], scale[10]};
        for (int axis = 0; axis < 3; ++axis)
            if (std::abs(factors[axis]) < kSmallestFactor) factors[axis] = kSmallestFactor;
    }

    Vector3 Apply(Vector3 point, const Vector3& byAxis) const {
        if (isOriented) point = MatrixTransformPoint(point, object.orientationMatrix);
        for (int axis = 0; axis < 3; ++axis)
            point[axis] = object.origin[axis] + (point[axis] - object.origin[axis]) * byAxis[axis];
        return isOriented ? MatrixTransformPoint(point, object.inverseOrientationMatrix) : point;
    }

    void MultiplyBy(const Vector3& size) {
        for (int axis = 0; axis < 3; ++axis) factors[axis] *= size[axis];
    }

    const actor& object;
    bool isOriented;
    Vector3 factors;
};

Vector3 SizeWhereHeld(const actor& part) {
    const actor* const held = HeldPartWith(part);
    return held ? SizeOfHolder(*held) : Vector3{1, 1, 1};
}

Vector3 Blend(const Vector3& from, float share) {
    return {from.x + (1 - from.x) * share, from.y + (1 - from.y) * share, from.z + (1 - from.z) * share};
}

}  // namespace

CSmoothScaleChannel::CSmoothScaleChannel(ObjectTypeCode typeCode, CSceneListener* listener)
    : CZoneChannel(typeCode, listener) {}

void CSmoothScaleChannel::Setup(actor* newOtherActor, std::string_view name, int group, int channelId, actor* owner,
                                int flags, GeomMesh* mesh, const Vector3* newCenter, int newAxis, float limit1,
                                float limit2, float limit3, float limit4) {
    ZoneSetup(newOtherActor, name, group, channelId, owner, flags);
    axis = newAxis;
    SetLimits(limit1, limit2, limit3, limit4);
    preScale = false;
    if (newCenter) center = *newCenter;
    if (mesh && newCenter) CalcWeights(mesh);
}

void CSmoothScaleChannel::SetZoneGeometry(GeomMesh* mesh) {
    weights.clear();
    if (mesh) CalcWeights(mesh);
}

void CSmoothScaleChannel::RecalcWeights() {
    if (owner && owner->geometry) CalcWeights(owner->geometry);
}

// The part that is scaled: a prop, such as a sleeve, goes with the part it hangs on.
actor* CSmoothScaleChannel::ScaledPart() const {
    return owner->IsKindOf(kAnyProp) && owner->parent ? owner->parent.Get() : owner;
}

Matrix4 CSmoothScaleChannel::PlaceInScaledPart() const {
    Matrix4 place;
    const actor* part = ScaledPart();
    if (part != owner) MatrixMultiply(owner->displayMatrix, part->inverseDisplayMatrix, place);
    return place;
}

const actor* CSmoothScaleChannel::UpperPart() const {
    const actor* part = ScaledPart();
    return IsAbove(part, otherActor) ? part : otherActor.Get();
}

void CSmoothScaleChannel::CalcWeights(GeomMesh* mesh) {
    if (!otherActor || !mesh) return;
    const actor* frame = weightedBy = UpperPart();
    weightedPlace = PlaceInScaledPart();
    std::vector<Vector3> vertices(mesh->verts, mesh->verts + mesh->numbVerts);
    MatrixTransformPoints(vertices.data(), vertices.data(), mesh->numbVerts, weightedPlace);

    weights.resize(vertices.size());
    for (size_t i = 0; i < vertices.size(); ++i) {
        const bool isOriented = frame->HasFlag(kActorOriented);
        const Vector3 along = isOriented ? MatrixTransformPoint(vertices[i], frame->orientationMatrix) : vertices[i];
        weights[i] = ZoneWeight(along[axis], vertices[i]);
    }
}

// 1 keeps the part's own scale, 0 takes the neighbour's.
float CSmoothScaleChannel::ZoneWeight(float coordinate, const Vector3& vertex) const {
    const auto [low, full, fullEnd, high] = limits;
    float weight = 1;
    if (coordinate < low || coordinate > high) {
        weight = 0;
    } else if (coordinate < full) {
        weight = (coordinate - low) / (full - low);
    } else if (coordinate > fullEnd) {
        weight = (coordinate - high) / (fullEnd - high);
    }
    if (hasSphereMats) {
        const float inSpheres = SphereFactor(vertex, weight);
        weight = IsFlipped() ? weight * (1 - inSpheres) : weight + inSpheres * (1 - weight);
    }
    return IsInNullZone(vertex) ? 0 : weight;
}

void CSmoothScaleChannel::Deform(Vector3* vertices, int count, const Vector3& origin) {
    if (!owner || !otherActor || !owner->IsBendingOn() || size_t(count) != weights.size()) return;
    const actor* part = ScaledPart();
    if (UpperPart() != weightedBy || (part != owner && PlaceInScaledPart() != weightedPlace))
        CalcWeights(owner->geometry);

    // What holds a hand or foot may be small: the dials make up for that, and are no difference to the arm.
    OwnScale own(*part), neighbour(*otherActor);
    const Vector3 kWhole = {1, 1, 1}, size = SizeWhereHeld(*part), otherSize = SizeWhereHeld(*otherActor);
    if (own.factors == kWhole && neighbour.factors == kWhole && size == otherSize) return;
    own.MultiplyBy(size);
    neighbour.MultiplyBy(otherSize);
    const auto reciprocal = [](const Vector3& v) { return Vector3{1 / v.x, 1 / v.y, 1 / v.z}; };
    const Vector3 undone = reciprocal(own.factors), back = reciprocal(size);
    const bool isHeld = size != kWhole;

    // The scale of the upper one also moves the joint of the lower one.
    Vector3 shift;
    if (IsAbove(part, otherActor)) {
        shift = own.Apply(otherActor->origin, own.factors) - otherActor->origin;
    } else if (IsAbove(otherActor, part)) {
        shift = part->origin - neighbour.Apply(part->origin, neighbour.factors);
    }

    if (preScale) MatrixTransformPoints(vertices, vertices, count, part->scaleMatrix);
    for (int i = 0; i < count; ++i) {
        const float weight = weights[i];
        if (weight == 1) continue;
        vertices[i] = own.Apply(vertices[i], Blend(undone, weight));
        if (isHeld) vertices[i] = own.Apply(vertices[i], size);
        vertices[i] = neighbour.Apply(vertices[i], Blend(neighbour.factors, weight));
        vertices[i] += shift * (1 - weight);
        if (isHeld) vertices[i] = own.Apply(vertices[i], back);
    }
}

void CSmoothScaleChannel::CopyFrom(const CChannel* source) {
    CZoneChannel::CopyFrom(source);
    if (!source->IsKindOf(kAnySmoothScaleChannel)) return;
    const auto* scale = static_cast<const CSmoothScaleChannel*>(source);
    axis = scale->axis;
    limits = scale->limits;
    preScale = scale->preScale;
}

void CPreviewZoneChannel::Setup(actor* newOtherActor, std::string_view name, int group, int channelId, actor* owner,
                                int flags) {
    ZoneSetup(newOtherActor, name, group, channelId, owner, flags);
    startPoint = owner->origin0;
    endPoint = owner->endPoint0;
}
