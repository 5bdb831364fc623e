// The composited interface: a window behind all others with the controls around the view, and the tools that lie in
// the view itself. While there is none, the classic palettes are in use.
#pragma once

#include <map>
#include <memory>
#include <string>
#include <vector>

#include "classlib/geometry.h"
#include "tavex/ui/manager/layout_file.h"

class CGWorldBuffer;
class CInterfaceElement;
class ControlGroup;
class CTextElement;
class CToolOverlay;
class CVeskPane;
class CWindow;
class TUIDoc;
struct EventRecord;
struct InterfaceLayout;

// Where on the screen an event happened.
struct InterfaceEvent {
    CWindow* window = nullptr;
    LongPt where;  // in the window's coordinates
};
bool TranslateInterfaceEvent(const EventRecord& event, InterfaceEvent& translated);  // false: in no window

class CInterfaceManager {
  public:
    enum class StartupStep { AboutOff = -2, AboutOn, Begun = 1, PlugInsLoaded, PalettesMade, Done = 5 };

    // ---- Life and events: manager
    CInterfaceManager();   // becomes gInterfaceManager
    ~CInterfaceManager();  // saves the layout; the palettes have to be there still
    void ShowStartupScreen(StartupStep step);
    void AttachView(TUIDoc& document);  // its window goes into the view area
    void DropWindowList();
    CToolOverlay* Overlay() const { return overlay.get(); }  // null without a view

    void Idle();                         // between two events: follows the size of the screen, and refreshes
    void Refresh();                      // the controls show the scene as it is now
    void ShowFrame();                    // all that changes while the animation plays
    void CompositeDirty();               // what has changed goes to the screen at once
    void RepaintArea(const Rect& area);  // of the screen, whether it has changed or not
    // A press while the animation plays. True: it was on a button of the transport, which has acted.
    bool HandleEvent(const EventRecord& event);

    // ---- Places
    void Relayout();           // the library has come or gone
    Rect GetViewArea() const;  // on the screen: where the content of the document's window may be
    CInterfaceElement* GetElement(int number) const;

    // ---- Groups and options: groups
    void ToggleElementGroup(int handle);
    void ShowAllGroups();
    void HideAllGroups();
    void ShowAnimationControls(bool on);
    bool DoCommand(int32_t command);  // of the Window menu. False: it is none of these
    void UpdateMenus() const;
    const InterfaceSettings& Settings() const { return settings; }

    bool SaveLayoutToFile(const std::string& path);
    bool LoadLayoutFromFile(const std::string& path);  // false: nothing has changed

    // ---- view_geometry
    // The mean of level x level pictures, each moved by a part of a pixel, in the buffer into which the document draws.
    // False without a camera or a picture.
    bool RenderAntialiasedView(int level, CGWorldBuffer& buffer);

  private:
    friend void ShowStatusText(int line, const std::string& text);
    friend void ShowCaption(const std::string& text);

    void BuildElements();
    void ShowAboutPicture(bool on);
    void AddGroupPlates();
    bool IsGroupShown(int plate) const;
    void ShowGroups();
    void ShowMessages();
    InterfaceLayout Layout() const;
    void ReadPalettes();
    void ArrangePalettes();
    void BeginLayout();
    void KeepLayout();
    void FollowScreen();

    std::unique_ptr<CWindow> window, aboutWindow;
    CVeskPane* pane = nullptr;
    std::vector<std::unique_ptr<ControlGroup>> controls;
    ControlGroup* animationControls = nullptr;
    CTextElement *messageLines[2] = {}, *caption = nullptr, *startupVersion = nullptr;
    CInterfaceElement *startupPicture = nullptr, *startupProgress = nullptr;
    std::unique_ptr<CToolOverlay> overlay;
    TUIDoc* attached = nullptr;
    InterfaceSettings settings;
    std::string layoutPath;                            // for the size that the screen has
    std::map<std::string, InterfaceSettings> layouts;  // by path: of all sizes that it has had in this run
    bool isArranged = false;                           // by the user, in this run
    bool isStarting = false;
};

extern CInterfaceManager* gInterfaceManager;

// The message area. Nothing happens without the composited interface.
void ShowStatusText(int line, const std::string& text);  // at once
void ShowCaption(const std::string& text);               // of what the pointer rests on; empty: nothing
