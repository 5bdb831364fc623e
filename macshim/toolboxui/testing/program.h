// A small program with a frame window, driven by a script: its window procedures hand everything on to the library.
#pragma once

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "macshim/memory/memory_manager.h"
#include "macshim/quickdraw/quickdraw.h"
#include "macshim/resources/resource_manager.h"
#include "macshim/session.h"
#include "macshim/testing/pascal_string.h"
#include "macshim/toolboxui/toolboxui.h"
#include "platform/ui.h"

inline host::LRESULT ProgramProc(host::HWND window, host::UINT message, host::WPARAM wParam, host::LPARAM lParam) {
    using namespace host;
    switch (message) {
        case WM_MOVE:
        case WM_SIZE:
            if (window != session.frameWindow) return MSH_WindChange(window, message, wParam, lParam);
            if (message == WM_SIZE && session.clientWindow) {
                host::SetWindowPos(session.clientWindow, nullptr, 0, 0, LowWord(lParam), HighWord(lParam),
                                   SWP_NOMOVE | SWP_NOZORDER);
            }
            return 0;
        case WM_ERASEBKGND: return MSH_WindChange(window, message, wParam, lParam);
        case WM_PAINT:
            if (MSH_EventUpdate(window)) return 0;
            break;
        case WM_ACTIVATE:
        case WM_MDIACTIVATE:
        case WM_MOUSEACTIVATE: return MSH_EventActivate(window, message, wParam, lParam);
        case WM_SETCURSOR:
        case WM_NCHITTEST:
        case WM_NCLBUTTONDOWN:
        case WM_NCLBUTTONUP:
        case WM_MOUSEMOVE:
        case WM_LBUTTONDOWN:
        case WM_LBUTTONUP: return MSH_EventMouse(window, message, wParam, lParam);
        case WM_KEYDOWN:
        case WM_KEYUP:
        case WM_CHAR: return MSH_EventKey(window, message, wParam, lParam);
        case WM_INITMENUPOPUP: return MSH_InitMenuMsg(reinterpret_cast<HMENU>(wParam));
        case WM_COMMAND:
            if (wParam & 0xFF00) return MSH_EventMenuSel(uint16_t(wParam));
            break;
        case WM_CLOSE: return MSH_EventMenuSel(0xFFFF);
        case WM_NCPAINT:
        case WM_NCACTIVATE:
        case WM_NCCALCSIZE: return MSH_NCMessage(window, message, wParam, lParam);
    }
    return window == session.frameWindow ? DefFrameProc(window, session.clientWindow, message, wParam, lParam)
                                         : DefWindowProc(window, message, wParam, lParam);
}

// One session for all tests of a program, as in a program.
inline void StartProgram() {
    using namespace host;
    if (session.frameWindow) return;
    for (const char* name : {"TestProgramFrame", "TestProgramWindow", "TestProgramDocument"}) {
        WNDCLASSA description{.lpfnWndProc = ProgramProc, .cbWndExtra = 32, .lpszClassName = name};
        RegisterClassA(&description);
    }
    StartupRecord start;
    start.frameWindow = CreateWindowExA(0, "TestProgramFrame", "Test Program", WS_OVERLAPPEDWINDOW, 0, 0, 0, 0, nullptr,
                                        nullptr, nullptr, nullptr);
    RECT inside;
    GetClientRect(start.frameWindow, &inside);
    start.clientWindow = CreateWindowExA(0, "mdiclient", "", WS_CHILD | WS_VISIBLE, 0, 0, inside.right, inside.bottom,
                                         start.frameWindow, nullptr, nullptr, nullptr);
    start.flags = 0x00061129;
    start.frameClass = "TestProgramFrame";
    start.documentClass = "TestProgramWindow";
    start.mdiDocumentClass = "TestProgramDocument";
    MSH_InitSession(&start);
    ToolboxGlobalsTable table;
    EXPECT_EQ(MSH_InitGlobals(&table), 0);
    InitGraf(nullptr);
    InitFonts();
    InitWindows();
    TEInit();
    host::ShowWindow(start.frameWindow, SW_SHOWNORMAL);
}

struct EndProgram : testing::Environment {
    void SetUp() override { StartProgram(); }
    void TearDown() override {
        const host::HWND frame = session.frameWindow;
        MSH_ExitSession();
        host::DestroyWindow(frame);
    }
};
inline testing::Environment* const endProgram = testing::AddGlobalTestEnvironment(new EndProgram);

struct ProgramTest : testing::Test {
    ProgramTest() {
        StartProgram();
        InitMenus();
        InitDialogs(nullptr);
        FlushEvents(everyEvent, 0);
    }
    ~ProgramTest() override {
        while (const WindowPtr window = *toolboxGlobals.WindowList) DisposeWindow(window);
    }

    // Runs the program until the script is over; it sees every event.
    void Run(const char* script, const std::function<void(const EventRecord&)>& handle) {
        host::HostScript(script);
        while (!host::HostScriptDone()) {
            EventRecord event;
            WaitNextEvent(everyEvent, &event, 3, nullptr);
            handle(event);
        }
        EXPECT_EQ(host::HostScriptFailure(), "");
    }
};
