#include "tools/mkavatars/figure/shading.h"

#include "tools/mkavatars/figure/members.h"
#include "tools/mkavatars/figure/rings.h"

namespace {

double Near(const Vec& p, const Vec& centre, const Vec& radii) {
    return Smooth(1, 0, Length(Over(Vec{std::abs(p.x), p.y, p.z} - centre, radii)));
}

// Where blood shows: cheeks, nose, ears, knuckles, knees.
double Flush(const Vec& p) {
    return 0.8 * Near(p, {4.2, 169, 9}, {3.6, 3.2, 5}) + 0.5 * Near(p, {0, 169.6, 12.4}, {2, 1.8, 2.4}) +
           0.8 * Near(p, {8.2, 171.5, 0}, {2, 5, 4}) + 0.5 * Smooth(74, 90, std::abs(p.x)) +
           0.35 * Near(p, {9.7, 50, 6}, {6, 7, 5});
}

// The mesh has no toes.
double GapsOfToes(const Vec& p) {
    double gaps = 0;
    for (const double x : {9.0, 10.8, 12.3, 13.5})
        gaps += Smooth(0.35, 0.05, std::abs(std::abs(p.x) - x)) * Smooth(16, 18, p.z + 0.55 * (x - 9));
    return p.y < 5 ? gaps : 0;
}

// Below 1 in hollows.
double Openness(const Figure& figure, const Vec& onSkin, const Vec& normal) {
    const double here = figure.Distance(onSkin);
    const auto open = [&](const Vec& step) {
        return std::clamp((figure.Distance(onSkin + step) - here) / Dot(step, normal), 0.0, 1.0);
    };
    const double underChin =
        Near(onSkin, {0, 160.3, 3.5}, {8.5, 6, 8}) * Smooth(8.5, 6, onSkin.z) * Smooth(164.5, 162, onSkin.y);
    return (0.72 + 0.12 * open(normal) + 0.16 * open(normal * 3.5)) * (1 - 0.16 * underChin);
}

// Her skin can be put on the man, whose underwear has no top: what her own top covers is lit as if it were flat.
double WithFlatChest(double light, const Vec& p) {
    const double chest = Smooth(117, 124, p.y) * Smooth(152, 146, p.y) * Smooth(-1, 4, p.z);
    return Mix(light, LightOn(p, Normalized(Vec{p.x / 18, 0.1, 1})) * (1 - 0.6 * ShadeOfArms(p)), chest);
}

bool IsInField(const Spot& spot, const std::string& texture) {
    return !(texture == "arms" && spot.uv.v > kHandsRow) && !(texture == "head" && spot.uv.v > kEarsRow);
}

}  // namespace

double LightOn(const Vec& point, const Vec& normal) {
    constexpr Vec kLamp = {-0.45, 0.55, 0.7};
    const double inArm = Smooth(13, 24, std::abs(point.x)) * Smooth(130, 138, point.y) * Smooth(162, 158, point.y);
    const double lowered = Radians(kStandingArmDegrees) * inArm;
    const double c = std::cos(lowered), s = std::copysign(std::sin(lowered), point.x);
    const Vec n = {normal.x * c + normal.y * s, normal.y * c - normal.x * s, std::hypot(normal.z, 0.2) - 0.02};
    const double light = std::min(1.0, 0.49 + 0.38 * std::max(0.0, (Dot(n, kLamp) + 0.4) / 1.4) + 0.17 * n.z);
    // Gestures turn every side of an arm to the front.
    return Mix(light, 0.94, inArm * Mix(0.3, 0.55, Smooth(60, 78, std::abs(point.x))));
}

double ShadeOfArms(const Vec& point) {
    return 0.2 * Near(point, {17, 136, -1}, {8, 12, 13});
}

Picture SkinTexture(const Figure& figure, const std::string& texture) {
    return Bake(figure.skin[kFine], texture, [&](const Spot& spot) {
        const Vec& p = spot.point;
        double light = 0;
        if (IsInField(spot, texture)) {
            Vec normal = Mix(spot.normal, figure.NormalAt(p), 0.7);
            // Few texels cover the sides of the jaw: an edge of its shade would be frayed there.
            if (texture == "face" || texture == "head")
                normal.y = std::max(normal.y, Mix(-1.0, -0.1, Smooth(0.1, 0.5, std::abs(normal.x))));
            normal = Normalized(normal);
            light = LightOn(p, normal) * Openness(figure, p, normal) * (1 - 0.3 * GapsOfToes(p) - 0.6 * ShadeOfArms(p));
        } else {
            light = LightOn(p, spot.normal) * (1 - 0.25 * Near(p, {7.2, 170.8, 0.6}, {1, 2.4, 1.5}));
        }
        if (texture == "front" && figure.name == "Woman") light = WithFlatChest(light, p);
        light = Mix(light, 1.0, 0.2 * Smooth(160, 165, p.y));  // hard light ages a face
        // Shadows in skin are warm.
        const Colour shade = {std::pow(light, 0.8), std::pow(light, 1.08), std::pow(light, 1.18)};
        return Texel{Times(shade, Mix(kWhite, Colour{1, 0.87, 0.87}, Flush(p)))};
    });
}
