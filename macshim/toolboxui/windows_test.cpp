#include "macshim/toolboxui/testing/program.h"

#include "platform/ui/theme.h"

namespace {

std::string Name(const EventRecord& event) {
    constexpr const char* kNames[] = {"", "down", "up", "key", "key up", "auto key", "update", "", "activate"};
    if (event.what <= nullEvent || event.what > activateEvt) return {};
    Str255 title = {};
    if (event.what >= updateEvt) GetWTitle(reinterpret_cast<WindowPtr>(event.message), title);
    std::string name = kNames[event.what];
    if (event.what >= updateEvt) name += " " + std::string(TextOf(title));
    if (event.what == activateEvt) name += event.modifiers & activeFlag ? " on" : " off";
    if (event.what == mouseDown || event.what == mouseUp)
        name += " " + std::to_string(event.where.h) + " " + std::to_string(event.where.v);
    if (event.what == keyDown) name += std::string(" ") + char(event.message);
    return name;
}

// Handles what every program does with its windows; the content is one colour with a cross.
void HandleWindows(const EventRecord& event) {
    if (event.what == updateEvt) {
        const auto window = reinterpret_cast<WindowPtr>(event.message);
        SetPort(window);
        BeginUpdate(window);
        const RGBColor colour{0x4000, uint16_t(GetWRefCon(window)), 0xC000};
        RGBForeColor(&colour);
        PaintRect(&window->portRect);
        EndUpdate(window);
    }
    if (event.what != mouseDown) return;
    WindowPtr window;
    switch (FindWindow(event.where, &window)) {
        case inContent: SelectWindow(window); break;
        case inDrag:
            DragWindow(window, event.where, nullptr);
            SelectWindow(window);
            break;
        case inGrow:
            if (const int32_t size = GrowWindow(window, event.where, nullptr))
                SizeWindow(window, int16_t(size), int16_t(size >> 16), true);
            break;
        case inGoAway:
            if (TrackGoAway(window, event.where)) DisposeWindow(window);
            break;
        case inZoomOut:
            if (TrackBox(window, event.where, inZoomOut)) ZoomWindow(window, inZoomOut, true);
            break;
    }
}

}  // namespace

TEST_F(ProgramTest, WindowsOpenDrawMoveGrowAndClose) {
    const Rect first{100, 100, 300, 400}, second{200, 200, 400, 500}, palette{60, 600, 200, 700};
    const WindowPtr a = NewCWindow(nullptr, &first, PString("One"), true, documentProc, kInFront, true, 0x2000);
    const WindowPtr b = NewCWindow(nullptr, &second, PString("Two"), true, zoomDocProc, kInFront, true, 0xF000);
    SetNextWindowLayer(WindowLayer::Floating);
    const WindowPtr c = NewCWindow(nullptr, &palette, PString("Tools"), true, kPaletteProc, kInFront, true, 0x8000);
    EXPECT_EQ(FrontWindow(), c);
    EXPECT_EQ(b->nextWindow, a);
    const Rect whole{32, 0, 768, 1024};
    SetWindowZoomStates(b, nullptr, &whole);

    std::vector<std::string> events;
    Run(R"(wait
           expect pixel 110 110 4020c0
           expect pixel 210 210 40f0c0
           expect pixel 610 70 4080c0
           click 110 110
           wait
           expect pixel 210 210 4020c0
           drag 150 90 180 140 3
           wait
           expect pixel 110 110 222222
           expect pixel 420 340 4020c0
           shot build/pictures/toolbox_windows.png
           drag 432 200 480 200 3
           wait
           expect pixel 470 200 4020c0
           click 690 52
           wait
           expect no window "Tools")",
        [&](const EventRecord& event) {
            if (event.what && event.what != mouseUp) events.push_back(Name(event));
            HandleWindows(event);
        });
    EXPECT_EQ(FrontWindow(), a);
    EXPECT_EQ(Width(a->portRect), 348);
    EXPECT_EQ(Height(a->portRect), 200);
    EXPECT_THAT(events, testing::IsSupersetOf({"update Two", "update One", "update Tools", "down 110 110",
                                               "activate Two off", "activate One on"}));
}

TEST_F(ProgramTest, AScriptPressesAButtonWhereItHasGone) {
    const Rect bounds{100, 100, 200, 300}, place{70, 120, 90, 190};
    const WindowPtr window = NewCWindow(nullptr, &bounds, PString("Sized"), true, documentProc, kInFront, true, 0);
    const ControlHandle button = NewControl(window, &place, PString("Apply"), true, 0, 0, 1, pushButProc, 0);
    int pressed = 0;
    const auto handle = [&](const EventRecord& event) {
        if (event.what == updateEvt) {
            BeginUpdate(window);
            UpdateControls(window, window->visRgn);
            EndUpdate(window);
        }
        if (event.what != mouseDown) return;
        SetPort(window);
        Point local = event.where;
        GlobalToLocal(&local);
        ControlHandle found = nullptr;
        pressed += FindControl(local, window, &found) != 0 && found == button;
    };
    Run("wait\npress \"Apply\"\nwait", handle);
    for (const auto& [width, height] : {std::pair{400, 300}, {160, 60}}) {
        SizeWindow(window, int16_t(width), int16_t(height), true);
        MoveControl(button, int16_t(width - 80), int16_t(height - 30));
        SetPort(window);
        InvalRect(&(*button)->contrlRect);
        Run("wait\npress \"Apply\"\nwait", handle);
    }
    EXPECT_EQ(pressed, 3);
}
