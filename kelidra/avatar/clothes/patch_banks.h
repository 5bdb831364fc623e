// Patterns for clothes. A bank shows its pictures on one sheet of 8 x 4 cells; the picker holds the banks, and tells
// its target which pattern was clicked on a garment's panel.
#pragma once

#include <string>
#include <vector>

#include "kelidra/engine/mesh/textures.h"
#include "kelidra/shell/gadgets/gadget_manager.h"

namespace kelidra {

class CDPFile;
class CScene;
class CWidget;
struct WidgetEvent;

struct CPatchBank {
    std::string name;
    TexturePtr listPicture;
    std::vector<std::string> patches;  // full paths or "<NONE>", counted down the columns of the sheet

    bool Read(const std::string& path);
};

class CBankPicker : public CGadget {
  public:
    static constexpr const char* kName = "BankPicker";
    // From a combo that lists the banks and the picture that shows the sheet. The tag of each is the other.
    static constexpr EventCode kEventBankChosen = 0x5AD0, kEventSheetPressed = 0x5AD1;

    CBankPicker(CGadgetManager* manager, const CScene& scene) : CGadget(manager, kName), scene(scene) {}

    bool Init(CDPFile& sceneFile);
    void SetTarget(CGadget* gadget, EventCode event);
    const std::vector<CPatchBank>& Banks() const { return banks; }
    int BankWith(const std::string& pattern) const;  // the first without one
    void ShowSheet(CWidget& picture, int bank) const;

    int Frame(uint32_t) override { return 1; }
    int HandleEvent(EventCode code, const void* data, void* object) override;

  private:
    bool IsBank(int number) const { return number >= 0 && number < std::ssize(banks); }
    void ChooseBank(const WidgetEvent& report);
    void ChoosePattern(const WidgetEvent& report);

    const CScene& scene;
    std::vector<CPatchBank> banks;
    int currentBank = 0;
    CGadget* target = nullptr;
    EventCode targetEvent = kNoEvent;
};

// Owned by the manager. Null when there is one already or the file has no section "BankPicker".
CBankPicker* CreateBankPicker(CGadgetManager& manager, CScene& scene, CDPFile& sceneFile);

}  // namespace kelidra
