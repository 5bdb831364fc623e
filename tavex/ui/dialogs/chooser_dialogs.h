// Dialogs in which another object of the scene is chosen for the current one.
#pragma once

#include "classlib/dialog.h"
#include "tavex/scene/object_ref.h"
#include "tavex/scene/universe/hierarchy_tree.h"

class CHierarchyView;
class CPopupPane;
class CUniverse;
class TUIActorPopupPane;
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

// The prop whose geometry the current body part takes.
class CReplacePart : public CDialogDirector {
  public:
    void Init(CDirectorOwner* supervisor, const CUniverse& scene);
    actor* ChosenProp() const;  // null for none

  private:
    TUIActorPopupPane* popup = nullptr;
};
bool IsReplacement(const actor* object);  // one of the props that can be chosen

// The dialogs with a list of the scene's actors. A double click chooses.
class CActorListDialog : public CDialogDirector {
  public:
    void ProviderChanged(CCollaborator* provider, int32_t reason, void* info) override;
    actor* Chosen() const;  // null for none

  protected:
    void Show(CDirectorOwner* supervisor, std::string_view view, int32_t listItem, CActorFilter& filter,
              CUniverse& scene);

  private:
    CHierarchyView* list = nullptr;
    HierarchyTree tree;
};

// What the current actor points at.
class CChooseActor : public CActorListDialog {
  public:
    void Init(CDirectorOwner* supervisor, CUniverse& scene, const actor* excluded);
    void DoCommand(int32_t command, intptr_t extra = 0) override;
    actor* ChosenActor() const { return isNone ? nullptr : Chosen(); }

  private:
    bool isNone = false;
};

// The new parent of an actor. What hangs on the actor is not offered.
class CChooseParent : public CActorListDialog {
  public:
    void Init(CDirectorOwner* supervisor, CUniverse& scene, const actor* child);
    bool BendsWithParent() const;
};

// What the current figure hangs on.
class CFigParentDlog : public CActorListDialog {
  public:
    void Init(CDirectorOwner* supervisor, CUniverse& scene);
};

// Marks the nodes of a tree that an operation covers. The tree stays the caller's.
class CHierarchySelection : public CDialogDirector {
  public:
    void Init(CDirectorOwner* supervisor, CHierarchyNode* root, bool allAtFirst);
};

bool HangsOnFigure(const actor* object, const figure* owner);  // itself, or something above it
