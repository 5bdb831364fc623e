// A change to many keys that may take its time.
#pragma once

#include <functional>
#include <string>

class TUIDoc;

// One step of undo, in which a small window tells how far the loops over frames are. When the user ends it there, the
// scene is as it was before, and the answer is false. Else the caller finishes the change.
bool RunStoppable(TUIDoc& document, const std::string& title, const std::function<void()>& change);
