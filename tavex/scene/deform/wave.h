// The wave deformer ripples its targets, in circles around it or in straight fronts. Its form is a mix of three basic
// waves, all of it set by channels of the prop.
#pragma once

#include "tavex/scene/deform/magnet.h"

enum WaveType : int32_t { kCircularWave = 0, kStraightWave = 2 };

class waveDeformerProp : public CDeformerProp {
  public:
    using CDeformerProp::CDeformerProp;
    void Reset() override;
    void CreateWaveChannels();
    void FitToParent();
    bool NeedsNormals() const override { return alongNormals; }
    void BuildGeometry() override;
    void DeformVertices(Vector3* vertices, int count, float value, const Vector3& origin, const float* weights,
                        actor* target, const Vector3* normals) override;
    void Write(SceneWriter& out) override;  // tavex/fileformat

    int32_t waveType = kCircularWave;
    bool alongNormals = false;  // vertices move along their own normals

    // Written by the channels.
    float phase = 0;
    float frequencyNoise = 0;
    float amplitudeNoise = 0;
    float amplitude = 0.1f;
    float stretch = 0;
    float wavelength = 0.1f;
    float turbulence = 0;
    float offset = 0.5f;
    float squareWeight = 0;
    float sinusoidalWeight = 0;
    float triangularWeight = 0;

  private:
    float Swing(float distance) const;
};

// waveAmplitude, waveLength and the other nine: each writes one of the fields above.
class CWaveChannel : public CChannel {
  public:
    using CChannel::CChannel;
    void Apply(float weight) override;
};
