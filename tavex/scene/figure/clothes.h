// Who wears what, and for whom that makes what the user does: clothes take their pose from who wears them, but have
// sizes and shapes of their own.
#pragma once

#include <vector>

#include "tavex/scene/selection.h"

class actor;
class CChannel;
class CUniverse;
class figure;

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
