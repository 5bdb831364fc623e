#include "tavex/render/image/fragment_shading.h"

#include "tavex/base/vectors_and_matrices.h"
#include "tavex/scene/geometry/image_maps.h"
#include "tavex/scene/geometry/material.h"
#include "tavex/scene/props/camera.h"
#include "tavex/scene/props/light.h"

namespace {

Vector3 Multiply(const Vector3& a, const Vector3& b) {
    return {a.x * b.x, a.y * b.y, a.z * b.z};
}

// Components times the fourth, as materials keep them.
Vector3 Scaled(const float color[4]) {
    return Vector3{color[0], color[1], color[2]} * color[3];
}

bool HasMap(int index) {
    return index >= 2;
}

// The surface at one sample.
struct SurfacePoint {
    template <typename Value>
    auto At(Value&& value) const {
        const auto along = [&](const EdgePoint& edge) {
            return value(*edge.from) + (value(*edge.to) - value(*edge.from)) * edge.share;
        };
        return along(left) + (along(right) - along(left)) * share;
    }

    explicit SurfacePoint(const Fragment& fragment)
        : polygon(*fragment.span->polygon),
          material(*polygon.material->record),
          left(fragment.span->left),
          right(fragment.span->right),
          share(fragment.share) {
        normal = Normalized(At([](const ImageCorner& corner) { return corner.normal; }));
        position = At([](const ImageCorner& corner) { return corner.position; });
        if (polygon.hasTexture) {
            u = At([](const ImageCorner& corner) { return corner.tex.u; });
            v = At([](const ImageCorner& corner) { return corner.tex.v; });
        }
    }

    TextureBasis Basis() const {
        return {At([](const ImageCorner& corner) { return corner.basis.u; }),
                At([](const ImageCorner& corner) { return corner.basis.v; })};
    }

    const ImagePolygon& polygon;
    const MaterialRecord& material;
    const EdgePoint &left, &right;
    float share;
    Vector3 normal, position;
    float u = 0, v = 0;
};

Vector3 TextureAt(int index, float u, float v) {
    Vector3 colour;
    gImageMaps.SampleTexture(index, u, v, &colour);
    return colour;
}

// Leaves, lashes, the floor at its rim: there only where the map says so.
bool IsCutByMap(const MaterialRecord& material) {
    return HasMap(material.transparencyIndex) && std::max(material.tMin, material.tMax) >= 1;
}

// How much light passes: least where the surface faces the eye, most where it turns away, or the other way round.
float Transparency(const ShadingSetup& setup, const SurfacePoint& point, float facing) {
    const MaterialRecord& material = point.material;
    if (material.tMin == 0 && material.tMax == 0) return 0;
    const bool usesMap = HasMap(material.transparencyIndex) && setup.useTexture && point.polygon.hasTexture;
    // Without its map the floor would be gone, with all shadows.
    if (point.polygon.isFloor && IsCutByMap(material) && !usesMap) return 0;
    float passes = material.tMin + std::pow(std::abs(facing), material.tExpo) * (material.tMax - material.tMin);
    if (usesMap) {
        passes *= 1 - Dot(TextureAt(material.transparencyIndex, point.u, point.v), {0.305f, 0.6f, 0.095f});
    }
    return std::clamp(passes, 0.0f, 1.0f);
}

// The surrounding picture in the direction of a mirrored look. None while the picture is missing.
std::optional<Vector3> Reflection(const ShadingSetup& setup, const MaterialRecord& material, const Vector3& mirrored) {
    const Vector3 way = Normalized(MatrixTransformDirection(mirrored, setup.toWorld));
    const bool isUpright = way.x == 0 && way.z == 0;
    const float u = isUpright ? 0.5f : std::atan2(way.z, -way.x) / float(2 * M_PI) + 0.25f;
    Vector3 colour;
    if (!gImageMaps.SampleTexture(material.reflectionIndex, u, (way.y + 1) / 2, &colour)) return std::nullopt;
    return Multiply(colour, Scaled(material.ReflectionColor));
}

struct ShadedSurface {
    Vector3 colour;
    float opacity = 1;
};

ShadedSurface ShadeSurface(const ShadingSetup& setup, const SurfacePoint& point) {
    const MaterialRecord& material = point.material;
    Vector3 diffuse = Scaled(material.KdColor), specular = Scaled(material.KsColor), ambient = Scaled(material.KaColor);

    if (setup.useTexture && HasMap(material.textureIndex) && point.polygon.hasTexture) {
        const Vector3 white{1, 1, 1};
        const Vector3 texel = TextureAt(material.textureIndex, point.u, point.v);
        const Vector3 tint = white - (white - texel) * material.TextureColor[3];
        diffuse = Multiply(diffuse, tint);
        ambient = Multiply(ambient, tint);
        if (!(material.flags & kKsIgnoreTexture)) specular = Multiply(specular, tint);
    }

    Vector3 normal = point.normal;
    if (setup.useBump && HasMap(material.bumpIndex) && point.polygon.hasTexture) {
        const TextureBasis basis = point.Basis();
        normal = gImageMaps.PerturbNormal(material.bumpIndex, point.u, point.v, normal, material.bumpStrength,
                                          point.polygon.hasBasis ? &basis : nullptr);
    }

    const bool mirrors = setup.useTexture && HasMap(material.reflectionIndex);
    Vector3 sight{0, 0, 1};
    if (mirrors || material.tMin != 0 || material.tMax != 0) {
        sight = Normalized(setup.eye - MatrixTransformPoint(point.position, setup.toCamera));
    }
    const float facing = Dot(sight, normal), opacity = 1 - Transparency(setup, point, facing);

    Vector3 lit, shine;
    for (light* source : setup.lights) {
        LightContribution onSurface, highlight;
        if (!source->Illuminate(normal, point.position, &onSurface, &highlight, false,
                                point.polygon.material->highlight.data(), ImageMaterial::kSteps)) {
            continue;
        }
        constexpr float kFull = 1 / 65535.0f;
        lit += Vector3{onSurface.red, onSurface.green, onSurface.blue} * kFull;
        shine += Vector3{highlight.red, highlight.green, highlight.blue} * kFull;
    }

    // Highlights stay bright on glass.
    const Vector3 base = Multiply(shine, specular) + ambient * opacity;
    const Vector3 surface = diffuse * opacity;
    const std::optional<Vector3> seen =
        mirrors ? Reflection(setup, material, normal * (2 * facing) - sight) : std::nullopt;
    if (!seen) return {base + Multiply(lit, surface), opacity};

    const Vector3& reflection = *seen;
    const float strength = material.reflectionStrength;
    const bool throughLights = material.flags & kReflectThruLights, throughKd = material.flags & kReflectThruKd;
    if (throughLights && throughKd) {
        const Vector3 rest = Vector3{1, 1, 1} - reflection;
        return {base + Multiply(Multiply(lit, surface), reflection + rest * (1 - strength)), opacity};
    }
    if (throughLights) return {base + Multiply(lit, surface + reflection * strength), opacity};
    if (throughKd) return {base + Multiply(surface, lit + reflection * strength), opacity};
    return {base + Multiply(lit, surface) + reflection * strength, opacity};
}

// Far surfaces fade to a tenth.
float DepthCueWeight(const ShadingSetup& setup, double z) {
    if (!setup.depthCue) return 1;
    const float distance = (setup.nearest - float(z)) / setup.depthRange;
    return 1 - 0.9f * std::clamp(distance, 0.0f, 1.0f);
}

}  // namespace

