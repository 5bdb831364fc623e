// Nine dots that keep poses, cameras or layouts: a press on an empty one saves, on a filled one loads. With Shift it
// saves over what is there, with Alt it empties.
#include "macshim/toolbox.h"
#include "tavex/app/document/tui_doc.h"
#include "tavex/scene/globals.h"
#include "tavex/scene/universe/quick_slots.h"
#include "tavex/ui/manager/controls.h"
#include "tavex/ui/support/popup_menu.h"

namespace {

constexpr int kSlots = 9;
constexpr int16_t kLayoutText = 24;

class SlotDot : public CInterfaceElement {
  public:
    SlotDot() {
        SetNormalImage(SharedImage(21101));
        SetRolloverImage(SharedImage(21102));
    }

    void Draw(const ElementCanvas& canvas) const override {
        if (isOn && isHovered)
            return canvas.FillRounded(Inset(Bounds(), 2, 2), Bounds().Width(), Argb(look::kAccentLine));
        if (const TVLImage* dot = ShownImage()) canvas.DrawCentred(*dot, Bounds(), isOn || !isHovered ? 1 : 0.5f);
    }
};

class SlotControls : public ControlGroup {
  public:
    explicit SlotControls(CVeskPane& pane) : ControlGroup(pane, kSlotsPlate) {
        popup = &Add<CPopupElement>(kSlotKindPopup, RectAt(6, 5, 154, 20));
        popup->pressed = [this](const ElementClick&) { ChooseKind(); };
        for (int i = 0; i < kSlots; ++i) {
            dots[i] = &Add<SlotDot>(kFirstSlot + i, RectAt(7 + 17 * i, 32, 15, 15));
            dots[i]->clicked = [this, i](const ElementClick& click) { Use(i + 1, click.modifiers); };
        }
    }

  private:
    void ChooseKind() {
        TUIPopupMenu menu({ShownDocument()->QuickSlotKindName(), InterfaceText(kLayoutText)});
        menu.SetCheck(keepsLayouts ? 2 : 1);
        if (const int16_t item = menu.PopUp(pane.ToScreen(popup->Bounds().TopLeft())); item > 0)
            keepsLayouts = item == 2;
    }

    bool Exists(int slot) const {
        return keepsLayouts ? QuickSlotExists(slot, QuickSlot::WindowLayout) : ShownDocument()->QuickSlotExists(slot);
    }

    void Use(int slot, int16_t modifiers) {
        TUIDoc& document = *ShownDocument();
        if (modifiers & optionKey) {
            if (Exists(slot))
                keepsLayouts ? DeleteQuickSlot(slot, QuickSlot::WindowLayout) : document.DeleteQuickSlot(slot);
        } else if (modifiers & shiftKey || !Exists(slot)) {
            const bool isSaved = keepsLayouts ? document.CUniverse::SaveQuickSlot(slot, QuickSlot::WindowLayout)
                                              : document.SaveQuickSlot(slot);
            if (!isSaved || !Exists(slot)) SysBeep(1);
        } else {
            keepsLayouts ? document.CUniverse::LoadQuickSlot(slot, QuickSlot::WindowLayout)
                         : document.LoadQuickSlot(slot);
        }
        listed.clear();
    }

    // The disk is asked only when the dots stand for other files. A drag of the camera makes it current for a while.
    void Show(TUIDoc* document) override {
        if (gAnimationPlaying) return;
        const std::string kind = !document      ? ""
                                 : keepsLayouts ? InterfaceText(kLayoutText)
                                                : document->QuickSlotKindName();
        const std::string files = kind + std::to_string(keepsLayouts ? pane.Width() * 0x10000 + pane.Height() : 0);
        if (std::exchange(listed, files) == files) return;
        popup->SetText(kind);
        popup->SetEnabled(document);
        for (int i = 0; i < kSlots; ++i) {
            dots[i]->SetEnabled(document);
            dots[i]->SetState(document && Exists(i + 1));
            dots[i]->caption = kind + " " + std::to_string(i + 1);
        }
    }

    CPopupElement* popup;
    SlotDot* dots[kSlots];
    bool keepsLayouts = false;
    std::string listed;  // what the dots were looked up for
};

}  // namespace

std::unique_ptr<ControlGroup> MakeSlotControls(CVeskPane& pane) {
    return std::make_unique<SlotControls>(pane);
}
