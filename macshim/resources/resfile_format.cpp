#include "macshim/resources/resfile_format.h"

namespace resfile {

namespace {

constexpr uint32_t kTypeEntry = 8, kReferenceEntry = 12, kMostGap = 16;
constexpr uint16_t kNoList = 0xFFFF, kNoName = 0xFFFF;
constexpr uint8_t kStoredAttributes = 0x7F;  // the other one has a meaning only while a file is open

// Reads big-endian numbers; whatever lies outside is 0 and makes the reader unsound.
class Reader {
  public:
    explicit Reader(std::span<const uint8_t> bytes) : bytes(bytes) {}

    uint32_t Number(size_t at, int count) {
        uint32_t value = 0;
        if (!Has(at, count)) return 0;
        for (int i = 0; i < count; ++i) value = value << 8 | bytes[at + i];
        return value;
    }
    uint16_t Word(size_t at) { return static_cast<uint16_t>(Number(at, 2)); }
    uint32_t Long(size_t at) { return Number(at, 4); }
    std::string Text(size_t at) {
        const size_t length = Number(at, 1);
        if (!Has(at + 1, length)) return {};
        return {reinterpret_cast<const char*>(bytes.data()) + at + 1, length};
    }
    bool Has(size_t at, size_t count) {
        const bool has = at <= bytes.size() && count <= bytes.size() - at;
        sound &= has;
        return has;
    }
    bool IsSound() const { return sound; }

