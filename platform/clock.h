// Time: the millisecond clock, sleeping, local time, DOS dates and times, timers.
#pragma once

#include <ctime>
#include <optional>

#include "platform/basics.h"

namespace host {

DWORD GetTickCount();  // milliseconds since the program started
inline DWORD timeGetTime() {
    return GetTickCount();
}
void Sleep(DWORD milliseconds);
// Called at the start of every Sleep of this thread: the windows show what has been drawn before the program waits.
void SetBeforeSleep(void (*hook)());

// The time of day as the host counts it (seconds since 1970), and the same in the user's time zone.
time_t CurrentTime();
int64_t LocalSecondsSince1904();
int64_t LocalSecondsSince1904(time_t time);

// Dates and times as DOS packs them: two-second steps from 1980 to 2107, local time. What lies outside is cut to the
// nearest end.
struct DosTime {
    WORD date = 0, time = 0;
    bool operator==(const DosTime&) const = default;
};
DosTime DosTimeFrom(time_t time);
time_t TimeFromDos(DosTime dos);

// Calls back on a thread of its own every so many milliseconds (periodic) or once. 0 = no timer could be made.
using TimerCallback = void (*)(UINT id, UINT message, uintptr_t user, uintptr_t, uintptr_t);
constexpr UINT TIME_ONESHOT = 0, TIME_PERIODIC = 1;
UINT timeSetEvent(UINT delay, UINT resolution, TimerCallback callback, uintptr_t user, UINT kind);
UINT timeKillEvent(UINT id);  // 0, or 97 for an unknown timer. The callback does not run any more afterwards.
UINT timeBeginPeriod(UINT period);
UINT timeEndPeriod(UINT period);

// For tests: a clock that runs by being read. Every reading adds a millisecond, Sleep adds its time and returns at
// once. The local time starts at the given second and moves with it.
void SetTestClock(DWORD milliseconds, std::optional<time_t> time = {});
void UseRealClock();

}  // namespace host
