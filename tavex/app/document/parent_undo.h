// Undo of another parent: where the object hangs, to which figure it and all below it belong, and what they are called.
#pragma once

#include <string>
#include <vector>

#include "tavex/app/document/parameter_undo.h"
#include "tavex/scene/object_ref.h"

class actor;
class figure;

class TUIParentTask : public TUIParmUndoTask {
  public:
    TUIParentTask(TUIDoc* document, actor& child);  // before the change
    void Undo() override;                           // exchanges, so that it also redoes

  private:
    struct Place {
        ObjectRef<actor> object, parent, inkyParent, followed;
        ObjectRef<figure> owner;
        std::string displayName, internalName;
        int32_t amongChildren = 0, amongMembers = 0;
    };
    Place PlaceOf(actor& object) const;
    void Remember(actor& object);

    std::vector<Place> places;
    std::vector<ObjectRef<figure>> figures;  // in their order
};
