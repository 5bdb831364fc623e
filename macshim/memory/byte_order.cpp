#include "macshim/memory/byte_order.h"

#include "macshim/quickdraw/cursors.h"
#include "macshim/session.h"
#include "macshim/utilities/system.h"

namespace {

void Reverse(void* address, size_t count) {
    auto* bytes = static_cast<uint8_t*>(address);
    std::reverse(bytes, bytes + count);
}

void ReverseEach(void* address, int32_t bytes, int32_t size) {
    auto* place = static_cast<uint8_t*>(address);
    for (int32_t i = 0; i + size <= bytes; i += size) Reverse(place + i, size);
}

// Swaps numbers of a resource in either direction and answers their values in the machine's order, so that a count or
// an offset can steer what follows.
class Swapper {
  public:
    Swapper(bool fromFile, void* data, size_t size)
        : fromFile(fromFile), data(static_cast<uint8_t*>(data)), size(size) {}

    uint16_t Word(size_t at) { return Number<uint16_t>(at); }
    uint32_t Long(size_t at) { return Number<uint32_t>(at); }
    void Words(size_t at, size_t count) {
        for (size_t i = 0; i < count && at < size; ++i, at += 2) Word(at);
    }
    void Longs(size_t at, size_t count) {
        for (size_t i = 0; i < count && at < size; ++i, at += 4) Long(at);
    }
    // Returns the height.
    int Rectangle(size_t at) {
        const auto top = static_cast<int16_t>(Word(at));
        Word(at + 2);
        const auto bottom = static_cast<int16_t>(Word(at + 4));
        Word(at + 6);
        return bottom - top;
    }
    uint8_t Byte(size_t at) const { return at < size ? data[at] : 0; }
    uint8_t* Address(size_t at) { return at < size ? data + at : nullptr; }
    size_t Size() const { return size; }
    bool FromFile() const { return fromFile; }

  private:
    template <typename T>
    T Number(size_t at) {
        if (at + sizeof(T) > size) return 0;
        T before, after;
        memcpy(&before, data + at, sizeof(T));
        Reverse(data + at, sizeof(T));
        memcpy(&after, data + at, sizeof(T));
        return fromFile ? after : before;
    }

