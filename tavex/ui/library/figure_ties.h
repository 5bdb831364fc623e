// What ties a figure to the rest of the scene, and how another figure takes that over.
#pragma once

#include <vector>

class actor;
class figure;

// Where a limb hangs on something outside its figure, as a foot does on a pedal. Null for any other.
actor* HolderOf(const actor& part);

// The new figure and its limbs hang where those of the old one hung, and it carries what hung on that without being
// part of it: lights, cameras, figures. It looks at what that looked at, and what pointed there points at it.
void HangInPlaceOf(const figure& old, figure& made);

// Who wore the old figure wears the new one, which wears what the old one wore.
class Dressing {
  public:
    explicit Dressing(figure& old);
    void PutOn(figure& made) const;

  private:
    figure* wearer;  // null for a body
    std::vector<figure*> clothes;
};
