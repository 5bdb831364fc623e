#include "kelidra/shell/app/main_frame.h"

#include "kelidra/engine/device/device_settings.h"
#include "kelidra/shell/gadgets/gadget_manager.h"
#include "platform/ui/stroke_icon.h"
#include "platform/ui/theme.h"

namespace kelidra {

using namespace host;

namespace {

// A K of jointed wooden limbs.
HICON ProgramIcon() {
    constexpr COLORREF kGround = look::Colour(0x3A3A3A), kWood = look::Colour(0xD9C6B4);
    static IconImage icon = MakeStrokeIcon(kGround, {{kWood, 18, {{44, 32}, {44, 98}}},
                                                     {kWood, 18, {{88, 32}, {50, 66}}},
                                                     {kWood, 18, {{56, 64}, {88, 98}}},
                                                     {kGround, 9, {{44, 32}, {44, 32}}},
                                                     {kGround, 9, {{44, 98}, {44, 98}}},
                                                     {kGround, 9, {{88, 32}, {88, 32}}},
                                                     {kGround, 9, {{88, 98}, {88, 98}}},
                                                     {look::kAccentLine, 15, {{48, 66}, {48, 66}}}});
    return &icon;
}

}  // namespace

CMainFrame::CMainFrame(CWorld& world, std::function<void(int)> onCommand)
    : world(world), onCommand(std::move(onCommand)) {
    Create("Gorrin", ProgramIcon(), world.fullScreen);
}

LRESULT CMainFrame::WindowProc(UINT message, WPARAM wParam, LPARAM lParam) {
    switch (message) {
        case WM_KEYDOWN:
        case WM_KEYUP: OnKey(message == WM_KEYDOWN, static_cast<int>(wParam), lParam); break;
        case WM_MOVE:
        case WM_PAINT: OnMove(); break;  // the driver then shows its whole picture again
        case WM_SIZE: OnSize(); break;
        case WM_ACTIVATE: OnActivate(LowWord(static_cast<LPARAM>(wParam)) != WA_INACTIVE); break;
        case WM_CANCELMODE: MinimiseIfFullScreen(); break;
        case WM_COMMAND: onCommand(static_cast<int>(wParam & 0xFFFF)); return 0;
        case WM_CLOSE: world.AskToQuit(); return 0;
        case WM_DESTROY: StorePlacement(); break;
    }
    return CFrameWindow::WindowProc(message, wParam, lParam);
}

CView3D* CMainFrame::WindowedView() const {
    return world.View() && world.View()->windowed ? world.View() : nullptr;
}

void CMainFrame::OnKey(bool down, int key, LPARAM details) {
    CGadgetManager* gadgets = world.CurrentGadgets();
    if (!gadgets) return;
    (gadgets->*(down ? &CGadgetManager::KeyDown : &CGadgetManager::KeyUp))(key, LowWord(details),
                                                                           HighWord(details) & 0xFFFF);
}

void CMainFrame::OnMove() {
    const RECT stage = GetStageRect(Handle());
    if (CView3D* view = WindowedView()) view->SetWindowPos(stage.left, stage.top);
    world.RenderTwice(false);
}

void CMainFrame::OnSize() {
    CView3D* view = WindowedView();
    const RECT stage = GetStageRect(Handle());
    if (!view || stage.bottom - stage.top < 2) return;
    const RECT wanted{0, 0, stage.right - stage.left, stage.bottom - stage.top};
    view->SetWindowPos(stage.left, stage.top);
    InvalidateRect(Handle(), nullptr, true);
    if (wanted.right == view->viewport.right + 1 && wanted.bottom == view->viewport.bottom + 1) return;
    view->Resize(wanted);
    if (IsHostLoopRunning()) world.RenderTwice(true);  // no frame comes while a message box is up
}

void CMainFrame::OnActivate(bool active) {
    if (!active) {
        world.Pause();
        MinimiseIfFullScreen();
    } else {
        if (IsIconic(Handle())) ShowWindow(Handle(), SW_RESTORE);  // the desktop has brought it back
        world.Resume();
    }
}

void CMainFrame::MinimiseIfFullScreen() {
    if (world.View() && !world.View()->windowed) ShowWindow(Handle(), SW_MINIMIZE);
}

void CMainFrame::StorePlacement() const {
    CDeviceSettings settings;
    settings.Read();
    settings.CapturePlacement(Handle());
    settings.Write();  // nothing depends on it
}

}  // namespace kelidra
