#include "tavex/scene/channels/channel_kinds.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "tavex/base/vectors_and_matrices.h"
#include "tavex/scene/actor/actor.h"
#include "tavex/scene/anim_controller.h"
#include "tavex/scene/figure/ik_chains.h"
#include "tavex/scene/globals.h"
#include "tavex/scene/props/camera.h"
#include "tavex/scene/props/light.h"
#include "tavex/scene/universe/universe.h"

namespace {

constexpr float kMillimetresPerInch = 25.4f;
constexpr float kSmallestScale = 0.001f;

// These follow the camera's scale, so that it stays in its place in the scene.
constexpr const char* kDollyChannels[] = {"dollyX", "dollyY", "dollyZ"};

light* LightOf(const CChannel& channel) {
    return channel.owner && channel.owner->IsKindOf(kLightType) ? static_cast<light*>(channel.owner) : nullptr;
}

camera* CameraOf(const CChannel& channel) {
    return channel.owner && channel.owner->IsKindOf(kCameraType) ? static_cast<camera*>(channel.owner) : nullptr;
}

void ScaleColumn(Matrix4& matrix, int column, float factor) {
    for (int row = 0; row < 4; ++row) matrix[4 * row + column] *= factor;
}

// Moves what the matrix has placed along an axis.
void MoveAlong(Matrix4& matrix, int axis, float distance) {
    for (int row = 0; row < 4; ++row) matrix[4 * row + axis] += distance * matrix[4 * row + 3];
}

}  // namespace

// ---- Translation and rotation ----

void CTranslateChannel::Apply(float weight) {
    const int axis = typeCode - kTranslateXChannel;
    const float value = GetValue() * weight;
    owner->translation[axis] = value;
    // An oriented actor adds its translation itself, behind its orientation.
    if (!owner->HasFlag(kActorOriented)) MoveAlong(owner->localMatrix, axis, value);
    CChannel::Apply(weight);
}

// The goal of a chain that is switched off stays with its part, unless it hangs on something else by now.
float CTranslateChannel::GetValue() {
    const inkyChain* chain = owner ? owner->goalOfChain.Get() : nullptr;
    const bool isHeld = chain && !chain->IsOn() && owner->IsChainGoal() && owner->parent != owner->inkyParent;
    return isHeld ? 0 : CChannel::GetValue();
}

void CRotateChannel::Apply(float weight) {
    const int axis = typeCode - kRotateXChannel;
    const float angle = GetValue() * weight;
    owner->rotationAngles[axis] = angle;
    if (angle != 0) {
        const double radians = angle * std::numbers::pi / 180;
        const float c = FastCos(radians), s = FastSin(radians);
        const int right = (axis + 1) % 3, up = (axis + 2) % 3;
        for (int row = 0; row < 4; ++row) {
            float* m = &owner->localMatrix[4 * row];
            const float x = m[right], y = m[up];
            m[right] = c * x - s * y;
            m[up] = s * x + c * y;
        }
    }
    CChannel::Apply(weight);
}

float CRotateChannel::TrackValue() {
    const int frame = gCurrentAnimController ? int(gCurrentAnimController->CurrentFrame()) : 0;
    if (!(track->flags & kQuaternionTrack)) return CChannel::TrackValue();
    if (track->KeyCount() == 1) return track->KeyAt(0)->value;

    const auto isCached = [frame](const CChannel* channel) {
        const int first = channel ? channel->cacheFirstFrame : -1;
        return first >= 0 && frame >= first && size_t(frame - first) < channel->frameCache.size();
    };
    // Between the keys a change of one angle changes all three.
    const bool areCached = std::ranges::all_of(owner->RotationOrder().channels, isCached);
    if (!areCached && !owner->BuildRotationCache(frame, cacheWindow)) return 0;
    return isCached(this) ? frameCache[frame - cacheFirstFrame] : 0;
}

void CRotateChannel::InvalidateSpline() {
    CChannel::InvalidateSpline();
    cacheFirstFrame = -1;
}

// ---- Scale, joint centre, taper ----

