#include "macshim/quickdraw/fonts.h"

#include <strings.h>

#include "macshim/files/open_files.h"
#include "macshim/quickdraw/font_map.h"
#include "macshim/quickdraw/patterns.h"
#include "macshim/quickdraw/picture_comments.h"
#include "macshim/quickdraw/port_records.h"
#include "macshim/quickdraw/records.h"
#include "macshim/session.h"
#include "macshim/toolbox_globals.h"
#include "macshim/utilities/text_conversion.h"
#include "platform/locale.h"
#include "platform/paths.h"
#include "platform/printers.h"
#include "platform/streams.h"

namespace {

// A size that a face was made for.
struct FaceSize {
    int pixels = 0;             // of the em
    int height = 0, width = 0;  // of its characters
};

// A face of the host and the Macintosh numbers that select it, the primary one first.
struct FontNode {
    std::array<int16_t, 8> numbers;
    std::string name, face;
    uint8_t pitchAndFamily = 0, charSet = 0;
    host::DWORD type = 0;
    std::vector<FaceSize> sizes;  // none: any

    FontNode() { numbers.fill(-1); }
};

struct FontTables {
    std::vector<FontMapEntry> map;
    std::vector<FontNode> faces;  // by name
    int16_t nextNumber = 128;
    host::PrinterKind printer;  // whose faces are among them
} tables;

bool SameName(const std::string& a, const std::string& b) {
    return strcasecmp(a.c_str(), b.c_str()) == 0;
}

std::string FontMapPath() {
    const std::string program = host::ProgramPath();
    const host::PathParts parts = host::SplitPath(program);
    return std::string(parts.drive) + std::string(parts.folder) + "mshfont.map";
}

// The map may stand in the file that also holds the resources. Otherwise it has one of its own; when that is missing,
// it is written, so that users can change it, and an existing one is never touched.
std::vector<FontMapEntry> ReadFontMapFile() {
    if (const auto shared = int16_t(librarySettings[kSettingSharedFile]); shared != -1) {
        const auto start = int32_t(librarySettings[kSettingFontMapStart]);
        std::string text(size_t(std::max<intptr_t>(librarySettings[kSettingFontMapEnd] - start, 0)), 0);
        MSH_FHLSeek(shared, start, 0);
        text.resize(size_t(std::max(MSH_FHRead(shared, text.data(), int32_t(text.size())), 0)));
        const std::vector<FontMapEntry> entries = ParseFontMap(text);
        return entries.empty() ? DefaultFontMap() : entries;
    }
    const std::string path = FontMapPath();
    std::string text;
    if (FILE* file = host::OpenStream(path.c_str(), "rb")) {
        char buffer[4096];
        while (const size_t count = std::fread(buffer, 1, sizeof buffer, file)) text.append(buffer, count);
        std::fclose(file);
    } else if (FILE* created = host::OpenStream(path.c_str(), "wb")) {
        const std::string lines = WriteFontMap(DefaultFontMap());
        std::fwrite(lines.data(), 1, lines.size(), created);
        std::fclose(created);
    }
    std::vector<FontMapEntry> entries = ParseFontMap(text);
    return entries.empty() ? DefaultFontMap() : entries;
}

void AssignNumber(const FontMapEntry& entry) {
    for (const std::string& face : entry.faces) {
        for (FontNode& node : tables.faces) {
            if (!SameName(node.name, face)) continue;
            if (SameName(entry.macName, face)) {
                std::copy_backward(node.numbers.begin(), node.numbers.end() - 1, node.numbers.end());
                node.numbers[0] = entry.number;
                return;
            }
            const auto free = std::find(node.numbers.begin(), node.numbers.end(), int16_t(-1));
            if (free == node.numbers.end()) continue;
            *free = entry.number;
            return;
        }
    }
}

int CollectFace(const host::ENUMLOGFONTA* font, const host::TEXTMETRICA*, host::DWORD type, intptr_t) {
    const std::string name = type & host::TRUETYPE_FONTTYPE ? font->elfFullName : font->elfLogFont.lfFaceName;
    auto place = std::lower_bound(tables.faces.begin(), tables.faces.end(), name, [](const FontNode& node, auto& name) {
        return strcasecmp(node.name.c_str(), name.c_str()) < 0;
    });
    if (place == tables.faces.end() || !SameName(place->name, name)) {
        place = tables.faces.insert(place, FontNode());
        place->name = name, place->face = font->elfLogFont.lfFaceName;
    }
    // Screen and printer may know the same face: outlines are better than pictures of letters.
    if (place->type >= type) return 1;
    place->type = type;
    place->pitchAndFamily = font->elfLogFont.lfPitchAndFamily, place->charSet = font->elfLogFont.lfCharSet;
    return 1;
}

int CollectSize(const host::ENUMLOGFONTA* font, const host::TEXTMETRICA* metrics, host::DWORD, intptr_t node) {
    reinterpret_cast<FontNode*>(node)->sizes.push_back(
        {metrics->tmHeight - metrics->tmInternalLeading, font->elfLogFont.lfHeight, font->elfLogFont.lfWidth});
    return 1;
}

void CollectFaces(host::HDC dc) {
    host::EnumFontFamiliesA(dc, nullptr, CollectFace, 0);
    for (FontNode& node : tables.faces) {
        if (!(node.type & host::TRUETYPE_FONTTYPE) && node.sizes.empty()) {
            host::EnumFontFamiliesA(dc, node.face.c_str(), CollectSize, reinterpret_cast<intptr_t>(&node));
        }
    }
}

void BuildFontList() {
    tables.faces.clear();
    tables.nextNumber = 128;
    CollectFaces(current.dc);
    tables.printer = host::DefaultPrinter();
    if (tables.printer.hasOwnFonts) {
        const host::HDC printer = host::CreatePrinterDC({1, 1}, {0, 0, 1, 1});
        CollectFaces(printer);
        host::DeleteDC(printer);
    }
    for (const FontMapEntry& entry : tables.map) {
        AssignNumber(entry);
        if (entry.number >= tables.nextNumber) tables.nextNumber = int16_t(entry.number + 1);
    }
    for (FontNode& node : tables.faces) {
        if (node.numbers[0] == -1) node.numbers[0] = tables.nextNumber++;
    }
}

const FontNode* FaceOfNumber(int16_t number) {
    LoadFontMap();
    constexpr int16_t kApplicationFont = 1;
    const FontNode* applicationFace = nullptr;
    for (size_t slot = 0; slot < 8; ++slot) {
        for (const FontNode& node : tables.faces) {
            if (node.numbers[slot] == number) return &node;
            if (!applicationFace && node.numbers[slot] == kApplicationFont) applicationFace = &node;
        }
    }
    for (const FontMapEntry& entry : tables.map) {
        if (entry.number != number) continue;
        // One of the family; rather with letters of their own widths.
        const FontNode* best = nullptr;
        for (const FontNode& node : tables.faces) {
            const int pitch = node.pitchAndFamily & 0x0F;
            if ((node.pitchAndFamily & 0xF0) != entry.family || !pitch) continue;
            if (!best || pitch > (best->pitchAndFamily & 0x0F)) best = &node;
        }
        return best;
    }
    return applicationFace;
}

// ---- Fonts that many ports share -----------------------------------------------------------------------------------

host::HFONT SharedFont(const char* face, int height) {
    static auto& fonts = *new std::map<std::pair<std::string, int>, host::HFONT>;  // for ever, like stock objects
    host::HFONT& font = fonts[{face, height}];
    if (!font) font = host::CreateFontA(height, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, face);
    return font;
}

// Controls, dialogs and the window manager write in fonts of their own; null for all others.
host::HFONT FontOfLibrary(const GrafPort& port, const PortRecord& record) {
    constexpr int kSystemEm = -12, kSmallEm = -10;
    if (port.txFont == -2 || port.txFont == -3) return SharedFont("MS Sans Serif", kSmallEm);
    if (!record.dialogFont || port.txFace) return nullptr;
    if (port.txFont == 0 || (port.txFont == 1 && !host::IsDoubleByteText())) return SharedFont("MSH_System", kSystemEm);
    constexpr int16_t kMonaco = 4;
    if (port.txFont == kMonaco && port.txSize <= 12) return SharedFont("MSH_Mono", port.txSize >= 10 ? -10 : -8);
    return nullptr;
}

host::HFONT MakePortFont(const GrafPort& port) {
    host::LOGFONTA font;
    int height = port.txSize;
    if (current.record->mapping.scaled) height = MapSizeToDevice({int16_t(height), 0}).v;
    if (librarySettings[kSettingPointSizes] && !IsPrinter(current.dc))
        height = height * host::GetDeviceCaps(current.dc, host::LOGPIXELSY) / 72;
    font.lfHeight = -std::max(height, 1);
    font.lfWeight = port.txFace & bold ? host::FW_BOLD : host::FW_NORMAL;
    font.lfItalic = (port.txFace & italic) != 0, font.lfUnderline = (port.txFace & underline) != 0;
    font.lfStrikeOut = librarySettings[kSettingStrikeOut] && (port.txFace & extend);
    font.lfEscapement = TextRotation() - 10 * current.record->mapping.rotation;
    if (const FontNode* node = FaceOfNumber(port.txFont)) {
        font.lfPitchAndFamily = node->pitchAndFamily, font.lfCharSet = node->charSet;
        std::strncpy(font.lfFaceName, node->face.c_str(), host::LF_FACESIZE - 1);
        // Letters made for just this size are taken as they are.
        for (const FaceSize& size : node->sizes) {
            if (size.pixels == height) font.lfHeight = size.height, font.lfWidth = size.width;
        }
    }
    const host::HFONT made = host::CreateFontIndirectA(&font);
    if (current.record->textStretch == 1) return made;
    host::TEXTMETRICA metrics;
    host::SelectObject(current.dc, made);
    host::GetTextMetricsA(current.dc, &metrics);
    host::DeleteObject(made);
    font.lfWidth = std::max(int(std::lround(metrics.tmAveCharWidth * current.record->textStretch)), 1);
    return host::CreateFontIndirectA(&font);
}

WidthTable portWidths;
Handle widthTableHandle = nullptr;

}  // namespace

