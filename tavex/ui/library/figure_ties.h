// What ties a figure to the rest of the scene, and how another figure takes that over.
#pragma once

#include <memory>
#include <vector>

#include "tavex/base/math_types.h"
#include "tavex/scene/object_ref.h"
#include "tavex/scene/universe/same_thing.h"

class actor;
class deformerPropChan;
class figure;
struct KeptGeometry;

// Where a limb hangs on something outside its figure, as a foot does on a pedal. Null for any other.
actor* HolderOf(const actor& part);

// One end of a tie. What belongs to the old figure is found again in the new one: its parts, the props and magnets that
// come with the pose, or else the new one's own where they are the same.
class TieEnd {
  public:
    TieEnd(actor& object, const figure& old, const KeptGeometry& kept);
    actor* In(const figure& made) const;  // null: it has none, or not yet
    bool ComesWithPose() const { return isBrought; }

  private:
    bool isBrought = false;
    ObjectRef<actor> outside;  // stays in the scene
    KnownThing own;
};

// Hands and feet that hang on a part or prop of their own figure, or elsewhere although their limb is free. The pose
// tells them as any others, so that they fit the new limbs, and at the end they hang there again.
class HungEnds {
  public:
    HungEnds(figure& old, const KeptGeometry& kept);
    void HangAgain(const figure& made) const;

  private:
    struct Hung {
        TieEnd limb, holder;
    };
    std::vector<Hung> ends;
};

// Whom a magnet or wave pulls, and where its base and zones are, if only one of both comes with the pose. That tells
// nothing of such ties: they are off while it is written, and on again when it is there.
class Pulls {
  public:
    Pulls(const figure& old, const KeptGeometry& kept);
    ~Pulls();
    void TieAgain(const figure& made);

  private:
    struct Pull {
        TieEnd deformer, target;
        std::unique_ptr<deformerPropChan> strength;
        int32_t place;  // among the channels of the target
    };
    struct Part {
        TieEnd deformer, baseOrZone;
    };
    std::vector<Pull> pulls;
    std::vector<Part> parts;
};

// The new figure and its limbs hang where those of the old one hung, and it carries what hung on that without being
// part of it: lights, cameras, figures. It looks at what that looked at, and what pointed there points at it. What is
// tied to things that come with the pose waits for them. Those that would find nothing to hang on hang elsewhere before
// the pose is written.
class TiesToScene {
  public:
    TiesToScene(const figure& old, figure& made, const KeptGeometry& kept);
    void TieThingsOfPose(const figure& made) const;

  private:
    struct Carried {
        ObjectRef<actor> object;
        TieEnd carrier;
        Vector3 joint;
    };
    struct Aim {
        TieEnd pointer, target;
    };
    std::vector<Carried> carried;
    std::vector<Aim> aims;
};

// Who wore the old figure wears the new one, which wears what the old one wore.
class Dressing {
  public:
    explicit Dressing(figure& old);
    void PutOn(figure& made) const;

  private:
    figure* wearer;  // null for a body
    std::vector<figure*> clothes;
};
