// The light on the vertices of a mesh. Vertices are shaded when the first polygon that needs them is drawn.
#include "tavex/base/fast_loops.h"
#include "tavex/render/context/drawers.h"
#include "tavex/render/spans/polygon_setup.h"

// Channels stay inside their range with room for what interpolation and dithering add.
constexpr float kLowestColor = 5 / 256.0f, kHighestColor = 255 / 256.0f - 1 / 32.0f;
constexpr float kLowestIntensity = 1 / 128.0f;

static Vector3 Multiply(const Vector3& a, const Vector3& b) {
    return {a.x * b.x, a.y * b.y, a.z * b.z};
}

// Four vertices are lit side by side.
using FourVectors = VectorOf<Float4>;

static inline FourVectors Each(const Vector3& v) {
    return {Each(v.x), Each(v.y), Each(v.z)};
}

static inline FourVectors SideBySide(const std::array<Vector3, 4>& v) {
    return {Float4{v[0].x, v[1].x, v[2].x, v[3].x}, Float4{v[0].y, v[1].y, v[2].y, v[3].y},
            Float4{v[0].z, v[1].z, v[2].z, v[3].z}};
}

static inline FourVectors Multiply(const FourVectors& a, const FourVectors& b) {
    return {a.x * b.x, a.y * b.y, a.z * b.z};
}

static inline Float4 Clamp(Float4 value, float low, float high) {
    return Min(Each(high), Max(value, Each(low)));
}

static inline FourVectors Clamp(const FourVectors& v, float low, float high) {
    return {Clamp(v.x, low, high), Clamp(v.y, low, high), Clamp(v.z, low, high)};
}

static inline Float4 LengthOf(const FourVectors& v) {
    return _mm_sqrt_ps(Dot(v, v));
}

