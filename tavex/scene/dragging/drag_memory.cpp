#include "tavex/scene/dragging/drag_memory.h"

#include <algorithm>
#include <cmath>

#include "tavex/scene/actor/actor.h"
#include "tavex/scene/channels/channel.h"
#include "tavex/scene/globals.h"
#include "tavex/scene/universe/universe.h"

static bool IsNear(const Matrix4& a, const Matrix4& b) {
    constexpr float kSame = 0.002f;
    return std::ranges::equal(a.m, b.m, [](float x, float y) { return std::abs(x - y) < kSame; });
}

void DragMemory::Begin(const Vector3& place, const Vector3& sight) {
    firstSight = sight;
    trail.Clear();
    now = {place, {}, {}};
}

void DragMemory::Leave(const actor& part, const actor& top) {
    lastAt = part.worldMatrix;
    if (top.parent) carriedAt = top.parent->worldMatrix;
}

// Other tools, an undo or a key may have changed it since.
bool DragMemory::IsAsLeft(const actor& part) const {
    if (trail.IsEmpty()) return false;
    constexpr float kSameAngle = 0.1f;  // degrees
    const Restoring raw(part.scene->rawValues, true);
    return IsNear(part.worldMatrix, lastAt) && std::ranges::all_of(now.pose, [](const auto& each) {
               return each.first && std::abs(each.first->GetValue() - each.second) < kSameAngle;
           });
}

// A foot that inverse kinematics holds stays when the hip moves, but the way back is another one.
bool DragMemory::IsCarriedAsLeft(const actor& top) const {
    return !top.parent || IsNear(top.parent->worldMatrix, carriedAt);
}

void DragMemory::TakeAgain(bool atItsEnd) {
    if (now.place != trail.Last().place) trail.Add(now);
    if (now.missed != Vector3{} && atItsEnd) trail.MoveToEnds();
    now = trail.Last();
}

void DragMemory::HeedOthers(const Pose& present) {
    if (trail.IsEmpty()) {
        now.pose = present;
        trail.Add(now);
    }
    if (present != now.pose) trail.Turn(now.pose, present);
}
