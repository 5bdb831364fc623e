#include "tavex/base/vectors_and_matrices.h"
#include "tavex/scene/actor/actor.h"
#include "tavex/scene/actor/limbs.h"
#include "tavex/scene/actor/view_drawing.h"
#include "tavex/scene/channels/worn_sizes.h"
#include "tavex/scene/deform/magnet.h"
#include "tavex/scene/deform/zone_channel.h"
#include "tavex/scene/figure/body_parts.h"
#include "tavex/scene/figure/figure.h"
#include "tavex/scene/globals.h"
#include "tavex/scene/props/camera.h"
#include "tavex/scene/scene_listener.h"
#include "tavex/scene/universe/carried_sizes.h"
#include "tavex/scene/universe/for_each_object.h"
#include "tavex/scene/universe/lookups.h"
#include "tavex/scene/universe/universe.h"

namespace {

constexpr size_t kLongestName = 31;

// Every figure stands behind the one that its root hangs on, so that it is updated and read after it.
void SortFiguresByParents(PointerListOf<figure>& figures) {
    for (int round = figures.GetCount(); round > 0; --round) {
        figure* misplaced = figures.Find([&](const figure* object) {
            const actor* above = object->root ? object->root->parent.Get() : nullptr;
            return above && above->figure && figures.IndexOf(above->figure) > figures.IndexOf(object);
        });
        if (!misplaced) return;
        figures.MoveTo(misplaced, figures.IndexOf(misplaced->root->parent->figure));
    }
}

// A part shares the colours, the mesh file and the chains of its figure, whatever it hangs on. Cameras, lights and the
// ground are the scene's own: the view goes on when the figure that carries them is deleted.
bool StaysWhereItBelongs(const actor& object) {
    const bool isScenes = object.IsKindOf(kCameraType) || object.IsKindOf(kLightType) || object.HasBaseName("GROUND");
    return isScenes || (object.figure && !object.IsKindOf(kAnyProp));
}

void Link(actor& object, actor* newParent) {
    actor* const parent = object.parent;
    if (parent == newParent && (!parent || parent->children.Contains(&object))) return;
    if (parent) parent->children.Remove(&object);
    object.parent = newParent;
    if (newParent) newParent->children.Append(&object);
}

// What a limb or a lamp holds, or who, with its carrier. Cameras that follow a part go by its joint alone, and those
// for shadows by their light.
struct Held {
    actor* object;
    actor* carrier;
};
void AddHeld(actor& holder, std::vector<Held>& all) {
    for (actor* child : holder.children) {
        const auto* const view = dynamic_cast<camera*>(child);
        if (FollowsSizeOfHolder(*child) || (IsFigureBodyPart(child) && !IsHeldFromOutside(*child)))
            AddHeld(*child, all);
        else if (!view || (!view->target && !view->IsLightCamera()))
            all.push_back({child, &holder});
    }
}

bool IsSized(const actor* carrier) {
    constexpr float kSame = 1e-4f;
    if (!carrier) return false;
    const Matrix4& world = carrier->GetWorldMatrix();
    return IsStretched(world) || std::abs(SizeByVolume(world) - 1) > kSame;
}

}  // namespace

void actor::SetDisplayName(std::string_view text, bool warn) {
    displayName = text.substr(0, kLongestName);
    if (internalName.empty()) {
        internalName = displayName;
        std::ranges::replace(internalName, ':', '_');  // behind which the number of a figure would stand
    }
    if (!scene) return;
    scene->MakeActorNameUnique(this, warn);
    scene->sceneFlags |= kNamesChanged;
}

void actor::SetInternalName(std::string_view text, bool warn) {
    internalName = text.substr(0, kLongestName);
    if (scene) scene->MakeActorNameUnique(this, warn);
}

bool actor::HasBaseName(std::string_view name) const {
    return NamesMatchIgnoringSuffix(internalName, name);
}