    bool fromFile;
    uint8_t* data;
    size_t size;
};

// Resources whose numbers always stand in the same places: 'w' 16 bits, 'l' 32 bits, 'r' a rectangle.
struct Field {
    char kind = 0;
    uint16_t offset = 0;
};
struct FixedLayout {
    ResType type;
    Field fields[7];
};
constexpr FixedLayout kFixedLayouts[] = {
    {'MSHD', {{'w', 2}}},
    {'CNTL', {{'r', 0}, {'w', 8}, {'w', 12}, {'w', 14}, {'w', 16}, {'l', 18}}},
    {'DLOG', {{'r', 0}, {'w', 8}, {'l', 14}, {'w', 18}}},
    {'MENU', {{'w', 0}, {'w', 2}, {'w', 4}, {'l', 6}, {'l', 10}}},
    {'PAT#', {{'w', 0}}},
    {'STR#', {{'w', 0}}},
    {'PICT', {{'w', 0}, {'r', 2}}},  // what follows stays as it is
    {'WIND', {{'r', 0}, {'w', 8}, {'l', 16}}},
    {'vers', {{'w', 4}}},
};

constexpr ResType kPlainBytes[] = {'CDEF', 'FONT', 'ICN#', 'ICON', 'INIT', 'LDEF', 'MDEF', 'PAT ',
                                   'SICN', 'STR ', 'TEXT', 'WDEF', 'dctb', 'icl8', 'sfnt', 'wctb'};

void SwapFixed(Swapper& swap, const FixedLayout& layout) {
    for (const Field& field : layout.fields) {
        if (field.kind == 'w') swap.Word(field.offset);
        if (field.kind == 'l') swap.Long(field.offset);
        if (field.kind == 'r') swap.Rectangle(field.offset);
    }
}

void SwapColourTable(Swapper& swap, size_t at) {
    swap.Long(at);
    swap.Word(at + 4);
    const int entries = static_cast<int16_t>(swap.Word(at + 6)) + 1;
    if (entries > 0) swap.Words(at + 8, static_cast<size_t>(entries) * 4);
}

// Returns the colour table's place.
uint32_t SwapPixelMap(Swapper& swap, size_t at, int* height) {
    swap.Long(at);
    swap.Word(at + 4);
    *height = swap.Rectangle(at + 6);
    swap.Words(at + 14, 2);
    swap.Longs(at + 18, 3);
    swap.Words(at + 30, 4);
    swap.Long(at + 38);
    const uint32_t colours = swap.Long(at + 42);
    swap.Long(at + 46);
    return colours;
}

// Returns the bytes of a row.
int SwapBitMap(Swapper& swap, size_t at) {
    swap.Long(at);
    const int rowBytes = swap.Word(at + 4) & 0xFFF;
    swap.Rectangle(at + 6);
    return rowBytes;
}

void SwapColourIcon(Swapper& swap) {
    int height;
    SwapPixelMap(swap, 0, &height);
    const int mask = SwapBitMap(swap, 50), bits = SwapBitMap(swap, 64);
    SwapColourTable(swap, 82 + static_cast<size_t>((mask + bits) * std::max(height, 0)));
}

void SwapPixelPattern(Swapper& swap) {
    swap.Word(0);
    swap.Longs(2, 3);
    swap.Word(14);
    swap.Long(16);
    int height;
    SwapColourTable(swap, SwapPixelMap(swap, 28, &height));
}

// The four stages of an alert change their place within each byte.
void SwapAlert(Swapper& swap) {
    constexpr uint8_t kPlaces[8] = {6, 7, 5, 4, 2, 3, 1, 0};
    swap.Rectangle(0);
    swap.Word(8);
    for (size_t at : {10, 11}) {
        uint8_t* stages = swap.Address(at);
        if (!stages) return;
        uint8_t moved = 0;
        for (int bit = 0; bit < 8; ++bit) {
            const int from = swap.FromFile() ? bit : kPlaces[bit], to = swap.FromFile() ? kPlaces[bit] : bit;
            moved = static_cast<uint8_t>(moved | (*stages >> from & 1) << to);
        }
        *stages = moved;
    }
}

void SwapDialogItems(Swapper& swap) {
    const int last = static_cast<int16_t>(swap.Word(0));
    size_t item = 2;
    for (int i = 0; i <= last && item < swap.Size(); ++i) {
        swap.Long(item);
        swap.Rectangle(item + 4);
        const int type = swap.Byte(item + 12), length = swap.Byte(item + 13);
        if (length >= 2 && ((type & 7) == 7 || (type & 0x60))) swap.Word(item + 14);
        item += 14 + ((length + 1) & ~1);
    }
}

void SwapPalette(Swapper& swap) {
    const size_t entries = swap.Word(0);
    swap.Long(4);
    swap.Word(8);
    swap.Longs(12, 2);
    for (size_t i = 0; i < entries; ++i) {
        swap.Words(20 + 16 * i, 6);
        swap.Long(20 + 16 * i + 12);
    }
}

void SwapAnimatedCursor(Swapper& swap) {
    const size_t frames = swap.Word(0);
    swap.Word(2);
    swap.Words(4, 2 * frames);
}

struct VariableLayout {
    ResType type;
    void (*swap)(Swapper& swap);
};
constexpr VariableLayout kVariableLayouts[] = {
    {'ALRT', SwapAlert},
    {'CMAP', [](Swapper& swap) { swap.Longs(0, 256); }},
    {'DITL', SwapDialogItems},
    {'INTL', [](Swapper& swap) { swap.Size() == 32 ? swap.Words(30, 1) : swap.Words(328, 2); }},
    {'MBAR', [](Swapper& swap) { swap.Words(2, swap.Word(0)); }},
    {'Styl', [](Swapper& swap) { swap.Words(0, swap.Size() / 4); }},
    {'acur', SwapAnimatedCursor},
    {'cicn', SwapColourIcon},
    {'clut', [](Swapper& swap) { SwapColourTable(swap, 0); }},
    {'pltt', SwapPalette},
    {'ppat', SwapPixelPattern},
};

// The place of a type on the application's list; -1 when it is not there.
int32_t OwnTypeIndex(ResType type) {
    const ResType* own = session.ownResourceTypes;
    for (int32_t i = 0; own && own[i]; ++i)
        if (own[i] == type) return i;
    return -1;
}

void ReportUnknownType(ResType type) {
    uint8_t text[] = "\x1A???? unknown byteswap type";
    for (int i = 0; i < 4; ++i) text[1 + i] = static_cast<uint8_t>(type >> (24 - 8 * i));
    DebugStr(text);
}

}  // namespace

