// One of the five curves of a deformation: y(x) for x from 0 to 1, through control points, sampled into tables.
#pragma once

#include <array>
#include <string_view>
#include <vector>

#include "kelidra/engine/math/vector_math.h"

namespace kelidra {

class CDPFile;

// All that a curve hands on to its twin.
struct CurveShape {
    enum class Kind { Linear, Spline };

    bool dirty = true;  // the tables are out of date
    Kind kind = Kind::Linear;
    std::vector<CVector2> points;  // by ascending x
    float scale = 0;
    bool followsWeight = true;       // "Michu" in files
    float factor = 1;                // the present strength
    float minimum = 0, maximum = 1;  // the strength at the weights 0 and 1
};

class CDeformCurve : public CurveShape {
  public:
    static constexpr int kSampleCount = 258;
    static constexpr size_t kMostPoints = 32;
    using Table = std::array<float, kSampleCount + 1>;  // the last entry repeats the one before

    CDeformCurve() { Reset(); }
    CDeformCurve(const CDeformCurve&) = delete;

    void Reset();
    void Link(CDeformCurve* twin);  // null unlinks
    bool IsLinked() const { return linkedCurve != nullptr; }

    void SetWeight(float weight);
    void SampleLinear();
    void SampleSpline();
    bool SampleIfDirty();  // false when there was nothing to do

    void WriteSection(CDPFile& file, std::string_view name) const;
    void ReadSection(CDPFile& file, std::string_view name);

    Table scaledTable{}, rawTable{};

  private:
    void SetSample(int index, float y);
    void SampleSegments();
    void FinishSampling();
    void CopyToLinked() const;

    CDeformCurve* linkedCurve = nullptr;
};

}  // namespace kelidra
