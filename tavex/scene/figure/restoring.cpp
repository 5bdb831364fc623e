#include "tavex/scene/figure/restoring.h"

#include "tavex/base/vectors_and_matrices.h"
#include "tavex/scene/actor/actor.h"
#include "tavex/scene/actor/unlocked.h"
#include "tavex/scene/anim_controller.h"
#include "tavex/scene/channels/channel.h"
#include "tavex/scene/figure/body_parts.h"
#include "tavex/scene/figure/figure.h"
#include "tavex/scene/figure/kept_keys.h"
#include "tavex/scene/globals.h"
#include "tavex/scene/universe/carried_sizes.h"
#include "tavex/scene/universe/scene_state.h"
#include "tavex/scene/universe/universe.h"

static bool IsRestoredUpright(actor& body) {
    return std::ranges::all_of(std::array{kRotateXId, kRotateYId, kRotateZId}, [&](int id) {
        const CChannel* const turn = body.FindChannelById(id);
        return !turn || turn->initValue == 0;
    });
}

Vector3 CentreOfStoredPlace(actor& body) {
    return IsRestoredUpright(body) ? CentreOfBody(*body.figure) : body.origin;
}

// By how much the dials count otherwise while the body turns and grows about another centre.
static Vector3 PlaceFromPresentCentre(actor& body) {
    const Vector3 way = CentreOfStoredPlace(body) - body.origin;
    if (way == Vector3{}) return {};
    body.UpdateLocalMatrix();
    const Matrix4 place = AffineProduct(AffineProduct(body.GetScaleMatrix(), body.localMatrix), body.ParentFrame());
    const Vector3 otherwise = way - body.DialsForWay(MatrixTransformDirection(way, place));
    constexpr float kNoise = 1e-6f;
    return Length(otherwise) > kNoise ? otherwise : Vector3{};
}

template <typename Visit>
static void ForPlaceOfBody(actor& object, Visit visit) {
    if (!object.figure || object.figure->root != &object) return;
    const Vector3 otherwise = PlaceFromPresentCentre(object);
    for (int axis = 0; axis < 3; ++axis)
        if (CChannel* const place = otherwise[axis] == 0 ? nullptr : object.FindChannelById(kTranslateXId + axis))
            visit(*place, otherwise[axis]);
}

void ActorRefreshFromKeys(actor* object) {
    object->RefreshChannels();
    ForPlaceOfBody(*object, [](CChannel& place, float otherwise) { place.initValue -= otherwise; });
}

// Where the joint of a hand or foot is in the world when its limb and all that carries that are at rest, and where the
// limb ends then. Only the legs of the usual build end where feet have been modelled.
struct EndAtRest {
    Vector3 joint;
    Vector3 asMade;  // where the joint is on nothing but the body
    JointPoints ofLimb;
};
enum class Limb { Straight, AsStored };
static EndAtRest EndOfLimbAtRest(actor& goal, Limb limbPose = Limb::Straight) {
    actor& body = *goal.figure->root;
    const auto putToRest = [&](actor& part) {
        const int firstStored = limbPose == Limb::AsStored && &part != &goal ? kRotateXId : kScaleXId;
        for (int id = kRotateXId; id <= kScaleId; ++id)
            if (CChannel* channel = part.FindChannelById(id))
                id < firstStored ? channel->SetValue(0) : channel->Reapply();
    };
    const auto place = [&](const Vector3& point, const actor& carrier) {
        return MatrixTransformPoint(point, carrier.displayMatrix);
    };
    EndAtRest end;
    {
        const KeptKeys keys(*goal.figure);
        putToRest(goal);
        for (actor* part = goal.nonInkyParent; part && part != &body && part->figure == goal.figure;
             part = part->parent)
            putToRest(*part);
        body.UpdateTransforms();
        goal.UpdateTransforms();
        const actor& limb = *goal.nonInkyParent;
        goal.ComputeJointPoints();
        end = {place(goal.origin, goal),
               place(goal.origin, body),
               {place(goal.origin, limb), place(goal.endPoint, limb), place(goal.sidePoint, limb)}};
    }
    body.UpdateTransforms();
    goal.UpdateTransforms();
    return end;
}

static Vector3 StoredPlace(actor& object) {
    Vector3 place;
    for (int axis = 0; axis < 3; ++axis)
        if (const CChannel* const channel = object.FindChannelById(kTranslateXId + axis))
            place[axis] = channel->initValue;
    return place;
}

static Vector3 DialsAtEndOfLimb(actor& goal) {
    const EndAtRest end = EndOfLimbAtRest(goal, Limb::AsStored);
    return goal.DialsForWay(end.ofLimb.origin - end.joint);
}

