// One part that is pulled.
#pragma once

#include "tavex/base/math_types.h"
#include "tavex/scene/dragging/drag_memory.h"
#include "tavex/scene/dragging/kept_direction.h"
#include "tavex/scene/dragging/viewer.h"
#include "tavex/scene/object_ref.h"

class actor;
class inkyChain;
class PulledChain;

class PartPull {
  public:
    void Begin(actor& pulled, const Viewer& viewer, const PartPull* finger = nullptr);  // or toe, by which it is held
    void Follow(const Vector3& way, const Viewer& viewer);
    Vector3 LeaveToLimb(const Viewer& viewer);  // answers how the hand or foot of this finger or toe has to go along
    void Refresh() const;
    void Leave();  // after each motion: it may be the last one

    bool IsThere() const { return part; }
    bool IsAsLeft() const;
    actor* HandOrFoot() const { return handOrFoot; }
    const Vector3& Start() const { return memory.Start(); }
    const Vector3& Place() const { return memory.now.place; }

  private:
    // What goes where the pointer goes.
    enum class Grip {
        End,    // of the part
        Joint,  // of a foot, or of what leads an IK chain: it keeps its direction
        Whole   // what leads a chain that does not end at it
    };

    void TakeHold();
    inkyChain* Links() const;
    actor& Carrier() const;  // of its joint
    void KeepWayToJoint();
    Vector3 WayToJoint() const;  // from what is held, when that is another place
    void GoTo(const Vector3& goal, PulledChain& chain, const TurningParts& parts);

    ObjectRef<actor> part, top;  // of those that turn
    Grip grip = Grip::End;
    Vector3 held;              // its end or that of the finger or toe, in its coordinates
    bool isHeldAnew = false;   // by another one than on the trail until now
    bool hasFollowed = false;  // in this drag
    DragMemory memory;

    Vector3 toJoint;  // from the end, when it is held there
    KeptDirection direction;

    ObjectRef<actor> handOrFoot;  // whose finger or toe it is
    Matrix4 handOrFootAtStart;
    Vector3 endInLimb;  // at the start, in its coordinates
    Vector3 wayOfLimb;  // so far
};
