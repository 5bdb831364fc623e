// A menu that opens where it is asked to, outside the menu bar. Items are numbered from 1.
#pragma once

#include <string>
#include <vector>

#include "classlib/popup.h"

class TUIPopupMenu {
  public:
    explicit TUIPopupMenu(int16_t menuId, std::vector<int32_t> commands = {});  // one for each item; 0: none
    explicit TUIPopupMenu(const std::vector<std::string>& texts);               // an empty one makes a line

    std::string GetItemText(int16_t item) const;
    int16_t ItemOf(int32_t command) const;  // 0: none
    void SetCheck(int16_t item);            // it also opens under the pointer
    void SetMenuItemCheck(int16_t item, bool on);
    void Disable(int16_t item);

    int16_t PopUp(Point global);  // the chosen item; -1: none
    int16_t TrackAndDispatch(Point global, CBureaucrat& receiver);

  private:
    CPopupMenu menu;
    std::vector<int32_t> commands;
};