void CScaleChannel::Apply(float weight) {
    const float factor = 1 + (GetValue() - 1) * weight;
    const bool propagates = Propagates();
    Matrix4& matrix = propagates ? owner->localMatrix : owner->scaleMatrix;
    if (typeCode == kPropagatingScaleChannel || typeCode == kScaleChannel) {
        for (int column = 0; column < 3; ++column) ScaleColumn(matrix, column, factor);
    } else {
        ScaleColumn(matrix, int(typeCode - (propagates ? kPropagatingScaleXChannel : kScaleXChannel)), factor);
    }
    CChannel::Apply(weight);
}

bool CScaleChannel::Propagates() const {
    return typeCode == kPropagatingScaleChannel ||
           (typeCode >= kPropagatingScaleXChannel && typeCode <= kPropagatingScaleZChannel);
}

void CScaleChannel::SetValue(float value) {
    CFittedChannel::SetValue(value > 0 ? value : kSmallestScale);
}

// Value operations may mirror an actor, but not the children below it.
float CScaleChannel::GetValue() {
    const float value = CFittedChannel::GetValue();
    return value == 0 || (value < 0 && Propagates()) ? kSmallestScale : value;
}

void COffsetChannel::SetValue(float value) {
    staticValue = LimitsApply() ? Clamped(value) : value;
    track->SetStatic(true);
    if (CChannel* back = IsA() ? owner->FindChannelById(channelId + 1) : nullptr) back->staticValue = -staticValue;
    PushToLink();
}

void COffsetChannel::Apply(float weight) {
    const int axis = typeCode - kXOffsetChannel;
    if (IsA()) {
        owner->origin[axis] = staticValue;
        owner->UpdateOrientationMatrices();
    }
    const float distance = IsA() ? -owner->origin[axis] : owner->origin[axis];
    owner->localMatrix[12 + axis] += distance;
    owner->scaleMatrix[12 + axis] += distance;
    CChannel::Apply(weight);
}

int COffsetChannel::ReadOldValues(std::FILE* file) {
    fresh = false;
    const int frames = gCurrentAnimController ? gCurrentAnimController->FrameCount() : 1;
    const int numbers = frames + (gSceneFileVersion > 1.1f ? 3 : 2);
    float ignored = 0;
    for (int i = 0; i < numbers; ++i)
        if (std::fscanf(file, "%f", &ignored) != 1) return -1;
    return 0;
}

void CTaperChannel::Deform(Vector3* vertices, int count, const Vector3& origin) {
    const float value = GetValue();
    if (value == 0) return;
    const int axis = typeCode - kTaperXChannel, right = (axis + 1) % 3, up = (axis + 2) % 3;
    const float strength = 1 + std::abs(value);
    for (Vector3& vertex : std::span(vertices, size_t(count))) {
        const float widening = 1 + strength * std::abs(vertex[axis] - origin[axis]);
        const float factor = value > 0 ? 1 / widening : widening;
        vertex[right] = origin[right] + (vertex[right] - origin[right]) * factor;
        vertex[up] = origin[up] + (vertex[up] - origin[up]) * factor;
    }
}

// Children stay where the end point of the bone was.
void CTaperChannel::Apply(float weight) {
    Vector3 end = owner->endPoint;
    Deform(&end, 1, owner->GetOrigin());
    if (end != owner->endPoint) {
        const Vector3 shift = owner->endPoint - end;
        Matrix4 moved;
        MatrixTranslation(shift.x, shift.y, shift.z, moved);
        MatrixMultiply(moved, owner->localMatrix, owner->localMatrix);
    }
    CChannel::Apply(weight);
}

// ---- Lights ----

void CLightColourChannel::Apply(float weight) {
    if (light* lamp = LightOf(*this)) {
        float& field = typeCode == kKdRedChannel     ? lamp->colourRed
                       : typeCode == kKdGreenChannel ? lamp->colourGreen
                       : typeCode == kKdBlueChannel  ? lamp->colourBlue
                                                     : lamp->intensity;
        field = GetValue();
    }
    CChannel::Apply(weight);
}

void CLightColourChannel::SetValue(float value) {
    CChannel::SetValue(std::max(value, 0.0f));
    NotifyOwner(kLightColourChanged, 0);
}

float CLightColourChannel::DefaultSensitivity() const {
    return typeCode == kKdIntensityChannel ? 100 : 1;
}

