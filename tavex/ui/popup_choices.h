// Fills the pop-up menus of dialogs with what a scene holds.
#pragma once

#include <string>
#include <vector>

class CPopupPane;

// Texts as they stand, whatever they begin with; an empty one makes a separating line. The choice counts from 1, 0:
// none.
void ShowChoices(CPopupPane* pane, const std::vector<std::string>& texts, int chosen);
std::string ChosenText(const CPopupPane* pane);
