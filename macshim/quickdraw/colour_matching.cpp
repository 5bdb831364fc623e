#include "macshim/quickdraw/colour_matching.h"

#include "macshim/quickdraw/colour_records.h"
#include "macshim/quickdraw/colour_state.h"
#include "macshim/quickdraw/operands.h"
#include "macshim/quickdraw/port_records.h"
#include "macshim/quickdraw/records.h"
#include "macshim/session.h"
#include "platform/ui.h"

namespace {

constexpr int kCells = 32768;

// One of 32 levels: the nearest.
int Level(uint16_t component) {
    return std::min((component >> 8) + 4, 255) >> 3;
}
int NearestCell(const RGBColor& colour) {
    return Level(colour.red) << 10 | Level(colour.green) << 5 | Level(colour.blue);
}

bool IsReserved(const ColorSpec& entry) {
    const GDHandle device = GetGDevice();
    return (entry.value & 0x4000) && HasRecord(device) && (entry.value & 0xFF) == ((*device)->gdID & 0xFF);
}

int SearchExactly(const ColorTable& table, const RGBColor& colour) {
    if (colour == RGBColor{}) return table.ctSize;
    int nearest = 0, least = 0x30000;
    for (int i = 0; i <= table.ctSize && least > 0; ++i) {
        const ColorSpec& entry = table.ctTable[i];
        if (IsReserved(entry)) continue;
        const int distance = std::abs(entry.rgb.red - colour.red) + std::abs(entry.rgb.green - colour.green) +
                             std::abs(entry.rgb.blue - colour.blue);
        if (distance < least) least = distance, nearest = i;
    }
    return nearest;
}

// Boxes grow around each colour, one cell a pass in every direction that still finds free cells, until the cube is
// full.
class CubeFiller {
  public:
    explicit CubeFiller(uint8_t* cells) : cells(cells), claimed(kCells) {}

    void Plant(const RGBColor& colour, int index, bool atEnd) {
        const int cell = NearestCell(colour);
        if (claimed[size_t(cell)]) return;
        Claim(cell, index);
        Seed seed{index, true};
        for (int axis = 0; axis < 3; ++axis) {
            const int place = cell >> (10 - 5 * axis) & 31;
            seed.faces[2 * axis] = seed.faces[2 * axis + 1] = {place, true};
        }
        (atEnd ? last : seeds).push_back(seed);
    }

    void Grow() {
        seeds.insert(seeds.end(), last.begin(), last.end());
        for (bool any = true; any;) {
            any = false;
            for (Seed& seed : seeds) any |= seed.active && GrowOnce(seed);
        }
    }

  private:
    struct Face {
        int place = 0;
        bool active = false;
    };
    struct Seed {
        int index;
        bool active;
        Face faces[6] = {};  // red low, red high, green low ...
    };

    void Claim(int cell, int index) {
        cells[cell] = uint8_t(index);
        claimed[size_t(cell)] = true;
    }

    bool GrowOnce(Seed& seed) {
        for (int i = 0; i < 6; ++i) {
            Face& face = seed.faces[i];
            if (!face.active) continue;
            if (face.place == (i % 2 ? 31 : 0)) {
                face.active = false;
            } else {
                face.place += i % 2 ? 1 : -1;
            }
        }
        seed.active = false;
        for (int i = 0; i < 6; ++i) {
            if (seed.faces[i].active) seed.active |= seed.faces[i].active = ClaimSlab(seed, i);
        }
        return seed.active;
    }

    bool ClaimSlab(const Seed& seed, int face) {
        int low[3], high[3];
        for (int axis = 0; axis < 3; ++axis)
            low[axis] = seed.faces[2 * axis].place, high[axis] = seed.faces[2 * axis + 1].place;
        low[face / 2] = high[face / 2] = seed.faces[face].place;
        bool any = false;
        for (int red = low[0]; red <= high[0]; ++red) {
            for (int green = low[1]; green <= high[1]; ++green) {
                for (int blue = low[2]; blue <= high[2]; ++blue) {
                    const int cell = red << 10 | green << 5 | blue;
                    if (claimed[size_t(cell)]) continue;
                    Claim(cell, seed.index);
                    any = true;
                }
            }
        }
        return any;
    }

    uint8_t* cells;
    std::vector<bool> claimed;
    std::vector<Seed> seeds, last;
};

}  // namespace

int FindColorIndex(CTabHandle table, const RGBColor& colour) {
    if (!HasRecord(table)) return 0;
    const GDHandle device = GetGDevice();
    if (!librarySettings[kSettingExactColourSearch] && HasRecord(device) && HasRecord((*device)->gdITable)) {
        const ITab& inverse = **(*device)->gdITable;
        if (inverse.iTabSeed == (*table)->ctSeed) return inverse.iTTable[NearestCell(colour)];
    }
    return SearchExactly(**table, colour);
}

int32_t Color2Index(const RGBColor* colour) {
    return FindColorIndex(MainDeviceColors(), *colour);
}

void Index2Color(int32_t index, RGBColor* colour) {
    const CTabHandle table = MainDeviceColors();
    *colour = HasRecord(table) && index >= 0 && index <= (*table)->ctSize ? (*table)->ctTable[index].rgb : RGBColor{};
}

