// Asked before several frames are printed.
#pragma once

#include "classlib/dialog.h"
#include "tavex/ui/support/dialog_commands.h"

class CCPrintVerify : public CDialogDirector {
  public:
    enum Answer : int32_t { kPrintAll = cmdOK, kCancel = cmdCancel, kCurrentFrame = cmdPrintCurrentFrame };

    void Init(CDirectorOwner* supervisor, int frames);
    void DoCommand(int32_t command, intptr_t extra = 0) override;
};
