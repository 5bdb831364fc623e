// The channels of an actor: which keyword stands for which kind, and what all kinds have in common.

#include <set>

#include "tavex/base/rotation_angles.h"
#include "tavex/base/text_lines_and_paths.h"
#include "tavex/fileformat/blocks.h"
#include "tavex/fileformat/internal_names.h"
#include "tavex/scene/anim_controller.h"
#include "tavex/scene/channels/channel_kinds.h"
#include "tavex/scene/channels/value_operations.h"
#include "tavex/scene/deform/curve.h"
#include "tavex/scene/deform/joint_bend.h"
#include "tavex/scene/deform/magnet.h"
#include "tavex/scene/deform/morph_target.h"
#include "tavex/scene/deform/smooth_scale.h"
#include "tavex/scene/object_factory.h"
#include "tavex/scene/props/camera.h"
#include "tavex/scene/universe/lookups.h"
#include "tavex/scene/universe/universe.h"

namespace {

// What a channel is good for decides which files hold it.
enum class Role {
    Definition,
    Turn,
    Move,
    Scale,
    CarriedScale,
    Shape,
    Light,
    DepthMap,
    Framing,
    Morph,
    Geometry,
    Deformer
};

struct ChannelType {
    std::string_view keyword;
    ObjectTypeCode type;
    int id;
    Role role = Role::Definition;
    bool isHidden = false;  // when it is made
};

constexpr ChannelType kTypes[] = {
    {"rotateX", kRotateXChannel, kRotateXId, Role::Turn},
    {"rotateY", kRotateYChannel, kRotateYId, Role::Turn},
    {"rotateZ", kRotateZChannel, kRotateZId, Role::Turn},
    {"translateX", kTranslateXChannel, kTranslateXId, Role::Move},
    {"translateY", kTranslateYChannel, kTranslateYId, Role::Move},
    {"translateZ", kTranslateZChannel, kTranslateZId, Role::Move},
    {"scaleX", kScaleXChannel, kScaleXId, Role::Scale},
    {"scaleY", kScaleYChannel, kScaleYId, Role::Scale},
    {"scaleZ", kScaleZChannel, kScaleZId, Role::Scale},
    {"scale", kScaleChannel, kScaleId, Role::Scale},
    {"propagatingScale", kPropagatingScaleChannel, kScaleId, Role::CarriedScale},
    {"propagatingScaleX", kPropagatingScaleXChannel, kScaleXId, Role::CarriedScale},
    {"propagatingScaleY", kPropagatingScaleYChannel, kScaleYId, Role::CarriedScale},
    {"propagatingScaleZ", kPropagatingScaleZChannel, kScaleZId, Role::CarriedScale},
    {"focal", kFocalChannel, kFocalId, Role::Turn},
    {"xOffsetA", kXOffsetChannel, kXOffsetAId, Role::Definition, true},
    {"xOffsetB", kXOffsetChannel, kXOffsetBId, Role::Definition, true},
    {"yOffsetA", kYOffsetChannel, kYOffsetAId, Role::Definition, true},
    {"yOffsetB", kYOffsetChannel, kYOffsetBId, Role::Definition, true},
    {"zOffsetA", kZOffsetChannel, kZOffsetAId, Role::Definition, true},
    {"zOffsetB", kZOffsetChannel, kZOffsetBId, Role::Definition, true},
    {"kdRed", kKdRedChannel, kKdRedId, Role::Light},
    {"kdGreen", kKdGreenChannel, kKdGreenId, Role::Light},
    {"kdBlue", kKdBlueChannel, kKdBlueId, Role::Light},
    {"taperX", kTaperXChannel, kTaperXId, Role::Shape},
    {"taperY", kTaperYChannel, kTaperYId, Role::Shape},
    {"taperZ", kTaperZChannel, kTaperZId, Role::Shape},
    {"kdIntensity", kKdIntensityChannel, kKdIntensityId, Role::Light},
    {"jointX", kJointChannel, kJointXId, Role::Definition, true},
    {"jointY", kJointChannel, kJointYId, Role::Definition, true},
    {"jointZ", kJointChannel, kJointZId, Role::Definition, true},
    {"twistX", kJointChannel, kTwistXId, Role::Definition, true},
    {"twistY", kJointChannel, kTwistYId, Role::Definition, true},
    {"twistZ", kJointChannel, kTwistZId, Role::Definition, true},
    {"smoothScaleX", kSmoothScaleChannel, kSmoothScaleId, Role::Definition, true},  // these three stand together
    {"smoothScaleY", kSmoothScaleChannel, kSmoothScaleId, Role::Definition, true},
    {"smoothScaleZ", kSmoothScaleChannel, kSmoothScaleId, Role::Definition, true},
    {"camAutoCenterX", kCamAutoCenterXChannel, kCamAutoCenterXId, Role::Framing},
    {"camAutoCenterY", kCamAutoCenterYChannel, kCamAutoCenterYId, Role::Framing},
    {"camAutoScale", kCamAutoScaleChannel, kCamAutoScaleId, Role::Framing},
    {"depthMapSize", kDepthMapSizeChannel, kDepthMapSizeId, Role::DepthMap},
    {"depthMapStrength", kDepthMapStrengthChannel, kDepthMapStrengthId, Role::DepthMap},
    {"targetGeom", kTargetGeomChannel, kTargetGeomId, Role::Morph},
    {"geomChan", kGeomChannel, kGeomChanId, Role::Geometry, true},
    {"curve", kCurveChannel, kCurveId, Role::Shape},
    {"handGrasp", kHandGraspChannel, kHandGraspId, Role::Turn},
    {"thumbGrasp", kThumbGraspChannel, kThumbGraspId, Role::Turn},
    {"handSpread", kHandSpreadChannel, kHandSpreadId, Role::Turn},
    {"deformerPropChan", kDeformerPropChannel, kDeformerPropChanId, Role::Deformer},
    {"waveAmplitude", kWaveAmplitudeChannel, kWaveAmplitudeId, Role::Light},
    {"waveFrequency", kWaveFrequencyChannel, kWaveFrequencyId, Role::Light},
    {"waveLength", kWaveLengthChannel, kWaveLengthId, Role::Light},
    {"waveStretch", kWaveStretchChannel, kWaveStretchId, Role::Light},
    {"waveSinusoidal", kWaveSinusoidalChannel, kWaveSinusoidalId, Role::Light},
    {"waveRectangular", kWaveRectangularChannel, kWaveRectangularId, Role::Light},
    {"waveTriangular", kWaveTriangularChannel, kWaveTriangularId, Role::Light},
    {"waveTurbulence", kWaveTurbulenceChannel, kWaveTurbulenceId, Role::Light},
    {"camAutoFocal", kCamAutoFocalChannel, kCamAutoFocalId, Role::Framing},
    {"liteFalloffStart", kLiteFalloffStartChannel, kLiteFalloffStartId, Role::Light},
    {"liteFalloffEnd", kLiteFalloffEndChannel, kLiteFalloffEndId, Role::Light},
    {"liteAttenStart", kLiteAttenStartChannel, kLiteAttenStartId, Role::Light},
    {"liteAttenuation", kLiteAttenStartChannel, kLiteAttenStartId, Role::Light},
    {"wavePhase", kWavePhaseChannel, kWavePhaseId, Role::Light},
    {"waveAmplitudeNoise", kWaveAmplitudeNoiseChannel, kWaveAmplitudeNoiseId, Role::Light},
    {"waveOffset", kWaveOffsetChannel, kWaveOffsetId, Role::Light},
    {"valueParm", kValueParmChannel, kValueParmId, Role::Definition},
    {"pointAtParm", kPointAtChannel, kPointAtParmId, Role::Definition},
    {"liteAttenEnd", kLiteAttenEndChannel, kLiteAttenEndId, Role::Light},
};

// ---- Reading ----

int SmoothScaleAxis(const ChannelType& type) {
    return type.keyword.back() - 'X';
}

std::unique_ptr<CChannel> NewChannel(const ChannelType& type, std::string_view name, actor& owner) {
    std::unique_ptr<CChannel> channel(NewObject<CChannel>(type.type, owner.scene));
    if (!channel) return nullptr;
    const int flags = type.isHidden ? kChannelHidden : 0;
    GeomMesh* mesh = owner.geometry;
    switch (type.type) {
        case kJointChannel:
            static_cast<CJointChannel&>(*channel).Setup(nullptr, name, 1, type.id, &owner, flags, mesh, nullptr, 0, 0,
                                                        0, 0, 0, 0);
            break;
        case kSmoothScaleChannel:
            static_cast<CSmoothScaleChannel&>(*channel).Setup(nullptr, name, 1, type.id, &owner, flags, mesh, nullptr,
                                                              SmoothScaleAxis(type), 0, 0, 0, 0);
            break;
        case kCurveChannel:
            static_cast<CCurveChannel&>(*channel).Setup(nullptr, name, 1, type.id, &owner, flags, mesh);
            break;
        case kTargetGeomChannel:
            static_cast<targetGeom&>(*channel).Setup(name, 1, type.id, &owner, flags, nullptr);
            break;
        default: channel->Init(name, 1, type.id, &owner, flags);
    }
    if (type.type == kGeomChannel) channel->track->SetKeyFlags(0, kConstantKey);
    if (type.type == kPointAtChannel) {
        channel->AddDependent(&owner);
        owner.SetPointAtChannel(static_cast<pointAtParm*>(channel.get()));
    }
    return channel;
}

// Channels of different kinds may bear the same name.
CChannel* FindChannel(const ChannelType& type, std::string_view name, actor& owner) {
    const auto isSameKind = [&](const CChannel* channel) {
        return PlainKind(channel->typeCode) == type.type && channel->channelId == type.id;
    };
    CChannel* found = owner.channels.Find(
        [&](const CChannel* channel) { return isSameKind(channel) && StrEqualNoCase(channel->internalName, name); });
    if (found) return found;
    found = owner.FindChannelByName(name);
    return found && (SceneIO(kPoseIO) || isSameKind(found)) ? found : nullptr;
}

// A pose meets figures that have other channels than the one it was made on. Props that it brings along bend at several
// joints, each with channels of the same kinds.
CChannel* FindForPose(const ChannelType& type, actor& owner) {
    const bool isNewDeformer = SceneIO(kMakeDeformersIO) && type.type == kDeformerPropChannel;
    const bool isNewJoint = SceneIO(kMakePropsIO) && owner.IsKindOf(kAnyProp) &&
                            (type.type == kJointChannel || type.type == kSmoothScaleChannel);
    return isNewDeformer || isNewJoint || type.type == kTargetGeomChannel ? nullptr : owner.FindChannelById(type.id);
}

bool MayMakeChannel(const SceneReader& in, const ChannelType& type, const actor& owner) {
    if (!SceneIO(kPoseIO) || !SceneIO(kMergeIO) || in.newActors.contains(&owner)) return true;
    if (SceneIO(kMakeDeformersIO) && type.type == kDeformerPropChannel) return true;
    return SceneIO(kMakePropsIO | kMakeDeformersIO) && owner.IsKindOf(kAnyProp);
}

template <ChannelFlag flag>
void ReadFlag(SceneReader& in, CChannel& channel) {
    bool on = false;
    if (in.Read(on)) channel.flags = on ? channel.flags | flag : channel.flags & ~flag;
}

constexpr auto kCommonKeywords = KeywordTable<CChannel>({
    {"hidden", ReadFlag<kChannelHidden>},
    {"forceLimits", ReadFlag<kForceLimits>},
    {"name", [](SceneReader& in, CChannel& channel) { channel.SetDisplayName(in.ReadShownName()); }},
    {"initValue", Pass<float, &CChannel::SetStoredValue>},
    {"staticValue", Store<&CChannel::staticValue>},
    {"min", Pass<float, &CChannel::SetMin>},
    {"max", Pass<float, &CChannel::SetMax>},
    {"trackingScale",
     [](SceneReader& in, CChannel& channel) {
         if (in.Read(channel.trackingScale)) channel.SetSensitivity(channel.trackingScale);
     }},
    {"interpStyleLocked",
     [](SceneReader& in, CChannel& channel) {
         int32_t value = 0;
         if (in.Read(value)) channel.track->SetFlag(kInterpStyleLocked, value > 0);
     }},
    {"uniqueInterp", [](SceneReader&, CChannel&) {}},
});

// Library figures and older scenes have one of these steps for all morph targets.
bool HasUnfittedDial(const CChannel& channel) {
    return channel.IsKindOf(kTargetGeomChannel) && (channel.trackingScale == 1 || channel.trackingScale == 0.02f);
}

// For files by hand, which may leave the keys out.
void RestoreInitValue(CChannel& channel, bool hasStaticValue) {
    if (!hasStaticValue) channel.staticValue = channel.initValue;
    for (int i = 0; i < channel.track->KeyCount(); ++i) channel.track->KeyAt(i)->value = channel.initValue;
    channel.track->MarkSplineDirty();
}

// What the block brings, in its order there.
struct ReadChannels {
    std::vector<CChannel*> all;
    std::vector<int32_t> axes;                                  // of the rotations
    std::vector<int> frames;                                    // with keys of these
    std::vector<std::pair<ObjectTypeCode, std::string>> dials;  // that users name
};

// Of morph targets, deformers and other dials that users name. Older versions gave the same name to two of them: the
// second goes by the next number.
std::string NameOfDial(const ChannelType& type, const std::string& name, ReadChannels& read) {
    constexpr ObjectTypeCode kNamed[] = {kTargetGeomChannel, kValueParmChannel, kDeformerPropChannel};
    if (!std::ranges::count(kNamed, type.type)) return name;
    const std::string own = FreeName(name, [&](const std::string& taken) {
        return std::ranges::any_of(read.dials, [&](const auto& dial) {
            return dial.first == type.type && StrEqualNoCase(dial.second, taken);
        });
    });
    read.dials.emplace_back(type.type, own);
    return own;
}

// No lens has a negative length, whatever its file says.
void KeepLensLimits(CChannel& channel) {
    if (!channel.IsKindOf(kFocalChannel)) return;
    channel.flags |= kForceLimits;
    channel.SetMin(0);
}

// A morph that stands at 0 in all of its keys is no loss to a figure without it.
bool IsMissed(const ChannelType& type, std::string_view block) {
    if (type.role != Role::Morph) return true;
    SceneReader in(nullptr);
    in.OpenText(std::string(block), {});
    for (std::string_view word = in.Word(); !word.empty(); word = in.Word()) {
        int32_t frame = 0;
        float value = 0;
        if (word == "k" && in.Read(frame, value) && value != 0) return true;
    }
    return false;
}

void ReadChannelBlock(SceneReader& in, const ChannelType& type, actor& owner, ReadChannels& read) {
    std::string name = in.ReadValueLine();
    if (name.empty()) name = "chanWithNoName";
    name = NameOfDial(type, name, read);

    CChannel* channel = FindChannel(type, name, owner);
    const bool isPose = SceneIO(kPoseIO) && SceneIO(kMergeIO);
    if (!channel && isPose) channel = FindForPose(type, owner);
    const bool isNew = !channel;
    if (isNew && !MayMakeChannel(in, type, owner)) {
        gChannelWarning |= IsMissed(type, in.SkippedBlock()) && name != "hipGeom";
        return;
    }
    if (isNew) {
        channel = NewChannel(type, name, owner).release();
        if (!channel) return in.SkipBlock();
        owner.AddChannel(channel, true);
    }
    if (!std::ranges::count(read.all, channel)) read.all.push_back(channel);
    if (channel->channelId >= kRotateXId && channel->channelId <= kRotateZId)
        read.axes.push_back(channel->channelId - kRotateXId);

    std::vector<int> frames;
    bool hasStaticValue = false;
    if (!in.EnterBlock()) return;
    for (std::string_view word = in.NextKeyword(); !word.empty(); word = in.NextKeyword()) {
        hasStaticValue |= word == "staticValue";
        if (word == "keys") {
            frames = ReadKeysBlock(in, *channel, isNew);
        } else if (!kCommonKeywords.Read(in, word, *channel) && !ReadChannelKindKeyword(in, word, *channel)) {
            in.PassOver(word);
        }
    }
    KeepLensLimits(*channel);
    if (isNew && frames.empty()) RestoreInitValue(*channel, hasStaticValue);
    if (HasUnfittedDial(*channel)) static_cast<targetGeom&>(*channel).FitDial();
    if (channel->channelId >= kRotateXId && channel->channelId <= kRotateZId)
        read.frames.insert(read.frames.end(), frames.begin(), frames.end());
}

float Distance(const Matrix4& a, const Matrix4& b) {
    float squares = 0;
    for (size_t i = 0; i < std::size(a.m); ++i) squares += (a[i] - b[i]) * (a[i] - b[i]);
    return std::sqrt(squares);
}

// Entries tell a hand as it looks on its forearm. Inverse kinematics, a prop or somebody else may hold it now.
bool IsHandHeldElsewhere(const actor& owner) {
    return SceneIO(kNoTranslationIO) && owner.parent != owner.AnatomicalParent();
}
Matrix4 TurnOnHolder(actor& hand, const Matrix4& turnOnForearm, int frame) {
    CAnimController& time = *hand.scene->animController;
    const float present = time.CurrentFrame();
    time.SetCurrentFrame(float(frame), false, false);
    hand.scene->UpdateAndSolve();
    time.SetCurrentFrame(present, false, false);
    const DialAxes axes = {hand.orientationMatrix, hand.inverseOrientationMatrix};
    const Matrix4 inWorld = PlaceInWorld({turnOnForearm, {1, 1, 1}}, hand.AnatomicalParent()->GetWorldMatrix(), axes);
    return PlaceUnder(hand.ParentFrame(), inWorld, axes, Keeps::Shape).turn;
}

// A pose made for one order of the axes is given to an actor that turns in another, or a hand to one that is held
// elsewhere: at each of its keys the angles are replaced by those that lead to the same direction. Where the way
// between two keys would differ there are more of them.
void ConvertRotations(actor& owner, ReadChannels& read) {
    const RotationChannels own = owner.RotationOrder();
    const AxisOrder order = {read.axes[0], read.axes[1], read.axes[2]};
    const bool isPermutation = order[0] != order[1] && order[1] != order[2] && order[0] != order[2];
    const bool isHeldElsewhere = IsHandHeldElsewhere(owner);
    if ((order == own.order && !isHeldElsewhere) || !own.AreComplete() || !isPermutation) return;

    std::ranges::sort(read.frames);
    read.frames.erase(std::ranges::unique(read.frames).begin(), read.frames.end());
    if (read.frames.empty()) return;
    if (own.channels[0]->track->IsStatic()) read.frames.resize(1);

    const int first = read.frames.front(), last = read.frames.back();
    const auto anglesAt = [&](int frame) {
        Vector3 angles;
        for (int axis = 0; axis < 3; ++axis) angles[axis] = own.channels[axis]->track->ValueAt(float(frame));
        return angles;
    };
    std::vector<Matrix4> wanted;
    std::vector<Vector3> converted;
    Vector3 angles = isHeldElsewhere ? owner.rotationAngles : anglesAt(first);  // the next ones are the nearest to them
    for (int frame = first; frame <= last; ++frame) {
        Matrix4 turn = RotationOf(anglesAt(frame), order);
        if (isHeldElsewhere) turn = TurnOnHolder(owner, turn, frame);
        const Vector3 before = angles;
        MatrixToAngles(turn, angles, own.order, before);
        wanted.push_back(RotationOf(angles, own.order));
        converted.push_back(angles);
    }

    constexpr float kOneDegree = 0.025f;  // as distance of the matrices
    std::set<int> keyed;
    while (!read.frames.empty()) {
        for (const int frame : read.frames)
            for (int axis = 0; axis < 3; ++axis)
                own.channels[axis]->SetValueAtFrame(converted[size_t(frame - first)][axis], frame);
        owner.RotationTrack();
        keyed.insert(read.frames.begin(), read.frames.end());
        read.frames.clear();
        if (gQuatInterpolation) break;  // the way between two rotations is the same for every order

        float farthest = kOneDegree;
        int found = -1;
        for (int frame = first; frame <= last; ++frame) {
            if (keyed.contains(frame)) {
                if (found >= 0) read.frames.push_back(found);
                farthest = kOneDegree, found = -1;
                continue;
            }
            const float distance = Distance(wanted[size_t(frame - first)], RotationOf(anglesAt(frame), own.order));
            if (distance > farthest) farthest = distance, found = frame;
        }
    }
}

}  // namespace

