#include "platform/gdi/font.h"

#include <fontconfig/fontconfig.h>
#include <ft2build.h>
#include <strings.h>

#include <map>
#include <set>
#include <tuple>

#include "platform/gdi/context.h"
#include "platform/gdi/objects.h"
#include FT_FREETYPE_H
#include FT_ADVANCES_H
#include FT_GLYPH_H
#include FT_OUTLINE_H
#include FT_SIZES_H
#include FT_TRUETYPE_TABLES_H

namespace host {
namespace {

// ---- Faces by name -------------------------------------------------------------------------------------------------

// Faces that programs ask for by name and that have to be there on every machine. The first bitmap fonts were never
// smaller than they could be read, whatever was asked for.
struct KnownFace {
    const char* name;
    BYTE family;
    const char* servedBy;
    int smallestEm = 0;
};
constexpr const char *kSans = "Liberation Sans", *kMono = "Liberation Mono", *kSerif = "Liberation Serif";
constexpr KnownFace kKnownFaces[] = {
    {"MSH_System", FF_SWISS, kSans, 11},
    {"System", FF_SWISS, kSans, 11},
    {"MS Sans Serif", FF_SWISS, kSans, 11},
    {"Helv", FF_SWISS, kSans, 11},
    {"Helvetica", FF_SWISS, kSans},
    {"Arial", FF_SWISS, kSans},
    {"Modern", FF_SWISS, kSans},
    {"MSH_Mono", FF_MODERN, kMono, 9},
    {"Courier", FF_MODERN, kMono},
    {"Courier New", FF_MODERN, kMono},
    {"Terminal", FF_MODERN, kMono},
    {"Times New Roman", FF_ROMAN, kSerif},
    {"MS Serif", FF_ROMAN, kSerif},
    {"Tms Rmn", FF_ROMAN, kSerif},
    {"Times", FF_ROMAN, kSerif},
    {"Roman", FF_ROMAN, kSerif},
    {"Script", FF_ROMAN, kSerif},
    {"Symbol", FF_DECORATIVE, "DejaVu Sans"},
    {"Wingdings", FF_DECORATIVE, "DejaVu Sans"},
};

const KnownFace* FindKnownFace(const char* name) {
    for (const KnownFace& face : kKnownFaces) {
        if (strcasecmp(face.name, name) == 0) return &face;
    }
    return nullptr;
}

struct FontFile {
    std::string path;
    int index = 0;
    bool operator<(const FontFile& other) const { return std::tie(path, index) < std::tie(other.path, other.index); }
};

template <typename Value, auto Free>
using Owned = std::unique_ptr<Value, decltype([](Value* value) { Free(value); })>;
using Pattern = Owned<FcPattern, FcPatternDestroy>;

Pattern NewPattern() {
    static const int tidiesUp = std::atexit(FcFini);
    (void)tidiesUp;
    return Pattern(FcPatternCreate());
}

std::string TextOf(const FcPattern* pattern, const char* key) {
    FcChar8* text = nullptr;
    return FcPatternGetString(pattern, key, 0, &text) == FcResultMatch ? reinterpret_cast<const char*>(text) : "";
}

FontFile FindFontFile(const LOGFONTA& request, std::optional<char32_t> withCharacter = {}) {
    const KnownFace* known = FindKnownFace(request.lfFaceName);
    const char* fallback =
        (request.lfPitchAndFamily & 3) == FIXED_PITCH || (request.lfPitchAndFamily & 0xF0) == FF_MODERN ? kMono
        : (request.lfPitchAndFamily & 0xF0) == FF_ROMAN                                                 ? kSerif
                                                                                                        : kSans;
    const Pattern wanted = NewPattern();
    const auto addFamily = [&](const char* name) {
        FcPatternAddString(wanted.get(), FC_FAMILY, reinterpret_cast<const FcChar8*>(name));
    };
    if (known) {
        addFamily(known->servedBy);
    } else if (request.lfFaceName[0]) {
        addFamily(request.lfFaceName);
    }
    addFamily(fallback);
    addFamily(fallback == kMono ? "DejaVu Sans Mono" : fallback == kSerif ? "DejaVu Serif" : "DejaVu Sans");
    FcPatternAddInteger(wanted.get(), FC_WEIGHT, FcWeightFromOpenType(request.lfWeight ? request.lfWeight : FW_NORMAL));
    FcPatternAddInteger(wanted.get(), FC_SLANT, request.lfItalic ? FC_SLANT_ITALIC : FC_SLANT_ROMAN);
    FcPatternAddBool(wanted.get(), FC_SCALABLE, FcTrue);
    if (withCharacter) {
        const Owned<FcCharSet, FcCharSetDestroy> characters(FcCharSetCreate());
        FcCharSetAddChar(characters.get(), *withCharacter);
        FcPatternAddCharSet(wanted.get(), FC_CHARSET, characters.get());
    }
    FcConfigSubstitute(nullptr, wanted.get(), FcMatchPattern);
    FcDefaultSubstitute(wanted.get());

    FcResult result;
    const Pattern found(FcFontMatch(nullptr, wanted.get(), &result));
    FontFile file;
    if (!found) return file;
    file.path = TextOf(found.get(), FC_FILE);
    FcPatternGetInteger(found.get(), FC_INDEX, 0, &file.index);
    return file;
}

// ---- Glyphs --------------------------------------------------------------------------------------------------------

FT_Library Library() {
    static const FT_Library library = [] {
        FT_Library made = nullptr;
        FT_Init_FreeType(&made);
        return made;
    }();
    return library;
}

FT_Face OpenFace(const FontFile& file) {
    static std::map<FontFile, FT_Face> faces;
    const auto [place, isNew] = faces.try_emplace(file, nullptr);
    if (isNew && FT_New_Face(Library(), file.path.c_str(), file.index, &place->second)) place->second = nullptr;
    return place->second;
}

// Characters 128 to 159 of Windows-1252; the others are their own code points.
constexpr uint16_t kWindowsCharacters[32] = {0x20AC, 0x81,   0x201A, 0x0192, 0x201E, 0x2026, 0x2020, 0x2021,
                                             0x02C6, 0x2030, 0x0160, 0x2039, 0x0152, 0x8D,   0x017D, 0x8F,
                                             0x90,   0x2018, 0x2019, 0x201C, 0x201D, 0x2022, 0x2013, 0x2014,
                                             0x02DC, 0x2122, 0x0161, 0x203A, 0x0153, 0x9D,   0x017E, 0x0178};

uint32_t CodePoint(uint8_t character) {
    return character >= 0x80 && character < 0xA0 ? kWindowsCharacters[character - 0x80] : character;
}

class FreeTypeGlyphs : public GlyphSet {
  public:
    FreeTypeGlyphs(FT_Face face, const LOGFONTA& request);
    ~FreeTypeGlyphs() override { FT_Done_Size(size); }

