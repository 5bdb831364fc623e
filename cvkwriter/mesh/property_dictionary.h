// Named texts of a mesh object. They are visited in an order that depends on their names alone, and go into the file in
// that order.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

namespace kvo {

class PropertyDictionary {
  public:
    struct Entry {
        std::string key, value;
    };

    PropertyDictionary() : buckets_(31) {}
    void Set(std::string_view key, const char* value);  // null removes the key
    const char* Find(std::string_view key) const;       // null when it is not there
    int Count() const { return count_; }

    template <typename Visit>
    void ForEach(Visit visit) const {
        for (const auto& chain : buckets_)
            for (const Entry& entry : chain) visit(entry);
    }

  private:
    std::vector<Entry>& Chain(std::string_view key);
    void Rehash(size_t needed);

    std::vector<std::vector<Entry>> buckets_;
    int count_ = 0;
};

}  // namespace kvo
