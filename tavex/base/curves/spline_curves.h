// Curves y(x) through given points: one for the keys of an animation, one that is edited by hand.
#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <vector>

#include "tavex/base/small_blocks.h"

// A cubic B-spline through a run of at least two points whose parameters increase. A neighbour on either side of the
// run gives the slope there.
class CBSplineCurve : public SmallBlockObject {
  public:
    struct Point {
        float param = 0, value = 0;
    };

    CBSplineCurve(std::span<const Point> points, std::optional<Point> before = {}, std::optional<Point> after = {});

    float Start() const { return start; }
    float End() const { return end; }

    // At 0 .. 1 between start and end; 0 outside.
    float Evaluate(float u) const;

    // At a parameter between start and end.
    float EvaluateAt(float param) const { return Evaluate((param - start) / (end - start)); }

  private:
    float start = 0, end = 1;
    bool isLine = false;
    std::vector<double> controls;
    std::vector<double> knots;
};

// A spline under tension through keys that are added, moved and deleted one by one. Positions of keys count from 1.
// The more tension, the more it resembles straight lines; it passes through its keys with any.
class CTensionSpline : public SmallBlockObject {
  public:
    CTensionSpline() = default;
    CTensionSpline(float x0, float y0, float x1, float y1, float tolerance);

    void Reset();

    // Answers the key's position. One that lies as near as the tolerance is taken as it is. Without solving at once,
    // call Solve before the curve is used.
    int32_t AddKey(float x, float y, bool solve = true);
    void DeleteKey(int32_t position);
    void DeleteCurrentKey() { DeleteKey(currentKey); }

    // Changes the position when the key passes others. A key that would land on another one stays where it is; the
    // answer is then the other one's position, otherwise its own.
    int32_t MoveKey(int32_t position, float x, float y);

    int32_t KeyCount() const { return static_cast<int32_t>(keys.size()); }
    bool GetKey(int32_t position, float& x, float& y) const;  // -1, -1 and false for a key that is not there.

    // Within the tolerance, in both directions or along x only; 0 when there is none. x and y become the key's.
    int32_t KeyNear(float& x, float& y, bool xOnly) const;

    // Moves a point that lies within the tolerance onto the curve.
    bool Snap(float& x, float& y) const;

    void Solve() { solvedTension = 0; }
    float Evaluate(double x) const { return EvaluateWithTension(x, tension); }
    float EvaluateWithTension(double x, float tension) const;

    void SetTension(float newTension) { tension = newTension; }
    float Tension() const { return tension; }
    void SetTolerance(float newTolerance) { tolerance = newTolerance; }
    float Tolerance() const { return tolerance; }
    void SetCurrentKey(int32_t position) { currentKey = position; }
    int32_t CurrentKey() const { return currentKey; }

  private:
    struct Key {
        float x = 0, y = 0;
    };

    void SolveFor(double tension) const;
    double TensionPerUnit() const;

    std::vector<Key> keys;                     // By x.
    mutable std::vector<double> coefficients;  // One a key, for the tension below; 0 = to be solved.
    mutable double solvedTension = 0;
    int32_t currentKey = 0;
    float tolerance = 0;
    float tension = 1;
};
