// Asked before several frames are printed.
#pragma once

#include "tavex/ui/support/dialog_commands.h"
#include "tavex/ui/support/view_dialog.h"

struct x_CCPrintVerify : WithoutValues {
    static constexpr ViewName kView = {"CPrintVerify", 232};
    enum { kFrameCount = 3 };
};

class CCPrintVerify : public CViewDialog<x_CCPrintVerify> {
  public:
    enum Answer : int32_t { kPrintAll = cmdOK, kCancel = cmdCancel, kCurrentFrame = cmdPrintCurrentFrame };

    void Init(CDirectorOwner* chief, int32_t frames) {
        CViewDialog::Init(chief);
        SetItem(kFrameCount, frames);
    }

  protected:
    void ButtonCommand(int32_t command) override { EndDialog(command, false); }
};
