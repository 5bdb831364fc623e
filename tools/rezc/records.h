// Turns the records of sources into the resources of a file.
#pragma once

#include <cstdint>
#include <map>
#include <string>
#include <vector>

#include "tools/rezc/source.h"

namespace rezc {

// Numbers go out big-endian, as resource files have them.
class Bytes {
  public:
    Bytes& Byte(int value) { return data.push_back(uint8_t(value)), *this; }
    Bytes& Short(int value) { return Byte(value >> 8).Byte(value); }
    Bytes& Long(int64_t value) { return Short(int(value >> 16)).Short(int(value)); }
    Bytes& Rect(int left, int top, int width, int height) {
        return Short(top).Short(left).Short(top + height).Short(left + width);
    }
    Bytes& Raw(const std::string& text) { return data.insert(data.end(), text.begin(), text.end()), *this; }
    Bytes& PString(const std::string& text) { return Byte(int(text.size())).Raw(text); }  // at most 255
    Bytes& Even() { return data.size() % 2 ? Byte(0) : *this; }

    std::vector<uint8_t> data;
};

class ResourceSet {
  public:
    explicit ResourceSet(std::filesystem::path sources) : folder(std::move(sources)) {}
    void Add(uint32_t type, int id, const Line& from, std::vector<uint8_t> data, const std::string& name = {});
    void Compile(const Line& record);
    void CompileView(const Line& record);
    std::vector<uint8_t> File() const;  // fails when it is too large

  private:
    const std::filesystem::path folder;  // where drawings and models lie
    struct Entry {
        std::vector<uint8_t> data;
        std::string name;
    };
    std::map<std::pair<uint32_t, int>, Entry> entries;
    std::map<int, std::string> commands;  // each stands in one menu item only
    std::map<int, std::map<int, std::string>> lists;
    int nextViewId = 128;

    friend struct Compilers;
};

}  // namespace rezc
