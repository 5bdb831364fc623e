#include "tavex/scene/deform/magnet.h"

#include "tavex/scene/deform/falloff_zones.h"
#include "tavex/scene/deform/motion_table.h"
#include "tavex/scene/deform/prop_channels.h"
#include "tavex/scene/geometry/mesh_measures.h"
#include "tavex/scene/globals.h"
#include "tavex/scene/object_factory.h"
#include "tavex/scene/props/base_prop.h"
#include "tavex/scene/universe/lookups.h"
#include "tavex/scene/universe/universe.h"

namespace {

constexpr double kNoEffect = 0.00001;

template <typename T>
void Add(std::vector<ObjectRef<T>>& list, T* object) {
    std::erase(list, nullptr);
    if (std::ranges::find(list, object) == list.end()) list.emplace_back(object);
}

// The share of a matrix: the identity for 0, the matrix itself for 1.
Matrix4 Share(const Matrix4& matrix, float share) {
    Matrix4 result;
    for (int i = 0; i < 16; ++i) result[i] += share * (matrix[i] - result[i]);
    return result;
}

}  // namespace

// ---- What all deformers share ----

CDeformerProp::~CDeformerProp() {
    const std::vector<ObjectRef<deformerPropChan>> channelsToEnd = std::move(targetChannels);
    for (deformerPropChan* channel : channelsToEnd)
        if (channel) channel->owner->ChannelRemoved(channel);
}

void CDeformerProp::Reset() {
    prop::Reset();
    SetIncludeInDepthCue(false);
    dynamicsLock = true;
    SetFlag(kActorCustomMaterial, true);
    SetFlag(kActorCastsShadow, false);
    base = lastTarget = nullptr;
    zones.clear();
    targetChannels.clear();
}

deformerPropChan* CDeformerProp::TargetChannel(actor* target) {
    lastTarget = target;
    for (deformerPropChan* channel : targetChannels)
        if (channel && channel->owner == target) return channel;

    auto* channel = NewObject<deformerPropChan>(kDeformerPropChannel, scene);
    channel->Init(FreeChannelName(*target, internalName), 1, kDeformerPropChanId, target, 0);
    channel->SetDisplayName(displayName);
    channel->SetDeformer(this);
    target->AddChannel(channel);
    for (CZoneProp* zone : zones)
        if (zone) channel->AddZone(zone, 1);
    return channel;
}

void CDeformerProp::AddTargetChannel(deformerPropChan* channel) {
    Add(targetChannels, channel);
    AddDependent(channel);
    AddDependent(channel->owner);
}

void CDeformerProp::RemoveTargetChannel(deformerPropChan* channel) {
    std::erase(targetChannels, channel);
    DropDependent(channel);
    if (channel->deformer == this) channel->deformer = nullptr;
}

void CDeformerProp::AddZone(CZoneProp* zone) {
    Add(zones, zone);
    zone->AddDependent(this);
    for (deformerPropChan* channel : targetChannels)
        if (channel) channel->AddZone(zone, 1);
}

void CDeformerProp::RemoveZone(CZoneProp* zone) {
    std::erase(zones, zone);
    zone->DropDependent(this);
    for (deformerPropChan* channel : targetChannels)
        if (channel) channel->RemoveZone(zone);
}

bool CDeformerProp::InvolvesActor() const {
    const actor* current = scene ? scene->currentActor.Get() : nullptr;
    if (!current) return false;
    return current == this || current == base || std::ranges::find(zones, current) != zones.end() ||
           std::ranges::any_of(targetChannels, [=](deformerPropChan* c) { return c && c->owner == current; });
}

int CDeformerProp::Draw(const Matrix4& view) {
    if (!geometry) BuildGeometry();
    if (!geometry) return 0;
    return prop::Draw(view);
}

// ---- The magnet ----

void magnetDeformerProp::Reset() {
    CDeformerProp::Reset();
    transformPerVertex = true;
}

void magnetDeformerProp::BuildGeometry() {
    if (!LoadProgramGeometry(this, "deform:magnet.obj")) return;
    SetEndPoint({0, 0.9f, 0});
    SetPropMaterial(this, "magnet1", {0.764965f, 0.135012f, 0.166598f}, {0.112627f, 0.105592f, 0.114382f});
    SetPropMaterial(this, "magnet2", {0.695796f, 0.575662f, 0.524193f}, {0.069993f, 0.067201f, 0.072785f});
}

