#include "macshim/quickdraw/operands.h"

#include "macshim/quickdraw/colour_records.h"
#include "macshim/quickdraw/port_records.h"
#include "macshim/quickdraw/records.h"
#include "macshim/quickdraw/rectangles.h"

namespace {

// The two top bits of rowBytes stand for the version of a colour port: its portBits hold the handle of its PixMap.
const BitMap& BehindPort(const BitMap& bits) {
    const bool isPortVersion = (uint16_t(bits.rowBytes) & 0xC000) == 0xC000;
    if (!isPortVersion) return bits;
    const auto pixels = reinterpret_cast<PixMapHandle>(bits.baseAddr);
    return HasRecord(pixels) ? **pixels : bits;
}

host::PixelBlock DIBPixels(const PixMap& map) {
    const auto* info = reinterpret_cast<const host::BITMAPINFO*>(*map.pmDIBHeader);
    const host::BITMAPINFOHEADER& header = info->bmiHeader;
    const int height = std::abs(header.biHeight);
    const ptrdiff_t rowBytes = (ptrdiff_t(header.biWidth) * header.biBitCount + 31) / 32 * 4;
    const bool bottomUp = header.biHeight > 0;
    host::PixelBlock block = {map.pmDIBBits + (bottomUp ? (height - 1) * rowBytes : 0), bottomUp ? -rowBytes : rowBytes,
                              header.biWidth, height, header.biBitCount};
    if (header.biBitCount > 8) return block;
    const auto* table = reinterpret_cast<const uint8_t*>(info) + header.biSize;
    const int listed = header.biClrUsed ? int(header.biClrUsed) : 1 << header.biBitCount;
    for (int i = 0; i < listed; ++i, table += 4) {
        block.colours.push_back(table[0] | table[1] << 8 | table[2] << 16);
    }
    return block;
}

}  // namespace

uint32_t PixelOf(const RGBColor& colour) {
    return uint32_t(colour.red >> 8) << 16 | (colour.green & 0xFF00) | colour.blue >> 8;
}

RGBColor ColourOfPixel(uint32_t pixel) {
    const auto widened = [](uint32_t component) { return uint16_t((component & 255) * 257); };
    return {widened(pixel >> 16), widened(pixel >> 8), widened(pixel)};
}

std::vector<uint32_t> ColoursOf(CTabHandle table, int depth) {
    if (depth > 8) return {};
    std::vector<uint32_t> colours(size_t(1) << depth);
    if (!HasRecord(table)) table = depth == 1 ? BlackAndWhiteTable() : MainDeviceColors();
    if (!HasRecord(table)) return colours;
    const int entries = std::min((*table)->ctSize + 1, int(colours.size()));
    for (int i = 0; i < entries; ++i) colours[size_t(i)] = PixelOf((*table)->ctTable[i].rgb);
    return colours;
}

namespace {
CTabHandle blackAndWhite = nullptr;
}

CTabHandle BlackAndWhiteTable() {
    if (!blackAndWhite) blackAndWhite = GetCTable(1);
    return blackAndWhite;
}

void FreeBlackAndWhiteTable() {
    DisposeCTable(std::exchange(blackAndWhite, nullptr));
}

namespace {

// The open port that a base address names; the current one for the screen and for anything else.
PortRecord* RecordNamedBy(const BitMap& bits) {
    const uintptr_t base = uintptr_t(bits.baseAddr);
    PortRecord* record = base & kPortRecordBase ? PortRecordTable[base & (kPortRecords - 1)] : nullptr;
    return record && record->dc ? record : current.record;
}

}  // namespace

PixelOperand::PixelOperand(const BitMap& given) {
    const BitMap& bits = BehindPort(given);
    const GrafPort* port = current.port;
    const bool isCurrentPort =
        port &&
        (&bits == &port->portBits || (IsColorPort(port) && HasRecord(port->portPixMap) && &bits == *port->portPixMap));
    if (IsPixMap(&bits)) {
        map = static_cast<const PixMap*>(&bits);
    } else {
        static_cast<BitMap&>(described) = bits;
        described.rowBytes |= int16_t(0x8000);
        described.pmTable = BlackAndWhiteTable();
        described.pmExtFlags = pmRowsAtBase;
        map = &described;
    }

    // Pixels of foreign records may lie anywhere; only the library's own know of the host.
    const bool isOurs = map->pmVersion == kLibraryPixMap;
    if (isCurrentPort && current.dc) {
        kind = isOurs && map->pmBitmap ? OperandKind::Bitmap : OperandKind::Device;
        device = current.dc, record = current.record;
        return;
    }
    if (isOurs && map->pmBitmap && host::GetBitmapPixels(map->pmBitmap, &pixels)) {
        kind = OperandKind::Bitmap;
    } else if (isOurs && (map->pmExtFlags & pmHasDIB) && map->pmDIBHeader && map->pmDIBBits) {
        kind = OperandKind::DIB;
        pixels = DIBPixels(*map);
    } else if (IsInMemory(*map)) {
        const int depth = map->pixelSize, rowBytes = RowBytesOf(*map);
        const int width = std::min(Width(map->bounds), rowBytes * 8 / std::max(depth, 1));
        if (width > 0 && Height(map->bounds) > 0) {
            pixels = {map->baseAddr, rowBytes, width, Height(map->bounds), depth, ColoursOf(map->pmTable, depth)};
        }
    } else {
        kind = OperandKind::Device;
        record = RecordNamedBy(*map);
        device = record ? record->dc : nullptr;
    }
}

ContextOf::ContextOf(const PixelOperand& operand)
    : dc(operand.device ? operand.device : host::CreatePixelDC(operand.pixels)), owned(!operand.device) {
    if (owned) host::SetWindowOrgEx(dc, operand.map->bounds.left, operand.map->bounds.top);
}

ContextOf::~ContextOf() {
    if (owned) host::DeleteDC(dc);
}
