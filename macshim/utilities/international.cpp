#include "macshim/utilities/international.h"

#include "macshim/files/paths_and_volumes.h"
#include "macshim/memory/memory_manager.h"
#include "macshim/resources/resource_manager.h"
#include "macshim/utilities/mac_characters.h"
#include "platform/clock.h"
#include "platform/locale.h"
#include "platform/settings.h"

namespace {

constexpr int64_t kDay = 86400;
enum DateElement { kDayOfMonth, kWeekday, kMonth, kYear };  // as a long date format names them
// Two orders have numbers of their own.
constexpr uint8_t kDayFirst = 0x4B, kMonthFirst = 0x63;

struct Settings {
    char timeSeparator = ':', dateSeparator = '/';
    bool is24Hours = false;
    uint8_t leadingZeros = 0x60;
    std::string morning = " AM", evening = " PM", all24;
    std::string shortPicture = "M/d/yy", longPicture = "dddd, MMMM d, yyyy";
    int dateOrder = 0;
    size_t abbreviation = 3;
    std::array<std::string, 12> months = {"January", "February", "March",     "April",   "May",      "June",
                                          "July",    "August",   "September", "October", "November", "December"};
    std::array<std::string, 7> days = {"Sunday", "Monday", "Tuesday", "Wednesday", "Thursday", "Friday", "Saturday"};
};
Settings settings;
Intl0Rec intl0;
Intl1Rec intl1;
Handle builtIn[2];

std::string Profile(const char* key, const char* otherwise, size_t most = 80) {
    std::string text(most + 1, 0);
    text.resize(host::GetProfileStringA("intl", key, otherwise, text.data(), static_cast<host::DWORD>(text.size())));
    return text;
}

bool IsLetterOf(char c, std::string_view letters) {
    return letters.find(c) != letters.npos;
}

size_t RunLength(std::string_view picture) {
    const size_t end = picture.find_first_not_of(picture[0]);
    return end == picture.npos ? picture.size() : end;
}

int OrderOf(std::string_view picture) {
    const size_t first = picture.find_first_of("MmDdYy");
    if (first == picture.npos) return 0;
    return IsLetterOf(picture[first], "Mm") ? 0 : IsLetterOf(picture[first], "Dd") ? 1 : 2;
}

// ---- The calendar ----

int64_t DaysFromDate(int64_t year, int64_t month, int64_t day) {
    // Years begin in March, so that the leap day is the last one.
    year -= month <= 2;
    const int64_t era = (year >= 0 ? year : year - 399) / 400, yearOfEra = year - era * 400;
    const int64_t dayOfYear = (153 * (month + (month > 2 ? -3 : 9)) + 2) / 5 + day - 1;
    constexpr int64_t kFirstOfMarch0ToStart = 695361;  // 1 January 1904
    return era * 146097 + yearOfEra * 365 + yearOfEra / 4 - yearOfEra / 100 + dayOfYear - kFirstOfMarch0ToStart;
}

bool IsLeapYear(int year) {
    return year % 4 == 0 && (year % 100 != 0 || year % 400 == 0);
}

int DaysIn(int month, int year) {
    constexpr int kDays[] = {31, 28, 31, 30, 31, 30, 31, 31, 30, 31, 30, 31};
    return kDays[month - 1] + (month == 2 && IsLeapYear(year));
}

LongDateRec DateFromSeconds(int64_t seconds) {
    const int64_t days = seconds >= 0 ? seconds / kDay : -((-seconds + kDay - 1) / kDay), rest = seconds - days * kDay;
    int64_t year = 1904 + days * 400 / 146097;
    while (DaysFromDate(year, 1, 1) > days) --year;
    while (DaysFromDate(year + 1, 1, 1) <= days) ++year;
    int month = 12;
    while (DaysFromDate(year, month, 1) > days) --month;
    const int64_t dayOfYear = days - DaysFromDate(year, 1, 1);
    return {.year = static_cast<int16_t>(year),
            .month = static_cast<int16_t>(month),
            .day = static_cast<int16_t>(days - DaysFromDate(year, month, 1) + 1),
            .hour = static_cast<int16_t>(rest / 3600),
            .minute = static_cast<int16_t>(rest / 60 % 60),
            .second = static_cast<int16_t>(rest % 60),
            .dayOfWeek = static_cast<int16_t>(((days + 5) % 7 + 7) % 7 + 1),
            .dayOfYear = static_cast<int16_t>(dayOfYear + 1),
            .weekOfYear = static_cast<int16_t>(dayOfYear / 7 + 1),
            .pm = rest >= kDay / 2};
}

int64_t SecondsFromDate(int year, int month, int day, int hour, int minute, int second) {
    return DaysFromDate(year, month, day) * kDay + hour * 3600 + minute * 60 + second;
}

LongDateRec Today() {
    return DateFromSeconds(host::LocalSecondsSince1904());
}

// ---- Writing dates and times ----

std::string Digits(int number, int atLeast) {
    char text[12];
    snprintf(text, sizeof text, "%0*d", atLeast, number);
    return text;
}

std::string ElementText(DateElement element, size_t letters, const LongDateRec& date) {
    auto name = [&](const std::string& full) { return letters == 3 ? full.substr(0, settings.abbreviation) : full; };
    switch (element) {
        case kMonth:
            return letters >= 3 ? name(settings.months[date.month - 1]) : Digits(date.month, static_cast<int>(letters));
        case kWeekday: return name(settings.days[date.dayOfWeek - 1]);
        case kDayOfMonth: return Digits(date.day, static_cast<int>(letters));
        default: return letters >= 3 ? Digits(date.year, 1) : Digits(date.year % 100, 2);
    }
}

std::string FromPicture(std::string_view picture, const LongDateRec& date, uint8_t suppressed) {
    constexpr uint8_t kSuppressBits[] = {2, 1, 4, 8};  // by element
    std::string text;
    while (!picture.empty()) {
        const char c = picture[0];
        if (c == '\'') {
            const size_t end = std::min(picture.find('\'', 1), picture.size());
            text += picture.substr(1, end - 1);
            picture.remove_prefix(std::min(end + 1, picture.size()));
            continue;
        }
        const size_t letters = RunLength(picture);
        if (IsLetterOf(c, "MmDdYy")) {
            const DateElement element = IsLetterOf(c, "Mm")   ? kMonth
                                        : IsLetterOf(c, "Yy") ? kYear
                                        : letters >= 3        ? kWeekday
                                                              : kDayOfMonth;
            if (!(suppressed & kSuppressBits[element])) text += ElementText(element, letters, date);
        } else {
            text += picture.substr(0, letters);
        }
        picture.remove_prefix(letters);
    }
    return text;
}

// "dddd" becomes "ddd", "MMMM" becomes "MMM".
std::string Abbreviated(std::string picture) {
    for (const char* full : {"dddd", "DDDD", "MMMM", "mmmm"})
        for (size_t at; (at = picture.find(full)) != picture.npos;) picture.erase(at, 1);
    return picture;
}

std::string DateText(const LongDateRec& date, int8_t form) {
    if (form == shortDate) return FromPicture(settings.shortPicture, date, 0);
    const std::string picture = form == abbrevDate ? Abbreviated(settings.longPicture) : settings.longPicture;
    return FromPicture(picture, date, intl1.suppressDay & ~1);
}

std::string ShortText(const uint8_t (&text)[4]) {
    return {reinterpret_cast<const char*>(text), strnlen(reinterpret_cast<const char*>(text), 4)};
}

std::string DateTextFrom(const Intl1Rec& record, const LongDateRec& date, int8_t form) {
    const uint8_t format = record.lngDateFmt == 0     ? kDayFirst
                           : record.lngDateFmt == 255 ? kMonthFirst
                                                      : record.lngDateFmt;
    constexpr uint8_t kSuppressBits[] = {2, 1, 4, 8};
    uint8_t done = record.suppressDay;  // the places behind the last element name the day again
    std::string text = ShortText(record.st[0]);
    for (int i = 0; i < 4; ++i) {
        const auto element = static_cast<DateElement>(format >> (6 - 2 * i) & 3);
        if (done & kSuppressBits[element]) continue;
        done |= kSuppressBits[element];
        const size_t letters = element == kDayOfMonth                   ? (record.dayLeading0 ? 2 : 1)
                               : form == abbrevDate && element != kYear ? 3
                                                                        : 4;
        text += ElementText(element, letters, date) + ShortText(record.st[i + 1]);
    }
    return text;
}

std::string TimeText(const LongDateRec& date, bool wantSeconds, const Settings& how) {
    const int hour = how.is24Hours ? date.hour : (date.hour + 11) % 12 + 1;
    const std::string& suffix = how.is24Hours ? how.all24 : date.hour >= 12 ? how.evening : how.morning;
    std::string text = Digits(hour, how.leadingZeros & 0x80 ? 2 : 1) + how.timeSeparator;
    text += Digits(date.minute, how.leadingZeros & 0x40 ? 2 : 1);
    if (wantSeconds) text += how.timeSeparator + Digits(date.second, 2);
    return suffix.empty() ? text : text + " " + suffix;
}

// ---- Reading the settings ----

void ReadLongPicture(std::string_view picture, Intl1Rec* record) {
    constexpr uint8_t kSuppressBits[] = {2, 1, 4, 8};  // by element
    record->suppressDay = 15;
    record->lngDateFmt = 0;
    record->dayLeading0 = 0;
    for (auto& text : record->st) memset(text, 0, sizeof text);
    int elements = 0;
    size_t between = 0;
    bool isQuoted = false;
    for (; !picture.empty();) {
        const size_t letters = RunLength(picture);
        const char c = picture[0];
        if (c == '\'') {
            isQuoted ^= letters % 2 != 0;
        } else if (!isQuoted && IsLetterOf(c, "MmDdYy") && elements < 4) {
            const DateElement element = IsLetterOf(c, "Mm")   ? kMonth
                                        : IsLetterOf(c, "Yy") ? kYear
                                        : letters >= 3        ? kWeekday
                                                              : kDayOfMonth;
            record->suppressDay &= uint8_t(~kSuppressBits[element]);
            if (element == kDayOfMonth) record->dayLeading0 = letters == 2;
            record->lngDateFmt = static_cast<uint8_t>(record->lngDateFmt | element << (6 - 2 * elements++));
            between = 0;
        } else if (isQuoted || !IsLetterOf(c, "\"Ww")) {
            for (size_t i = 0; i < letters && between < 4; ++i)
                record->st[elements][between++] = static_cast<uint8_t>(c);
        }
        picture.remove_prefix(letters);
    }
    if (record->lngDateFmt == kDayFirst) record->lngDateFmt = 0;
    if (record->lngDateFmt == kMonthFirst) record->lngDateFmt = 255;
}

void SetCurrency(std::string symbol) {
    const int place = static_cast<int>(host::GetProfileIntA("intl", "iCurrency", 0));
    if (place == 2) symbol += ' ';
    if (place == 3) symbol.insert(0, " ");
    for (size_t i = 0; i < 3; ++i) intl0.currSym[i] = i < symbol.size() ? static_cast<uint8_t>(symbol[i]) : 0;
    intl0.currFmt = place == 0 || place == 2 ? 0x10 : 0;
    const auto negative = host::GetProfileIntA("intl", "iNegCurr", 0);
    if (host::GetProfileIntA("intl", "iLZero", 0)) intl0.currFmt |= 0x80;
    if (host::GetProfileIntA("intl", "iDigits", 0)) intl0.currFmt |= 0x40;
    if (negative != 0 && negative != 4) intl0.currFmt |= 0x20;
}

void SetShortDate(std::string_view picture) {
    if (picture.empty()) return;
    intl0.dateOrder = static_cast<uint8_t>(OrderOf(picture));
    auto letters = [&](std::string_view kinds) {
        const size_t first = picture.find_first_of(kinds);
        return first == picture.npos ? 0 : RunLength(picture.substr(first));
    };
    intl0.shrtDateFmt = static_cast<uint8_t>((letters("Yy") >= 3 ? 0x80 : 0) | (letters("Mm") >= 2 ? 0x40 : 0) |
                                             (letters("Dd") >= 2 ? 0x20 : 0));
}

template <typename Record>
void CopyResource(int16_t id, Record* record) {
    const Handle resource = GetResource('INTL', id);
    if (resource && *resource && GetHandleSize(resource) >= static_cast<Size>(sizeof(Record)))
        memcpy(static_cast<void*>(record), *resource, sizeof(Record));
}

template <size_t count>
void CopyNames(const std::array<std::string, count>& names, uint8_t (&out)[count][16]) {
    for (size_t i = 0; i < count; ++i) {
        out[i][0] = static_cast<uint8_t>(std::min<size_t>(names[i].size(), 15));
        memcpy(out[i] + 1, names[i].data(), out[i][0]);
    }
}

void ReadNames() {
    constexpr host::DWORD kFirstMonth = 0x38, kMonday = 0x2A;
    char name[16];
    auto read = [&](host::DWORD item, std::string* out) {
        if (host::GetLocaleInfoA(host::LOCALE_USER_DEFAULT, item, name, sizeof name)) *out = name;
    };
    for (host::DWORD i = 0; i < 12; ++i) read(kFirstMonth + i, &settings.months[i]);
    for (host::DWORD i = 0; i < 7; ++i) read(kMonday + i, &settings.days[(i + 1) % 7]);
}

// ---- Reading dates and times ----

class TextReader {
  public:
    TextReader(const void* text, int32_t length)
        : text(static_cast<const char*>(text), static_cast<size_t>(std::clamp(length, 0, 63))) {}

