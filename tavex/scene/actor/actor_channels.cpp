#include <strings.h>

#include "tavex/base/alert_hook.h"
#include "tavex/base/folder_scanning.h"
#include "tavex/fileformat/internal_names.h"
#include "tavex/scene/actor/actor.h"
#include "tavex/scene/anim_controller.h"
#include "tavex/scene/channels/channel_kinds.h"
#include "tavex/scene/deform/morph_target.h"
#include "tavex/scene/deform/smooth_scale.h"
#include "tavex/scene/geometry/obj_reader.h"
#include "tavex/scene/globals.h"
#include "tavex/scene/object_factory.h"
#include "tavex/scene/scene_listener.h"
#include "tavex/scene/universe/lookups.h"
#include "tavex/scene/universe/universe.h"

namespace {

struct StandardChannel {
    ObjectTypeCode type;
    ChannelId id;
    const char* name;
    float value;
    float minimum;  // kNoMinimum keeps that of a new channel
    float step;     // of the dial
};
constexpr float kNoMinimum = -100000;

constexpr StandardChannel kTransformChannels[] = {
    {kRotateXChannel, kRotateXId, "xrot", 0, kNoMinimum, 1},
    {kRotateYChannel, kRotateYId, "yrot", 0, kNoMinimum, 1},
    {kRotateZChannel, kRotateZId, "zrot", 0, kNoMinimum, 1},
    {kScaleChannel, kScaleId, "scale", 1, 0.001f, 0.004f},
    {kScaleXChannel, kScaleXId, "xScale", 1, 0.001f, 0.004f},
    {kScaleYChannel, kScaleYId, "yScale", 1, 0.001f, 0.004f},
    {kScaleZChannel, kScaleZId, "zScale", 1, 0.001f, 0.004f},
    {kTranslateXChannel, kTranslateXId, "xtran", 0, kNoMinimum, 0.002f},
    {kTranslateYChannel, kTranslateYId, "ytran", 0, kNoMinimum, 0.002f},
    {kTranslateZChannel, kTranslateZId, "ztran", 0, kNoMinimum, 0.002f},
};
constexpr std::span kRotations(kTransformChannels, 3);
constexpr std::span kScales(kTransformChannels + 3, 4);

// The channels of body parts, whose scale also moves what hangs on them.
constexpr StandardChannel kBodyPartChannels[] = {
    {kPropagatingScaleChannel, kScaleId, "scale", 1, 0.001f, 0.004f},
    {kPropagatingScaleXChannel, kScaleXId, "xScale", 1, 0.001f, 0.004f},
    {kPropagatingScaleYChannel, kScaleYId, "yScale", 1, 0.001f, 0.004f},
    {kPropagatingScaleZChannel, kScaleZId, "zScale", 1, 0.001f, 0.004f},
    {kRotateYChannel, kRotateYId, "yrot", 0, kNoMinimum, 1},
    {kRotateXChannel, kRotateXId, "xrot", 0, kNoMinimum, 1},
    {kRotateZChannel, kRotateZId, "zrot", 0, kNoMinimum, 1},
    {kTranslateXChannel, kTranslateXId, "xtran", 0, kNoMinimum, 0.002f},
    {kTranslateYChannel, kTranslateYId, "ytran", 0, kNoMinimum, 0.002f},
    {kTranslateZChannel, kTranslateZId, "ztran", 0, kNoMinimum, 0.002f},
};

CChannel* MakeChannel(actor* owner, const StandardChannel& kind, int flags = 0) {
    CChannel* channel = NewObject<CChannel>(kind.type);
    channel->Init(kind.name, 1, kind.id, owner, flags);
    channel->SetDisplayName(DisplayPartName(kind.name).c_str());
    channel->SetMin(kind.minimum);
    channel->SetForGood(kind.value);
    channel->SetTrackingScale(kind.step);
    channel->SetSensitivity(kind.step);
    return channel;
}

bool EqualNoCase(std::string_view a, std::string_view b) {
    return a.size() == b.size() && strncasecmp(a.data(), b.data(), a.size()) == 0;
}

constexpr int32_t kTargetDoesNotMatch = 61;

}  // namespace

