// Whether what bears a name is the thing that is meant. Names are given again: the first ball of every figure is
// Ball_1, the first spot light of every scene spotLight 1. Whoever looks for something by what a file or a copy tells
// of it asks here. What fits nothing is left out or comes in as new; it is never laid on something else.
#pragma once

#include <string>

#include "tavex/base/pointer_list.h"
#include "tavex/scene/scene_object_types.h"

class actor;

// What a thing is known by elsewhere. What isn't told is empty, as in files of older versions, and then not asked for.
struct KnownThing {
    ObjectTypeCode kind = kNoObject;
    std::string name;            // the internal one
    std::string shownName = {};  // as the user calls it
    std::string parent = {};     // the internal name of what it hangs on
};
KnownThing KnownAs(const actor& object);

// In whatever figure or scene: parts of a body are the same by their names. Everything else has to be of the same kind,
// called the same by the user, but for a number that the scene adds to it, and to hang on the same part.
bool IsSameThing(const actor& object, const KnownThing& wanted);
// The one among them, or else what has come in its place from the library. Entries give things the user's names: the
// box that he calls Tray, Box_1, comes back as Tray_1.
actor* FindThing(const PointerListOf<actor>& among, const KnownThing& wanted);

// Whether a pose is also that of the object: of the body with its hands and face, and of what these hold. Hair and
// magnets stay as they have been fitted to somebody.
bool IsPosed(const actor& object);
