#include "macshim/toolboxui/testing/program.h"
#include "platform/ui/input.h"

namespace {
std::string Describe(const EventRecord& event) {
    char text[64];
    std::snprintf(text, sizeof text, "%d %d:%d %x", event.what, int(event.message >> 8 & 0xFF),
                  int(event.message & 0xFF), event.modifiers & ~btnState);
    return text;
}
}  // namespace

TEST_F(ProgramTest, KeysAreOneEventEachWithCharacterAndCode) {
    std::vector<std::string> keys;
    Run(R"(key a
           key shift+b
           key ctrl+q
           key return
           key left
           key alt+.
           key f1
           text "Z"
           wait)",
        [&](const EventRecord& event) {
            if (event.what == keyDown || event.what == autoKey) keys.push_back(Describe(event));
        });
    EXPECT_THAT(keys, testing::ElementsAre("3 0:97 0", "3 11:66 200", "3 12:113 1100", "3 36:13 0", "3 123:28 0",
                                           "3 47:46 800", "3 122:16 0", "3 6:90 0"));
}

TEST_F(ProgramTest, LongOperationsSeeKeysAndButtonsWithoutAnEventLoop) {
    // A render looks at the queue once a row.
    host::HostScript("hold ctrl\nkey .\nrelease ctrl");
    bool cancelled = false;
    for (int row = 0; row < 50 && !cancelled; ++row) {
        for (auto element = static_cast<EvQElPtr>(GetEvQHdr()->qHead); element;
             element = static_cast<EvQElPtr>(element->qLink)) {
            cancelled |=
                element->evtQWhat == keyDown && element->evtQModifiers & cmdKey && (element->evtQMessage & 0xFF) == '.';
        }
    }
    EXPECT_TRUE(cancelled);
    FlushEvents(everyEvent, 0);

    EventRecord event;
    host::HostScript("hold ctrl");
    while (!host::HostScriptDone()) OSEventAvail(everyEvent, &event);
    EXPECT_FALSE(OSEventAvail(everyEvent, &event));
    EXPECT_EQ(event.modifiers, cmdKey | controlKey | btnState);
    host::HostScript("release ctrl");
    while (!host::HostScriptDone()) Button();
    FlushEvents(everyEvent, 0);

    // More than the queue holds: the last ones stay.
    for (int i = 0; i < 40; ++i) PostMacEvent(keyDown, i);
    EXPECT_EQ(static_cast<EvQElPtr>(GetEvQHdr()->qHead)->evtQMessage, 8);
    EXPECT_EQ(static_cast<EvQElPtr>(GetEvQHdr()->qTail)->evtQMessage, 39);
    FlushEvents(everyEvent, 0);
    EXPECT_EQ(GetEvQHdr()->qHead, nullptr);
}

// The program looks for the mouse while it draws: what the queue has no room for waits.
TEST_F(ProgramTest, NoLetterOfABurstIsLost) {
    const std::string typed = "Those who type faster than the program draws find every single letter of theirs again.";
    host::HostScript(("text \"" + typed + "\"").c_str());
    std::string arrived;
    for (int look = 0; look < 1000; ++look) StillDown();
    for (int wait = 0; wait < 1000; ++wait) {
        EventRecord event;
        if (GetNextEvent(everyEvent, &event) && event.what == keyDown) arrived += char(event.message);
    }
    EXPECT_EQ(arrived, typed);
}

TEST_F(ProgramTest, ADragIsFollowedMoveByMove) {
    const Rect bounds{100, 100, 300, 400};
    const WindowPtr window = NewCWindow(nullptr, &bounds, PString("View"), true, documentProc, kInFront, true, 0);
    std::vector<int> places;
    Run("wait\ndrag 150 150 190 150 4\nwait", [&](const EventRecord& event) {
        if (event.what == updateEvt) {
            BeginUpdate(window);
            EndUpdate(window);
        }
        if (event.what != mouseDown) return;
        SetPort(window);
        while (StillDown()) {
            Point place;
            GetMouse(&place);
            if (places.empty() || places.back() != place.h) places.push_back(place.h);
        }
    });
    EXPECT_THAT(places, testing::ElementsAre(60, 70, 80, 90));
}

TEST_F(ProgramTest, AClickMadeWhileTheProgramWasBusyEndsWhereItWasMade) {
    const Rect bounds{100, 100, 300, 400};
    SetPort(NewCWindow(nullptr, &bounds, PString("View"), true, documentProc, kInFront, true, 0));
    host::PutInput({.kind = host::HostInput::Down, .place = {150, 150}});
    host::PutInput({.kind = host::HostInput::Up, .place = {150, 150}});
    host::PutInput({.kind = host::HostInput::Move, .place = {300, 150}});
    EventRecord event;
    ASSERT_TRUE(WaitNextEvent(mDownMask, &event, 3, nullptr));
    Point place;
    GetMouse(&place);
    EXPECT_EQ(place.h, 50);

    // A loop that follows the free pointer leaves the mouse-up in the queue.
    WaitNextEvent(0, &event, 0, nullptr);
    GetMouse(&place);
    EXPECT_EQ(place.h, 200);
}

// As the button that stops a movie, which follows a click on OK.
TEST_F(ProgramTest, APressIsNotEndedByTheReleaseOfTheOneBefore) {
    const Rect bounds{100, 100, 300, 400};
    SetPort(NewCWindow(nullptr, &bounds, PString("View"), true, documentProc, kInFront, true, 0));
    EventRecord event;
    for (const int h : {150, 300}) {
        host::PutInput({.kind = host::HostInput::Down, .place = {h, 150}});
        ASSERT_TRUE(GetNextEvent(mDownMask, &event));
        EXPECT_TRUE(StillDown());
        host::PutInput({.kind = host::HostInput::Up, .place = {h, 150}});
        EXPECT_FALSE(StillDown());
        Point place;
        GetMouse(&place);
        EXPECT_EQ(place.h, h - 100);
    }
}

TEST_F(ProgramTest, AWaitingProgramSleeps) {
    EventRecord event;
    WaitNextEvent(everyEvent, &event, 0, nullptr);
    const uint32_t before = TickCount();
    EXPECT_FALSE(WaitNextEvent(keyDownMask, &event, 60, nullptr));
    EXPECT_NEAR(TickCount() - before, 60, 3);
    // A pointer outside its region is told at once.
    RgnHandle elsewhere = NewRgnFromRect(900, 700, 910, 710);
    EXPECT_TRUE(WaitNextEvent(everyEvent, &event, 60, elsewhere));
    EXPECT_EQ(event.what, osEvt);
    DisposeRgn(elsewhere);
}
