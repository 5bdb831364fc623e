#include "macshim/quickdraw/palettes.h"

#include "macshim/quickdraw/colour_records.h"
#include "macshim/quickdraw/colour_state.h"
#include "macshim/quickdraw/options.h"
#include "macshim/quickdraw/palette_screens.h"
#include "macshim/quickdraw/pixmap_forms.h"
#include "macshim/quickdraw/port_records.h"
#include "macshim/quickdraw/ports.h"
#include "macshim/quickdraw/records.h"
#include "macshim/quickdraw/startup.h"
#include "macshim/resources/resource_manager.h"
#include "macshim/session.h"

namespace {

// How an entry differs from what was last asked for.
enum Change : int16_t { kRead = 2, kUsageChanged = 4, kToleranceChanged = 8, kColourChanged = 16 };

PaletteHandle defaultPalette = nullptr;
PaletteHandle activePalette = nullptr;
PaletteHandle standardPalette = nullptr;  // the library's own

Size PaletteBytes(int entries) {
    return Size(offsetof(Palette, pmInfo) + size_t(std::max(entries, 1)) * sizeof(ColorInfo));
}

// An entry, or null when there is none.
ColorInfo* EntryOf(PaletteHandle palette, int index) {
    return HasRecord(palette) && index >= 0 && index < (*palette)->pmEntries ? &(*palette)->pmInfo[index] : nullptr;
}

void SetColour(ColorInfo& entry, const RGBColor& colour) {
    if (entry.ciRGB != colour) entry.changes |= kColourChanged;
    entry.ciRGB = colour;
}

bool IsDefaultWindow(GrafPtr window) {
    return !window || window == GrafPtr(-1) || window == &ScreenPort;
}

// ---- Screens with a palette ----------------------------------------------------------------------------------------

// The palettes that the host knows, by slot; none on other screens.
std::vector<host::HPALETTE> hostPalettes;
bool isAnimating = false;

host::HPALETTE HostPaletteOf(PaletteHandle palette) {
    const int slot = HasRecord(palette) ? (*palette)->pmSlot : 0;
    return slot > 0 && size_t(slot) <= hostPalettes.size() ? hostPalettes[size_t(slot) - 1] : nullptr;
}

void DropHostPalette(PaletteHandle palette) {
    if (const host::HPALETTE known = HostPaletteOf(palette)) {
        host::DeleteObject(known);
        hostPalettes[size_t((*palette)->pmSlot) - 1] = nullptr;
    }
}

// Full palettes stand in reverse there: the system wants black first and white last.
void TellHost(PaletteHandle palette, const std::vector<RGBColor>& colours) {
    const int count = std::clamp<int>(int(colours.size()), 1, 256);
    struct {
        host::LOGPALETTE head;
        host::PALETTEENTRY rest[255];
    } list;
    list.head.palNumEntries = host::WORD(count);
    host::PALETTEENTRY* const entries = list.head.palPalEntry;
    for (int i = 0; i < std::min(int(colours.size()), 256); ++i) {
        const RGBColor& colour = colours[size_t(i)];
        const bool isAtEnd = i == 0 || i == count - 1;
        entries[count == 256 ? 255 - i : i] = {
            host::BYTE(colour.red >> 8), host::BYTE(colour.green >> 8), host::BYTE(colour.blue >> 8),
            host::BYTE(isAnimating && palette == activePalette && !isAtEnd ? host::PC_RESERVED : 0)};
    }
    if (const host::HPALETTE known = HostPaletteOf(palette)) {
        host::ResizePalette(known, host::UINT(count));
        host::SetPaletteEntries(known, 0, host::UINT(count), entries);
        return;
    }
    Palette& record = **palette;
    if (record.pmSlot <= 0) {
        const auto free = std::find(hostPalettes.begin(), hostPalettes.end(), nullptr);
        record.pmSlot = int16_t(free - hostPalettes.begin() + 1);
        if (free == hostPalettes.end()) hostPalettes.push_back(nullptr);
    }
    hostPalettes[size_t(record.pmSlot) - 1] = host::CreatePalette(&list.head);
}

void TellHost(PaletteHandle palette) {
    if (!display.paletteSize || !HasRecord(palette)) return;
    std::vector<RGBColor> colours;
    for (int i = 0; i < (*palette)->pmEntries; ++i) colours.push_back((*palette)->pmInfo[i].ciRGB);
    TellHost(palette, colours);
}

// While a palette of the program takes all colours of the screen, those of the system are black or white: the two that
// every palette has.
class SystemColours {
  public:
    void Take() {
        if (taken) return;
        taken = true;
        for (int i = 0; i < kCount; ++i) saved[i] = host::GetSysColor(i);
        Set([](int i) { return IsBlack(i) ? host::RGB(0, 0, 0) : host::RGB(255, 255, 255); });
    }
    void GiveBack() {
        if (taken) Set([this](int i) { return saved[i]; });
        taken = false;
    }

