// What is chosen in a scene: an element, and the figure that is being worked on. An element of a figure is one of that
// figure; lights, cameras and loose props belong to none.
//
// Everybody reads it and only the selection itself writes it. After each change it tells the interface, by way of the
// scene's listener, which then shows it in lists, dials, tools and hierarchy.
#pragma once

#include <string>

#include "tavex/scene/object_ref.h"

class actor;
class figure;
class CUniverse;

// Reads like the reference that it is.
template <typename Object>
class Chosen : private ObjectRef<Object> {
  public:
    Chosen() = default;
    Chosen(const Chosen&) = delete;
    Chosen& operator=(const Chosen&) = delete;

    using ObjectRef<Object>::Get;
    operator Object*() const { return Get(); }
    Object* operator->() const { return Get(); }

  private:
    friend class Selection;
    using ObjectRef<Object>::operator=;
};

// What becomes of the editing mode and its tools.
enum class Tools {
    Follow,  // they are for what is chosen now
    Stay,    // the user has one in his hand
};

struct SelectionChange {
    actor* before;       // the element
    bool isOtherFigure;  // so that its parts are to be listed
    Tools tools;
};

class Selection {
  public:
    explicit Selection(CUniverse& scene) : of(scene) {}
    Selection(const Selection&) = delete;

    // Chooses an element, and with it its figure. Null: nothing is chosen.
    void SelectActor(actor* object, Tools tools = Tools::Follow);
    // Chooses a figure. From the part of another one it goes on to the part that is like it; what belongs to no figure
    // stays chosen.
    void SetCurrentFigure(figure* person, Tools tools = Tools::Follow);

    // The part of a figure that is like the chosen one, or like the last one before a camera, a light or a prop; else
    // the figure's first choice.
    actor* PartAsBefore(const figure& person) const;
    // To return to from cameras and lights: the last element that was neither, nor a whole figure.
    actor* LastBodyPart() const;
    void ForgetLastBodyPart();

    // A scene file names the chosen element. Where that does not tell who is being worked on, it names this part before
    // it; null where it does.
    actor* PartThatTellsFigure() const;
    // When a file has been read: who is being worked on in it. The camera of a scene that was added has no say.
    void FindFigureAtWork(bool isAdded);

    // While it lives, another figure passes for the current one: a pose is read into it, whoever is chosen.
    class StandIn {
      public:
        StandIn(CUniverse& scene, figure* person);
        ~StandIn();
        StandIn(const StandIn&) = delete;

      private:
        Selection& selection;
        const ObjectRef<figure> chosen;
    };

    Chosen<actor> currentActor;
    Chosen<figure> currentFigure;

  private:
    void Choose(actor* element, figure* person, Tools tools);

    CUniverse& of;
    ObjectRef<actor> lastBodyPart;
    std::string lastPartName;  // of a figure that may be gone
};

// What is chosen first in a figure. Null as long as it has no parts.
actor* FirstChoice(const figure& person);

// What is chosen in the scene in front, or null.
class ChosenInFront {
  public:
    constexpr explicit ChosenInFront(actor* (*find)(const Selection&)) : find(find) {}
    actor* Get() const;
    operator actor*() const { return Get(); }
    actor* operator->() const { return Get(); }

  private:
    actor* (*find)(const Selection&);
};
inline constexpr ChosenInFront gCurrentActor([](const Selection& chosen) { return chosen.currentActor.Get(); });
inline constexpr ChosenInFront gLastBodyPart([](const Selection& chosen) { return chosen.LastBodyPart(); });
