// The application: the top of the chain of command, the event loop, the menus by command number, the last task that
// can be undone, and a reserve of memory for bad times.
#pragma once

#include <map>
#include <memory>
#include <optional>
#include <set>
#include <string>
#include <vector>

#include "classlib/commands.h"
#include "classlib/desktop.h"
#include "classlib/director.h"
#include "macshim/toolbox_types.h"

struct SFReply;
struct EventRecord;

// Fetches events and hands them to whom they concern.
class CSwitchboard : public CObject {
  public:
    virtual bool ProcessEvent();
    bool GetEvent(EventRecord& event);
    virtual void DispatchEvent(const EventRecord& event);
    virtual void DoKeyEvent(const EventRecord& event);
    virtual void Idle();
};

// The menu bar by command numbers. The text of an item in the resource ends in "#number".
class CBartender : public CObject {
  public:
    void ReadMenuBar(int16_t id);

    // Everything off first, then the chain of command says what is possible.
    void UpdateAllMenus();

    void Enable(int32_t command);
    void Disable(int32_t command);
    void Check(int32_t command, bool on);
    bool IsEnabled(int32_t command) const;
    void EnableMenu(int16_t menuId, bool on);
    void SetItemText(int32_t command, const Str255 text);
    void SetExempt(int32_t command) { exempt.insert(command); }  // stays as it is

    void AppendItem(int16_t menuId, const Str255 text, int32_t command);  // -1: answers with its menu code
    void ClearMenu(int16_t menuId);
    int32_t CommandOf(int32_t menuChoice) const;  // menu << 16 | item
    int16_t MenuOf(int32_t command) const;

  private:
    struct Item {
        int16_t menu = 0, item = 0;
    };
    std::optional<Item> Find(int32_t command) const;
    void ReadMenu(int16_t id);

    std::map<int32_t, Item> items;     // by command
    std::map<int32_t, int32_t> codes;  // command by menu choice
    std::set<int32_t> exempt;
};

class CApplication : public CDirectorOwner {
  public:
    enum class Phase { Starting, Running, Quitting };

    CApplication();
    ~CApplication() override;

    virtual void Init(int16_t extraMasters, Size rainyDay, Size creditLimit);
    virtual void MakeSwitchboard();
    virtual void MakeDesktop();
    virtual void SetUpFileParameters() {}
    virtual void SetUpMenus();
    virtual void RegisterClassFactories() {}

    void Run();
    void ProcessOneEvent();
    virtual void EventDone() {}  // all that one event has led to
    virtual void StartUpAction(int16_t documentCount) {}
    virtual void Idle() {}

    virtual void Quit();
    virtual bool CloseAllWindows() { return true; }
    virtual int32_t CleanUp() { return 0; }
    virtual void Suspend();
    virtual void Resume();

    virtual void CreateDocument() {}
    virtual void OpenDocument(SFReply& reply) {}
    virtual void ChooseFile(SFReply& reply) {}

    void DoCommand(int32_t command, intptr_t extra = 0) override;
    void UpdateMenus() override;
    bool CanUndo() override { return false; }
    void NotifyTask(CTask* task) override { SetLastTask(task); }

    bool MayInteract() const { return true; }
    void UpdateWindows();  // handles all update events that wait

    void SetLastTask(CTask* task);  // owns it, deletes the one before
    CTask* LastTask() const { return lastTask.get(); }
    virtual void TaskGone(CTask* task) {}
    void Undo();  // or redo

    virtual bool MemoryShortage(Size bytes) { return false; }
    void CheckReserve();  // takes the reserve again; fails without memory

    // Windows are freed when the outermost event step is done: their own handlers may still run.
    void FreeLater(std::unique_ptr<CWindow> window);

    Phase phase = Phase::Starting;
    std::unique_ptr<CSwitchboard> switchboard;
    std::unique_ptr<CDesktop> desktop;
    std::vector<OSType> fileTypes;

  private:
    void FreeReserve();
    static int32_t HelpWithMemory(Size needed);

    std::unique_ptr<CTask> lastTask;
    std::unique_ptr<CDecorator> decorator;
    std::unique_ptr<CBartender> bartender;
    std::vector<std::unique_ptr<CWindow>> condemned;
    int depth = 0;
    Handle reserve = nullptr;
    Size reserveSize = 0;
};

extern CApplication* gApplication;
extern CBartender* gBartender;
extern uint32_t gSleepTime;  // ticks that the next event wait may take
extern bool gInBackground;

constexpr uint32_t kNormalSleep = 6;

bool IsKeyHeld(int keyCode);
void SetWatchCursor();