void CLightRangeChannel::Apply(float weight) {
    if (light* lamp = LightOf(*this)) {
        const float value = GetValue();
        const float cosineOfHalf = std::abs(FastCos(value * std::numbers::pi / 360));
        switch (typeCode) {
            case kLiteFalloffStartChannel: lamp->cosFalloffStart = cosineOfHalf; break;
            case kLiteFalloffEndChannel: lamp->cosFalloffEnd = cosineOfHalf; break;
            case kLiteAttenStartChannel: lamp->attenStart = value; break;
            default: lamp->attenEnd = value;
        }
    }
    CChannel::Apply(weight);
}

void CDepthMapChannel::Apply(float weight) {
    if (light* lamp = LightOf(*this)) {
        if (typeCode == kDepthMapSizeChannel) {
            lamp->depthMapSize = int(GetValue());
        } else {
            lamp->depthMapStrength = GetValue();
        }
    }
    CChannel::Apply(weight);
}

void CDepthMapChannel::SetValue(float value) {
    CChannel::SetValue(Clamped(value));
}

// ---- Alternate geometries ----

void CGeomChannel::Apply(float weight) {
    min = 0;
    max = float(owner->altGeometries.size());
    flags |= kForceLimits;
    if (max > 0) owner->SelectAlternateGeometry(int(GetValue()));
    CChannel::Apply(weight);
}

void CGeomChannel::SetValue(float value) {
    CChannel::SetValue(Clamped(value));
}

// ---- Cameras ----

void CCameraFieldChannel::Apply(float weight) {
    if (camera* view = CameraOf(*this)) {
        float& field = typeCode == kApertureChannel ? view->aperture
                       : typeCode == kHitherChannel ? view->hither
                                                    : view->yon;
        field = GetValue();
    }
    CChannel::Apply(weight);
}

void CFocalChannel::Apply(float weight) {
    if (camera* view = CameraOf(*this)) view->focal = GetValue() / kMillimetresPerInch;
    CChannel::Apply(weight);
}

float CFocalChannel::GetValue() {
    const float value = CChannel::GetValue();
    return value < 0.01f ? 0 : value;
}

CChannel* CFocalChannel::ScaleChannel() const {
    camera* view = CameraOf(*this);
    return view && view->IsPerspective() ? view->FindChannelByName("scale") : nullptr;
}

void CFocalChannel::SetValue(float value) {
    value = value < 0.01f ? 0 : std::min(value, 1000.0f);
    CChannel* scale = ScaleChannel();
    if (scale && value != 0) {
        const float oldValue = GetValue(), oldScale = scale->GetValue();
        scale->SetValue(oldValue < 0.001f ? value / kMillimetresPerInch : oldScale * value / oldValue);
        MoveDollies(oldScale / scale->GetValue());
    }
    CChannel::SetValue(value);
}

// What the camera turns about stays in its place, though the scale moves it along.
void CFocalChannel::MoveDollies(float factor) {
    for (const char* name : kDollyChannels)
        if (CChannel* dolly = owner->FindChannelByName(name)) dolly->SetValue(dolly->GetValue() * factor);
}

void CFocalChannel::Reapply() {
    CChannel::Reapply();
    CChannel* scale = ScaleChannel();
    if (!scale || initValue == 0) return;
    const float oldScale = scale->GetValue();
    scale->Reapply();
    MoveDollies(oldScale / scale->GetValue());
}

void CFocalChannel::KeyAtCurrentFrame() {
    CChannel::KeyAtCurrentFrame();
    CChannel* scale = ScaleChannel();
    if (!scale) return;
    scale->KeyAtCurrentFrame();
    for (const char* name : kDollyChannels)
        if (CChannel* dolly = owner->FindChannelByName(name)) dolly->KeyAtCurrentFrame();
}

// A box of the world along the axes of the light that carries the camera.
static BoundingBox SeenByLight(const camera& view, const BoundingBox& box) {
    Matrix4 toWorld = view.parent->worldMatrix, toLight;
    toWorld[12] = toWorld[13] = toWorld[14] = 0;
    MatrixInvert(toWorld, toLight);
    Vector3 corners[8];
    BoundsCorners(corners, box);
    MatrixTransformPoints(corners, corners, 8, toLight);
    BoundingBox seen;
    InitBounds(&seen);
    ExtendBounds(corners, 8, &seen);
    return seen;
}

