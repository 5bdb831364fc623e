// Text fields that hold numbers as the user reads and types them.
#pragma once

#include <cstdint>
#include <string_view>

class CDialogText;
class CEditText;

bool IsNumberText(std::string_view text);  // digits, the decimal sign of the settings, a minus before them; or nothing
bool HoldsNumber(const CEditText& field);  // not when it is empty
bool CheckNumber(CDialogText& field);      // refuses what is none; empty stands for 0
bool CheckNumber(CDialogText& field, float least, float greatest);
double NumberIn(const CEditText& field);  // 0 for text that is none
// The present number while the field still shows it: confirmed, it is not rounded.
float NumberIn(const CEditText& field, float present, int16_t decimals = 3);
void ShowNumber(CEditText& field, int number);
void ShowNumber(CEditText& field, float number);  // with three decimals
