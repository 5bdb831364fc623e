#include "macshim/quickdraw/pixmap_forms.h"

#include "macshim/quickdraw/colour_records.h"
#include "macshim/quickdraw/colour_state.h"
#include "macshim/quickdraw/operands.h"
#include "macshim/quickdraw/pixel_pipeline.h"
#include "macshim/quickdraw/records.h"
#include "macshim/quickdraw/rectangles.h"

namespace {

// The host counts the colours of its images from black, the Toolbox from white, unless a DIB says otherwise itself.
bool RunsFromBlack(const std::vector<uint32_t>& colours) {
    return colours.empty() || colours.front() != 0xFFFFFF || colours.back() != 0x000000;
}

size_t DIBHeaderBytes(const host::BITMAPINFOHEADER& header) {
    const uint32_t most = header.biBitCount <= 8 ? 1u << header.biBitCount : 0;
    const uint32_t colours = most && header.biClrUsed ? std::min(header.biClrUsed, most) : most;
    return header.biSize + colours * sizeof(host::RGBQUAD);
}

void DropHostForms(PixMap& map, bool deleteThem) {
    if (map.pmMemoryDC && map.pmSavedObject) host::SelectObject(map.pmMemoryDC, map.pmSavedObject);
    if (deleteThem) host::DeleteObject(map.pmBitmap), DisposeHandle(map.pmDIBHeader);
    map.pmBitmap = nullptr, map.pmSavedObject = nullptr, map.pmDIBHeader = nullptr, map.pmDIBBits = nullptr;
    map.pmExtFlags &= uint16_t(~(pmBitmapSelected | pmHasDIB | pmIndicesReversed | pmFromPackedDIB | pmWinGBacked));
    map.pmExtFlags |= pmRowsAtBase;
}

// Room for the rows of the bounds; an existing block stays when it is large enough.
bool EnsureRows(BitMap& bits, int rowBytes, bool fixedMemory) {
    const Size needed = Size(rowBytes) * Height(bits.bounds);
    const bool hasBlock = IsInMemory(bits);
    if (hasBlock && RowBytesOf(bits) >= rowBytes &&
        GetPtrSize(bits.baseAddr) >= RowBytesOf(bits) * Height(bits.bounds)) {
        return true;
    }
    if (fixedMemory) return false;
    const Ptr block = NewPtr(needed);
    if (!block) return false;
    if (hasBlock) DisposePtr(bits.baseAddr);
    bits.baseAddr = block;
    bits.rowBytes = int16_t(rowBytes | (bits.rowBytes & 0x8000));
    return true;
}

}  // namespace

CTabHandle ColorTableFromPixels(const std::vector<uint32_t>& colours, bool reversed, int entries) {
    const int count = int(colours.size());
    entries = std::max(entries, count);
    const CTabHandle table = colours.empty() ? nullptr : NewColorTable(entries);
    if (!table) return nullptr;
    (*table)->ctSeed = GetCTSeed();
    for (int i = 0; i < entries; ++i) {
        const int place = reversed ? entries - 1 - i : i;
        const uint16_t grey = uint16_t(reversed ? i - 511 : i + 257);
        (*table)->ctTable[i].rgb = place < count ? ColourOfPixel(colours[size_t(place)]) : RGBColor{grey, grey, grey};
    }
    return table;
}

PixMapHandle MSH_NewDDBPixMap(host::HBITMAP bitmap, host::HPALETTE palette) {
    host::BITMAP size;
    if (!host::GetObject(bitmap, sizeof size, &size)) return nullptr;
    const PixMapHandle pixels = NewPixMap();
    if (!pixels) return nullptr;
    PixMap& map = **pixels;
    SetPixelFormat(map, size.bmBitsPixel);
    map.baseAddr = Ptr(kScreenBase);
    map.rowBytes = int16_t(ToolboxRowBytes(size.bmWidth, size.bmBitsPixel) | 0x8000);
    map.bounds = {0, 0, int16_t(size.bmHeight), int16_t(size.bmWidth)};
    map.pmBitmap = bitmap, map.pmExtFlags = pmIndicesReversed;
    const host::UINT entries = host::GetPaletteEntries(palette, 0, 0, nullptr);
    if (entries && map.pixelSize <= 8) {
        std::vector<host::PALETTEENTRY> known(entries);
        host::GetPaletteEntries(palette, 0, entries, known.data());
        std::vector<uint32_t> colours;
        for (const auto& entry : known) colours.push_back(entry.peRed << 16 | entry.peGreen << 8 | entry.peBlue);
        if (const CTabHandle table = ColorTableFromPixels(colours, true))
            DisposeCTable(std::exchange(map.pmTable, table));
    }
    return pixels;
}

