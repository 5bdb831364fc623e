#include "tavex/scene/universe/scene_editing.h"
#include "tavex/scene/actor/turn_keys.h"

#include "tavex/base/alert_hook.h"
#include "tavex/base/arrays.h"
#include "tavex/base/resource_ids.h"
#include "tavex/base/vectors_and_matrices.h"
#include "tavex/base/vlcore/PublicAPI/image.h"
#include "tavex/base/vlcore/PublicAPI/windows_and_events.h"
#include "tavex/scene/actor/actor.h"
#include "tavex/scene/actor/limbs.h"
#include "tavex/scene/actor/zone_partners.h"
#include "tavex/scene/anim_controller.h"
#include "tavex/scene/channels/channel_kinds.h"
#include "tavex/scene/deform/joint_bend.h"
#include "tavex/scene/deform/smooth_scale.h"
#include "tavex/scene/figure/clothes.h"
#include "tavex/scene/figure/kept_keys.h"
#include "tavex/scene/globals.h"
#include "tavex/scene/scene_listener.h"
#include "tavex/scene/universe/carried_sizes.h"
#include "tavex/scene/universe/lookups.h"
#include "tavex/scene/universe/scene_state.h"
#include "tavex/scene/universe/universe.h"

// ---- Values of single channels ----

namespace {

CChannel* FindByName(actor* object, std::string_view name) {
    CChannel* channel = object->FindChannelByName(name);
    return channel ? channel : object->FindChannelByDisplayName(name);
}

}  // namespace

void ChannelCopyValue(CChannel* source, CChannel* target, float factor) {
    float value = 0;
    {
        const Restoring raw(source->owner->scene->rawValues, true);
        value = source->GetValue();
    }
    target->SetValue(value * factor);
    if (!VLIsAltDown()) return;
    const auto [least, greatest] = std::minmax({source->min * factor, source->max * factor});
    target->SetMin(factor >= 0 ? source->min : least);
    target->SetMax(factor >= 0 ? source->max : greatest);
}

void CUniverse::CopyChannelValue(std::string_view sourceActor, std::string_view sourceChannel,
                                 std::string_view targetActor, std::string_view targetChannel, float factor, int id) {
    actor* from = FindForCurrentFigure(*this, sourceActor);
    actor* to = FindForCurrentFigure(*this, targetActor);
    if (!from || !to) return;

    CChannel* source = FindByName(from, sourceChannel);
    CChannel* target = FindByName(to, targetChannel);
    if (id != -1 && (!source || !target || source->channelId != id || target->channelId != id)) {
        source = from->FindChannelById(id);
        target = to->FindChannelById(id);
    }
    if (!source || !target) return;

    ChannelCopyValue(source, target, factor);
}

void CUniverse::NegateChannel(std::string_view actorName, std::string_view channelName, int id) {
    actor* object = FindForCurrentFigure(*this, actorName);
    if (!object) return;
    CChannel* channel = FindByName(object, channelName);
    if (!channel) channel = object->FindChannelById(id);
    if (channel) channel->SetValue(-channel->GetValue());
}

// ---- The joints of the other side ----

