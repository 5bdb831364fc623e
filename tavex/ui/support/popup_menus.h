// Filling and asking the pop-up menus of dialogs and palettes, in texts of the program. Items are numbered from 1.
#pragma once

#include <string>
#include <string_view>
#include <vector>

class CPopupPane;

void PopupPaneClear(CPopupPane* pane);
void PopupPaneAddUnique(CPopupPane* pane, std::string_view text);  // nothing when it is there
void PopupPaneAddSeparator(CPopupPane* pane);

// In place of the items that it has. An empty text makes a separating line. 0: none is chosen.
void PopupPaneFill(CPopupPane* pane, const std::vector<std::string>& texts, int chosen);

int PopupPaneFindText(const CPopupPane* pane, std::string_view text);  // 0: none
std::string PopupPaneGetItemText(const CPopupPane* pane, int item);
std::string PopupPaneGetText(const CPopupPane* pane);  // of the current item

void PopupPaneSelectIndex(CPopupPane* pane, int item);
void PopupPaneSelectText(CPopupPane* pane, std::string_view text);  // an unknown one changes nothing
// The item behind the text's, the first one for an unknown text; the last item has none behind it and changes nothing.
void PopupPaneSelectAfterText(CPopupPane* pane, std::string_view text);
