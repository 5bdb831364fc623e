// Splits a line of text into words and numbers. Each routine moves the cursor behind what it has read, and leaves it
// alone when it answers false. Lines end with a zero byte.
#pragma once

#include <cstdint>
#include <string>

const char* SkipBlanks(const char*& cursor);  // also control characters but CR, and everything from 0x80 on
bool ReadNonBlank(const char*& cursor, std::string& text);
// Letters, digits and underlines, a letter first. The first 62 are kept.
bool ReadWord(const char*& cursor, std::string& word, bool upperCase);
bool ReadQuoted(const char*& cursor, std::string& text);  // between double quotes in the same line

bool ParseNumber(const char*& cursor, int32_t* number);  // 42, -42, 0x2A, 052
bool ReadShort(const char*& cursor, int16_t* number);    // decimal
bool ReadDouble(const char*& cursor, double* number);
// Result: the characters read, with blanks before the number.
int StringToDouble(const char* text, int count, double* number);

// Two characters, each from 0 to 9 or from A on in any case.
bool ReadHexByte(const char*& cursor, uint8_t* byte);

// These lower a count with each character, and stop when it is used up.
void SkipCountedBlanks(const char*& cursor, int& count);
int ReadCountedInt(const char*& cursor, int& count);                      // with a sign
int ReadCountedDigits(const char*& cursor, int& count, double* number);   // result: how many digits
bool ReadCountedSigned(const char*& cursor, int& count, double* number);  // result: it is negative

// The place of the first character that is the one, or is another one; the count when there is none.
int FindByte(const char* text, int count, char byte);
int SkipByte(const char* text, int count, char byte);
