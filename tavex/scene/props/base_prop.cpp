#include "tavex/scene/props/base_prop.h"

#include "tavex/scene/channels/channel.h"
#include "tavex/scene/deform/magnet.h"
#include "tavex/scene/deform/prop_channels.h"
#include "tavex/scene/globals.h"
#include "tavex/scene/universe/universe.h"

void baseProp::Reset() {
    prop::Reset();
    SetIncludeInDepthCue(false);
    dynamicsLock = true;
    deformer = nullptr;
    SetFlag(kActorCastsShadow, false);
}

void baseProp::LoadBaseGeometry() {
    if (!LoadProgramGeometry(this, "deform:base.obj")) return;
    SetEndPoint({0, 0.1f, 0});
    SetPropMaterial(this, "base", {0.819989f, 0.792615f, 0}, {0.339971f, 0.305959f, 0});
}

// The standard set without the scales of single axes.
void baseProp::CreateChannels() {
    CreateStandardChannels();
    for (const int id : {kScaleXId, kScaleYId, kScaleZId}) {
        if (CChannel* channel = FindChannelById(id)) ChannelRemoved(channel);
    }
}

void FitToParent(actor* object, float size, const Vector3& place) {
    const struct {
        int id;
        float value;
    } values[] = {{kScaleId, size}, {kTranslateXId, place.x}, {kTranslateYId, place.y}, {kTranslateZId, place.z}};
    for (const auto& [id, value] : values) object->SetForGood(id, value);
    object->RotationTrack();
}

float LargestExtent(const actor* object) {
    const Vector3 extent = object->boundsMax - object->boundsMin;
    return std::max({extent.x, extent.y, extent.z});
}

void baseProp::FitToParent() {
    if (!parent) return;
    const Vector3 centre = (parent->boundsMin + parent->boundsMax) * 0.5f;
    ::FitToParent(this, 1.6f * LargestExtent(parent), {centre.x, parent->boundsMin.y, centre.z});
}

int baseProp::Draw(const Matrix4& view) {
    if (!geometry) LoadBaseGeometry();
    return !geometry ? 0 : prop::Draw(view);
}