    bool AtEnd() const { return at >= text.size(); }
    char Next() const { return AtEnd() ? '\0' : text[at]; }
    void Skip(std::string_view characters) {
        while (!AtEnd() && IsLetterOf(text[at], characters)) ++at;
    }
    void SkipBlanks() {
        while (!AtEnd() && static_cast<uint8_t>(text[at]) <= ' ') ++at;
    }
    bool Take(char c) {
        const bool found = Next() == c && !AtEnd();
        at += found;
        return found;
    }
    std::optional<int> Number() {
        const size_t start = at;
        int value = 0;
        for (; Next() >= '0' && Next() <= '9'; ++at) value = std::min(value * 10 + Next() - '0', 100000);
        return at > start ? std::optional(value) : std::nullopt;
    }
    std::string_view Word() {
        const size_t start = at;
        while (!AtEnd() &&
               (MacCharTable[static_cast<uint8_t>(text[at])].characterClass & (kSmallLetter | kExtendedLetter)))
            ++at;
        return text.substr(start, at - start);
    }
    // Compares without regard to case; accents count.
    bool TakeText(std::string_view wanted) {
        if (wanted.empty() || text.size() - at < wanted.size()) return false;
        for (size_t i = 0; i < wanted.size(); ++i)
            if (MacCharTable[static_cast<uint8_t>(text[at + i])].upper !=
                MacCharTable[static_cast<uint8_t>(wanted[i])].upper)
                return false;
        at += wanted.size();
        return true;
    }
    std::string_view text;
    size_t at = 0;
};

// The number of the name that a word is, or begins like; -1 for none.
template <size_t count>
int FindName(std::string_view word, const std::array<std::string, count>& names) {
    for (size_t i = 0; i < count; ++i) {
        TextReader reader(word.data(), static_cast<int32_t>(word.size()));
        const std::string& name = names[i];
        if (word.size() >= std::min<size_t>(3, name.size()) && reader.TakeText(name.substr(0, 3)))
            return static_cast<int>(i);
    }
    return -1;
}

int FullYear(int year) {
    return year < 11 ? year + 2000 : year < 100 ? year + 1900 : year;
}

int16_t AcceptDate(int year, int month, int day, int16_t status, LongDateRec* date) {
    if (month < 1 || month > 12 || year < 1 || year >= 10000 || day < 1 || day > DaysIn(month, year))
        return kInvalidDate;
    *date = DateFromSeconds(SecondsFromDate(year, month, day, 0, 0, 0));
    return status;
}

int16_t ReadNumericDate(TextReader& reader, LongDateRec* date) {
    const std::string separators = std::string("/- ") + settings.dateSeparator;
    const LongDateRec today = Today();
    constexpr int kFields[3][3] = {{1, 0, 2}, {0, 1, 2}, {2, 1, 0}};  // day, month, year by the order of dates
    int values[3] = {today.day, today.month, today.year};
    char firstSeparator = 0;
    int16_t status = kRead;
    for (int field = 0; field < 3; ++field) {
        const auto number = reader.Number();
        if (!number) break;
        const int meaning = kFields[settings.dateOrder][field];
        values[meaning] = meaning == 2 ? FullYear(*number) : *number;
        if (field == 2 || reader.AtEnd() || !IsLetterOf(reader.Next(), separators)) break;
        const char separator = reader.Next();
        if (separator != settings.dateSeparator) status |= kOtherSeparator;
        if (firstSeparator && separator != firstSeparator) status |= kMixedSeparators;
        firstSeparator = separator;
        ++reader.at;
    }
    return AcceptDate(values[2], values[1], values[0], status, date);
}

int16_t ReadWrittenDate(TextReader& reader, LongDateRec* date) {
    constexpr std::string_view kBetween = " ,-";
    int day = 0, month = -1;
    for (int part = 0; part < 3 && (!day || month < 0); ++part) {
        reader.Skip(kBetween);
        if (const auto number = reader.Number()) {
            day = *number;
            continue;
        }
        const std::string_view word = reader.Word();
        if (word.empty()) break;
        const int found = FindName(word, settings.months);
        if (found >= 0)
            month = found;
        else if (FindName(word, settings.days) < 0)
            return kNoDateFound;
    }
    if (month < 0 || !day) return kNoDateFound;
    const size_t afterDay = reader.at;
    reader.Skip(kBetween);
    const auto year = reader.Number();
    if (!year) reader.at = afterDay;
    if (year && *year >= 100 && *year < 1000) return kInvalidDate;
    return AcceptDate(year ? FullYear(*year) : Today().year, month + 1, day, kRead, date);
}

bool StartsWithNumbersOnly(TextReader reader) {
    if (!reader.Number()) return false;
    reader.Skip(" ,-/");
    return reader.Word().empty();
}

// ---- Words ----

uint8_t ClassAt(const uint8_t* text, int at) {
    return MacCharTable[text[at]].characterClass;
}
bool IsBlankAt(const uint8_t* text, int at) {
    return ClassAt(text, at) & kBlank;
}
bool IsWordAt(const uint8_t* text, int at) {
    return !(ClassAt(text, at) & (kBlank | kOtherSymbol | kPunctuation));
}

bool IsPlainWordCharacter(uint8_t c) {
    constexpr std::string_view kOthers = "\xA7\xAE\xAF\xBE\xBF\xD8\xD9\xDE\xDF";
    return (c >= '0' && c <= '9') || (c >= 'A' && c <= 'Z') || (c >= 'a' && c <= 'z') || (c >= 0x80 && c <= 0x9F) ||
           (c >= 0xCA && c <= 0xCF) || (c >= 0xE5 && c <= 0xEF) || c >= 0xF1 ||
           IsLetterOf(static_cast<char>(c), kOthers);
}

// Connectors belong to a word only between two of its characters.
bool IsBreak(const uint8_t* text, int length, int at) {
    if (at < 0 || at >= length) return true;
    if (IsPlainWordCharacter(text[at])) return false;
    const bool connects = IsLetterOf(static_cast<char>(text[at]), "'-.\xD5");
    return !connects || at == 0 || at + 1 >= length || !IsPlainWordCharacter(text[at - 1]) ||
           !IsPlainWordCharacter(text[at + 1]);
}

bool IsSeparator(uint8_t c) {
    constexpr std::string_view kSeparators("\0\t\r &*+-/<=>\\^|\xAD\xB1\xB2\xB3\xC5\xD0\xD1\xD6", 23);
    return IsLetterOf(static_cast<char>(c), kSeparators);
}

template <typename Change>
void ChangeText(void* text, int16_t length, Change change) {
    auto* characters = static_cast<uint8_t*>(text);
    for (int i = 0; i < length; ++i) characters[i] = change(characters[i]);
}

}  // namespace

