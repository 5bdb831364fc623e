// Moves between the tabs, and between the two views of a tab: its panels (the custom view) and the pages of pictures
// that a collection has for it (the bank view). A click on a page sends the name of the zone to a target gadget.
#pragma once

#include <memory>
#include <string>

#include "kelidra/shell/explorer/icon_carousel.h"
#include "kelidra/shell/explorer/interface_config.h"

namespace kelidra {

class CMenuGadget;
class CPointerGadget;

class CBrowserGadget : public CGadget {
  public:
    static constexpr const char* kName = "Zazeza";

    CBrowserGadget(CGadgetManager* manager, CScene& scene);

    // browser_setup.cpp
    bool LoadConfig(CDPFile& sceneFile);
    bool Setup();
    void SetViews(const CameraViews& newViews, float degreesBetweenTabs);
    bool Start(const std::string& folder, int slotOfTarget, EventCode event);

    bool SelectCollection(std::string_view wanted);  // false when there is none of that name
    void ShowPage(int index);                        // turns to that tab
    void Restart();  // as after a start: the first tab opens when the browser is active again
    bool IsTabArrow(const CSceneObject* object) const;

    int Frame(uint32_t now) override;
    int HandleEvent(EventCode code, const void* data, void* object) override;
    void KeyDown(int key, int repeatCount, int flags) override;
    void KeyUp(int key, int repeatCount, int flags) override;
    bool HandlePointer(const PickInfo& pick, const CVector& point, MouseButton button) override;

  private:
    enum class View { Bank, Custom };
    enum class Motion { None, Turning, LookingUp, LookingDown };
    enum : EventCode {
        kEventTurnPaused = 0xC0D9,
        kEventTurnEnded = 0xC0DA,
        kEventInBankView = 0xF0F0,
        kEventInCustomView,
        kEventLookedUp,
        kEventLookedDown,
        kEventLookedBack,
    };
    static constexpr size_t kMostListed = 256;
    static constexpr int kViewSteps = 15, kLookSteps = 20;

    struct Arrows {
        ObjectRef left, right;
    };
    struct Sounds {
        int bank = kNoSound, custom = kNoSound, scroll = kNoSound, file = kNoSound, collection = kNoSound;
    };

    bool RestsIn(View where) const { return view == where && motion == Motion::None; }
    int OpenTab() const;
    bool IsHeld(const CSceneObject* arrow) const { return arrow && heldArrow.get() == arrow; }
    void Show(const Arrows& arrows, bool shown);
    static void Dim(const Arrows& arrows, bool leftLeadsOn, bool rightLeadsOn);

    void Fly(CameraMove move, int steps, EventCode ended);
    void FlyToTab(int steps, EventCode ended);
    void EndFlight();
    void EnterBankView();
    void EnterCustomView();
    void FlyToCustomView();
    void ArriveInCustomView();
    void EndTurn();
    void Look(Motion direction);
    void EndLookOfReleasedKey();
    void SuspendMenus(bool suspend);

    void PressInBankView(const PickInfo& pick);
    void ChooseZone(int page, TexCoord place);
    void ChooseCollection(int entry);
    void ListPages();
    void ShowCaptions();

    CScene& scene;
    CPointerGadget* pointer = nullptr;
    CCameraGadget* camera = nullptr;
    CMenuGadget *tabMenu = nullptr, *subMenu = nullptr;
    CameraViews views;
    float yawStep = 0;
    Sounds sounds;

    ObjectRef carouselHook, bankButton, customButton, tabName, collectionName;
    CVector carouselHookPosition;
    Arrows tabArrows, fileArrows, collectionArrows;
    std::unique_ptr<CTextureBrush> tabNameBrush, collectionNameBrush;

    CFileList collections{kMostListed, CFileList::kFolders | CFileList::kWithIcons};
    CPageList pages{kMostListed};
    CIconCarousel collectionCarousel{collections}, pageCarousel{pages};
    std::string collectionsFolder, collection;

    int targetSlot = -1;
    EventCode targetEvent = kNoEvent;

    View view = View::Custom;
    Motion motion = Motion::None;
    bool moving = false;  // a flight is under way
    bool menusSuspended = false;
    ObjectRef heldArrow;
};

std::unique_ptr<CBrowserGadget> CreateBrowser(CGadgetManager& manager, CScene& scene, CDPFile& sceneFile);

}  // namespace kelidra
