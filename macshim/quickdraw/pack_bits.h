// Runs of equal bytes (or words) written once, as pictures pack their rows.
#pragma once

#include <cstdint>
#include <span>
#include <vector>

// Units of one or two bytes; two-byte units in the order in which they come.
std::vector<uint8_t> PackRow(std::span<const uint8_t> row, size_t unit);
// Fills the row as far as the packed bytes reach, never beyond either end.
void UnpackRow(std::span<const uint8_t> packed, std::span<uint8_t> row, size_t unit);
