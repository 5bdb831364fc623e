// Binary files in the making, with the low byte first.
#pragma once

#include <bit>
#include <cstdint>
#include <string>

struct Bytes {
    std::string data;

    Bytes& Byte(int value) { return Text(std::string(1, char(value))); }
    Bytes& Short(int value) { return Byte(value).Byte(value >> 8); }
    Bytes& Long(uint32_t value) { return Short(int(value & 0xFFFF)).Short(int(value >> 16)); }
    Bytes& Float(double value) { return Long(std::bit_cast<uint32_t>(float(value))); }
    Bytes& Name(const std::string& name) { return Text(name).Byte(0); }
    Bytes& Text(const std::string& text) {
        data += text;
        return *this;
    }
};
