#include "kelidra/engine/math/angle_tables.h"

#include <algorithm>
#include <array>
#include <bit>
#include <cfenv>
#include <cmath>
#include <limits>
#include <utility>
#include <vector>

namespace kelidra {
namespace {

constexpr int kArcSineSteps = 16384;

struct TrigonometryTables {
    std::vector<float> sine;
    std::array<int32_t, kArcSineSteps + 1> arcSine;

    explicit TrigonometryTables(int turn) : sine(turn) {
        const double halfTurn = turn / 2;
        for (int i = 0; i < turn; ++i) sine[i] = static_cast<float>(std::sin(i * double{kPi} / halfTurn));
        for (int i = 0; i < kArcSineSteps; ++i)
            arcSine[i] = static_cast<int32_t>(std::asin(double(i) / kArcSineSteps) * halfTurn / kPi);
        arcSine[kArcSineSteps] = turn / 4;
    }

    float Sin(uint32_t angle) const { return sine[angle & (sine.size() - 1)]; }
    float Cos(uint32_t angle) const { return Sin(angle + sine.size() / 4); }
    int32_t ArcSin(float value) const {
        const int step = std::clamp(TruncateToInt(std::ceil(kArcSineSteps * value)), -kArcSineSteps, kArcSineSteps);
        return step >= 0 ? arcSine[step] : -arcSine[-step];
    }
};

struct SquareRootTables {
    std::array<float, 4096> mantissa;
    std::array<float, 256> exponent;

    SquareRootTables() {
        for (uint32_t i = 0; i < mantissa.size(); ++i) mantissa[i] = std::sqrt(1 + float(i) / mantissa.size());
        for (uint32_t i = 0; i < exponent.size(); ++i) exponent[i] = std::sqrt(std::bit_cast<float>(i << 23));
    }
};

// Has neither constructor nor destructor to run, so it is valid before and after every other static object.
template <typename Tables>
struct Counted {
    const Tables* tables = nullptr;
    int users = 0;

    void Acquire(auto... arguments) {
        if (users++ == 0) tables = new Tables(arguments...);
    }
    void Release() {
        if (users > 0 && --users == 0) delete std::exchange(tables, nullptr);
    }
};

constinit Counted<TrigonometryTables> gEngineAngles, gFineAngles;
constinit Counted<SquareRootTables> gSquareRoots;

constexpr int kPrecisionField = 0x300, kRoundingShift = 10;
constexpr std::array kRoundingModes = {FE_TONEAREST, FE_DOWNWARD, FE_UPWARD, FE_TOWARDZERO};

}  // namespace

bool InitAngleTables() {
    gEngineAngles.Acquire(kEngineTurn);
    return gEngineAngles.tables != nullptr;
}

void FreeAngleTables() {
    // The last count is the program's own.
    if (gEngineAngles.users > 1) gEngineAngles.Release();
}

float Sin4096(int angle) {
    return gEngineAngles.tables->Sin(angle);
}
float Cos4096(int angle) {
    return gEngineAngles.tables->Cos(angle);
}
int ArcSin4096(float sine) {
    return gEngineAngles.tables->ArcSin(sine);
}

void CAngle::InitTables(int bits) {
    gFineAngles.Acquire(1 << bits);
}
void CAngle::FreeTables() {
    gFineAngles.Release();
}
CAngle CAngle::FromRadians(float radians) {
    return {TruncateToInt(AngleHalfTurn.units * radians / kPi)};
}
float CAngle::Sin(CAngle angle) {
    return gFineAngles.tables->Sin(angle.units);
}
float CAngle::Cos(CAngle angle) {
    return gFineAngles.tables->Cos(angle.units);
}
CAngle CAngle::ArcSin(float sine) {
    return {gFineAngles.tables->ArcSin(sine)};
}
CAngle CAngle::ArcCos(float cosine) {
    return AngleQuarterTurn.Minus(ArcSin(cosine));
}
CAngle CAngle::Times(float factor) const {
    return {TruncateToInt(units * factor)};
}

void InitSqrtTables() {
    gSquareRoots.Acquire();
}
void FreeSqrtTables() {
    gSquareRoots.Release();
}

float FastSqrt(float value) {
    const auto bits = std::bit_cast<uint32_t>(value);
    return gSquareRoots.tables->mantissa[(bits >> 11) & 4095] * gSquareRoots.tables->exponent[(bits >> 23) & 255];
}

int SetFpuPrecision(int precision) {
    static int field = 0;
    return std::exchange(field, precision & kPrecisionField);
}

int SetFpuRounding(int rounding) {
    const auto previous = std::ranges::find(kRoundingModes, std::fegetround()) - kRoundingModes.begin();
    std::fesetround(kRoundingModes[(rounding >> kRoundingShift) & 3]);
    return static_cast<int>(previous) << kRoundingShift;
}

int RoundToInt(float value) {
    return TruncateToInt(std::nearbyint(value));
}

int TruncateToInt(float value) {
    using Limits = std::numeric_limits<int>;
    if (std::isnan(value)) return 0;
    return static_cast<int>(std::clamp<double>(value, Limits::min(), Limits::max()));
}

TablesForTheRun::TablesForTheRun() {
    InitSqrtTables();
    CAngle::InitTables();
    InitAngleTables();
}

TablesForTheRun::~TablesForTheRun() {
    gEngineAngles.Release();
    CAngle::FreeTables();
    FreeSqrtTables();
}

}  // namespace kelidra
