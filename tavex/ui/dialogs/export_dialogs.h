// Asked before plug-ins write the scene.
#pragma once

#include "classlib/dialog.h"

class CAnimController;

// The current frame, or a range of frames.
class CExportRange : public CDialogDirector {
  public:
    void Init(CDirectorOwner* supervisor, const CAnimController& time);
    bool Validate() override;

    int FirstFrame() const { return first; }  // from 0
    int LastFrame() const { return last; }

  protected:
    void FinishValues(int32_t command) override;

  private:
    int first = 0, last = 0;
};

// Whether each body part becomes an object of its own.
class CExportOptions : public CDialogDirector {
  public:
    void Init(CDirectorOwner* supervisor);
    bool IsOnePerPart() const { return onePerPart; }

  protected:
    void FinishValues(int32_t command) override;

  private:
    bool onePerPart = false;
};
