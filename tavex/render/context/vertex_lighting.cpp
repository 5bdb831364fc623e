// The light on the vertices of a mesh. Vertices are shaded when the first polygon that needs them is drawn.
#include "tavex/render/context/drawers.h"

// Channels stay inside their range with room for what interpolation and dithering add.
constexpr float kLowestColor = 5 / 256.0f, kHighestColor = 255 / 256.0f - 1 / 32.0f;
constexpr float kLowestIntensity = 1 / 128.0f;

static Vector3 Multiply(const Vector3& a, const Vector3& b) {
    return {a.x * b.x, a.y * b.y, a.z * b.z};
}

static inline Vector3 Clamp(const Vector3& v, float low, float high) {
    const auto held = [=](float value) { return std::min(std::max(low, value), high); };  // without branches
    return {held(v.x), held(v.y), held(v.z)};
}

// A cheap stand-in for a power: 0 at 0, 1 at 1, steeper for a larger exponent.
static float Highlight(float reflection, float exponent) {
    return reflection > 0 ? reflection / (exponent - exponent * reflection + reflection) : 0;
}

void TVLLight::SetCone(float outer, float inner) {
    coneOuter = outer;
    coneInner = inner;
    coneScale = inner != outer ? 1 / (inner - outer) : 0;
}

void TVLLight::SetRange(float nearest, float farthest) {
    rangeNear = nearest;
    rangeFar = farthest;
    rangeScale = farthest != nearest ? 1 / (farthest - nearest) : 0;
}

// How much of a light arrives at a point, and from where.
struct Arriving {
    Vector3 direction;
    float strength = 1;
    float cone = 1;  // less at the soft edge of a spot
};

static Arriving ArrivingFromNear(const TVLLight& light, const Vector3& point) {
    const Vector3 way = light.positionEye - point;
    const float distance = Length(way);
    if (distance == 0) return {way, 0};

    Arriving arriving{way * (1 / distance)};
    switch (light.attenuation) {
        case TVLLight::kByDistance: arriving.strength = 1 / distance; break;
        case TVLLight::kByDistanceSquared: arriving.strength = 1 / (distance * distance); break;
        case TVLLight::kNotAttenuated: break;
        case TVLLight::kBetweenRanges:
            arriving.strength = distance <= light.rangeNear
                                    ? 1
                                    : std::clamp((light.rangeFar - distance) * light.rangeScale, 0.0f, 1.0f);
            break;
    }
    if (light.kind == TVLLight::kSpot) {
        const float cosine = Dot(light.directionEye, arriving.direction);
        const float edge = std::clamp((cosine - light.coneOuter) * light.coneScale, 0.0f, 1.0f);
        if (cosine < light.coneInner) arriving.cone = edge * edge * edge;
    }
    return arriving;
}

void TVLRenderContext::SetAxisLengths(const Vector3& length) {
    for (int i = 0; i < 3; ++i) axisLengthInverse[i] = length[i] > 0 ? 1 / length[i] : 0;
    nonUniformScale = std::abs(length.y - length.x) > 0.001f || std::abs(length.z - length.x) > 0.001f;
}

void TVLRenderContext::TransformLights(const float matrix[16]) {
    Vector3 columns[3];
    for (int j = 0; j < 3; ++j) columns[j] = {matrix[j], matrix[4 + j], matrix[8 + j]};
    SetAxisLengths({Length(columns[0]), Length(columns[1]), Length(columns[2])});
    for (int j = 0; j < 3; ++j) columns[j] *= axisLengthInverse[j];

    const auto turned = [&](const Vector3& v) {
        return Vector3{Dot(v, columns[0]), Dot(v, columns[1]), Dot(v, columns[2])};
    };
    const Vector3 translation = Multiply({matrix[12], matrix[13], matrix[14]}, axisLengthInverse);
    for (TVLLight& light : lights) {
        light.directionEye = Normalized(turned(light.direction));
        light.positionEye = turned(light.position) + translation;
    }
    ResetIntensities();
}

void TVLRenderContext::TransformLightsToFrame(const float frame[12]) {
    Vector3 axes[3];
    for (int i = 0; i < 3; ++i) axes[i] = {frame[3 * i], frame[3 * i + 1], frame[3 * i + 2]};
    SetAxisLengths({Length(axes[0]), Length(axes[1]), Length(axes[2])});
    for (int i = 0; i < 3; ++i) axes[i] *= axisLengthInverse[i];

    const auto turned = [&](const Vector3& v) { return axes[0] * v.x + axes[1] * v.y + axes[2] * v.z; };
    const Vector3 translation = Multiply({frame[9], frame[10], frame[11]}, axisLengthInverse);
    for (TVLLight& light : lights) {
        light.directionEye = Normalized(turned(light.direction));
        light.positionEye = turned(light.position) + translation;
    }
    ResetIntensities();
}

