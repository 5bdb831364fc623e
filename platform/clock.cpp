#include "platform/clock.h"

#include <atomic>
#include <chrono>
#include <condition_variable>
#include <mutex>
#include <thread>

namespace host {

namespace {

using SteadyClock = std::chrono::steady_clock;

std::atomic<bool> testing = false;
std::atomic<DWORD> testMilliseconds = 0;
DWORD testStart = 0;
time_t testTime = 0;

thread_local void (*beforeSleep)() = nullptr;

constexpr int64_t kSecondsFrom1904To1970 = 2'082'844'800;

// One thread for each timer: the library that uses them keeps a single one running.
struct Timer {
    std::mutex lock;
    std::condition_variable wake;
    bool stopped = false;
    std::thread thread;
};
std::mutex timersLock;
std::map<UINT, std::shared_ptr<Timer>> timers;
UINT lastTimer = 0;

void RunTimer(std::shared_ptr<Timer> timer, UINT id, std::chrono::milliseconds delay, TimerCallback callback,
              uintptr_t user, bool again) {
    auto next = SteadyClock::now();
    std::unique_lock guard(timer->lock);
    do {
        next += delay;
        if (timer->wake.wait_until(guard, next, [&] { return timer->stopped; })) return;
        guard.unlock();
        callback(id, 0, user, 0, 0);
        guard.lock();
    } while (again && !timer->stopped);
}

// Timers that nobody ended must not outlive the memory they stand in.
struct TimerKeeper {
    ~TimerKeeper() {
        while (!timers.empty()) timeKillEvent(timers.begin()->first);
    }
} timerKeeper;

}  // namespace

DWORD GetTickCount() {
    if (testing) return testMilliseconds++;
    static const SteadyClock::time_point start = SteadyClock::now();
    const auto running = std::chrono::duration_cast<std::chrono::milliseconds>(SteadyClock::now() - start);
    return static_cast<DWORD>(running.count());
}

void SetBeforeSleep(void (*hook)()) {
    beforeSleep = hook;
}

void Sleep(DWORD milliseconds) {
    if (beforeSleep) beforeSleep();
    if (testing)
        testMilliseconds += milliseconds;
    else
        std::this_thread::sleep_for(std::chrono::milliseconds(milliseconds));
}

time_t CurrentTime() {
    return testing ? testTime + (testMilliseconds - testStart) / 1000 : time(nullptr);
}

int64_t LocalSecondsSince1904() {
    return LocalSecondsSince1904(CurrentTime());
}

int64_t LocalSecondsSince1904(time_t time) {
    tm local = {};
    localtime_r(&time, &local);
    return time + local.tm_gmtoff + kSecondsFrom1904To1970;
}

DosTime DosTimeFrom(time_t time) {
    tm local = {};
    localtime_r(&time, &local);
    if (local.tm_year < 80) return {.date = 1 << 5 | 1, .time = 0};
    if (local.tm_year > 207) return {.date = 127 << 9 | 12 << 5 | 31, .time = 23 << 11 | 59 << 5 | 29};
    return {.date = static_cast<WORD>((local.tm_year - 80) << 9 | (local.tm_mon + 1) << 5 | local.tm_mday),
            .time = static_cast<WORD>(local.tm_hour << 11 | local.tm_min << 5 | std::min(local.tm_sec, 59) / 2)};
}

time_t TimeFromDos(DosTime dos) {
    tm local = {};
    local.tm_year = (dos.date >> 9) + 80;
    local.tm_mon = (dos.date >> 5 & 15) - 1;
    local.tm_mday = dos.date & 31;
    local.tm_hour = dos.time >> 11;
    local.tm_min = dos.time >> 5 & 63;
    local.tm_sec = (dos.time & 31) * 2;
    local.tm_isdst = -1;
    return mktime(&local);
}

UINT timeSetEvent(UINT delay, UINT, TimerCallback callback, uintptr_t user, UINT kind) {
    if (!callback) return 0;
    std::lock_guard guard(timersLock);
    const UINT id = ++lastTimer;
    auto& timer = timers[id] = std::make_shared<Timer>();
    timer->thread = std::thread(RunTimer, timer, id, std::chrono::milliseconds(std::max(delay, 1u)), callback, user,
                                kind == TIME_PERIODIC);
    return id;
}

UINT timeKillEvent(UINT id) {
    std::shared_ptr<Timer> timer;
    {
        std::lock_guard guard(timersLock);
        const auto found = timers.find(id);
        if (found == timers.end()) return 97;
        timer = std::move(found->second);
        timers.erase(found);
    }
    {
        std::lock_guard guard(timer->lock);
        timer->stopped = true;
    }
    timer->wake.notify_all();
    // A timer may end itself from its callback; its thread holds the record until it is through.
    if (timer->thread.get_id() == std::this_thread::get_id())
        timer->thread.detach();
    else
        timer->thread.join();
    return 0;
}

UINT timeBeginPeriod(UINT period) {
    return period ? 0 : 97;
}
UINT timeEndPeriod(UINT period) {
    return period ? 0 : 97;
}

void SetTestClock(DWORD milliseconds, std::optional<time_t> time) {
    testMilliseconds = testStart = milliseconds;
    testTime = time.value_or(::time(nullptr));
    testing = true;
}

void UseRealClock() {
    testing = false;
}

}  // namespace host
