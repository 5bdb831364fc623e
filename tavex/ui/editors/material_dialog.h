// Edits how the surfaces of figures and props look: colours, highlights, transparency, and the images that give them
// texture, bumps and reflections. It works on copies, which go into the scene with OK.
#pragma once

#include <vector>

#include "tavex/scene/geometry/material.h"
#include "tavex/ui/support/view_dialog.h"

class TUIDoc;
class actor;
class figure;

class TUISmoothParmsDLOGDirector : public CTemplateDialog {
  public:
    void Init(TUIDoc* document);

    void DoCommand(int32_t command, intptr_t extra = 0) override;

  protected:
    void ValueChanged(const ItemValue& value, int32_t item) override;

  private:
    // Has materials of its own.
    struct Object {
        std::string name;
        figure* body = nullptr;  // one of the two
        actor* prop = nullptr;
        std::vector<MaterialRecord> materials;

        MaterialRecord* Chain(bool presets) const;
    };
    void StandAside();
    void ListObjects();
    void ShowObjects();
    void ShowMapNames();
    void ShowMaterials();  // of the chosen object
    void Refresh();        // shows the chosen material
    void StoreInScene();

    void StoreMaterial();
    MaterialRecord* Shown();

    void AskForColor(int32_t command);
    void RevertMaterial();
    void AddImage(int32_t command);

    TUIDoc* document = nullptr;
    std::vector<Object> objects;  // figures first
    size_t figureCount = 0;
    size_t shownObject = 0, shownMaterial = 0;
    std::vector<size_t> offered;  // the materials in the pop-up
};
