#include "kelidra/engine/scene/picking.h"

#include "kelidra/engine/mesh/materials.h"

namespace kelidra {
namespace {

// The shares of the second and third corner in a point of the screen; nothing for a triangle without area.
std::optional<std::pair<float, float>> SharesAt(float x, float y, const ScreenVertex& a, const ScreenVertex& b,
                                                const ScreenVertex& c) {
    const float area = (b.x - a.x) * (c.y - a.y) - (b.y - a.y) * (c.x - a.x);
    if (area == 0) return std::nullopt;
    x -= a.x, y -= a.y;
    return std::pair{(x * (c.y - a.y) - y * (c.x - a.x)) / area, (y * (b.x - a.x) - x * (b.y - a.y)) / area};
}

bool IsTwoSided(const MeshFace& face) {
    const CMaterial* material = gMaterialTable.At(face.material);
    return material && material->Has(kMaterialTwoSided);
}

}  // namespace

void PickInfo::Clear() {
    *this = {.x = x, .y = y};
}

void PickInfo::TestFace(CSceneObject& owner, const MeshFace& tested, const ScreenVertex& a, const ScreenVertex& b,
                        const ScreenVertex& c) {
    const float ab = FrontSide(a.x, a.y, b.x, b.y, x, y), bc = FrontSide(b.x, b.y, c.x, c.y, x, y),
                ca = FrontSide(c.x, c.y, a.x, a.y, x, y);
    const bool inFront = std::min({ab, bc, ca}) > 0, inBack = std::max({ab, bc, ca}) < 0;
    if (!inFront && !(inBack && IsTwoSided(tested))) return;
    const auto shares = SharesAt(x, y, a, b, c);
    if (!shares) return;

    const auto [s, t] = *shares;
    const float hit = 1 / (a.inverseZ + s * (b.inverseZ - a.inverseZ) + t * (c.inverseZ - a.inverseZ));
    if (hit < depth) *this = {x, y, hit, &owner, tested, tested.part, {a, b, c}};
}

TexCoord PickInfo::GetTexCoord() const {
    if (!face) return {};
    const auto shares = SharesAt(x, y, corners[0], corners[1], corners[2]);
    const auto& uv = face->uv;
    if (!shares) return uv[0];
    // What is even on the screen is the coordinate divided by the depth.
    const float s = shares->first * corners[1].inverseZ * depth, t = shares->second * corners[2].inverseZ * depth;
    return {uv[0].u + s * (uv[1].u - uv[0].u) + t * (uv[2].u - uv[0].u),
            uv[0].v + s * (uv[1].v - uv[0].v) + t * (uv[2].v - uv[0].v)};
}

}  // namespace kelidra
