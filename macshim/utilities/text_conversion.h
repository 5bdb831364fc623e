// Text between the Macintosh and the Windows character set, between strings with a length byte and zero-terminated
// ones, and routines for strings with a length byte.
#pragma once

#include "macshim/toolbox_types.h"

enum MacToAnsiOption {
    kNoExpansion = 1,  // otherwise the trademark sign, the ellipsis and curly quotes become plain characters
    kDropLineEnds = 2,
    kMeasureText = 4,     // QuickDraw follows each character
    kDoubleByteText = 8,  // first bytes keep their second one, nothing is translated
};
// Results are bytes written; nothing is terminated. Without expansion both work in place, with it text can grow to four
// times its length. As long as there is no graphics port, text is copied as it is.
int16_t MSH_MacToAnsiBuf(const void* source, void* destination, int16_t length, int options);
int16_t MSH_AnsiToMacBuf(const void* source, void* destination, int16_t count);  // up to a zero byte
// Off = characters from 0x80 up pass as they are, both ways.
int32_t SetCharTranslation(int32_t on);

// One character, without regard to the switch above.
uint8_t AnsiFromMac(uint8_t character);
uint8_t MacFromAnsi(uint8_t character);

// Source and destination may be the same.
int16_t MSH_CopyPtoP(const void* source, void* destination);    // the length
char* MSH_CopyPtoC(const void* source, void* destination);      // the destination
StringPtr MSH_CopyCtoP(const void* source, void* destination);  // cut to 255 characters

// All strings here have a length byte. What would pass 255 characters is cut.
int16_t PLstrlen(ConstStringPtr string);
int16_t PLstrcmp(ConstStringPtr a, ConstStringPtr b);
int16_t PLstrncmp(ConstStringPtr a, ConstStringPtr b, int16_t count);
StringPtr PLstrcpy(StringPtr destination, ConstStringPtr source);
StringPtr PLstrncpy(StringPtr destination, ConstStringPtr source, int16_t count);
StringPtr PLstrcat(StringPtr destination, ConstStringPtr source);
StringPtr PLstrncat(StringPtr destination, ConstStringPtr source, int16_t count);
// Addresses within the string, or null.
StringPtr PLstrchr(ConstStringPtr string, int16_t character);
StringPtr PLstrrchr(ConstStringPtr string, int16_t character);
StringPtr PLstrpbrk(ConstStringPtr string, ConstStringPtr set);
StringPtr PLstrstr(ConstStringPtr string, ConstStringPtr pattern);
int16_t PLstrspn(ConstStringPtr string, ConstStringPtr set);
int16_t PLpos(ConstStringPtr pattern, ConstStringPtr string);  // from 1; 0 = not there

// What text drawing sets and reads around a conversion.
struct TextConversionState {
    bool masked = false;                           // TextEdit hides what is typed: every character comes out as '*'
    int16_t spaces = 0;                            // seen by the last conversion
    void (*measure)(uint8_t character) = nullptr;  // called for each character under kMeasureText
};
extern TextConversionState textConversion;