SampleColour ShadeSample(const ShadingSetup& setup, std::span<const Fragment> fragments) {
    constexpr float kInvisible = 0.005f;
    SampleColour sample;
    float remaining = 1;
    for (const Fragment& fragment : fragments) {
        const ShadedSurface surface = ShadeSurface(setup, SurfacePoint(fragment));
        const float weight = DepthCueWeight(setup, fragment.z), hidden = surface.opacity * remaining;
        sample.colour += surface.colour * (remaining * weight);
        sample.coverage += weight * hidden;
        sample.substance += hidden;
        remaining -= hidden;
        // The floor fades into the background, not into what it hides in the view.
        const ImagePolygon& polygon = *fragment.span->polygon;
        const bool hidesAll = polygon.isFloor && IsCutByMap(*polygon.material->record);
        if (remaining < kInvisible || hidesAll) break;
    }
    return sample;
}

float OccluderDepth(const ShadingSetup& setup, const light& source, std::span<const Fragment> fragments) {
    constexpr float kStopsLight = 0.475f, kNothingBehind = -10000;
    const auto stopsLight = [&](const Fragment& fragment) {
        const MaterialRecord& material = *fragment.span->polygon->material->record;
        if (material.tMin == 0 && material.tMax == 0) return true;
        const SurfacePoint point(fragment);
        const Vector3 sight = Normalized(setup.eye - MatrixTransformPoint(point.position, setup.toCamera));
        return 1 - Transparency(setup, point, Dot(sight, point.normal)) > kStopsLight;
    };
    for (size_t i = 0; i + 1 < fragments.size(); ++i) {
        if (!stopsLight(fragments[i])) continue;
        const double z = fragments[i].z, thinnest = 2 * source.DepthTolerance(float(z));
        for (const Fragment& behind : fragments.subspan(i + 1)) {
            if (behind.z <= z - thinnest) return float((z + behind.z) / 2);
        }
        break;
    }
    return kNothingBehind;
}