  private:
    static constexpr int kCount = 21;
    // Title bars, frames, selections and texts, by the system's numbers.
    static constexpr bool IsBlack(int i) {
        constexpr int kBlack[] = {2, 6, 7, 8, 10, 13, 17, 18, 19};
        return std::find(std::begin(kBlack), std::end(kBlack), i) != std::end(kBlack);
    }

    template <typename Colour>
    static void Set(Colour&& colour) {
        int indices[kCount];
        host::COLORREF colours[kCount];
        for (int i = 0; i < kCount; ++i) indices[i] = i, colours[i] = colour(i);
        host::SetSysColors(kCount, indices, colours);
    }

    bool taken = false;
    host::COLORREF saved[kCount] = {};
} systemColours;

// Gives the screen the active palette's colours. True: some changed.
bool Realize(host::HDC dc) {
    const host::HPALETTE palette = HostPaletteOf(activePalette);
    if (!palette || !dc) return false;
    const bool takesAll = host::GetPaletteEntries(palette, 0, 0, nullptr) > 236;
    takesAll ? systemColours.Take() : systemColours.GiveBack();
    host::SetSystemPaletteUse(dc, takesAll ? host::SYSPAL_NOSTATIC : host::SYSPAL_STATIC);
    host::SelectPalette(dc, palette, false);
    return host::RealizePalette(dc) > 0;
}

bool Realize(host::HWND window) {
    const host::HDC dc = host::GetDC(window);
    const bool changed = Realize(dc);
    host::ReleaseDC(window, dc);
    return changed;
}

// With palette tracking a window gets its colours at once, as far as the active palette leaves room for them.
void RealizeBehind(GrafPtr window) {
    const host::HPALETTE palette = HostPaletteOf(GetPalette(window));
    const PortRecord* record = RecordOf(window);
    if (!palette || !record) return;
    host::SelectPalette(record->dc, palette, true);
    host::RealizePalette(record->dc);
}

void EntriesChanged(PaletteHandle palette) {
    TellHost(palette);
    if (palette == activePalette) Realize(current.dc);
}

}  // namespace

// ---- Palettes and windows ------------------------------------------------------------------------------------------

PaletteHandle NewPalette(int16_t entries, CTabHandle colours, int16_t usage, int16_t tolerance) {
    if (entries < 0) return nullptr;
    const PaletteHandle palette = NewRecord<Palette>(PaletteBytes(entries));
    if (!palette) return nullptr;
    Palette& record = **palette;
    record.pmEntries = entries;
    const int known = HasRecord(colours) ? (*colours)->ctSize + 1 : 0;
    if (known) record.pmSeed = (*colours)->ctSeed;
    for (int i = 0; i < entries; ++i) {
        record.pmInfo[i] = {i < known ? (*colours)->ctTable[i].rgb : RGBColor{}, usage, tolerance};
    }
    TellHost(palette);
    return palette;
}

PaletteHandle GetNewPalette(int16_t id) {
    const Handle resource = GetResource('pltt', id);
    if (!resource || !*resource) return nullptr;
    constexpr int kStoredHeader = 20, kStoredEntry = 16;
    const int room = (GetHandleSize(resource) - kStoredHeader) / kStoredEntry;
    int16_t entries = 0;
    if (room >= 0) std::memcpy(&entries, *resource, sizeof entries);
    const PaletteHandle palette = NewPalette(int16_t(std::clamp<int>(entries, 0, std::max(room, 0))), nullptr, 0, 0);
    for (int i = 0; palette && i < (*palette)->pmEntries; ++i) {
        const Ptr stored = *resource + kStoredHeader + i * kStoredEntry;
        ColorInfo& entry = (*palette)->pmInfo[i];
        std::memcpy(&entry.ciRGB, stored, 6);
        std::memcpy(&entry.ciUsage, stored + 6, 2), std::memcpy(&entry.ciTolerance, stored + 8, 2);
    }
    TellHost(palette);
    return palette;
}

