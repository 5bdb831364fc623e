// How names of scene objects are compared and made unique.
//
// The parts of a figure carry its number behind a colon on their internal names (lHand:1). What stands before the last
// colon is the base name.
#pragma once

#include <functional>
#include <string>
#include <string_view>
#include <vector>

#include "tavex/scene/globals.h"

class actor;
class CChannel;
class CUniverse;
class camera;
class figure;

std::string_view BaseName(std::string_view name);
inline bool NamesMatchIgnoringSuffix(std::string_view a, std::string_view b) {
    return BaseName(a) == BaseName(b);
}

bool IsFigureBodyPart(const actor* object);  // not the figure's root
bool IsPlainActor(const actor* object);      // neither a light nor a camera
bool IsHeldFromOutside(const actor& part);   // it hangs on what is not of its body, as a foot does on a pedal
bool RestsOnSomething(const actor& part);    // a hand or foot that its chain holds, but not for the body, as on a knee
Vector3 SizeOfHolder(const actor& part);     // by axis, against that of its body; 1 for all that are not held so
actor* TrunkOf(const figure& person);        // the hip, on which all other parts hang; may be null
Vector3 CentreOfBody(const figure& person);  // about which it turns and grows when it has been restored

// A part of the current figure or of who wears it, or else an object of no figure: never a part of somebody else.
actor* FindForCurrentFigure(const CUniverse& scene, std::string_view name);

// Clothing has its pose from the figure that it conforms to, which may be clothing itself: the one below all. Others
// have their own.
figure* WearerOf(figure* object);

// Somebody, and behind that figure all that it wears.
std::vector<figure*> WithClothes(figure& wearer);

// What follows a figure itself, not another garment.
std::vector<figure*> WornOver(const figure& object);

// The current figure, and who wears it: both, when it is clothing.
std::vector<figure*> ChosenAndWearer(const CUniverse& scene);

// While it lives, who wears the current figure is the current one.
class OnWearer {
  public:
    explicit OnWearer(CUniverse& scene);

  private:
    Selection::StandIn wearer;
};

// Where a parameter is set: what poses a sleeve, at the arm that it follows. Its sizes and shapes are its own.
CChannel* ChannelToSet(CChannel* channel);

// Whose keys a command is about: the current actor, with wholeFigure also all of the current figure. Clothing brings
// along what it has its pose from: the part that a sleeve follows, or all of who wears it.
std::vector<actor*> ActorsToKey(const CUniverse& scene, bool wholeFigure);

// The parent, when it is part of a figure and the camera one of those that stay with such a part without turning along:
// the posing, face and hand cameras. Null for any other.
actor* PartToFollow(const camera& view, actor* parent);

// "box" -> "box 1" -> "box 2", "lHand:2" -> "lHand 1:2".
std::string IncrementNameSuffix(std::string_view name);

// The name itself when nothing bears it yet, else with the next number that is free.
std::string FreeName(std::string_view name, const std::function<bool(const std::string& name)>& isTaken);
std::string FreeChannelName(actor& owner, std::string_view name);