void actor::SetParent(actor* newParent, const ParentChange& change) {
    const bool staysInPlace = internalName == "UNIVERSE" || (parent && internalName == "GROUND");
    if (newParent && (staysInPlace || Carries(*this, newParent))) return;
    if (scene && newParent != parent) scene->Notify(cmdSceneChanged);

    // They were made for the old parent's mesh. Where there is no joint, they rest.
    if (IsKindOf(kAnyProp) && newParent && newParent->IsKindOf(kBodyPartType)) {
        while (CChannel* zone = FindChannelOfKind(kAnyZoneChannel)) ChannelRemoved(zone);
    }

    const bool isLimb = change.keepsPlace && typeCode == kBodyPartType;
    const Vector3 sizeOfOldHolder = isLimb ? SizeOfHolder(*this) : Vector3{1, 1, 1};
    const bool isMoved = change.keepsPlace && newParent != parent;
    const bool isRigidThere = IsRigidOn(newParent) || (isMoved && TurnsAcrossStretch(*this, newParent));
    // In scenes of older versions a board stretches what the foot on it holds, whose dials make up for that. Lights and
    // cameras have no dials to make up for the size of a carrier: what hangs on them does.
    std::vector<Held> held;
    const bool isStretchedLimb = isLimb && !isRigid && IsHeldFromOutside(*this) && IsStretched(worldMatrix);
    const bool isLightOrCamera = change.keepsPlace && !IsPlainActor(this);
    if (isStretchedLimb || (isLightOrCamera && (IsSized(parent) || IsSized(newParent)))) AddHeld(*this, held);
    for (const auto& [object, carrier] : held) {
        object->KeepWorldUnder(scene->rootActor, object->isRigid);
        Link(*object, scene->rootActor);
    }
    if (change.keepsPlace) KeepWorldUnder(newParent, isRigidThere);
    if (isLimb || (isMoved && typeCode == kPropType)) isRigid = isRigidThere;
    if (IsChainGoal() && newParent != nonInkyParent) inkyParent = newParent;
    if (auto* view = change.keepsPlace ? dynamic_cast<camera*>(this) : nullptr) {
        view->target = PartToFollow(*view, newParent);
        view->isRigid |= newParent != parent;
    }
    const bool isHungAnew = change.keepsPlace && typeCode == kPropType && parent != newParent;
    Link(*this, newParent);
    if (change.keepsPlace && IsChainGoal() && gUseLimits) ActorClampKeys(this);
    if (change.keepsPlace && scene) scene->UpdateAll();
    if (isHungAnew) SetFlag(kActorBeside, IsFigureBodyPart(parent) && !Touches(*this, *parent));
    if (isLimb) ActorKeepSizeOfHeld(this, sizeOfOldHolder);
    for (const auto& [object, carrier] : held) {
        const bool isRigidOnIt = object->IsRigidOn(carrier);
        object->KeepWorldUnder(carrier, isRigidOnIt);
        object->isRigid = isRigidOnIt || object->IsKindOf(kCameraType);
        Link(*object, carrier);
    }

    if (change.joinsFigure) {
        const bool takesFigureAlong =
            figure && figure->root == this && newParent && newParent->figure && newParent->figure != figure;
        MoveIntoParentFigure(change.rename);
        if (scene) {
            if (takesFigureAlong) SortFiguresByParents(scene->figures);
            scene->sceneFlags |= kNamesChanged;
        }
    }
    if (change.takesJoint) AdoptJointSetup(parent);
    if (change.keepsPlace && scene) scene->Notify(cmdEvaluateRedraw);
}

void actor::SetParentByName(std::string_view name) {
    if (actor* found = scene ? scene->FindActor(name) : nullptr)
        SetParent(found);
    else
        std::printf("Parent Actor < %.*s > not found\n", int(name.size()), name.data());
}

void actor::SetFigure(class figure* newFigure) {
    figure = newFigure;
}

