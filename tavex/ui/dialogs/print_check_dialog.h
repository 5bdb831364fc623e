// Asked before several frames are printed.
#pragma once

#include "classlib/dialog.h"

class CCPrintVerify : public CDialogDirector {
  public:
    enum Answer : int32_t { kPrintAll = cmdOK, kCancel = cmdCancel, kCurrentFrame = 601 };

    void Init(CDirectorOwner* supervisor, int frames);
    void DoCommand(int32_t command, intptr_t extra = 0) override;
};