PixMapHandle MSH_NewDIBPixMap(const void* packedDIB) {
    if (!packedDIB) return nullptr;
    const auto* info = static_cast<const host::BITMAPINFO*>(packedDIB);
    const host::BITMAPINFOHEADER& header = info->bmiHeader;
    if (header.biCompression != host::BI_RGB) return nullptr;
    // What the host cannot make a context of, it cannot read either.
    const host::HDC probe = host::CreateDCA("DIB", nullptr, nullptr, packedDIB);
    if (!probe) return nullptr;
    host::DeleteDC(probe);

    const int width = header.biWidth, height = std::abs(header.biHeight), depth = header.biBitCount;
    if (width > INT16_MAX || height > INT16_MAX) return nullptr;
    const size_t headerBytes = DIBHeaderBytes(header), rowBytes = (size_t(width) * size_t(depth) + 31) / 32 * 4;
    const PixMapHandle pixels = NewPixMap();
    Handle copy = nullptr;
    if (!pixels || PtrToHand(packedDIB, &copy, Size(headerBytes + rowBytes * size_t(height))) != noErr) {
        DisposePixMap(pixels);
        return nullptr;
    }
    PixMap& map = **pixels;
    map.bounds = {0, 0, int16_t(height), int16_t(width)};
    SetPixelFormat(map, depth == 24 ? 32 : depth);
    map.rowBytes = int16_t((ToolboxRowBytes(width, map.pixelSize) & kRowBytesMask) | 0x8000);
    map.pmDIBHeader = copy, map.pmDIBBits = reinterpret_cast<uint8_t*>(*copy) + headerBytes;
    map.pmExtFlags = pmHasDIB | pmFromPackedDIB;
    if (depth <= 8) {
        const PixelOperand operand(map);
        const bool reversed = RunsFromBlack(operand.pixels.colours);
        if (reversed) map.pmExtFlags |= pmIndicesReversed;
        if (const CTabHandle table = ColorTableFromPixels(operand.pixels.colours, reversed, 1 << depth)) {
            DisposeCTable(std::exchange(map.pmTable, table));
        }
    }
    return pixels;
}

host::HBITMAP MSH_CopyBM(host::HBITMAP bitmap) {
    host::PixelBlock block;
    if (!host::GetBitmapPixels(bitmap, &block)) return nullptr;
    const host::HBITMAP copy = host::CreateCompatibleBitmap(nullptr, block.width, block.height);
    if (!copy) return nullptr;
    const host::HDC from = host::CreatePixelDC(block), to = host::CreateCompatibleDC(nullptr);
    host::SelectObject(to, copy);
    host::BitBlt(to, 0, 0, block.width, block.height, from, 0, 0, host::SRCCOPY);
    host::DeleteDC(from), host::DeleteDC(to);
    return copy;
}

host::BITMAPINFO* MSH_GetDIBFromPixMap(PixMapHandle pixels, Ptr* bits) {
    if (!HasRecord(pixels) || (*pixels)->pmVersion != kLibraryPixMap || !(*pixels)->pmDIBHeader) return nullptr;
    if (bits) *bits = reinterpret_cast<Ptr>((*pixels)->pmDIBBits);
    return reinterpret_cast<host::BITMAPINFO*>(*(*pixels)->pmDIBHeader);
}