// ---- The list of faces ---------------------------------------------------------------------------------------------

void LoadFontMap() {
    if (!tables.faces.empty()) return;
    tables.map = ReadFontMapFile();
    BuildFontList();
}

void FreeFontMap() {
    tables = {};
}

int32_t MSH_UpdateFontList(int32_t force) {
    LoadFontMap();
    const host::PrinterKind printer = host::DefaultPrinter();
    if (force || printer.device != tables.printer.device || printer.driver != tables.printer.driver) BuildFontList();
    return 0;
}

int16_t CountFontsOfKind(int32_t trueType) {
    MSH_UpdateFontList(0);
    return int16_t(std::count_if(tables.faces.begin(), tables.faces.end(), [&](const FontNode& node) {
        return (node.type & host::TRUETYPE_FONTTYPE ? 1 : 0) == (trueType != 0);
    }));
}

int16_t MSH_GetIntlSystemFont() {
    if (!host::IsDoubleByteText()) return 0;
    // The Gothic faces of Japanese systems, in their own encoding.
    constexpr const char* kGothic[] = {"\x82\x6C\x82\x72 \x83\x53\x83\x56\x83\x62\x83\x4E",
                                       "\x95\x57\x8F\x80\x83\x53\x83\x56\x83\x62\x83\x4E",
                                       "\x83\x53\x83\x56\x83\x62\x83\x4E"};
    LoadFontMap();
    for (const char* name : kGothic) {
        for (const FontNode& node : tables.faces) {
            if (SameName(node.name, name)) return node.numbers[0];
        }
    }
    return 0;
}