namespace {

Vector3 Mirrored(const Vector3& point) {
    return {-point.x, point.y, point.z};
}

Matrix4 Mirrored(const Matrix4& matrix) {
    Matrix4 mirror, result;
    MatrixScale(-1, 1, 1, mirror);
    MatrixMultiply(mirror, matrix, result);
    MatrixMultiply(result, mirror, result);
    return result;
}

void MirrorSpheres(const CZoneChannel& source, CZoneChannel& target) {
    target.SetSphereMatrices(Mirrored(source.innerSphere.matrix), Mirrored(source.outerSphere.matrix),
                             source.hasSphereMats);
}

void MirrorJoint(const CJointChannel& source, CJointChannel& target, actor* targetActor) {
    if (source.IsTwist()) {
        const float sign = source.Axis() == 0 ? -1 : 1;  // along x the twist runs the other way
        target.startPt = sign * source.startPt;
        target.endPt = sign * source.endPt;
    } else {
        target.center = Mirrored(source.center);
        targetActor->SetOriginPoint(target.center, true);

        const auto [a, b, c, d] = source.GetAngles();
        if (source.Axis() == 0) {
            target.SetAngles(a, b, c, d);
        } else {
            target.SetAngles(180 - d, 180 - c, 180 - b, 180 - a);
        }
        target.SetDoBulge(source.doBulge);
        target.SetPosBulgeLeft(source.posBulgeLeft);
        target.SetPosBulgeRight(source.posBulgeRight);
        target.SetNegBulgeLeft(source.negBulgeLeft);
        target.SetNegBulgeRight(source.negBulgeRight);
        target.SetJointMult(source.jointMult);
    }
    MirrorSpheres(source, target);
}

void MirrorSmoothScale(const CSmoothScaleChannel& source, CSmoothScaleChannel& target) {
    const auto [a, b, c, d] = source.limits;
    if (target.axis == 0) {
        target.SetLimits(-d, -c, -b, -a);
    } else {
        target.SetLimits(a, b, c, d);
    }
    MirrorSpheres(source, target);
}

// The channels of the same kinds that serve the joints of children are mirrored with those.
CJointChannel* OwnJoint(const actor& object, int id) {
    return dynamic_cast<CJointChannel*>(object.channels.Find([&](const CChannel* channel) {
        const auto* joint = dynamic_cast<const CJointChannel*>(channel);
        return joint && joint->channelId == id && !joint->IsFlipped();
    }));
}

// The neighbours across the joint keep channels of their own for it, with spheres of their own.
void MirrorPartners(const CZoneChannel& source, CZoneChannel& changed, void (*tell)(actor*, CZoneChannel*)) {
    changed.RecalcWeights();
    if (!changed.owner->figure) return;
    for (actor* part : changed.owner->figure->actors) tell(part, &changed);
    const CZoneChannel* across = FindPartner(source);
    CZoneChannel* mirrored = FindPartner(changed);
    if (!across || !mirrored) return;
    MirrorSpheres(*across, *mirrored);
    mirrored->RecalcWeights();
}

}  // namespace

void CUniverse::MirrorJointSetup(std::string_view sourceActor, std::string_view targetActor) {
    actor* from = FindForCurrentFigure(*this, sourceActor);
    actor* to = FindForCurrentFigure(*this, targetActor);
    if (from && to) ActorMirrorJoints(from, to);
}

void ActorMirrorJoints(const actor* from, actor* to) {
    to->SetEndPoint(Mirrored(from->endPoint));
    to->SetOrientation(from->orientation[0], -from->orientation[1], -from->orientation[2], false);

    for (int id = kJointXId; id <= kTwistZId; ++id) {
        auto* source = OwnJoint(*from, id);
        auto* target = OwnJoint(*to, id);
        if (!source || !target) continue;
        MirrorJoint(*source, *target, to);
        MirrorPartners(*source, *target, source->IsTwist() ? SyncZoneFramePartnersInActor : SyncJointPartnersInActor);
    }
    const int count = std::min(from->channels.GetCount(), to->channels.GetCount());
    for (int place = 1; place <= count; ++place) {
        const auto* source = dynamic_cast<CSmoothScaleChannel*>(from->channels.GetAt(place));
        auto* target = dynamic_cast<CSmoothScaleChannel*>(to->channels.GetAt(place));
        if (!source || !target) continue;
        MirrorSmoothScale(*source, *target);
        MirrorPartners(*source, *target, SyncSmoothScalePartnersInActor);
    }
    to->RefreshAfterPose();
}

// ---- Settings of the scene ----

void CUniverse::SetUseLimits(bool on) {
    gUseLimits = on;
    if (on) ForEachActor(ActorClampKeys);
}

