#include "macshim/decimal_arithmetic.h"

#include <bit>
#include <cmath>

#include "macshim/utilities/system.h"

namespace {

constexpr size_t kMostDigits = 20;
constexpr double kFullTurn = 6.283185307179586, kLargeAngle = 25.132741228718345;  // 2 pi, 8 pi

int16_t roundingDirection = TONEAREST;

std::string_view DigitsOf(const decimal& number) {
    return {reinterpret_cast<const char*>(number.sig + 1), std::min<size_t>(number.sig[0], kMostDigits)};
}

void SetDigits(decimal* number, std::string_view digits) {
    number->sig[0] = static_cast<uint8_t>(std::min(digits.size(), kMostDigits));
    memcpy(number->sig + 1, digits.data(), number->sig[0]);
}

bool IsDigit(char c) {
    return c >= '0' && c <= '9';
}

int16_t Clamp16(int value) {
    return static_cast<int16_t>(std::clamp(value, INT16_MIN, INT16_MAX));
}

// Rounds digits so that the last one stands at the given power of ten.
void RoundAt(std::string* digits, int* exponent, int last) {
    const int drop = last - *exponent;
    if (drop <= 0) return;
    const int kept = static_cast<int>(digits->size()) - drop;
    const bool up = kept >= 0 && (*digits)[kept] >= '5';
    digits->resize(std::max(kept, 0));
    *exponent = last;
    if (!up) return;
    size_t i = digits->size();
    while (i > 0 && (*digits)[i - 1] == '9') (*digits)[--i] = '0';
    if (i > 0)
        ++(*digits)[i - 1];
    else
        digits->insert(0, "1");
}

std::string ExponentText(int exponent) {
    char text[8];
    return (exponent < 0 ? "e" : "e+") + std::string(ShortToDecimal(Clamp16(exponent), text));
}

// One digit, a point and the others; at least so many after the point.
std::string FloatingText(std::string_view digits, int exponent, size_t atLeast) {
    std::string text(digits.substr(0, 1)), rest(digits.substr(std::min<size_t>(digits.size(), 1)));
    if (rest.size() < atLeast) rest.resize(atLeast, '0');
    if (!rest.empty()) text += "." + rest;
    return text + ExponentText(exponent + static_cast<int>(digits.size()) - 1);
}

// Digits with the point where it belongs; so many after it.
std::string FixedText(std::string digits, int exponent, size_t after) {
    if (exponent > 0) digits.append(exponent, '0');
    const size_t fraction = static_cast<size_t>(std::max(-exponent, 0));
    if (digits.size() <= fraction) digits.insert(0, fraction + 1 - digits.size(), '0');
    std::string text = digits.substr(0, digits.size() - fraction), rest = digits.substr(digits.size() - fraction);
    if (rest.size() < after) rest.resize(after, '0');
    return rest.empty() ? text : text + "." + rest;
}

double ReducedAngle(double angle) {
    return std::abs(angle) > kLargeAngle ? std::fmod(angle, kFullTurn) : angle;
}

// Sine and cosine of pi/2, pi ... are exactly 0 and 1.
double Snap(double value) {
    constexpr double kTolerance = 1e-14;
    for (double clean : {0.0, 1.0, -1.0})
        if (std::abs(value - clean) < kTolerance) return clean;
    return value;
}

int32_t ToInt32(double value) {
    return value >= -2147483648.0 && value < 2147483648.0 ? static_cast<int32_t>(value) : INT32_MIN;
}

template <typename Float>
int16_t ClassOf(Float value, bool isQuiet) {
    switch (std::fpclassify(value)) {
        case FP_NAN: return isQuiet ? FP_QNAN : FP_SNAN;
        case FP_INFINITE: return FP_INFINITE_CLASS;
        case FP_ZERO: return FP_ZERO_CLASS;
        case FP_SUBNORMAL: return FP_DENORMAL_CLASS;
        default: return FP_NORMAL_CLASS;
    }
}

}  // namespace

void Str2Dec(ConstStringPtr text, int16_t* index, decimal* number, int16_t* prefix) {
    const int end = text[0] + 1;
    int i = std::max<int>(*index, 1);
    auto at = [&](int place) { return place < end ? static_cast<char>(text[place]) : '\0'; };

    while (i < end && text[i] <= ' ') ++i;
    *number = {};
    if (at(i) == '-' || at(i) == '+') number->sgn = at(i++) == '-';

    std::string digits;
    int exponent = 0;
    bool anyDigit = false, point = false;
    for (; IsDigit(at(i)) || (at(i) == '.' && !point); ++i) {
        if (at(i) == '.') {
            point = true;
            continue;
        }
        anyDigit = true;
        const bool stored = (!digits.empty() || at(i) != '0') && digits.size() < kMostDigits;
        const bool full = digits.size() == kMostDigits;
        if (stored) digits += at(i);
        if (point && !full) --exponent;
        if (!point && full) ++exponent;
    }
    *prefix = !anyDigit ? 0 : digits.empty() ? 1 : 2;
    while (digits.ends_with('0')) {
        digits.pop_back();
        ++exponent;
    }

    if (anyDigit && (at(i) == 'e' || at(i) == 'E')) {
        const bool hasSign = at(i + 1) == '-' || at(i + 1) == '+';
        if (int place = i + 1 + hasSign; IsDigit(at(place))) {
            int power = 0;
            for (; IsDigit(at(place)); ++place)
                if (power <= INT16_MAX) power = power * 10 + at(place) - '0';
            exponent += at(i + 1) == '-' ? -power : power;
            i = place;
        }
    }
    number->exp = digits.empty() ? 0 : Clamp16(exponent);
    SetDigits(number, digits.empty() ? "0" : digits);
    *index = static_cast<int16_t>(i);
}

