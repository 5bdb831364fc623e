#include "tools/mkcontent/proportions.h"

namespace {

constexpr double kArmHeight = 148.2, kArmDepth = -1.5;

Curve CurveOf(const BodyTable& body, const char* name) {
    return body.Has(name) ? Curve::FromPairs(body.List(name)) : Curve({0, 1}, {1, 1});
}

}  // namespace

Proportions::Proportions(const BodyTable& body)
    : width(CurveOf(body, "warp.width")),
      depth(CurveOf(body, "warp.depth")),
      legGirth(CurveOf(body, "warp.leg")),
      stance(CurveOf(body, "warp.stance")),
      armGirth(CurveOf(body, "warp.armgirth")) {
    isPlain = !body.Has("warp.y");
    if (isPlain) return;
    height = CurveOf(body, "warp.y");
    armLength = CurveOf(body, "warp.arm");
    const std::vector<double>& axis = body.List("axis.leg");
    std::vector<double> ys, xs;
    for (size_t i = 0; i + 2 < axis.size(); i += 3) {
        ys.push_back(axis[i]);
        xs.push_back(axis[i + 1]);
    }
    legAxis = Curve(ys, xs);
}

Vec Proportions::operator()(const Vec& point) const {
    if (isPlain) return point;
    if (point.x < 0) return Mirrored((*this)(Mirrored(point)));
    const auto [x, y, z] = point;

    const Vec trunk = {x * width(y), height(y), z * depth(y)};
    const double axis = legAxis(std::min(y, 87.0)), girth = legGirth(y);
    constexpr double kCrotch = 3;  // nearer to the middle plane nothing may cross it
    const double across = axis * stance(y) + (std::max(x, kCrotch) - axis) * girth;
    const Vec leg = {across * std::min(x / kCrotch, 1.0), height(y), z * girth};
    const Vec body = Mix(leg, trunk, Smooth(78, 94, y));

    const double g = armGirth(x);
    const Vec arm = {armLength(x), height(kArmHeight) + (y - kArmHeight) * g,
                     (z - kArmDepth) * g + kArmDepth * depth(kArmHeight)};
    return Mix(body, arm, Smooth(9.5, 18.5, x) * Smooth(126, 141, y));
}
