// Asks for the size of the document's view.
#pragma once

#include "classlib/dialog.h"

class CCheckBox;
class CIntegerText;

struct OutputSize {
    int32_t width = 0, height = 0;
    bool keepProportions = false, isLocked = false;
};

class CAspectDLOGDirector : public CDLOGDirector {
  public:
    // The size of the background is 0 without one.
    void Init(CDirectorOwner* supervisor, const OutputSize& size, int32_t backgroundWidth, int32_t backgroundHeight);
    OutputSize Values() const;

    void DoCommand(int32_t command, intptr_t extra = 0) override;
    void ProviderChanged(CCollaborator* provider, int32_t reason, void* info) override;

  private:
    void FollowWidth();
    void FollowHeight();
    void KeepOnScreen();

    CIntegerText *width = nullptr, *height = nullptr;
    CCheckBox *keepProportions = nullptr, *locked = nullptr;
    double aspect = 1;
    int32_t backgroundWidth = 0, backgroundHeight = 0;
    bool busy = false;
};
