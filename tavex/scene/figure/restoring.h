// The values that are stored with a part or a figure: keeps them, and brings them back. They are its own, without what
// other dials add, and who stands as he was kept does not move.
#pragma once

#include <functional>
#include <utility>
#include <vector>

#include "tavex/base/math_types.h"

class CUniverse;
class actor;
class figure;
class inkyChain;

void ActorRefreshFromKeys(actor* object);  // the present values are those that it returns to from now on
void ActorReapplyAndRefresh(actor* object);
Vector3 CentreOfStoredPlace(actor& body);  // from which that counts: the abdomen, if it is restored upright
void FigureResetOrigin(figure* object);    // every channel returns to its stored value, the root to its place
void SceneResetOrigin(CUniverse* scene);   // the same for all that stands there
// The body turns about the abdomen from now on, unless the figure would jump at some frame.
void FigureCentreBody(figure* object);

// Hands and feet that inverse kinematics holds, where they are stored. With limbs of another length they return to the
// same place against the ends of these.
class StoredEnds {
  public:
    explicit StoredEnds(const figure& person);
    void GoWithLimbs() const;

  private:
    std::vector<std::pair<actor*, Vector3>> ends;  // by dials
};

// Brings back for a moment the pose in which the object is stored, with all that it may hang on.
void WithStoredPose(actor& object, const std::function<void()>& visit);

// What is stored counts from the parent. Before an object goes to another one this tells the same place there. It asks
// for the dials that do so for where the object stands.
void StoreUnder(actor& object, actor* newParent, bool isRigidThere, const std::function<void()>& reexpress);

// A pose is stored by the joints of a limb, or by the place of its end while inverse kinematics holds it. This tells
// the same pose the other way, just before the limb is switched.
void StoreForSwitchedLimb(figure& person, inkyChain& chain);
