// The tree of windows behind the handles: who lies where, in front of whom, and what of each can be seen.
#pragma once

#include <map>
#include <memory>
#include <string>
#include <vector>

#include "platform/gdi/area.h"
#include "platform/ui.h"

namespace host {

struct WindowClass {
    std::string name;
    UINT style = 0;
    WNDPROC procedure = nullptr;
    int extraBytes = 0;
    HINSTANCE module = nullptr;
    HICON icon = nullptr;
    HCURSOR cursor = nullptr;
    HBRUSH background = nullptr;
    std::string menuName;
};

struct WindowNode {
    HWND handle = nullptr, owner = nullptr;
    WindowNode* parent = nullptr;       // the root for all but children
    std::vector<WindowNode*> children;  // front first
    std::shared_ptr<WindowClass> kind;
    WNDPROC procedure = nullptr;
    DLGPROC dialogProcedure = nullptr;
    uint32_t style = 0, exStyle = 0;
    HINSTANCE module = nullptr;
    intptr_t id = 0, userData = 0;
    HMENU menu = nullptr;
    std::string text;
    std::vector<std::byte> extra;
    std::map<std::string, HANDLE, std::less<>> properties;

    RECT outer, client;  // screen coordinates
    Area update;         // client coordinates
    bool visible = false, enabled = true, minimised = false;
    bool erasePending = false, framePending = false;
    bool litTitle = false, destroying = false;

    // Texts that can be pressed or waited for in this window, in client coordinates.
    std::vector<std::pair<std::string, RECT>> notedTexts;
};

WindowNode* FindNode(HWND window);     // null when the window is gone
WindowNode& RootNode();                // the desktop: parent of all but children, as large as the screen
WindowNode* ScreenWindow();            // the window that fills the host window; null before it is made
bool IsShown(const WindowNode& node);  // itself and all around it
WindowNode* TopLevelOf(WindowNode& node);

inline bool IsOwnedWindow(const WindowNode& node) {
    return node.parent == &RootNode() && node.owner;
}

// Rounded corners, a dark line and a shadow stand around owned windows with a border; documents have round upper
// corners. All of that lies outside the window's own pixels and is added when the screen is presented.
enum class Decoration { None, RoundTop, Floating };
Decoration DecorationOf(const WindowNode& node);

// Pixels of the window itself, and what of them can be seen. Screen coordinates.
Area ShapeOf(const WindowNode& node);
Area VisibleArea(const WindowNode& node, WindowPart part);

// Lives while windows move, appear, disappear or change their order. At the end of the outermost one moved pixels are
// copied and uncovered ones become invalid.
class LayoutChange {
  public:
    LayoutChange();
    ~LayoutChange();
    LayoutChange(const LayoutChange&) = delete;
};

void Invalidate(WindowNode& node, const Area& clientArea, bool erase);  // its children too
void SizeScreen(int width, int height);                                 // the host window has this size now

}  // namespace host
