// Reads little-endian values from bytes that may be damaged.
#pragma once

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <cstring>
#include <span>
#include <string>

namespace kelidra {

// Thrown by the reader, and by its users for values that make no sense.
struct DamagedData {};

class ByteReader {
  public:
    explicit ByteReader(std::span<const uint8_t> bytes) : rest(bytes) {}
    explicit ByteReader(std::string_view bytes) : rest(reinterpret_cast<const uint8_t*>(bytes.data()), bytes.size()) {}

    bool AtEnd() const { return rest.empty(); }
    std::span<const uint8_t> Rest() const { return rest; }

    std::span<const uint8_t> Take(size_t count) {
        if (count > rest.size()) throw DamagedData();
        const auto taken = rest.first(count);
        rest = rest.subspan(count);
        return taken;
    }

    template <typename Number>
    Number Read() {
        Number number;
        std::memcpy(&number, Take(sizeof number).data(), sizeof number);
        return number;
    }

    // Small enough that sums and products of a few stay finite.
    float Float() {
        const auto value = Read<float>();
        if (!(std::abs(value) <= 1e9f)) throw DamagedData();
        return value;
    }

    std::string Text() { return Text(std::ranges::find(rest, 0) - rest.begin() + 1); }  // up to its zero
    std::string Text(size_t fieldSize) {
        const auto field = Take(fieldSize);
        return {field.begin(), std::ranges::find(field, 0)};
    }

  private:
    std::span<const uint8_t> rest;
};

}  // namespace kelidra