void TVLRenderContext::SetEyeFromMatrix(const float matrix[16], bool negate) {
    mesh.eyeDirection = Normalized({matrix[8], matrix[9], matrix[10]}) * (negate ? -1 : 1);
    ResetIntensities();
}

void TVLRenderContext::SetEyeFromFrame(const float frame[12], bool negate) {
    mesh.eyeDirection = Normalized({frame[6], frame[7], frame[8]}) * (negate ? -1 : 1);
    ResetIntensities();
}

void TVLRenderContext::UpdateAmbientTerm() {
    ambientTerm = Multiply(ambientLight, materialColor) + emissiveColor;
    ResetIntensities();
}

void TVLRenderContext::SetAmbientLight(const Vector3& color) {
    ambientLight = color;
    UpdateAmbientTerm();
}

void TVLRenderContext::SetMaterialColor(const Vector3& color) {
    materialColor = color;
    UpdateAmbientTerm();
}

void TVLRenderContext::SetEmissiveColor(const Vector3& color) {
    emissiveColor = color;
    UpdateAmbientTerm();
}

void TVLRenderContext::SetSpecularColor(const Vector3& color) {
    specularColor = color;
    ResetIntensities();
}

Vector3 TVLRenderContext::ShadeColor(int vertex, const Vector3& normal, const Vector3& color) const {
    const bool shiny = specularStrength != 0 && specularColor != Vector3{};
    const Vector3 n = nonUniformScale ? Normalized(Multiply(normal, axisLengthInverse)) : normal;
    const auto point = [&] {
        const float* position = &mesh.vertices[ptrdiff_t(vertex) * mesh.vertexStride];
        return Multiply({position[0], position[1], position[2]}, axisLengthInverse);
    };

    Vector3 diffuse, added = ambientTerm;
    for (const TVLLight& light : lights) {
        if (light.off) continue;
        const bool isNear = light.kind == TVLLight::kPoint || light.kind == TVLLight::kSpot;
        const Arriving arriving = isNear ? ArrivingFromNear(light, point()) : Arriving{light.directionEye};
        const float facing = Dot(n, arriving.direction);
        const float lit = (twoSidedLighting ? std::abs(facing) : facing) * arriving.cone;
        if (lit <= 0) continue;

        diffuse += light.color * (lit * arriving.strength);
        if (!shiny) continue;
        const float reflection = Dot(arriving.direction - n * (2 * facing), mesh.eyeDirection) * arriving.cone;
        const float highlight = specularStrength * Highlight(reflection, specularExponent) * arriving.strength;
        added += Multiply(light.specular, specularColor) * highlight;
    }

    Vector3 result = Multiply(diffuse, color);
    // A texture shows as it is under a light of one half.
    const bool onTexture = mesh.displayMode == kModeLitTexture;
    if (onTexture)
        result = (Clamp(result, 0, 1) + added) * 0.5f;
    else
        result += added;
    result = Clamp(result, kLowestColor, kHighestColor);
    if (!depthCue) return result;
    if (!onTexture) return Fogged(vertex, result);

    // The light under which the texture looks like the fog.
    Vector3 light;
    for (int i = 0; i < 3; ++i) {
        const float own = std::max(textureColor[i], 0.01f), fog = fogColor[i];
        light[i] = fog < own ? 0.5f * fog / own : 0.5f + 0.5f * (fog - own);
    }
    return Fogged(vertex, result, light);
}

Vector3 TVLRenderContext::Fogged(int vertex, const Vector3& color, const Vector3& fog) const {
    const float distance = mesh.eyePoints[vertex].z * depthScale;
    if (fogMode == kEvenFog) return color + (fog - color) * std::clamp((distance - fogNear) * fogScale, 0.0f, 1.0f);
    if (distance <= fogCurve) return color;

    const float nearness = fogCurve / distance, clear = 9 * nearness / (1 + 8 * nearness);
    Vector3 result = fog;
    for (int i = 0; i < 3; ++i) {
        const float loss = 1 / (0.5f - 0.4f * fogGain[i]) - 2;  // 0 without gain
        result[i] += (color[i] - fog[i]) * clear / (1 + loss * (1 - clear));
    }
    return result;
}