void DisposePalette(PaletteHandle palette) {
    if (!palette || palette == defaultPalette) return;
    DropHostPalette(palette);
    if (activePalette == palette) activePalette = nullptr;
    DisposeHandle(AsHandle(palette));
}

static bool HasColorFields(GrafPtr window) {
    return IsColorPort(window) && HasRecord(window->grafVars);
}

static PaletteHandle* PaletteOf(GrafPtr window) {
    if (IsDefaultWindow(window)) return &defaultPalette;
    if (HasColorFields(window)) return &(*window->grafVars)->pmFgColor;
    PortRecord* record = RecordOf(window);
    return record ? &record->palette : nullptr;
}

PaletteHandle GetPalette(GrafPtr window) {
    const PaletteHandle* own = PaletteOf(window);
    return own && *own ? *own : defaultPalette;
}

void SetPalette(GrafPtr window, PaletteHandle palette, Boolean update) {
    if (HasRecord(palette)) (*palette)->pmWindow = window;
    if (PaletteHandle* own = PaletteOf(window)) *own = palette;
    if (!IsDefaultWindow(window) && HasColorFields(window)) (*window->grafVars)->pmFlags = update ? 0xE000 : 0x8000;
    if (librarySettings[kSettingPaletteTracking])
        IsDefaultWindow(window) ? ActivatePalette(window) : RealizeBehind(window);
}

void MakeStandardPalette() {
    if (!display.paletteSize) return;
    constexpr int32_t kSeed = 119;
    const CTabHandle colours =
        ColorTableFromPixels(ColoursOfForm(HasFlag(kFlagGrey) ? ScreenForm::ManyGreys : ScreenForm::Cube), false);
    if (!colours) return;
    (*colours)->ctSeed = kSeed;
    standardPalette = NewPalette(int16_t((*colours)->ctSize + 1), colours, pmTolerant, 0);
    SetPalette(&ScreenPort, standardPalette, false);
    DisposeCTable(colours);
    ActivatePalette(&ScreenPort);
}

void FreeStandardPalette() {
    defaultPalette = nullptr;
    DisposePalette(std::exchange(standardPalette, nullptr));
}

void ActivatePalette(GrafPtr window) {
    const PaletteHandle palette = GetPalette(window);
    if (!HasRecord(palette)) return;
    activePalette = palette;
    Realize(current.dc);
}

// ---- Entries -------------------------------------------------------------------------------------------------------

void PmForeColor(int16_t index) {
    if (const ColorInfo* entry = EntryOf(GetPalette(current.port), index)) RGBForeColor(&entry->ciRGB);
}
void PmBackColor(int16_t index) {
    if (const ColorInfo* entry = EntryOf(GetPalette(current.port), index)) RGBBackColor(&entry->ciRGB);
}

void GetEntryColor(PaletteHandle palette, int16_t index, RGBColor* colour) {
    if (ColorInfo* entry = EntryOf(palette, index)) *colour = entry->ciRGB, entry->changes |= kRead;
}

void SetEntryColor(PaletteHandle palette, int16_t index, const RGBColor* colour) {
    if (ColorInfo* entry = EntryOf(palette, index)) {
        SetColour(*entry, *colour);
        entry->changes &= ~kRead;
        EntriesChanged(palette);
    }
}

void SetEntryUsage(PaletteHandle palette, int16_t index, int16_t usage, int16_t tolerance) {
    ColorInfo* entry = EntryOf(palette, index);
    if (!entry) return;
    if (std::exchange(entry->ciUsage, usage) != usage) entry->changes |= kUsageChanged;
    if (std::exchange(entry->ciTolerance, tolerance) != tolerance) entry->changes |= kToleranceChanged;
}

void AnimatePalette(GrafPtr window, CTabHandle colours, int16_t from, int16_t to, int16_t count) {
    if (!HasRecord(colours) || from < 0) return;
    const int end = std::min(from + count, (*colours)->ctSize + 1);
    for (int i = from; i < end; ++i) {
        if (ColorInfo* entry = EntryOf(GetPalette(window), to + i - from))
            SetColour(*entry, (*colours)->ctTable[i].rgb);
    }
    EntriesChanged(GetPalette(window));
}

