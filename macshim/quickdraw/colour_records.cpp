#include "macshim/quickdraw/colour_records.h"

#include "macshim/quickdraw/colour_matching.h"
#include "macshim/quickdraw/colour_state.h"
#include "macshim/quickdraw/operands.h"
#include "macshim/quickdraw/palettes.h"
#include "macshim/quickdraw/patterns.h"
#include "macshim/quickdraw/port_records.h"
#include "macshim/quickdraw/records.h"
#include "macshim/quickdraw/rectangles.h"
#include "macshim/quickdraw/startup.h"
#include "macshim/resources/resource_manager.h"
#include "macshim/session.h"
#include "macshim/toolbox_globals.h"
#include "platform/ui.h"

namespace {

// Reads the fields of a resource's records, which lie packed and without the library's own. What lies outside the
// resource reads as 0 and marks it damaged.
class StoredRecord {
  public:
    explicit StoredRecord(Handle resource)
        : bytes(reinterpret_cast<const uint8_t*>(*resource)), size(size_t(GetHandleSize(resource))) {}

    template <typename Value>
    Value Read() {
        Value value{};
        if (const uint8_t* from = Take(sizeof value)) std::memcpy(&value, from, sizeof value);
        return value;
    }
    Rect ReadRect() { return {Read<int16_t>(), Read<int16_t>(), Read<int16_t>(), Read<int16_t>()}; }
    const uint8_t* Take(size_t count) {
        if (!ok || count > size || place > size - count) {
            ok = false;
            return nullptr;
        }
        place += count;
        return bytes + place - count;
    }
    void GoTo(size_t offset) { place = offset; }
    void Demand(bool isSound) { ok = ok && isSound; }
    size_t Place() const { return place; }
    bool IsSound() const { return ok; }

  private:
    const uint8_t* bytes;
    size_t size, place = 0;
    bool ok = true;
};

// Rows are as long as their pixels need. The top bits of their length tell records apart and are not the file's to set.
void CheckRows(StoredRecord& stored, BitMap& bits, int depth, int16_t kind) {
    bits.rowBytes = int16_t((bits.rowBytes & kRowBytesMask) | kind);
    stored.Demand(int64_t(Width(bits.bounds)) * depth <= int64_t(RowBytesOf(bits)) * 8);
}

// The published 50 bytes; returns where the stored record says that the colour table lies.
int32_t ReadPixMap(StoredRecord& stored, PixMap& pixels) {
    stored.Read<int32_t>();  // an address of long ago
    pixels.rowBytes = stored.Read<int16_t>(), pixels.bounds = stored.ReadRect();
    stored.Read<int16_t>();
    pixels.pmVersion = kLibraryPixMap;
    pixels.packType = stored.Read<int16_t>(), pixels.packSize = stored.Read<int32_t>();
    pixels.hRes = stored.Read<int32_t>(), pixels.vRes = stored.Read<int32_t>();
    pixels.pixelType = stored.Read<int16_t>(), pixels.pixelSize = stored.Read<int16_t>();
    pixels.cmpCount = stored.Read<int16_t>(), pixels.cmpSize = stored.Read<int16_t>();
    pixels.planeBytes = stored.Read<int32_t>();
    const int32_t table = stored.Read<int32_t>();
    stored.Read<int32_t>();
    pixels.pmExtFlags = pmRowsAtBase;
    CheckRows(stored, pixels, pixels.pixelSize, int16_t(0x8000));
    constexpr int kDepths[] = {1, 2, 4, 8, 16, 32};
    stored.Demand(std::ranges::find(kDepths, pixels.pixelSize) != std::end(kDepths));
    return table;
}

void ReadBitMap(StoredRecord& stored, BitMap& bits) {
    stored.Read<int32_t>();
    bits.rowBytes = stored.Read<int16_t>(), bits.bounds = stored.ReadRect();
    if (!RowBytesOf(bits)) bits.bounds = {};  // there is none: many icons have their colours only
    CheckRows(stored, bits, 1, 0);
}

CTabHandle ReadColorTable(StoredRecord& stored) {
    const size_t start = stored.Place();
    stored.Read<int32_t>(), stored.Read<int16_t>();
    const int entries = stored.Read<int16_t>() + 1;
    if (entries < 1 || entries > 256) return nullptr;
    stored.GoTo(start);
    const uint8_t* bytes = stored.Take(size_t(ColorTableBytes(entries)));
    const CTabHandle table = bytes ? NewColorTable(entries) : nullptr;
    if (table) std::memcpy(static_cast<void*>(*table), bytes, size_t(ColorTableBytes(entries)));
    return table;
}

Handle ReadBytes(StoredRecord& stored, int64_t count) {
    const uint8_t* bytes = count >= 0 ? stored.Take(size_t(count)) : nullptr;
    Handle data = nullptr;
    if (bytes) PtrToHand(bytes, &data, Size(count));
    return data;
}

int64_t BytesOf(const BitMap& bits) {
    return int64_t(RowBytesOf(bits)) * std::max(Height(bits.bounds), 0);
}

// ---- Built-in colour tables ----------------------------------------------------------------------------------------

constexpr uint32_t kSixteenColours[] = {0xFFFFFF, 0xFCF305, 0xFF6402, 0xDD0806, 0xF20884, 0x4600A5, 0x0000D4, 0x02ABEA,
                                        0x1FB714, 0x006411, 0x562C05, 0x90713A, 0xC0C0C0, 0x808080, 0x404040, 0x000000};

std::vector<uint32_t> StandardColours(int id) {
    std::vector<uint32_t> colours;
    switch (id) {
        case 1: return {0xFFFFFF, 0x000000};
        case 4: return {std::begin(kSixteenColours), std::end(kSixteenColours)};
        case 20:
            for (uint32_t i = 0; i < 16; ++i) colours.push_back((15 - i) * 0x111111);
            return colours;
        case 40:
            for (uint32_t i = 0; i < 256; ++i) colours.push_back((255 - i) * 0x010101);
            return colours;
        case 8: {
            // The cube without its black, ramps of the primaries and of grey between its levels, black last.
            for (uint32_t i = 0; i < 215; ++i) {
                colours.push_back((5 - i / 36) * 0x330000 | (5 - i / 6 % 6) * 0x3300 | (5 - i % 6) * 0x33);
            }
            for (const uint32_t unit : {0x110000u, 0x1100u, 0x11u, 0x111111u}) {
                for (const uint32_t level : {14, 13, 11, 10, 8, 7, 5, 4, 2, 1}) colours.push_back(level * unit);
            }
            colours.push_back(0);
            return colours;
        }
        default: return colours;
    }
}

}  // namespace

