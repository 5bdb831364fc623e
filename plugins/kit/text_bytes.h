// Texts and blocks byte by byte: strings with a length byte ("P") and with a zero byte at the end ("C").
#pragma once

#include <cstdint>

// In the same buffer, which keeps its size. A length byte counts up to 255 characters.
char* PToCInPlace(uint8_t* text);
uint8_t* CToPInPlace(char* text);

void CopyPString(const uint8_t* source, uint8_t* destination);
uint8_t* CopyPStr(uint8_t* destination, const uint8_t* source);
inline constexpr auto& CopyPStrBytes = CopyPStr;

char* CStrCopyEnd(char* destination, const char* source);  // the place of the zero byte
char* CopyOverC(char* destination, const char* source);  // no longer than what was there; behind the last byte written

int16_t ParseDecimal16(const char* text);                 // a minus at the start; what is no digit is skipped
char* FormatDecimal16(char* destination, int16_t value);  // the place of the zero byte
int CharIndex(const char* text, char wanted);             // that of the zero byte when there is none
void UpperCaseBytes(char* text, int16_t count);           // letters without accents
void LowerCaseBytes(char* text, int16_t count);

// A count below 1 is no bytes.
void BlockCopy(void* destination, const void* source, int32_t count);  // they may overlap
void BlockCopy16(void* destination, const void* source, uint16_t count);
bool BlockEqual(const void* first, const void* second, int16_t count);
void BlockFill(void* destination, int32_t count, uint8_t byte);
void BlockFill16(void* destination, uint16_t count, uint8_t byte);

int16_t FindSetBit(const void* bits, int16_t end, int16_t start);  // bit 0 is the highest of the first byte; or the end
uint16_t Rotate16(uint16_t value, int count);                      // to the left
