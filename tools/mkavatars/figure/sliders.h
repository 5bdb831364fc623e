// The sliders that reshape a body (content/kelidra/sliders.par).
#pragma once

#include "tools/mkavatars/kit/data_folder.h"
#include "tools/mkavatars/kit/table.h"

// Scales members round a line through the pivot of one of them: an upright one, or along an arm.
struct Deformation {
    std::string name, reference;
    std::vector<std::string> members;
    double wide = 0, front = 0, back = 0, stretch = 0;  // the largest change at either end of the slider
    std::vector<std::array<double, 2>> profile;         // centimetres along the line, and the share of the change there

    bool RunsAlongArm() const { return reference.starts_with("bras"); }
    Vec Pivot() const;
    // `amount` is from -1 to 1.
    Vec Apply(const Vec& point, const Vec& pivot, double amount) const;
};

struct Slider {
    std::string package, menu, name;
    std::vector<Deformation> deformations;
};

std::vector<Slider> ReadSliders(const std::vector<Statement>& table);
void WriteSliders(const std::vector<Statement>& table, const DataFolder& data);
