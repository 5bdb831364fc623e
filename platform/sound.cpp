#include "platform/sound.h"

#include <SDL.h>

#include <atomic>
#include <cmath>

#include "platform/streams.h"

namespace host {

struct WavePlayer {
    WaveFormat format;
    std::unique_ptr<uint8_t, void (*)(void*)> samples{nullptr, SDL_free};
    size_t size = 0;  // in bytes
    SDL_AudioDeviceID device = 0;
    // Read by the audio thread; changed only while the device is locked.
    size_t position = 0, end = 0;

    size_t FrameSize() const { return static_cast<size_t>(format.channels) * format.bits / 8; }
};

namespace {

std::unique_ptr<WavePlayer, void (*)(WavePlayer*)> soundFile(nullptr, CloseWavePlayer);
std::atomic<int> beeps = 0;

bool StartAudio() {
    static const bool started = SDL_InitSubSystem(SDL_INIT_AUDIO) == 0;
    return started;
}

SDL_AudioFormat FormatFor(int bits) {
    return bits == 8 ? AUDIO_U8 : bits == 16 ? AUDIO_S16LSB : bits == 32 ? AUDIO_S32LSB : 0;
}

// Runs on the audio thread: copies from loaded memory and allocates nothing.
void FillBuffer(void* user, Uint8* stream, int length) {
    auto* player = static_cast<WavePlayer*>(user);
    const size_t count = std::min<size_t>(length, player->end - player->position);
    memcpy(stream, player->samples.get() + player->position, count);
    memset(stream + count, player->format.bits == 8 ? 0x80 : 0, length - count);
    player->position += count;
}

bool OpenDevice(WavePlayer* player) {
    if (player->device) return true;
    if (!StartAudio()) return false;
    SDL_AudioSpec wanted = {}, got;
    wanted.freq = player->format.samplesPerSecond;
    wanted.format = FormatFor(player->format.bits);
    wanted.channels = static_cast<Uint8>(player->format.channels);
    wanted.samples = 1024;
    wanted.callback = FillBuffer;
    wanted.userdata = player;
    player->device = SDL_OpenAudioDevice(nullptr, 0, &wanted, &got, 0);
    return player->device != 0;
}

bool Start(WavePlayer* player, size_t first, size_t end) {
    if (!OpenDevice(player)) return false;
    SDL_LockAudioDevice(player->device);
    player->position = first;
    player->end = end;
    SDL_UnlockAudioDevice(player->device);
    SDL_PauseAudioDevice(player->device, 0);
    return true;
}

WavePlayer* MakeBeep() {
    constexpr int kRate = 22050, kLength = kRate / 8;
    auto* player = new WavePlayer{.format = {kLength, 16, 1, kRate}, .size = kLength * sizeof(int16_t)};
    auto* samples = static_cast<int16_t*>(SDL_malloc(player->size));
    player->samples.reset(reinterpret_cast<uint8_t*>(samples));
    for (int i = 0; i < kLength; ++i) {
        const double fade = std::min({1.0, i / 100.0, (kLength - i) / 800.0});
        samples[i] = static_cast<int16_t>(8000 * fade * std::sin(i * 880 * 6.2831853 / kRate));
    }
    return player;
}

}  // namespace

UINT waveOutGetNumDevs() {
    return StartAudio() ? static_cast<UINT>(std::max(SDL_GetNumAudioDevices(0), 0)) : 0;
}

WavePlayer* OpenWavePlayer(const char* path) {
    const std::unique_ptr<FILE, int (*)(FILE*)> file(OpenStream(path, "rb"), fclose);
    if (!file) return nullptr;
    char head[12] = {};
    const bool isWave = fread(head, 1, sizeof head, file.get()) == sizeof head && !memcmp(head, "RIFF", 4) &&
                        !memcmp(&head[8], "WAVE", 4);
    rewind(file.get());

    auto player = std::make_unique<WavePlayer>();
    SDL_AudioSpec sound = {};
    uint8_t* samples = nullptr;
    uint32_t size = 0;
    const bool isRead =
        isWave && SDL_LoadWAV_RW(SDL_RWFromFP(file.get(), SDL_FALSE), 1, &sound, &samples, &size) && size > 0;
    player->samples.reset(samples);
    if (!isRead) {
        SetLastError(isWave ? ERROR_FILE_CORRUPT : ERROR_BAD_FORMAT);
        return nullptr;
    }
    if (SDL_AUDIO_ISFLOAT(sound.format)) {  // as whole numbers they need the same room
        SDL_AudioCVT change;
        SDL_BuildAudioCVT(&change, sound.format, sound.channels, sound.freq, AUDIO_S32LSB, sound.channels, sound.freq);
        change.buf = samples, change.len = static_cast<int>(size);
        SDL_ConvertAudio(&change);
        sound.format = AUDIO_S32LSB;
    }
    player->format = {
        .bits = SDL_AUDIO_BITSIZE(sound.format), .channels = sound.channels, .samplesPerSecond = sound.freq};
    player->format.samples = static_cast<int32_t>(size / player->FrameSize());
    player->size = player->format.samples * player->FrameSize();
    return player.release();
}

bool PlayWaveRange(WavePlayer* player, int32_t first, int32_t end) {
    if (!player) return false;
    end = std::clamp(end, 0, player->format.samples);
    first = std::clamp(first, 0, end);
    return Start(player, first * player->FrameSize(), end * player->FrameSize());
}

void StopWave(WavePlayer* player) {
    if (player && player->device) PlayWaveRange(player, 0, 0);
}

bool IsWavePlaying(WavePlayer* player) {
    if (!player || !player->device) return false;
    SDL_LockAudioDevice(player->device);
    const bool playing = player->position < player->end;
    SDL_UnlockAudioDevice(player->device);
    return playing;
}

WaveFormat GetWaveFormat(const WavePlayer* player) {
    return player ? player->format : WaveFormat{};
}

std::span<const uint8_t> SamplesOfWave(const WavePlayer* player) {
    return {player->samples.get(), player->size};
}

void CloseWavePlayer(WavePlayer* player) {
    if (player && player->device) SDL_CloseAudioDevice(player->device);
    delete player;
}

BOOL PlaySoundA(const char* path, HMODULE, DWORD flags) {
    if (path && (flags & SND_NOSTOP) && IsWavePlaying(soundFile.get())) return 0;
    soundFile.reset();
    if (!path) return 1;
    soundFile.reset(OpenWavePlayer(path));
    if (!soundFile) return 0;
    Start(soundFile.get(), 0, soundFile->size);
    return 1;
}

BOOL MessageBeep(UINT) {
    static WavePlayer* beep = MakeBeep();
    ++beeps;
    return Start(beep, 0, beep->size);
}

int CountBeeps() {
    return beeps;
}

}  // namespace host
