// Undo of changes to the colours of materials.
#pragma once

#include <vector>

#include "classlib/bureaucrat.h"
#include "tavex/scene/geometry/material.h"
#include "tavex/scene/object_ref.h"

class TUIDoc;
class actor;
class figure;

class TUIMaterialTask : public CTask {
  public:
    explicit TUIMaterialTask(TUIDoc* document) : document(document) {}
    void Remember();       // before the change
    void Undo() override;  // exchanges, so that it also redoes

  private:
    // A chain is found again through its owner: either may be gone by then.
    struct Chain {
        ObjectRef<actor> object;
        ObjectRef<figure> owner;
        std::vector<MaterialRecord> materials;
    };
    void Keep(Chain chain, const MaterialRecord* first);

    TUIDoc* document;
    std::vector<Chain> chains;
};