void InitInternational() {
    settings = {};
    settings.timeSeparator = Profile("sTime", ":")[0];
    settings.is24Hours = host::GetProfileIntA("intl", "iTime", 0);
    settings.leadingZeros = host::GetProfileIntA("intl", "iTLZero", 0) ? 0xE0 : 0x60;
    settings.morning = Profile("s1159", " AM", 4);
    settings.evening = Profile("s2359", " PM", 4);
    settings.shortPicture = Profile("sShortDate", "M/d/yy", 16);
    settings.longPicture = Profile("sLongDate", "dddd, MMMM d, yyyy", 32);
    settings.dateOrder = OrderOf(settings.shortPicture);
    const size_t separator = settings.shortPicture.find_first_not_of("MmDdYy");
    settings.dateSeparator = separator == std::string::npos ? '/' : settings.shortPicture[separator];
    ReadNames();

    intl0 = {};
    CopyResource(0, &intl0);
    auto setText = [](const char* key, const char* otherwise, uint8_t(&out)[4]) {
        if (const std::string text = Profile(key, out[0] ? "" : otherwise, 3); !text.empty())
            memcpy(out, text.c_str(), std::min<size_t>(text.size() + 1, 4));
    };
    setText("s1159", " AM", intl0.mornStr);
    setText("s2359", " PM", intl0.eveStr);
    SetCurrency(Profile("sCurrency", "", 3));
    const std::pair<const char*, uint8_t*> separators[] = {{"sThousand", &intl0.thousSep},
                                                           {"sDecimal", &intl0.decimalPt},
                                                           {"sDate", &intl0.dateSep},
                                                           {"sTime", &intl0.timeSep},
                                                           {"sList", &intl0.listSep}};
    for (const auto& [key, place] : separators)
        if (const std::string text = Profile(key, ""); !text.empty()) *place = static_cast<uint8_t>(text[0]);
    if (!intl0.timeSep) intl0.timeSep = static_cast<uint8_t>(settings.timeSeparator);
    if (!intl0.dateSep) intl0.dateSep = static_cast<uint8_t>(settings.dateSeparator);
    intl0.dateOrder = static_cast<uint8_t>(host::GetProfileIntA("intl", "iDate", intl0.dateOrder));
    SetShortDate(Profile("sShortDate", "", 16));
    intl0.timeCycle = settings.is24Hours ? 0 : 255;
    intl0.timeFmt = settings.leadingZeros;
    intl0.metricSys = IsMetric() ? 255 : 0;

    intl1 = {};
    CopyNames(settings.days, intl1.days);
    CopyNames(settings.months, intl1.months);
    intl1.abbrLen = static_cast<uint8_t>(settings.abbreviation);
    CopyResource(1, &intl1);
    ReadLongPicture(settings.longPicture, &intl1);
}