void CUniverse::SetGenitalsOn(bool on) {
    on = on && !disableGenitals;
    bool complete = true;
    for (figure* object : figures) {
        const auto part = [&](const char* name) {
            return object->actors.Find([&](const actor* other) { return other->HasBaseName(name); });
        };
        actor* hip = part("hip");
        CChannel* shape = hip ? hip->FindChannelById(kGeomChanId) : nullptr;
        if (!shape) {
            complete = false;
            break;
        }
        shape->SetForGood(on ? 0 : 1);
        shape->RotationTrack();
        if (actor* genital = part("genital")) genital->SetVisible(on);
    }
    if (complete) Notify(cmdEvaluateRedraw);
}

void CUniverse::SetGenitalsDisabled(bool disabled) {
    disableGenitals = disabled;
    if (disabled) SetGenitalsOn(false);
}

void CUniverse::SetPaperTexture(int index) {
    constexpr int kFirstPicture = 30301;
    if (index == paperTexture) return;
    paperTexture = index;
    paperImage.reset();
    if (index < 0 || index > 9) return;

    paperImage = std::make_unique<TVLImage>(kFirstPicture + index, 0, std::nullopt, VLImageMemory::Plain);
    if (paperImage->IsValid()) return;
    paperImage.reset();
    paperTexture = -1;
}

void CUniverse::HideAllCameras() {
    for (actor* object : actors) {
        if (object->IsKindOf(kCameraType)) object->SetVisible(false);
    }
}

void CUniverse::ReduceOrResampleKeys(int scope, int operation, int step, int start, int end) {
    enum { kReduce = 1, kResample = 2 };
    enum { kCurrentActor = 1, kCurrentFigure = 2, kEverything = 3 };
    if (operation != kReduce && operation != kResample) return;

    // The last frame gets a key, too, when the steps lead there.
    const int behind = step > 0 && (end - start) % step == 0 ? end + 1 : end;
    const auto thinActor = [&](actor* object) {
        operation == kReduce ? object->ReduceKeys(start, end) : object->ResampleKeys(start, behind, step);
    };
    const auto thinFigure = [&](figure* object) {
        operation == kReduce ? object->ReduceKeys(start, end) : object->ResampleKeys(start, behind, step);
        Notify(cmdBodyPartMoved);
    };
    const ForWhom both(*this, Whom::Both);
    if (scope == kCurrentActor) std::ranges::for_each(both.elements, thinActor);
    if (scope == kCurrentFigure) std::ranges::for_each(both.figures, thinFigure);
    if (scope == kEverything) {
        actors.ForEach(thinActor);
        figures.ForEach(thinFigure);
    }
}

// ---- Walks ----

void FigureRefreshFromKeys(figure* object) {
    object->RefreshFromKeys();
}

void FigureResetOrigin(figure* object) {
    for (const bool restsOnOthers : {false, true})  // whose places count then
        for (actor* part : object->actors)
            if (RestsOnSomething(*part) == restsOnOthers) ActorReapplyAndRefresh(part);
    FigureCentreBody(object);
}

void FigureCentreBody(figure* object) {
    actor* const body = object->root;
    if (!body || body->IsLocked()) return;
    for (const int id : {kRotateXId, kRotateYId, kRotateZId}) {
        const CChannel* const turn = body->FindChannelById(id);
        if (turn && std::ranges::any_of(turn->track->Keys(), &KeyRecord::value)) return;
    }
    body->SetOriginPoint(CentreOfBody(*object), true);
}

void FigureRaise(figure* object, float up) {
    actor* const body = object->PartNamed("BODY");
    if (body && !body->IsLocked()) ActorMoveAtAllKeys(body, body->DialsForWay({0, up, 0}));
}

float FigureLowestPointAtRest(figure* object) {
    SceneState present(*object->scene);
    FigureResetOrigin(object);
    object->scene->UpdateFigure(object);
    const float lowest = object->LowestPoint();
    present.PutBack();
    object->scene->UpdateFigure(object);
    return lowest;
}

// Against its mesh, with all that carries it.
static float SizeInWorld(const actor& object) {
    return MatrixGetScale(AffineProduct(object.GetScaleMatrix(), object.GetWorldMatrix())).y;
}

