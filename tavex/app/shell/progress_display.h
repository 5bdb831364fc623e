// Progress of long work that goes step by step, such as that of plug-ins: one at a time, in a small window with a
// moving marker that appears only when the work takes its time.
#pragma once

#include <cstdint>
#include <string>

uint32_t BeginProgress(const std::string& message);  // the ticks at the start

// 0 to 65535; what is done stays done. True when the user wants the work to stop.
bool UpdateProgress(int32_t value);
void EndProgress();

// For work that shows no progress of its own. Once the user has asked for it the answer stays, up to the next
// BeginProgress: all of the work ends, and not its present step alone.
bool CheckCancel();
