// Content that the program makes itself: lights, deformers, props from groups and meshes, morph dials.

#include "tavex/base/random_numbers.h"
#include "tavex/base/resource_ids.h"
#include "tavex/base/text_lines_and_paths.h"
#include "tavex/base/vectors_and_matrices.h"
#include "tavex/fileformat/internal_names.h"
#include "tavex/scene/actor/prop.h"
#include "tavex/scene/channels/value_operations.h"
#include "tavex/scene/deform/curve.h"
#include "tavex/scene/deform/falloff_zones.h"
#include "tavex/scene/deform/prop_channels.h"
#include "tavex/scene/deform/wave.h"
#include "tavex/scene/geometry/mesh_editing.h"
#include "tavex/scene/geometry/mesh_measures.h"
#include "tavex/scene/globals.h"
#include "tavex/scene/object_factory.h"
#include "tavex/scene/props/base_prop.h"
#include "tavex/scene/props/camera.h"
#include "tavex/scene/props/light.h"
#include "tavex/scene/props/sphere_handles.h"
#include "tavex/scene/scene_listener.h"
#include "tavex/scene/universe/lookups.h"
#include "tavex/scene/universe/universe.h"

constexpr int16_t kCameraNameTexts = 1025, kShadowCameraItem = 18;
constexpr int16_t kCurveNameItem = 1;
constexpr float kFine = 0.004f;  // tracking scale

// ---- Lights ----

void light::MakeDepthCamera() {
    auto* shadowCamera = NewObject<camera>(kCameraType, scene, listener);
    shadowCamera->Init(2, 2);
    shadowCamera->dynamicsLock = true;
    shadowCamera->SetInternalName("SHADOW_CAM_LITE 4");
    shadowCamera->SetDisplayName(GetIndexedString(kCameraNameTexts, kShadowCameraItem));
    shadowCamera->SetEndPoint({0, 1, 0});
    shadowCamera->SetVisible(false);
    shadowCamera->SetIncludeInDepthCue(false);
    shadowCamera->SetParent(this);
    shadowCamera->SetViewport(0, 1, 0, 1);
    shadowCamera->SetFlag(kActorHidden, true);
    const PropChannel framing[] = {
        {.type = kCamAutoScaleChannel, .id = kCamAutoScaleId, .name = "autoScale", .value = 1, .flags = kChannelHidden},
        {.type = kScaleChannel, .id = kScaleId, .name = "scale", .value = 1},
        {.type = kTranslateZChannel, .id = kTranslateZId, .name = "ztran", .value = -100, .flags = kChannelHidden},
        {.type = kCamAutoCenterXChannel, .id = kCamAutoCenterXId, .name = "autoX", .flags = kChannelHidden},
        {.type = kCamAutoCenterYChannel, .id = kCamAutoCenterYId, .name = "autoY", .flags = kChannelHidden},
        {.type = kTranslateXChannel, .id = kTranslateXId, .name = "xtran"},
        {.type = kTranslateYChannel, .id = kTranslateYId, .name = "ytran"},
    };
    AddPropChannels(shadowCamera, framing);
    for (const PropChannel& row : framing) {
        CChannel* channel = shadowCamera->FindChannelById(row.id);
        channel->SetTrackingScale(kFine);
        channel->SetSensitivity(kFine);
    }
    shadowCamera->SetCameraModel(CameraModel::Depth);
    scene->AddActor(shadowCamera, true);
    SetDepthCamera(shadowCamera);
}