Handle GetIntlResource(int16_t id) {
    if (const Handle resource = GetResource('INTL', id)) return resource;
    if (id < 0 || id > 1) return nullptr;
    if (!IsHandle(builtIn[id])) {
        if (id == 0) PtrToHand(&intl0, &builtIn[id], sizeof intl0);
        if (id == 1) PtrToHand(&intl1, &builtIn[id], sizeof intl1);
    }
    return builtIn[id];
}

void StringToNum(ConstStringPtr text, int32_t* number) {
    uint32_t value = 0;
    bool negative = false;
    for (char c : TextOf(text)) {
        if (c == '+' || c == '-') negative = c == '-';
        if (c >= '0' && c <= '9') value = value * 10 + static_cast<uint32_t>(c - '0');
    }
    *number = static_cast<int32_t>(negative ? 0 - value : value);
}

void NumToString(int32_t number, StringPtr text) {
    CopyName(std::to_string(number), text);
}

int16_t IUMagIDString(const void* a, const void* b, int16_t lengthA, int16_t lengthB) {
    const auto *x = static_cast<const uint8_t*>(a), *y = static_cast<const uint8_t*>(b);
    return !std::equal(x, x + std::max<int16_t>(lengthA, 0), y, y + std::max<int16_t>(lengthB, 0),
                       [](uint8_t c, uint8_t d) { return MacCharTable[c].base == MacCharTable[d].base; });
}

