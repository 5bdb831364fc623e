#include "tavex/scene/actor/actor.h"

#include "macshim/resources/resource_manager.h"
#include "tavex/scene/actor/prop.h"
#include "tavex/scene/channels/channel_kinds.h"
#include "tavex/scene/figure/figure.h"
#include "tavex/scene/geometry/geometry_store.h"
#include "tavex/scene/globals.h"
#include "tavex/scene/scene_listener.h"
#include "tavex/scene/universe/universe.h"

actor::actor(ObjectTypeCode typeCode, CUniverse* scene, CSceneListener* listener) {
    this->typeCode = typeCode;
    this->scene = scene;
    this->listener = listener;
}

void actor::Reset() {
    displayName.clear();
    internalName.clear();
    flags = kActorStale | kActorBend | kActorCastsShadow;
    if (gQuatInterpolation) flags |= kActorQuaternions;
    colour = gForegroundColor;
    storageOffset = gGeomHandlerOffset;
    keySummary = std::make_shared<CKeyTrack>();
    SetChangedForDisplay(true);

    actor* root = scene ? scene->FindActor("UNIVERSE") : nullptr;
    if (root && root != this) SetParent(root);
}

// Whatever points at the actor by an ObjectRef turns null by itself; the lists that hold it are told here.
actor::~actor() {
    KeepWornInStep(*this);
    SetConformTarget(nullptr);
    if (parent) parent->children.Remove(this);
    if (scene) {
        scene->InvalidateCaches();
        scene->ActorDied(this);
    }

    while (CChannel* channel = channels.GetFirst()) {
        channels.RemoveAt(1);
        delete channel;
    }
    EndVertexEdit();
    ReleaseGeometry();
    DisposeGeomMesh(savedBaseGeometry);
    FreeMaterialChain(materials);
    FreeMaterialChain(presetMaterials);
}

void actor::DropProvider(CDependency* object) {
    if (object == conformingTarget) conformingTarget = nullptr;
    CSceneElement::DropProvider(object);
}

int32_t actor::NotifyOwner(int32_t code, int32_t) {
    if (!listener) return 0;
    return typeCode == kBodyPartType ? listener->OnBodyPart(this, code) : listener->OnObject(this, code, 0);
}

void actor::UseResourceFile() {
    if (resourceFile != -1) return UseResFile(resourceFile);
    if (figure && figure->resourceId != -1) return UseResFile(figure->resourceId);
    if (gCurrentResFile.reference != -1) UseResFile(gCurrentResFile.reference);
}

void prop::Reset() {
    actor::Reset();
    flags |= kActorCustomMaterial;
}

void prop::UseResourceFile() {
    if (resourceFile != -1) return UseResFile(resourceFile);
    if (gCurrentResFile.reference != -1) UseResFile(gCurrentResFile.reference);
}
