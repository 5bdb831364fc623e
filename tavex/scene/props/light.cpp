#include "tavex/scene/props/light.h"

#include "tavex/base/rotation_angles.h"
#include "tavex/base/vectors_and_matrices.h"
#include "tavex/fileformat/internal_names.h"
#include "tavex/render/context/render_context.h"
#include "tavex/scene/actor/view_drawing.h"
#include "tavex/scene/anim_controller.h"
#include "tavex/scene/channels/channel.h"
#include "tavex/scene/deform/prop_channels.h"
#include "tavex/scene/globals.h"
#include "tavex/scene/object_factory.h"
#include "tavex/scene/props/base_prop.h"
#include "tavex/scene/props/camera.h"
#include "tavex/scene/scene_listener.h"
#include "tavex/scene/universe/universe.h"

namespace {

constexpr float kFullColour = 65535;
constexpr float kFarOut = 10;  // some ten times the height of a person

const struct {
    const char* name;
    int id;
} kColourChannels[] = {{"RED", kKdRedId}, {"GREEN", kKdGreenId}, {"BLUE", kKdBlueId}, {"INTENSITY", kKdIntensityId}};
constexpr int kIntensity = 3;

// Width of the cone and reach, in degrees and scene units.
const struct {
    const char* name;
    ObjectTypeCode type;
    int id;
    float value, maximum, trackingScale;
} kConeChannels[] = {
    {"Dist End", kLiteAttenEndChannel, kLiteAttenEndId, 0, 1000000, 0.01f},
    {"Dist Start", kLiteAttenStartChannel, kLiteAttenStartId, 0, 1000000, 0.01f},
    {"Angle End", kLiteFalloffEndChannel, kLiteFalloffEndId, 70, 160, 0.25f},
    {"Angle Start", kLiteFalloffStartChannel, kLiteFalloffStartId, 0, 160, 0.25f},
};

void Hide(actor* object, int channelId, bool hidden) {
    if (CChannel* channel = object->FindChannelById(channelId)) channel->SetHidden(hidden);
}

void SetMaterial(MaterialRecord* record, const LightContribution& diffuse, float specular) {
    record->KdColor[0] = diffuse.red;
    record->KdColor[1] = diffuse.green;
    record->KdColor[2] = diffuse.blue;
    std::fill_n(record->KsColor, 3, specular);
    std::fill_n(record->KaColor, 3, 0.0f);
    record->NsExponent = 10;
}

LightContribution Scaled(const LightContribution& colour, float factor) {
    return {colour.red * factor, colour.green * factor, colour.blue * factor};
}

}  // namespace

void light::Reset() {
    actor::Reset();
    colourRed = colourGreen = colourBlue = intensity = 1;
    cosFalloffStart = 1;
    cosFalloffEnd = 0.8660254f;
    attenStart = attenEnd = 0;
    depthMapStrength = 1;
    depthMapSize = kDepthMapSize;
    depthCamera = nullptr;
    doShadow = false;
    lightOn = true;
    displayMode = kEdgesOnly;
    lightType = kInfiniteLight;
    SetLightType(kInfiniteLight);
}

int32_t light::NotifyOwner(int32_t code, int32_t) {
    return listener ? listener->OnLight(this, code) : 0;
}

// ---- The two kinds ----

int light::SetLightType(int type) {
    const int previous = std::exchange(lightType, type);
    if (type == kSpotLight) BecomeSpot(previous == kInfiniteLight);
    if (type == kInfiniteLight) BecomeInfinite();
    return type - 1;
}

