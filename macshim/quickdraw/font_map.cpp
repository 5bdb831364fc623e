#include "macshim/quickdraw/font_map.h"

#include <strings.h>

#include "platform/gdi.h"

namespace {

constexpr size_t kMostEntries = 500;
constexpr struct {
    const char* name;
    uint8_t code;
} kFamilies[] = {{"DontCare", 0},
                 {"Roman", host::FF_ROMAN},
                 {"Swiss", host::FF_SWISS},
                 {"Modern", host::FF_MODERN},
                 {"Script", host::FF_SCRIPT},
                 {"Decorative", host::FF_DECORATIVE}};

uint8_t FamilyCode(const std::string& name) {
    for (const auto& family : kFamilies) {
        if (strcasecmp(family.name, name.c_str()) == 0) return family.code;
    }
    return host::FF_MODERN;
}

int16_t ParseNumber(std::string_view text) {
    if (text.empty()) return -1;
    const bool negative = text[0] == '-';
    int value = 0;
    for (const char digit : text.substr(negative)) {
        if (digit < '0' || digit > '9') return INT16_MIN;
        if (value < 1000) value = value * 10 + digit - '0';
    }
    return int16_t(negative ? -value : value);
}

}  // namespace

std::vector<FontMapEntry> ParseFontMap(std::string_view text) {
    std::vector<FontMapEntry> entries;
    size_t place = 0;
    // The text up to a character, which is skipped; nothing when the text ends before.
    const auto upTo = [&](char end) -> std::optional<std::string_view> {
        const size_t found = text.find(end, place);
        if (found == std::string_view::npos) return std::nullopt;
        const std::string_view part = text.substr(place, found - place);
        place = found + 1;
        return part;
    };
    while (entries.size() < kMostEntries) {
        const auto name = upTo('('), number = upTo(')');
        const bool hasFaces = number && upTo(':');
        const auto faces = hasFaces ? upTo('(') : std::nullopt, family = faces ? upTo(')') : std::nullopt;
        if (!family) break;
        FontMapEntry entry{ParseNumber(*number), std::string(*name), {}, FamilyCode(std::string(*family))};
        for (size_t start = 0; start <= faces->size() && entry.faces.size() < 3;) {
            const size_t comma = std::min(faces->find(',', start), faces->size());
            entry.faces.emplace_back(faces->substr(start, comma - start));
            start = comma + 1;
        }
        entries.push_back(std::move(entry));
        while (place < text.size() && uint8_t(text[place]) >= ' ') ++place;
        while (place < text.size() && uint8_t(text[place]) <= ' ') ++place;
    }
    return entries;
}

std::string WriteFontMap(const std::vector<FontMapEntry>& entries) {
    std::string text;
    for (const FontMapEntry& entry : entries) {
        text += entry.macName + "(" + (entry.number < 0 ? "" : std::to_string(entry.number)) + "):";
        for (size_t i = 0; i < entry.faces.size(); ++i) text += (i ? "," : "") + entry.faces[i];
        const auto* family = std::find_if(std::begin(kFamilies), std::end(kFamilies),
                                          [&](const auto& known) { return known.code == entry.family; });
        text += std::string("(") + (family == std::end(kFamilies) ? "DontCare" : family->name) + ")\r\n";
    }
    return text;
}

const std::vector<FontMapEntry>& DefaultFontMap() {
    static const std::vector<FontMapEntry> entries = ParseFontMap(
        "systemFont(0):System(Swiss)\n"
        "applFont(1):Arial(Swiss)\n"
        "times(20):Times New Roman(Roman)\n"
        "helvetica(21):Arial(Modern)\n"
        "courier(22):Courier New(Modern)\n"
        "symbol(23):Symbol(Decorative)\n"
        "newYork(2):Times New Roman(Roman)\n"
        "geneva(3):Arial(Swiss)\n"
        "monaco(4):Courier New(Modern)\n"
        "venice(5):Times New Roman(Roman)\n"
        "london(6):Times New Roman(Roman)\n"
        "athens(7):Times New Roman(Roman)\n"
        "sanFran(8):Times New Roman(Roman)\n"
        "toronto(9):Times New Roman(Roman)\n"
        "cairo(11):Wingdings(Decorative)\n"
        "losAngeles(12):Times New Roman(Roman)\n"
        "taliesin(24):Wingdings(Decorative)\n"
        "MS Serif(128):MS Serif(Roman)\n"
        "Tms Rmn(129):Tms Rmn(Roman)\n"
        "Times(130):Times,MS Serif(Roman)\n"
        "MS Sans Serif(131):MS Sans Serif(Swiss)\n"
        "Helv(132):Helv,MS Sans Serif(Swiss)\n"
        "Helvetica(133):Helvetica,MS Sans Serif(Swiss)\n"
        "Courier(134):Courier(Modern)\n"
        "Modern(135):Modern(Modern)\n"
        "Roman(136):Roman(Script)\n"
        "Script(137):Script(Script)\n"
        "Terminal(138):Terminal(Modern)\n"
        "Arial(139):Arial(Swiss)\n"
        "Times New Roman(140):Times New Roman(Roman)\n"
        "Courier New(141):Courier New(Modern)\n");
    return entries;
}
