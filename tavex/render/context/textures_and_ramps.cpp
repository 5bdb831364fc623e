#include "tavex/render/context/textures_and_ramps.h"

#include <cmath>

#include "tavex/render/context/drawers.h"
#include "tavex/render/pixel_colors.h"

TVLColorRamp::TVLColorRamp(uint32_t color) : key(color) {
    for (int i = 0; i < 256; ++i) {
        uint32_t dark = 0, light = 0;
        for (int shift = 0; shift <= 16; shift += 8) {
            const int channel = color >> shift & 255, highlight = i < 2 ? 0 : (255 * (i / 2 + 1)) >> 8;
            dark |= uint32_t(i == 0 ? 0 : i == 255 ? channel : (channel * (i + 1)) >> 8) << shift;
            light |= uint32_t(std::min(channel + highlight, 255)) << shift;
        }
        colors[i] = dark;
        colors[256 + i] = light;
    }
    for (int i = 0; i < 512; ++i) colors16[i] = uint16_t(TargetPixel(colors[i], 16));
}

const TVLColorRamp* TVLRenderContext::FindColorRamp(const Vector3& color) {
    const uint32_t key = PackColor(color);
    if (lastRamp && lastRamp->key == key) return lastRamp;
    std::unique_ptr<TVLColorRamp>& ramp = rampCache[key];
    if (!ramp) ramp = std::make_unique<TVLColorRamp>(key);
    return lastRamp = ramp.get();
}

// From a few texels all over the image, out of step with any stripes. Bright ones count for more: the light for their
// colour leaves white stripes between red ones white, where that for the plain mean would tint them.
static Vector3 ShownColour(const TVLPixelMap& map) {
    constexpr int kTexels = 64;
    constexpr float kGoldenRatio = 0.618034f;
    if (map.depth != 32 || map.width < 1 || map.height < 1) return {0.5f, 0.5f, 0.5f};
    float sums[3] = {}, squares[3] = {};
    for (int i = 0; i < kTexels; ++i) {
        const int x = int(std::fmod((i + 0.5f) * kGoldenRatio, 1.0f) * map.width);
        const int y = (2 * i + 1) * map.height / (2 * kTexels);
        const uint32_t texel = *map.At<uint32_t>(std::min(x, map.width - 1), y);
        for (int k = 0; k < 3; ++k) {
            const float component = (texel >> (16 - 8 * k) & 255) / 255.0f;
            sums[k] += component;
            squares[k] += component * component;
        }
    }
    const auto weighed = [&](int k) { return squares[k] / std::max(sums[k], 0.01f); };
    return {weighed(0), weighed(1), weighed(2)};
}

void TVLRenderContext::SetTexture(const TVLPixelMap* map, TextureKind kind) {
    Drawers& d = *drawers;
    if (kind == kEnvironmentMap) {
        d.envMap.envView = map ? *map : TVLPixelMap{};
        d.envMapLines.SetTexture(map ? &d.envMap.envView : nullptr);
    } else {
        if (map && (!texture || map->firstRow != textureMap.firstRow)) textureColor = ShownColour(*map);
        if (map) textureMap = *map;
        texture = map ? &textureMap : nullptr;
        for (TVLTexturedSpanDrawer* drawer : d.textured) drawer->SetTexture(texture);
        SetDisplayMode(mesh.displayMode);  // what else shows it
    }
    if (!target.valid) return;
    for (TVLTexturedSpanDrawer* drawer : d.textured) drawer->SelectFillers();
}

bool TVLRenderContext::MakeEnvironmentMap() {
    constexpr int kSize = 256;
    if (!envImage) envImage = std::make_unique<TVLImage>(kSize, kSize, 32, true, VLImageMemory::Plain);
    if (!envImage->IsValid()) {
        envImage = nullptr;
        SetTexture(nullptr, kEnvironmentMap);
        return false;
    }
    lightSet.diameter = kSize + 2;
    lightSet.RenderSphere(envImage->PixelMap(), kSize / 2, kSize / 2);
    SetTexture(&envImage->PixelMap(), kEnvironmentMap);
    return true;
}