// A spot light of some warm or cool colour, somewhere above on one side.
void CUniverse::BuildDefaultLights() {
    auto* lamp = NewObject<light>(kLightType, this, listener);
    lamp->Reset();
    AddActorBeforeLightsAndCameras(lamp, true);
    lamp->dynamicsLock = true;
    lamp->SetInternalName("spotLight 1");
    lamp->SetDisplayName(DisplayPartName("LIGHT1"));
    lamp->SetEndPoint({0, 0, 0.07f});
    lamp->SetVisible(true);
    lamp->SetIncludeInDepthCue(true);
    lamp->CreateRotateChannels("xyz", "", DisplayPartName("xrot").c_str(), DisplayPartName("yrot").c_str(),
                               DisplayPartName("zrot").c_str());
    lamp->SetParentByName("UNIVERSE");
    lamp->SetChannelPairA(kRotateXId, kRotateYId);

    const auto random = [](double low, double high) { return float(RandomRange(low, high)); };
    const PropChannel colourAndPlace[] = {
        {.type = kKdRedChannel, .id = kKdRedId, .name = "KdRed", .value = random(0.5, 1)},
        {.type = kKdGreenChannel, .id = kKdGreenId, .name = "KdGreen", .value = random(0.5, 1)},
        {.type = kKdBlueChannel, .id = kKdBlueId, .name = "KdBlue", .value = random(0.5, 1)},
        {.type = kKdIntensityChannel, .id = kKdIntensityId, .name = "KdIntensity", .value = 1},
        {.type = kTranslateXChannel, .id = kTranslateXId, .name = "xtran", .value = random(-0.35, -0.1)},
        {.type = kTranslateYChannel, .id = kTranslateYId, .name = "ytran", .value = random(0.2, 0.5)},
        {.type = kTranslateZChannel, .id = kTranslateZId, .name = "ztran", .value = random(-0.2, 0.2)},
    };
    AddPropChannels(lamp, colourAndPlace);
    const struct {
        int id;
        const char* shown;
    } names[] = {
        {kKdRedId, "RED"},        {kKdGreenId, "GREEN"},    {kKdBlueId, "BLUE"},     {kKdIntensityId, "INTENSITY"},
        {kTranslateXId, "xtran"}, {kTranslateYId, "ytran"}, {kTranslateZId, "ztran"}};
    for (const auto& [id, shown] : names) {
        CChannel* channel = lamp->FindChannelById(id);
        channel->SetDisplayName(DisplayPartName(shown));
        channel->SetTrackingScale(kFine);
        channel->SetSensitivity(kFine);
        if (id <= kTranslateZId) channel->SetHidden(true);
    }
    lamp->SetForGood(kRotateXId, -42);
    lamp->SetForGood(kRotateYId, float(RandomRange(-120, -60)));
    lamp->SetForGood(kRotateZId, 0);
    lamp->UpdateTransforms();
    lamp->SetDoShadow(true);

    lamp->MakeDepthCamera();
    lamp->SetLightType(kSpotLight);
    lamp->depthCamera->UpdateTransforms();
    sceneFlags |= kActorAdded;
}

// ---- Deformers ----

void CUniverse::AddDeformer(actor* target, std::string_view word, ObjectTypeCode deformerKind,
                            ObjectTypeCode zoneKind) {
    if (!target) return;

    const auto place = [&](actor* object, const char* name, actor* parent) {
        const std::string stored = std::string(word) + " " + name;
        object->SetInternalName(target->figure ? stored + ":" + std::to_string(target->figure->number) : stored);
        object->SetParent(parent);
        target->figure ? target->figure->AddActor(object) : AddActor(object, true);
        object->SetDisplayName(std::string(word == "Mag" ? "Magnet" : word) + (*name == ' ' ? "" : " ") + name);
    };

    CDeformerProp* deformer = nullptr;
    if (deformerKind == kMagnetPropType) {
        auto* base = NewObject<baseProp>(kBasePropType, this);
        base->Reset();
        base->LoadBaseGeometry();
        base->CreateChannels();
        place(base, "Base 1", target);
        base->FitToParent();
        base->UpdateTransforms();

        deformer = NewObject<magnetDeformerProp>(kMagnetPropType, this);
        deformer->Reset();
        deformer->CreateStandardChannels();
        place(deformer, " 1", base);
        deformer->base = base;
        base->deformer = deformer;
        base->AddDependent(deformer);
    } else if (deformerKind == kWavePropType) {
        auto* wave = NewObject<waveDeformerProp>(kWavePropType, this);
        wave->Reset();
        wave->CreateWaveChannels();
        place(wave, " 1", target);
        wave->FitToParent();
        deformer = wave;
    } else {
        return;
    }
    deformer->UpdateTransforms();

    if (zoneKind == kSphereZonePropType) {
        auto* zone = NewObject<sphereZoneProp>(kSphereZonePropType, this);
        zone->Reset();
        zone->BuildGeometry();
        zone->CreateStandardChannels();
        place(zone, "Zone 1", target);
        zone->FitToParent();
        zone->UpdateTransforms();
        deformer->AddZone(zone);
    }
    deformer->TargetChannel(target);
    SelectActor(deformer);
    Notify(cmdSceneChanged);
}

