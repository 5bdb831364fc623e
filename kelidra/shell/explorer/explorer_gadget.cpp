#include "kelidra/shell/explorer/explorer_gadget.h"

#include "kelidra/avatar/avatar_maker.h"
#include "kelidra/engine/files/message_boxes.h"
#include "kelidra/engine/files/sectioned_file.h"
#include "kelidra/shell/app/world.h"
#include "kelidra/shell/explorer/browser_gadget.h"
#include "kelidra/shell/explorer/dialog_box_gadget.h"
#include "kelidra/shell/explorer/intro_gadget.h"
#include "kelidra/shell/explorer/scene_objects_loader.h"
#include "kelidra/shell/gadgets/pointer_gadget.h"
#include "platform/locale.h"
#include "platform/ui.h"

namespace kelidra {
namespace {

constexpr int kKeyF5 = host::VK_F1 + 4;

// For a section without which there is no interface.
bool Needs(const CDPFile& file, const char* section, bool found) {
    if (!found) ShowWarning({file.fileName, "The section [" + std::string(section) + "] is missing."});
    return found;
}

CTransformNode* RootOf(CSceneObject* object) {
    return object ? &object->Root() : nullptr;
}

}  // namespace

CExplorerGadget::CExplorerGadget(CGadgetManager* manager, CScene& scene)
    : CGadget(manager, kName, kName), scene(scene), pointer(manager->Find<CPointerGadget>()) {
    wantsKeys = true;
}

CExplorerGadget::~CExplorerGadget() {
    if (auto* stillThere = manager ? manager->Find<CPointerGadget>() : nullptr) stillThere->canBePressed = nullptr;
}

CExplorerGadget* CreateExplorerGadget(CGadgetManager& manager, CScene& scene, CDPFile& sceneFile) {
    auto explorer = std::make_unique<CExplorerGadget>(&manager, scene);
    return explorer->LoadConfig(sceneFile) ? explorer.release() : nullptr;
}

bool CExplorerGadget::LoadConfig(CDPFile& sceneFile) {
    CameraViews views;
    TabCircle circle;
    if (!ReadLooks(sceneFile, views, circle)) return false;
    CreateMenus(circle);
    ReadDialogTexts(sceneFile, texts);
    if (!Needs(sceneFile, "GUI-Menu", ReadTabs(sceneFile))) return false;

    browser = CreateBrowser(*manager, scene, sceneFile);
    if (browser) browser->SetViews(views, circle.delta.x);
    ReadOptions(sceneFile);
    BuildDialogs();
    modalMenu->Activate();
    dialogBox = CreateDialBox(*manager);
    return true;
}

bool CExplorerGadget::ReadLooks(CDPFile& file, CameraViews& views, TabCircle& circle) {
    if (!Needs(file, "GUI-Font", ReadFont(file, scene)) || !Needs(file, "GUI-Cam", ReadCameraViews(file, views)) ||
        !Needs(file, "GUI-Custom", ReadTabCircle(file, circle))) {
        return false;
    }
    LoadObjectSection(scene, file, "GUI-Dummies");
    LoadObjectSection(scene, file, "GUI-Gadgets", ObjectUse::GadgetTemplate);
    LoadObjectSection(scene, file, "GUI-Objects");
    windowCorner = scene.FindObject("But-Mini-Close");
    return Needs(file, "GUI-Preset", ReadWidgetPresets(file, scene, presets));
}

void CExplorerGadget::CreateMenus(const TabCircle& circle) {
    const auto makeFloating = [&](const char* menuName, const char* hookName) {
        auto menu = std::make_unique<CMenuGadget>(manager, menuName, presets[kPanelPreset]);
        menu->keepShown = false;
        menu->SetHook(RootOf(scene.FindObject(hookName)));
        return menu;
    };
    subMenu = makeFloating(kSubPanelMenu, "M2-Dummy");
    modalMenu = makeFloating(kModalMenu, "CAM-Dummy");
    tabMenu = std::make_unique<CMenuGadget>(manager, kTabMenu, presets[kTabPreset]);
    tabMenu->SetCircle(circle.start, circle.delta, circle.centre);
    optionMenu = std::make_unique<CMenuGadget>(manager, kOptionMenu, presets[kOptionPreset]);
    tabMenu->subMenuTarget = optionMenu->subMenuTarget = subMenu.get();
}

bool CExplorerGadget::ReadTabs(CDPFile& file) {
    if (!file.FindSection("GUI-Menu")) return false;
    for (; !file.EndOfSection(); file.NextLine()) {
        const std::string tabName = file.ReadString();
        CPanel* tab = tabMenu->AddPanel(tabName, file.ReadInt(), this, kEventTab);
        auto picture = std::make_shared<CTexture>(file.ReadString());
        picture->caption = tabName;
        const std::string path = scene.dataFolder + picture->name;
        picture->CreateFromFile(path) ? tab->brush->SetTexture(picture) : ShowWarning({"CANNOT LOAD", path});
    }
    tabMenu->LayoutPanels();
    return true;
}

bool CExplorerGadget::Start(const std::string& collectionsFolder) {
    ApplyStoredOptions();
    if (!browser || !browser->Start(collectionsFolder, slot, kEventFileChosen)) return false;
    if (pointer) pointer->canBePressed = std::bind_front(&CExplorerGadget::CanBePressed, this);
    Activate();
    return true;
}

// A dialog or the options leave nothing else to be pressed, and what shines on the avatar is no button.
bool CExplorerGadget::CanBePressed(const CSceneObject& object) const {
    if (const auto* maker = AvatarMaker(); maker && maker->model.get() == &object) return false;
    const CMenuGadget* only = answer ? modalMenu.get() : optionMenu->OpenedPanel() ? optionMenu.get() : nullptr;
    return !only || only->HasPanel(&object) || (only->OpenedPanel() && only->OpenedPanel()->FindByObject(&object));
}

CAvatarMakerGadget* CExplorerGadget::AvatarMaker() const {
    return manager->Find<CAvatarMakerGadget>();
}

void CExplorerGadget::Activate() {
    for (CMenuGadget* menu : ModelessMenus()) {
        menu->Resume();
        menu->Activate();
    }
    scene.ShowObject(windowCorner);
    if (browser) browser->Activate();
    CGadget::Activate();
    locked = false;
}

void CExplorerGadget::Deactivate() {
    for (CMenuGadget* menu : ModelessMenus()) {
        menu->Suspend();
        menu->Deactivate();
    }
    scene.HideObject(windowCorner);
    if (browser) browser->Deactivate();
    locked = true;
}

bool CExplorerGadget::IsWaiting() const {
    return locked || answer || optionMenu->OpenedPanel();
}

int CExplorerGadget::Frame(uint32_t) {
    if (!pointer) return 0;
    if (answer && OfferPress(*modalMenu, MouseButton::Left)) return 0;
    if (locked && !answer) LeaveIntro();
    if (locked) return 0;

    PressWindowCorner();
    if (OfferPress(*optionMenu, MouseButton::Left) || optionMenu->OpenedPanel() || answer) return 0;
    if (subMenu->OpenedPanel() &&
        (OfferPress(*subMenu, MouseButton::Left) || OfferPress(*subMenu, MouseButton::Right))) {
        return 0;
    }
    OfferPress(*tabMenu, MouseButton::Left);
    return 0;
}

// Tabs and options can be pressed from the first choices on, which are then taken as they stand.
void CExplorerGadget::LeaveIntro() {
    if (!pointer->Pressed(MouseButton::Left)) return;
    const CSceneObject* pressed = pointer->pressPick.object;
    const bool isOurs =
        tabMenu->HasPanel(pressed) || optionMenu->HasPanel(pressed) || (browser && browser->IsTabArrow(pressed));
    if (auto* intro = manager->Find<CIntroGadget>(); isOurs && intro && intro->IsActive()) intro->End();
}

bool CExplorerGadget::OfferPress(CMenuGadget& menu, MouseButton button) {
    if (!pointer->Pressed(button) || !menu.HandlePointer(pointer->pressPick, pointer->pressPoint, button)) return false;
    if (lastPressedMenu && lastPressedMenu != &menu) lastPressedMenu->SetFocusWidget(nullptr);
    lastPressedMenu = &menu;
    return true;
}

void CExplorerGadget::PressWindowCorner() {
    const PickInfo& pick = pointer->pressPick;
    if (!windowCorner || !pointer->Pressed(MouseButton::Left) || pick.object.get() != windowCorner.get()) return;
    const CTransformNode* part = &windowCorner->nodes[pick.part];
    if (part == windowCorner->FindNode("Close")) AskToQuit();
    if (part == windowCorner->FindNode("Minbu")) host::ShowWindow(pointer->mainWindow, host::SW_MINIMIZE);
}

int CExplorerGadget::HandleEvent(EventCode code, const void* data, void* object) {
    const auto* report = static_cast<const WidgetEvent*>(data);
    switch (code) {
        case kEventFileChosen: LoadChosenFile(static_cast<const char*>(data), static_cast<const char*>(object)); break;
        case kEventQuitRequest: AskToQuit(); break;
        case kEventQuitConfirmed:
            if (CWorld* world = CWorld::Current()) world->Quit();
            break;
        case kEventNewConfirmed: BeginAnew(); break;
        case kEventOpenConfirmed:
            if (CAvatarMakerGadget* maker = AvatarMaker(); !maker || !maker->PromptOpen()) EndLoad();
            break;
        case kQuestionPanelId:
        case kMessagePanelId:
        case CSaveFileDialog::kPanelId:
        case COpenFileDialog::kPanelId: HandleDialogEvent(code, *report); break;
        case kEventOption: ChooseOption(*report); break;
        case kEventOptionsPanel: FinishOption(code); break;
        case kEventStripOff: ShowStripOff(); break;
        case kEventLoadEnded: EndLoad(); break;
        case kEventTab:
            if (browser) manager->Send(browser.get(), kEventTabPressed, data);
            break;
    }
    return 0;
}

void CExplorerGadget::LoadChosenFile(const char* fileName, const char* folder) {
    if (host::EqualIgnoringCase(GetFileExtension(fileName), "mib")) {
        if (CWorld* world = CWorld::Current()) world->MergeAvatar(std::string(folder) + fileName);
    } else if (CAvatarMakerGadget* maker = AvatarMaker()) {
        maker->LoadByExtension(scene.dataFolder + fileName);
    }
}

void CExplorerGadget::KeyUp(int key, int, int) {
    if (answer) return HandleDialogKey(key);
    if (key == host::VK_ESCAPE) PressEscape();
    if (key == kKeyF5 && !IsWaiting()) RandomisePanel();
}

void CExplorerGadget::PressEscape() {
    if (optionMenu->OpenedPanel()) return ToggleOptions(kEventOptionsPanel, true);
    if (subMenu->OpenedPanel() && !subMenu->IsSuspended()) return subMenu->ClosePanel();
    AskToQuit();
}

void CExplorerGadget::RandomisePanel() {
    if (!tabMenu->OpenedPanel()) return;
    const WorldWait wait;
    CPanel* panel = subMenu->OpenedPanel() ? subMenu->OpenedPanel() : tabMenu->OpenedPanel();
    panel->Randomise();
    panel->Refresh();
}

}  // namespace kelidra