static void MakeWidthTable() {
    if (!widthTableHandle) widthTableHandle = NewHandle(1076);
    *toolboxGlobals.WidthTabHandle = widthTableHandle;
}

void InitFonts() {
    MakeWidthTable();
    *toolboxGlobals.FractEnable = false;
}

void FreeFonts() {
    FreeFontMap();
    DisposeHandle(std::exchange(widthTableHandle, nullptr));
    *toolboxGlobals.WidthTabHandle = nullptr;
}

void GetFontName(int16_t number, StringPtr name) {
    const FontNode* node = FaceOfNumber(number);
    name[0] = uint8_t(node ? std::min<size_t>(node->name.size(), 255) : 0);
    if (node) std::memcpy(name + 1, node->name.data(), name[0]);
}

void GetFNum(ConstStringPtr name, int16_t* number) {
    *number = 0;
    if (!name) return;
    LoadFontMap();
    const std::string wanted(reinterpret_cast<const char*>(name + 1), name[0]);
    for (const FontNode& node : tables.faces) {
        if (SameName(node.name, wanted)) return void(*number = node.numbers[0]);
    }
    for (const FontMapEntry& entry : tables.map) {
        if (SameName(entry.macName, wanted)) return void(*number = entry.number);
    }
}

Boolean RealFont(int16_t, int16_t) {
    return true;
}
void SetFontLock(Boolean) {}
void SetFractEnable(Boolean on) {
    *toolboxGlobals.FractEnable = on;
}
void SetFScaleDisable(Boolean) {}
void SetOutlinePreferred(Boolean) {}
Boolean GetOutlinePreferred() {
    return false;
}

// ---- The font of a port --------------------------------------------------------------------------------------------

void RealizePortFont() {
    PortRecord& record = *current.record;
    const GrafPort& port = *current.port;
    const bool changed = record.textDirty || !record.font || record.fontNumber != port.txFont ||
                         record.fontSize != port.txSize || record.fontFace != port.txFace;
    if (changed) {
        const host::HFONT before = record.ownsFont ? record.font : nullptr;
        record.font = FontOfLibrary(port, record);
        record.ownsFont = !record.font;
        if (record.ownsFont) record.font = MakePortFont(port);
        SelectGdiObject(current.dc, record.font);
        host::DeleteObject(before);
        host::GetTextMetricsA(current.dc, &record.textMetrics);
        record.isTrueType = record.textMetrics.tmPitchAndFamily & host::TMPF_TRUETYPE;
        record.fontNumber = port.txFont, record.fontSize = port.txSize, record.fontFace = port.txFace;
        record.textDirty = false;
    } else {
        SelectGdiObject(current.dc, record.font);
    }
}