bool CUniverse::ShowDeformers(DeformerDisplay mode) {
    deformerDisplay = mode;
    bool changed = false;
    const auto show = [&](actor* object, bool on) {
        if (!object || object->HasFlag(kActorOff) != on) return;
        object->SetVisible(on);
        changed = true;
    };
    const auto current = CollectCurrentActors();
    for (actor* object : *current) {
        if (!object->IsKindOf(kAnyDeformerProp)) continue;
        const auto* deformer = static_cast<CDeformerProp*>(object);
        const bool on =
            mode == DeformerDisplay::Shown || (mode == DeformerDisplay::CurrentOnly && deformer->InvolvesActor());
        show(object, on);
        show(deformer->base, on);
        for (CZoneProp* zone : deformer->zones) show(zone, on);
    }
    return changed && mode == DeformerDisplay::CurrentOnly;
}

actor* CUniverse::CreateCurveProp() {
    auto* curve = NewObject<curveProp>(kCurvePropType, this, listener);
    curve->Reset();
    curve->SetDisplayName(GetIndexedString(kWalkTexts, kCurveNameItem));
    curve->CreateCurvePropChannels();
    curve->dynamicsLock = true;
    curve->SetIncludeInDepthCue(false);
    curve->SetParentByName("UNIVERSE");
    curve->SetEndPoint({0, 0, 1});
    curve->SetVisible(true);
    AddActor(curve, true);
    curve->UpdateTransforms();

    // Once under the body and back: so it stands where the figure does.
    if (actor* body = FindActor("BODY")) {
        curve->SetParent(body);
        if (rootActor) curve->SetParent(rootActor, {.keepsPlace = true});
    }
    curve->SetStatic(true);
    SelectActor(curve);
    Notify(cmdEvaluateRedraw);
    return curve;
}

// ---- Props from meshes ----

int CUniverse::SelectGroup(actor* object) {
    if (!object || !object->geometry) return -1;

    const GeomMesh* mesh = object->geometry;
    group.picked = true;
    group.owner = object;
    if (!group.name[0] || GeomFindGroup(mesh, group.name) < 0) {
        const std::span names(mesh->groupNames, size_t(mesh->groupCapacity));
        const auto first = std::ranges::find_if(names, [](const GeomGroupName& name) { return name.text[0] != 0; });
        group.name[0] = 0;
        group.word = 0;
        group.bit = 0;
        if (first == names.end()) return 1;
        std::copy_n(first->text, sizeof group.name, group.name);
    }
    int word = 0;
    group.bit = GeomFindGroupBit(mesh, group.name, &word);
    group.word = word;
    return 0;
}

