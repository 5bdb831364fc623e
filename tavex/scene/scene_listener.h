// What the scene tells the interface. Every scene object knows the first listener of a chain; each listener handles
// what concerns it and passes the call on. The codes are command numbers of the program.
#pragma once

#include "tavex/scene/scene_commands.h"
#include "tavex/scene/selection.h"

class actor;
class camera;
class figure;
class light;
class CSceneElement;
class CUniverse;

class CSceneListener {
  public:
    virtual int OnBodyPart(actor* part, int code) { return next ? next->OnBodyPart(part, code) : 0; }
    virtual int OnInterfaceRequest(CSceneElement* sender, int code) {
        return next ? next->OnInterfaceRequest(sender, code) : 0;
    }
    virtual int OnCamera(camera* sender, int code, int value) { return next ? next->OnCamera(sender, code, value) : 0; }
    virtual int OnLight(light* sender, int code) { return next ? next->OnLight(sender, code) : 0; }
    virtual int OnFigure(figure* sender, int code) { return next ? next->OnFigure(sender, code) : 0; }
    virtual int Notify(CUniverse* scene, int code) { return next ? next->Notify(scene, code) : 0; }
    virtual void OnSelection(CUniverse* scene, const SelectionChange& change) {
        if (next) next->OnSelection(scene, change);
    }
    virtual int OnObject(CSceneElement* object, int a, int b) { return next ? next->OnObject(object, a, b) : 0; }

    CSceneListener* next = nullptr;  // not owned

  protected:
    ~CSceneListener() = default;  // whoever embeds a listener owns it
};
