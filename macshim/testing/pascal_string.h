// A text as a string with a length byte, for calls of the Toolbox in tests.
#pragma once

#include <string_view>

#include "macshim/files/paths_and_volumes.h"

struct PString {
    Str255 text;
    PString(std::string_view from) { CopyName(from, text); }
    operator StringPtr() { return text; }
    std::string_view View() const { return TextOf(text); }
};