void ReadChannelsBlock(SceneReader& in, actor& owner) {
    if (!in.EnterBlock()) return;
    ReadChannels read;
    for (std::string_view word = in.NextKeyword(); !word.empty(); word = in.NextKeyword()) {
        const auto* type = std::ranges::find(kTypes, word, &ChannelType::keyword);
        if (type == std::end(kTypes)) {
            in.PassOver(word);
        } else {
            ReadChannelBlock(in, *type, owner, read);
        }
    }

    // Lights, cameras and props have channels before they are read. Old cameras turn in another order than their file.
    if (!SceneIO(kMergeIO) && gSceneFileVersion >= 4) RestoreFileOrder(owner.channels, read.all);

    const bool isThreeTurns = read.axes.size() == 3;
    if (owner.IsKindOf(kCameraType)) {
        static_cast<camera&>(owner).UpgradeOldChannels(!SceneIO(kPoseIO));
        if (gSceneFileVersion < 3.8f && isThreeTurns) std::swap(read.axes[0], read.axes[2]);
    }
    if (isThreeTurns && SceneIO(kPoseIO)) ConvertRotations(owner, read);
    owner.UpdateTransforms();
}

// ---- Writing ----

namespace {

const ChannelType* TypeOf(const CChannel& channel) {
    const auto* type = std::ranges::find_if(kTypes, [&](const ChannelType& candidate) {
        return candidate.type == PlainKind(channel.typeCode) && candidate.id == channel.channelId;
    });
    if (type == std::end(kTypes)) return nullptr;
    return channel.IsKindOf(kAnySmoothScaleChannel) ? type + static_cast<const CSmoothScaleChannel&>(channel).axis
                                                    : type;
}

bool IsMoved(const CChannel& channel) {
    return std::ranges::any_of(channel.track->Keys(),
                               [&](const KeyRecord& key) { return key.value != channel.initValue; });
}

bool IsWritten(const CChannel& channel, Role role) {
    const actor& owner = *channel.owner;
    if (SceneIO(kMarkedIO) && !channel.IsChanged()) return false;
    const bool isKept = IsWhollyKept(owner);
    if (role == Role::Morph && SceneIO(kMovedMorphsIO) && !isKept && !IsMoved(channel)) return false;
    if (role == Role::Morph) return !SceneIO(kScalesIO) || SceneIO(kMorphsIO) || isKept;
    if (role == Role::Geometry) return !SceneIO(kScalesIO);
    if (SceneIO(kMorphsIO)) return false;

    const bool isAll = !SceneIO(kPoseIO) || isKept;
    const bool isOwnShape = SceneIO(kCustomGeometryIO) && owner.geometrySourceKind == kGeomCustom;
    switch (role) {
        case Role::Turn: return !SceneIO(kScalesIO);
        case Role::Move: return !SceneIO(kScalesIO | kNoTranslationIO);
        case Role::Scale: return isAll || SceneIO(kScalesIO) || isOwnShape || owner.IsKindOf(kCameraType);
        case Role::CarriedScale: return isAll || SceneIO(kScalesIO);
        case Role::Shape: return isAll || SceneIO(kScalesIO) || isOwnShape;
        case Role::DepthMap:
            return !SceneIO(kPoseIO) && (!SceneIO(kCurrentValuesIO) || (owner.IsKindOf(kAnyProp) && owner.figure));
        case Role::Framing: return !SceneIO(kPoseIO);
        case Role::Deformer: {
            const actor* const deformer = static_cast<const deformerPropChan&>(channel).deformer;
            const bool areKept = !SceneIO(kPoseIO) || SceneIO(kFigureDeformersIO);
            return !SceneIO(kScalesIO) && areKept && (!deformer || IsKeptWith(owner, *deformer));
        }
        case Role::Definition: return isAll;
        default: return true;
    }
}

void WriteCommon(SceneWriter& out, CChannel& channel) {
    const actor& owner = *channel.owner;
    const CKeyTrack& track = *channel.track;
    const bool isDeformer = channel.IsKindOf(kDeformerPropChannel) || IsDeformerPart(owner);
    if (IsDefinitionKept(owner) || (SceneIO(kFigureDeformersIO) && isDeformer)) {
        out("\t\t\tname ");
        out.AddShownName(channel.displayName, {1028});
        out("\n\t\t\tinitValue ", channel.initValue, "\n");
        out("\t\t\thidden ", channel.IsHidden(), "\n\t\t\tforceLimits ", channel.flags & kForceLimits, "\n");
        out("\t\t\tmin ", channel.min, "\n\t\t\tmax ", channel.max, "\n");
        out("\t\t\ttrackingScale ", channel.trackingScale, "\n");
    }
    WriteKeysBlock(out, channel);
    if (SceneIO(kPoseIO)) return;
    out("\t\t\tinterpStyleLocked ", (track.flags & kInterpStyleLocked) != 0, "\n");
    if (track.IsStatic()) out("\t\t\tstaticValue ", channel.staticValue, "\n");
    for (const auto& operation : channel.valueOps) operation->Write(out);
}

}  // namespace

void actor::WriteChannels(SceneWriter& out) {
    out(SceneIO(kSecondBlockIO) ? "\tikchannels\n\t\t{\n" : "\tchannels\n\t\t{\n");
    for (CChannel* channel : channels) {
        channel->KeepInStep();
        channel->Write(out);
    }
    out("\t\t}\n");
}

void CChannel::Write(SceneWriter& out) {
    const ChannelType* type = owner ? TypeOf(*this) : nullptr;
    if (!type || !IsWritten(*this, type->role)) return;
    out("\t\t", type->keyword, " ", Name{internalName}, "\n\t\t\t{\n");
    if (type->type == kGeomChannel) out("\t\t\tuniqueInterp\n");
    WriteCommon(out, *this);
    WriteChannelKind(out, *this);
    out("\t\t\t}\n");
}
