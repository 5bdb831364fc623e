// Numbers as the user reads and types them, with the decimal sign of the settings. Files never use these.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

double ParseLocalNumber(std::string_view text);  // 0 without one; always finite

// Codes 0 to 5: so many decimals; 6 and 9: three decimals in that width; any other: six decimals.
std::string FormatLocalNumber(float value, int16_t code);

char DecimalSign();
void SetDecimalSign(char sign);  // instead of that of the settings