void CCameraFramingChannel::Apply(float weight) {
    camera* view = CameraOf(*this);
    if (view && typeCode == kCamAutoFocalChannel) {
        ApplyFocal(view);
    } else if (view && scene && view->IsInfiniteLightCamera() && !scene->shadowBounds.IsEmpty()) {
        const BoundingBox picture = SeenByLight(*view, scene->shadowBounds);
        const Vector3 centre = (picture.minimum + picture.maximum) * 0.5f, size = picture.maximum - picture.minimum;

        if (typeCode == kCamAutoScaleChannel) {
            constexpr float kMargin = 1.04f;  // for the soft edges of shadows
            const float factor = std::max(size.x, size.y) / view->aperture * kMargin;
            SetValue(factor);
            for (int column = 0; column < 3; ++column) ScaleColumn(view->localMatrix, column, factor);
        } else {
            const int axis = typeCode - kCamAutoCenterXChannel;
            SetValue(centre[axis]);
            MoveAlong(view->localMatrix, axis, centre[axis]);
        }
    }
    CChannel::Apply(weight);
}

// The cone of a spot light and 5 degrees around it fill the picture.
void CCameraFramingChannel::ApplyFocal(camera* view) {
    light* lamp = view->ParentLight();
    if (!view->IsLightCamera() || !lamp) return;
    if (lamp->lightType == kInfiniteLight) return KeyAllWithValue(0);

    const double halfWidth = std::tan(std::acos(double(lamp->cosFalloffEnd)) + 5 * std::numbers::pi / 180);
    const float focal = halfWidth == 0 ? 0 : float(view->aperture * kMillimetresPerInch / (2 * halfWidth));
    if (CChannel* channel = view->FindChannelByName("focal")) channel->KeyAllWithValue(focal);
    view->SetFlag(kActorHidden, false);
    KeyAllWithValue(focal);
    view->focal = focal / kMillimetresPerInch;
}

// ---- Aiming ----

void pointAtParm::SetTarget(actor* newTarget) {
    if (target) target->DropDependent(this);
    target = newTarget;
    if (target) target->AddDependent(this);
    SetHidden(!target);
}

void pointAtParm::DropProvider(CDependency* object) {
    const bool wasTarget = object == target.Get();
    CChannel::DropProvider(object);
    if (!wasTarget) return;
    target = nullptr;
    SetHidden(true);
}

// ---- Cameras of old files ----

namespace {

bool IsCameraTransformChannel(const CChannel* channel) {
    const ObjectTypeCode type = channel->typeCode;
    return type == kCamAutoCenterXChannel || type == kCamAutoCenterYChannel || type == kPropagatingScaleChannel ||
           type == kScaleChannel || (type >= kXOffsetChannel && type <= kTranslateZChannel);
}

bool IsScale(const CChannel* channel) {
    const ObjectTypeCode type = channel->typeCode;
    return type == kPropagatingScaleChannel || type == kScaleChannel ||
           (type >= kPropagatingScaleXChannel && type <= kPropagatingScaleZChannel) ||
           (type >= kScaleXChannel && type <= kScaleZChannel);
}

}  // namespace

// Old files move the scene in front of the camera: each value turns into its opposite, and the order of the transforms
// turns around.
bool camera::UpgradeOldChannels(bool invert) {
    bool moved = false;
    for (int position = channels.GetCount(); position >= 1; --position) {
        CChannel* channel = channels.GetAt(position);
        if (!IsCameraTransformChannel(channel)) continue;
        const bool isCentre = channel->typeCode < kPropagatingScaleChannel;
        if (valueConvention < 2 && !isCentre) {
            auto opposite = [&](float value) { return value == 0 ? 0 : IsScale(channel) ? 1 / value : -value; };
            if (invert) channel->SetStoredValue(opposite(channel->initValue));
            for (int i = 0; i < channel->track->KeyCount(); ++i) {
                float& value = channel->track->KeyAt(i)->value;
                value = opposite(value);
            }
            channel->track->MarkSplineDirty();
        }
        if (keyConvention < 2) {
            channels.RemoveAt(position);
            channels.Append(channel);
            moved = true;
        }
    }
    valueConvention = keyConvention = 2;
    return moved;
}
