// Another figure takes the place of the present one: its pose and motion, its name unless it is a garment, what it
// wears and holds, what it hangs on and what hangs on it.
#pragma once

#include <string>

class TUIDoc;

// The current figure goes when the one from the file is there, or who wears it when that is no garment. Its keeper is
// asked what stays. False: he cancelled.
bool ReplaceFigure(TUIDoc& document, const std::string& path);