namespace {

// Where a drag takes hold: on top, or at the far edge of something flat.
Vector3 EndPointFor(const Vector3& minimum, const Vector3& maximum, const Vector3& centre) {
    if (maximum.y != minimum.y) return {centre.x, maximum.y, centre.z};
    const bool isDeep = maximum.z - minimum.z >= maximum.x - minimum.x;
    return isDeep ? Vector3{centre.x, minimum.y, maximum.z} : Vector3{maximum.x, minimum.y, centre.z};
}

prop* PlaceNewProp(CUniverse* scene, prop* object, GeomMesh* mesh, std::string_view name, bool showOrigin) {
    object->SetGeometry(mesh);
    Vector3 minimum, maximum, centre;
    GeomBounds(mesh, &minimum, &maximum, &centre);
    object->geometryCentre = centre;
    object->SetDisplayName(name);
    object->SetParentByName("UNIVERSE");
    object->SetVisible(true);
    object->SetGeometrySource(kGeomCustom);
    object->CreateTransformChannels();
    object->CreateOffsetChannels(centre);
    if (showOrigin) object->SetDisplayOrigin(true, false);
    object->SetEndPoint(EndPointFor(minimum, maximum, centre));
    object->dynamicsLock = true;
    object->UpdateTransforms();
    scene->AddActorFirst(object, true);
    scene->Notify(cmdActorsChanged);
    scene->SelectActor(object);
    scene->Notify(cmdEvaluateRedraw);
    return object;
}

prop* NewProp(CUniverse* scene) {
    auto* object = NewObject<prop>(kPropType, scene, scene->listener);
    object->Reset();
    return object;
}

}  // namespace

// The prop takes the shape that the actor shows, with its morphs and deformers.
actor* CUniverse::CreatePropFromGroup(std::string_view name) {
    actor* source = group.owner;
    if (!group.picked || !group.bit || !source || !source->geometry || !group.name[0]) return nullptr;

    GeomMesh* mesh = source->geometry;
    std::vector<Vector3> shape(mesh->verts, mesh->verts + mesh->numbVerts);
    const bool isPosed = source->savedVertices;  // everything has deformed it already
    for (CChannel* channel : source->channels) {
        if (!isPosed && (channel->IsKindOf(kDeformerPropChannel) || channel->IsKindOf(kTargetGeomChannel))) {
            channel->Deform(shape.data(), mesh->numbVerts, source->origin);
        }
    }
    GeomMesh* part = nullptr;
    {
        const Restoring deformed(mesh->verts, shape.data());
        part = GeomExtractGroup(mesh, group.name);
    }
    if (!part || !part->numbVerts) {
        DisposeGeomMesh(part);
        return nullptr;
    }
    prop* object = NewProp(this);
    const bool hasOwn = !source->figure || source->HasFlag(kActorCustomMaterial);
    for (GeomMaterial& entry : part->Materials()) {
        object->AddMaterial(&entry);
        MaterialRecord *look = nullptr, *preset = nullptr;
        hasOwn ? source->FindMaterial(entry.name, &look, &preset)
               : source->figure->FindMaterial(entry.name, &look, &preset);
        if (!look) continue;
        CopyMaterial(entry.material, *look);
        CopyMaterial(entry.presetMaterial, *look);
    }
    return PlaceNewProp(this, object, part, name, true);
}

actor* CUniverse::CreatePropFromGeometry(const GeomMesh* mesh, std::string_view name) {
    GeomMesh* copy = mesh ? CopyGeomMeshWithMaterials(mesh) : nullptr;
    if (!copy) return nullptr;

    prop* object = NewProp(this);
    for (GeomMaterial& entry : copy->Materials()) {
        if (entry.material) entry.material->next = std::exchange(object->materials, entry.material);
        if (entry.presetMaterial)
            entry.presetMaterial->next = std::exchange(object->presetMaterials, entry.presetMaterial);
    }
    return PlaceNewProp(this, object, copy, name, false);
}

// ---- Morphs ----

// With what other dials of this kind add. What one morph target gives to another comes along by itself.
static float ShareInMorph(CChannel& target) {
    float share = 0;
    {
        const Restoring raw(target.scene->rawValues, true);
        share = target.GetValue();
    }
    for (const auto& operation : target.valueOps)
        if (operation->source && operation->source->IsKindOf(kValueParmChannel)) share = operation->Apply(share);
    return share;
}

