#include "tavex/scene/deform/wave.h"

#include "tavex/base/safe_numbers.h"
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

// Rough on purpose: neighbouring places have nothing in common.
float Turbulence(const Vector3& place) {
    float sum = 0;
    for (float detail = 32; detail >= 1; detail /= 2)
        sum += Noise(ToInt(17 * detail * place.x + 23 * detail * place.y + 29 * detail * place.z)) / detail;
    return sum;
}

// A place on the wave.
struct WavePlace {
    int32_t cell = 0;  // the half wave
    float way = 0;     // through it, from 0 to 1
    float noise = 0;   // how much the heights of its ends vary
};

// With frequency noise the borders between the half waves move.
struct MovedBorders {
    float Shift(int32_t cell) const { return (Noise(int32_t(uint32_t(cell) * 17)) - 0.5f) * frequencyNoise; }

    // The distance counts from where the cell would begin without noise.
    WavePlace Within(int32_t cell, float distance) const {
        const float start = Shift(cell), end = 1 + Shift(cell + 1);
        return {cell, (distance - start) / (end - start), start};
    }

    WavePlace WithinOrBeside(int32_t cell, float distance) const {
        if (distance > 1 + Shift(cell + 1)) return Within(cell + 1, distance - 1);
        if (distance < Shift(cell)) return Within(cell - 1, distance + 1);
        return Within(cell, distance);
    }

    float frequencyNoise = 0;
};

enum class WaveForm { Triangular, Sinusoidal, Square };

// From 0 in a trough to 1 on a crest.
float HeightAt(const WavePlace& place, WaveForm form, float stretch) {
    const bool runsDown = place.cell & 1;
    float u = runsDown ? 1 - place.way : place.way;
    if (stretch < 0) u = u * (stretch + 1) / (u * stretch + 1);
    if (stretch > 0) u = u / (1 - stretch + u * stretch);
    if (form == WaveForm::Sinusoidal) u = u * u * (3 - 2 * u);
    if (form == WaveForm::Square) u = u >= 0.5f ? 1 : 0;
    if (place.noise == 0) return u;

    const float trough = AmplitudeNoise(place.cell + runsDown) * place.noise / 2;
    const float belowCrest = AmplitudeNoise(place.cell + !runsDown) * trough / 2;
    return trough + u * (1 - trough - belowCrest);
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
    const int32_t cell = ToInt(distance >= 0 ? distance : distance - 1);
    WavePlace place = {cell, distance - float(cell), amplitudeNoise}, squarePlace = place;
    if (frequencyNoise != 0) {
        const MovedBorders borders{frequencyNoise};
        squarePlace = borders.Within(cell, place.way);
        place = borders.WithinOrBeside(cell, place.way);
    }
    auto part = [this](float weight, const WavePlace& at, WaveForm form) {
        return weight != 0 ? weight * (HeightAt(at, form, stretch) - offset) * 2 : 0;
    };
    return part(triangularWeight, place, WaveForm::Triangular) + part(sinusoidalWeight, place, WaveForm::Sinusoidal) +
           part(squareWeight, squarePlace, WaveForm::Square);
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

        // Much noise or stretch can leave a half wave without length.
        const float swing = Bounded(amplitude * Swing(distance - phase) * weights[i] * value, kLargestValue);
        const Vector3& direction = useNormals ? normals[i] : up;
        vertices[i] += Vector3{scale.x * direction.x, scale.y * direction.y, scale.z * direction.z} * swing;
    }
}
