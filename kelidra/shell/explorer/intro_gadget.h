// The panel that begins an avatar: a row of modes (bodies) and groups of choices, each a file that is loaded at once.
// It is two objects with the same parts; of a chosen button the part of "Intro-B" is seen, of the others "Intro-A".
#pragma once

#include <string>
#include <vector>

#include "kelidra/engine/scene/scene.h"
#include "kelidra/shell/gadgets/gadget_manager.h"

namespace kelidra {

class CDPFile;
class CPointerGadget;

class CIntroGadget : public CGadget {
  public:
    static constexpr const char* kName = "Intro";

    CIntroGadget(CGadgetManager* manager, CScene& scene) : CGadget(manager, kName), scene(scene) {}

    bool ReadSections(CDPFile& sceneFile);
    void Start();  // with the first choices, whatever was chosen before
    void End();

    int Frame(uint32_t now) override;
    void KeyUp(int key, int repeatCount, int flags) override;

  private:
    struct Choice {
        CTransformNode *plain = nullptr, *lit = nullptr;
        std::vector<std::string> files;  // one for each mode; a mode has only its own
    };
    struct RadioGroup {
        std::vector<Choice> choices;
        int initial = 0, current = 0;

        void Select(int index);
        int IndexOf(const CTransformNode* part) const;
        std::string CurrentFile(int mode) const;
    };

    bool ReadModes(CDPFile& file);
    bool ReadGroups(CDPFile& file);
    void ReadChoice(CDPFile& file, const std::string& partName, size_t fileCount, RadioGroup& group);
    void Press(const CTransformNode* part);
    void LoadSelection();
    void LoadFile(const std::string& fileName);

    CScene& scene;
    CPointerGadget* pointer = nullptr;
    ObjectRef objectA, objectB;
    CTransformNode* dismissPart = nullptr;
    RadioGroup modes;
    std::vector<RadioGroup> groups;
};

// Owned by the manager; null when one of its sections or objects is missing.
CIntroGadget* CreateIntroGadget(CGadgetManager& manager, CScene& scene, CDPFile& sceneFile);

}  // namespace kelidra