void light::BecomeSpot(bool wasInfinite) {
    LoadProgramGeometry(this, "lights:spotLite.obj");

    // Outside of everything that casts shadows, on the side that the light comes from.
    if (wasInfinite && scene) {
        scene->CollectShadows();
        PrepareForRender({});
        float distance = 1;
        if (!scene->shadowBounds.IsEmpty()) {
            distance = 0;
            for (const Vector3& corner : {scene->shadowBounds.minimum, scene->shadowBounds.maximum}) {
                distance = std::max({distance, std::abs(corner.x), std::abs(corner.y), std::abs(corner.z)});
            }
            distance *= 1.2f;
        }
        const Vector3 place = renderDirection * distance + Vector3{0, 0.3f, 0};
        for (int axis = 0; axis < 3; ++axis) SetForGood(kTranslateXId + axis, place[axis]);
    }
    for (int axis = 0; axis < 3; ++axis) Hide(this, kTranslateXId + axis, false);

    for (const auto& kind : kConeChannels) {
        if (CChannel* present = FindChannelById(kind.id)) {
            present->SetHidden(false);
            continue;
        }
        auto* channel = NewObject<CChannel>(kind.type, scene);
        channel->Init(kind.name, 1, kind.id, this, kForceLimits);
        channel->SetMin(0);
        channel->SetMax(kind.maximum);
        channel->SetForGood(kind.value);
        channel->SetTrackingScale(kind.trackingScale);
        PrependChannel(channel);
    }

    if (camera* shadowCamera = depthCamera) {
        shadowCamera->SetFlag(kActorHidden, false);
        if (!shadowCamera->FindChannelById(kCamAutoFocalId)) {
            auto* channel = NewObject<CChannel>(kCamAutoFocalChannel, scene);
            channel->Init("AutoFocal", 1, kCamAutoFocalId, shadowCamera, kChannelHidden);
            shadowCamera->AddChannel(channel);
        }
        Hide(shadowCamera, kFocalId, true);
        Hide(shadowCamera, kTranslateZId, true);
        shadowCamera->SetForGood(kScaleId, 1);
        for (int axis = 0; axis < 3; ++axis) shadowCamera->SetForGood(kTranslateXId + axis, 0);
    }
    SetLampMaterials();
}

void light::BecomeInfinite() {
    for (int axis = 0; axis < 3; ++axis) Hide(this, kTranslateXId + axis, true);
    for (const auto& kind : kConeChannels) Hide(this, kind.id, true);
    if (depthCamera) {
        depthCamera->SetForGood(kTranslateZId, -100);
        depthCamera->SetForGood(kFocalId, 0);
        Hide(depthCamera, kFocalId, true);
    }
    ReadActorResource(7);
}

// ---- Colour and direction ----

CChannel* light::ColourChannel(int index) {
    const auto& [name, id] = kColourChannels[index];
    CChannel* channel = FindChannelByDisplayName(DisplayPartName(name));
    if (!channel) channel = FindChannelByName(name);
    return channel ? channel : FindChannelById(id);
}

RGBColor light::ColorChannels(bool raw) {
    if (CChannel* channel = ColourChannel(kIntensity)) intensity = channel->GetValue();
    uint16_t parts[] = {65535, 65535, 65535};
    for (int i = 0; i < 3; ++i) {
        CChannel* channel = ColourChannel(i);
        if (!channel) continue;
        const float value = channel->GetValue() * (raw ? 1 : intensity);
        parts[i] = uint16_t(std::clamp(value, 0.0f, 1.0f) * kFullColour);
    }
    return {parts[0], parts[1], parts[2]};
}

void light::SetColour(const RGBColor& newColour, bool keepIntensity) {
    if (!keepIntensity) {
        intensity = 1;
        if (CChannel* channel = ColourChannel(kIntensity)) channel->SetValue(1);
    }
    const RGBColor present = ColorChannels(true);
    const uint16_t parts[] = {newColour.red, newColour.green, newColour.blue};
    const uint16_t presentParts[] = {present.red, present.green, present.blue};
    float* const fields[] = {&colourRed, &colourGreen, &colourBlue};
    for (int i = 0; i < 3; ++i) {
        CChannel* channel = ColourChannel(i);
        if (!channel || parts[i] == presentParts[i]) continue;  // which keeps all its digits
        *fields[i] = float(parts[i]) / kFullColour;
        channel->SetValue(*fields[i]);
    }
    SetLampMaterials();
    KeyThroughController();
    RotationTrack();
}

void light::SetLampMaterials() {
    if (lightType != kSpotLight) return;
    const Vector3 shown = ColourFloats(ColorChannels(true));
    const struct {
        const char* name;
        LightContribution diffuse;
        float specular;
    } parts[] = {{"lampBase", {shown.x, shown.y, shown.z}, 1}, {"lampFlaps", {}, 0.2f}};
    for (const auto& part : parts) {
        MaterialRecord *material = nullptr, *preset = nullptr;
        FindMaterial(part.name, &material, &preset);
        if (material) SetMaterial(material, part.diffuse, part.specular);
        if (preset) SetMaterial(preset, part.diffuse, part.specular);
    }
}

void light::SetIntensityNormalized(float value) {
    float greatest = 0;
    for (int i = 0; i < 3; ++i) {
        if (CChannel* channel = ColourChannel(i)) greatest = std::max(greatest, channel->GetValue());
    }
    for (int i = 0; i < 3; ++i) {
        if (CChannel* channel = ColourChannel(i)) channel->SetValue(greatest > 0 ? channel->GetValue() / greatest : 0);
    }
    if (CChannel* channel = ColourChannel(kIntensity)) channel->SetValue(value);
}

