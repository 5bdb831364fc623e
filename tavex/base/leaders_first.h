// Puts those who follow others behind them.
#pragma once

#include <algorithm>
#include <vector>

// Waits(item, rest) tells whether an item follows one of those that are left. Who follow each other keep their order.
template <typename Item, typename Waits>
std::vector<Item*> LeadersFirst(std::vector<Item*> rest, Waits waits) {
    std::vector<Item*> order;
    while (!rest.empty()) {
        const auto next = std::ranges::find_if_not(rest, [&](const Item* item) { return waits(*item, rest); });
        order.push_back(next == rest.end() ? rest.front() : *next);
        std::erase(rest, order.back());
    }
    return order;
}