int16_t IUMagString(const void* a, const void* b, int16_t lengthA, int16_t lengthB) {
    const auto *x = static_cast<const uint8_t*>(a), *y = static_cast<const uint8_t*>(b);
    const int common = std::min(lengthA, lengthB);
    for (int i = 0; i < common; ++i)
        if (const int difference = MacCharTable[x[i]].base - MacCharTable[y[i]].base) return difference < 0 ? -1 : 1;
    if (lengthA != lengthB) return lengthA < lengthB ? -1 : 1;
    for (int i = 0; i < common; ++i)
        if (const int difference = MacCharTable[x[i]].accent - MacCharTable[y[i]].accent)
            return difference < 0 ? -1 : 1;
    return 0;
}

int16_t IUCompString(ConstStringPtr a, ConstStringPtr b) {
    return IUMagString(a + 1, b + 1, a[0], b[0]);
}
int16_t IUEqualString(ConstStringPtr a, ConstStringPtr b) {
    return IUMagIDString(a + 1, b + 1, a[0], b[0]);
}

void IUDateString(uint32_t seconds, int8_t form, StringPtr text) {
    CopyName(DateText(DateFromSeconds(seconds), form), text);
}
void IUDatePString(uint32_t seconds, int8_t form, StringPtr text, Handle) {
    IUDateString(seconds, form, text);
}

