// Pieces of clothing: cut out of a body's skin, and either painted on it or lifted off it.
#pragma once

#include "tools/mkavatars/figure/figure.h"
#include "tools/mkavatars/kit/table.h"

// The part of the skin that a piece covers.
class Cut {
  public:
    explicit Cut(const Statement& piece);

    // About the distance from the nearest edge: negative where the skin is bare.
    double Cover(const Vec& onSkin) const;

  private:
    double low, rise, high, reach, neckWidth, neckDepth, armhole, opening;
    bool isFrontOnly;
};

// The cloth of a piece over some members. It keeps the places and the names of the skin's textures.
std::array<Surface, kDetails> ClothOf(const Statement& piece, const Figure& figure,
                                      const std::vector<std::string>& members);
Surface SkirtOf(const Statement& piece, const Figure& figure, Detail detail);

// White with its light, folds and seams; clear where the piece is not.
class ClothPainter {
  public:
    ClothPainter(const Statement& piece, const std::string& style);
    Texel operator()(const Spot& spot) const;

  private:
    double Folds(const Vec& p) const;
    Colour Seams(const Spot& spot) const;

    Cut cut;
    double band, folds, gloss;
    bool isDrawnFromAbove;
    Picture seams;
};
