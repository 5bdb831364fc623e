#include "macshim/quickdraw/colour_records.h"
#include "macshim/quickdraw/colour_state.h"
#include "macshim/quickdraw/copy_bits.h"
#include "macshim/quickdraw/dib_pictures.h"
#include "macshim/quickdraw/operands.h"
#include "macshim/quickdraw/pack_bits.h"
#include "macshim/quickdraw/patterns.h"
#include "macshim/quickdraw/picture_playback.h"
#include "macshim/quickdraw/pixel_pipeline.h"
#include "macshim/quickdraw/port_records.h"
#include "macshim/quickdraw/records.h"
#include "macshim/quickdraw/rectangles.h"
#include "platform/jpeg.h"

namespace picture {
namespace {

constexpr int kShortestPacked = 8;      // shorter rows are stored as they are
constexpr int kLongestByteCount = 250;  // longer rows have a word for their packed size

enum PackType : int16_t { kDefaultPacking, kNotPacked, kWithoutPadByte, kPackedWords, kPackedPlanes };

// How an image lies in a picture.
struct StoredImage {
    BitMap bits;
    PixMap map;  // of the larger form
    bool isPixMap = false;
    std::vector<uint32_t> colours;

    int Width() const { return ::Width(bits.bounds); }
    int Height() const { return ::Height(bits.bounds); }
    int Depth() const { return isPixMap ? map.pixelSize : 1; }
    int RowBytes() const { return RowBytesOf(bits); }
    int PackType() const { return Depth() > 8 ? map.packType : int16_t(kDefaultPacking); }  // of colours, not indices
    int PlaneBytes() const { return RowBytes() / 4; }
    bool IsSound() const {
        const int depth = Depth();
        const bool known = depth == 1 || depth == 2 || depth == 4 || depth == 8 || depth == 16 || depth == 32;
        return known && (depth > 8 || !colours.empty()) && Width() > 0 && Height() > 0 &&
               RowBytes() * 8 >= Width() * depth;
    }
};

// ---- Reading -------------------------------------------------------------------------------------------------------

void Draw(const BitMap& image, const Rect& from, const Rect& to, int16_t mode) {
    const QDProcsPtr procs = current.port->grafProcs;
    (procs && procs->bitsProc ? procs->bitsProc : StdBits)(&image, &from, &to, mode, nullptr);
}

StoredImage ReadImageHeader(Reader& reader, bool isDirect) {
    StoredImage image;
    if (isDirect) reader.Long();
    image.bits.rowBytes = reader.Short(), image.bits.bounds = reader.ReadRect();
    image.isPixMap = IsPixMap(&image.bits);
    if (!image.isPixMap) {
        image.colours = {0xFFFFFF, 0x000000};
        return image;
    }
    PixMap& map = image.map;
    static_cast<BitMap&>(map) = image.bits;
    reader.Word();
    map.packType = reader.Short(), map.packSize = reader.Long();
    map.hRes = reader.Long(), map.vRes = reader.Long();
    map.pixelType = reader.Short(), map.pixelSize = reader.Short();
    map.cmpCount = reader.Short(), map.cmpSize = reader.Short();
    map.planeBytes = reader.Long(), reader.Long(), reader.Long();
    if (isDirect || map.pixelSize > 8) return image;

    reader.Long(), reader.Word();
    const int entries = reader.Word() + 1;
    image.colours.assign(256, 0);
    image.colours[0] = 0xFFFFFF;
    for (int i = 0; i < entries && !reader.IsAtEnd(); ++i) {
        reader.Word();
        const RGBColor colour = reader.ReadColor();
        if (i < 256) image.colours[size_t(i)] = PixelOf(colour);
    }
    return image;
}

// One stored row as plain bytes; planes stay apart.
bool ReadRow(Reader& reader, const StoredImage& image, bool isPacked, std::vector<uint8_t>& row) {
    const int rowBytes = image.RowBytes(), packing = image.PackType();
    const bool isPlain = !isPacked || rowBytes < kShortestPacked || packing == kNotPacked || packing == kWithoutPadByte;
    const int stored = image.Depth() == 32 && packing == kWithoutPadByte ? rowBytes / 4 * 3
                       : image.Depth() == 32 && !isPlain                 ? image.PlaneBytes() * image.map.cmpCount
                                                                         : rowBytes;
    row.assign(size_t(std::max(stored, 0)), 0);
    if (isPlain) {
        return reader.Read(row.data(), row.size());
    }
    const size_t count = rowBytes > kLongestByteCount ? reader.Word() : reader.Byte();
    std::vector<uint8_t> packed(count);
    if (!reader.Read(packed.data(), count)) return false;
    UnpackRow(packed, row, packing == kPackedWords && image.Depth() == 16 ? 2 : 1);
    return true;
}

// Pixels 0xAARRGGBB out of a row; images without a fourth plane have alpha 0.
void DecodeRow(const StoredImage& image, const std::vector<uint8_t>& row, uint32_t* pixels) {
    const int width = image.Width(), depth = image.Depth();
    for (int x = 0; x < width; ++x) {
        if (depth <= 8) {
            const int bit = x * depth, value = row[size_t(bit / 8)] >> (8 - depth - bit % 8) & ((1 << depth) - 1);
            pixels[x] = image.colours[size_t(value)];
        } else if (depth == 16) {
            const int value = row[size_t(2 * x)] << 8 | row[size_t(2 * x + 1)];
            const auto widened = [](int c) { return uint32_t(c * 33 >> 2); };
            pixels[x] = widened(value >> 10 & 31) << 16 | widened(value >> 5 & 31) << 8 | widened(value & 31);
        } else {
            const int packing = image.map.packType, planes = image.map.cmpCount;
            const auto component = [&](int c) -> uint32_t {  // -1 alpha, 0 red, 1 green, 2 blue
                const int place = packing == kNotPacked        ? 4 * x + 1 + c
                                  : packing == kWithoutPadByte ? 3 * x + c
                                                               : (planes - 3 + c) * image.PlaneBytes() + x;
                return place >= 0 && size_t(place) < row.size() ? row[size_t(place)] : 0;
            };
            const bool hasAlpha = packing != kWithoutPadByte && planes == 4;
            pixels[x] = component(0) << 16 | component(1) << 8 | component(2) | (hasAlpha ? component(-1) << 24 : 0);
        }
    }
}

void DrawPixels(const std::vector<uint32_t>& pixels, const Rect& bounds, const Rect& from, const Rect& to,
                int16_t mode) {
    PixMap map;
    SetPixelFormat(map, 32);
    const int width = Width(bounds);
    constexpr int kWidestRow = kRowBytesMask / 4;  // what rowBytes can say
    map.baseAddr = reinterpret_cast<Ptr>(const_cast<uint32_t*>(pixels.data()));
    map.rowBytes = int16_t((width * 4 & kRowBytesMask) | 0x8000);
    map.bounds = bounds;
    // Rows too long for the field that tells their length go by way of a bitmap.
    host::HBITMAP bitmap = nullptr;
    if (width > kWidestRow) {
        map.pmBitmap = bitmap = host::CreateCompatibleBitmap(nullptr, width, Height(bounds));
        map.pmVersion = kLibraryPixMap;
        host::SetBitmapBits(bitmap, host::DWORD(pixels.size() * 4), pixels.data());
    }
    Draw(map, from, to, mode);
    host::DeleteObject(bitmap);
}

// Grows with what is there: a damaged picture cannot ask for more memory than it has data for.
std::vector<uint8_t> ReadBlock(Reader& reader, size_t size) {
    constexpr size_t kPiece = 0xFFFF;
    std::vector<uint8_t> block;
    for (size_t done = 0; done < size && !reader.IsAtEnd(); done = block.size()) {
        block.resize(done + std::min(size - done, kPiece));
        reader.Read(&block[done], block.size() - done);
    }
    return block;
}

}  // namespace

// A JPEG picture behind the description of its place. Others and damaged ones are passed over.
Rect PlayCompressedImage(Reader& reader, const Frame& frame) {
    constexpr size_t kMatrix = 2, kMatteSize = 38, kSource = 52, kMaskSize = 64, kHead = 68, kCodec = 4;
    const std::vector<uint8_t> data = ReadBlock(reader, size_t(std::max(reader.Long(), 0)));
    const auto number = [&](size_t at) {
        return at + 4 > data.size() ? 0u
                                    : uint32_t(data[at] << 24 | data[at + 1] << 16 | data[at + 2] << 8 | data[at + 3]);
    };
    const size_t matte = number(kMatteSize) ? number(kMatteSize) + number(kHead) : 0;
    const size_t description = kHead + matte + number(kMaskSize), jpeg = description + number(description);
    if (number(description + kCodec) != 'jpeg' || jpeg <= description || jpeg >= data.size()) return {};

    Rect bounds;
    std::vector<uint32_t> pixels;
    const auto place = [&](const host::JpegInfo& info) -> host::JpegRows {
        if (int64_t{info.width} * info.height > int64_t{1} << 28 || std::max(info.width, info.height) > 32767)
            return {};
        bounds = {0, 0, int16_t(info.height), int16_t(info.width)};
        pixels.resize(size_t(info.width) * size_t(info.height));
        return {pixels.data(), info.width};
    };
    const auto bytes = std::span(data).subspan(jpeg);
    if (!host::DecodeJpeg(bytes, place, host::JpegTurn::AsStored) || pixels.empty()) return {};

    const auto edge = [&](size_t source, size_t scale, size_t offset) {
        const double value = double(int16_t(number(source) >> 16)) * int32_t(number(kMatrix + scale));
        return int16_t(std::clamp((value + int32_t(number(kMatrix + offset))) / 65536, -32767.0, 32767.0));
    };
    const Rect to = frame.Map(
        Rect{edge(kSource, 16, 28), edge(kSource + 2, 0, 24), edge(kSource + 4, 16, 28), edge(kSource + 6, 0, 24)});
    DrawPixels(pixels, bounds, bounds, to, srcCopy);
    return to;
}

void PlayPixels(Reader& reader, const Frame& frame, int opcode, const Rect& shown) {
    const bool isDirect = opcode == kDirectBitsRect || opcode == kDirectBitsRgn;
    const bool isPacked = opcode != kBitsRect && opcode != kBitsRgn, hasRegion = opcode & 1;
    StoredImage image = ReadImageHeader(reader, isDirect);
    const Rect from = reader.ReadRect(), to = frame.Map(reader.ReadRect());
    int16_t mode = reader.Short();
    if (mode == ditherCopy && IsColorPort(current.port) && current.record->depth > 8) mode = srcCopy;
    if (hasRegion) reader.Skip(size_t(std::max(reader.Word() - 2, 0)));
    if (!image.IsSound() || reader.IsAtEnd()) return;
    Rect common;
    const bool isStandIn = SectRect(&to, &shown, &common) && common == shown;

    // Rows are kept as they come: a damaged picture cannot ask for more memory than it has data for.
    const size_t width = size_t(image.Width());
    std::vector<uint8_t> row;
    int rows = 0;
    Rect& bounds = image.bits.bounds;
    if (!image.isPixMap) {  // drawn in the colours of the port
        std::vector<uint8_t> bits;
        for (; rows < image.Height() && ReadRow(reader, image, isPacked, row); ++rows)
            bits.insert(bits.end(), row.begin(), row.end());
        bounds.bottom = int16_t(bounds.top + rows);
        image.bits.baseAddr = reinterpret_cast<Ptr>(bits.data());
        if (rows && !isStandIn) Draw(image.bits, from, to, mode);
        return;
    }
    std::vector<uint32_t> pixels;
    while (rows < image.Height() && ReadRow(reader, image, isPacked, row)) {
        pixels.resize(pixels.size() + width);
        DecodeRow(image, row, &pixels[pixels.size() - width]);
        ++rows;
    }
    bounds.bottom = int16_t(bounds.top + rows);
    if (rows && !isStandIn) DrawPixels(pixels, bounds, from, to, mode);
}

PixPatHandle ReadPixelPattern(Reader& reader) {
    constexpr int16_t kFullColour = 1;
    const int16_t type = reader.Short();
    const Pattern plain = reader.ReadPattern();
    const PixPatHandle pattern = NewPixPat();
    if (!pattern) return nullptr;
    (*pattern)->pat1Data = plain;
    if (type != kFullColour) {
        const RGBColor colour = reader.ReadColor();
        MakeRGBPat(pattern, &colour);
        return pattern;
    }
    const StoredImage image = ReadImageHeader(reader, false);
    std::vector<uint32_t> pixels;
    std::vector<uint8_t> row;
    for (int y = 0; image.IsSound() && y < image.Height() && ReadRow(reader, image, true, row); ++y) {
        pixels.resize(pixels.size() + size_t(image.Width()));
        DecodeRow(image, row, &pixels[pixels.size() - size_t(image.Width())]);
    }
    if (pixels.empty() || pixels.size() != size_t(image.Width()) * size_t(image.Height())) {
        DisposePixPat(pattern);
        return nullptr;
    }
    PixPat& made = **pattern;
    PixMap& map = **made.patMap;
    SetPixelFormat(map, 32);
    map.bounds = {0, 0, int16_t(image.Height()), int16_t(image.Width())};
    map.rowBytes = int16_t((image.Width() * 4 & kRowBytesMask) | 0x8000);
    PtrToXHand(pixels.data(), made.patData, Size(pixels.size() * 4));
    made.patType = kFullColour;
    return pattern;
}

// ---- Writing -------------------------------------------------------------------------------------------------------

namespace {

void WriteRow(OpcodeWriter& opcode, const std::vector<uint8_t>& row, int rowBytes, size_t unit) {
    if (rowBytes < kShortestPacked) {
        opcode.Bytes(row.data(), row.size());
        return;
    }
    const std::vector<uint8_t> packed = PackRow(row, unit);
    if (rowBytes > kLongestByteCount) {
        opcode << uint16_t(packed.size());
    } else {
        opcode << uint8_t(packed.size());
    }
    opcode.Bytes(packed.data(), packed.size());
}

void WriteColorTable(OpcodeWriter& opcode, const std::vector<uint32_t>& colours) {
    opcode << GetCTSeed() << int16_t(0) << int16_t(colours.size() - 1);
    for (size_t i = 0; i < colours.size(); ++i) opcode << int16_t(i) << ColourOfPixel(colours[i]);
}

}  // namespace

// Side by side: rows may only be so long.
static void RecordColumns(const PixelOperand& source, const Rect& from, const Rect& to, int16_t mode, int widest) {
    const auto place = [&](int x) { return int16_t(to.left + int64_t{x} * Width(to) / Width(from)); };
    for (int left = 0; left < Width(from); left += widest) {
        const int right = std::min(left + widest, Width(from));
        RecordPixels(source, {from.top, int16_t(from.left + left), from.bottom, int16_t(from.left + right)},
                     {to.top, place(left), to.bottom, place(right)}, mode);
    }
}

void RecordPixels(const PixelOperand& source, const Rect& from, const Rect& to, int16_t mode) {
    if (EmptyRect(&from) || !source.CanBeRead()) return;
    const auto scrap = reinterpret_cast<PicHandle>(current.port->picSave);
    if (IsDIBPicture(scrap)) return CopyIntoDIBPicture(scrap, source, from, to);
    if (!IsRecording() || current.port->rgnSave) return;

    // The part that is asked for, at its own depth; devices and bitmaps give 32-bit pixels.
    const int sourceDepth = source.device ? 32 : source.pixels.depth, depth = sourceDepth == 24 ? 32 : sourceDepth;
    const int width = Width(from), height = Height(from), rowBytes = ToolboxRowBytes(width, depth);
    if (const int widest = kRowBytesMask / 4 * 32 / depth; width > widest)
        return RecordColumns(source, from, to, mode, widest);
    std::vector<uint8_t> rows(size_t(rowBytes) * size_t(height), depth == 32 ? 0xFF : 0);
    const host::PixelBlock part = {rows.data(), rowBytes, width, height, depth, source.pixels.colours};
    if (source.device || depth == 32) {
        const ContextOf in(source);
        const host::HDC out = host::CreatePixelDC(part);
        const host::RECT f = source.record ? MapRectForPort(source.record, ToRECT(from)) : ToRECT(from);
        host::StretchBlt(out, 0, 0, width, height, in.dc, f.left, f.top, f.right - f.left, f.bottom - f.top,
                         host::SRCCOPY);
        host::DeleteDC(out);
    } else {
        const Rect& bounds = source.map->bounds;
        RunPixelPipeline({.source = source.pixels,
                          .destination = part,
                          .from = {from.left - bounds.left, from.top - bounds.top, from.right - bounds.left,
                                   from.bottom - bounds.top},
                          .to = {0, 0, width, height},
                          .sameValues = true});
    }

    const bool isPlain = depth == 1, isDirect = depth > 8;
    OpcodeWriter opcode(isDirect ? kDirectBitsRect : isPlain && rowBytes < kShortestPacked ? kBitsRect : kPackBitsRect);
    const Rect bounds = {0, 0, int16_t(height), int16_t(width)};
    if (isDirect) opcode << int32_t(0xFF);
    if (isPlain) {
        opcode << int16_t(rowBytes) << bounds;
    } else {
        PixMap map;
        SetPixelFormat(map, depth);
        const int16_t packing = depth == 32 ? kPackedPlanes : depth == 16 ? kPackedWords : kDefaultPacking;
        opcode << int16_t(rowBytes | 0x8000) << bounds << int16_t(0) << packing << int32_t(0) << map.hRes << map.vRes
               << map.pixelType << map.pixelSize << map.cmpCount << map.cmpSize << int32_t(0) << int32_t(0)
               << int32_t(0);
        if (!isDirect) WriteColorTable(opcode, part.colours);
    }
    opcode << bounds << to << mode;
    std::vector<uint8_t> row;
    for (int y = 0; y < height; ++y) {
        const uint8_t* pixels = &rows[size_t(y) * size_t(rowBytes)];
        row.assign(pixels, pixels + rowBytes);
        if (depth == 16) {
            for (int x = 0; x < width; ++x) std::swap(row[size_t(2 * x)], row[size_t(2 * x + 1)]);
        }
        if (depth == 32) {
            // The fourth byte, red, green, blue: each component's row by itself.
            for (int plane = 0; plane < 4; ++plane) {
                for (int x = 0; x < width; ++x) row[size_t(plane * width + x)] = pixels[4 * x + 3 - plane];
            }
        }
        WriteRow(opcode, row, rowBytes, depth == 16 ? 2 : 1);
    }
}

}  // namespace picture
