// Asked before a plug-in brings a model into the scene: how it is cleaned and placed.
#pragma once

#include "classlib/dialog.h"

struct ImportOptions;

class CPropOptions : public CDialogDirector {
  public:
    void Init(CDirectorOwner* supervisor, ImportOptions& options);
    bool Validate() override;
    void ProviderChanged(CCollaborator* provider, int32_t reason, void* info) override;

  protected:
    void FinishValues(int32_t command) override;

  private:
    void FollowSwitches();

    ImportOptions* options = nullptr;
};
