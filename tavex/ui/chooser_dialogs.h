// Dialogs in which another object of the scene is chosen for the current one.
#pragma once

#include "classlib/dialog.h"
#include "tavex/scene/object_ref.h"

class CPopupPane;
class CUniverse;
class actor;
class figure;

// Whose pose the current figure takes over.
class CChooseFigure : public CDialogDirector {
  public:
    void Init(CDirectorOwner* supervisor, const CUniverse& scene);
    figure* ChosenFigure() const;  // null for none

  private:
    CPopupPane* popup = nullptr;
    std::vector<ObjectRef<figure>> offered;
};

bool HangsOnFigure(const actor* object, const figure* owner);  // itself, or something above it
