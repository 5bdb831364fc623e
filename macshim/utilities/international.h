// Numbers, dates, times and the order of texts as the user's settings want them, and the Script Manager's answers for
// the one script there is.
#pragma once

#include "macshim/toolbox_types.h"
#include "macshim/utilities/system.h"

// How numbers, short dates and times are written: the record of 'INTL' 0.
struct Intl0Rec {
    uint8_t decimalPt = 0, thousSep = 0, listSep = 0;
    uint8_t currSym[3] = {};
    uint8_t currFmt = 0;      // 0x80 leading zero, 0x40 trailing zeros, 0x20 minus sign, 0x10 symbol leads
    uint8_t dateOrder = 0;    // 0 month-day-year, 1 day-month-year, 2 year-month-day
    uint8_t shrtDateFmt = 0;  // 0x80 century, 0x40 month with leading zero, 0x20 day with leading zero
    uint8_t dateSep = 0;
    uint8_t timeCycle = 0;  // 0 = 24 hours
    uint8_t timeFmt = 0;    // leading zeros: 0x80 hour, 0x40 minute, 0x20 second
    uint8_t mornStr[4] = {}, eveStr[4] = {};
    uint8_t timeSep = 0;
    uint8_t timeSuff[8] = {};
    uint8_t metricSys = 0;
    int16_t intl0Vers = 0;
};
static_assert(sizeof(Intl0Rec) == 32);

// How long dates are written: the record of 'INTL' 1.
struct Intl1Rec {
    uint8_t days[7][16] = {}, months[12][16] = {};  // with a length byte
    uint8_t suppressDay = 0;                        // bits: 1 weekday, 2 day, 4 month, 8 year are left out
    uint8_t lngDateFmt = 0;                         // the order of the four, two bits each
    uint8_t dayLeading0 = 0;
    uint8_t abbrLen = 0;
    uint8_t st[5][4] = {};  // texts before, between and behind them
    int16_t intl1Vers = 0, localRtn = 0;
};
static_assert(sizeof(Intl1Rec) == 332);

void InitInternational();  // reads the user's settings
Handle GetIntlResource(int16_t id);

void StringToNum(ConstStringPtr text, int32_t* number);
void NumToString(int32_t number, StringPtr text);

// -1, 0, 1 by the letters, then by accents and case; and 0 for texts that differ only in these, else 1.
int16_t IUCompString(ConstStringPtr a, ConstStringPtr b);
int16_t IUMagString(const void* a, const void* b, int16_t lengthA, int16_t lengthB);
int16_t IUEqualString(ConstStringPtr a, ConstStringPtr b);
int16_t IUMagIDString(const void* a, const void* b, int16_t lengthA, int16_t lengthB);

enum DateForm : int8_t { shortDate, longDate, abbrevDate };
void IUDateString(uint32_t seconds, int8_t form, StringPtr text);
void IUDatePString(uint32_t seconds, int8_t form, StringPtr text, Handle intl);
void IULDateString(const int64_t* seconds, int8_t form, StringPtr text, Handle intl1);
void IUTimeString(uint32_t seconds, Boolean wantSeconds, StringPtr text);
void IUTimePString(uint32_t seconds, Boolean wantSeconds, StringPtr text, Handle intl);
void IULTimeString(const int64_t* seconds, Boolean wantSeconds, StringPtr text, Handle intl0);

struct LongDateRec {
    int16_t era = 0, year = 0, month = 0, day = 0, hour = 0, minute = 0, second = 0;
    int16_t dayOfWeek = 0, dayOfYear = 0, weekOfYear = 0, pm = 0, res1 = 0, res2 = 0, res3 = 0;
};
void SecondsToDate(uint32_t seconds, DateTimeRec* date);
void DateToSeconds(const DateTimeRec* date, uint32_t* seconds);  // 0 outside the years 1904 to 2040
void LongSecondsToDate(const int64_t* seconds, LongDateRec* date);
void LongDateToSeconds(const LongDateRec* date, int64_t* seconds);
constexpr int16_t kValidDate = -1, kInvalidDate = static_cast<int16_t>(0x8800),
                  kNoDateFound = static_cast<int16_t>(0x8400);
int16_t ValidDate(const LongDateRec* date, int32_t fields, int64_t* seconds);  // fields: a bit each, from the era on

// Bits of a date or time that was read.
enum : int16_t { kRead = 1, kLeftOver = 2, kOtherSeparator = 4, kMixedSeparators = 0x40 };
int16_t InitDateCache(void* cache);
int16_t StringToDate(const void* text, int32_t length, void* cache, int32_t* used, LongDateRec* date);
int16_t StringToTime(const void* text, int32_t length, void* cache, int32_t* used, LongDateRec* time);

int16_t CharType(const void* text, int16_t offset);
int16_t CharByte(const void* text, int16_t offset);
void UpperText(void* text, int16_t length);  // accents stay
void LowerText(void* text, int16_t length);
void StripUpperText(void* text, int16_t length);  // accents go
void UprText(void* text, int16_t length);         // ASCII letters only
void LwrText(void* text, int16_t length);
// The word at an offset: where it begins and ends. The break table chooses the rules: null, -1 or another.
void FindWord(const void* text, int16_t length, int16_t offset, Boolean leadingEdge, const void* breakTable,
              int16_t* offsets);

int32_t GetScriptManagerVariable(int16_t selector);
int32_t GetScript(int16_t script, int16_t verb);
int16_t GetAppFont();
int16_t GetSysFont();
int16_t GetDefFontSize();
int16_t GetSysDirection();
int16_t FontScript();
int16_t FontToScript(int16_t font);
int16_t TruncString(int16_t width, StringPtr text, int16_t where);
// Nothing to do for a single script.
void KeyScript(int16_t code);
int32_t ScriptUtil(int32_t selector);
OSErr SetScript(int16_t script, int16_t verb, int32_t value);
int16_t Pixel2Char(const void* text, int16_t length, int16_t slop, int16_t pixel, Boolean* leadingEdge);
void DrawJust(const void* text, int16_t length, int16_t slop);
void MeasureJust(const void* text, int16_t length, int16_t slop, int16_t* widths);
int16_t ReplaceText(Handle text, Handle replacement, ConstStringPtr key);
