// The test driver: a script in place of a user. One command a line, '#' begins a remark.
//
//   wait                          until the program is idle (at most 60 seconds of its time)
//   wait window "Title"           until a visible window has this title
//   wait text "text"              until a host dialog or window shows it; also: wait dialog "text"
//   wait ms N                     so long by the program's clock
//   origin "name"                 places count from the top left corner of the window with this title, or from the
//                                 middle of the control with this name; without a name, from the screen's corner again
//   move x y
//   down [right]   up [right]
//   click x y [count]             moves first
//   drag x1 y1 x2 y2 [steps]
//   scroll notches                away from the user; negative: towards
//   key ctrl+shift+q   key pad4   hold alt   release alt   text "abc"
//   menu "File" "Open..."         by clicks; fails when an item is disabled
//   press "OK"                    clicks the button or item with that text
//   file "/path/name"             types the path, as a user would, into the open file dialog and confirms
//   drop "/path"   close   logout   resize w h   focus 0|1
//   shot name.png [x y w h]       the presented picture
//   expect pixel x y rrggbb [tolerance]
//   expect window "Title"   expect no window "Title"   expect text "..."   expect no text "..."
//   expect picture stored.png x y w h    as the stored picture (see picture_comparison.h)
//   remember name [x y w h]       keeps the picture, for:   expect same name   expect changed name
//   wander seed count             so many actions at random, and the end of the program (see random_user.h)
//
// Each look at the input gets at most one step, so that a program that follows a drag sees every move of it.
#pragma once

#include <functional>

#include "platform/ui/backend.h"

namespace host {

// The next input that the script brings; false when it waits or is over.
bool NextScriptInput(HostInput* input);
bool IsScriptGiven();
void HostForgetText(HWND window, std::string_view text);  // one that HostNoteText was told
void HostForgetTexts(HWND window, const std::function<bool(const RECT& place)>& isGone);
void ScriptSeesSleep();  // the program has nothing to do and goes to sleep

bool WaitForScript();  // somebody types the script: waits a moment of real time for more

}  // namespace host