    const OneBitGlyph& OneBit(uint8_t character) override;
    const SmoothGlyph& Smooth(uint8_t character) override;
    const ForeignGlyph& Foreign(char32_t character) override;

  private:
    void Measure(const LOGFONTA& request, int em);
    FT_GlyphSlot Load(uint8_t character, bool smooth);

    FT_Face face;
    LOGFONTA asked;
    FT_Size size = nullptr;
    std::array<OneBitGlyph, 256> oneBit;
    std::array<SmoothGlyph, 256> smooth;
    std::map<char32_t, ForeignGlyph> foreign;
};

FreeTypeGlyphs::FreeTypeGlyphs(FT_Face face, const LOGFONTA& request) : face(face), asked(request) {
    const auto* os2 = static_cast<const TT_OS2*>(FT_Get_Sfnt_Table(face, FT_SFNT_OS2));
    const int unitsUp = os2 ? os2->usWinAscent : face->ascender, unitsDown = os2 ? os2->usWinDescent : -face->descender;
    const int units = std::max<int>(face->units_per_EM, 1);
    const auto scaled = [units](int value, int em) { return int(std::lround(double(value) * em / units)); };

    // A positive height is that of a whole line: the largest em whose line fits.
    const KnownFace* known = FindKnownFace(request.lfFaceName);
    int em = request.lfHeight ? std::abs(request.lfHeight) : 12;
    if (request.lfHeight > 0) {
        em = std::max(1, int(int64_t(em) * units / std::max(unitsUp + unitsDown, 1)) + 1);
        while (em > 1 && scaled(unitsUp, em) + scaled(unitsDown, em) > request.lfHeight) --em;
    }
    em = std::clamp(em, known ? std::max(known->smallestEm, 1) : 1, 2000);

    int across = em;
    if (request.lfWidth && os2 && os2->xAvgCharWidth > 0) {
        across = std::clamp(int(std::lround(double(std::abs(request.lfWidth)) * units / os2->xAvgCharWidth)), 1, 2000);
    }
    angle = request.lfEscapement * 3.14159265358979 / 1800;
    FT_New_Size(face, &size);
    FT_Activate_Size(size);
    FT_Set_Pixel_Sizes(face, FT_UInt(across), FT_UInt(em));

    metrics.tmAscent = scaled(unitsUp, em), metrics.tmDescent = scaled(unitsDown, em);
    metrics.tmHeight = metrics.tmAscent + metrics.tmDescent;
    metrics.tmInternalLeading = metrics.tmHeight - em;
    const int lineGap = face->height - (face->ascender - face->descender);
    metrics.tmExternalLeading =
        std::max(0, scaled(lineGap - ((unitsUp + unitsDown) - (face->ascender - face->descender)), em));
    metrics.tmAveCharWidth = os2 ? scaled(os2->xAvgCharWidth, across) : em / 2;
    metrics.tmWeight = request.lfWeight ? request.lfWeight : FW_NORMAL;
    metrics.tmItalic = request.lfItalic, metrics.tmUnderlined = request.lfUnderline;
    metrics.tmStruckOut = request.lfStrikeOut;
    const bool fixed = FT_IS_FIXED_WIDTH(face);
    const BYTE family = known ? known->family : fixed ? BYTE(FF_MODERN) : BYTE(request.lfPitchAndFamily & 0xF0);
    const bool isOutline =
        std::ranges::none_of(deviceFaces, [&](const DeviceFace& device) { return device.name == request.lfFaceName; });
    metrics.tmPitchAndFamily =
        BYTE((fixed ? 0 : TMPF_FIXED_PITCH) | (isOutline ? TMPF_VECTOR | TMPF_TRUETYPE : 0) | family);

    lineThickness = std::max(1, scaled(face->underline_thickness, em));
    underlineTop = std::max(1, scaled(-face->underline_position, em) - lineThickness / 2);
    strikeOutTop = os2 ? -scaled(os2->yStrikeoutPosition, em) : -em / 3;

    for (int character = 0; character < 256; ++character) {
        FT_Fixed width = 0;
        FT_Get_Advance(face, FT_Get_Char_Index(face, CodePoint(uint8_t(character))), FT_LOAD_NO_SCALE, &width);
        advances[size_t(character)] = int16_t(scaled(int(width), across));
        if (character >= 32) {
            metrics.tmMaxCharWidth = std::max<LONG>(metrics.tmMaxCharWidth, advances[size_t(character)]);
        }
    }
}

FT_GlyphSlot FreeTypeGlyphs::Load(uint8_t character, bool smooth) {
    FT_Activate_Size(size);
    const int hinting = angle ? FT_LOAD_NO_HINTING : smooth ? FT_LOAD_TARGET_LIGHT : FT_LOAD_TARGET_MONO;
    const FT_UInt index = FT_Get_Char_Index(face, CodePoint(character));
    return FT_Load_Glyph(face, index, hinting | FT_LOAD_NO_BITMAP) ? nullptr : face->glyph;
}

void Turn(FT_GlyphSlot glyph, double angle) {
    const auto fixed = [](double value) { return FT_Fixed(std::lround(value * 0x10000)); };
    const FT_Matrix turn = {fixed(std::cos(angle)), fixed(-std::sin(angle)), fixed(std::sin(angle)),
                            fixed(std::cos(angle))};
    FT_Outline_Transform(&glyph->outline, &turn);
}

const OneBitGlyph& FreeTypeGlyphs::OneBit(uint8_t character) {
    OneBitGlyph& result = oneBit[character];
    if (std::exchange(result.made, true)) return result;
    const FT_GlyphSlot glyph = Load(character, false);
    if (!glyph) return result;
    if (angle) Turn(glyph, angle);
    if (FT_Render_Glyph(glyph, FT_RENDER_MODE_MONO)) return result;
    // Hinted letters can be wider or narrower than their place: both sides share the difference.
    const int aside = angle ? 0 : (advances[character] * 64 - int(glyph->metrics.horiAdvance)) / 128;

    const FT_Bitmap& bitmap = glyph->bitmap;
    for (int y = 0; y < int(bitmap.rows); ++y) {
        const uint8_t* row = bitmap.buffer + y * bitmap.pitch;
        const auto isSet = [&](int x) { return x < int(bitmap.width) && (row[x / 8] >> (7 - x % 8) & 1); };
        for (int x = 0; x < int(bitmap.width); ++x) {
            if (!isSet(x)) continue;
            const int start = x;
            while (isSet(x)) ++x;
            const int left = glyph->bitmap_left + aside, top = y - glyph->bitmap_top;
            result.runs.push_back({left + start, top, left + x, top + 1});
        }
    }
    return result;
}

// A glyph that was drawn so many times as wide as it is, in pixels. It starts so many fine columns right of the pen.
SmoothGlyph FoldColumns(const FT_Bitmap& drawn, int times, int start) {
    SmoothGlyph result;
    result.left = (start - (start < 0 ? times - 1 : 0)) / times;
    const int skipped = start - result.left * times;
    result.width = (skipped + int(drawn.width) + times - 1) / times, result.height = int(drawn.rows);
    std::vector<int> sums(size_t(result.width) * size_t(result.height));
    for (int y = 0; y < result.height; ++y) {
        const uint8_t* row = drawn.buffer + y * drawn.pitch;
        int* sum = &sums[size_t(y) * size_t(result.width)];
        for (int x = 0; x < int(drawn.width); ++x) sum[(x + skipped) / times] += row[x];
    }
    result.coverage.reserve(sums.size());
    for (const int sum : sums) result.coverage.push_back(uint8_t(sum / times));
    return result;
}

const SmoothGlyph& FreeTypeGlyphs::Smooth(uint8_t character) {
    SmoothGlyph& result = smooth[character];
    if (std::exchange(result.made, true)) return result;
    const FT_GlyphSlot glyph = Load(character, true);
    if (!glyph) return result;

    // Small upright letters stand in the middle of their whole pixels, give or take what makes their stems sharp.
    const bool isPlaced = !angle && size->metrics.y_ppem <= 40;
    const int times = isPlaced ? 8 : 1;
    const int spare = isPlaced ? advances[character] * 64 - int(glyph->linearHoriAdvance / 1024) : 0;
    if (angle) Turn(glyph, angle);
    const FT_Matrix widen = {times * 0x10000, 0, 0, 0x10000};
    FT_Outline_Transform(&glyph->outline, &widen);
    if (FT_Render_Glyph(glyph, FT_RENDER_MODE_NORMAL) || !glyph->bitmap.width) return result;

    int64_t best = -1;
    for (const int aside : {0, -1, 1, -2, 2, -3, 3}) {
        SmoothGlyph placed = FoldColumns(glyph->bitmap, times, glyph->bitmap_left + spare * times / 128 + aside);
        int64_t sharpness = 0;
        for (const int coverage : placed.coverage) sharpness += coverage * coverage;
        const int64_t worth = sharpness * (30 - std::abs(aside));
        if (worth > best) best = worth, result = std::move(placed);
        if (!isPlaced) break;
    }
    result.made = true, result.top = -glyph->bitmap_top;
    return result;
}

const ForeignGlyph& FreeTypeGlyphs::Foreign(char32_t character) {
    constexpr char32_t kLastCharacter = 0x10FFFF, kReplacement = 0xFFFD;
    if (character > kLastCharacter) character = kReplacement;
    ForeignGlyph& result = foreign[character];
    if (std::exchange(result.shape.made, true)) return result;
    const FT_Face source = FT_Get_Char_Index(face, character) ? face : OpenFace(FindFontFile(asked, character));
    FT_Size sized = nullptr;  // faces are shared: their other sizes stay as they are
    if (!source || FT_New_Size(source, &sized)) return result;
    FT_Activate_Size(sized);
    if (!FT_Set_Pixel_Sizes(source, size->metrics.x_ppem, size->metrics.y_ppem) &&
        !FT_Load_Char(source, character, FT_LOAD_TARGET_LIGHT | FT_LOAD_NO_BITMAP | FT_LOAD_RENDER)) {
        const FT_GlyphSlot glyph = source->glyph;
        result = {FoldColumns(glyph->bitmap, 1, glyph->bitmap_left), int((glyph->advance.x + 32) / 64)};
        result.shape.made = true, result.shape.top = -glyph->bitmap_top;
    }
    FT_Done_Size(sized);
    return result;
}

// A face without a file behind it: nothing is drawn, but everything can be asked.
class NoGlyphs : public GlyphSet {
  public:
    const OneBitGlyph& OneBit(uint8_t) override { return oneBit; }
    const SmoothGlyph& Smooth(uint8_t) override { return smooth; }
    const ForeignGlyph& Foreign(char32_t) override { return foreign; }

