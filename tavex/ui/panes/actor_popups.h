// The pop-ups that name and choose the current figure and the current actor.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "classlib/popup.h"

// Keeps an object beside each name.
class TUIActorPopupPane : public CStdPopupPane {
  public:
    static constexpr int16_t kMenu = 2100;

    void ClearItems();
    void AddItem(std::string_view name, void* object);
    void SelectName(std::string_view name);  // an unknown name changes nothing
    void SelectObject(const void* object);   // null or unknown: nothing is chosen
    void ChooseAt(Point global);             // opens its menu there, as a click does at its own place
    int GetSelectedIndex() const;            // from 1; 0: none
    std::string GetItemText(int index) const;
    void* ObjectAt(int index) const;
    void* ChosenObject() const { return ObjectAt(GetSelectedIndex()); }

  private:
    struct Item {
        std::string name;
        void* object;
    };
    std::vector<Item> items;
    int16_t marked = 0;
};

class TUIFigurePopupPane : public TUIActorPopupPane {};

// Pop-ups side by side. A narrow window leaves each of them less room.
class TUIPopupBar : public CPane {
  public:
    static constexpr int32_t kHeight = 32;

    template <typename Popup>
    Popup* AddPopup() {
        Popup* popup =
            Add<Popup>(supervisor, 0, kPopupHeight, 0, (kHeight - kPopupHeight) / 2, sizFIXEDLEFT, sizFIXEDTOP);
        ShareWidth();
        return popup;
    }
    void AdjustToEnclosure(const LongRect& delta) override;

  private:
    static constexpr int32_t kPopupHeight = 24;
    void ShareWidth();
};
