#include "tavex/scene/deform/wave.h"

#include "tavex/base/vectors_and_matrices.h"
#include "tavex/scene/actor/actor.h"
#include "tavex/scene/deform/prop_channels.h"

namespace {

// The same pseudo-random value from 0 to 1 for the same number, on every machine.
float Noise(int32_t number) {
    uint32_t x = uint32_t(number);
    x ^= x << 13;
    return float((x * (x * x * 15731 + 789221) - 771171059) & 0x7FFFFFFF) * 0x1p-31f;
}

float AmplitudeNoise(int32_t cell) {
    return Noise(int32_t(uint32_t(cell) * 97));
}

// Noise without steps: blended between whole numbers.
float SmoothNoise(float place) {
    const float start = std::floor(place), t = place - start;
    const auto cell = int32_t(start);
    const float from = Noise(cell), to = Noise(int32_t(uint32_t(cell) + 1));
    return from + (to - from) * t * t * (3 - 2 * t);
}

float Turbulence(const Vector3& place) {
    float sum = 0;
    for (float detail = 1; detail <= 32; detail *= 2)
        sum += SmoothNoise(detail * (17 * place.x + 23 * place.y + 29 * place.z)) / detail;
    return sum;
}

constexpr PropChannel kWaveChannels[] = {
    {kWavePhaseChannel, kWavePhaseId, "Phase", 0, -100000, 100000, 0.004f, 0.004f, false},
    {kWaveAmplitudeChannel, kWaveAmplitudeId, "Amplitude", 0.05f, 0.001f, 100000, 0.002f, 0.004f},
    {kWaveLengthChannel, kWaveLengthId, "Wavelength", 0.25f, 0.0001f, 100000, 0.004f, 0.004f},
    {kWaveStretchChannel, kWaveStretchId, "Stretch", 0, -1, 1, 0.004f, 0.004f},
    {kWaveAmplitudeNoiseChannel, kWaveAmplitudeNoiseId, "Amp Noise", 0, 0, 1000, 0.003f, 0.003f},
    {kWaveFrequencyChannel, kWaveFrequencyId, "Freq Noise", 0, 0, 1000, 0.003f, 0.003f},
    {kWaveSinusoidalChannel, kWaveSinusoidalId, "Sinusoidal", 1, 0, 1, 0.001f, 0.001f},
    {kWaveRectangularChannel, kWaveRectangularId, "Square", 0, 0, 1, 0.001f, 0.001f},
    {kWaveTriangularChannel, kWaveTriangularId, "Triangular", 0, 0, 1, 0.001f, 0.001f},
    {kWaveTurbulenceChannel, kWaveTurbulenceId, "Turbulence", 0, 0, 100000, 0.002f, 0.002f},
    {kWaveOffsetChannel, kWaveOffsetId, "Offset", 0.5f, -1, 1, 0.004f, 0.004f, false},
    {kPropagatingScaleChannel, kScaleId, "scale", 0.8f, 0.001f, 100000, 0.004f, 0.004f},
    {kPropagatingScaleZChannel, kScaleZId, "zScale", 0.6f, 0.6f, 0.6f, 1, 1, true, kChannelHidden},
    {kRotateYChannel, kRotateYId, "yrot"},
    {kRotateXChannel, kRotateXId, "xrot"},
    {kRotateZChannel, kRotateZId, "zrot"},
    {kTranslateXChannel, kTranslateXId, "xtran", 0, -100000, 100000, 0.002f, 0.002f},
    {kTranslateYChannel, kTranslateYId, "ytran", 0, -100000, 100000, 0.002f, 0.002f},
    {kTranslateZChannel, kTranslateZId, "ztran", 0, -100000, 100000, 0.002f, 0.002f},
};

// Where each channel puts its value.
constexpr std::pair<ObjectTypeCode, float waveDeformerProp::*> kWaveFields[] = {
    {kWavePhaseChannel, &waveDeformerProp::phase},
    {kWaveAmplitudeChannel, &waveDeformerProp::amplitude},
    {kWaveLengthChannel, &waveDeformerProp::wavelength},
    {kWaveStretchChannel, &waveDeformerProp::stretch},
    {kWaveAmplitudeNoiseChannel, &waveDeformerProp::amplitudeNoise},
    {kWaveFrequencyChannel, &waveDeformerProp::frequencyNoise},
    {kWaveSinusoidalChannel, &waveDeformerProp::sinusoidalWeight},
    {kWaveRectangularChannel, &waveDeformerProp::squareWeight},
    {kWaveTriangularChannel, &waveDeformerProp::triangularWeight},
    {kWaveTurbulenceChannel, &waveDeformerProp::turbulence},
    {kWaveOffsetChannel, &waveDeformerProp::offset},
};

}  // namespace