void IULDateString(const int64_t* seconds, int8_t form, StringPtr text, Handle record) {
    const bool useRecord =
        form != shortDate && record && *record && GetHandleSize(record) >= static_cast<Size>(sizeof(Intl1Rec));
    const LongDateRec date = DateFromSeconds(*seconds);
    CopyName(useRecord ? DateTextFrom(*reinterpret_cast<Intl1Rec*>(*record), date, form) : DateText(date, form), text);
}

void IUTimeString(uint32_t seconds, Boolean wantSeconds, StringPtr text) {
    CopyName(TimeText(DateFromSeconds(seconds), wantSeconds, settings), text);
}
void IUTimePString(uint32_t seconds, Boolean wantSeconds, StringPtr text, Handle) {
    IUTimeString(seconds, wantSeconds, text);
}

void IULTimeString(const int64_t* seconds, Boolean wantSeconds, StringPtr text, Handle record) {
    Settings how = settings;
    if (record && *record && GetHandleSize(record) >= static_cast<Size>(sizeof(Intl0Rec))) {
        const auto& from = *reinterpret_cast<Intl0Rec*>(*record);
        how.timeSeparator = static_cast<char>(from.timeSep);
        how.is24Hours = from.timeCycle == 0;
        how.leadingZeros = from.timeFmt;
        how.morning = ShortText(from.mornStr);
        how.evening = ShortText(from.eveStr);
    }
    CopyName(TimeText(DateFromSeconds(*seconds), wantSeconds, how), text);
}

