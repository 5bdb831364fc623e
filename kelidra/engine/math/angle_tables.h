// Trigonometry and square roots by table. There are two integer angles: plain ints of 4096 to the turn (objects,
// cameras) and CAngle of 32768 to the turn (Euler angles, interpolation, widgets). Any integer is a valid angle.
#pragma once

#include <cstdint>

namespace kelidra {

constexpr float kPi = 3.1415927f;
constexpr int kEngineTurn = 4096;
constexpr float kUnitsPerDegree = kEngineTurn / 360.0f, kUnitsPerRadian = kEngineTurn / 2 / kPi;

// Every table is built by its first Init and freed by the last Free. The program's start holds one count on each.
bool InitAngleTables();
void FreeAngleTables();
float Sin4096(int angle);
float Cos4096(int angle);
int ArcSin4096(float sine);

struct CAngle {
    static constexpr int kBits = 15;

    int32_t units = 0;

    static void InitTables(int bits = kBits);
    static void FreeTables();

    static CAngle FromRadians(float radians);
    CAngle SetRadians(float radians) { return *this = FromRadians(radians); }

    static float Sin(CAngle angle);
    static float Cos(CAngle angle);
    // Arguments beyond -1..1 count as the nearer end.
    static CAngle ArcSin(float sine);
    static CAngle ArcCos(float cosine);

    constexpr CAngle Negated() const { return {-units}; }
    constexpr CAngle Plus(CAngle other) const { return {units + other.units}; }
    constexpr CAngle Minus(CAngle other) const { return {units - other.units}; }
    void Add(CAngle other) { units += other.units; }
    void DivideBy(int divisor) { units /= divisor; }
    CAngle Times(float factor) const;
    CAngle Over(float divisor) const { return Times(1 / divisor); }
    bool operator==(const CAngle&) const = default;
};

constexpr CAngle AngleZero{0};
constexpr CAngle AngleQuarterTurn{1 << (CAngle::kBits - 2)};
constexpr CAngle AngleHalfTurn{1 << (CAngle::kBits - 1)};
constexpr CAngle AngleFullTurn{1 << CAngle::kBits};

void InitSqrtTables();
void FreeSqrtTables();
// Good to about 12 bits; the sign is ignored.
float FastSqrt(float value);

// Fields of the floating-point control word: precision in bits 8-9, rounding in bits 10-11. Both return the field as
// it was. Arithmetic on floats has single precision here whatever the first one says.
int SetFpuPrecision(int precision);
int SetFpuRounding(int rounding);

// Conversions that are defined for every float: the nearest int for what is out of range, 0 for what is no number.
int RoundToInt(float value);  // by the current rounding mode
int TruncateToInt(float value);

// Lets even the static initialisers of a file that includes this header use the tables.
inline const struct TablesForTheRun {
    TablesForTheRun();
    ~TablesForTheRun();
} kTablesForTheRun;

}  // namespace kelidra