double Str2Num(ConstStringPtr text) {
    int16_t index = 1, prefix;
    decimal number;
    Str2Dec(text, &index, &number, &prefix);
    return Dec2Num(&number);
}

double Dec2Num(const decimal* number) {
    const std::string_view digits = DigitsOf(*number);
    double value = 0;
    if (digits.starts_with('I'))
        value = INFINITY;
    else if (digits.starts_with('N'))
        value = NAN;
    else
        value = strtod((std::string(digits) + "e" + std::to_string(number->exp)).c_str(), nullptr);
    return number->sgn ? -value : value;
}

float dec2f(const decimal* number) {
    return static_cast<float>(Dec2Num(number));
}

void num2dec(const decform* form, double value, decimal* result) {
    *result = {.sgn = std::signbit(value)};
    value = std::abs(value);
    if (std::isnan(value)) return SetDigits(result, "N");
    if (std::isinf(value)) return SetDigits(result, "I");
    if (value == 0) return SetDigits(result, "0");

    char text[400];
    const int wanted = std::clamp<int>(form->digits, 0, kMostDigits);
    if (form->style == FIXEDDECIMAL && value < 1e20) {
        snprintf(text, sizeof text, "%.*f", wanted, value);
        std::string digits = text;
        std::erase(digits, '.');
        digits.erase(0, std::min(digits.find_first_not_of('0'), digits.size() - 1));
        if (digits.size() <= kMostDigits) {
            result->exp = static_cast<int16_t>(-wanted);
            return SetDigits(result, digits);
        }
    }
    const int count = form->style == FIXEDDECIMAL ? static_cast<int>(kMostDigits) : std::max(wanted, 1);
    snprintf(text, sizeof text, "%.*e", count - 1, value);
    std::string digits(text, strchr(text, 'e'));
    std::erase(digits, '.');
    result->exp = static_cast<int16_t>(atoi(strchr(text, 'e') + 1) - (count - 1));
    SetDigits(result, digits);
}

void dec2str(const decform* form, const decimal* number, char* text) {
    std::string digits(DigitsOf(*number)), result = number->sgn < 0 || number->sgn == 1 ? "-" : "";
    int exponent = digits == "0" ? 0 : number->exp;
    const int point = exponent + static_cast<int>(digits.size());
    const size_t wanted = form ? static_cast<size_t>(std::clamp<int>(form->digits, 0, kMostDigits)) : 0;
    if (digits.starts_with('I')) {
        result += "INF";
    } else if (digits.starts_with('N')) {
        result += "NAN";
    } else if (point > static_cast<int>(kMostDigits) || exponent < -19 || (form && form->style == FLOATDECIMAL)) {
        if (form && wanted && digits.size() > wanted)
            RoundAt(&digits, &exponent, exponent + static_cast<int>(digits.size() - wanted));
        result += FloatingText(digits, exponent, wanted ? wanted - 1 : 0);
    } else {
        if (form) {
            RoundAt(&digits, &exponent, -static_cast<int>(wanted));
        } else {
            while (exponent < 0 && digits.ends_with('0')) digits.pop_back(), ++exponent;
        }
        const size_t whole = static_cast<size_t>(std::max(point, 1)) + 1;
        result += FixedText(digits, exponent, std::min(wanted, whole < kMostDigits ? kMostDigits - whole : 0));
    }
    strcpy(text, result.c_str());
}

void num2str(const decform* form, double value, uint8_t* text) {
    auto answer = [&](const std::string& result) {
        text[0] = static_cast<uint8_t>(result.size());
        memcpy(text + 1, result.data(), text[0]);
    };
    const bool fixed = form->style == FIXEDDECIMAL;
    if (fixed && std::abs(value) < 1e-14) value = 0;
    decimal number;
    num2dec(form, value, &number);
    const std::string digits(DigitsOf(number));
    if (fixed && (value < -1e15 || number.exp + static_cast<int>(digits.size()) >= static_cast<int>(kMostDigits)))
        return answer("?");

    const std::string sign = value < 0 ? "-" : "";
    const auto wanted = static_cast<size_t>(std::clamp<int>(form->digits, 0, kMostDigits));
    if (!std::isfinite(value)) return answer(sign + (std::isnan(value) ? "NAN" : "INF"));
    answer(sign +
           (fixed ? FixedText(digits, number.exp, wanted) : FloatingText(digits, number.exp, wanted ? wanted - 1 : 0)));
}

