// How the browser is made: its sections of the scene file, its objects, its first view.
#include "kelidra/engine/files/keyed_section.h"
#include "kelidra/engine/files/message_boxes.h"
#include "kelidra/shell/explorer/browser_gadget.h"
#include "kelidra/shell/explorer/scene_objects_loader.h"
#include "kelidra/shell/gadgets/pointer_gadget.h"
#include "kelidra/shell/widgets/menus_panels.h"

namespace kelidra {
namespace {

constexpr float kStraightAhead = 90;  // degrees on a carousel's ring

bool ReadCarousel(CDPFile& file, std::string_view section, CIconCarousel& carousel) {
    CVector start, delta;
    const bool found = ReadKeyedSection(file, section,
                                        {{"start", [&] { file.ReadVector(start); }},
                                         {"delta", [&] { file.ReadVector(delta); }},
                                         {"center", [&] { ReadPosition(file, carousel.centre); }},
                                         {"number", [&] { carousel.itemCount = file.ReadInt(); }}});
    carousel.radius = start.y;
    carousel.SetArc(start.x + kStraightAhead, delta.x);
    return found;
}

std::unique_ptr<CTextureBrush> CaptionBrush(CSceneObject* object, std::string_view material) {
    return std::make_unique<CTextureBrush>(object, gMaterialTable.Find(material), kBrushPaints);
}

}  // namespace

CBrowserGadget::CBrowserGadget(CGadgetManager* manager, CScene& scene) : CGadget(manager, kName), scene(scene) {
    wantsKeys = true;
}

std::unique_ptr<CBrowserGadget> CreateBrowser(CGadgetManager& manager, CScene& scene, CDPFile& sceneFile) {
    auto browser = std::make_unique<CBrowserGadget>(&manager, scene);
    if (browser->LoadConfig(sceneFile) && browser->Setup()) return browser;
    ShowWarning({sceneFile.fileName, "The sections or models of the wardrobe are missing."});
    return nullptr;
}

bool CBrowserGadget::LoadConfig(CDPFile& sceneFile) {
    const auto soundKey = [&](std::string_view key, int& sound) {
        return KeyReader{key, [&] { sound = RegisterSound(scene.dataFolder + sceneFile.ReadString()); }};
    };
    ReadKeyedSection(sceneFile, "GUI-Sound",
                     {soundKey("bank", sounds.bank), soundKey("custom", sounds.custom), soundKey("file", sounds.file),
                      soundKey("scroll", sounds.scroll), soundKey("collec", sounds.collection)});
    return ReadCarousel(sceneFile, "GUI-Collection", collectionCarousel) &&
           ReadCarousel(sceneFile, "GUI-Files", pageCarousel);
}

bool CBrowserGadget::Setup() {
    pointer = manager->Find<CPointerGadget>();
    camera = pointer ? pointer->cameraGadget : nullptr;
    tabMenu = manager->FindByClass<CMenuGadget>(kTabMenu);
    subMenu = manager->FindByClass<CMenuGadget>(kSubPanelMenu);
    if (!camera || !tabMenu || !subMenu) return false;
    pointer->SetPicking(true);

    const auto arrowsOf = [&](const std::string& list) {
        return Arrows{scene.FindObject("But-" + list + "-Left"), scene.FindObject("But-" + list + "-Right")};
    };
    collectionCarousel.ofButtons = true;
    tabArrows = arrowsOf("Menu");
    fileArrows = arrowsOf("File");
    collectionArrows = arrowsOf("Coll");
    carouselHook = scene.FindObject("M1-Dummy");
    bankButton = scene.FindObject("Button-Bank");
    customButton = scene.FindObject("Button-Custo");
    tabName = scene.FindObject("But-Menu-Name");
    collectionName = scene.FindObject("Coll-Menu-Name");
    tabNameBrush = CaptionBrush(tabName, "name");
    collectionNameBrush = CaptionBrush(collectionName, "collec");

    if (!collectionCarousel.Build(scene, scene.FindObject("M4-Title"), "collec") ||
        !pageCarousel.Build(scene, scene.FindObject("M4-File"), "fichier")) {
        return false;
    }
    collectionCarousel.HideAll();
    pageCarousel.HideAll();
    Show(fileArrows, false);
    Show(collectionArrows, false);
    tabMenu->Suspend();  // until the explorer starts
    return true;
}

void CBrowserGadget::SetViews(const CameraViews& newViews, float degreesBetweenTabs) {
    views = newViews;
    yawStep = degreesBetweenTabs;
}

bool CBrowserGadget::Start(const std::string& folder, int slotOfTarget, EventCode event) {
    if (targetSlot >= 0) return false;
    collectionsFolder = folder;
    targetSlot = slotOfTarget;
    targetEvent = event;

    if (carouselHook) {
        carouselHookPosition = carouselHook->Root().position;
        collectionCarousel.HangFrom(&carouselHook->Root());
        pageCarousel.HangFrom(&carouselHook->Root());
    }
    scene.ShowObject(customButton);
    scene.HideObject(bankButton);
    Show(tabArrows, true);
    collections.List(collectionsFolder, "*.*");
    collectionCarousel.Rewind();
    collectionCarousel.UpdateVisibility();

    Activate();
    ShowCaptions();
    FlyToTab(kViewSteps, kEventInCustomView);
    return true;
}

}  // namespace kelidra
