#include "tavex/app/shell/program_main.h"

#include "classlib/dialog.h"
#include "classlib/failure.h"
#include "macshim/quickdraw/quickdraw.h"
#include "macshim/toolboxui/toolboxui.h"
#include "tavex/app/shell/interface_repair.h"
#include "tavex/app/shell/tui_app.h"
#include "tavex/base/arrays.h"

namespace {

int32_t OutOfMemoryAlert(MemoryFailure code) {
    if (code != kMemoryFailed) return 0;
    constexpr int16_t kAlert = 258;
    GrafPtr port;
    GetPort(&port);
    if (gDecorator) gDecorator->PositionDialog('ALRT', kAlert);
    InitCursor();
    CautionAlert(kAlert, AlertFilter);
    SetPort(port);
    return 0;
}

}  // namespace

int32_t ProgramMain() {
    InitGraf(nullptr);
    InitFonts();
    InitWindows();
    InitMenus();
    TEInit();
    InitDialogs(nullptr);
    SetMemoryFailureHandler(OutOfMemoryAlert);

    const auto application = std::make_unique<TUIApp>();
    try {
        application->Init();
    } catch (...) {
        ReportFailure();
        return 1;
    }
    {
        const InterfaceRepair repair;
        application->Run();
    }
    return application->CleanUp();
}

void SuspendProgram() {
    if (gTavex && gTavex->phase == CApplication::Phase::Running) gTavex->Suspend();
}

void ResumeProgram() {
    if (gTavex && gTavex->phase == CApplication::Phase::Running) gTavex->Resume();
}
