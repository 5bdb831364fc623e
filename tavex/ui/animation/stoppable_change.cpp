#include "tavex/ui/animation/stoppable_change.h"

#include "classlib/application.h"
#include "macshim/toolbox.h"
#include "tavex/app/document/tui_doc.h"
#include "tavex/scene/globals.h"
#include "tavex/ui/panes/status_bar.h"

bool RunStoppable(TUIDoc& document, const std::string& title, const std::function<void()>& change) {
    bool isStopped = false;
    gApplication->UpdateWindows();  // what a dialog has covered
    document.BeginUndoStep();
    SetWatchCursor();
    {
        CTavexStatusBar status;
        status.SetText(title);
        const Restoring quiet(gBatchUpdate, true);
        change();
        isStopped = status.UserCancelled();
    }
    InitCursor();
    if (isStopped) document.TakeBackUndoStep();
    return !isStopped;
}