  private:
    OneBitGlyph oneBit;
    SmoothGlyph smooth;
    ForeignGlyph foreign;
};

}  // namespace

GlyphSet& Font::Glyphs() {
    if (glyphs) return *glyphs;
    // Programs make the same few fonts again and again.
    using Key = std::tuple<std::string, LONG, LONG, LONG, LONG, int>;
    static std::map<Key, std::shared_ptr<GlyphSet>> known;
    const Key key = {request.lfFaceName,   request.lfHeight, request.lfWidth,
                     request.lfEscapement, request.lfWeight, request.lfItalic | request.lfPitchAndFamily << 8};
    std::shared_ptr<GlyphSet>& set = known[key];
    if (!set) {
        const FT_Face face = OpenFace(FindFontFile(request));
        if (face) {
            set = std::make_shared<FreeTypeGlyphs>(face, request);
        } else {
            set = std::make_shared<NoGlyphs>();
        }
    }
    glyphs = set;
    return *glyphs;
}

HFONT CreateFontIndirectA(const LOGFONTA* request) {
    if (!request) return nullptr;
    auto* font = new Font;
    font->request = *request;
    font->request.lfFaceName[LF_FACESIZE - 1] = 0;
    return font;
}

HFONT CreateFontA(int height, int width, int escapement, int orientation, int weight, DWORD italic, DWORD underline,
                  DWORD strikeOut, DWORD charSet, DWORD outPrecision, DWORD clipPrecision, DWORD quality,
                  DWORD pitchAndFamily, const char* face) {
    LOGFONTA request = {height,
                        width,
                        escapement,
                        orientation,
                        weight,
                        BYTE(italic),
                        BYTE(underline),
                        BYTE(strikeOut),
                        BYTE(charSet),
                        BYTE(outPrecision),
                        BYTE(clipPrecision),
                        BYTE(quality),
                        BYTE(pitchAndFamily)};
    if (face) std::strncpy(request.lfFaceName, face, LF_FACESIZE - 1);
    return CreateFontIndirectA(&request);
}

// ---- The faces there are -------------------------------------------------------------------------------------------

namespace {

// All families of scalable fonts, known ones first.
std::vector<std::string> Families() {
    std::vector<std::string> names;
    for (const KnownFace& face : kKnownFaces) names.push_back(face.name);
    const Pattern all = NewPattern();
    FcPatternAddBool(all.get(), FC_SCALABLE, FcTrue);
    const Owned<FcObjectSet, FcObjectSetDestroy> wanted(FcObjectSetBuild(FC_FAMILY, nullptr));
    const Owned<FcFontSet, FcFontSetDestroy> found(FcFontList(nullptr, all.get(), wanted.get()));
    std::set<std::string> installed;
    for (int i = 0; found && i < found->nfont; ++i) {
        const std::string name = TextOf(found->fonts[i], FC_FAMILY);
        if (!name.empty() && name.size() < LF_FACESIZE && !FindKnownFace(name.c_str())) installed.insert(name);
    }
    names.insert(names.end(), installed.begin(), installed.end());
    return names;
}

}  // namespace

std::vector<DeviceFace> deviceFaces;

namespace {

// Once for each family, or once for each size of one.
int EnumDeviceFaces(bool ofPrinter, const char* wanted, FONTENUMPROCA procedure, intptr_t param) {
    for (const DeviceFace& face : deviceFaces) {
        if (face.isPrinters != ofPrinter || (wanted && strcasecmp(wanted, face.name.c_str()) != 0)) continue;
        for (size_t i = 0; i < (wanted ? face.sizes.size() : 1); ++i) {
            const int em = face.sizes[i], leading = em / 6;
            const TEXTMETRICA metrics = {.tmHeight = em + leading, .tmAscent = em, .tmInternalLeading = leading};
            ENUMLOGFONTA record{{.lfHeight = metrics.tmHeight, .lfWidth = em / 2}};
            record.elfLogFont.lfPitchAndFamily = BYTE(int(VARIABLE_PITCH) | FF_SWISS);
            std::strncpy(record.elfLogFont.lfFaceName, face.name.c_str(), LF_FACESIZE - 1);
            std::strncpy(record.elfFullName, face.name.c_str(), sizeof record.elfFullName - 1);
            if (!procedure(&record, &metrics, face.type, param)) return 0;
        }
    }
    return 1;
}

}  // namespace

int EnumFontFamiliesA(HDC dc, const char* face, FONTENUMPROCA procedure, intptr_t param) {
    if (!deviceFaces.empty() && !EnumDeviceFaces(dc && dc->printer, face, procedure, param)) return 0;
    struct Style {
        const char* name;
        LONG weight;
        BYTE italic;
    };
    constexpr Style kStyles[] = {
        {"Regular", FW_NORMAL, 0}, {"Italic", FW_NORMAL, 1}, {"Bold", FW_BOLD, 0}, {"Bold Italic", FW_BOLD, 1}};
    const size_t styles = face ? std::size(kStyles) : 1;

    int result = 1;
    for (const std::string& family : Families()) {
        if (face && strcasecmp(face, family.c_str()) != 0) continue;
        for (size_t i = 0; i < styles; ++i) {
            Font font;
            font.request.lfHeight = -12;
            font.request.lfWeight = kStyles[i].weight, font.request.lfItalic = kStyles[i].italic;
            std::strncpy(font.request.lfFaceName, family.c_str(), LF_FACESIZE - 1);
            const TEXTMETRICA& metrics = font.Glyphs().metrics;

            ENUMLOGFONTA record{font.request};
            record.elfLogFont.lfPitchAndFamily =
                BYTE((metrics.tmPitchAndFamily & 0xF0) |
                     (metrics.tmPitchAndFamily & TMPF_FIXED_PITCH ? VARIABLE_PITCH : FIXED_PITCH));
            std::snprintf(record.elfFullName, sizeof record.elfFullName, "%s%s%s", family.c_str(), i ? " " : "",
                          i ? kStyles[i].name : "");
            std::strcpy(record.elfStyle, kStyles[i].name);
            result = procedure(&record, &metrics, TRUETYPE_FONTTYPE, param);
            if (!result) return 0;
        }
    }
    return result;
}

int AddFontResourceA(const char* path) {
    return path && FcConfigAppFontAddFile(nullptr, reinterpret_cast<const FcChar8*>(path)) ? 1 : 0;
}

BOOL RemoveFontResourceA(const char*) {
    return 0;
}

}  // namespace host
