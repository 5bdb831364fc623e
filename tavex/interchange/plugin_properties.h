// What a plug-in library tells about itself before it is called.
#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <string>

struct PiplInfo {
    uint32_t kind = 0;
    std::string name, category;
    int32_t version = 0;
    std::string entryName;  // of the function that answers selectors
};

// Nothing when the list is damaged.
std::optional<PiplInfo> ParsePipl(std::span<const uint8_t> list);