void actor::AddChannel(CChannel* channel, bool keepPlace) {
    if (channel->IsKindOf(kAnySmoothScaleChannel)) {
        hasSmoothScaling = true;
        static_cast<CSmoothScaleChannel*>(channel)->preScale = !FindChannelById(kSmoothScaleId);
    }

    const bool isDeformer = channel->IsKindOf(kDeformerPropChannel);
    if (!keepPlace && channel->IsKindOf(kTargetGeomChannel)) {
        const CChannel* lastDeformer =
            channels.FindLast([](const CChannel* other) { return other->IsKindOf(kDeformerPropChannel); });
        channels.InsertAfter(channel, lastDeformer);
    } else if (!keepPlace && isDeformer) {
        channels.Prepend(channel);
    } else {
        channels.Append(channel);
    }
    if (scene) scene->sceneFlags |= kChannelAdded;
}

void actor::PrependChannel(CChannel* channel) {
    AddChannel(channel, true);
    channels.MoveTo(channel, 0);
}

void actor::ChannelRemoved(CChannel* channel) {
    if (channel == currentChannel) {
        currentChannel = nullptr;
        const auto isOther = [&](const CChannel* other) {
            return other != channel && !other->IsHidden() && !other->IsRelative();
        };
        SetCurrentChannel(channels.Find(isOther));
    }
    channels.Remove(channel);
    hasSmoothScaling = FindChannelOfKind(kAnySmoothScaleChannel);
    if (scene) scene->sceneFlags |= kSelectionChanged | kChannelOrDeformerRemoved;
    delete channel;
}

CChannel* actor::CurrentChannel() {
    HasCurrentChannel();
    return currentChannel;
}

void actor::SetCurrentChannel(CChannel* channel) {
    if (channel == currentChannel || (channel && channel->owner != this)) return;
    currentChannel = channel;
    flags |= kActorChannelChosen;
    if (scene) scene->MarkCurrentChannelChanged();
}

bool actor::HasCurrentChannel() {
    if (!currentChannel)
        SetCurrentChannel(channels.Find([](const CChannel* c) { return !c->IsHidden() && !c->IsRelative(); }));
    return flags & kActorChannelChosen;
}

CChannel* actor::FindChannelByDisplayName(std::string_view name) {
    return channels.Find([&](const CChannel* channel) { return EqualNoCase(channel->displayName, name); });
}

CChannel* actor::FindChannelByName(std::string_view name) {
    const auto find = [&](std::string_view internal) {
        return channels.Find([&](const CChannel* channel) { return EqualNoCase(channel->internalName, internal); });
    };
    if (CChannel* channel = find(name)) return channel;
    const std::string internal = InternalPartName(name);
    return internal == name ? nullptr : find(internal);
}

void actor::SetForGood(int channelId, float value) {
    if (CChannel* channel = FindChannelById(channelId)) channel->SetForGood(value);
}

CChannel* actor::FindChannelById(int id) {
    return channels.Find([&](const CChannel* channel) { return channel->channelId == id; });
}

CChannel* actor::FindChannelOfKind(ObjectTypeCode kind) {
    return channels.Find([&](const CChannel* channel) { return channel->IsKindOf(kind); });
}

void actor::SetChannelValueByName(std::string_view name, float value) {
    if (CChannel* channel = FindChannelByName(name)) channel->SetValue(value);
}

void actor::SetChannelInitValueByName(std::string_view name, float value) {
    if (CChannel* channel = FindChannelByName(name)) channel->SetStoredValue(value);
}

int actor::GetChannelValueByName(std::string_view name, float* value) {
    CChannel* channel = FindChannelByName(name);
    if (!channel) return -1;
    *value = channel->GetValue();
    return 0;
}

void actor::SetChannelMinByName(std::string_view name, float minimum, bool clampOn) {
    CChannel* channel = FindChannelByName(name);
    if (!channel) return;
    channel->SetMin(minimum);
    channel->SetClampMin(clampOn);
}

void actor::SetChannelMaxByName(std::string_view name, float maximum, bool clampOn) {
    CChannel* channel = FindChannelByName(name);
    if (!channel) return;
    channel->SetMax(maximum);
    channel->SetClampMax(clampOn);
}

void actor::ReapplyChannels() {
    channels.ForEach([](CChannel* channel) { channel->Reapply(); });
    KeyThroughController();
}