// ---- Pixel maps ----------------------------------------------------------------------------------------------------

void SetPixelFormat(PixMap& pixels, int depth) {
    pixels.pixelSize = int16_t(depth);
    pixels.pixelType = depth > 8 ? 16 : 0;
    pixels.cmpCount = depth <= 8 ? 1 : depth == 32 ? 4 : 3;
    pixels.cmpSize = int16_t(depth <= 8 ? depth : depth == 16 ? 5 : 8);
}

int ToolboxRowBytes(int width, int depth) {
    const bool known = depth == 1 || depth == 2 || depth == 4 || depth == 8 || depth == 16 || depth == 32;
    return known ? (width * depth + 15) / 16 * 2 : 0;
}

PixMapHandle NewPixMap() {
    const PixMapHandle pixels = NewRecord<PixMap>();
    if (!pixels) return nullptr;
    PixMap& map = **pixels;
    const Rect& screen = toolboxGlobals.screenBits->bounds;
    const int depth = DeviceDepth(current.record ? current.record->dc : current.dc);
    SetPixelFormat(map, depth);
    map.baseAddr = Ptr(kScreenBase);
    map.rowBytes = int16_t((((screen.right * depth) / 8 + 1) & 0x3FFE) | 0x8000);
    map.bounds = {0, 0, int16_t(screen.bottom - 1), int16_t(screen.right - 1)};
    map.pmVersion = kLibraryPixMap;
    map.hRes = display.pixelsPerInchH << 16, map.vRes = display.pixelsPerInchV << 16;
    map.pmExtFlags = pmRowsAtBase;
    map.pmTable = NewRecord<ColorTable>();
    if (map.pmTable) return pixels;
    DisposeHandle(AsHandle(pixels));
    return nullptr;
}

void DisposePixMap(PixMapHandle pixels) {
    if (!HasRecord(pixels)) return;
    PixMap& map = **pixels;
    DisposeRecord(map.pmTable);
    if (map.pmMemoryDC && map.pmSavedObject) host::SelectObject(map.pmMemoryDC, map.pmSavedObject);
    host::DeleteObject(map.pmBitmap);
    const auto canBeDeleted = [](host::HDC dc) { return dc && dc != current.dc && !IsSharedContext(dc); };
    if (canBeDeleted(map.pmMemoryDC)) host::DeleteDC(map.pmMemoryDC);
    if ((map.pmExtFlags & pmHasDIB) && map.pmDeviceDC != map.pmMemoryDC && canBeDeleted(map.pmDeviceDC)) {
        host::DeleteDC(map.pmDeviceDC);
    }
    DisposeHandle(map.pmDIBHeader);
    DisposeHandle(AsHandle(pixels));
}