void SecondsToDate(uint32_t seconds, DateTimeRec* date) {
    const LongDateRec from = DateFromSeconds(seconds);
    *date = {from.year, from.month, from.day, from.hour, from.minute, from.second, from.dayOfWeek};
}

void DateToSeconds(const DateTimeRec* date, uint32_t* seconds) {
    const bool known = date->year >= 1904 && date->year <= 2040 && date->month >= 1 && date->month <= 12;
    *seconds = known ? static_cast<uint32_t>(
                           SecondsFromDate(date->year, date->month, date->day, date->hour, date->minute, date->second))
                     : 0;
}

void LongSecondsToDate(const int64_t* seconds, LongDateRec* date) {
    // As far as a year fits 16 bits.
    *date = DateFromSeconds(std::clamp<int64_t>(*seconds, -1094142556800, 973973807999));
}

void LongDateToSeconds(const LongDateRec* date, int64_t* seconds) {
    const int month = std::clamp<int>(date->month, 1, 12);
    *seconds = SecondsFromDate(date->year, month, date->day, date->hour, date->minute, date->second);
}

int16_t ValidDate(const LongDateRec* date, int32_t fields, int64_t* seconds) {
    LongDateRec back;
    LongDateToSeconds(date, seconds);
    LongSecondsToDate(seconds, &back);
    const int16_t *given = &date->era, *made = &back.era;
    for (int field = 0; field < 11; ++field)
        if ((fields >> field & 1) && given[field] != made[field]) return kInvalidDate;
    return kValidDate;
}

int16_t InitDateCache(void*) {
    return 0;
}

int16_t StringToDate(const void* text, int32_t length, void*, int32_t* used, LongDateRec* date) {
    TextReader reader(text, length);
    reader.SkipBlanks();
    const bool isNumeric = StartsWithNumbersOnly(reader);
    int16_t status = isNumeric ? ReadNumericDate(reader, date) : ReadWrittenDate(reader, date);
    if (status < 0) return status;
    if (!reader.AtEnd()) status |= kLeftOver;
    *used = static_cast<int32_t>(reader.at);
    return status;
}

int16_t StringToTime(const void* text, int32_t length, void*, int32_t* used, LongDateRec* time) {
    TextReader reader(text, length);
    reader.SkipBlanks();
    const auto hourRead = reader.Number();
    if (!hourRead || !reader.Take(settings.timeSeparator)) return kNoDateFound;
    const auto minute = reader.Number();
    if (!minute) return kNoDateFound;
    int hour = *hourRead, second = 0;
    if (reader.Take(settings.timeSeparator)) second = reader.Number().value_or(-1);

    const size_t behindDigits = reader.at;
    if (!settings.morning.starts_with(' ') && !settings.evening.starts_with(' ')) reader.SkipBlanks();
    if (reader.TakeText(settings.evening)) {
        if (hour < 12) hour += 12;
    } else if (reader.TakeText(settings.morning)) {
        if (hour == 12) hour = 0;
    } else if (!reader.TakeText(settings.all24)) {
        reader.at = behindDigits;
    }
    const int16_t left = reader.AtEnd() ? 0 : kLeftOver;
    if (hour == 24 && *minute == 0 && second == 0) hour = 0;
    if (hour > 23 || *minute > 59 || second < 0 || second > 59) return static_cast<int16_t>(kInvalidDate | left);
    time->hour = static_cast<int16_t>(hour);
    time->minute = static_cast<int16_t>(*minute);
    time->second = static_cast<int16_t>(second);
    *used = static_cast<int32_t>(reader.at);
    return kRead | left;
}

int16_t CharType(const void* text, int16_t offset) {
    const uint8_t kind = ClassAt(static_cast<const uint8_t*>(text), offset);
    if (kind & kBlank) return 0x0300;
    if (kind & kOtherSymbol) return 0x0200;
    if (kind & kDigit) return 0x0100;
    if (kind & kPunctuation) return 0;
    return static_cast<int16_t>((kind & kCapitalLetter ? 0x4000 : 0) | (kind & kExtendedLetter ? 7 : 1));
}