float TVLRenderContext::VertexIntensity(const Vector3& normal) const {
    const bool shiny = specularStrength != 0 && specularColor != Vector3{};
    const Vector3 n = nonUniformScale ? Normalized(Multiply(normal, axisLengthInverse)) : normal;

    float diffuse = ambientTerm.x, highlights = 0;
    for (const TVLLight& light : lights) {
        const float facing = Dot(n, light.directionEye), lit = twoSidedLighting ? std::abs(facing) : facing;
        if (light.off || lit <= 0) continue;
        diffuse += lit * light.color.x;
        if (!shiny) continue;
        const float reflection = Dot(light.directionEye - n * (2 * facing), mesh.eyeDirection);
        highlights += specularStrength * Highlight(reflection, specularExponent) * light.specular.x * specularColor.x;
    }
    return std::clamp(highlights + 0.5f * std::min(diffuse, 1.0f), kLowestIntensity, kHighestColor);
}

// --- Callbacks ---

namespace {

Vector3 NormalAt(const TVLRenderState& mesh, int index) {
    const float* normal = &mesh.normals[ptrdiff_t(index) * mesh.normalStride];
    return {normal[0], normal[1], normal[2]};
}

// The corners have normals of their own: a vertex then looks different in each polygon.
bool HasCornerNormals(const TVLRenderContext& context) {
    return context.cornerNormalIndices != nullptr;
}

template <bool always>
void ShadeColors(TVLRenderContext& context, const int* vertices, int count, const Vector3* color) {
    TVLRenderState& mesh = context.mesh;
    const Vector3& polygonColor = color ? *color : context.defaultColor;
    context.ShadeIn(polygonColor);
    if (!always && !HasCornerNormals(context) && vertices) {
        // Most polygons of a smooth mesh find their corners shaded.
        const uint32_t *marks = mesh.shadeMarks.data(), mark = context.ShadeMark();
        int first = 0;
        while (first < count && marks[vertices[first]] == mark) ++first;
        if (first == count) return;
    }
    for (int i = 0; i < count; ++i) {
        const int v = vertices ? vertices[i] : i;
        if (!context.NeedsShading(v) && !always && !HasCornerNormals(context)) continue;
        const int normal = HasCornerNormals(context) ? context.cornerNormalIndices[i] : v;
        mesh.shadedColors[v] =
            context.ShadeColor(v, NormalAt(mesh, normal), mesh.colors ? mesh.colors[v] : polygonColor);
    }
}

void CopyColors(TVLRenderContext& context, const int* vertices, int count, const Vector3* color) {
    TVLRenderState& mesh = context.mesh;
    for (int i = 0; i < count; ++i) {
        const int v = vertices ? vertices[i] : i;
        mesh.shadedColors[v] = mesh.colors ? mesh.colors[v] : color ? *color : context.defaultColor;
    }
}

template <bool always>
void ShadeIntensities(TVLRenderContext& context, const int* vertices, int count) {
    TVLRenderState& mesh = context.mesh;
    context.ShadeIn({});
    for (int i = 0; i < count; ++i) {
        const int v = vertices ? vertices[i] : i;
        if (!context.NeedsShading(v) && !always && !HasCornerNormals(context)) continue;
        const int normal = HasCornerNormals(context) ? context.cornerNormalIndices[i] : v;
        mesh.intensities[v] = context.VertexIntensity(NormalAt(mesh, normal));
    }
}

void ConstantIntensities(TVLRenderContext& context, const int* vertices, int count) {
    for (int i = 0; i < count; ++i) context.mesh.intensities[vertices ? vertices[i] : i] = 0.5f;
}

}  // namespace

void TVLRenderContext::SetShadeMode(int mode) {
    ResetIntensities();
    switch (mode) {
        case 0:
        case 1:
            colorCallback = ShadeColors<false>;
            intensityCallback = ShadeIntensities<false>;
            break;
        case 2:
            colorCallback = CopyColors;
            intensityCallback = ConstantIntensities;
            break;
        case 4:
            colorCallback = [](TVLRenderContext&, const int*, int, const Vector3*) {};
            intensityCallback = [](TVLRenderContext&, const int*, int) {};
            break;
        default: colorCallback = ShadeColors<true>; intensityCallback = ShadeIntensities<true>;
    }
}
