// How large objects are that hang on others: hands and feet keep their size whatever they rest on, and hands what they
// hold. For hats and clothes see tavex/scene/channels/worn_sizes.h.
#pragma once

#include <vector>

#include "tavex/scene/actor/place_under.h"

class actor;
class figure;

// Body parts keep their shape on props and on others, however these are stretched. What makes them larger there is
// Scale, that of the carrier and of all above it; a single axis doesn't.
float SizeForRiders(const actor& carrier);
CarrierPlace PlaceForRiders(const actor& carrier);
// So does a prop that turns across the stretch of another one: it would get flat in between.
bool TurnsAcrossStretch(actor& object, const actor* carrier);

bool FollowsSizeOfHolder(actor& part);  // by itself, as fingers do, and hair on a head

void ActorHangOn(actor* object, actor* parent);  // in its own size, whatever the size of that
// In scenes of older versions boards and pedals stretch whom they carry, whose dials make up for it. These say nothing
// about the same pose elsewhere: here they are told without the stretch, and nothing moves.
void ActorHangWithoutStretch(actor* object);
// There, too, who kept his shape on a carrier was as large as its middle axis. Its Scale comes to say that, which the
// single axes make up for.
void ActorCarryByMiddleAxis(actor* carrier);
void ActorKeepSize(actor* object, const Vector3& sizeOfOldHolder);
void ActorKeepStoredSize(actor* object, const Vector3& sizeOfOldHolder);  // what a reset brings back
// What a hand holds stays as large as it is when the hand makes up for the size of another parent.
void ActorKeepSizeOfHeld(actor* object, const Vector3& sizeOfOldHolder);

// Hands and feet that rest on somebody else, and who rides on that one. They keep their size when that one changes, or
// another takes the place.
class CarriedOthers {
  public:
    explicit CarriedOthers(const figure& holder);
    void KeepSizeOn(const figure& holder) const;

  private:
    struct Carried {
        actor* part;
        Vector3 sizeOfHolder;
        Vector3 seat;  // of a rider, from the joint of what carries him
    };
    std::vector<Carried> carried;
};

void ActorGrow(actor* object, float factor);  // for good