float light::Brightness() {
    float greatest = 0;
    for (int i = 0; i < 3; ++i) {
        if (CChannel* channel = ColourChannel(i)) greatest = std::max(greatest, channel->GetValue());
    }
    CChannel* channel = ColourChannel(kIntensity);
    return greatest * (channel ? channel->GetValue() : 1);
}

Vector3 light::GetDirection(bool cameraRelative) {
    Matrix4 turn = worldMatrix;
    if (cameraRelative) {
        if (!scene || !scene->currentCamera) return {0, 1, 0};
        MatrixMultiplyAffine(turn, scene->currentCamera->InverseWorldMatrix(), turn);
    }
    return Normalized(MatrixTransformDirection({0, 0, 1}, turn));
}

void light::SetDirection(const Vector3& direction, bool cameraRelative) {
    Matrix4 turn;
    MatrixRotationBetween({0, 0, 1}, direction, turn);
    if (cameraRelative && scene && scene->currentCamera) {
        MatrixMultiplyAffine(turn, scene->currentCamera->WorldMatrix(), turn);
    }
    const RotationChannels rotations = RotationOrder();
    Vector3 angles;
    MatrixToAngles(turn, angles, rotations.order, rotationAngles);
    for (int axis = 0; axis < 3; ++axis) {
        if (std::abs(angles[axis]) < 0.00001f) angles[axis] = 0;
        if (rotations.channels[axis]) rotations.channels[axis]->SetValue(angles[axis]);
    }
    KeyThroughController();
    RefreshAfterPose();
    SetChangedForDisplay(true);
}

// An infinite light points, and is pointed at, from far out on the side that it shines from.
JointPoints light::ComputeJointPoints() {
    JointPoints points = actor::ComputeJointPoints();
    if (lightType == kSpotLight) return points;
    const Vector3 way = GetDirection(false) * kFarOut - points.origin;
    return {points.origin + way, points.end + way, points.side + way};
}

// ---- Light for the renderers ----

void light::AddToRenderContext() {
    if (!gCurrentRenderContext || !lightOn) return;

    TVLLight entry;
    entry.kind = lightType == kSpotLight ? TVLLight::kSpot : TVLLight::kDistant;
    entry.direction = GetDirection(false);
    const RGBColor shown = ColorChannels(false);
    entry.color = Vector3{float(shown.red), float(shown.green), float(shown.blue)} * (1 / 65536.0f);
    entry.specular = {1, 1, 1};
    if (lightType == kSpotLight) {
        entry.position = worldMatrix.Translation();
        entry.SetCone(cosFalloffEnd, cosFalloffStart);
        entry.SetRange(attenStart, attenEnd);
        entry.attenuation =
            attenEnd != 0 && attenStart <= attenEnd ? TVLLight::kBetweenRanges : TVLLight::kNotAttenuated;
    }
    gCurrentRenderContext->lights.push_back(entry);
}

void light::PrepareForRender(const Matrix4& space) {
    renderSpace = space;
    Matrix4 toSpace;
    MatrixMultiply(worldMatrix, renderSpace, toSpace);
    renderPosition = MatrixTransformPoint({0, 0, 0}, toSpace);
    renderDirection = Normalized(MatrixTransformPoint({0, 0, 1}, toSpace) - renderPosition);
    MeasureDepthMap();
    renderColour = Scaled({colourRed, colourGreen, colourBlue}, lightOn ? intensity * kFullColour : 0);
}

// How much of a spot light arrives where it is seen in that direction: 1 in the middle of the cone and near by.
float light::SpotShare(const Vector3& toLight, float distance) const {
    const float cosine = Dot(toLight, renderDirection);
    if (cosine <= cosFalloffEnd) return 0;

    float share = 1;
    if (cosine < cosFalloffStart) {
        const float inside = (cosine - cosFalloffEnd) / (cosFalloffStart - cosFalloffEnd);
        share = inside * inside * inside;
    }
    if (attenEnd == 0 || attenEnd < attenStart || distance == 0) return share;
    if (distance > attenEnd) return 0;
    if (distance > attenStart) share *= 1 - (distance - attenStart) / (attenEnd - attenStart);
    return share;
}

