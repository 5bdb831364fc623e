// Pop-up menus and the panes that show their choice.
#pragma once

#include "classlib/controls.h"

struct MenuInfo;
using MenuHandle = MenuInfo**;

class CPopupMenu : public CBureaucrat {
  public:
    explicit CPopupMenu(int16_t menuId);  // its own copy of the menu: each window fills its own
    ~CPopupMenu() override;

    ::MenuHandle MenuHandle() const { return menu; }
    int16_t Count() const;
    int16_t CurrentItem() const { return current; }  // 0: none
    void SelectItem(int16_t item);
    bool SelectText(const Str255 text);
    void GetItemText(int16_t item, Str255 text) const;
    void ItemsChanged();
    int16_t PopUp(Point global);  // the new item, 0 when nothing was chosen

    CView* pane = nullptr;

  private:
    ::MenuHandle menu = nullptr;
    int16_t current = 0;
};

// Its value is the chosen item.
class CPopupPane : public CControl {
  public:
    CPopupPane() { wantsClicks = tabStop = true; }
    void ReadView(const ViewItem& item) override;
    void SetMenu(int16_t menuId);
    CPopupMenu* Menu() const { return menu.get(); }
    void SetValue(int16_t item) override;
    void DoClick(Point where, int16_t modifiers, uint32_t when) override;
    void DoKeyDown(int16_t character, int16_t keyCode, const EventRecord* event) override;

  protected:
    std::unique_ptr<CPopupMenu> menu;
};

// A box with the text of the choice and an arrow.
class CStdPopupPane : public CPopupPane {
  public:
    void Draw(const Rect& area) override;
};

// The arrow alone; subclasses show their own text.
class CArrowPopupPane : public CPopupPane {
  public:
    void Draw(const Rect& area) override;
};
