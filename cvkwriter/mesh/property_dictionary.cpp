#include "cvkwriter/mesh/property_dictionary.h"

#include <algorithm>

namespace kvo {

namespace {

constexpr uint32_t kBucketCounts[] = {31,       61,        127,       251,       509,        1021,       2039,
                                      4093,     8191,      16381,     32749,     65521,      131071,     262139,
                                      524287,   1048573,   2097143,   4194301,   8388593,    16777213,   33554393,
                                      67108859, 134217689, 268435399, 536870909, 1073741789, 2147483647, 4294967291};

uint32_t Hash(std::string_view key) {
    uint32_t hash = 0;
    for (const char c : key) hash = hash * 33 + uint32_t(int32_t(static_cast<signed char>(c)));
    return hash;
}

}  // namespace

std::vector<PropertyDictionary::Entry>& PropertyDictionary::Chain(std::string_view key) {
    return buckets_[Hash(key) % buckets_.size()];
}

const char* PropertyDictionary::Find(std::string_view key) const {
    for (const Entry& entry : buckets_[Hash(key) % buckets_.size()])
        if (entry.key == key) return entry.value.c_str();
    return nullptr;
}

void PropertyDictionary::Set(std::string_view key, const char* value) {
    const auto found = std::ranges::find(Chain(key), key, &Entry::key);
    if (found != Chain(key).end()) {
        if (value) {
            found->value = value;
        } else {
            Chain(key).erase(found);
            --count_;
        }
        return;
    }
    if (!value) return;
    if (size_t(count_) + 1 > buckets_.size() * 2) Rehash(count_ + 1);
    Chain(key).insert(Chain(key).begin(), {std::string(key), value});
    ++count_;
}

void PropertyDictionary::Rehash(size_t needed) {
    std::vector<std::vector<Entry>> old(*std::ranges::lower_bound(kBucketCounts, needed));
    old.swap(buckets_);
    for (auto& chain : old)
        for (Entry& entry : chain) Chain(entry.key).insert(Chain(entry.key).begin(), std::move(entry));
}

}  // namespace kvo
