#include "tavex/base/all_processors.h"

#include <condition_variable>
#include <mutex>
#include <system_error>
#include <thread>

#include "platform/basics.h"

namespace {

// Threads that sleep until there is work, one piece at a time.
class Helpers {
  public:
    Helpers() {
        try {
            for (int i = 1; i < host::ProcessorCount(); ++i, ++count) std::thread([this] { Serve(); }).detach();
        } catch (const std::system_error&) {  // those that there are do it alone
        }
    }

    // False while they work for somebody else.
    bool Call(int most, const std::function<void()>& newWork) {
        {
            const std::lock_guard lock(mutex);
            if (work || count == 0) return false;
            work = &newWork;
            wanted = std::min(most, count);
        }
        wake.notify_all();
        return true;
    }

    void Dismiss() {
        std::unique_lock lock(mutex);
        wanted = 0;
        // Most are back in a moment. Who falls asleep for that comes back later still, and to another processor.
        lock.unlock();
        for (int i = 0; working > 0 && i < 10000; ++i) __builtin_ia32_pause();
        lock.lock();
        allBack.wait(lock, [this] { return working == 0; });
        work = nullptr;
    }

  private:
    void Serve() {
        std::unique_lock lock(mutex);
        for (;;) {
            wake.wait(lock, [this] { return wanted > 0; });
            --wanted;
            ++working;
            const std::function<void()>& own = *work;
            lock.unlock();
            own();
            lock.lock();
            if (--working == 0) allBack.notify_one();
        }
    }

    std::mutex mutex;
    std::condition_variable wake, allBack;
    const std::function<void()>* work = nullptr;
    int count = 0, wanted = 0;
    std::atomic<int> working = 0;
};

}  // namespace

void OnAllProcessors(int most, const std::function<void()>& work) {
    if (most < 2) return work();
    // Never destroyed: the threads still sleep in it when the program ends.
    static Helpers& helpers = *new Helpers;
    if (!helpers.Call(most - 1, work)) return work();

    const struct Dismissal {
        ~Dismissal() { helpers.Dismiss(); }
    } atTheEnd;
    work();
}
