// Makes every object of a scene from its type code: files, the standard channels and the interface all come here.
#pragma once

#include "tavex/scene/scene_object_types.h"

// Null for an unknown code. Without a scene the object belongs to the current one. Body parts come reset; other actors
// need the set-up of their kind.
CSceneElement* NewSceneObject(uint32_t typeCode, CUniverse* scene, CSceneListener* listener);

// For callers that know what they ask for.
template <typename Kind>
Kind* NewObject(uint32_t typeCode, CUniverse* scene = nullptr, CSceneListener* listener = nullptr) {
    return static_cast<Kind*>(NewSceneObject(typeCode, scene, listener));
}

// Kinds of the interface, which have handles in the view. Without it they are made as their plain kind.
constexpr ObjectTypeCode kSmoothScaleWithHandles = ObjectTypeCode(0x38002E);
constexpr ObjectTypeCode kJointWithHandles = ObjectTypeCode(0x580030);
constexpr ObjectTypeCode kJointPreviewWithHandles = ObjectTypeCode(0x1180034);
constexpr ObjectTypeCode kCurvePropWithHandles = ObjectTypeCode(0x1C0037);

// What files call a kind: those above, and the codes that stand for a whole branch, give the kind that they are.
uint32_t PlainKind(uint32_t typeCode);

// Lets the interface build classes of its own in place of some kinds. It declines a code with null.
using ObjectFactoryHook = CSceneElement* (*)(uint32_t typeCode, CUniverse* scene, CSceneListener* listener);
extern ObjectFactoryHook gObjectFactoryHook;