PixMap* MSH_SetPixBM(PixMapHandle pixels, host::HBITMAP bitmap) {
    (*pixels)->pmBitmap = bitmap;
    (*pixels)->pmMemoryDC = SharedMemoryDC();
    return *pixels;
}

host::HBITMAP MSH_GetPixBM(PixMapHandle pixels, host::HDC* dc) {
    if (dc) *dc = (*pixels)->pmMemoryDC;
    return (*pixels)->pmBitmap;
}

int32_t MSH_GetPixMapSize(PixMapHandle pixels) {
    return int32_t(BytesOf(**pixels));
}

// ---- Pixel patterns ------------------------------------------------------------------------------------------------

PixPatHandle NewPixPat() {
    PixPatHandle pattern = NewRecord<PixPat>();
    if (!pattern) return nullptr;
    PixPat& made = **pattern;
    made.patMap = NewPixMap();
    made.patData = NewHandle(16), made.patXData = NewHandle(16), made.patXMap = NewHandle(16);
    made.pat1Data = *toolboxGlobals.gray;
    if (current.port) made.patForeColor = current.port->rgbFgColor;
    if (made.patMap && made.patData && made.patXData && made.patXMap) return pattern;
    DisposePixPat(pattern);
    return nullptr;
}

PixPatHandle GetPixPat(int16_t id) {
    const Handle resource = GetResource('ppat', id);
    if (!resource || !*resource) return nullptr;
    StoredRecord stored(resource);
    const int16_t type = stored.Read<int16_t>();
    const int32_t mapOffset = stored.Read<int32_t>(), dataOffset = stored.Read<int32_t>();
    stored.Read<int32_t>(), stored.Read<int16_t>(), stored.Read<int32_t>();
    const Pattern plain = stored.Read<Pattern>();
    stored.GoTo(size_t(mapOffset));
    PixMap map;
    const int32_t tableOffset = ReadPixMap(stored, map);
    stored.GoTo(size_t(dataOffset));
    const Handle data = ReadBytes(stored, BytesOf(map));
    stored.GoTo(size_t(tableOffset));
    const CTabHandle table = map.pixelSize <= 8 ? ReadColorTable(stored) : nullptr;
    const PixPatHandle pattern = stored.IsSound() ? NewPixPat() : nullptr;
    if (!pattern) {
        DisposeHandle(data), DisposeHandle(AsHandle(table));
        return nullptr;
    }
    PixPat& made = **pattern;
    made.patType = type, made.pat1Data = plain;
    DisposeHandle(std::exchange(made.patData, data));
    map.pmTable = table ? table : (*made.patMap)->pmTable;
    if (table) DisposeHandle(AsHandle((*made.patMap)->pmTable));
    **made.patMap = map;
    return pattern;
}

void DisposePixPat(PixPatHandle pattern) {
    if (!HasRecord(pattern)) return;
    PixPat& record = **pattern;
    host::DeleteObject(record.patBrush);
    for (const Handle data : {record.patData, record.patXData, record.patXMap}) DisposeHandle(data);
    DisposePixMap(record.patMap);
    if (current.record) {
        for (PixPatHandle* own :
             {&current.record->ownPnPixPat, &current.record->ownBkPixPat, &current.record->ownFillPixPat}) {
            if (*own == pattern) *own = nullptr;
        }
    }
    DisposeHandle(AsHandle(pattern));
}

// ---- Colour tables -------------------------------------------------------------------------------------------------

CTabHandle NewColorTable(int entries) {
    const CTabHandle table = NewRecord<ColorTable>(ColorTableBytes(entries));
    if (!table) return nullptr;
    (*table)->ctSize = int16_t(entries - 1);
    for (int i = 0; i < entries; ++i) (*table)->ctTable[i] = {int16_t(i), {}};
    return table;
}

CTabHandle CopyColorTable(CTabHandle table) {
    Handle copy = AsHandle(table);
    return copy && HandToHand(&copy) == noErr ? reinterpret_cast<CTabHandle>(copy) : nullptr;
}