  private:
    std::span<const uint8_t> bytes;
    bool sound = true;
};

class Writer {
  public:
    void Number(uint64_t value, int count) {
        for (int i = count - 1; i >= 0; --i) bytes.push_back(static_cast<uint8_t>(value >> 8 * i));
    }
    void Bytes(std::span<const uint8_t> more) { bytes.insert(bytes.end(), more.begin(), more.end()); }
    void Text(const std::string& text) {
        Number(text.size(), 1);
        bytes.insert(bytes.end(), text.begin(), text.end());
    }
    std::vector<uint8_t> bytes;
};

struct TypeList {
    uint32_t type;
    std::vector<const Item*> items;
};

std::vector<TypeList> ByType(std::span<const Item> items) {
    std::vector<TypeList> types;
    std::unordered_map<uint32_t, size_t> places;
    for (const Item& item : items) {
        const auto [place, isNew] = places.try_emplace(item.type, types.size());
        if (isNew) types.push_back({item.type, {}});
        types[place->second].items.push_back(&item);
    }
    // Each list must begin where 16 bits reach it: with very many resources the longest list has to come last.
    if (items.size() * kReferenceEntry > kMostMapOffset)
        std::stable_sort(types.begin(), types.end(),
                         [](const TypeList& a, const TypeList& b) { return a.items.size() < b.items.size(); });
    return types;
}

// Puts the data of all items in place; false when it is too much.
bool WriteData(std::span<Item> items, Writer& writer) {
    std::vector<Item*> order;
    for (Item& item : items) order.push_back(&item);
    std::stable_sort(order.begin(), order.end(), [](const Item* a, const Item* b) { return a->place < b->place; });
    for (Item* item : order) {
        const size_t offset = writer.bytes.size() - kDataOffset;
        if (offset > kMostData || item->data.size() > INT32_MAX - offset) return false;
        item->offset = static_cast<uint32_t>(offset);
        writer.Number(item->data.size(), 4);
        writer.Bytes(item->data);
    }
    return true;
}

// The map behind its four header numbers.
std::optional<std::vector<uint8_t>> MapFrom(std::span<const Item> items, const std::array<uint8_t, 8>& reserved) {
    const std::vector<TypeList> types = ByType(items);
    const size_t typeListSize = 2 + types.size() * kTypeEntry;
    const size_t namesAt = kMapHeaderSize + typeListSize + items.size() * kReferenceEntry;
    const bool anyName =
        std::any_of(items.begin(), items.end(), [](const Item& item) { return item.name.has_value(); });
    if (anyName && namesAt > kMostMapOffset) return {};

    Writer map, references, names;
    map.Bytes(reserved);
    map.Number(kMapHeaderSize, 2);
    map.Number(std::min<size_t>(namesAt, kMostMapOffset), 2);
    map.Number(types.size() - 1, 2);
    for (const TypeList& list : types) {
        const size_t listAt = typeListSize + references.bytes.size();
        if (listAt > kMostMapOffset || list.items.size() > 0xFFFF) return {};
        map.Number(list.type, 4);
        map.Number(list.items.size() - 1, 2);
        map.Number(listAt, 2);
        for (const Item* item : list.items) {
            if (item->name && names.bytes.size() >= kNoName) return {};
            references.Number(static_cast<uint16_t>(item->id), 2);
            references.Number(item->name ? names.bytes.size() : kNoName, 2);
            references.Number(item->attributes & kStoredAttributes, 1);
            references.Number(item->offset, 3);
            references.Number(0, 4);
            if (item->name) names.Text(item->name->substr(0, 255));
        }
    }
    map.Bytes(references.bytes);
    map.Bytes(names.bytes);
    return map.bytes;
}

}  // namespace

std::optional<Header> ReadHeader(std::span<const uint8_t> bytes, uint64_t fileSize) {
    if (bytes.size() < kDataOffset || fileSize < kSmallestFile) return {};
    Reader reader(bytes);
    Header header;
    const uint32_t dataOffset = reader.Long(0);
    header.mapOffset = reader.Long(4);
    header.dataLength = reader.Long(8);
    header.mapLength = reader.Long(12);
    std::copy_n(bytes.begin() + 16, header.systemArea.size(), header.systemArea.begin());

    const uint64_t dataEnd = uint64_t{kDataOffset} + header.dataLength;
    const bool sound = dataOffset == kDataOffset && header.mapOffset >= dataEnd &&
                       header.mapOffset <= dataEnd + kMostGap &&
                       uint64_t{header.mapOffset} + header.mapLength <= fileSize && header.mapLength >= kEmptyMapSize;
    return sound ? std::optional(header) : std::nullopt;
}

std::optional<Map> ReadMap(std::span<const uint8_t> bytes) {
    Reader reader(bytes);
    Map map;
    if (!reader.Has(0, kMapHeaderSize)) return {};
    std::copy_n(bytes.begin() + 16, map.reserved.size(), map.reserved.begin());
    const size_t typesAt = reader.Word(24), namesAt = reader.Word(26);
    const size_t types = static_cast<uint16_t>(reader.Word(typesAt) + 1);
    if (!reader.Has(typesAt + 2, types * kTypeEntry)) return {};

    for (size_t i = 0; i < types; ++i) {
        const size_t entry = typesAt + 2 + i * kTypeEntry;
        const uint32_t type = reader.Long(entry);
        const size_t count = static_cast<uint16_t>(reader.Word(entry + 4) + 1), list = reader.Word(entry + 6);
        if (list == kNoList || count == 0) continue;
        // Lists that overlap could stand for far more resources than the map has room for.
        if (!reader.Has(typesAt + list, count * kReferenceEntry) ||
            (map.resources.size() + count) * kReferenceEntry > bytes.size())
            return {};
        for (size_t k = 0; k < count; ++k) {
            const size_t at = typesAt + list + k * kReferenceEntry;
            Resource& resource = map.resources.emplace_back();
            resource.type = type;
            resource.id = static_cast<int16_t>(reader.Word(at));
            if (const uint16_t name = reader.Word(at + 2); name != kNoName) resource.name = reader.Text(namesAt + name);
            resource.attributes = static_cast<uint8_t>(reader.Number(at + 4, 1) & kStoredAttributes);
            resource.offset = reader.Number(at + 5, 3);
        }
    }
    return reader.IsSound() ? std::optional(std::move(map)) : std::nullopt;
}

std::optional<std::vector<uint8_t>> Write(std::span<Item> items, const Header& header,
                                          const std::array<uint8_t, 8>& reserved) {
    Writer file;
    size_t dataSize = 0;
    for (const Item& item : items) dataSize += item.data.size() + 4;
    file.bytes.reserve(kDataOffset + dataSize + items.size() * 2 * kReferenceEntry);
    file.bytes.resize(kDataOffset);
    if (!WriteData(items, file)) return {};
    const auto map = MapFrom(items, reserved);
    if (!map) return {};

    const size_t mapAt = file.bytes.size();
    Writer numbers;
    for (size_t number : {size_t{kDataOffset}, mapAt, mapAt - kDataOffset, 16 + map->size()}) numbers.Number(number, 4);
    file.Bytes(numbers.bytes);
    file.Bytes(*map);
    std::copy(numbers.bytes.begin(), numbers.bytes.end(), file.bytes.begin());
    std::copy(header.systemArea.begin(), header.systemArea.end(), file.bytes.begin() + 16);
    return std::move(file.bytes);
}

}  // namespace resfile