void magnetDeformerProp::DeformVertices(Vector3* vertices, int count, float value, const Vector3& origin,
                                        const float* weights, actor* target, const Vector3* normals) {
    if (!base || !target || std::abs(double(value)) < kNoEffect) return;
    if (!transformPerVertex) {
        // All targets get the same motion, as the part sees it that carries the base.
        Matrix4 motion = Product({&base->inverseDisplayMatrix, &displayMatrix});
        if (const actor* carrier = base->parent)
            motion = Product({&carrier->displayMatrix, &motion, &carrier->inverseDisplayMatrix});
        for (int i = 0; i < count; ++i)
            if (weights[i] != 0) vertices[i] += (MatrixTransformPoint(vertices[i], motion) - vertices[i]) * weights[i];
        return;
    }

    // A vertex with half the weight gets half of every turn and move of the magnet.
    const Matrix4 toBase = Product({&target->displayMatrix, &base->inverseDisplayMatrix});
    const auto motions = MakeMotionTable<128>([&](float share) {
        localMatrix = scaleMatrix = Matrix4();
        channels.ForEach([=](CChannel* channel) { channel->Apply(share); });
        Matrix4 own = Product({&scaleMatrix, &localMatrix});
        if (parent && parent != base) {
            const Matrix4 parentShare = Share(parent->worldMatrix, share);
            const Matrix4 baseShare = Share(base->inverseDisplayMatrix, share);
            own = Product({&own, &parentShare, &baseShare});
        }
        return Product({&toBase, &own, &base->displayMatrix, &target->inverseDisplayMatrix});
    });
    for (int i = 0; i < count; ++i)
        if (weights[i] != 0) vertices[i] += (motions.Move(vertices[i], weights[i]) - vertices[i]) * value;
    UpdateLocalMatrix();
}

// ---- The channel on the target ----

void deformerPropChan::Init(std::string_view name, int newGroup, int newChannelId, actor* newOwner, int newFlags) {
    CChannel::Init(name, newGroup, newChannelId, newOwner, newFlags);
    SetForGood(1);
    SetTrackingScale(0.005f);
}

void deformerPropChan::SetDeformer(CDeformerProp* newDeformer) {
    if (deformer && deformer != newDeformer) deformer->RemoveTargetChannel(this);
    deformer = newDeformer;
    if (deformer) deformer->AddTargetChannel(this);
}

void deformerPropChan::AddZone(CZoneProp* zone, int mode) {
    if (std::ranges::find(zones, zone, [](const ZoneRecord& record) { return record.zone.Get(); }) != zones.end())
        return;
    zones.push_back({.zone = ObjectRef<CZoneProp>(zone), .mode = mode});
    zone->AddDependent(this);
}

void deformerPropChan::RemoveZone(CZoneProp* zone) {
    std::erase_if(zones, [=](const ZoneRecord& record) { return record.zone == zone; });
    zone->DropDependent(this);
}

void deformerPropChan::SetTransformPerVertex(bool on) {
    transformPerVertex = on;
    SetZoneGeometry(owner ? owner->geometry : nullptr);
}

void deformerPropChan::SetZoneGeometry(GeomMesh* mesh) {
    vertexNormals.clear();
    if (!transformPerVertex || !mesh) return;
    std::vector<Vector3> elementNormals(mesh->numbElems);
    vertexNormals.resize(mesh->numbVerts);
    GeomElementNormals(mesh, elementNormals.data());
    GeomVertexNormals(mesh, elementNormals.data(), vertexNormals.data());
}

// The largest weight counts where zones overlap. Without a zone the whole target takes part.
void deformerPropChan::UpdateZoneWeights(GeomMesh* mesh) {
    const size_t count = mesh ? size_t(mesh->numbVerts) : 0;
    std::erase_if(zones, [](const ZoneRecord& record) { return !record.zone; });
    combinedWeights.assign(count, 1);
    if (count == 0 || zones.empty()) return;
    zones.front().zone->ZoneWeights(mesh->verts, int(count), combinedWeights.data(), owner);
    for (const ZoneRecord& record : std::span(zones).subspan(1)) {
        zoneWeights.assign(count, 1);
        record.zone->ZoneWeights(mesh->verts, int(count), zoneWeights.data(), owner);
        for (size_t i = 0; i < count; ++i) combinedWeights[i] = std::max(combinedWeights[i], zoneWeights[i]);
    }
}

void deformerPropChan::Deform(Vector3* vertices, int count, const Vector3& origin) {
    if (!deformer || !owner || !owner->geometry || count != owner->geometry->numbVerts || !owner->HasFlag(kActorBend))
        return;
    const float value = GetValue();
    if (std::abs(double(value)) < kNoEffect) return;
    if (deformer->NeedsNormals() && vertexNormals.empty()) SetTransformPerVertex(true);
    UpdateZoneWeights(owner->geometry);
    deformer->DeformVertices(vertices, count, value, origin, combinedWeights.data(), owner,
                             vertexNormals.empty() ? nullptr : vertexNormals.data());
}
