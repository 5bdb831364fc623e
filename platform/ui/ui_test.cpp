#include "platform/ui.h"

#include <gtest/gtest.h>

#include <filesystem>

#include "platform/testing/temporary_folder.h"
#include "platform/ui/theme.h"

using namespace host;

namespace {

std::vector<std::string> heard;

LRESULT FrameProc(HWND window, UINT message, WPARAM wParam, LPARAM lParam) {
    if (message == WM_COMMAND) heard.push_back("command " + std::to_string(wParam & 0xFFFF));
    if (message == WM_SIZE)
        heard.push_back("size " + std::to_string(LowWord(lParam)) + " " + std::to_string(HighWord(lParam)));
    if (message == WM_ACTIVATEAPP) heard.push_back(wParam ? "comes back" : "goes away");
    if (message == WM_DROPFILES) {
        const auto files = reinterpret_cast<HDROP>(wParam);
        char path[260];
        DragQueryFileA(files, 0, path, sizeof path);
        DragFinish(files);
        heard.push_back(std::string("dropped ") + path);
    }
    if (message == WM_CLOSE) {
        heard.push_back("close");
        PostQuitMessage(0);
        return 0;
    }
    return DefWindowProc(window, message, wParam, lParam);
}

LRESULT PanelProc(HWND window, UINT message, WPARAM wParam, LPARAM lParam) {
    switch (message) {
        case WM_PAINT: {
            PAINTSTRUCT paint;
            const HDC dc = BeginPaint(window, &paint);
            RECT client;
            GetClientRect(window, &client);
            look::DrawCheck(dc, {16, 16, 200, 40}, "Cast shadows", {.on = true});
            look::DrawRadio(dc, {16, 40, 200, 64}, "Infinite", {.on = true});
            look::DrawRadio(dc, {100, 40, 200, 64}, "Spot", {});
            look::DrawPopupField(dc, {16, 72, 200, 96}, "Universe", {});
            look::DrawFieldFrame(dc, {16, 104, 200, 128}, {.focused = true});
            look::DrawButtonFace(dc, {16, 140, 100, 164}, "Cancel", {});
            look::DrawButtonFace(dc, {112, 140, 196, 164}, "OK", {.focused = true});
            look::DrawScrollBar(dc, {204, 10, 220, 170}, 12, 80, {});
            EndPaint(window, &paint);
            return 0;
        }
        case WM_LBUTTONDOWN:
            heard.push_back("down " + std::to_string(LowWord(lParam)) + " " + std::to_string(HighWord(lParam)));
            return 0;
        case WM_SIZE:
            heard.push_back("size " + std::to_string(LowWord(lParam)) + " " + std::to_string(HighWord(lParam)));
            return 0;
    }
    return DefWindowProc(window, message, wParam, lParam);
}

HMENU MakeBar() {
    const HMENU bar = CreateMenu(), file = CreatePopupMenu(), edit = CreatePopupMenu(), more = CreatePopupMenu();
    AppendMenuA(file, MF_STRING, 300, "&New\tCtrl+N");
    AppendMenuA(file, MF_STRING, 301, "&Open...\tCtrl+O");
    AppendMenuA(file, MF_SEPARATOR, 0, nullptr);
    AppendMenuA(file, MF_STRING | MF_GRAYED, 302, "Revert");
    AppendMenuA(file, MF_STRING | MF_CHECKED, 303, "Ground Shadows");
    AppendMenuA(more, MF_STRING, 320, "Image...");
    AppendMenuA(more, MF_STRING | MF_CHECKED | kMenuBullet, 321, "BVH Motion...");
    AppendMenuA(file, MF_POPUP, reinterpret_cast<uintptr_t>(more), "Export");
    AppendMenuA(edit, MF_STRING, 512, "Undo\tCtrl+Z");
    AppendMenuA(bar, MF_POPUP, reinterpret_cast<uintptr_t>(file), "&File");
    AppendMenuA(bar, MF_POPUP, reinterpret_cast<uintptr_t>(edit), "&Edit");
    return bar;
}

struct Screen : testing::Test {
    HWND frame, client, panel;