CTabHandle GetCTable(int16_t id) {
    constexpr int16_t kScreenTable = -8;
    CTabHandle table = nullptr;
    if (const Handle resource = GetResource('clut', id); resource && *resource) {
        StoredRecord stored(resource);
        table = ReadColorTable(stored);
    }
    if (!table) {
        const std::vector<uint32_t> colours = StandardColours(id == kScreenTable ? 8 : id);
        if (colours.empty()) return nullptr;
        table = NewColorTable(int(colours.size()));
        if (!table) return nullptr;
        for (size_t i = 0; i < colours.size(); ++i) (*table)->ctTable[i].rgb = ColourOfPixel(colours[i]);
    }
    (*table)->ctSeed = id;
    return table;
}

void DisposeCTable(CTabHandle table) {
    DisposeHandle(AsHandle(table));
}

// ---- Icons and cursors ---------------------------------------------------------------------------------------------

CIconHandle GetCIcon(int16_t id) {
    const Handle resource = GetResource('cicn', id);
    if (!resource || !*resource) return nullptr;
    StoredRecord stored(resource);
    CIcon icon;
    ReadPixMap(stored, icon.iconPMap);
    ReadBitMap(stored, icon.iconMask), ReadBitMap(stored, icon.iconBMap);
    stored.Read<int32_t>();

    const int64_t maskBytes = BytesOf(icon.iconMask), imageBytes = BytesOf(icon.iconBMap);
    const uint8_t* rows = stored.Take(size_t(maskBytes + imageBytes));
    icon.iconPMap.pmTable = rows ? ReadColorTable(stored) : nullptr;
    icon.iconData = rows ? ReadBytes(stored, BytesOf(icon.iconPMap)) : nullptr;
    const CIconHandle result =
        stored.IsSound() ? NewRecord<CIcon>(Size(int64_t(sizeof(CIcon)) + maskBytes + imageBytes)) : nullptr;
    if (!result) {
        DisposeHandle(AsHandle(icon.iconPMap.pmTable)), DisposeHandle(icon.iconData);
        return nullptr;
    }
    Ptr place = reinterpret_cast<Ptr>(*result) + sizeof(CIcon);
    std::memcpy(place, rows, size_t(maskBytes + imageBytes));
    icon.iconMask.baseAddr = place, icon.iconBMap.baseAddr = place + maskBytes;
    icon.iconPMap.baseAddr = *icon.iconData;
    **result = icon;
    return result;
}

void DisposeCIcon(CIconHandle icon) {
    if (!HasRecord(icon)) return;
    DisposeHandle((*icon)->iconData);
    DisposeHandle(AsHandle((*icon)->iconPMap.pmTable));
    DisposeHandle(AsHandle(icon));
}

CCrsrHandle GetCCursor(int16_t id) {
    const Handle resource = GetResource('crsr', id);
    if (!resource || !*resource) return nullptr;
    // Only the one-bit image is ever shown. It stands as in a plain cursor, whose hot spot was converted on loading.
    constexpr size_t kOneBitImage = 20;
    if (size_t(GetHandleSize(resource)) < kOneBitImage + sizeof(Cursor)) return nullptr;
    Cursor image;
    std::memcpy(&image, *resource + kOneBitImage, sizeof image);
    const CCrsrHandle result = NewRecord<CCrsr>();
    if (!result) return nullptr;
    std::copy(std::begin(image.data), std::end(image.data), (*result)->crsr1Data);
    std::copy(std::begin(image.mask), std::end(image.mask), (*result)->crsrMask);
    (*result)->crsrHotSpot = {int16_t(image.hotSpot.v & 0xFF), int16_t(image.hotSpot.h & 0xFF)};
    return result;
}

void DisposeCCursor(CCrsrHandle cursor) {
    if (!HasRecord(cursor)) return;
    DisposePixMap((*cursor)->crsrMap);
    for (const Handle data : {(*cursor)->crsrData, (*cursor)->crsrXData, (*cursor)->crsrXHandle}) DisposeHandle(data);
    DisposeHandle(AsHandle(cursor));
}

// ---- Devices -------------------------------------------------------------------------------------------------------

GDHandle GetDeviceList() {
    return *toolboxGlobals.DeviceList;
}
GDHandle GetMainDevice() {
    return *toolboxGlobals.MainDevice;
}
GDHandle GetGDevice() {
    return *toolboxGlobals.TheGDevice;
}
GDHandle GetNextDevice(GDHandle device) {
    return (*device)->gdNextGD;
}
GDHandle GetMaxDevice(const Rect*) {
    return GetMainDevice();
}
GDHandle SetGDevice(GDHandle device) {
    return *toolboxGlobals.TheGDevice = device;
}

CTabHandle MainDeviceColors() {
    const GDHandle device = GetGDevice();
    return HasRecord(device) && HasRecord((*device)->gdPMap) ? (*(*device)->gdPMap)->pmTable : nullptr;
}