void CTab2Palette(CTabHandle colours, PaletteHandle palette, int16_t usage, int16_t tolerance) {
    if (!HasRecord(colours) || !HasRecord(palette)) return;
    const int entries = (*colours)->ctSize + 1;
    if (!SetHandleSize(AsHandle(palette), PaletteBytes(entries))) return;
    Palette& record = **palette;
    record.pmEntries = int16_t(entries), record.pmWindow = nullptr, record.pmSeed = (*colours)->ctSeed;
    for (int i = 0; i < entries; ++i) record.pmInfo[i] = {(*colours)->ctTable[i].rgb, usage, tolerance};
    EntriesChanged(palette);
}

void Palette2CTab(PaletteHandle palette, CTabHandle colours) {
    if (!HasRecord(colours) || !HasRecord(palette)) return;
    const int entries = (*palette)->pmEntries;
    if (!SetHandleSize(AsHandle(colours), ColorTableBytes(std::max(entries, 1)))) return;
    ColorTable& table = **colours;
    table.ctSeed = (*palette)->pmSeed, table.ctFlags = 0, table.ctSize = int16_t(entries - 1);
    for (int i = 0; i < entries; ++i) table.ctTable[i] = {int16_t(i), (*palette)->pmInfo[i].ciRGB};
}

void CopyPalette(PaletteHandle, PaletteHandle, int16_t, int16_t, int16_t) {}

// ---- The device's colours ------------------------------------------------------------------------------------------

void SetEntries(int16_t start, int16_t count, const ColorSpec* colours) {
    const CTabHandle table = MainDeviceColors();
    if (!HasRecord(table)) return;
    int highest = (*table)->ctSize;
    const auto place = [&](int i) { return start == -1 ? colours[i].value : start + i; };
    for (int i = 0; i <= count; ++i) highest = std::max(highest, std::min(place(i), 255));
    if (!SetHandleSize(AsHandle(table), ColorTableBytes(highest + 1))) return;
    (*table)->ctSize = int16_t(highest);
    for (int i = 0; i <= count; ++i) {
        if (place(i) >= 0 && place(i) <= highest) (*table)->ctTable[place(i)] = {int16_t(place(i)), colours[i].rgb};
    }
    (*table)->ctSeed = GetCTSeed();

    // The screen follows where a program wants its palette changed in place.
    if (!display.paletteSize || !HasOption(kOptionPalettes) || !HasRecord(activePalette)) return;
    std::vector<RGBColor> shown;
    for (int i = 0; i <= highest; ++i) shown.push_back((*table)->ctTable[i].rgb);
    TellHost(activePalette, shown);
    Realize(current.dc);
}

void ProtectEntry(int16_t, Boolean) {}

void ReserveEntry(int16_t index, Boolean reserve) {
    const CTabHandle table = MainDeviceColors();
    if (!HasRecord(table) || index < 0 || index > (*table)->ctSize) return;
    constexpr int16_t kReserved = 0x4000;
    (*table)->ctTable[index].value = reserve ? int16_t(kReserved | ((*GetGDevice())->gdID & 0xFF)) : index;
    (*table)->ctSeed = GetCTSeed();  // tables that lead to its entries have to be built again
}

// ---- Sharing the screen --------------------------------------------------------------------------------------------

void MSH_ForcePalette() {
    EntriesChanged(activePalette);
}
void MSH_BeginPaletteAnimation() {
    isAnimating = true;
    EntriesChanged(activePalette);
}
void MSH_EndPaletteAnimation() {
    isAnimating = false;
    EntriesChanged(activePalette);
}
int32_t MSH_GetWindowsPalette(GrafPtr window, host::HPALETTE* palette) {
    *palette = HostPaletteOf(GetPalette(window));
    return *palette != nullptr;
}
int32_t MSH_QueryNewPalette(host::HWND window) {
    return Realize(window);
}
void ShareScreenColours(bool programIsActive) {
    if (!programIsActive) systemColours.GiveBack();
    if (!display.paletteSize) return;
    if (programIsActive) return void(Realize(current.dc));
    host::SetSystemPaletteUse(current.dc, host::SYSPAL_STATIC);
}
void MSH_PaletteChanged(host::HWND window, host::HWND changer) {
    if (!librarySettings[kSettingPaletteTracking]) return void(window != changer && Realize(window));
    for (const PortRecord* record : PortRecordTable) {
        if (record && record->window && record->window != window) {
            host::SendMessage(record->window, host::WM_PALETTECHANGED, host::WPARAM(changer), 0);
        }
    }
}
