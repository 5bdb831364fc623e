// Decimal records and texts of numbers, elementary functions with clean results at their special points, classes of
// floating-point values. Texts here always have a point; the user's own form is made by the International Utilities.
#pragma once

#include "macshim/toolbox_types.h"

struct decimal {
    int16_t sgn = 0;       // 1 = negative
    int16_t exp = 0;       // power of ten of the last digit
    uint8_t sig[21] = {};  // length byte and at most 20 digits; 'I' = infinity, 'N' = not a number
};

struct decform {
    int8_t style = 0;    // 0 floating, 1 fixed
    int16_t digits = 0;  // all digits, or those after the point
};
constexpr int8_t FLOATDECIMAL = 0, FIXEDDECIMAL = 1;

// The index counts from 1 and comes back behind the last character taken. The prefix tells what was there: 0 no number,
// 1 only zeros, 2 more.
void Str2Dec(ConstStringPtr text, int16_t* index, decimal* number, int16_t* prefix);
double Str2Num(ConstStringPtr text);
void dec2str(const decform* form, const decimal* number, char* text);  // at most 63 characters
void num2str(const decform* form, double number, uint8_t* text);       // with a length byte
void num2dec(const decform* form, double number, decimal* result);
double Dec2Num(const decimal* number);
float dec2f(const decimal* number);
void numtostring(int32_t number, char* text);

// Texts of at most four digits; anything else gives kNoShortDecimal.
constexpr int16_t kNoShortDecimal = -0x8000;
int16_t ParseShortDecimal(const char* text);
char* ShortToDecimal(int16_t number, char* text);

// The dispatchers of the numerics package: operations by number.
void fp68k(const void* source, void* destination, int16_t operation);
void fp68k4(const decform* form, const double* source, decimal* destination, int16_t operation);
int16_t fp68k2(int16_t value, int16_t operation);

double MSH_Sin(double angle);
double MSH_Cos(double angle);
double MSH_Tan(double angle);
double Exp1(double x);  // e^x - 1
double Ln1(double x);   // ln(1 + x)
double Log2(double x);
double XpwrI(double x, int16_t power);
double XpwrY(double x, double power);
double randomx(double* seed);
double annuity(double rate, double periods);
double compound(double rate, double periods);
Fract Fix2Frac(Fixed x);

enum : int16_t { TONEAREST, UPWARD, DOWNWARD, TOWARDZERO };
int16_t GetRound();
int16_t SetRound(int16_t direction);  // other values change nothing
double Rint(double x);
int32_t Num2LongInt(double x);
int16_t Num2Integer(double x);

enum : int16_t { FP_SNAN, FP_QNAN, FP_INFINITE_CLASS, FP_ZERO_CLASS, FP_NORMAL_CLASS, FP_DENORMAL_CLASS };
int16_t classextended(long double x);
int16_t fpclassifyd(double x);
int16_t fpclassifyf(float x);