GDHandle NewGDevice(int16_t refNum, int32_t mode) {
    const GDHandle device = NewRecord<GDevice>();
    if (!device) return nullptr;
    if (!GetDeviceList()) {
        *toolboxGlobals.DeviceList = *toolboxGlobals.MainDevice = *toolboxGlobals.TheGDevice = device;
    } else {
        (*device)->gdNextGD = GetDeviceList();
    }
    InitGDevice(refNum, mode, device);
    if (refNum < 0) {
        (*device)->gdReserved = host::CreateCompatibleDC(nullptr);
        const host::HBITMAP bitmap = host::CreateCompatibleBitmap(nullptr, 16, 16);
        host::SelectObject((*device)->gdReserved, bitmap);
        host::DeleteObject(bitmap);  // goes with the context
    }
    return device;
}

static void DisposeProcedures(GDevice& device) {
    for (DeviceProcNode** GDevice::*list : {&GDevice::gdSearchProc, &GDevice::gdCompProc}) {
        while (DeviceProcNode** node = device.*list) device.*list = (*node)->next, DisposeHandle(AsHandle(node));
    }
}

void InitGDevice(int16_t refNum, int32_t mode, GDHandle device) {
    GDevice& record = **device;
    record.gdRefNum = refNum, record.gdMode = mode;
    record.gdID = record.gdType = 0, record.gdRefCon = 0;
    DisposeProcedures(record);
    record.gdFlags = int16_t(display.depth == 1 ? 0xA800 : 0xA801);
    DisposePixMap(record.gdPMap);
    record.gdPMap = NewPixMap();
    if (!record.gdPMap) return;
    PixMap& pixels = **record.gdPMap;
    if (const CTabHandle colours = GetCTable(-8)) DisposeCTable(std::exchange(pixels.pmTable, colours));
    (*pixels.pmTable)->ctFlags |= int16_t(0x8000);
    record.gdResPref = 3;
    if (!record.gdITable) record.gdITable = NewRecord<ITab>();
    MakeITable(pixels.pmTable, record.gdITable, record.gdResPref);
    record.gdType = pixels.pixelSize > 8 ? 2 : display.paletteSize ? 0 : 1;
    record.gdRect = pixels.bounds;
}

void DisposeGDevice(GDHandle device) {
    if (!HasRecord(device)) return;
    GDevice& record = **device;
    for (GDHandle* link = toolboxGlobals.DeviceList; *link; link = &(**link)->gdNextGD) {
        if (*link != device) continue;
        *link = record.gdNextGD;
        break;
    }
    if (record.gdRefNum < 0 && record.gdReserved) {
        FreeRecordOfDC(record.gdReserved);
        host::DeleteDC(record.gdReserved);
    }
    DisposeProcedures(record);
    DisposePixMap(record.gdPMap);
    for (const Handle data : {AsHandle(record.gdITable), record.gdCCXData, record.gdCCXMask}) DisposeHandle(data);
    for (GDHandle* global : {toolboxGlobals.MainDevice, toolboxGlobals.TheGDevice}) {
        if (*global == device) *global = nullptr;
    }
    DisposeHandle(AsHandle(device));
}

void MSH_GetAppWinRect(Rect* r) {
    host::RECT client = {};
    host::POINT origin;
    host::GetClientRect(session.frameWindow, &client);
    host::ClientToScreen(session.frameWindow, &origin);
    *r = ToRect({client.left + origin.x, client.top + origin.y, client.right + origin.x, client.bottom + origin.y});
}

// ---- Small calls ---------------------------------------------------------------------------------------------------

void SaveFore(ColorSpec* colour) {
    *colour = {0, current.port->rgbFgColor};
}
void SaveBack(ColorSpec* colour) {
    *colour = {0, current.port->rgbBkColor};
}
void RestoreFore(const ColorSpec* colour) {
    RGBForeColor(&colour->rgb);
}
void RestoreBack(const ColorSpec* colour) {
    RGBBackColor(&colour->rgb);
}

Boolean GetGray(GDHandle, const RGBColor*, RGBColor* colour) {
    *colour = {0x7777, 0x7777, 0x7777};
    return true;
}

OSErr SetDepth(GDHandle, int16_t, int16_t, int16_t) {
    return noErr;
}
int16_t HasDepth(GDHandle, int16_t, int16_t, int16_t) {
    return 0;
}
Handle GetMCInfo() {
    return nullptr;
}
Handle GetMCEntry(int16_t, int16_t) {
    return nullptr;
}
