// What the scene tells the interface. Every scene object knows the first listener of a chain; each listener handles
// what concerns it and passes the call on. The codes are command numbers of the program.
#pragma once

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
    virtual int OnObject(CSceneElement* object, int a, int b) { return next ? next->OnObject(object, a, b) : 0; }

    CSceneListener* next = nullptr;  // not owned

  protected:
    ~CSceneListener() = default;  // whoever embeds a listener owns it
};

// The codes that the scene itself sends.
enum SceneCode : int {
    kPoseChangedCode = 1032,       // draw again, nothing needs to be evaluated
    kActorListChangedCode = 1038,  // an actor was added or a file was read
    kDragEndPointCode = 1070,      // a body part's end point is being dragged
    kRedrawCode = 1072,            // evaluate and draw again
    kSceneChangedCode = 1094,      // there is something to save
    kBeginLongWorkCode = 1117,
    kEndLongWorkCode = 1119,
    kFrameCountChangedCode = 1177,
    kFigureKeysChangedCode = 1288,
};
