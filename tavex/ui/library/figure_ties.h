// What ties a figure to the rest of the scene, and how another figure takes that over.
#pragma once

#include <string>
#include <vector>

#include "tavex/base/math_types.h"
#include "tavex/scene/object_ref.h"
#include "tavex/scene/universe/same_thing.h"

class actor;
class figure;

// Where a limb hangs on something outside its figure, as a foot does on a pedal. Null for any other.
actor* HolderOf(const actor& part);

// Hands and feet that hang on a part or prop of their own figure, or elsewhere although their limb is free. The pose
// tells them as any others, so that they fit the new limbs, and at the end they hang there again.
class HungEnds {
  public:
    explicit HungEnds(figure& old);
    void HangAgain(figure& made) const;

  private:
    struct End {
        std::string name;
        ObjectRef<actor> holder;
        std::string ownHolder;  // of the new figure
    };
    std::vector<End> ends;
};

// What hung on the props of the old figure, what pointed at them, and what they pointed at. The new one has them when
// it has taken over the pose.
class TiesOfProps {
  public:
    void PutOn(const figure& made) const;

  private:
    friend TiesOfProps HangInPlaceOf(const figure& old, figure& made, bool takesProps);
    struct End {
        ObjectRef<actor> object;  // null while the prop is to come
        KnownThing prop;

        bool IsKnown() const { return object || !prop.name.empty(); }
        actor* In(const figure& made) const;
    };
    struct Carried {
        ObjectRef<actor> object;
        End carrier;
        Vector3 joint;
    };
    struct Aim {
        End pointer, target;
    };
    std::vector<Carried> carried;
    std::vector<Aim> aims;
};

// The new figure and its limbs hang where those of the old one hung, and it carries what hung on that without being
// part of it: lights, cameras, figures. It looks at what that looked at, and what pointed there points at it.
[[nodiscard]] TiesOfProps HangInPlaceOf(const figure& old, figure& made, bool takesProps);

// Who wore the old figure wears the new one, which wears what the old one wore.
class Dressing {
  public:
    explicit Dressing(figure& old);
    void PutOn(figure& made) const;

  private:
    figure* wearer;  // null for a body
    std::vector<figure*> clothes;
};
