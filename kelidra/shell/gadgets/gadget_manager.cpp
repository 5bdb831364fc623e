#include "kelidra/shell/gadgets/gadget_manager.h"

#include <algorithm>

#include "platform/locale.h"
#include "platform/ui.h"

namespace kelidra {
namespace {

constexpr int kMostTicks = 32;

}  // namespace

CGadget::CGadget(CGadgetManager* manager, std::string_view name, std::string_view className)
    : name(name), className(className) {
    if (manager) manager->Register(this);
}

CGadget::~CGadget() {
    if (manager) manager->Unregister(this);
}

void CGadget::Deactivate() {
    if (state != State::Disabled) state = State::Inactive;
}

void CGadget::Activate() {
    if (state != State::Disabled) state = State::Active;
}

void CGadget::Enable() {
    if (state == State::Disabled) state = State::Inactive;
}

CGadgetManager::~CGadgetManager() {
    DeleteAll();
}

int CGadgetManager::Register(CGadget* gadget) {
    if (gadget->manager == this) return gadget->slot;
    const auto place = std::ranges::find(gadgets, nullptr);
    if (place == gadgets.end()) return -1;
    *place = gadget;
    byAge.push_back(gadget);
    gadget->manager = this;
    return gadget->slot = static_cast<int>(place - gadgets.begin());
}

CGadget* CGadgetManager::Unregister(CGadget* gadget) {
    if (std::erase(byAge, gadget) == 0) return nullptr;
    std::erase(focus, gadget);
    gadgets[gadget->slot] = nullptr;
    gadget->manager = nullptr;
    return gadget;
}

void CGadgetManager::DeleteAll() {
    while (!byAge.empty()) delete byAge.front();
}

CGadget* CGadgetManager::FindGadget(std::string_view name) const {
    return FindBy(&CGadget::name, name);
}

CGadget* CGadgetManager::FindGadgetByClass(std::string_view className) const {
    return FindBy(&CGadget::className, className);
}

CGadget* CGadgetManager::FindBy(std::string CGadget::*field, std::string_view text) const {
    for (CGadget* gadget : gadgets) {
        if (gadget && host::EqualIgnoringCase(gadget->*field, text)) return gadget;
    }
    return nullptr;
}

int CGadgetManager::Send(CGadget* gadget, EventCode code, const void* data, void* object, bool force) {
    if (!gadget) return Broadcast(code, data, object);
    return force || gadget->IsActive() ? gadget->HandleEvent(code, data, object) : 0;
}

int CGadgetManager::Broadcast(EventCode code, const void* data, void* object, bool force) {
    int sum = 0;
    for (int slot = 0; slot < kSlots; ++slot) sum += SendToSlot(slot, code, data, object, force);
    return sum;
}

int CGadgetManager::SendToSlot(int slot, EventCode code, const void* data, void* object, bool force) {
    if (slot < 0 || slot >= kSlots || !gadgets[slot]) return 0;
    return Send(gadgets[slot], code, data, object, force);
}

void CGadgetManager::Frame(uint32_t now) {
    ForgetReleasedButtons();

    const int elapsed = std::max(static_cast<int32_t>(now - tickClock), 1);
    if (!pressed && !pressedBefore) lastFrameTime = elapsed;
    tickClock += elapsed - elapsed % kTickMilliseconds;
    pressedBefore = std::exchange(pressed, 0);

    for (CGadget* gadget : gadgets) {
        if (gadget && gadget->IsActive()) gadget->Frame(now);
    }
    for (int ticks = std::min((elapsed - 1) / kTickMilliseconds + 1, kMostTicks); ticks > 0; --ticks) {
        for (CGadget* gadget : gadgets) {
            if (gadget && gadget->IsActive()) gadget->Tick();
        }
    }
}

// A button may have gone up while a message box had the mouse.
void CGadgetManager::ForgetReleasedButtons() {
    const host::InputState input = host::LastInput();
    if (!input.IsDown(host::VK_LBUTTON)) ButtonUp(kLeftButtonBit);
    if (!input.IsDown(host::VK_MBUTTON)) ButtonUp(kMiddleButtonBit);
    if (!input.IsDown(host::VK_RBUTTON)) ButtonUp(kRightButtonBit);
}

void CGadgetManager::ButtonDown(uint32_t bits) {
    pressed |= bits;
    held |= bits;
}

bool CGadgetManager::PushFocus(CGadget* gadget) {
    if (!gadget || focus.size() == kMostFocused) return false;
    focus.push_back(gadget);
    return true;
}

void CGadgetManager::RemoveFocus(CGadget* gadget) {
    std::erase(focus, gadget);
}

void CGadgetManager::KeyDown(int key, int repeatCount, int flags) {
    lastKeyPressed = key;
    keys[key & 0xFF] = true;
    RouteKey(&CGadget::KeyDown, key, repeatCount, flags);
}

void CGadgetManager::KeyUp(int key, int repeatCount, int flags) {
    if (!IsKeyDown(key)) return;  // it was meant for a message box, which it has closed
    lastKeyReleased = key;
    keys[key & 0xFF] = false;
    RouteKey(&CGadget::KeyUp, key, repeatCount, flags);
}

void CGadgetManager::RouteKey(void (CGadget::*operation)(int, int, int), int key, int repeatCount, int flags) {
    if (!focus.empty()) return (focus.back()->*operation)(key, repeatCount, flags);
    for (CGadget* gadget : gadgets) {
        if (gadget && gadget->wantsKeys && gadget->IsActive()) (gadget->*operation)(key, repeatCount, flags);
    }
}

}  // namespace kelidra
