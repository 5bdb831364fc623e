// Gadgets are the things that live in the interface. Their manager finds them by name, gives them frames and ticks,
// routes events and keys to them, and knows which buttons and keys are down.
#pragma once

#include <array>
#include <bitset>
#include <string>
#include <string_view>
#include <vector>

#include "kelidra/shell/gadgets/gadget_events.h"

namespace kelidra {

class CGadgetManager;
struct CVector;
struct PickInfo;

enum class MouseButton { None, Left, Right, Middle };

// Sets of buttons.
enum : uint32_t { kLeftButtonBit = 1, kMiddleButtonBit = 2, kRightButtonBit = 4 };

// A gadget that is made with `new` belongs to its manager, which deletes it at the end. Whoever keeps one as its own
// (a member, a unique_ptr) must end first: be the gadget that made it, or outlive no manager.
class CGadget {
  public:
    explicit CGadget(CGadgetManager* manager, std::string_view name = {}, std::string_view className = {});
    CGadget(const CGadget&) = delete;
    virtual ~CGadget();

    virtual int Frame(uint32_t now) { return 0; }  // milliseconds
    virtual int Tick() { return 0; }
    virtual void Reserved(int argument) {}  // nobody calls it
    virtual int HandleEvent(EventCode code, const void* data, void* object) { return 0; }
    virtual void KeyDown(int key, int repeatCount, int flags) {}
    virtual void KeyUp(int key, int repeatCount, int flags) {}
    virtual bool HandlePointer(const PickInfo& pick, const CVector& point, MouseButton button) { return false; }
    virtual void Deactivate();
    virtual void Activate();
    virtual void Enable();

    enum class State { Disabled = -1, Inactive, Active };
    bool IsActive() const { return state == State::Active; }  // only then it gets frames, ticks and unforced events

    std::string name, className;
    CGadgetManager* manager = nullptr;  // null while it is not registered
    int slot = -1;
    State state = State::Inactive;
    bool wantsKeys = false;
    bool spareFlag = false;  // for the derived classes
};

class CGadgetManager {
  public:
    static constexpr int kSlots = 100, kMostFocused = 32;
    static constexpr int kTickMilliseconds = 16;

    CGadgetManager() = default;
    CGadgetManager(const CGadgetManager&) = delete;
    virtual ~CGadgetManager();

    int Register(CGadget* gadget);  // its slot; -1 when all are taken
    CGadget* Unregister(CGadget* gadget);
    void DeleteAll();  // the oldest first, so that a gadget ends before those that it made
    int Count() const { return static_cast<int>(byAge.size()); }

    // Without regard to case; null when there is none.
    CGadget* FindGadget(std::string_view name) const;
    CGadget* FindGadgetByClass(std::string_view className) const;
    template <typename Gadget>
    Gadget* Find(std::string_view name = Gadget::kName) const {
        return dynamic_cast<Gadget*>(FindGadget(name));
    }
    template <typename Gadget>
    Gadget* FindByClass(std::string_view className) const {
        return dynamic_cast<Gadget*>(FindGadgetByClass(className));
    }

    // `force` reaches inactive gadgets too. Mind that sending to null goes to all that are active.
    int Send(CGadget* gadget, EventCode code, const void* data = nullptr, void* object = nullptr, bool force = false);
    int Broadcast(EventCode code, const void* data = nullptr, void* object = nullptr, bool force = false);
    int SendToSlot(int slot, EventCode code, const void* data = nullptr, void* object = nullptr, bool force = false);

    void Frame(uint32_t now);  // one frame and 1 to 32 ticks for every active gadget
    void SkipTicksUntil(uint32_t now) { tickClock = now; }
    int LastFrameTime() const { return lastFrameTime; }  // milliseconds; frames with a press do not count

    // The gadget on top of the focus stack gets all keys.
    bool PushFocus(CGadget* gadget);
    void RemoveFocus(CGadget* gadget);
    const CGadget* Focused() const { return focus.empty() ? nullptr : focus.back(); }
    void KeyDown(int key, int repeatCount, int flags);
    void KeyUp(int key, int repeatCount, int flags);
    bool IsKeyDown(int key) const { return keys[key & 0xFF]; }
    int LastKeyPressed() const { return lastKeyPressed; }
    int LastKeyReleased() const { return lastKeyReleased; }

    void ButtonDown(uint32_t bits);
    void ButtonUp(uint32_t bits) { held &= ~bits; }
    uint32_t ButtonsPressed() const { return pressed; }  // since the frame began
    uint32_t ButtonsPressedBefore() const { return pressedBefore; }
    uint32_t ButtonsHeld() const { return held; }

  private:
    CGadget* FindBy(std::string CGadget::*field, std::string_view text) const;
    void RouteKey(void (CGadget::*operation)(int, int, int), int key, int repeatCount, int flags);
    void ForgetReleasedButtons();

    std::array<CGadget*, kSlots> gadgets = {};
    std::vector<CGadget*> byAge;
    std::vector<CGadget*> focus;
    uint32_t pressed = 0, pressedBefore = 0, held = 0;
    std::bitset<256> keys;
    int lastKeyPressed = 0, lastKeyReleased = 0;
    uint32_t tickClock = 0;  // up to here ticks have been given
    int lastFrameTime = 0;
};

}  // namespace kelidra