int16_t CharByte(const void*, int16_t) {
    return 0;
}

void UpperText(void* text, int16_t length) {
    ChangeText(text, length, [](uint8_t c) { return MacCharTable[c].upper; });
}
void LowerText(void* text, int16_t length) {
    ChangeText(text, length, [](uint8_t c) { return MacCharTable[c].lower; });
}
void StripUpperText(void* text, int16_t length) {
    ChangeText(text, length, [](uint8_t c) { return MacCharTable[c].base; });
}
void UprText(void* text, int16_t length) {
    ChangeText(text, length, [](uint8_t c) { return c >= 'a' && c <= 'z' ? static_cast<uint8_t>(c - 32) : c; });
}
void LwrText(void* text, int16_t length) {
    ChangeText(text, length, [](uint8_t c) { return c >= 'A' && c <= 'Z' ? static_cast<uint8_t>(c + 32) : c; });
}

void FindWord(const void* characters, int16_t length, int16_t wanted, Boolean leadingEdge, const void* breakTable,
              int16_t* offsets) {
    const auto* text = static_cast<const uint8_t*>(characters);
    const int offset = std::clamp<int>(wanted, 0, length);
    int start = offset, end = offset;
    auto answer = [&] {
        offsets[0] = static_cast<int16_t>(start);
        offsets[1] = static_cast<int16_t>(end);
    };
    if ((offset == 0 && !leadingEdge) || (offset == length && leadingEdge)) return answer();

    if (!breakTable) {
        if (IsBreak(text, length, offset)) {
            end = std::min<int>(offset + 1, length);
            return answer();
        }
        while (!IsBreak(text, length, start - 1)) --start;
        while (!IsBreak(text, length, end)) ++end;
        return answer();
    }

    if (!leadingEdge || IsWordAt(text, offset))
        while (start > 0 && IsWordAt(text, start - 1)) --start;
    if (!leadingEdge && start == offset) {
        --start;
    } else {
        while (end < length && IsWordAt(text, end)) ++end;
        if (end == start) ++end;
    }
    if (IsBlankAt(text, start)) {
        while (start > 0 && IsBlankAt(text, start - 1)) --start;
        while (end < length && IsBlankAt(text, end)) ++end;
    } else if (breakTable == reinterpret_cast<const void*>(intptr_t{-1})) {
        while (start > 0 && !IsSeparator(text[start - 1])) --start;
        if (!IsSeparator(text[end - 1]))
            while (end < length && !IsSeparator(text[end])) ++end;
        auto isMark = [&](int at) { return ClassAt(text, at) & (kPunctuation | kExtendedLetter); };
        if (end < length && isMark(end) && !isMark(end - 1)) ++end;
    }
    answer();
}

int32_t GetScriptManagerVariable(int16_t) {
    return 0;
}

int32_t GetScript(int16_t, int16_t verb) {
    constexpr int16_t kPreferredFontSize = 82;
    if (verb == kPreferredFontSize) return 0x0015000A;
    DebugStr(" GetScript");
    return 0;
}

int16_t GetAppFont() {
    return 3;
}
int16_t GetSysFont() {
    return 0;
}
int16_t GetDefFontSize() {
    return 12;
}
int16_t GetSysDirection() {
    return 0;
}
int16_t FontScript() {
    return 0;
}
int16_t FontToScript(int16_t) {
    return 0;
}
int16_t TruncString(int16_t, StringPtr, int16_t) {
    return 0;
}

void KeyScript(int16_t) {
    DebugStr(" KeyScript");
}
int32_t ScriptUtil(int32_t) {
    DebugStr(" ScriptUtil");
    return 0;
}
OSErr SetScript(int16_t, int16_t, int32_t) {
    DebugStr(" SetScript");
    return 0;
}
int16_t Pixel2Char(const void*, int16_t, int16_t, int16_t, Boolean*) {
    DebugStr(" Pixel2Char");
    return 0;
}
void DrawJust(const void*, int16_t, int16_t) {
    DebugStr(" DrawJust");
}
void MeasureJust(const void*, int16_t, int16_t, int16_t*) {
    DebugStr(" MEASUREJUST");
}
int16_t ReplaceText(Handle, Handle, ConstStringPtr) {
    DebugStr(" ReplaceTex");
    return 0;
}