// How far the poses at these frames lift a figure of that height above where it stands when it is restored.
static std::vector<float> LiftsWithHeight(figure& person, float heads, const std::vector<int>& frames) {
    CUniverse& scene = *person.scene;
    CAnimController& time = *scene.animController;
    const float frameBefore = time.CurrentFrame();
    SceneState present(scene);
    if (heads != person.canonType) {
        person.canonType = heads;
        person.ApplyCanonType(person.CanonTypeCommand());
    }
    const auto lowestPoints = [&](auto restore) {
        std::vector<float> lowest;
        for (const int frame : frames) {
            time.SetCurrentFrame(float(frame), false, false);
            restore();
            scene.UpdateFigure(&person);
            lowest.push_back(person.LowestPoint());
        }
        return lowest;
    };
    for (CChannel* channel : person.root->channels) channel->KeyAllWithValue(channel->initValue);
    FigureCentreBody(&person);
    std::vector<float> lifts = lowestPoints([] {});
    const std::vector<float> atRest = lowestPoints([&] { FigureResetOrigin(&person); });
    std::ranges::transform(lifts, atRest, lifts.begin(), std::minus());
    time.SetCurrentFrame(frameBefore, false, false);
    present.PutBack();
    scene.UpdateFigure(&person);
    return lifts;
}

void FigureLiftLike(figure* object, float heads, int fromFrame, int toFrame) {
    actor* const trunk = TrunkOf(*object);
    CChannel* const height = trunk ? trunk->FindChannelById(kTranslateYId) : nullptr;
    if (heads == object->canonType || !height || trunk->IsLocked()) return;
    std::vector<int> frames;
    if (height->track->IsStatic()) frames = {int(object->scene->animController->CurrentFrame())};
    for (const KeyRecord& key : height->track->Keys())
        if (!height->track->IsStatic() && key.frame >= fromFrame && key.frame <= toFrame) frames.push_back(key.frame);

    const Restoring quiet(gBatchUpdate, true);
    const std::vector<float> wanted = LiftsWithHeight(*object, heads, frames),
                             present = LiftsWithHeight(*object, object->canonType, frames);
    for (size_t i = 0; i < frames.size(); ++i) {
        const Vector3 missing = trunk->DialsForWay({0, wanted[i] - present[i], 0});
        for (int axis = 0; axis < 3; ++axis) {
            CChannel* const place = missing[axis] == 0 ? nullptr : trunk->FindChannelById(kTranslateXId + axis);
            if (place) place->SetValueAtFrame(place->ValueAtFrame(float(frames[i])) + missing[axis], frames[i]);
        }
    }
}

void FigureTakeClothesAlong(figure* wearer) {
    if (!wearer->scene || !wearer->root || !wearer->root->parent) return;
    actor& holder = *wearer->root->parent;
    const float size = SizeInWorld(*wearer->root);
    for (figure* worn : PointerListOf<figure>(wearer->scene->figures)) {
        actor* const body = worn->root;
        if (!body || body->parent == &holder || worn == wearer || WearerOf(worn) != wearer) continue;
        if (Carries(*wearer->root, body)) continue;
        // It was given the size of the wearer or the wearer's dials.
        const float own = SizeInWorld(*body), before = MatrixGetScale(body->ParentFrame()).y;
        const float there = own * MatrixGetScale(wearer->root->ParentFrame()).y / std::max(before, 1e-6f);
        const bool fitsAsItIs = std::abs(own - size) <= std::abs(there - size);
        body->SetParent(&holder, {.keepsPlace = fitsAsItIs, .joinsFigure = true});
        if (!fitsAsItIs) body->isRigid = wearer->root->isRigid;
    }
}

void FigureShow(figure* wearer, bool on) {
    for (figure* object : WithClothes(*wearer)) object->SetDisplayOn(on);
}

figure* FigureNext(const CUniverse& scene, figure* wearer) {
    if (wearer && wearer->displayOn) return wearer;
    return scene.figures.Find([](const figure* object) { return object->displayOn; });
}