StoredEnds::StoredEnds(const figure& person) {
    for (const auto& chain : person.chains) {
        actor* const goal = chain->Goal();
        if (!goal || !goal->nonInkyParent || goal->parent != person.root || StoredPlace(*goal) == Vector3{}) continue;
        ends.emplace_back(goal, StoredPlace(*goal) - DialsAtEndOfLimb(*goal));
    }
}

void StoredEnds::GoWithLimbs() const {
    for (const auto& [goal, way] : ends) {
        const Vector3 place = DialsAtEndOfLimb(*goal) + way;
        for (int axis = 0; axis < 3; ++axis)
            if (CChannel* const channel = goal->FindChannelById(kTranslateXId + axis))
                channel->SetStoredValue(place[axis]);
    }
}

static constexpr float kNear = 1e-4f;

static bool ReturnsToItsOwnPlace(const actor& goal) {
    constexpr float kUnscaled = 8;  // heads
    return goal.figure->canonType == kUnscaled && !RestsOnSomething(goal);
}

// A hand or foot that something else than its limb holds, and that was never stored elsewhere, returns to the end of
// the limb. Where nothing but the body carries it that is its own place, unless the figure has another height.
static void PutWhereItRests(actor& goal) {
    if (ReturnsToItsOwnPlace(goal) || StoredPlace(goal) != Vector3{}) return;
    const auto [joint, asMade, ofLimb] = EndOfLimbAtRest(goal);
    if (RestsOnSomething(goal)) {  // which may be turned
        goal.worldSidePoint = ofLimb.side;
        return goal.AlignToJoint(true, false, &ofLimb.origin, &ofLimb.end);
    }
    const Vector3 way = ofLimb.origin - joint;
    if (Length(way) > kNear) goal.MoveInWorld(way);
}

// Then it bends or stretches the limb, which has got another length by its dials.
static bool RestsOffItsLimb(actor& goal) {
    const bool hasBody = goal.figure && goal.figure->root;
    if (!hasBody || !goal.nonInkyParent || !ReturnsToItsOwnPlace(goal)) return false;
    const EndAtRest end = EndOfLimbAtRest(goal);
    return Length(end.ofLimb.origin - end.asMade) > kNear;
}

static void ReapplyDials(actor& object) {
    object.ReapplyChannels();
    ForPlaceOfBody(object, [](CChannel& place, float otherwise) { place.SetValue(place.initValue + otherwise); });
}

void ActorReapplyAndRefresh(actor* object) {
    ReapplyDials(*object);
    const inkyChain* const chain = object->figure && object->figure->root ? object->goalOfChain.Get() : nullptr;
    if (chain && object->nonInkyParent && (chain->IsOn() || RestsOnSomething(*object))) PutWhereItRests(*object);
    object->RefreshAfterPose();
}

static void ReapplyParts(const figure& person) {
    for (const bool restsOnOthers : {false, true})  // whose places count then
        for (actor* part : person.actors)
            if (RestsOnSomething(*part) == restsOnOthers) ActorReapplyAndRefresh(part);
}

void FigureResetOrigin(figure* object) {
    ReapplyParts(*object);
    FigureCentreBody(object);
}

void FigureCentreBody(figure* object) {
    actor* const body = object->root;
    if (!body || body->IsLocked() || !IsRestoredUpright(*body)) return;
    for (int id = kRotateXId; id <= kScaleId; ++id) {
        const CChannel* const dial = body->FindChannelById(id);
        if (!dial || (id >= kTranslateXId && id <= kTranslateZId)) continue;
        const float atRest = id < kScaleXId ? 0 : 1;
        if (std::ranges::any_of(dial->track->Keys(), [&](auto& key) { return key.value != atRest; })) return;
    }
    if (PlaceFromPresentCentre(*body) == Vector3{}) body->SetOriginPoint(CentreOfBody(*object), true);
}

static bool IsStoredPosed(const actor& part) {
    return part.channels.Find([](const CChannel* dial) {
        return dial->channelId >= kRotateXId && dial->channelId <= kTranslateZId && dial->initValue != 0;
    }) != nullptr;
}

// A hand or foot that nothing stored moves from the end of its limb returns there, wherever that is by then.
static bool ReturnsToLimb(const actor& object) {
    if (!IsFigureBodyPart(&object)) return false;
    for (const actor* part = &object; IsFigureBodyPart(part) && part->figure == object.figure; part = part->parent)
        if (IsStoredPosed(*part)) return false;
    return true;
}

