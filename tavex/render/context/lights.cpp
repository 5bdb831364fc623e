#include "tavex/render/context/lights.h"

#include "tavex/render/spans/span_rows.h"

void TVLSphereLight::SetColor(int red, int green, int blue) {
    colorLevels[0] = red, colorLevels[1] = green, colorLevels[2] = blue;
    packedColor = uint32_t(red) << 16 | uint32_t(green) << 8 | uint32_t(blue);
}

Vector3 MapDiscToHemisphere(const Vector3& d) {
    const float height = 1 - std::sqrt(d.x * d.x + d.y * d.y);
    return Normalized({d.x, d.y, d.z < 0 ? -height : height});
}

void TVLSphereLight::SetDirection(const Vector3& d) {
    direction = d;
    unitDirection = MapDiscToHemisphere(d);
    for (int i = 0; i < 3; ++i) fixedDirection[i] = int32_t(unitDirection[i] * 1024);
}

void TVLSphereLight::SetHighlight(float sharpness, float strength) {
    for (int s = 0; s <= 256; ++s) {
        const float t = s / 256.0f;
        highlight[s] = std::min(256, int(256 * strength * t / (t + sharpness * (1 - t))));
    }
}

TVLLightSet::TVLLightSet() {
    constexpr struct {
        int red, green, blue;
        Vector3 direction;
        float sharpness, strength;
    } kLights[] = {
        {64, 0, 64, {-0.5f, -0.1f, 0}, 10, 0.7f}, {1, 1, 3, {0.4f, 0.1f, 0}, 50, 0.6f},
        {0, 0, 0, {0.4f, -0.5f, 0}, 100, 0.8f},   {12, 12, 0, {0, 1, 0}, 10, 0.3f},
        {0, 0, 32, {0.8f, -0.1f, 0}, 10, 0.8f},
    };
    for (const auto& row : kLights) {
        TVLSphereLight& light = sphereLights.emplace_back();
        light.SetColor(row.red, row.green, row.blue);
        light.SetDirection(row.direction);
        light.SetHighlight(row.sharpness, row.strength);
    }
}

TVLRect TVLLightSet::BoundsAt(int x, int y) const {
    const int radius = diameter >> 1;
    return {x - radius, y - radius, x + radius, y + radius};
}

// Positions on the ball and directions are integers of 1024 for 1.
static uint32_t BallColour(std::span<const TVLSphereLight> lights, int x, int y, int z) {
    int red = 0, green = 0, blue = 0, highlight = 0;
    for (const TVLSphereLight& light : lights) {
        const int facing = light.fixedDirection[2] * z - light.fixedDirection[0] * x + light.fixedDirection[1] * y;
        const int diffuse = (facing >= 0 ? facing : -facing >> 3) >> 12;  // some light comes round from behind
        red += (light.colorLevels[0] * diffuse) >> 8;
        green += (light.colorLevels[1] * diffuse) >> 8;
        blue += (light.colorLevels[2] * diffuse) >> 8;
        if (facing <= 0) continue;
        const int reflection = ((diffuse * z * 2) >> 10) - (light.fixedDirection[2] >> 2);
        if (reflection > 0) highlight += light.highlight[std::min(reflection, 256)];
    }
    const auto channel = [highlight](int level) { return uint32_t(std::min(level + highlight, 248)); };
    return 0xFF000000 | channel(red) << 16 | channel(green) << 8 | channel(blue);
}

void TVLLightSet::RenderSphere(const TVLPixelMap& target, int centreX, int centreY) const {
    const int radius = diameter >> 1;
    if (radius <= 0 || target.depth != 32) return;

    constexpr int kOutside = 1 << 20;
    const int step = (1 << 18) / radius, rim = int((int64_t(radius - 4) << 20) / radius);
    const TVLRect area = Intersection(BoundsAt(centreX, centreY), target.Bounds());
    for (int row = area.top; row < area.bottom; ++row) {
        for (int column = area.left; column < area.right; ++column) {
            const int x = ((column - centreX) * step) >> 8, y = ((centreY - row) * step) >> 8;
            const int square = x * x + y * y;
            if (square >= kOutside) continue;

            const int z = int(std::sqrt(float((1024 - (square >> 10)) * 1024)));
            const uint32_t colour = BallColour(sphereLights, x, y, z);
            const int uncovered = square > rim ? std::min((square - rim) >> 8, 255) : 0;
            uint32_t& pixel = *target.At<uint32_t>(column, row);
            if (uncovered == 0)
                pixel = colour;
            else if (uncovered < 255)
                pixel = BlendPixel(colour, pixel, uncovered + 1);
        }
    }
}