    void SetUp() override {
        WNDCLASSA description{.lpfnWndProc = FrameProc, .lpszClassName = "TestFrame"};
        RegisterClassA(&description);
        description.lpszClassName = "TestPanel";
        description.lpfnWndProc = PanelProc;
        description.hbrBackground = reinterpret_cast<HBRUSH>(intptr_t(COLOR_BTNFACE + 1));
        RegisterClassA(&description);
        frame = CreateWindowExA(0, "TestFrame", "Test", WS_OVERLAPPEDWINDOW, 0, 0, 0, 0, nullptr, MakeBar(), nullptr,
                                nullptr);
        RECT inside;
        GetClientRect(frame, &inside);
        client = CreateWindowExA(0, "mdiclient", "", WS_CHILD | WS_VISIBLE, 0, 0, inside.right, inside.bottom, frame,
                                 nullptr, nullptr, nullptr);
        ShowWindow(frame, SW_SHOW);
        panel = CreateWindowExA(0, "TestPanel", "Light Properties",
                                WS_POPUP | WS_CAPTION | WS_SYSMENU | WS_THICKFRAME | WS_VISIBLE, 400, 200, 230, 200,
                                frame, nullptr, nullptr, nullptr);
        heard.clear();
    }
    void TearDown() override { DestroyWindow(frame); }