int32_t MSH_FoldPixMap(PixMap* pixels, const Rect*, uint32_t) {
    if (!pixels || !IsPixMap(pixels)) return 0;
    if (pixels->pmDIBBits && Ptr(pixels->pmDIBBits) == pixels->baseAddr) return 1;
    const int width = Width(pixels->bounds), height = Height(pixels->bounds);
    const int depth = pixels->pixelSize == 1 ? 1 : pixels->pixelSize <= 8 ? 8 : 32;
    if (width <= 0 || height <= 0) return 0;
    const std::vector<uint32_t> colours = ColoursOf(pixels->pmTable, pixels->pixelSize);
    host::BITMAPINFOHEADER header{.biWidth = width, .biHeight = height, .biBitCount = host::WORD(depth)};
    const size_t headerBytes = DIBHeaderBytes(header), rowBytes = (size_t(width) * size_t(depth) + 31) / 32 * 4;
    header.biSizeImage = host::DWORD(rowBytes * size_t(height));
    const Handle dib = NewHandle(Size(headerBytes + header.biSizeImage));
    if (!dib) return 0;
    std::memcpy(*dib, &header, sizeof header);
    for (size_t i = 0; i < colours.size() && depth <= 8; ++i) std::memcpy(*dib + sizeof header + 4 * i, &colours[i], 4);

    {
        const PixelOperand source(*pixels);
        if (source.CanBeRead() && !source.device) {
            const ContextOf from(source);
            const host::HDC to = host::CreateDCA("DIB", nullptr, nullptr, *dib);
            host::BitBlt(to, 0, 0, width, height, from.dc, pixels->bounds.left, pixels->bounds.top, host::SRCCOPY);
            host::DeleteDC(to);
        }
    }
    DisposeHandle(std::exchange(pixels->pmDIBHeader, dib));
    pixels->pmDIBBits = reinterpret_cast<uint8_t*>(*dib) + headerBytes;
    pixels->pmDIBTableSeed = pixels->pmTable ? (*pixels->pmTable)->ctSeed : 0;
    pixels->pmExtFlags = uint16_t((pixels->pmExtFlags & ~pmIndicesReversed) | pmHasDIB);
    return 1;
}

int32_t MSH_UnfoldPixMap(PixMap* source, BitMap* destination, const Rect*, const Rect*, uint16_t options) {
    if (!source || !destination || !IsPixMap(source) || source->pmVersion != kLibraryPixMap) return 0;
    PixelOperand from(*source);
    if (from.kind != OperandKind::Bitmap && from.kind != OperandKind::DIB) return 0;
    if (from.device) {
        // The current port's own picture is read where it lies.
        if (!host::GetBitmapPixels(source->pmBitmap, &from.pixels)) return 0;
    }
    const int width = Width(source->bounds), height = Height(source->bounds), sourceDepth = from.pixels.depth;
    auto* map = IsPixMap(destination) ? static_cast<PixMap*>(destination) : nullptr;

    // Rows come into a record of their own first: source and destination may be the same.
    PixMap result = map ? *map : PixMap{};
    if (!map) static_cast<BitMap&>(result) = *destination;
    bool isPacked = false;  // three bytes a pixel, and nothing between the rows
    if (map && !(options & kUnfoldKeepFormat)) {
        const bool keepsIndices = (options & (kUnfoldOneBit | kUnfoldFourBits | kUnfoldEightBits)) && sourceDepth <= 8;
        SetPixelFormat(result, keepsIndices ? sourceDepth : 32);
        isPacked = !keepsIndices && (options & kUnfoldPacked);
        if (isPacked) result.cmpCount = 3;
        if (keepsIndices) result.pmTable = ColorTableFromPixels(from.pixels.colours, true, 1 << sourceDepth);
    }
    result.bounds = source->bounds;
    const int depth = map ? result.pixelSize : 1;
    if (!EnsureRows(result, ToolboxRowBytes(width, depth), options & kUnfoldFixedMemory)) {
        if (map && map->pmTable != result.pmTable) DisposeCTable(result.pmTable);
        return 0;
    }

    const int rowBytes = isPacked ? 3 * width : RowBytesOf(result);
    result.packType = isPacked ? 2 : 1, result.packSize = rowBytes * height;
    result.hRes = result.vRes = 72 << 16;
    const std::vector<uint32_t> colours = map ? ColoursOf(result.pmTable, depth) : std::vector<uint32_t>{0xFFFFFF, 0};
    const host::PixelBlock rows = {result.baseAddr, rowBytes, width, height, isPacked ? 24 : depth, colours};
    const host::RECT all = {0, 0, width, height};
    RunPixelPipeline(
        {.source = from.pixels, .destination = rows, .from = all, .to = all, .destinationTable = result.pmTable});
    if (options & (kUnfoldDeleteSource | kUnfoldForgetSource)) {
        DropHostForms(*source, options & kUnfoldDeleteSource);
        if (map == source) DropHostForms(result, false);
    }
    if (map) {
        if (map->pmTable != result.pmTable) DisposeCTable(map->pmTable);
        *map = result;
    } else {
        *destination = result;
    }
    return 1;
}
