// Poses of whole figures: following another figure, resetting, standing on the floor, and the keys of all parts.

#include "tavex/base/vectors_and_matrices.h"
#include "tavex/fileformat/internal_names.h"
#include "tavex/fileformat/scene_io.h"
#include "tavex/scene/actor/prop.h"
#include "tavex/scene/channels/channel.h"
#include "tavex/scene/channels/worn_sizes.h"
#include "tavex/scene/figure/clothes.h"
#include "tavex/scene/figure/figure.h"
#include "tavex/scene/figure/restoring.h"
#include "tavex/scene/universe/same_thing.h"
#include "tavex/scene/universe/universe.h"

namespace {

constexpr float kNowhere = 100000;

void SetRotations(actor* part, bool allKeys, bool toInitial) {
    for (const uint32_t kind : {kMatSphereType, kAnyProp, kLightType, kCameraType}) {
        if (part->IsKindOf(kind)) return;
    }
    for (const int id : {kRotateXId, kRotateYId, kRotateZId}) {
        CChannel* channel = part->FindChannelById(id);
        if (!channel) continue;
        const float value = toInitial ? channel->initValue : 0;
        allKeys ? channel->KeyAllWithValue(value) : channel->SetValue(value);
    }
    part->UpdateTransforms();
}

// It keeps the size that it has been given to fit.
void ReturnToPlace(actor& part) {
    for (CChannel* channel : part.channels)
        if (channel->channelId < kScaleXId || channel->channelId > kScaleId) channel->Reapply();
    part.KeyThroughController();
}

// Users change the names that are shown, and files of figures by others may have names of their own.
actor* PartToConformTo(const figure& wearer, const actor& part) {
    if (actor* const same = FindThing(wearer.actors, KnownAs(part))) return same;
    return wearer.actors.Find(
        [&](const actor* other) { return other->typeCode == kBodyPartType && other->displayName == part.displayName; });
}

}  // namespace

actor* figure::PartNamed(std::string_view internalName) const {
    actor* part = actors.Find([&](const actor* other) { return other->HasBaseName(internalName); });
    const std::string shown = DisplayPartName(internalName);  // which users change
    return part ? part : actors.Find([&](const actor* other) { return other->displayName == shown; });
}

void figure::ConformTo(figure* target) {
    if (!target) {
        flags &= ~kFigureConforming;
        for (actor* part : actors) part->SetConformTarget(nullptr);
        return;
    }

    for (actor* part : actors) ResetRotationsToInitial(part, true);
    flags |= kFigureConforming;
    for (actor* part : actors) {
        if (part->typeCode != kBodyPartType) {  // a brooch stays on its part
            part->SetConformTarget(nullptr);
            continue;
        }
        const bool isFreeGoal = part->IsChainGoal() && part->parent != part->nonInkyParent;
        if (part == root || part->parent == root || isFreeGoal) ReturnToPlace(*part);
        const actor* const last = part->conformingTarget;
        actor* const next = PartToConformTo(*target, *part);
        if (last && next && last->figure != target) TakeOff(*part);
        part->SetConformTarget(next);
        PutOn(*part);
    }

    // It is evaluated after the figure that it follows.
    if (!scene) return;
    const int place = scene->figures.IndexOf(target);
    if (scene->figures.IndexOf(this) < place) scene->figures.MoveTo(this, place);
    if (root) root->UpdateTransforms();  // it is measured in its new size
    FigureTakeClothesAlong(WearerOf(target));
}

void figure::ResetRotationsToInitial(actor* part, bool allKeys) {
    SetRotations(part, allKeys, true);
}

void figure::ZeroRotations(bool allKeys) {
    for (actor* part : actors) SetRotations(part, allKeys, false);
}

void figure::DropToFloor(float height) {
    SolveChains();
    float lowest = kNowhere;
    for (actor* part : actors)
        if (!IsDeformerPart(*part)) lowest = std::min(lowest, part->WorldBounds().minimum.y);
    actor* body = PartNamed("BODY");
    if (!body || lowest == kNowhere) return;
    for (actor* child : body->children) {
        child->MoveInWorld({0, height - lowest, 0});
        child->KeyChannelsAtCurrentFrame(false);
    }
    body->UpdateTransforms();
}

float figure::LowestPoint() const {
    float lowest = kNowhere;
    for (actor* part : actors)
        if (part->typeCode == kBodyPartType) lowest = std::min(lowest, part->WorldBounds().minimum.y);
    return lowest;
}

float figure::MeasureThighLength() {
    const actor* thigh = PartNamed("lThigh");
    const actor* shin = PartNamed("lShin");
    return thigh && shin ? Length(shin->origin - thigh->origin) : 0;
}

// ---- Keys ----

void figure::KeyAllAtCurrentFrame() {
    for (actor* part : actors) part->KeyChannelsAtCurrentFrame(true);
}

void figure::ReduceKeys(int first, int last) {
    for (actor* part : actors) part->ReduceKeys(first, last);
}

void figure::ResampleKeys(int first, int last, int step) {
    for (actor* part : actors) part->ResampleKeys(first, last, step);
}

void figure::RefreshFromKeys() {
    std::ranges::for_each(actors, ActorRefreshFromKeys);
    keptChoiceA = choiceA;
    keptChoiceB = choiceB;
    keptFigureType = figureType;
}

void figure::MarkKeySummaryStale() {
    flags |= kKeySummaryStale;
    if (scene) scene->MarkNeedsRedraw();
}

// The summary has a key wherever a part has one, of that key's kind.
void figure::RebuildKeySummary() {
    flags &= ~kKeySummaryStale;
    if (!baseProp || !baseProp->keySummary) return;

    CKeyTrack& summary = *baseProp->keySummary;
    summary.KeepFirstKey();
    for (const actor* part : actors) {
        if (!part->keySummary) continue;
        for (const KeyRecord& key : part->keySummary->Keys()) {
            const int index = summary.SetKey(key.frame, key.value);
            summary.SetKeyFlags(index, key.flags);
            summary.SetKeySl(index, key.sl);
        }
    }
}
