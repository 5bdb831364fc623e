#include "platform/host_names.h"

#include <mutex>

#include "platform/locale.h"

namespace host {

namespace {

constexpr char kMark = '~';
constexpr std::string_view kHashDigits = "0123456789abcdefghijklmnopqrstuv";
constexpr size_t kHashLength = 10, kMostKept = 6;
// Whole paths must fit in 255 characters.
constexpr size_t kLongestStem = 60, kLongestExtension = 16;
constexpr std::string_view kNotInWindowsNames = "\\:|<>\"?*";

struct StandIn {
    std::string kept, hostStem;
};

struct Remembered {
    std::mutex lock;
    std::unordered_map<std::string, StandIn> byHash;
};

Remembered& StandIns() {
    static Remembered& remembered = *new Remembered;  // files are still closed while the process ends
    return remembered;
}

// Scenes store stand-ins: this must never change.
std::string HashOf(std::string_view hostStem) {
    uint64_t hash = 0xCBF29CE484222325;
    for (const char c : hostStem) hash = (hash ^ uint8_t(c)) * 0x100000001B3;
    hash ^= hash >> 32;
    std::string digits;
    for (; digits.size() < kHashLength; hash /= kHashDigits.size()) digits += kHashDigits[hash % kHashDigits.size()];
    return digits;
}

// The next mark that is followed by what may be a hash.
size_t FindMark(std::string_view text, size_t from = 0) {
    for (size_t at = text.find(kMark, from); at != text.npos; at = text.find(kMark, at + 1)) {
        const std::string hash = LowerCase(text.substr(at + 1, kHashLength));
        if (hash.size() == kHashLength && hash.find_first_not_of(kHashDigits) == hash.npos) return at;
    }
    return text.npos;
}

std::optional<StandIn> StandInAt(std::string_view text, size_t mark) {
    Remembered& remembered = StandIns();
    const std::lock_guard guard(remembered.lock);
    const auto found = remembered.byHash.find(LowerCase(text.substr(mark + 1, kHashLength)));
    if (found == remembered.byHash.end() || !LowerCase(text.substr(0, mark)).ends_with(found->second.kept)) return {};
    return found->second;
}

bool CanBeSpelled(std::string_view hostText, size_t longest) {
    const std::string text = WindowsFromUtf8(hostText);  // '?' for what it lacks
    return text.size() <= longest && text.find_first_of(kNotInWindowsNames) == text.npos &&
           std::ranges::none_of(text, [](char c) { return uint8_t(c) < ' '; }) && !text.ends_with('.') &&
           !text.ends_with(' ') && !text.starts_with(' ') && FindMark(text) == text.npos;
}

std::string StandInFor(std::string_view hostStem) {
    std::string kept = hostStem.starts_with('.') ? "." : "";  // hidden stays hidden
    for (const char c : hostStem)
        if (kept.size() < kMostKept && isascii(c) && isalnum(c)) kept += LowerCase(c);
    const std::string hash = HashOf(hostStem);
    Remembered& remembered = StandIns();
    const std::lock_guard guard(remembered.lock);
    remembered.byHash.try_emplace(hash, StandIn{kept, std::string(hostStem)});
    return kept + kMark + hash;
}

size_t FindDrivePath(std::string_view text, size_t from) {
    for (size_t at = text.find("C:\\", from); at != text.npos; at = text.find("C:\\", at + 1))
        if (at == 0 || !isalnum(uint8_t(text[at - 1]))) return at;
    return text.npos;
}

}  // namespace

std::string WindowsName(std::string_view hostName) {
    if (hostName == "." || hostName == "..") return std::string(hostName);
    size_t point = hostName.rfind('.');
    if (point == 0 || point == hostName.npos || !CanBeSpelled(hostName.substr(point), kLongestExtension))
        point = hostName.size();
    const std::string_view stem = hostName.substr(0, point);
    if (CanBeSpelled(stem, kLongestStem)) return WindowsFromUtf8(hostName);
    return StandInFor(stem) + WindowsFromUtf8(hostName.substr(point));
}

std::string HostSpelling(std::string_view text) {
    std::string spelled;
    for (size_t mark = FindMark(text); mark != text.npos; mark = FindMark(text)) {
        const size_t end = mark + 1 + kHashLength;
        const auto standIn = StandInAt(text, mark);
        spelled += standIn ? Utf8FromWindows(text.substr(0, mark - standIn->kept.size())) + standIn->hostStem
                           : Utf8FromWindows(text.substr(0, end));
        text.remove_prefix(end);
    }
    return spelled + Utf8FromWindows(text);
}

bool HoldsUnknownStandIn(std::string_view text) {
    for (size_t mark = FindMark(text); mark != text.npos; mark = FindMark(text, mark + 1))
        if (!StandInAt(text, mark)) return true;
    return false;
}

std::string NameFromFile(std::string_view name) {
    constexpr char32_t kLastCharacter = 0x10FFFF;
    const std::u32string characters = UnicodeFromUtf8(name);
    if (std::ranges::any_of(characters, [](char32_t c) { return c > kLastCharacter; })) return std::string(name);
    if (std::ranges::all_of(characters, [](char32_t c) { return WindowsCharacter(c).has_value(); }))
        return WindowsFromUtf8(name);
    const size_t end = name.find_last_of("/\\");
    if (end == name.npos) return WindowsName(name);
    return NameFromFile(name.substr(0, end)) + name[end] + NameFromFile(name.substr(end + 1));
}

// Names may hold blanks, so nothing tells where a path ends: every backslash after its beginning counts.
std::string WithHostSeparators(std::string_view windowsText) {
    std::string text(windowsText);
    const size_t first = FindDrivePath(text, 0);
    if (first == text.npos) return text;
    for (size_t at = first; at != text.npos; at = FindDrivePath(text, at)) text.erase(at, 2);
    std::replace(text.begin() + ptrdiff_t(first), text.end(), '\\', '/');
    return text;
}

std::string ShownText(std::string_view windowsText) {
    return HostSpelling(WithHostSeparators(windowsText));
}

}  // namespace host
