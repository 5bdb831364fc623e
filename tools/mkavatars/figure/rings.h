// The left half of a body as rings of points (content/kelidra/rings.par), and the skin over them.
#pragma once

#include "tools/mkavatars/figure/surface.h"
#include "tools/mkavatars/kit/table.h"
#include "tools/mkcontent/body_field.h"

struct Ring {
    const Statement* line = nullptr;  // none for the first ring of a limb, which it takes from what it grows on
    std::vector<Vec> points;
};
using Tube = std::vector<Ring>;

// Head and trunk run from the middle in front to the middle behind; limbs go all round from their inner side.
constexpr int kHeadColumns = 24, kTrunkColumns = 12, kLegColumns = 20, kArmColumns = 16;
constexpr int kArmholeSize = 4, kArmholeColumn = 4;  // in faces of the trunk
double HeadAngle(int column);                        // closer together in the face

struct Rings {
    Tube head, trunk, leg, foot, arm;
};

Rings CastRings(const std::vector<Statement>& table, const BodyField& field);
Rings MeanOf(const Rings& a, const Rings& b);
// Draws the body towards the mean near the shared rings.
Rings SharingRings(Rings own, const Rings& mean);

// Places in the textures go by the mean, so that a painted garment fits both bodies.
Surface SkinOver(const Rings& rings, const Rings& mean, Detail detail);

constexpr double kTrunkTexelsPerCentimetre = 3.5, kLegTexelsPerCentimetre = 2.4;
constexpr double kHandsRow = 0.77, kEarsRow = 0.8;  // below the arms and the head in their textures
