// The general list of the program: items in order, at positions from 1 on. It never owns its items.
#pragma once

#include <algorithm>
#include <cstdint>
#include <vector>

#include "tavex/base/small_blocks.h"

template <typename Item>
class PointerListOf : public SmallBlockObject {
  public:
    int32_t GetCount() const { return static_cast<int32_t>(items.size()); }
    Item* GetAt(int32_t position) const { return items[position - 1]; }
    Item* GetFirst() const { return items.empty() ? nullptr : items.front(); }
    bool Contains(const Item* item) const { return IndexOf(item) != 0; }

    // 0 when it is not there.
    int32_t IndexOf(const Item* item) const {
        const auto found = std::find(items.begin(), items.end(), item);
        return found == items.end() ? 0 : static_cast<int32_t>(found - items.begin()) + 1;
    }

    // Answers the new count.
    int32_t Append(Item* item) {
        items.push_back(item);
        return GetCount();
    }

    // Positions other than 1 to count + 1 change nothing.
    void InsertAt(Item* item, int32_t position) {
        if (position >= 1 && position <= GetCount() + 1) items.insert(items.begin() + position - 1, item);
    }
    void Prepend(Item* item) { InsertAt(item, 1); }

    // At the front when the other one is not there.
    void InsertAfter(Item* item, const Item* other) { InsertAt(item, IndexOf(other) + 1); }

    // The first of several equal ones. Answers the new count.
    int32_t Remove(const Item* item) {
        RemoveAt(IndexOf(item));
        return GetCount();
    }
    void RemoveAt(int32_t position) {
        if (position >= 1 && position <= GetCount()) items.erase(items.begin() + position - 1);
    }
    void RemoveAll() { items.clear(); }

    // Just behind the item that stands at that position now; 0 is the front, beyond the end is the end.
    void MoveTo(Item* item, int32_t position) {
        const int32_t from = IndexOf(item);
        if (from == 0 || from == position) return;
        items.erase(items.begin() + from - 1);
        const int32_t index = from < position ? position - 1 : position;
        items.insert(items.begin() + std::clamp(index, 0, GetCount()), item);
    }

    // A new list of the same items.
    PointerListOf* Clone() const { return new PointerListOf(*this); }

    // The function may append items, which are visited too, and remove some.
    template <typename Function>
    void ForEach(Function function) const {
        for (size_t i = 0; i < items.size(); ++i) function(items[i]);
    }

    // The first or last item for which the predicate holds, or null.
    template <typename Predicate>
    Item* Find(Predicate predicate) const {
        const auto found = std::find_if(items.begin(), items.end(), predicate);
        return found == items.end() ? nullptr : *found;
    }
    template <typename Predicate>
    Item* FindLast(Predicate predicate) const {
        const auto found = std::find_if(items.rbegin(), items.rend(), predicate);
        return found == items.rend() ? nullptr : *found;
    }

    auto begin() const { return items.begin(); }
    auto end() const { return items.end(); }

  private:
    std::vector<Item*> items;
};

// Of items of any kind.
class CPointerList : public PointerListOf<void> {};
