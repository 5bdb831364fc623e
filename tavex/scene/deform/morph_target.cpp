#include "tavex/scene/deform/morph_target.h"

#include "tavex/scene/actor/actor.h"

namespace {

constexpr float kSmallestDelta = 1e-6f;

bool Differs(const Vector3& offset) {
    return std::abs(offset.x) >= kSmallestDelta || std::abs(offset.y) >= kSmallestDelta ||
           std::abs(offset.z) >= kSmallestDelta;
}

}  // namespace

void targetGeom::Setup(std::string_view name, int group, int channelId, actor* owner, int flags,
                       const GeomMesh* target) {
    Init(name, group, channelId, owner, flags | kForceLimits);
    deltas.clear();
    numbDeltas = 0;
    if (target) SetTargetGeometry(target);
}

bool targetGeom::SetTargetGeometry(const GeomMesh* target) {
    if (!target) {
        deltas.clear();
        numbDeltas = 0;
        return false;
    }
    const GeomMesh* base = owner ? owner->geometry : nullptr;
    if (!base || target->numbVerts != base->numbVerts) return false;

    SetHidden(false);
    numbDeltas = target->numbVerts;
    deltas.clear();
    for (int i = 0; i < numbDeltas; ++i) {
        const Vector3 offset = target->verts[i] - base->verts[i];
        if (Differs(offset)) deltas.push_back({i, offset});
    }
    return true;
}

void targetGeom::FitDial() {
    float largest = 0;
    for (const Delta& delta : deltas)
        for (int axis = 0; axis < 3; ++axis) largest = std::max(largest, std::abs(delta.offset[axis]));
    const float step = largest > 0 ? 0.00005f / largest : 0.02f;
    SetTrackingScale(step);
    SetSensitivity(step);
}

void targetGeom::SetValue(float value) {
    flags |= kForceLimits;
    CChannel::SetValue(value);
}

void targetGeom::SetZoneGeometry(GeomMesh* mesh) {
    SetHidden(!mesh || mesh->numbVerts != numbDeltas);
}

void targetGeom::Deform(Vector3* vertices, int count, const Vector3& origin) {
    flags |= kForceLimits;
    if (count != numbDeltas || deltas.empty()) return;
    const float value = GetValue();
    if (value == 0) return;
    for (const Delta& delta : deltas)
        if (uint32_t(delta.vertex) < uint32_t(count)) vertices[delta.vertex] += delta.offset * value;
}
