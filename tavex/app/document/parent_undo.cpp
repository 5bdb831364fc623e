#include "tavex/app/document/parent_undo.h"

#include "tavex/app/document/tui_doc.h"
#include "tavex/scene/actor/actor.h"
#include "tavex/scene/figure/figure.h"
#include "tavex/scene/props/camera.h"

namespace {

PointerListOf<actor>& MembersBeside(TUIDoc& document, const figure* owner) {
    return owner ? const_cast<figure*>(owner)->actors : document.actors;
}

}  // namespace

TUIParentTask::TUIParentTask(TUIDoc* document, actor& child) : TUIParmUndoTask(document) {
    Remember(child);
    for (figure* object : document->figures) figures.emplace_back(object);
}

void TUIParentTask::Remember(actor& object) {
    places.push_back(PlaceOf(object));
    for (actor* child : object.children) Remember(*child);
}

TUIParentTask::Place TUIParentTask::PlaceOf(actor& object) const {
    const auto* view = dynamic_cast<const camera*>(&object);
    return {.object = ObjectRef(&object),
            .parent = object.parent,
            .inkyParent = object.inkyParent,
            .followed = view ? view->target : nullptr,
            .owner = object.figure,
            .displayName = object.displayName,
            .internalName = object.internalName,
            .amongChildren = object.parent ? object.parent->children.IndexOf(&object) : 0,
            .amongMembers = MembersBeside(*document, object.figure).IndexOf(&object)};
}

void TUIParentTask::Undo() {
    std::erase_if(places, [](const Place& place) { return !place.object; });
    std::vector<Place> present;
    for (const Place& place : places) present.push_back(PlaceOf(*place.object));
    for (const Place& place : present) {
        actor* const object = place.object;
        if (object->parent) object->parent->children.Remove(object);
        MembersBeside(*document, object->figure).Remove(object);
    }

    // Whoever stood before the others comes back before them, so that each position is right when its turn comes.
    std::ranges::sort(places, {}, &Place::amongChildren);
    for (const Place& place : places) {
        actor* const object = place.object;
        object->parent = place.parent;
        object->inkyParent = place.inkyParent;
        if (auto* view = dynamic_cast<camera*>(object)) view->target = place.followed;
        if (object->parent) object->parent->children.InsertAt(object, place.amongChildren);
    }
    std::ranges::sort(places, {}, &Place::amongMembers);
    for (const Place& place : places) {
        actor* const object = place.object;
        object->figure = place.owner;
        object->displayName = place.displayName;
        object->internalName = place.internalName;
        MembersBeside(*document, place.owner).InsertAt(object, place.amongMembers);
    }
    places = std::move(present);

    std::vector<ObjectRef<figure>> order;
    for (figure* object : document->figures) order.emplace_back(object);
    for (const ObjectRef<figure>& object : figures) {
        if (!object) continue;
        document->figures.Remove(object);
        document->figures.Append(object);
    }
    figures = std::move(order);

    document->InvalidateCaches();
    document->sceneFlags |= kNamesChanged;
    document->RebuildActorMenu();
    TUIParmUndoTask::Undo();
}