void FigureClampKeys(figure* object) {
    object->actors.ForEach(ActorClampKeys);
}

void FigureRotationTrack(figure* object) {
    for (actor* part : object->actors) part->RotationTrack();
}

void FigureSolveChains(figure* object) {
    object->SolveChains();
}

void ActorKeepAim(actor* object) {
    if (object->pointAtChannel && object->pointAtChannel->target)
        object->SetParent(object->parent, {.keepsPlace = true});
}

void ActorStopPointing(actor* object) {
    if (!object->IsKindOf(kBodyPartType)) ActorKeepAim(object);
    object->SetPointAtTarget(nullptr);
}

void ChannelChangeValues(CChannel* object, const std::function<float(float)>& change) {
    object->staticValue = change(object->staticValue);
    for (int i = 0; i < object->track->KeyCount(); ++i) {
        float& value = object->track->KeyAt(i)->value;
        value = change(value);
    }
    object->InvalidateSpline();
    object->owner->MarkChanged();
    object->owner->Invalidate();
}

void ActorMoveAtAllKeys(actor* object, const Vector3& way) {
    for (int axis = 0; axis < 3; ++axis) {
        CChannel* const channel = way[axis] == 0 ? nullptr : object->FindChannelById(kTranslateXId + axis);
        if (channel) ChannelChangeValues(channel, [&](float value) { return value + way[axis]; });
    }
}

// Where the joint of a hand or foot is in the world when its limb and all that carries that are at rest, and where the
// limb ends then. Only the legs of the usual build end where feet have been modelled.
struct EndAtRest {
    Vector3 joint;
    JointPoints ofLimb;
};
static EndAtRest EndOfLimbAtRest(actor& goal) {
    actor& body = *goal.figure->root;
    const auto putToRest = [](actor& part) {
        for (int id = kRotateXId; id <= kScaleId; ++id)
            if (CChannel* channel = part.FindChannelById(id))
                id < kScaleXId ? channel->SetValue(0) : channel->Reapply();
    };
    const auto place = [&](const Vector3& point, const actor& carrier) {
        return MatrixTransformPoint(point, carrier.displayMatrix);
    };
    EndAtRest end;
    {
        const KeptKeys keys(*goal.figure);
        putToRest(goal);
        for (actor* part = goal.nonInkyParent; part && part != &body; part = part->parent) putToRest(*part);
        body.UpdateTransforms();
        goal.UpdateTransforms();
        const actor& limb = *goal.nonInkyParent;
        goal.ComputeJointPoints();
        end = {place(goal.origin, goal),
               {place(goal.origin, limb), place(goal.endPoint, limb), place(goal.sidePoint, limb)}};
    }
    body.UpdateTransforms();
    goal.UpdateTransforms();
    return end;
}

// A hand or foot that something else than its limb holds, and that was never stored elsewhere, returns to the end of
// the limb.
static void PutWhereItRests(actor& goal) {
    for (int axis = 0; axis < 3; ++axis) {
        const CChannel* const channel = goal.FindChannelById(kTranslateXId + axis);
        if (!channel || channel->initValue != 0) return;
    }
    constexpr float kNear = 1e-4f;
    const auto [joint, ofLimb] = EndOfLimbAtRest(goal);
    if (RestsOnSomething(goal)) {  // which may be turned
        goal.worldSidePoint = ofLimb.side;
        return goal.AlignToJoint(true, false, &ofLimb.origin, &ofLimb.end);
    }
    const Vector3 way = ofLimb.origin - joint;
    if (Length(way) > kNear) goal.MoveInWorld(way);
}

void ActorReapplyAndRefresh(actor* object) {
    object->ReapplyChannels();
    const inkyChain* const chain = object->figure && object->figure->root ? object->goalOfChain.Get() : nullptr;
    if (chain && object->nonInkyParent && (chain->IsOn() || RestsOnSomething(*object))) PutWhereItRests(*object);
    object->RefreshAfterPose();
}

void ActorClampKeys(actor* object) {
    for (CChannel* channel : object->channels) channel->ClampKeys();
}