void MakeITable(CTabHandle table, ITabHandle inverse, int16_t) {
    const GDHandle device = GetGDevice();
    if (!table) table = MainDeviceColors();
    if (!inverse && HasRecord(device)) inverse = (*device)->gdITable;
    if (!HasRecord(table) || !HasRecord(inverse)) return;
    const ColorTable& colours = **table;
    if (GetHandleSize(AsHandle(inverse)) >= Size(sizeof(ITab)) && (*inverse)->iTabSeed == colours.ctSeed) return;
    if (!SetHandleSize(AsHandle(inverse), sizeof(ITab))) return;
    ITab& result = **inverse;
    result.iTabRes = 5;

    const int last = colours.ctSize;
    if (last == 1) {
        // Black or white by brightness, whatever the two colours are.
        for (int cell = 0; cell < kCells; ++cell) {
            result.iTTable[cell] = 30 * (cell >> 10) + 59 * (cell >> 5 & 31) + 11 * (cell & 31) < 1550;
        }
    } else {
        CubeFiller filler(result.iTTable);
        filler.Plant(colours.ctTable[last].rgb, last, true);
        for (int i = 0; i < last; ++i) {
            if (i == 0 || !IsReserved(colours.ctTable[i])) filler.Plant(colours.ctTable[i].rgb, i, false);
        }
        filler.Grow();
        result.iTTable[0] = uint8_t(last);
        result.iTTable[kCells - 1] = 0;
    }
    result.iTabSeed = colours.ctSeed;
}

static ITabHandle inverseTable = nullptr;  // of the table that was searched last

EntryFinder::EntryFinder(CTabHandle table) {
    if (!inverseTable) inverseTable = NewRecord<ITab>();
    MakeITable(table, inverseTable, 5);
    if (HasRecord(inverseTable)) cells = (*inverseTable)->iTTable;
    if (!HasRecord(table)) table = MainDeviceColors();
    if (!HasRecord(table)) return;
    const auto add = [this](uint32_t pixel, int index) {
        size_t place = PlaceOf(pixel);
        while (known[place].index >= 0 && known[place].pixel != pixel) place = (place + 1) % known.size();
        if (known[place].index < 0) known[place] = {pixel, index};
    };
    const ColorTable& colours = **table;
    const int last = std::min<int>(colours.ctSize, 255);
    if (colours.ctTable[last].rgb == RGBColor{}) add(0x000000, last);  // of two blacks the one at the end
    for (int i = 0; i <= last; ++i) {
        if (!IsReserved(colours.ctTable[i])) add(PixelOf(colours.ctTable[i].rgb), i);
    }
}

void FreeEntryFinders() {
    DisposeRecord(inverseTable);
}

Boolean GetColor(Point where, ConstStringPtr prompt, const RGBColor* start, RGBColor* chosen,
                 const std::function<void(const RGBColor&)>& changed) {
    static host::COLORREF ownColours[16] = {};  // kept from one dialog to the next
    if (!ownColours[0]) {
        for (int i = 0; i < 16; ++i) ownColours[i] = host::COLORREF((0xFF - 0x10 * i) * 0x010101);
    }
    host::CHOOSECOLORA dialog;
    dialog.hwndOwner = session.frameWindow;
    dialog.rgbResult = host::RGB(start->red >> 8, start->green >> 8, start->blue >> 8);
    dialog.lpCustColors = ownColours;
    dialog.Flags = host::CC_RGBINIT | host::CC_FULLOPEN;
    std::string title = prompt ? std::string(reinterpret_cast<const char*>(prompt + 1), prompt[0]) : "";
    if (title.ends_with(':')) title.pop_back();
    if (!title.empty()) dialog.title = title.c_str();
    dialog.place = {where.h, where.v};
    if (changed) dialog.changed = [&](host::COLORREF colour) { changed(ColorOf(colour)); };
    if (!host::ChooseColorA(&dialog)) return false;
    *chosen = ColorOf(dialog.rgbResult);
    return true;
}

// ---- Hue, saturation, value: fractions of 65,536 -------------------------------------------------------------------

void HSV2RGB(const HSVColor* hsv, RGBColor* rgb) {
    const uint32_t value = hsv->value, saturation = hsv->saturation;
    if (saturation == 0) {
        *rgb = {hsv->value, hsv->value, hsv->value};
        return;
    }
    const uint32_t sixth = 6u * hsv->hue, sector = std::min(hsv->hue / 0x2AAAu, 5u);
    const uint32_t fraction = sixth > sector * 0xFFFC ? std::min(sixth - sector * 0xFFFC, 0x10000u) : 0;
    const auto product = [](uint32_t a, uint32_t b) {
        return uint16_t(std::min<uint64_t>(uint64_t(a) * b >> 16, 0xFFFF));
    };
    const uint16_t high = hsv->value, low = product(value, 0xFFFF - saturation);
    const uint16_t rising = product(value, 0x10000 - product(saturation, 0x10000 - fraction));
    const uint16_t falling = product(value, 0x10000 - product(saturation, fraction));
    const RGBColor bySector[6] = {{high, rising, low},  {falling, high, low}, {low, high, rising},
                                  {low, falling, high}, {rising, low, high},  {high, low, falling}};
    *rgb = bySector[sector];
}

void RGB2HSV(const RGBColor* rgb, HSVColor* hsv) {
    const int red = rgb->red, green = rgb->green, blue = rgb->blue;
    const int most = std::max({red, green, blue}), least = std::min({red, green, blue}), range = most - least;
    *hsv = {0, 0, uint16_t(most)};
    if (range == 0) return;
    hsv->saturation = uint16_t(std::min<int64_t>(int64_t(range) * 0x10000 / most, 0xFFFF));
    const int base = red == most ? 0 : green == most ? 0x5555 : 0xAAAA;
    const int difference = red == most ? green - blue : green == most ? blue - red : red - green;
    int hue = base + int(int64_t(difference) * 0x10000 / (6 * int64_t(range)));
    if (hue < 0) hue += 0x10000;
    hsv->hue = uint16_t(std::min(hue, 0xFFFF));
}
