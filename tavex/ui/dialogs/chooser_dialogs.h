// Dialogs in which another object of the scene is chosen for the current one.
#pragma once

#include "tavex/scene/object_ref.h"
#include "tavex/scene/universe/hierarchy_tree.h"
#include "tavex/ui/panes/hierarchy_view.h"
#include "tavex/ui/support/view_dialog.h"

class CUniverse;
class actor;
class figure;

// Whose pose the current figure takes over.
struct x_CChooseFigure : WithoutValues {
    static constexpr ViewName kView = {"ChooseFigure", 408};
    enum { kFigures = 2 };
};
class CChooseFigure : public CViewDialog<x_CChooseFigure> {
  public:
    void Init(CDirectorOwner* supervisor, const figure& garment);
    figure* ChosenFigure() const;  // null for none

  private:
    std::vector<ObjectRef<figure>> offered;
};

// The prop whose geometry the current body part takes.
struct x_CReplacePart : WithoutValues {
    static constexpr ViewName kView = {"ReplacePart", 120};
    enum { kProps = 5 };
};
class CReplacePart : public CViewDialog<x_CReplacePart> {
  public:
    void Init(CDirectorOwner* supervisor, const CUniverse& scene);
    actor* ChosenProp() const;  // null for none
};
bool MakesItsShape(const actor& object);  // anew each time that a scene is opened, as curves and lights do
bool IsReplacement(const actor* object);  // one of the props that can be chosen

// The dialogs with a list of the scene's actors. A double click chooses.
template <typename Layout>
class CActorListDialog : public CViewDialog<Layout> {
  public:
    void ProviderChanged(CCollaborator* provider, int32_t reason, void* info) override;
    actor* Chosen() const { return this->template Item<CHierarchyView>(Layout::kList).SelectedActor(); }  // or null

  protected:
    template <typename Test>
    void Show(CDirectorOwner* supervisor, CUniverse& scene, uint32_t kinds, Test canBeUsed);

  private:
    HierarchyTree tree;
};

template <typename Layout>
void CActorListDialog<Layout>::ProviderChanged(CCollaborator* provider, int32_t reason, void* info) {
    reason == kRowOpened ? this->DoCommand(cmdOK) : CViewDialog<Layout>::ProviderChanged(provider, reason, info);
}

// What the current actor points at, or what a deformer works on.
struct x_CChooseActor : WithoutValues {
    static constexpr ViewName kView = {"ChooseActor", 368};
    enum { kList = 4, kNone, kNoneText };
};
class CChooseActor : public CActorListDialog<x_CChooseActor> {
  public:
    struct Options {
        bool lights = false, cameras = false, offersNone = false;
    };
    void Init(CDirectorOwner* supervisor, CUniverse& scene, const actor* excluded, const Options& options);
    actor* ChosenActor() const;  // null for none, and for what has no parent

  protected:
    void ButtonCommand(int32_t command) override;

  private:
    bool isNone = false;
};

// The new parent of an actor. What hangs on the actor is not offered.
struct x_CChooseParent {
    static constexpr ViewName kView = {"ChooseParent", 80};
    enum { kBends = 6, kList };
    struct Values {
        bool bends;
    };
    static constexpr ValueItem<Values> kValues[] = {{kBends, &Values::bends}};
};
class CChooseParent : public CActorListDialog<x_CChooseParent> {
  public:
    void Init(CDirectorOwner* supervisor, CUniverse& scene, const actor* child);
    bool BendsWithParent() const { return GetValues().bends; }
};

// What a figure hangs on.
struct x_CFigParentDlog : WithoutValues {
    static constexpr ViewName kView = {"FigParentDlog", 296};
    enum { kList = 4 };
};
class CFigParentDlog : public CActorListDialog<x_CFigParentDlog> {
  public:
    void Init(CDirectorOwner* supervisor, CUniverse& scene, const figure* child);
};

// Marks the nodes of a tree that an operation covers. The tree stays the caller's.
struct x_CHierarchySelection : WithoutValues {
    static constexpr ViewName kView = {"HierarchySelection", 464};
    enum { kList = 2, kResizeBox = 5 };
};
class CHierarchySelection : public CViewDialog<x_CHierarchySelection> {
  public:
    void Init(CDirectorOwner* supervisor, CHierarchyNode* root, bool allAtFirst);
};