// A cheap stand-in for a power: 0 at 0, 1 at 1, steeper for a larger exponent.
template <typename Number>
static inline Number Highlight(Number reflection, float exponent) {
    const Number power = reflection / (exponent - exponent * reflection + reflection);
    return reflection > 0 ? power : Number{};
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

// How much of a light arrives at four points, and from where.
struct Arriving {
    FourVectors direction;
    Float4 strength = Each(1);
    Float4 cone = Each(1);  // less at the soft edge of a spot
};

static Arriving ArrivingFromNear(const TVLLight& light, const FourVectors& points) {
    const FourVectors way = Each(light.positionEye) - points;
    const Float4 distance = LengthOf(way);

    Arriving arriving{way * (1 / distance)};
    switch (light.attenuation) {
        case TVLLight::kByDistance: arriving.strength = 1 / distance; break;
        case TVLLight::kByDistanceSquared: arriving.strength = 1 / (distance * distance); break;
        case TVLLight::kNotAttenuated: break;
        case TVLLight::kBetweenRanges:
            arriving.strength =
                distance <= light.rangeNear ? Each(1) : Clamp((light.rangeFar - distance) * light.rangeScale, 0, 1);
            break;
    }
    if (light.kind == TVLLight::kSpot) {
        const Float4 cosine = Dot(Each(light.directionEye), arriving.direction);
        const Float4 edge = Clamp((cosine - light.coneOuter) * light.coneScale, 0, 1);
        const Float4 inCone = cosine < light.coneInner ? edge * edge * edge : Each(1);
        arriving.cone = cosine < light.coneOuter ? Each(0) : inCone;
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

[[gnu::always_inline]] inline std::array<Vector3, 4> TVLRenderContext::ShadeFour(
    const std::array<int, 4>& vertices, const std::array<Vector3, 4>& normals,
    const std::array<Vector3, 4>& colors) const {
    const bool shiny = specularStrength != 0 && specularColor != Vector3{};
    FourVectors n = SideBySide(normals);
    if (nonUniformScale) {
        n = Multiply(n, Each(axisLengthInverse));
        const Float4 length = LengthOf(n);
        n = n * (length > 0 ? 1 / length : Each(1));
    }
    const auto points = [&] {
        std::array<Vector3, 4> all;
        for (int i = 0; i < 4; ++i) {
            const float* position = &mesh.vertices[ptrdiff_t(vertices[i]) * mesh.vertexStride];
            all[i] = {position[0], position[1], position[2]};
        }
        return Multiply(SideBySide(all), Each(axisLengthInverse));
    };

    FourVectors diffuse = Each(Vector3{}), added = Each(ambientTerm);
    for (const TVLLight& light : lights) {
        if (light.off) continue;
        const bool isNear = light.kind == TVLLight::kPoint || light.kind == TVLLight::kSpot;
        const Arriving arriving = isNear ? ArrivingFromNear(light, points()) : Arriving{Each(light.directionEye)};
        const Float4 facing = Dot(n, arriving.direction);
        const Float4 lit = (twoSidedLighting ? Abs(facing) : facing) * arriving.cone;
        const auto ifLit = [lit](Float4 value) { return lit > 0 ? value : Float4{}; };
        diffuse += Each(light.color) * ifLit(lit * arriving.strength);
        if (!shiny) continue;
        const Float4 reflection = Dot(arriving.direction - n * (2 * facing), Each(mesh.eyeDirection)) * arriving.cone;
        const Float4 highlight = specularStrength * Highlight(reflection, specularExponent) * arriving.strength;
        added += Each(Multiply(light.specular, specularColor)) * ifLit(highlight);
    }

    FourVectors result = Multiply(diffuse, SideBySide(colors));
    // A texture shows as it is under a light of one half.
    const bool onTexture = mesh.displayMode == kModeLitTexture;
    if (onTexture)
        result = (Clamp(result, 0, 1) + added) * Each(0.5f);
    else
        result += added;
    result = Clamp(result, kLowestColor, kHighestColor);

    std::array<Vector3, 4> shaded;
    for (int i = 0; i < 4; ++i) shaded[i] = {result.x[i], result.y[i], result.z[i]};
    if (!depthCue) return shaded;

    Vector3 light = fogColor;
    if (onTexture) {
        // The light under which the texture looks like the fog.
        for (int i = 0; i < 3; ++i) {
            const float own = std::max(textureColor[i], 0.01f), fog = fogColor[i];
            light[i] = fog < own ? 0.5f * fog / own : 0.5f + 0.5f * (fog - own);
        }
    }
    for (int i = 0; i < 4; ++i) shaded[i] = Fogged(vertices[i], shaded[i], light);
    return shaded;
}

Vector3 TVLRenderContext::ShadeColor(int vertex, const Vector3& normal, const Vector3& color) const {
    return ShadeFour({vertex, vertex, vertex, vertex}, {normal, normal, normal, normal},
                     {color, color, color, color})[0];
}

FAST_LOOP void TVLRenderContext::ShadeFaces(std::span<const int> corners, const Vector3* normals, const Vector3& color,
                                            Vector3* shaded) const {
    const size_t count = corners.size() / 3;
    for (size_t first = 0; first < count; first += 4) {
        std::array<int, 4> vertices;
        std::array<Vector3, 4> fourNormals;
        for (size_t k = 0; k < 4; ++k) {
            const size_t face = std::min(first + k, count - 1);
            vertices[k] = corners[3 * face];
            fourNormals[k] = normals[face];
        }
        const std::array<Vector3, 4> four = ShadeFour(vertices, fourNormals, {color, color, color, color});
        std::copy_n(four.begin(), std::min<size_t>(4, count - first), &shaded[first]);
    }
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

FAST_LOOP void ShadeVertices(TVLRenderContext& context, std::span<const int> vertices, const Vector3& color) {
    TVLRenderState& mesh = context.mesh;
    for (size_t first = 0; first < vertices.size(); first += 4) {
        std::array<int, 4> four;
        std::array<Vector3, 4> normals, colors;
        for (size_t k = 0; k < 4; ++k) {
            four[k] = vertices[std::min(first + k, vertices.size() - 1)];
            normals[k] = NormalAt(mesh, four[k]);
            colors[k] = mesh.colors ? mesh.colors[four[k]] : color;
        }
        const std::array<Vector3, 4> shaded = context.ShadeFour(four, normals, colors);
        for (size_t k = 0; k < 4; ++k) mesh.shadedColors[four[k]] = shaded[k];
    }
}

template <bool always>
void ShadeColors(TVLRenderContext& context, const int* vertices, int count, const Vector3* color) {
    TVLRenderState& mesh = context.mesh;
    const Vector3& polygonColor = color ? *color : context.defaultColor;
    context.ShadeIn(polygonColor);
    if (always || HasCornerNormals(context)) {
        for (int i = 0; i < count; ++i) {
            const int v = vertices ? vertices[i] : i,
                      normal = HasCornerNormals(context) ? context.cornerNormalIndices[i] : v;
            context.NeedsShading(v);
            mesh.shadedColors[v] =
                context.ShadeColor(v, NormalAt(mesh, normal), mesh.colors ? mesh.colors[v] : polygonColor);
        }
        return;
    }

    const uint32_t *marks = mesh.shadeMarks.data(), mark = context.ShadeMark();
    int first = 0;  // that is not shaded yet
    while (first < count && marks[vertices ? vertices[first] : first] == mark) ++first;
    std::array<int, 64> waiting;
    for (int i = first; i < count;) {
        size_t found = 0;
        for (; i < count && found < waiting.size(); ++i) {
            waiting[found] = vertices ? vertices[i] : i;
            found += context.NeedsShading(waiting[found]);
        }
        ShadeVertices(context, {waiting.data(), found}, polygonColor);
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
