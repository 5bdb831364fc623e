// Dialogs that ask for a name.
#pragma once

#include <string>

#include "classlib/dialog.h"

class CDialogText;

// Without a prompt it asks for the "Name:".
class CSetName : public CDialogDirector {
  public:
    void Init(CDirectorOwner* supervisor, const std::string& prompt, const std::string& proposed);
    std::string Name() const;

    void ProviderChanged(CCollaborator* provider, int32_t reason, void* info) override;

  private:
    CDialogText* field = nullptr;
};

// False: the user cancelled, and the name is as it was.
bool AskForName(CDirectorOwner* supervisor, const std::string& prompt, std::string& name);
