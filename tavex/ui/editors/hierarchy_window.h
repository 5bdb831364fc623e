// The window that shows the whole scene as a tree, in which it can be rearranged.
#pragma once

#include "classlib/director.h"
#include "tavex/scene/universe/hierarchy_tree.h"

class CHierarchyView;
class TUIDoc;

class CHierarchyWindow : public CFloatDirector {
  public:
    void Init(TUIDoc* document);
    void Rebuild();
    void SceneHasChanged() { isStale = true; }
    void RebuildIfStale();  // between events, when nobody works with the rows
    void Idle();
    void SelectObject(const CSceneElement* object);

    void DoCommand(int32_t command, intptr_t extra = 0) override;
    void ProviderChanged(CCollaborator* provider, int32_t reason, void* info) override;

  private:
    void UpdateButtons();
    void AddChain();
    void UseSelectedObjects(int32_t command);

    TUIDoc* document = nullptr;
    CHierarchyView* view = nullptr;
    HierarchyTree tree;
    uint32_t shownKinds = 0;  // for the filter
    bool isStale = false;
};