// What is stored with all objects is one more pose of the whole scene. Who rides on a prop counts from its present
// size: he grows with it.
static void ReapplyScene(CUniverse& scene, bool keepsSizesOfProps) {
    scene.ForEachActor([&](actor* object) {
        const bool keepsSize = keepsSizesOfProps && object->IsKindOf(kAnyProp);
        CChannel* const size = keepsSize ? object->FindChannelById(kScaleId) : nullptr;
        const float present = size ? size->GetValue() : 1;
        ReapplyDials(*object);
        if (size) size->SetValue(present);
    });
    scene.UpdateAll();
    for (const bool restsOnOthers : {false, true, true})  // and these on one another
        scene.ForEachActor([&](actor* part) {
            if (!part->IsChainGoal() || RestsOnSomething(*part) != restsOnOthers) return;
            if (restsOnOthers) scene.UpdateAndSolve();  // clothes follow their wearer only then
            ActorReapplyAndRefresh(part);
        });
}

void SceneResetOrigin(CUniverse* scene) {
    ReapplyScene(*scene, false);
    scene->figures.ForEach(FigureCentreBody);
}

void WithStoredPose(actor& object, const std::function<void()>& visit) {
    CUniverse& scene = *object.scene;
    const Restoring quiet(gBatchUpdate, true);
    SceneState present(scene);
    {
        Unlocked all;
        all.Add(object);
        if (IsFigureBodyPart(&object)) {  // hands, feet and limbs count from their own figure
            for (actor* part : object.figure->actors) all.Add(*part);
            ReapplyParts(*object.figure);
        } else {
            ReapplyScene(scene, object.typeCode == kBodyPartType);
        }
        scene.UpdateAndSolve();
        visit();
    }
    present.PutBack();
    scene.UpdateAndSolve();
}

static void StoreAnew(const std::vector<actor*>& parts, int firstDial, int lastDial,
                      const std::function<void()>& change) {
    std::vector<std::pair<CChannel*, float>> stored;
    WithStoredPose(*parts.front(), [&] {
        change();
        for (actor* part : parts)
            for (int id = firstDial; id <= lastDial; ++id)
                if (CChannel* const dial = part->FindChannelById(id)) stored.emplace_back(dial, dial->initValue);
    });
    for (const auto& [dial, value] : stored) {
        constexpr float kNoise = 1e-5f;
        const float atRest = dial->channelId < kScaleXId ? 0 : 1;
        dial->SetStoredValue(std::abs(value - atRest) > kNoise ? value : atRest);
    }
}

void StoreUnder(actor& object, actor* newParent, bool isRigidThere, const std::function<void()>& reexpress) {
    if (!object.scene) return;
    const bool returnsToLimb = ReturnsToLimb(object);
    const bool isHeld = IsHeldFromOutside(object) || (newParent && IsOutsideBody(object, *newParent));
    if (returnsToLimb && !isHeld) return;  // then its size is the same, too

    // In scenes of older versions a board stretches whom it carries, but not him who is restored there.
    const bool isStretched = object.typeCode == kBodyPartType && !object.isRigid && IsHeldFromOutside(object) &&
                             IsStretched(object.parent->GetWorldMatrix());
    const Vector3 sizeOfHolder = SizeOfHolder(object);
    const Restoring upright(object.isRigid, object.isRigid || isStretched);
    if (isStretched) ActorKeepStoredSize(&object, sizeOfHolder);
    StoreAnew({&object}, returnsToLimb ? kScaleXId : kRotateXId, kScaleId, [&] {
        reexpress();
        const Restoring there(object.parent, ObjectRef(newParent));
        const Restoring shape(object.isRigid, isRigidThere);
        ActorRefreshFromKeys(&object);
    });
}

void StoreForSwitchedLimb(figure& person, inkyChain& chain) {
    const auto isStoredInPose = [&](const actor* part) { return IsFigureBodyPart(part) && IsStoredPosed(*part); };
    if (!person.root || !chain.Goal()) return;
    if (!person.actors.Find(isStoredInPose) && !RestsOffItsLimb(*chain.Goal())) return;
    std::vector<actor*> limb = {chain.Goal()};
    for (const InkyLink& link : chain.links) limb.push_back(link.actor);
    StoreAnew(limb, kRotateXId, kTranslateZId, [&] {
        const float frame = person.scene->animController->CurrentFrame();
        for (const actor* part : person.actors)
            for (CChannel* channel : part->channels)
                channel->track->SetKeys({{.value = channel->track->ValueAt(frame)}});
        person.scene->UpdateAndSolve();
        chain.IsOn() ? person.BakeChain(&chain, false) : person.BakeChainFromOff(&chain, false);
        std::ranges::for_each(limb, ActorRefreshFromKeys);
    });
}