void numtostring(int32_t number, char* text) {
    snprintf(text, 12, "%d", number);
}

int16_t ParseShortDecimal(const char* text) {
    if (!text) return kNoShortDecimal;
    const bool negative = *text == '-';
    if (negative) ++text;
    int value = 0, digits = 0;
    for (; IsDigit(*text) && digits < 4; ++text, ++digits) value = value * 10 + *text - '0';
    return digits && !*text ? static_cast<int16_t>(negative ? -value : value) : kNoShortDecimal;
}

char* ShortToDecimal(int16_t number, char* text) {
    snprintf(text, 7, "%d", number);
    return text;
}

void fp68k(const void* source, void* destination, int16_t operation) {
    switch (operation) {
        case 0x0009: *static_cast<double*>(destination) = Dec2Num(static_cast<const decimal*>(source)); break;
        case 0x080E: *static_cast<long double*>(destination) = *static_cast<const double*>(source); break;
        case 0x0810:
            *static_cast<double*>(destination) = static_cast<double>(*static_cast<const long double*>(source));
            break;
        case 0x081C: *static_cast<int16_t*>(destination) = fpclassifyd(*static_cast<const double*>(source)); break;
        case 0x300E: *static_cast<long double*>(destination) = *static_cast<const int32_t*>(source); break;
        case 0x3010:
            *static_cast<int32_t*>(destination) =
                Num2LongInt(static_cast<double>(*static_cast<const long double*>(source)));
            break;
        default: DebugStr(" fp68k (subcode)");
    }
}

void fp68k4(const decform* form, const double* source, decimal* destination, int16_t operation) {
    if (operation == 0x000B)
        num2dec(form, *source, destination);
    else
        DebugStr(" fp68k4 (subcode)");
}

int16_t fp68k2(int16_t value, int16_t operation) {
    static int16_t control = 0;
    switch (operation) {
        case 1: return control = value;
        case 3:
        case 23: return 0;  // no exception is ever pending: they are masked
        default: DebugStr(" fp68k2 (subcode)"); return 0;
    }
}

double MSH_Sin(double angle) {
    return std::abs(angle) <= 1e-9 ? angle : Snap(std::sin(ReducedAngle(angle)));
}
double MSH_Cos(double angle) {
    return Snap(std::cos(ReducedAngle(angle)));
}

double MSH_Tan(double angle) {
    if (std::abs(angle) <= 1e-9) return angle;
    const double tangent = Snap(std::tan(ReducedAngle(angle)));
    return std::abs(tangent) > 1e14 ? std::copysign(INFINITY, tangent) : tangent;
}

double Exp1(double x) {
    return std::expm1(x);
}
double Ln1(double x) {
    return std::log1p(x);
}
double Log2(double x) {
    return x > 0 ? std::log2(x) : NAN;
}
double XpwrI(double x, int16_t power) {
    return std::pow(x, power);
}
double XpwrY(double x, double power) {
    return std::pow(x, power);
}
double randomx(double* seed) {
    return *seed = std::fmod(*seed * 16807, 2147483647);
}

double annuity(double rate, double periods) {
    return rate == 0 ? periods : -std::expm1(-periods * std::log1p(rate)) / rate;
}
double compound(double rate, double periods) {
    return std::exp(periods * std::log1p(rate));
}

Fract Fix2Frac(Fixed x) {
    const auto bits = static_cast<uint32_t>(x);
    return static_cast<Fract>((bits & 0x80000000) | (bits << 14 & 0x7FFFFFFF));
}

int16_t GetRound() {
    return roundingDirection;
}

int16_t SetRound(int16_t direction) {
    if (direction >= TONEAREST && direction <= TOWARDZERO) roundingDirection = direction;
    return direction;
}

double Rint(double x) {
    switch (roundingDirection) {
        case UPWARD: return std::ceil(x);
        case DOWNWARD: return std::floor(x);
        case TOWARDZERO: return std::trunc(x);
        default: return x >= 0 ? std::ceil(x - 0.5) : std::floor(x + 0.5);
    }
}

int32_t Num2LongInt(double x) {
    return ToInt32(Rint(x));
}
int16_t Num2Integer(double x) {
    return static_cast<int16_t>(ToInt32(Rint(x)));
}

int16_t classextended(long double x) {
    uint64_t significand;
    memcpy(&significand, &x, sizeof significand);
    return ClassOf(x, significand >> 62 & 1);
}
int16_t fpclassifyd(double x) {
    return ClassOf(x, std::bit_cast<uint64_t>(x) >> 51 & 1);
}
int16_t fpclassifyf(float x) {
    return ClassOf(x, std::bit_cast<uint32_t>(x) >> 22 & 1);
}
