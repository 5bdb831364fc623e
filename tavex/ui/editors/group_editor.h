// Sorts the polygons of an object into groups: for materials, for textures projected from the view, and for props that
// are cut out. Single polygons are chosen in the view with the group tool.
#pragma once

#include <string>

#include "classlib/director.h"

class CPopupPane;
class CUniverse;
class actor;
struct GeomMesh;

class CGrouping : public CFloatDirector {
  public:
    void Init(CDirectorOwner* supervisor) override;

    void OpenAt(Point corner) override;
    void CloseWindow(CWindow* closing) override;
    void Load();  // the groups of the current object
    void DoCommand(int32_t command, intptr_t extra = 0) override;
    void ProviderChanged(CCollaborator* provider, int32_t reason, void* info) override;

  private:
    void ShowGroups();
    void SelectGroup(const std::string& name);
    void SelectNeighbour(int direction);
    void EnableItems();
    void HighlightUngrouped(int32_t item, bool on);

    // A change of the mesh; the view shows it.
    template <typename Change>
    void Edit(Change change);
    void NewGroup();
    void DeleteGroup();
    void CombineWithGroup(int32_t command);
    void AddMaterial();
    void SetMaterial();
    void MakeProps(bool ofEachGroup);

    CPopupPane* popup = nullptr;
    int savedTool = 0;
    bool isFilling = false;
};

extern CGrouping* gGroupEditor;  // made when it is first wanted
