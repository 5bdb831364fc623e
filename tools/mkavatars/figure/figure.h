// The two bodies: their forms and their skins, which have the same rings and the same places in the textures.
#pragma once

#include "tools/mkavatars/figure/surface.h"
#include "tools/mkcontent/body_field.h"

struct Figure {
    std::string name;  // of its collection and its folder
    BodyTable table;
    BodyField field;
    std::array<Surface, kDetails> skin;

    // The field describes the left half; these take both.
    double Distance(const Vec& p) const { return field({std::abs(p.x), p.y, p.z}); }
    Vec Cast(const Vec& origin, const Vec& direction, GroupMask ignored = 0) const;
    Vec NormalAt(const Vec& p) const;
};

// The man, who is the base model, and the woman.
std::vector<Figure> MakeFigures(const std::filesystem::path& content);
