// Things that are no body parts: furniture, hair, clothing, and the handles of deformers. A prop has materials of its
// own.
#pragma once

#include "tavex/scene/actor/actor.h"

class prop : public actor {
  public:
    using actor::actor;
    void Reset() override;

    void UseResourceFile() override;  // never that of a figure
    MaterialRecord* MaterialList() override;
    int ReadOldParameters(std::FILE* file) override;
    void Write(SceneWriter& out) override;  // tavex/fileformat

    bool smartParent = false;  // its parent is found again by name when it is added to another figure
};
