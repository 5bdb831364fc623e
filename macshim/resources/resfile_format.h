// The layout of a resource file, as plain functions between bytes and records: a header, the data of all resources, and
// a map that names them by type, number and name. All numbers are big-endian. Needs no session, no files and no
// handles, so that tools can use it, too.
#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <vector>

namespace resfile {

constexpr uint32_t kDataOffset = 256, kMapHeaderSize = 28, kEmptyMapSize = 30;
constexpr uint32_t kSmallestFile = kDataOffset + kEmptyMapSize;
// What the numbers in a map can reach.
constexpr uint32_t kMostData = 0xFFFFFF, kMostMapOffset = 0xFFFE;

struct Header {
    uint32_t mapOffset = kDataOffset, dataLength = 0, mapLength = kEmptyMapSize;
    std::array<uint8_t, 240> systemArea = {};  // kept as it is
};
// Reads the first 256 bytes of a file of that size. Nothing when the offsets and lengths cannot be true.
std::optional<Header> ReadHeader(std::span<const uint8_t> bytes, uint64_t fileSize);

struct Resource {
    uint32_t type = 0;
    int16_t id = 0;
    uint8_t attributes = 0;
    std::optional<std::string> name;  // as stored
    uint32_t offset = 0;              // of its length word, from the start of the data
};
struct Map {
    std::vector<Resource> resources;  // by type, in the order of the file
    std::array<uint8_t, 8> reserved = {};
};
std::optional<Map> ReadMap(std::span<const uint8_t> bytes);

// A resource with its data on the way into a file.
struct Item {
    uint32_t type = 0;
    int16_t id = 0;
    uint8_t attributes = 0;
    std::optional<std::string> name;
    std::span<const uint8_t> data;
    uint32_t place = 0;   // data lies in the order of these
    uint32_t offset = 0;  // filled by writing
};
// The whole file, or nothing when it would be larger than the layout can hold.
std::optional<std::vector<uint8_t>> Write(std::span<Item> items, const Header& header = {},
                                          const std::array<uint8_t, 8>& reserved = {});

}  // namespace resfile
