// Directors stand between the application and its windows: each owns a window and decides about commands for it.
#pragma once

#include <list>
#include <memory>

#include "classlib/bureaucrat.h"
#include "classlib/window.h"

class CDirector;

// The directors left in the list are deleted with their owner.
class CDirectorOwner : public CBureaucrat {
  public:
    ~CDirectorOwner() override;
    void AddDirector(CDirector* director);
    void RemoveDirector(CDirector* director);
    const std::vector<CDirector*>& Directors() const { return directors; }
    void SuspendDirectors();
    void ResumeDirectors();

  protected:
    void DeleteDirectors();

  private:
    std::vector<CDirector*> directors;
};

class CDirector : public CDirectorOwner {
  public:
    ~CDirector() override;
    virtual void Init(CDirectorOwner* supervisor);
    void ReattachDirector(CDirectorOwner* newSupervisor);  // null: hangs on nobody

    virtual void Activate();
    virtual void Deactivate();
    virtual void Suspend();
    virtual void Resume();

    virtual void CloseWindow(CWindow* closing);                          // its close box was clicked
    virtual bool ChildWindowClosing(CWindow* closing) { return false; }  // true: taken care of
    virtual bool Close(bool quitting);  // deletes the director; false when the user keeps it
    void DoCommand(int32_t command, intptr_t extra = 0) override;
    void DoKeyDown(int16_t character, int16_t keyCode, const EventRecord* event) override;
    void UpdateMenus() override;
    void NotifyTask(CTask* task) override;

    CWindow* Window() const { return window.get(); }
    void SetWindow(std::unique_ptr<CWindow> newWindow) { window = std::move(newWindow); }

    CBureaucrat* firstReceiver = nullptr;  // becomes the gopher when the director is activated
    bool active = false;
    bool hilited = false;

  protected:
    CDirectorOwner* owner = nullptr;
    std::unique_ptr<CWindow> window;

  private:
    const CTask* lastTask = nullptr;  // it may know panes of this window: both go together
};

// A palette. Its close box hides the window; the object stays.
class CFloatDirector : public CDirector {
  public:
    virtual void OpenAt(Point corner);
    // The first time: where the user has put it, or, when that is where nobody has, where it hides least.
    void OpenFirst(Point kept = {}, Point unplaced = {});
    void CloseWindow(CWindow* closing) override;
    bool Close(bool quitting) override;
};
