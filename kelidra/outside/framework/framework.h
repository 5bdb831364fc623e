// The application framework: the message loop with its idle time, the profile, the command line and the main window.
#pragma once

#include <optional>
#include <span>
#include <string>

#include "platform/ui.h"

namespace kelidra {

// The profile: values of the user that outlive a run.
void SetRegistryKey(std::string_view company);
int GetProfileInt(std::string_view section, std::string_view key, int otherwise);
std::string GetProfileString(std::string_view section, std::string_view key, std::string_view otherwise);
bool WriteProfileInt(std::string_view section, std::string_view key, int value);
bool WriteProfileString(std::string_view section, std::string_view key, std::string_view value);

host::HWND GetMainWindow();  // null before there is one

// Where the scene is drawn, in the coordinates of the screen: the largest rectangle of 16:10 in the middle of the
// window, with an even width. The field of view is horizontal, so a wider picture would lose its top and bottom.
host::RECT GetStageRect(host::HWND window);

}  // namespace kelidra