void actor::KeyThroughController() {
    if (gCurrentAnimController) gCurrentAnimController->KeyCurrentFrame(this, false);
}

void actor::CreateStandardChannels() {
    for (const StandardChannel& kind : kBodyPartChannels) AddChannel(MakeChannel(this, kind));
}

void actor::CreateTransformChannels() {
    for (const StandardChannel& kind : kTransformChannels) AddChannel(MakeChannel(this, kind));
}

// They stand first and last in the list, in opposite directions, so that all between them acts about the joint.
void actor::CreateOffsetChannels(const Vector3& offset) {
    constexpr ObjectTypeCode kTypes[] = {kXOffsetChannel, kYOffsetChannel, kZOffsetChannel};
    constexpr const char* kNames[] = {"originX", "originY", "originZ"};
    constexpr const char* kBackNames[] = {"xOffB", "yOffB", "zOffB"};

    const auto make = [&](int axis, bool back) {
        const auto id = ChannelId(kXOffsetAId + 2 * axis + back);
        const char* name = (back ? kBackNames : kNames)[axis];
        return MakeChannel(this, {kTypes[axis], id, name, back ? -offset[axis] : offset[axis], kNoMinimum, 0.004f},
                           kChannelHidden);
    };
    for (int axis = 2; axis >= 0; --axis) {
        CChannel* channel = make(axis, false);
        channel->SetDisplayName(DisplayPathFromInternal(kNames[axis]).c_str());
        PrependChannel(channel);
    }
    for (int axis = 0; axis < 3; ++axis) AddChannel(make(axis, true));
    origin = origin0 = offset;
}

void actor::CreateRotateChannels(const char* axisOrder, const char* scaleName, const char* name1, const char* name2,
                                 const char* name3) {
    const char* names[] = {name1, name2, name3};
    for (int i = 0; i < 3 && axisOrder[i]; ++i) {
        const int axis = axisOrder[i] - 'x';
        if (axis < 0 || axis > 2) continue;
        CChannel* channel = MakeChannel(this, kRotations[axis]);
        channel->SetDisplayName(names[i]);
        AddChannel(channel);
    }
    if (IsKindOf(kLightType)) return;

    for (const StandardChannel& kind : kScales) {
        CChannel* channel = MakeChannel(this, kind);
        if (kind.id == kScaleId) channel->SetDisplayName(scaleName);
        AddChannel(channel);
    }
}

bool actor::AddMorphTarget(const GeomMesh* mesh, const char* name) {
    std::unique_ptr<targetGeom> channel(NewObject<targetGeom>(kTargetGeomChannel));
    channel->Setup(FreeChannelName(*this, name), 1, kTargetGeomId, this, 0, nullptr);
    if (!geometry || !channel->SetTargetGeometry(mesh)) {
        ShowMessage(kTargetDoesNotMatch);
        return false;
    }
    channel->FitDial();
    AddChannel(channel.release());
    return true;
}

void actor::CreateMorphFromDeformers(const char* name) {
    if (!geometry || geometry->numbVerts == 0) return;
    GeomMeshPtr shape(CopyGeomMesh(geometry));
    if (!shape) return;
    for (CChannel* channel : channels) {
        if (channel->IsKindOf(kDeformerPropChannel) || channel->IsKindOf(kTargetGeomChannel))
            channel->Deform(shape->verts, shape->numbVerts, origin);
    }
    if (!AddMorphTarget(shape.get(), name)) return;
    SetChangedForDisplay(true);
    UpdateTransforms();
    if (scene) scene->sceneFlags |= kSelectionChanged;
}

void actor::LoadMorphTarget(const char* path, const char* name, int volume, int folder) {
    CFolderContext place;
    place.SaveVolume();
    place.SetVolume(volume, folder);
    if (scene) scene->Notify(cmdWatchCursor);
    std::string problem;
    const GeomMeshPtr mesh(ReadObjFile(path, {}, &problem));
    if (!mesh && problem.empty()) ShowNotOpened(path);
    if (!problem.empty()) ShowWarningText(problem);
    if (mesh) AddMorphTarget(mesh.get(), name);
    if (scene) scene->Notify(cmdArrowCursor);
    place.RestoreVolume();
}
