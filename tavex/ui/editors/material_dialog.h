// Edits how the surfaces of figures and props look: colours, highlights, transparency, and the images that give them
// texture, bumps and reflections. It works on copies, which go into the scene with OK.
#pragma once

#include <functional>
#include <map>
#include <vector>

#include "classlib/dialog.h"
#include "tavex/scene/geometry/material.h"

class CPopupPane;
class TUIDoc;
class actor;
class figure;

class TUISmoothParmsDLOGDirector : public CDLOGDirector {
  public:
    void Init(TUIDoc* document);

    void DoCommand(int32_t command, intptr_t extra = 0) override;
    void ProviderChanged(CCollaborator* provider, int32_t reason, void* info) override;

  private:
    // Has materials of its own.
    struct Object {
        std::string name;
        figure* body = nullptr;  // one of the two
        actor* prop = nullptr;
        std::vector<MaterialRecord> materials;

        MaterialRecord* Chain(bool presets) const;
    };
    void ListObjects();
    void ShowObjects();
    void ShowMapNames();
    void ShowMaterials();  // of the chosen object
    void ShowMaterial();
    void StoreInScene();

    using Setting = std::function<void(MaterialRecord&)>;
    // Of the material that is shown; one that all materials can share goes to all of them when the user wants it.
    void Change(int32_t item, const Setting& change, bool canBeShared);
    void ShareChanges();
    MaterialRecord* Shown();
    bool IsForAll();

    void AskForColor(int32_t command);
    void RevertMaterial();
    void AddImage(int32_t command);

    template <typename T>
    T* Item(int32_t item);

    TUIDoc* document = nullptr;
    std::vector<Object> objects;  // figures first
    size_t figureCount = 0;
    size_t shownObject = 0, shownMaterial = 0;
    std::map<int32_t, Setting> changes;  // of the shown material, that others can share
    bool isFilling = false;
};
