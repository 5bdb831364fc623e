#include "tools/mkavatars/figure/figure.h"

#include "tools/mkavatars/figure/hands_and_ears.h"
#include "tools/mkavatars/figure/rings.h"

namespace {

Figure FormsOf(const std::filesystem::path& content, const std::string& name, const std::vector<std::string>& sets) {
    BodyTable table(content / "figure.par", sets);
    std::erase_if(table.forms, [](const Form& form) { return form.group == FormGroup::Head; });
    std::erase_if(table.bumps, [](const Bump& bump) { return bump.name.starts_with("h."); });
    table.Amend(content / "kelidra/forms.par", {name});
    return {name, table, BodyField(table)};
}

}  // namespace

Vec Figure::Cast(const Vec& origin, const Vec& direction, GroupMask ignored) const {
    return direction.x < 0 ? Mirrored(field.Cast(origin, Mirrored(direction), ignored))
                           : field.Cast(origin, direction, ignored);
}

Vec Figure::NormalAt(const Vec& p) const {
    return Normalized(p.x < 0 ? Mirrored(field.Gradient(Mirrored(p))) : field.Gradient(p));
}

std::vector<Figure> MakeFigures(const std::filesystem::path& content) {
    std::vector<Figure> figures = {FormsOf(content, "Man", {}), FormsOf(content, "Woman", {"woman"})};
    const std::vector<Statement> table = ReadTable(content / "kelidra/rings.par");
    const Rings bodies[] = {CastRings(table, figures[0].field), CastRings(table, figures[1].field)};
    const Rings mean = MeanOf(bodies[0], bodies[1]);
    for (size_t i = 0; i < figures.size(); ++i) {
        const Rings rings = SharingRings(bodies[i], mean);
        for (const Detail detail : {kFine, kCoarse}) {
            Surface& skin = figures[i].skin[detail];
            skin = SkinOver(rings, mean, detail);
            AddHand(skin, figures[i], rings.arm.back().points, detail);
            AddEar(skin, detail);
            AddMirrorImage(skin);
            SmoothNormals(skin);
            for (Patch& patch : skin)
                for (Spot& spot : patch.spots) spot.home = spot.point;
        }
    }
    return figures;
}