    void Play(const char* script) {
        HostScript(script);
        MSG message;
        while (!HostScriptDone()) {
            while (PeekMessage(&message, nullptr, 0, 0, PM_REMOVE)) {
                TranslateMessage(&message);
                DispatchMessage(&message);
            }
            WaitForMessage(50);
        }
        EXPECT_EQ(HostScriptFailure(), "");
    }
};

TEST_F(Screen, KeysGoOnFromThePresentItemOfAPopup) {
    const HMENU menu = CreatePopupMenu();
    for (const UINT item : {1, 2, 3}) AppendMenuA(menu, MF_STRING, item, "Item");
    const struct {
        UINT present;
        const char* keys;
        int answer;
    } cases[] = {{2, "key down", 3}, {2, "key up", 1}, {0, "key down", 1}};
    for (const auto& c : cases) {
        HostScript((std::string("move 5 500\n") + c.keys + "\nkey return").c_str());
        EXPECT_EQ(TrackPopupMenuOver(menu, c.present, 300, 300, 0), c.answer) << c.present << c.keys;
    }
    HostScript("move 310 355\nkey escape");
    TrackPopupMenuOver(menu, 1, 300, 300, 0);
    HostScript("up\nkey down\nkey return");
    EXPECT_EQ(TrackPopupMenuOver(menu, 1, 300, 300, 0), 2) << "also when another item opens under the pointer";
    DestroyMenu(menu);
}

TEST_F(Screen, MenusOpenByClicksDragsAndKeys) {
    Play(R"(wait
            click 30 16
            move 60 140
            shot build/pictures/host_menu.png
            expect text "BVH Motion..."
            key escape
            key escape
            menu "File" "Export" "Image..."
            drag 30 16 60 46 3
            menu "Edit" "Undo"
            click 30 16
            key down
            key o
            click 30 16
            click 60 100
            key escape
            wait)");
    // The disabled item did nothing and left the menu open.
    EXPECT_THAT(heard, testing::ElementsAre("command 320", "command 300", "command 512", "command 301"));
}

TEST_F(Screen, WindowsAreClickedMovedSizedAndClosed) {
    Play(R"(wait
            expect pixel 420 370 474747
            click 500 250
            drag 450 208 350 108 4
            wait
            expect pixel 320 270 474747
            expect pixel 620 380 222222
            drag 531 200 600 200 4
            drag 480 301 480 340 4
            wait
            expect window "Light Properties"
            click 589 108
            wait
            expect no window "Light Properties")");
    EXPECT_THAT(heard, testing::ElementsAre("down 100 32", "size 299 182", "size 299 221"));
}

TEST_F(Screen, TheHostWindowIsResizedLeftAndClosed) {
    Play(R"(wait
            resize 900 700
            wait
            focus 0
            focus 1
            move 700 600
            drop "/tmp/dancer.TV3"
            wait
            close
            wait)");
    EXPECT_THAT(
        heard, testing::ElementsAre("size 900 668", "goes away", "comes back", "dropped C:\\tmp\\dancer.TV3", "close"));
    EXPECT_EQ(HostScreen().width, 900);
}

TEST_F(Screen, AMistypedLineOfAScriptFails) {
    for (const char* line : {"expect pixle 10 10 ff00ff", "expect pixel 10 10", "expect windw \"Nothing\"", "wait sm 5",
                             "expect same never", "remember all\nexpect changed all"}) {
        HostScript(line);
        for (MSG message; !HostScriptDone();) PeekMessage(&message, nullptr, 0, 0, PM_REMOVE);
        EXPECT_NE(HostScriptFailure(), "") << line;
    }
}

TEST_F(Screen, DialogsAskAndAnswer) {
    HostScript(R"(wait dialog "Replace"
                  shot build/pictures/host_message.png
                  key return)");
    EXPECT_EQ(IDYES, MessageBoxA(frame, "Replace \"leap.TV3\"? The file that has this name now will be lost.",
                                 "Save As", MB_YESNO | MB_ICONWARNING));
    HostScript("press \"No\"");
    EXPECT_EQ(IDNO, MessageBoxA(frame, "Go on?", nullptr, MB_YESNO));
    for (const char* key : {"key tab", "key left"}) {
        HostScript(std::string("wait dialog \"No\"\n") + key + "\nkey return");
        EXPECT_EQ(IDNO, MessageBoxA(frame, "Go on?", nullptr, MB_YESNO)) << key;
    }

    HostScript(R"(wait dialog "Intensity"
                  key tab
                  text "Light 7"
                  press "Cast shadows"
                  press "Infinite"
                  press "Spot"
                  shot build/pictures/host_fields.png
                  key return)");
    std::vector<DialogItem> items = {
        {.kind = DialogItem::Heading, .label = "Light"},
        {.kind = DialogItem::Number, .label = "Intensity", .value = 100, .minimum = 0, .maximum = 80},
        {.kind = DialogItem::Text, .label = "Name", .text = "Light 1"},
        {.kind = DialogItem::Choice, .label = "Kind", .choices = {"Infinite", "Spot"}},
        {.kind = DialogItem::Check, .label = "Cast shadows"}};
    EXPECT_EQ(0, RunDialog("Light Properties", items, {"OK", "Cancel"}));
    EXPECT_EQ(HostScriptFailure(), "");
    EXPECT_EQ(items[1].value, 80);
    EXPECT_EQ(items[2].text, "Light 7");
    EXPECT_EQ(items[3].value, 1);
    EXPECT_EQ(items[4].value, 1);

    CHOOSECOLORA colour{.rgbResult = RGB(200, 100, 50), .Flags = CC_RGBINIT};
    HostScript(
        "wait dialog \"Green\"\nkey tab\nkey tab\nkey tab\ntext \"128\"\nshot build/pictures/host_colour.png\nkey "
        "return");
    EXPECT_TRUE(ChooseColorA(&colour));
    EXPECT_EQ(colour.rgbResult, RGB(200, 128, 50));

    HostScript("wait dialog \"Green\"\nkey tab\nkey tab\nkey tab\ntext \"12345\"\nkey return");
    EXPECT_TRUE(ChooseColorA(&colour));
    EXPECT_EQ(colour.rgbResult, RGB(200, 255, 50)) << "digits that are cut off take the caret along";
}

TEST_F(Screen, FilesAreChosenAndNeverLostUnasked) {
    const TemporaryFolder folder;
    for (const char* name : {"dancer.TV3", "leap.tv3", "notes.txt"}) folder.Write(name, "x");
    std::filesystem::create_directory(folder.Host("Studies"));
    folder.Write("Studies/walk.tv3", "x");
    const std::string place = folder.Windows();

    FileDialog dialog{.folder = place, .filters = {{"Tavex file (*.TV3)", {"TV3"}}, {"All Files", {}}}};
    HostScript(R"(wait dialog "Open"
                  shot build/pictures/host_open.png
                  text "studies"
                  key return
                  text "WALK.tv3"
                  key return)");
    EXPECT_TRUE(AskForFileToOpen(dialog));
    EXPECT_EQ(dialog.path, place + "\\Studies\\walk.tv3");
    HostScript("wait dialog \"Open\"\ntext \"leap\"\nkey return");
    EXPECT_TRUE(AskForFileToOpen(dialog));
    EXPECT_EQ(dialog.path, place + "\\leap.tv3") << "by the name under which it was saved";

    HostScript(
        "wait dialog \"Save\"\ntext \"leap\"\nkey return\nwait dialog \"Replace\"\npress \"No\"\nkey ctrl+a\ntext "
        "\"jump\"\nkey return");
    EXPECT_TRUE(AskForFileToSave(dialog));
    EXPECT_EQ(dialog.path, place + "\\jump.tv3");

    FileDialog image{.name = "face.jpg", .folder = place, .filters = {{"JPEG", {"jpg"}}, {"TIFF", {"tif"}}}};
    HostScript("wait dialog \"Save\"\npress \"JPEG\"\npress \"TIFF\"\npress \"Save\"");
    EXPECT_TRUE(AskForFileToSave(image));
    EXPECT_EQ(image.path, place + "\\face.tif") << "the name follows the kind of file";
    HostScript("wait dialog \"Save\"\npress \"TIFF\"\npress \"JPEG\"\ntext \"hand\"\nkey return");
    EXPECT_TRUE(AskForFileToSave(image));
    EXPECT_EQ(image.path, place + "\\hand.jpg") << "what is typed is the name, also after the kind was chosen";
    EXPECT_EQ(HostScriptFailure(), "");
}

}  // namespace
