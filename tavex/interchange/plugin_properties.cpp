#include "tavex/interchange/plugin_properties.h"

#include <algorithm>

namespace {

constexpr size_t kListHead = 10, kPropertyHead = 16, kLongestEntryName = 256;

// Little-endian. Codes of four characters are numbers, too.
uint32_t NumberAt(std::span<const uint8_t> bytes, size_t place) {
    uint32_t number = 0;
    for (size_t i = std::min(place + 4, bytes.size()); i > place; --i) number = number << 8 | bytes[i - 1];
    return number;
}

std::string PascalText(std::span<const uint8_t> data) {
    if (data.empty()) return {};
    const auto text = data.subspan(1, std::min<size_t>(data[0], data.size() - 1));
    return {text.begin(), text.end()};
}

std::string CText(std::span<const uint8_t> data) {
    const auto text = data.first(std::min(data.size(), kLongestEntryName));
    return {text.begin(), std::ranges::find(text, 0)};
}

}  // namespace

std::optional<PiplInfo> ParsePipl(std::span<const uint8_t> list) {
    if (list.size() < kListHead) return std::nullopt;
    PiplInfo info;
    std::span<const uint8_t> rest = list.subspan(kListHead);
    for (uint32_t count = NumberAt(list, 6); count > 0; --count) {
        if (rest.size() < kPropertyHead) return std::nullopt;
        const uint32_t key = NumberAt(rest, 4), length = NumberAt(rest, 12);
        rest = rest.subspan(kPropertyHead);
        if (length > rest.size()) return std::nullopt;
        const std::span<const uint8_t> data = rest.first(length);
        switch (key) {
            case 'kind': info.kind = NumberAt(data, 0); break;
            case 'name': info.name = PascalText(data); break;
            case 'catg': info.category = PascalText(data); break;
            case 'vers':
            case 'ivrs': info.version = int32_t(NumberAt(data, 0)); break;
            case 'wx86': info.entryName = CText(data); break;
        }
        rest = rest.subspan(std::min<size_t>((size_t(length) + 3) / 4 * 4, rest.size()));
    }
    return info;
}
