// All that one body can wear (content/kelidra/wardrobe.par).
#pragma once

#include "tools/mkavatars/figure/studio.h"
#include "tools/mkavatars/wardrobe/package.h"
#include "tools/mkavatars/wardrobe/patterns.h"

// A statement of the table with those that belong to it.
struct Block {
    Statement heading;
    std::vector<Statement> lines;
};

// Lines of the table that wear a package or move sliders. Later ones replace earlier ones of their level.
using Outfit = std::vector<Statement>;

class Collection {
  public:
    Collection(const std::vector<Statement>& table, const Figure& figure, const std::vector<Slider>& sliders,
               const Patterns& patterns);

    std::vector<const Block*> BlocksOf(std::string_view keyword) const;
    const Package& PackageOf(const Statement& wearing) const;
    Outfit OutfitOf(const std::vector<std::string>& names) const;  // the start and these over it
    Sitter Dressed(const Outfit& outfit) const;

    // What a save file says after the heading of its packages.
    std::string LinesOf(const Outfit& outfit) const;
    // Packages and outfits. A body begins with the gestures of the list.
    void Write(const std::string& gestureList, const DataFolder& data) const;

    const Figure& figure;

  private:
    std::vector<std::pair<const Slider*, double>> WeightsOf(const Outfit& outfit) const;

    const std::vector<Slider>& sliders;
    const Patterns& patterns;
    std::vector<Block> blocks;
    std::vector<Package> packages;
};

constexpr char kSaveFileHeading[] = "[TYPE]\nMibu-SaveFile\n[Sappes]\n";