std::string TextForFont(const void* text, int count) {
    constexpr int kLongestExpansion = 4;
    std::string converted(size_t(std::max(count, 0)) * kLongestExpansion, 0);
    const int options = kDropLineEnds | (current.record->isTrueType ? kNoExpansion : 0);
    converted.resize(uint16_t(MSH_MacToAnsiBuf(text, converted.data(), int16_t(count), options)));
    return converted;
}

Boolean IsOutline(Point, Point) {
    RealizePortFont();
    return current.record->isTrueType;
}

OSErr OutlineMetrics(int16_t count, const void* text, Point, Point, int16_t*, int16_t*, Fixed* advances,
                     Fixed* leftBearings, Rect*) {
    if (count <= 0 || (!advances && !leftBearings)) return noErr;
    RealizePortFont();
    for (int i = 0; i < count; ++i) {
        const uint8_t character = AnsiFromMac(static_cast<const uint8_t*>(text)[i]);
        host::ABC widths;
        if (!host::GetCharABCWidthsA(current.dc, character, character, &widths)) return memFullErr;
        if (advances) advances[i] = (widths.abcA + int(widths.abcB) + widths.abcC) << 16;
        if (leftBearings) leftBearings[i] = widths.abcA << 16;
    }
    return noErr;
}

namespace {

// Text whose widths do not depend on the screen is measured at the finer resolution of the printer.
class MeasuringContext {
  public:
    MeasuringContext() : before(current.dc), mapping(current.record->mapping) {
        PortRecord& record = *current.record;
        if (record.deviceIndependentText && !record.measureOnDevice && !IsPrinter(current.dc)) {
            printer = host::CreatePrinterDC({1, 1}, {0, 0, 1, 1});
        }
        if (printer) {
            constexpr int16_t kPointsPerInch = 72;
            record.mapping = {.sourceExtent = {kPointsPerInch, kPointsPerInch}, .scaled = true};
            record.mapping.deviceExtent = {int16_t(host::GetDeviceCaps(printer, host::LOGPIXELSY)),
                                           int16_t(host::GetDeviceCaps(printer, host::LOGPIXELSX))};
            record.dc = current.dc = printer;
            record.textDirty = true;
        }
        RealizePortFont();
    }
    ~MeasuringContext() {
        if (!printer) return;
        current.record->dc = current.dc = before;
        current.record->mapping = mapping;
        current.record->textDirty = true;
        host::DeleteDC(printer);
    }
    MeasuringContext(const MeasuringContext&) = delete;

  private:
    host::HDC before, printer = nullptr;
    PortMapping mapping;
};

void MeasureWidths() {
    const PortMapping& mapping = current.record->mapping;
    for (int character = 0; character < 256; ++character) {
        const uint8_t byte = uint8_t(character);
        const std::string text = TextForFont(&byte, 1);
        host::SIZE size;
        host::GetTextExtentPoint32A(current.dc, text.data(), int(text.size()), &size);
        const int64_t width = int64_t(size.cx) << 16;
        portWidths.widths[character] = Fixed(width * mapping.sourceExtent.h / mapping.deviceExtent.h);
    }
}

}  // namespace

const WidthTable& PortWidthTable() {
    const MeasuringContext context;
    MeasureWidths();
    return portWidths;
}

void FontMetrics(FMetricRec* result) {
    const MeasuringContext context;
    MeasureWidths();
    const host::TEXTMETRICA& metrics = current.record->textMetrics;
    const bool independent = current.record->deviceIndependentText;
    const PortMapping& mapping = current.record->mapping;
    const auto local = [&](int pixels) {
        return Fixed((int64_t(pixels) << 16) * mapping.sourceExtent.v / mapping.deviceExtent.v);
    };
    const int ascent = metrics.tmAscent - metrics.tmInternalLeading + (independent ? metrics.tmExternalLeading : 0);
    const int leading = independent ? 0 : std::min(metrics.tmExternalLeading, metrics.tmInternalLeading);
    MakeWidthTable();
    // The published record: widths, then the size asked for and used, and the scale of the output.
    const int16_t size = int16_t(local(metrics.tmHeight - metrics.tmInternalLeading) >> 16), whole = 256;
    std::memcpy(*widthTableHandle, portWidths.widths, sizeof portWidths.widths);
    for (const int place : {1038, 1070}) std::memcpy(*widthTableHandle + place, &size, sizeof size);
    for (const int place : {1062, 1064}) std::memcpy(*widthTableHandle + place, &whole, sizeof whole);
    if (result) {
        *result = {local(ascent), local(metrics.tmDescent), local(leading), local(metrics.tmMaxCharWidth),
                   widthTableHandle};
    }
}
