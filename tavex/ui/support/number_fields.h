// Text fields that hold numbers as the user reads and types them.
#pragma once

#include <string_view>

class CEditText;

bool IsNumberText(std::string_view text);  // digits, a decimal sign, a minus before them
bool HoldsNumber(const CEditText& field);
double NumberIn(const CEditText& field);  // 0 for text that is none
void ShowNumber(CEditText& field, int number);
void ShowNumber(CEditText& field, float number);  // with three decimals