void actor::MoveIntoParentFigure(RenameFunction rename) {
    if (!scene || StaysWhereItBelongs(*this)) return;

    const bool cameFromFigure = figure;
    if (figure) figure->RemoveActor(this);
    figure = parent ? parent->figure.Get() : nullptr;
    if (figure) {
        scene->actors.Remove(this);
        figure->AddActor(this);
    } else if (cameFromFigure || !parent) {
        scene->AddActor(this, true, false);
    } else if (!scene->actors.Contains(this)) {
        scene->actors.Append(this);
    }

    std::string candidate = internalName.substr(0, internalName.find(':'));
    if (figure) candidate += ":" + std::to_string(figure->number);
    const PointerListOf<actor>& members = figure ? figure->actors : scene->actors;
    // The user is asked for another name only where he would see the same one twice.
    const auto isTaken = [&] {
        const actor* first = members.Find([&](const actor* other) { return other->internalName == candidate; });
        return first && first != this && first->displayName == displayName;
    };
    while (rename && isTaken()) {
        const std::string taken = candidate;
        rename(this, candidate);
        if (candidate == taken) break;
    }
    SetInternalName(candidate);  // adds a number when it is taken still

    for (actor* child : PointerListOf<actor>(children)) child->MoveIntoParentFigure(rename);
}

int actor::AdoptJointSetup(actor* source) {
    if (!source || !IsKindOf(kAnyProp) || !geometry) return -1;

    // The present place becomes the shape at rest: clothes made for the figure at rest fit it in any pose.
    MakeGeometryOwn();
    MatrixTransformPoints(geometry->verts, geometry->verts, geometry->numbVerts, displayMatrix);
    displayMatrix = {};
    geometrySourceKind = kGeomCustom;
    ResetTransformChannels(true);

    SetOriginPoint(source->origin, true);
    SetEndPoint(source->endPoint);
    SetOrientation(source->orientation.x, source->orientation.y, source->orientation.z, true);
    SetRotationOrder(source->RotationOrder().order);
    for (CChannel* channel : source->channels) {
        if (channel->IsKindOf(kAnyZoneChannel)) {
            auto* clone = static_cast<CZoneChannel*>(channel->Clone(this));
            if (!clone) continue;
            AddChannel(clone, true);
            clone->RecalcWeights();
        } else if (channel->IsKindOf(kDeformerPropChannel)) {
            CDeformerProp* deformer = static_cast<deformerPropChan*>(channel)->deformer;
            if (deformer) deformer->TargetChannel(this);
        }
    }
    RefreshAfterPose();
    return 0;
}

bool actor::IsCurrentActor() const {
    return scene && scene->currentActor == this;
}

void actor::SetColour(const RGBColor& newColour) {
    colour = newColour;
    colourSet = true;
}

void actor::SetVisible(bool on) {
    SetFlag(kActorOff, !on);
    if (scene && internalName == "GROUND") scene->display.groundDisplay = on;
    SetChangedForDisplay(true);
}

void actor::SetMarked(bool on) {
    SetFlag(kActorMarked, on);
    if (geometry) geometry->flags = on ? geometry->flags | kMeshMarked : geometry->flags & ~kMeshMarked;
}

void actor::SetLocked(bool lock) {
    if (!lock && figure && figure->IsLocked()) return;
    SetFlag(kActorLocked, lock);
    if (keySummary) keySummary->SetFlag(kLockedTrack, lock);
    for (CChannel* channel : channels)
        if (channel->track) channel->track->SetFlag(kLockedTrack, lock);
    if (scene) scene->sceneFlags |= kSelectionChanged;
}

int actor::DisplayMode(bool forDrawing) const {
    if (!scene) return displayMode == kUseParent ? int(kWireframe) : displayMode;
    if (!forDrawing && scene->drawingState != 1) return kSilhouette;
    if (gHasOneStyle) return scene->displayStyle;
    if (displayMode != kUseParent) return displayMode;
    return figure ? figure->EffectiveDisplayMode() : scene->displayStyle;
}

void actor::SetChannelPairA(int id1, int id2) {
    channelPairA[0] = id1;
    channelPairA[1] = id2;
}

void actor::SetChannelPairB(int id1, int id2) {
    channelPairB[0] = id1;
    channelPairB[1] = id2;
}

void actor::GetChannelPairA(CChannel** channel1, CChannel** channel2) {
    *channel1 = FindChannelById(channelPairA[0]);
    *channel2 = FindChannelById(channelPairA[1]);
}

void actor::GetChannelPairB(CChannel** channel1, CChannel** channel2) {
    *channel1 = FindChannelById(channelPairB[0]);
    *channel2 = FindChannelById(channelPairB[1]);
}
