// Combs locks of hair over a head: each is a flat, tapering strand that grows from the scalp, follows the style's
// direction, and lies on what is below it. Layer by layer they give the hair its volume, parting and ends.
#pragma once

#include "tools/mkcontent/body_field.h"
#include "tools/mkcontent/body_mesh.h"

struct HairStyle {
    enum class Comb { Parted, Back, Down, Forward };

    Comb comb = Comb::Parted;
    int locks = 100, steps = 6;
    double parting = 3;  // x of the line from which hair falls to both sides
    double length = 6, width = 1.6;
    double height = 1.2;    // above the scalp
    double volume = 1;      // how much more on top
    double lift = 0.5;      // of the middle of a lock
    double overhang = 0.4;  // how far short locks reach over the hairline
    double end = 150;       // where long ones end
    bool coversEars = false;
};

// Added to the mesh as a part and material; textures run across and along the strands of SaveHairTexture.
void AddLocks(BodyMesh& mesh, int part, int material, const BodyTable& body, const BodyField& field,
              const HairStyle& style);

// The height at which hair begins, all round the head.
double HairlineAt(const BodyTable& body, const Vec& p);

// Moves what would lie in an ear outwards.
Vec OverEars(Vec p, double gap);

// A PNG of fine strands. The upper quarter is even, below it locks are dark at the root.
void SaveHairTexture(const std::string& path);
constexpr char kHairTexture[] = ":Runtime:textures:hair.png";  // where the program finds it
