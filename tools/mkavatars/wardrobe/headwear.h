// What is worn on the head. The editor's base model keeps an empty member for each kind.
#pragma once

#include "tools/mkavatars/figure/figure.h"
#include "tools/mkavatars/kit/table.h"

struct Headwear {
    std::array<Surface, kDetails> surface;
    Picture texture;
};

Headwear MakeHair(const Statement& style, const Figure& figure, const std::string& material);
Headwear MakeHat(const Statement& style, const Figure& figure, const std::string& material);
Headwear MakeFrame(const Statement& style, const std::string& material);
Headwear MakeLenses(const Statement& style, const std::string& material);
Surface MakeGrip(const Statement& style);  // where a click takes the glasses: the wire alone is too thin
