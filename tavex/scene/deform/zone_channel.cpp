#include "tavex/scene/deform/zone_channel.h"

#include "tavex/base/vectors_and_matrices.h"
#include "tavex/scene/actor/actor.h"

ZoneSphere::ZoneSphere(float radius) {
    MatrixScale(radius, radius, radius, matrix);
    MatrixScale(1 / radius, 1 / radius, 1 / radius, inverse);
}

void ZoneSphere::Set(const Matrix4& newMatrix) {
    matrix = newMatrix;
    MatrixInvert(matrix, inverse);
}

CZoneChannel::CZoneChannel(ObjectTypeCode typeCode, CSceneListener* listener) : CChannel(typeCode, listener) {}

void CZoneChannel::ZoneSetup(actor* newOtherActor, std::string_view name, int group, int channelId, actor* owner,
                             int flags) {
    Init(name, group, channelId, owner, flags);
    otherActor = newOtherActor;
    matrixActor = nullptr;
    innerSphere = ZoneSphere(0.15f);
    outerSphere = ZoneSphere(0.2f);
    nullZoneSphere = ZoneSphere(0.1f);
    hasSphereMats = hasNullZoneSphere = false;
}

void CZoneChannel::SetSphereMatrices(const Matrix4& inner, const Matrix4& outer, bool on) {
    innerSphere.Set(inner);
    outerSphere.Set(outer);
    hasSphereMats = on;
}

void CZoneChannel::SetNullZoneSphere(const Matrix4& matrix, bool on) {
    nullZoneSphere.Set(matrix);
    hasNullZoneSphere = on;
}

void CZoneChannel::CopyFrom(const CChannel* source) {
    CChannel::CopyFrom(source);
    if (!source->IsKindOf(kAnyZoneChannel)) return;
    const auto* zone = static_cast<const CZoneChannel*>(source);
    otherActor = zone->otherActor;
    matrixActor = zone->matrixActor;
    center = zone->center;
    innerSphere = zone->innerSphere;
    outerSphere = zone->outerSphere;
    nullZoneSphere = zone->nullZoneSphere;
    hasSphereMats = zone->hasSphereMats;
    hasNullZoneSphere = zone->hasNullZoneSphere;
}

// The weights are made for the new owner's mesh.
CChannel* CZoneChannel::Clone(actor* newOwner) {
    CChannel* copy = CChannel::Clone(newOwner);
    if (copy) copy->SetZoneGeometry(newOwner->geometry);
    return copy;
}

bool CZoneChannel::IsTerminalPart() const {
    for (const char* name : {"hip", "head", "lHand", "rHand"})
        if (owner->HasBaseName(name)) return true;
    return !owner->children.Find([](const actor* child) {
        return !child->IsKindOf(kAnyProp) && !child->IsKindOf(kCameraType) && !child->IsKindOf(kLightType);
    });
}

float CZoneChannel::SphereFactor(const Vector3& vertex, float fallback) const {
    const Vector3 inInner = MatrixTransformPoint(vertex, innerSphere.inverse);
    if (Length(inInner) < 1) return 1;
    const Vector3 inOuter = MatrixTransformPoint(vertex, outerSphere.inverse);
    if (Length(inOuter) >= 1) return 0;

    // Between the two, by the place on the ray from one surface to the other.
    const Vector3 start = MatrixTransformPoint(Normalized(inInner), innerSphere.matrix);
    const auto exit = RayUnitSphereExit(MatrixTransformPoint(start, outerSphere.inverse), inOuter);
    if (!exit) return fallback;
    const Vector3 end = MatrixTransformPoint(*exit, outerSphere.matrix);
    const float width = Length(end - start);
    return width > 0 ? std::min(Length(end - vertex) / width, 1.0f) : 0;
}

bool CZoneChannel::IsInNullZone(const Vector3& vertex) const {
    return hasNullZoneSphere && Length(MatrixTransformPoint(vertex, nullZoneSphere.inverse)) < 1;
}

std::optional<Vector3> RayUnitSphereExit(const Vector3& inside, const Vector3& through) {
    const Vector3 direction = through - inside;
    const float a = Dot(direction, direction), b = Dot(inside, direction), c = Dot(inside, inside) - 1;
    const float discriminant = b * b - a * c;
    if (a == 0 || discriminant < 0) return {};
    const float t = (std::sqrt(discriminant) - b) / a;
    if (!(t >= 0)) return {};
    return inside + direction * t;
}
