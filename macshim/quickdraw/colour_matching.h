// Colours as entries of a colour table, and as hue, saturation and value.
#pragma once

#include "macshim/quickdraw/port_types.h"

int32_t Color2Index(const RGBColor* colour);  // in the current device's table
void Index2Color(int32_t index, RGBColor* colour);
int FindColorIndex(CTabHandle table, const RGBColor& colour);
void MakeITable(CTabHandle table, ITabHandle inverse, int16_t resolution);  // null: those of the current device

// The entries of a table for many pixels 0x??RRGGBB: colours of the table find themselves, others a near one.
class EntryFinder {
  public:
    explicit EntryFinder(CTabHandle table);
    uint8_t operator()(uint32_t pixel) const {
        pixel &= 0xFFFFFF;
        for (size_t place = PlaceOf(pixel); known[place].index >= 0; place = (place + 1) % known.size()) {
            if (known[place].pixel == pixel) return uint8_t(known[place].index);
        }
        const auto level = [pixel](int shift) { return std::min((pixel >> shift & 255) + 4, 255u) >> 3; };
        return cells ? cells[level(16) << 10 | level(8) << 5 | level(0)] : uint8_t(0);
    }

  private:
    struct Entry {
        uint32_t pixel = 0;
        int index = -1;
    };
    size_t PlaceOf(uint32_t pixel) const { return (pixel * 2654435761u >> 16) % known.size(); }

    std::array<Entry, 1024> known;
    const uint8_t* cells = nullptr;
};
void FreeEntryFinders();

// The user picks a colour. False: cancelled, the result is unchanged. The dialog stands at a place of the screen, at 0,
// 0 in the middle; `changed` gets each colour on the way.
Boolean GetColor(Point where, ConstStringPtr prompt, const RGBColor* start, RGBColor* chosen,
                 const std::function<void(const RGBColor&)>& changed = {});

struct HSVColor {
    uint16_t hue = 0, saturation = 0, value = 0;
};
void HSV2RGB(const HSVColor* hsv, RGBColor* rgb);
void RGB2HSV(const RGBColor* rgb, HSVColor* hsv);