void CWaveChannel::Apply(float weight) {
    if (owner && owner->IsKindOf(kWavePropType)) {
        const auto field =
            std::ranges::find(kWaveFields, typeCode, &std::pair<ObjectTypeCode, float waveDeformerProp::*>::first);
        const float unit = typeCode == kWavePhaseChannel ? 2 : 1;  // a whole wave has two halves
        static_cast<waveDeformerProp*>(owner)->*field->second = GetValue() * unit;
    }
    CChannel::Apply(weight);
}

void waveDeformerProp::Reset() {
    CDeformerProp::Reset();
    waveType = kCircularWave;
    alongNormals = false;
    phase = frequencyNoise = amplitudeNoise = stretch = turbulence = 0;
    amplitude = wavelength = 0.1f;
    offset = 0.5f;
}

void waveDeformerProp::CreateWaveChannels() {
    AddPropChannels(this, kWaveChannels);
}

// Beside its parent, a little larger.
void waveDeformerProp::FitToParent() {
    if (!parent) return;
    const Vector3 low = parent->boundsMin, high = parent->boundsMax, size = high - low;
    const float largest = std::max({size.x, size.y, size.z});
    const std::pair<ChannelId, float> values[] = {{kScaleId, largest * 1.25f},
                                                  {kTranslateXId, low.x - 0.2f * largest},
                                                  {kTranslateYId, (low.y + high.y) / 2},
                                                  {kTranslateZId, (low.z + high.z) / 2}};
    for (const auto& [id, value] : values) SetForGood(id, value);
    ReapplyChannels();
}

void waveDeformerProp::BuildGeometry() {
    if (!LoadProgramGeometry(this, "deform:wave2Sided.obj")) return;
    SetEndPoint({0, 0.1f, 0});
    SetPropMaterial(this, "waveTop", {0.309804f, 0.807843f, 0.02f}, {0.152627f, 0.155592f, 0.104382f});
    SetPropMaterial(this, "waveBottom", {1, 0.403f, 0.341f}, {0.237f, 0.2f, 0.065f});
}

// Between -1 and 1 at an offset of half: how far the surface swings at a distance counted in half waves.
float waveDeformerProp::Swing(float distance) const {
    // With frequency noise the borders between the half waves move.
    auto border = [this](int32_t cell) {
        return float(cell) + (Noise(int32_t(uint32_t(cell) * 17)) - 0.5f) * frequencyNoise;
    };
    auto cell = int32_t(std::floor(distance));  // the half wave
    if (frequencyNoise != 0) {
        if (distance > border(cell + 1)) ++cell;
        if (distance < border(cell)) --cell;
    }
    const float start = frequencyNoise != 0 ? border(cell) : float(cell);
    const float end = frequencyNoise != 0 ? border(cell + 1) : float(cell + 1);
    float u = end > start ? std::clamp((distance - start) / (end - start), 0.0f, 1.0f) : 0;

    // Every second one runs back down.
    int32_t lowCell = cell, highCell = cell + 1;
    if (cell & 1) {
        u = 1 - u;
        std::swap(lowCell, highCell);
    }
    if (stretch < 0) u = u * (stretch + 1) / (u * stretch + 1);
    if (stretch > 0) u = u / (1 - stretch + u * stretch);

    const float low = AmplitudeNoise(lowCell) * amplitudeNoise / 2,
                high = AmplitudeNoise(highCell) * amplitudeNoise / 2;
    auto part = [=, this](float form) { return (low + form * (1 - low - high) - offset) * 2; };
    return triangularWeight * part(u) + sinusoidalWeight * part(u * u * (3 - 2 * u)) +
           squareWeight * part(u >= 0.5f ? 1 : 0);
}

void waveDeformerProp::DeformVertices(Vector3* vertices, int count, float value, const Vector3& origin,
                                      const float* weights, actor* target, const Vector3* normals) {
    if (!target || wavelength == 0) return;
    const bool useNormals = alongNormals && normals;

    Matrix4 toTarget, toWave;
    MatrixMultiply(displayMatrix, target->inverseDisplayMatrix, toTarget);
    const Vector3 up = Normalized(MatrixTransformDirection({0, 1, 0}, toTarget));
    const Vector3 centre = displayMatrix.Translation();
    const Vector3 scale = MatrixGetScale(target->inverseDisplayMatrix);
    if (waveType == kStraightWave) MatrixInvert(worldMatrix, toWave);

    const float halfWaves = 2 / wavelength;
    for (int i = 0; i < count; ++i) {
        if (weights[i] == 0) continue;
        const Vector3 world = MatrixTransformPoint(vertices[i], target->displayMatrix);
        float distance =
            waveType == kStraightWave ? std::abs(MatrixTransformPoint(world, toWave).x) : Length(world - centre);
        distance *= halfWaves;
        if (turbulence != 0) distance += turbulence * Turbulence(vertices[i] * halfWaves);

        const float swing = amplitude * Swing(distance - phase) * weights[i] * value;
        const Vector3& direction = useNormals ? normals[i] : up;
        vertices[i] += Vector3{scale.x * direction.x, scale.y * direction.y, scale.z * direction.z} * swing;
    }
}
