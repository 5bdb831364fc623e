// Who wears what, and for whom that makes what the user does. Clothes have their pose from who wears them, but sizes
// and shapes of their own.
#pragma once

#include <vector>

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

// What a part of a garment has its pose from: under a sleeve the arm. Others have their own.
actor* PartUnder(actor* part);

// Where a parameter is set: what poses a sleeve, at the arm that it follows. Its sizes and shapes are its own.
CChannel* ChannelToSet(CChannel* channel);

// Whom something changes while clothes are chosen, as they are by every click on a dressed person.
enum class Whom {
    Chosen,  // the garment as it stands: its look, its shape
    Wearer,  // who wears it: the pose, the place
    Both,    // the pose of the one and the sizes of the other
};

// The answer for the current element and figure. Of both, the one that has the pose comes first.
struct ForWhom {
    ForWhom() = default;
    ForWhom(const CUniverse& scene, Whom whom);

    actor* Element() const { return elements.empty() ? nullptr : elements[0]; }
    figure* Figure() const { return figures.empty() ? nullptr : figures[0]; }

    std::vector<actor*> elements;  // the arm, the sleeve over it
    std::vector<figure*> figures;
};

// Whose keys the time line shows and changes: the chosen element, with wholeFigure also all of its figure. Clothing
// comes before what it has its pose from.
std::vector<actor*> ActorsToKey(const CUniverse& scene, bool wholeFigure);

// Clothes hang where their wearer does: what changes its size changes theirs.
void FigureTakeClothesAlong(figure* wearer);
void FigureShow(figure* wearer, bool on);  // and the clothes
bool FigureIsShown(const figure& object);  // not while each of its parts is hidden
// What comes next is meant for whoever a garment was taken off, or else for the first figure that is shown.
figure* FigureNext(const CUniverse& scene, figure* wearer);
