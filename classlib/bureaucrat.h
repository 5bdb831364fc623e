// The chain of command: keys and commands go to the gopher first and climb to its supervisor, and the supervisor's
// supervisor, until somebody answers. The application stands at the top.
#pragma once

#include "classlib/geometry.h"
#include "classlib/object.h"

struct EventRecord;
class CTask;

class CBureaucrat : public CCollaborator {
  public:
    ~CBureaucrat() override;

    // Commands above 0 stand in the program's list; a menu item without one comes as -(menu x 65536 + item).
    virtual void DoCommand(int32_t command, intptr_t extra = 0);
    virtual void DoKeyDown(int16_t character, int16_t keyCode, const EventRecord* event);  // event may be null
    virtual void DoAutoKey(int16_t character, int16_t keyCode, const EventRecord* event);
    virtual void DoKeyUp(int16_t character, int16_t keyCode, const EventRecord* event);

    // The supervisor first, so that whoever is nearer to the user has the last word.
    virtual void UpdateMenus();
    virtual bool CanUndo();

    // Climbs to the application, which makes it the last task that can be undone and owns it from then on.
    virtual void NotifyTask(CTask* task);
    virtual void BecomeGopher(bool on);

    CBureaucrat* supervisor = nullptr;
};

extern CBureaucrat* gGopher;

// A change that can be taken back and made again.
class CTask : public CObject {
  public:
    explicit CTask(int16_t nameIndex = 0) : nameIndex(nameIndex) {}
    virtual void Undo() {}
    virtual void Redo() { Undo(); }

    int16_t nameIndex = 0;  // of the undo names, for the menu
    bool undone = false;
};

// Follows the mouse while the button is down.
class CMouseTask : public CTask {
  public:
    using CTask::CTask;
    virtual void BeginTracking(Point start) {}
    virtual void KeepTracking(Point& current, Point previous, Point start) {}  // may correct the current point
    virtual void EndTracking(Point last, Point previous, Point start) {}
};
