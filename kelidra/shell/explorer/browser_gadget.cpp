#include "kelidra/shell/explorer/browser_gadget.h"

#include <algorithm>

#include "kelidra/shell/app/world.h"
#include "kelidra/shell/gadgets/pointer_gadget.h"
#include "kelidra/shell/widgets/menus_panels.h"
#include "platform/locale.h"
#include "platform/ui.h"

namespace kelidra {
namespace {

constexpr int StepsForTurn(int tabs) {
    return 2 * tabs + 5;
}

constexpr float kLightOfDeadArrow = 0.4f;

// One button has the names of both views on it, and its lit half is the view that is seen.
bool IsOnLitHalf(const PickInfo& pick, bool litAtTheLeft) {
    constexpr float kHalf = 0.495f;
    const float u = pick.GetTexCoord().u;
    return litAtTheLeft ? u < kHalf : u > 1 - kHalf;
}

}  // namespace

int CBrowserGadget::OpenTab() const {
    return tabMenu->IndexOfPanel(tabMenu->OpenedPanel());
}

void CBrowserGadget::Show(const Arrows& arrows, bool shown) {
    for (CSceneObject* arrow : {arrows.left.get(), arrows.right.get()}) {
        shown ? void(scene.ShowObject(arrow)) : scene.HideObject(arrow);
    }
}

void CBrowserGadget::Dim(const Arrows& arrows, bool leftLeadsOn, bool rightLeadsOn) {
    for (const auto& [arrow, leadsOn] :
         {std::pair(arrows.left.get(), leftLeadsOn), {arrows.right.get(), rightLeadsOn}}) {
        if (!arrow) continue;
        for (CTransformNode& node : arrow->nodes) {
            if (!leadsOn || node.light == kLightOfDeadArrow) node.light = leadsOn ? 1 : kLightOfDeadArrow;
        }
    }
}

int CBrowserGadget::Frame(uint32_t) {
    if (pointer->Pressed(MouseButton::Left)) HandlePointer(pointer->pressPick, pointer->pressPoint, MouseButton::Left);
    if (!tabMenu->OpenedPanel()) ShowPage(IsHeld(tabArrows.right));
    EndLookOfReleasedKey();

    if (RestsIn(View::Bank)) {
        const auto milliseconds = float(manager->LastFrameTime());
        pageCarousel.Scroll(IsHeld(fileArrows.left) - IsHeld(fileArrows.right), milliseconds);
        collectionCarousel.Scroll(0, milliseconds);
        Dim(fileArrows, pageCarousel.GoesOn(1), pageCarousel.GoesOn(-1));
    }
    if (IsHeld(tabArrows.left)) ShowPage(OpenTab() - 1);
    if (IsHeld(tabArrows.right)) ShowPage(OpenTab() + 1);
    Dim(tabArrows, OpenTab() > 0, OpenTab() + 1 < tabMenu->PanelCount());
    if (!pointer->Holds(MouseButton::Left) || pointer->pick.object.get() != heldArrow.get()) heldArrow = nullptr;
    return 0;
}

bool CBrowserGadget::HandlePointer(const PickInfo& pick, const CVector&, MouseButton button) {
    CSceneObject* pressed = pick.object;
    if (button != MouseButton::Left || !pressed || moving || motion != Motion::None) return false;

    for (const Arrows& arrows : {tabArrows, fileArrows, collectionArrows}) {
        if (pressed == arrows.left || pressed == arrows.right) heldArrow = pressed;
    }
    if (view == View::Bank) {
        PressInBankView(pick);
    } else if (pressed == bankButton && !IsOnLitHalf(pick, true)) {
        EnterBankView();
    }
    return false;
}

void CBrowserGadget::PressInBankView(const PickInfo& pick) {
    const CSceneObject* pressed = pick.object;
    if (pressed == tabName || (pressed == customButton && !IsOnLitHalf(pick, false))) return EnterCustomView();
    if (IsHeld(collectionArrows.left) || IsHeld(collectionArrows.right)) return pointer->SetPicking(true);
    if (const int page = pageCarousel.ItemAt(pressed); page >= 0) return ChooseZone(page, pick.GetTexCoord());
    if (const int entry = collectionCarousel.ItemAt(pressed); entry >= 0) {
        const WorldWait wait;
        PlayInterfaceSound(sounds.collection);
        ChooseCollection(entry);
    }
}

void CBrowserGadget::ChooseZone(int page, TexCoord place) {
    const std::string zone = pages.ZoneAt(page, place.u, place.v);
    if (zone.empty()) return;
    PlayInterfaceSound(sounds.file);
    const WorldWait wait;
    std::string folder = pages.folder + "\\";
    manager->SendToSlot(targetSlot, targetEvent, zone.c_str(), folder.data());
}

bool CBrowserGadget::SelectCollection(std::string_view wanted) {
    const auto found = std::ranges::find_if(
        collections.names, [&](const std::string& each) { return host::EqualIgnoringCase(each, wanted); });
    if (found == collections.names.end()) return false;
    ChooseCollection(int(found - collections.names.begin()));
    return true;
}

void CBrowserGadget::ChooseCollection(int entry) {
    collection = collections.names[entry];
    collectionCarousel.ShowIcons();
    ShowCaptions();
    if (view == View::Bank) ListPages();
}

void CBrowserGadget::ListPages() {
    const CPanel* tab = tabMenu->OpenedPanel();
    if (collection.empty() || !tab) return;
    pages.List(collectionsFolder + "\\" + collection + "\\" + tab->name, CPageList::kPageFilter);
    pageCarousel.Rewind();
}

void CBrowserGadget::ShowCaptions() {
    collectionNameBrush->RestoreBackground();
    collectionNameBrush->DrawCaption(collection);
    const CPanel* tab = tabMenu->PanelAt(std::max(OpenTab(), 0));
    if (const CMaterial* picture = tab ? tab->brush->Material() : nullptr) tabNameBrush->SetTexture(picture->texture);
}

void CBrowserGadget::ShowPage(int index) {
    CPanel* tab = tabMenu->PanelAt(index);
    const int distance = std::abs(OpenTab() - index);
    if (moving || motion != Motion::None || !tab || distance == 0) return;

    tabMenu->ClosePanel();
    tabMenu->OpenPanel(tab);
    subMenu->ClosePanel();
    ShowCaptions();
    motion = Motion::Turning;
    FlyToTab(StepsForTurn(distance), kEventTurnEnded);
    if (view == View::Bank) ListPages();
    PlayInterfaceSound(sounds.scroll);
}

void CBrowserGadget::Restart() {
    tabMenu->ClosePanel();
    subMenu->ClosePanel();
    ShowCaptions();
    FlyToCustomView();
}

bool CBrowserGadget::IsTabArrow(const CSceneObject* object) const {
    return object && (object == tabArrows.left || object == tabArrows.right);
}

void CBrowserGadget::EndTurn() {
    if (motion == Motion::Turning) motion = Motion::None;
    EndFlight();
    CPanel* tab = tabMenu->OpenedPanel();
    if (!tab) return;
    const TabOpened opened{tab->id, static_cast<int32_t>(tab->type)};
    manager->Broadcast(kEventTabOpened, &opened, tab);
}

// Only what it suspended itself is resumed: the options or a dialog may have opened during a flight.
void CBrowserGadget::SuspendMenus(bool suspend) {
    if (std::exchange(menusSuspended, suspend) == suspend) return;
    for (CMenuGadget* menu : {tabMenu, subMenu}) suspend ? void(menu->Suspend()) : menu->Resume();
}

void CBrowserGadget::EnterBankView() {
    view = View::Bank;
    motion = Motion::Turning;
    SuspendMenus(true);
    FlyToTab(kViewSteps, kEventInBankView);

    ListPages();
    collectionCarousel.UpdateVisibility();
    pageCarousel.UpdateVisibility();
    Show(fileArrows, true);
    Show(collectionArrows, true);
    scene.ShowObject(collectionName);
    PlayInterfaceSound(sounds.bank);
}

void CBrowserGadget::EnterCustomView() {
    FlyToCustomView();
    PlayInterfaceSound(sounds.custom);
}

void CBrowserGadget::FlyToCustomView() {
    view = View::Custom;
    motion = Motion::Turning;
    FlyToTab(kViewSteps, kEventInCustomView);
    SuspendMenus(false);
}

void CBrowserGadget::ArriveInCustomView() {
    collectionCarousel.HideAll();
    pageCarousel.HideAll();
    Show(fileArrows, false);
    Show(collectionArrows, false);
    scene.HideObject(collectionName);
    scene.HideObject(customButton);
    scene.ShowObject(bankButton);
}

void CBrowserGadget::Look(Motion direction) {
    if (motion == direction || motion == Motion::Turning) return;
    motion = direction;
    const bool up = direction == Motion::LookingUp;
    Fly(up ? views.closeUp : views.lower, kLookSteps, up ? kEventLookedUp : kEventLookedDown);
}

// Not in KeyUp: the key may go up while a menu or a dialog has the keyboard.
void CBrowserGadget::EndLookOfReleasedKey() {
    if (motion != Motion::LookingUp && motion != Motion::LookingDown) return;
    if (host::LastInput().IsDown(motion == Motion::LookingUp ? host::VK_UP : host::VK_DOWN)) return;
    motion = Motion::Turning;
    FlyToTab(kViewSteps, kEventLookedBack);
}

void CBrowserGadget::Fly(CameraMove move, int steps, EventCode ended) {
    if (carouselHook) {
        CTransformNode& hook = carouselHook->Root();
        hook.SetParent(nullptr);
        hook.UpdateLocalMatrix();  // the free camera may have turned it
        hook.position = carouselHookPosition;
    }
    move.steps = steps;
    move.gadget = this;
    move.event = ended;
    camera->QueueMove(move);
    moving = true;
}

void CBrowserGadget::FlyToTab(int steps, EventCode ended) {
    CameraMove move = view == View::Bank ? views.bank : views.custom;
    move.angles.y -= yawStep * float(std::max(OpenTab(), 0));
    Fly(move, steps, ended);
}

// From now on the carousels go where the camera goes.
void CBrowserGadget::EndFlight() {
    camera->Apply();
    if (carouselHook) carouselHook->Root().Reparent(camera->camera);
    moving = false;
}

int CBrowserGadget::HandleEvent(EventCode code, const void* data, void*) {
    switch (code) {
        case kEventTabPressed: ShowPage(tabMenu->IndexOfPanelId(static_cast<const WidgetEvent*>(data)->id)); break;
        case kEventTurnPaused:
            moving = true;
            if (!IsHeld(tabArrows.left) && !IsHeld(tabArrows.right)) EndTurn();
            break;
        case kEventTurnEnded: EndTurn(); break;
        case kEventInBankView:
            scene.HideObject(bankButton);
            scene.ShowObject(customButton);
            motion = Motion::None;
            EndFlight();
            break;
        case kEventInCustomView: ArriveInCustomView(); [[fallthrough]];
        case kEventLookedBack:
            if (motion == Motion::Turning) motion = Motion::None;
            EndFlight();
            break;
        case kEventLookedUp:
        case kEventLookedDown:
            camera->Apply();
            moving = false;
            break;
    }
    return 0;
}

void CBrowserGadget::KeyDown(int key, int, int) {
    if (camera->keysOn) return;
    if (key == host::VK_UP) Look(Motion::LookingUp);
    if (key == host::VK_DOWN) Look(Motion::LookingDown);
}

void CBrowserGadget::KeyUp(int key, int, int) {
    if (key == host::VK_PRIOR && RestsIn(View::Bank)) EnterCustomView();
    if (key == host::VK_NEXT && RestsIn(View::Custom)) EnterBankView();
    if (key == host::VK_HOME) ShowPage(0);
    // The last tab has nothing to wear.
    if (key == host::VK_END) ShowPage(tabMenu->PanelCount() - (view == View::Bank ? 2 : 1));
}

}  // namespace kelidra
