// Dialogs that ask for a name.
#pragma once

#include <string>
#include <vector>

#include "classlib/dialog.h"

class CActorFilter;
class CDialogText;
class CUniverse;
class actor;

// Without a prompt it asks for the "Name:".
class CSetName : public CDialogDirector {
  public:
    void Init(CDirectorOwner* supervisor, const std::string& prompt, const std::string& proposed);
    std::string Name() const;

    // A button lets the user choose the objects that the name is for. They are then the only marked ones.
    void OfferObjects(CUniverse& scene, CActorFilter& filter, bool allAtFirst);
    bool HasChosenObjects() const { return hasChosenObjects; }

    void DoCommand(int32_t command, intptr_t extra = 0) override;
    void ProviderChanged(CCollaborator* provider, int32_t reason, void* info) override;

  private:
    CDialogText* field = nullptr;
    CUniverse* scene = nullptr;
    CActorFilter* filter = nullptr;
    bool allAtFirst = false, hasChosenObjects = false;
};

// False: the user cancelled, and the name is as it was.
bool AskForName(CDirectorOwner* supervisor, const std::string& prompt, std::string& name);

// The same for one of several texts.
bool AskForChoice(CDirectorOwner* supervisor, const std::string& prompt, const std::vector<std::string>& choices,
                  std::string& choice);

// Another name for an object that comes to live among others of its name. It gets a number when the user has none.
void AskUniqueActorName(actor* object, std::string& candidate);
