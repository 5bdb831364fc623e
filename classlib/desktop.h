// The windows of the class library, front to back: regular ones, and floating ones above them.
#pragma once

#include <vector>

#include "classlib/window.h"

class CDesktop : public CObject {
  public:
    ~CDesktop() override;

    void AddWindow(CWindow* window);
    void RemoveWindow(CWindow* window);
    void WindowHidden(CWindow* window);

    virtual void DispatchClick(const EventRecord& event);
    virtual void SelectWindow(CWindow* window);
    virtual void DispatchCursor(Point global, struct Region** region);

    void KeepOnScreen(CWindow* window) const;  // all of it, as far as it can shrink
    void KeepPalettesOnScreen() const;

    CWindow* FrontRegularWindow() const;  // the first visible one
    bool FrontWindowIsModal() const;
    bool IsFront(const CWindow* window) const;

    CWindow* currentRegular = nullptr;
    CWindow* currentFloating = nullptr;
    std::vector<CWindow*> regularWindows;  // front first
    std::vector<CWindow*> floatingWindows;
    int32_t inPlaceEditing = 0;  // clicks elsewhere end the editor instead of beeping
};

extern CDesktop* gDesktop;

// Places windows and the dialogs of resources.
class CDecorator : public CObject {
  public:
    void CenterWindow(CWindow* window);
    void SetRoom(const Rect& area) { room = area; }  // for new windows, on the screen; empty: all of that
    void PlaceNewWindow(CWindow* window);            // where it hides least
    // Centres an 'ALRT' or 'DLOG' in memory, a third down, before it is shown; answers its corner.
    Point PositionDialog(ResType type, int16_t id);

  private:
    Rect room;
};

extern CDecorator* gDecorator;
