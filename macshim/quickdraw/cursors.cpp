#include "macshim/quickdraw/cursors.h"

#include "macshim/memory/byte_order.h"
#include "macshim/toolbox_globals.h"
#include "macshim/utilities/trap_patches.h"
#include "platform/locale.h"
#include "platform/settings.h"
#include "platform/ui.h"

namespace {

// The host's cursors. A record whose hot spot has 0xFF in the high byte of v stands for one of them: its number is in
// the high byte of h, the real hot spot in the low bytes.
constexpr int kSlots = 140;
host::HCURSOR cursorTable[kSlots];
Cursor standardCursors[kStandardCursors];
host::HCURSOR applied = nullptr;
bool obscured = false;

bool NamesSlot(Point hotSpot) {
    return (uint16_t(hotSpot.v) & 0xFF00) == 0xFF00;
}
int SlotOf(Point hotSpot) {
    return uint16_t(hotSpot.h) >> 8;
}
Point HotSpotOfSlot(int slot, Point hotSpot) {
    return {int16_t(0xFF00 | (hotSpot.v & 0xFF)), int16_t(slot << 8 | (hotSpot.h & 0xFF))};
}

bool IsInTable(host::HCURSOR cursor) {
    return std::find(std::begin(cursorTable), std::end(cursorTable), cursor) != std::end(cursorTable);
}

// Users who see badly ask for pointers of twice the size in the settings of their mouse.
bool WantsLargePointers() {
    const std::string folder = host::GetEnvironmentPath("MOUSE");
    if (folder.empty()) return false;
    char size[8];
    host::GetPrivateProfileStringA("WindowsPointer", "PointerSize", "Small", size, sizeof size,
                                   (folder + "\\MOUSE.INI").c_str());
    return host::EqualIgnoringCase(size, "Large");
}

host::HCURSOR MakeCursor(const uint8_t* data, const uint8_t* mask, Point hotSpot) {
    static const bool isLarge = WantsLargePointers();
    const int scale = isLarge ? 2 : 1;
    uint8_t andRows[32 * 4], xorRows[32 * 4] = {};
    std::fill(std::begin(andRows), std::end(andRows), uint8_t(0xFF));
    for (int y = 0; y < 16 * scale; ++y) {
        for (int x = 0; x < 16 * scale; ++x) {
            const int from = y / scale * 2 + x / scale / 8, bit = 0x80 >> (x / scale % 8), to = 0x80 >> x % 8;
            const bool isBlack = data[from] & bit, isInside = mask[from] & bit;
            if (isInside) andRows[y * 4 + x / 8] &= uint8_t(~to);
            if (isBlack != isInside) xorRows[y * 4 + x / 8] |= uint8_t(to);
        }
    }
    return host::CreateCursor(nullptr, (hotSpot.h & 0xFF) * scale, (hotSpot.v & 0xFF) * scale, 32, 32, andRows,
                              xorRows);
}

void FreeSlot(int slot) {
    if (slot < kStandardCursors || slot >= kSlots || !cursorTable[slot]) return;
    if (cursorTable[slot] == applied) InitCursor();
    host::DestroyCursor(std::exchange(cursorTable[slot], nullptr));
}

void Apply(const uint8_t* data, const uint8_t* mask, Point hotSpot) {
    const bool known = NamesSlot(hotSpot) && SlotOf(hotSpot) < kSlots && cursorTable[SlotOf(hotSpot)];
    ApplyWindowsCursor(known ? cursorTable[SlotOf(hotSpot)] : MakeCursor(data, mask, hotSpot));
}

void ShowArrow() {
    SetCursor(GetStandardCursor(kArrowCursor));
}
void Show(const Cursor* cursor) {
    Apply(cursor->data, cursor->mask, cursor->hotSpot);
}
ReplaceableCall initCursor(0xA850, ShowArrow);
ReplaceableCall setCursor(0xA851, Show);

}  // namespace

// ---- Showing -------------------------------------------------------------------------------------------------------

void InitCursor() {
    initCursor();
}
void SetCursor(const Cursor* cursor) {
    setCursor(cursor);
}
void SetCCursor(CCrsrHandle cursor) {
    if (cursor && *cursor) Apply((*cursor)->crsr1Data, (*cursor)->crsrMask, (*cursor)->crsrHotSpot);
}

void HideCursor() {
    host::ShowCursor(false);
}
void ShowCursor() {
    obscured = false;
    host::ShowCursor(true);
}
void ObscureCursor() {
    if (!std::exchange(obscured, true)) host::ShowCursor(false);
}
void RestoreHiddenCursor() {
    if (std::exchange(obscured, false)) host::ShowCursor(true);
}
void AllocCursor() {}

const Cursor* GetStandardCursor(int which) {
    return &standardCursors[which];
}
host::HCURSOR CurrentCursor() {
    return applied;
}

bool ApplyWindowsCursor(host::HCURSOR cursor) {
    if (!cursor) return false;
    if (cursor == applied) return true;
    const host::HCURSOR before = std::exchange(applied, cursor);
    host::SetCursor(cursor);
    if (before && !IsInTable(before)) host::DestroyCursor(before);
    return true;
}

// ---- Converting ----------------------------------------------------------------------------------------------------

host::HCURSOR MSH_DrovixCursor(int32_t create, int32_t isColour, void* record, int32_t makeImage, int32_t remember) {
    constexpr size_t kOneBitImage = 20;  // in a colour cursor as it is stored
    auto& stored = *reinterpret_cast<Cursor*>(static_cast<Ptr>(record) + (isColour ? kOneBitImage : 0));
    Point& hotSpot = stored.hotSpot;
    if (!create) {
        if (NamesSlot(hotSpot)) FreeSlot(SlotOf(hotSpot));
        return nullptr;
    }
    if (!makeImage) hotSpot = {int16_t(hotSpot.v & 0xFF), int16_t(hotSpot.h & 0xFF)};
    if (remember) MSH_ByteSwapWORDS(&hotSpot, sizeof hotSpot);
    if (!makeImage) return nullptr;

    const host::HCURSOR cursor = MakeCursor(stored.data, stored.mask, hotSpot);
    if (!remember || !cursor) return cursor;
    host::HCURSOR* const free = std::find(cursorTable + kStandardCursors, std::end(cursorTable), nullptr);
    if (free == std::end(cursorTable)) return cursor;
    *free = cursor;
    hotSpot = HotSpotOfSlot(int(free - cursorTable), hotSpot);
    return cursor;
}

void InitCursorTable() {
    cursorTable[kArrowCursor] = host::LoadSystemCursor(host::IDC_ARROW);
    cursorTable[kIBeamCursor] = host::LoadSystemCursor(host::IDC_IBEAM);
    cursorTable[kCrossCursor] = host::LoadSystemCursor(host::IDC_CROSS);
    cursorTable[kPlusCursor] = host::LoadNamedCursor("PlusCursor");
    cursorTable[kWatchCursor] = host::LoadSystemCursor(host::IDC_WAIT);
    for (int slot = 0; slot < kStandardCursors; ++slot) standardCursors[slot].hotSpot = HotSpotOfSlot(slot, {-1, -1});
    *toolboxGlobals.arrow = standardCursors[kArrowCursor];
}

void FreeCursors() {
    for (int slot = kStandardCursors; slot < kSlots; ++slot) FreeSlot(slot);
}