void ActorKeyAtCurrentFrame(actor* object) {
    object->KeyChannelsAtCurrentFrame(false);
}

static void AddKeysOnTheWay(actor* object, int fromFrame, int toFrame, auto isConcerned) {
    for (CChannel* channel : object->channels) {
        if (!isConcerned(*channel->track)) continue;
        KeyTurnAsShown(*channel, fromFrame, toFrame);
        channel->track->AddKeysInRange(fromFrame, toFrame);
    }
    object->Invalidate();
}

void ActorKeyRange(actor* object, int fromFrame, int toFrame) {
    fromFrame = std::max(fromFrame, 0);
    toFrame = std::min(toFrame, object->scene->animController->LastFrame());
    if (fromFrame <= toFrame) AddKeysOnTheWay(object, fromFrame, toFrame, [](const CKeyTrack&) { return true; });
}

void ActorDropKeysBehind(actor* object, int lastFrame) {
    const auto goesOn = [lastFrame](const CKeyTrack& track) { return track.Keys().back().frame > lastFrame; };
    const bool turnsOn = object->channels.Find(
        [&](const CChannel* channel) { return channel->track->flags & kQuaternionTrack && goesOn(*channel->track); });
    AddKeysOnTheWay(object, lastFrame, lastFrame, [&](const CKeyTrack& track) {
        if (track.flags & kQuaternionTrack) return turnsOn && track.KeyCount() > 1;
        const int before = track.KeyIndexAtOrBefore(lastFrame);
        return goesOn(track) && before >= 0 && track.ValueAt(float(lastFrame)) != track.KeyAt(before)->value;
    });
    for (CChannel* channel : object->channels) channel->track->DeleteKeysInRange(lastFrame + 1, INT32_MAX);
}

void ActorKeyFrames(const actor* object, std::set<int>& frames) {
    for (const CChannel* channel : object->channels)
        for (const KeyRecord& key : channel->track->Keys()) frames.insert(key.frame);
}

void LightRefreshChannels(actor* object) {
    if (object->IsKindOf(kLightType)) object->RefreshChannels();
}

void LightReapplyAndUpdate(actor* object) {
    if (!object->IsKindOf(kLightType)) return;
    object->ReapplyChannels();
    object->UpdateTransforms();
}

void LightRotationTrack(actor* object) {
    if (object->IsKindOf(kLightType)) object->RotationTrack();
}

void LightApplyDisplaySetting(actor* object) {
    if (!object->IsKindOf(kLightType)) return;
    const bool on = object->scene && object->scene->display.lightDisplay;
    if (on) object->SetChangedForDisplay(true);
    object->SetVisible(on);
}

// ---- Memory ----

int32_t BuiltInFigureMemory(int command) {
    static constexpr struct {
        int first, second;
        int32_t bytes;
    } kFigures[] = {
        {1313, 1329, 3800000}, {1314, 1330, 1500000}, {1315, 1331, 3350000}, {1316, 1332, 1500000},
        {1317, 1333, 3800000}, {1318, 1334, 1500000}, {1319, 1335, 3600000}, {1320, 1336, 1500000},
        {1321, 1337, 4100000}, {1322, 1338, 1500000}, {1323, 1339, 4000000}, {1324, 1340, 1600000},
        {1325, 1341, 3100000}, {1326, 1342, 1600000}, {1327, 1343, 3300000}, {1328, 1344, 1600000},
        {1104, 1128, 1000000}, {1078, 1120, 1300000}, {1217, 1218, 1400000}, {1077, 1121, 3900000},
        {1102, 1122, 1000000}, {1080, 1123, 1300000}, {1079, 1124, 3900000}, {1103, 1125, 1000000},
    };
    for (const auto& [first, second, bytes] : kFigures) {
        if (command == first || command == second) return bytes;
    }
    return 4000000;
}

bool CheckFreeMemory(int32_t bytes) {
    if (MemoryAvailable(bytes)) return true;
    CallAlertHook(AlertKind::Notice, kNoMemoryAlert);
    return false;
}
