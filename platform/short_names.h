// Names of any length for records that have room for the start of one only.
#pragma once

#include <map>
#include <set>
#include <string>
#include <string_view>

#include "platform/trimmed.h"

namespace host {

class ShortNames {
  public:
    explicit ShortNames(size_t longest) : longest(longest) {}

    // As much of the name as fits. Where another name has taken that, a number stands in place of the end.
    const std::string& Of(std::string_view name) {
        name = Trimmed(name);
        const auto known = given.find(name);
        if (known != given.end()) return known->second;
        std::string cut(Trimmed(name.substr(0, longest)));
        for (int number = 2; !taken.insert(cut).second; ++number) {
            const std::string ending = "_" + std::to_string(number);
            cut = std::string(name.substr(0, longest - ending.size())) + ending;
        }
        return given.emplace(name, cut).first->second;
    }

  private:
    size_t longest;
    std::map<std::string, std::string, std::less<>> given;
    std::set<std::string> taken;
};

}  // namespace host
