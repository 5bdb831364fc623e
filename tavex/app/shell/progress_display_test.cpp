#include "tavex/app/shell/progress_display.h"

#include <chrono>
#include <thread>

#include "tavex/app/testing/open_program.h"

struct ProgressDisplay : OpenProgram {};

TEST_F(ProgressDisplay, AppearsWhenTheWorkTakesItsTime) {
    const WindowPtr before = FrontWindow();
    BeginProgress("Exporting");
    UpdateProgress(1000);
    EXPECT_EQ(FrontWindow(), before);
    std::this_thread::sleep_for(std::chrono::milliseconds(1550));
    UpdateProgress(30000);
    EXPECT_NE(FrontWindow(), before);
    EndProgress();
    EXPECT_EQ(FrontWindow(), before);
}

TEST_F(ProgressDisplay, StopsTheWholeWorkOnceTheUserWantsIt) {
    constexpr int kEscape = 27;
    BeginProgress("Exporting");
    EXPECT_FALSE(UpdateProgress(1000));
    PostMacEvent(keyDown, kEscape);
    bool stops = false;
    const auto patience = std::chrono::steady_clock::now() + std::chrono::seconds(5);
    while (!stops && std::chrono::steady_clock::now() < patience) stops = UpdateProgress(2000);
    EXPECT_TRUE(stops);
    EndProgress();
    EXPECT_TRUE(CheckCancel()) << "also what comes after it";
    BeginProgress("Again");
    EXPECT_FALSE(UpdateProgress(1000));
    EndProgress();
    EXPECT_FALSE(UpdateProgress(2000)) << "nothing is shown any more";
}