bool light::Illuminate(const Vector3& normal, const Vector3& point, LightContribution* diffuse,
                       LightContribution* specular, bool skip, const float* specularTable, int tableSize) {
    *diffuse = *specular = {};
    if (skip) return false;

    Vector3 place, toLight = renderDirection;
    float share = 1;
    if (lightType == kSpotLight) {
        place = MatrixTransformPoint(point, renderSpace);
        toLight = renderPosition - place;
        const float distance = Length(toLight);
        if (distance > 0) toLight *= 1 / distance;
        share = SpotShare(toLight, distance);
    }
    if (share == 0) return false;

    bool isLit = false;
    float shadow = 1;
    const float facing = Dot(toLight, normal);
    if (facing > 0) {
        if (CastsShadow()) shadow = ShadowFactorAt(point, normal, place);
        *diffuse = Scaled(renderColour, facing * shadow * share);
        isLit = true;
    }
    const Vector3 reflected = normal * (2 * facing) - toLight;
    if (reflected.z > 0) {
        const int index = std::clamp(int(float(tableSize) * reflected.z), 0, tableSize);
        const float highlight = specularTable ? specularTable[index] : 0;
        *specular = Scaled(renderColour, reflected.z * share * highlight * shadow);
        isLit = true;
    }
    return isLit;
}

// ---- The light in the view ----

bool light::IsDrawnInView() const {
    return scene && IsDrawnInPass() && (lightType == kSpotLight || ShowsDirection());
}

// That of the selected light is always there to be dragged.
bool light::ShowsDirection() const {
    return scene && ShowsAids() && (scene->display.lightDisplay || IsCurrentActor() || gOverlayDraw);
}

void light::ScreenDepthRange(const Matrix4& view, float* nearest, float* farthest) {
    *nearest = 100000;
    *farthest = -100000;

    // Its own colour, at full brightness.
    const RGBColor own = ColorChannels(false);
    const float greatest = std::max({own.red, own.green, own.blue});
    const auto bright = [&](uint16_t part) {
        return greatest < 1 ? uint16_t(30000) : uint16_t(part * kFullColour / greatest);
    };
    actor::SetColour({bright(own.red), bright(own.green), bright(own.blue)});

    if (!ShowsDirection() || HasFlag(kActorOff) || !geometry || !displayMesh) return;
    if (lightType == kSpotLight) return actor::ScreenDepthRange(view, nearest, farthest);

    // An infinite light is nowhere. It shows its direction right before the camera, and what hangs on it stays.
    const Vector3 place = scene->currentCamera ? MatrixTransformPoint({0, 0, 0.2f}, scene->currentCamera->WorldMatrix())
                                               : worldMatrix.Translation();
    const auto beforeCamera = [&](Matrix4 matrix) {
        for (int axis = 0; axis < 3; ++axis) matrix[12 + axis] = place[axis];
        return matrix;
    };
    const Restoring world(worldMatrix, beforeCamera(worldMatrix));
    const Restoring display(displayMatrix, beforeCamera(displayMatrix));
    gBoxesAlways ? UpdateAltDisplayGeometry(view) : UpdateDisplayGeometry(view);
}

int light::Draw(const Matrix4& view) {
    float nearest = 0, farthest = 0;
    ScreenDepthRange(view, &nearest, &farthest);
    if (!IsDrawnInView()) return 0;
    if (lightType == kSpotLight) return actor::Draw(view);
    displayMode = kEdgesOnly;
    return DrawGeometry();
}

int light::DrawGeometry() {
    if (!IsDrawnInView()) return 0;
    if (lightType == kSpotLight) return actor::DrawGeometry();
    const Restoring nearest(gDepthMin, -0.25f);
    const Restoring farthest(gDepthMax, 0.2f);
    const Restoring cue(gDepthCue, true);
    const Restoring shadows(gGroundShadows, false);
    return actor::DrawGeometry();
}

int light::WriteRib(std::FILE* file) {
    static int count = 0;  // handles stay unique in a file of several frames
    ++count;
    float values[] = {0, 0, 0, 1};
    for (int i = 0; i < 4; ++i) {
        if (CChannel* channel = ColourChannel(i)) values[i] = channel->GetValue();
    }
    UpdateWorldMatrix();
    const Vector3 from = MatrixTransformPoint({0, 0, 30}, worldMatrix);
    std::fprintf(file,
                 "LightSource \"distantlight\"  %d \"lightcolor\" [%f %f %f] \"intensity\" [%f] \"from\" [%f %f %f] "
                 "\"to\"[0 0 0]\n",
                 count, values[0], values[1], values[2], values[3], from.x, from.y, from.z);
    return std::fprintf(file, "Illuminate %d 1\n", count);
}
