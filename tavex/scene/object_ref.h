// A pointer to a scene object that becomes null by itself when the object dies. For everything that keeps an object
// without owning it: the parent of an actor, the goal of a chain, the actor that an undo record is about.
//
// It reads like a plain pointer and costs as much. Setting it enters it in a list that the object keeps.
#pragma once

#include <cstddef>
#include <utility>

class ObjectRefBase;

// What can be pointed at; a base of CDependency, and so of every scene object.
class Referable {
  public:
    Referable() = default;
    Referable(const Referable&) {}
    Referable& operator=(const Referable&) { return *this; }
    ~Referable() { ClearRefs(); }

    // Makes every reference to the object null.
    inline void ClearRefs();

  private:
    friend class ObjectRefBase;
    ObjectRefBase* firstRef = nullptr;
};

class ObjectRefBase {
  protected:
    ObjectRefBase() = default;
    ~ObjectRefBase() { Leave(); }

    void Enter(ObjectRefBase** place, void* newObject) {
        object = newObject;
        link = place;
        next = *place;
        if (next) next->link = &next;
        *place = this;
    }
    void Enter(Referable* list, void* newObject) { Enter(&list->firstRef, newObject); }
    void EnterBeside(ObjectRefBase& other) {
        if (other.object) Enter(&other.next, other.object);
    }
    void Leave() {
        if (!object) return;
        *link = next;
        if (next) next->link = link;
        object = nullptr;
    }

    void* object = nullptr;

  private:
    friend class Referable;
    ObjectRefBase* next = nullptr;
    ObjectRefBase** link = nullptr;  // what points at this one
};

void Referable::ClearRefs() {
    for (ObjectRefBase* ref = firstRef; ref; ref = ref->next) ref->object = nullptr;
    firstRef = nullptr;
}

template <typename Object>
class ObjectRef : private ObjectRefBase {
  public:
    ObjectRef() = default;
    ObjectRef(std::nullptr_t) {}
    explicit ObjectRef(Object* newObject) { *this = newObject; }
    ObjectRef(const ObjectRef& other) { EnterBeside(const_cast<ObjectRef&>(other)); }

    ObjectRef& operator=(const ObjectRef& other) {
        if (object == other.object) return *this;
        Leave();
        EnterBeside(const_cast<ObjectRef&>(other));
        return *this;
    }
    ObjectRef& operator=(Object* newObject) {
        if (object == newObject) return *this;
        Leave();
        if (newObject) Enter(static_cast<Referable*>(newObject), newObject);
        return *this;
    }
    ObjectRef& operator=(std::nullptr_t) {
        Leave();
        return *this;
    }

    Object* Get() const { return static_cast<Object*>(object); }
    operator Object*() const { return Get(); }
    Object* operator->() const { return Get(); }
};