int CUniverse::CreateMorphDial(std::string_view name) {
    if (!currentFigure || !currentFigure->root) return 0;

    actor* owner = currentFigure->root;
    auto* dial = NewObject<CChannel>(kValueParmChannel, this);
    dial->Init(FreeChannelName(*owner, name), 1, kValueParmId, owner, 0);
    dial->SetForGood(0);
    dial->SetTrackingScale(0.004f);
    dial->SetSensitivity(0.004f);
    owner->PrependChannel(dial);

    int count = 0;
    const auto current = CollectCurrentActors();
    for (actor* object : *current) {
        for (CChannel* channel : object->channels) {
            if (!channel->IsKindOf(kTargetGeomChannel)) continue;
            const float share = ShareInMorph(*channel);
            if (std::abs(share) < 0.00001f) continue;
            auto operation = std::unique_ptr<CValueOp>(NewObject<CValueOp>(kValueOpDeltaAdd, this));
            operation->SetSource(dial);
            operation->delta = share;
            channel->AddValueOp(std::move(operation));
            ++count;
        }
    }
    return count;
}

// ---- The ground ----

namespace {

MaterialRecord* GroundMaterial(const CUniverse* scene) {
    actor* ground = scene->FindActor("GROUND");
    if (!ground || !ground->geometry || !ground->geometry->numbMaterials) return nullptr;
    ground->BindGeometryMaterials();
    return ground->geometry->materials[0].material;
}

}  // namespace

uint32_t CUniverse::GetGroundColour(RGBColor* out) {
    constexpr float kMissing[] = {0, 0.4f, 0, 1};
    const MaterialRecord* material = GroundMaterial(this);
    const float* colour = material ? material->KdColor : kMissing;
    const auto part = [&](int i) { return uint16_t(std::clamp(colour[i] * colour[3], 0.0f, 1.0f) * 65535); };
    const RGBColor shown = {part(0), part(1), part(2)};
    if (out) *out = shown;
    return uint32_t(shown.red >> 8) << 16 | uint32_t(shown.green >> 8) << 8 | shown.blue >> 8;
}

void CUniverse::SetGroundColour(const RGBColor& colour) {
    MaterialRecord* material = GroundMaterial(this);
    if (!material) return;
    const float parts[] = {float(colour.red) / 65535, float(colour.green) / 65535, float(colour.blue) / 65535, 1};
    std::copy_n(parts, 4, material->KdColor);
}

// ---- A figure on something else ----

void CUniverse::ParentCurrentFigure(std::string_view name, std::string_view partName) {
    actor* parent = nullptr;
    figure* carrier = nullptr;
    if (!name.empty() && name != DisplayPartName("None")) {
        carrier = partName.empty() ? nullptr : FindFigure(name);
        if (carrier) {
            parent = carrier->actors.Find([&](const actor* part) { return part->displayName == partName; });
        } else {
            parent = FindActorByDisplayName(name);
        }
    }
    if (!parent) parent = rootActor;
    if (!currentFigure || !currentFigure->root) return;

    currentFigure->root->SetParent(parent, {.keepsPlace = true});
    if (carrier) OrderFiguresByParent();
    SelectActor(currentFigure->defaultPick);
}

// A figure comes after the one that carries it, so that it is evaluated after it.
void CUniverse::OrderFiguresByParent() {
    const auto misplaced = [&](const figure* object) {
        const actor* parent = object->root ? object->root->parent.Get() : nullptr;
        const figure* carrier = parent ? parent->figure.Get() : nullptr;
        return carrier && carrier != object && figures.IndexOf(carrier) > figures.IndexOf(object);
    };
    for (int moves = figures.GetCount() * figures.GetCount(); moves > 0; --moves) {
        figure* object = figures.Find(misplaced);
        if (!object) return;
        figures.MoveTo(object, figures.IndexOf(object->root->parent->figure));
    }
}
