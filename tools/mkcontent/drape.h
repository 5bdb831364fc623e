// Loose cloth falls from the widest places of a body and spans its hollows.
#pragma once

#include <functional>

#include "tools/mkcontent/body_field.h"

class Drape {
  public:
    // Between two heights around the axis of trunk or leg. Going down, the cloth may come in by `closing` for each
    // centimetre.
    Drape(const BodyField& field, std::function<Vec(double y)> axisAt, double low, double high, double closing,
          bool isTrunk);

    // Where a place on the skin lies on the cloth.
    Vec operator()(const Vec& p) const;

  private:
    static constexpr int kAround = 64;
    using Row = std::array<double, kAround>;  // distances from the axis

    Row Tightened(const Row& skin) const;
    void RoundCorners();
    double Folds(double turn, double y) const;

    std::function<Vec(double)> axis;
    double low;
    bool isTrunk;
    std::vector<Row> rows;
};
