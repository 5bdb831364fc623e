// How the program starts: with which scene, and where its panels stand then.
#pragma once

#include "classlib/dialog.h"

class CTavex3Prefs : public CDialogDirector {
  public:
    void Init(CDirectorOwner* supervisor);
    void DoCommand(int32_t command, intptr_t extra = 0) override;

  protected:
    void FinishValues(int32_t command) override;
};