uint32_t MSH_GetByteSwapLONG(const void* address) {
    uint32_t value;
    memcpy(&value, address, sizeof value);
    return __builtin_bswap32(value);
}

uint16_t MSH_GetByteSwapWORD(const void* address) {
    uint16_t value;
    memcpy(&value, address, sizeof value);
    return __builtin_bswap16(value);
}

void MSH_GetByteSwapRect(const void* source, Rect* destination) {
    memmove(destination, source, sizeof(Rect));
    MSH_ByteSwapRect(destination);
}

void MSH_ByteSwapWORD(void* address) {
    Reverse(address, 2);
}
void MSH_ByteSwapLONG(void* address) {
    Reverse(address, 4);
}
void MSH_ByteSwapRect(void* address) {
    ReverseEach(address, 8, 2);
}
void MSH_ByteSwapWORDS(void* address, int32_t bytes) {
    ReverseEach(address, bytes, 2);
}
void MSH_ByteSwapLONGS(void* address, int32_t bytes) {
    ReverseEach(address, bytes, 4);
}
void MSH_ByteSwapFLOAT(void* address) {
    Reverse(address, 4);
}
void MSH_ByteSwapFLOATS(void* address, int16_t bytes) {
    ReverseEach(address, bytes, 4);
}
void MSH_ByteSwapDOUBLE(void* address) {
    Reverse(address, 8);
}
void MSH_ByteSwapEXTENDED(void* address) {
    Reverse(address, 10);
}
void MSH_ByteSwap881(void* address) {
    Reverse(address, 12);
}

void MSH_ByteSwapCLUT(int32_t fromFile, void* colourTable) {
    Swapper swap(fromFile, colourTable, SIZE_MAX);
    SwapColourTable(swap, 0);
}

void MSH_ByteSwap(int32_t fromFile, ResType type, int16_t id, int32_t size, void* data) {
    SwapResourceByType(fromFile, type, id, size, data, nullptr);
}

void MSH_ConvMRtoWR(const Rect* rect, host::RECT* windowsRect) {
    *windowsRect = {rect->left, rect->top, rect->right, rect->bottom};
}

void MSH_ConvWRtoMR(const host::RECT* windowsRect, Rect* rect) {
    *rect = {static_cast<int16_t>(windowsRect->top), static_cast<int16_t>(windowsRect->left),
             static_cast<int16_t>(windowsRect->bottom), static_cast<int16_t>(windowsRect->right)};
}

// A cursor is drawn from its record: one that is cut off stays as it is.
bool HoldsCursor(ResType type, int32_t size) {
    constexpr int32_t kCursorSize = 68, kColourCursorSize = 96;
    return (type == 'CURS' && size >= kCursorSize) || (type == 'crsr' && size >= kColourCursorSize);
}

void SwapResourceByType(int32_t fromFile, ResType type, int16_t id, int32_t size, void* data,
                        SwapResourceProc fileProcedure) {
    if (size <= 0 || std::find(std::begin(kPlainBytes), std::end(kPlainBytes), type) != std::end(kPlainBytes)) return;
    Swapper swap(fromFile, data, size);
    for (const FixedLayout& layout : kFixedLayouts)
        if (layout.type == type) return SwapFixed(swap, layout);
    for (const VariableLayout& layout : kVariableLayouts)
        if (layout.type == type) return layout.swap(swap);
    if (type == 'CURS' || type == 'crsr') {
        if (HoldsCursor(type, size)) MSH_DrovixCursor(1, type == 'crsr', data, fromFile, 1);
    } else if (const int32_t index = OwnTypeIndex(type); index >= 0 && session.swapCallback) {
        if (HasFlag(kFlagSwapWithID))
            reinterpret_cast<SwapOwnResourceWithIDProc>(session.swapCallback)(fromFile, index, id, size, data);
        else
            reinterpret_cast<SwapOwnResourceProc>(session.swapCallback)(fromFile, index, size, data);
    } else if (fileProcedure) {
        fileProcedure(fromFile, type, id, size, data);
    } else {
        ReportUnknownType(type);
    }
}
