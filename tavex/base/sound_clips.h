// The sound track of an animation: a WAV file that is placed on the time line, played frame by frame and drawn there.
#pragma once

#include <cstdint>
#include <memory>
#include <string>

#include "macshim/toolbox_types.h"
#include "tavex/base/small_blocks.h"
#include "tavex/base/time_codes.h"

namespace host {
struct WavePlayer;
}

// Whether this machine has played, or could play, a sound.
bool SoundOutputAvailable();

class CSoundClip : public SmallBlockObject {
  public:
    CTimeCode start{0, 0, 0, 0, 30};  // Where it begins on the time line.
    CTimeCode end{0, 0, 0, 0, 30};    // The last frame that it may play.
    bool changed = false;             // Moved since it was drawn last.
    bool muted = false;

    virtual ~CSoundClip() = default;
    virtual bool IsValid() const = 0;

    // Starts the samples of the range, or so many from its first one, and returns at once.
    virtual void Play(int32_t sampleCount) = 0;
    virtual void Stop() = 0;

    // Has the samples of these frames of the clip ready for drawing. Answers how many there are for each channel; 0
    // when they can't be had.
    virtual int32_t LoadSamples(int32_t firstFrame, int32_t lastFrame) = 0;

    // Of those: 0 to 255 in a file of 8 bits, else -32768 to 32767. Outside there is silence.
    virtual int32_t GetSample(int32_t index, int32_t channel) const = 0;

    // The sound of one frame of the time line, or of so many seconds from there on. Answers the frame, or 0 when
    // nothing was started.
    int32_t PlayAtFrame(int32_t frame, float seconds);

    // Makes these frames of the clip, counted from 1, the range that Play plays.
    void SetFrameWindow(int32_t firstFrame, int32_t lastFrame);

    void SetFramesPerSecond(int32_t rate);  // of the time line
    int32_t TotalSamples() const { return totalSamples; }
    int32_t FrameCount() const { return frameCount; }
    int32_t FramesPerSecond() const { return framesPerSecond; }
    float SamplesPerSecond() const { return samplesPerSecond; }
    int32_t Channels() const { return channels; }
    float FullScale() const { return HasSignedSamples() ? 32768 : 255; }
    bool HasSignedSamples() const { return bytesPerSample != 1; }

  protected:
    int32_t totalSamples = 0, frameCount = 0;
    int32_t framesPerSecond = 30;
    float samplesPerSecond = 0;
    int32_t bytesPerSample = 1, channels = 0;
    int32_t firstSample = 1, lastSample = 0;  // The range to play, counted from 1.
};

class CWaveClip : public CSoundClip {
  public:
    explicit CWaveClip(const std::string& path);
    ~CWaveClip() override;

    const std::string& Path() const { return path; }

    bool IsValid() const override;
    void Play(int32_t sampleCount) override;
    void Stop() override;
    int32_t LoadSamples(int32_t firstFrame, int32_t lastFrame) override;
    int32_t GetSample(int32_t index, int32_t channel) const override;

  private:
    std::string path;
    host::WavePlayer* player = nullptr;
    int32_t firstLoaded = 0, loadedCount = 0;
};

// Null for other types than 'WAV ' and for a file that can't be read.
std::unique_ptr<CWaveClip> CreateWaveClip(const std::string& path, OSType type = 'WAV ');
