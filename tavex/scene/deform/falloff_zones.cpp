#include "tavex/scene/deform/falloff_zones.h"

#include "tavex/scene/deform/prop_channels.h"
#include "tavex/scene/globals.h"
#include "tavex/scene/props/base_prop.h"
#include "tavex/scene/universe/universe.h"

CZoneProp::~CZoneProp() {
    if (onDestroyed) onDestroyed();
}

void CZoneProp::Reset() {
    prop::Reset();
    displayMode = kEdgesOnly;
    SetFlag(kActorCustomMaterial, true);
    SetFlag(kActorCastsShadow, false);
    ResetFalloffCurve();
    zoneGroups.clear();
    hasZoneGroups = clampFalloff = false;
}

void CZoneProp::ResetFalloffCurve() {
    falloffCurve.Reset();
    falloffCurve.AddKey(0, 1, false);
    falloffCurve.AddKey(0.2f, 0.93f, false);
    falloffCurve.AddKey(0.8f, 0.07f, false);
    falloffCurve.AddKey(1, 0);
}

float CZoneProp::FalloffAt(float distance) const {
    if (distance > 1) return 0;
    const float weight = falloffCurve.Evaluate(std::max(distance, 0.0f));
    return clampFalloff ? std::clamp(weight, 0.0f, 1.0f) : weight;
}

void CZoneProp::ZoneGroupMask(const actor* target, float* weights, int count) const {
    const GeomMesh* mesh = target ? target->geometry : nullptr;
    if (!mesh || zoneGroups.empty() || count < mesh->numbVerts) return;
    std::fill_n(weights, count, 0.0f);
    for (const std::string& name : zoneGroups) {
        const int slot = GeomFindGroup(mesh, name.c_str());
        for (int i = 0; slot >= 0 && i < mesh->numbElems; ++i) {
            if (!mesh->IsInGroup(i, slot)) continue;
            for (int32_t vertex : mesh->Corners(mesh->elems[i])) weights[vertex] = 1;
        }
    }
}

// ---- Two balls ----

void spheres2ZoneProp::BuildGeometry() {
    if (LoadProgramGeometry(this, "props:ball.obj")) SetEndPoint({0, 0.1f, 0});
}

int spheres2ZoneProp::Draw(const Matrix4& view) {
    if (!geometry) BuildGeometry();
    if (!geometry) return 0;
    return CZoneProp::Draw(view);
}
