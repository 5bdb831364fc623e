#include "tavex/base/sound_clips.h"

#include <algorithm>
#include <cmath>
#include <cstring>

#include "platform/files.h"
#include "platform/sound.h"
#include "tavex/base/safe_numbers.h"

bool SoundOutputAvailable() {
    static bool available = false;
    available = available || host::waveOutGetNumDevs() > 0;
    return available;
}

// ---- Frames and samples --------------------------------------------------------------------------------------------

void CSoundClip::SetFramesPerSecond(int32_t rate) {
    framesPerSecond = std::max(rate, 1);
    if (samplesPerSecond <= 0) return;
    frameCount = ToInt(std::ceil(double(framesPerSecond) * totalSamples / samplesPerSecond));
}

void CSoundClip::SetFrameWindow(int32_t firstFrame, int32_t lastFrame) {
    const double samplesPerFrame = double(samplesPerSecond) / framesPerSecond;
    const auto sampleOf = [=](int32_t frame) { return ToInt((frame - 1) * samplesPerFrame) + 1; };
    firstSample = std::max(sampleOf(firstFrame), 1);
    lastSample = std::min(sampleOf(lastFrame), totalSamples);
    if (firstSample < lastSample) return;

    // The first frame of all.
    firstSample = 1;
    lastSample = ToInt(samplesPerFrame);
}

int32_t CSoundClip::PlayAtFrame(int32_t frame, float seconds) {
    const int32_t lastFrame = std::min(end.totalFrames, start.totalFrames + frameCount - 1);
    if (muted || frame < start.totalFrames || frame > lastFrame) return 0;
    const int32_t clipFrame = frame - start.totalFrames + 1;
    SetFrameWindow(clipFrame, clipFrame + 1);
    Play(ToInt(seconds > 0 ? seconds * samplesPerSecond : samplesPerSecond / framesPerSecond));
    return frame;
}

// ---- WAV files -----------------------------------------------------------------------------------------------------

CWaveClip::CWaveClip(const std::string& path) : path(path), player(host::OpenWavePlayer(path.c_str())) {
    if (!player) return;
    const host::WaveFormat format = host::GetWaveFormat(player);
    totalSamples = lastSample = format.samples;
    bytesPerSample = format.bits / 8;
    channels = format.channels;
    samplesPerSecond = static_cast<float>(format.samplesPerSecond);
    SetFramesPerSecond(framesPerSecond);
}

CWaveClip::~CWaveClip() {
    if (player) host::CloseWavePlayer(player);
}

bool CWaveClip::IsValid() const {
    return host::FileExists(path.c_str());
}

void CWaveClip::Play(int32_t sampleCount) {
    if (muted || !player) return;
    const int32_t first = firstSample - 1;
    host::PlayWaveRange(player, first, std::min(sampleCount ? first + sampleCount : lastSample, totalSamples));
}

void CWaveClip::Stop() {
    if (player) host::StopWave(player);
}

int32_t CWaveClip::LoadSamples(int32_t firstFrame, int32_t lastFrame) {
    const auto sampleOf = [this](int32_t frame) {
        const int64_t sample = static_cast<int64_t>(frame * double(samplesPerSecond)) / framesPerSecond;
        return static_cast<int32_t>(std::clamp<int64_t>(sample, 0, totalSamples));
    };
    firstLoaded = sampleOf(firstFrame);
    return loadedCount = std::max(sampleOf(lastFrame + 1) - firstLoaded, 0);
}

int32_t CWaveClip::GetSample(int32_t index, int32_t channel) const {
    const bool isThere = index >= 0 && index < loadedCount && channel >= 0 && channel < channels;
    if (!isThere) return HasSignedSamples() ? 0 : 127;
    const uint8_t* end =
        host::SamplesOfWave(player).data() + (size_t(firstLoaded + index) * channels + channel + 1) * bytesPerSample;
    if (bytesPerSample == 1) return end[-1];
    // The upper two bytes, however many there are.
    int16_t sample;
    std::memcpy(&sample, end - 2, 2);
    return sample;
}

std::unique_ptr<CWaveClip> CreateWaveClip(const std::string& path, OSType type) {
    if (type != 'WAV ' || !host::FileExists(path.c_str())) return nullptr;
    return std::make_unique<CWaveClip>(path);
}
