// The pairs of vertices that wait to be contracted, by their numbers: the cheapest first, and of equal ones the oldest.
#pragma once

#include <algorithm>
#include <cstdint>
#include <utility>
#include <vector>

namespace kvo {

class PairQueue {
  public:
    int Count() const { return count_; }

    void Enqueue(int pair, float cost) {
        if (size_t(pair) >= entryOf_.size()) entryOf_.resize(size_t(pair) + 1);
        entryOf_[size_t(pair)] = ++entries_;
        ++count_;
        heap_.push_back({cost, pair, entries_});
        std::push_heap(heap_.begin(), heap_.end());
    }
    void Dequeue(int pair) { count_ -= std::exchange(entryOf_[size_t(pair)], 0) != 0; }  // if it is in the queue

    int TakeCheapest() {  // -1: there is none
        while (!heap_.empty()) {
            std::pop_heap(heap_.begin(), heap_.end());
            const Entry entry = heap_.back();
            heap_.pop_back();
            if (entryOf_[size_t(entry.pair)] == entry.number) return Dequeue(entry.pair), entry.pair;
        }
        return -1;
    }

  private:
    struct Entry {
        float cost;
        int pair;
        uint64_t number;
        bool operator<(const Entry& other) const {  // the heap has its largest in front
            return cost != other.cost ? cost > other.cost : number > other.number;
        }
    };
    std::vector<Entry> heap_;        // entries whose pair has another number are void
    std::vector<uint64_t> entryOf_;  // 0 = none
    uint64_t entries_ = 0;
    int count_ = 0;
};

}  // namespace kvo
