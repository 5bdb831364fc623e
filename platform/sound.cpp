#include "platform/sound.h"

#include <SDL.h>

#include <atomic>
#include <cmath>

#include "platform/files.h"

namespace host {

struct RiffReader {
    std::vector<uint8_t> bytes;
    size_t position = 0;  // within the chunk
    size_t chunkEnd = 0;
    size_t next = 0;  // where the next chunk's type stands
};

struct WavePlayer {
    WaveFormat format;
    std::vector<uint8_t> bytes;
    SDL_AudioDeviceID device = 0;
    // Read by the audio thread; changed only while the device is locked.
    size_t position = 0, end = 0;

    size_t FrameSize() const { return static_cast<size_t>(format.channels) * format.bits / 8; }
};

namespace {

constexpr int kPcm = 1, kExtensible = 0xFFFE;

std::unique_ptr<WavePlayer, void (*)(WavePlayer*)> soundFile(nullptr, CloseWavePlayer);
std::atomic<int> beeps = 0;

bool StartAudio() {
    static const bool started = SDL_InitSubSystem(SDL_INIT_AUDIO) == 0;
    return started;
}

uint32_t ReadLittle(const uint8_t* bytes, int count) {
    uint32_t value = 0;
    for (int i = 0; i < count; ++i) value |= static_cast<uint32_t>(bytes[i]) << 8 * i;
    return value;
}

SDL_AudioFormat FormatFor(int bits) {
    return bits == 8 ? AUDIO_U8 : bits == 16 ? AUDIO_S16LSB : bits == 32 ? AUDIO_S32LSB : 0;
}

// Runs on the audio thread: copies from loaded memory and allocates nothing.
void FillBuffer(void* user, Uint8* stream, int length) {
    auto* player = static_cast<WavePlayer*>(user);
    const size_t count = std::min<size_t>(length, player->end - player->position);
    memcpy(stream, player->bytes.data() + player->position, count);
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

// 24-bit samples have no counterpart: they get a fourth byte below.
std::vector<uint8_t> Widen(const std::vector<uint8_t>& samples) {
    std::vector<uint8_t> wide(samples.size() / 3 * 4);
    for (size_t i = 0; i < samples.size() / 3; ++i) memcpy(&wide[4 * i + 1], &samples[3 * i], 3);
    return wide;
}

WavePlayer* MakeBeep() {
    constexpr int kRate = 22050, kLength = kRate / 8;
    auto* player = new WavePlayer{.format = {kLength, 16, 1, kRate}};
    for (int i = 0; i < kLength; ++i) {
        const double fade = std::min({1.0, i / 100.0, (kLength - i) / 800.0});
        const auto sample = static_cast<int16_t>(8000 * fade * std::sin(i * 880 * 6.2831853 / kRate));
        player->bytes.push_back(static_cast<uint8_t>(sample));
        player->bytes.push_back(static_cast<uint8_t>(sample >> 8));
    }
    return player;
}

}  // namespace

UINT waveOutGetNumDevs() {
    return StartAudio() ? static_cast<UINT>(std::max(SDL_GetNumAudioDevices(0), 0)) : 0;
}

RiffFile OpenRiff(const char* path, const char (&form)[5]) {
    const HANDLE file = CreateFileA(path, GENERIC_READ, 0, nullptr, OPEN_EXISTING, 0);
    if (file == INVALID_HANDLE_VALUE) return nullptr;
    auto reader = std::make_unique<RiffReader>();
    reader->bytes.resize(GetFileSize(file, nullptr));
    DWORD count = 0;
    ReadFile(file, reader->bytes.data(), static_cast<DWORD>(reader->bytes.size()), &count);
    CloseHandle(file);
    reader->bytes.resize(count);
    reader->next = 12;
    const bool isRiff = count >= 12 && !memcmp(reader->bytes.data(), "RIFF", 4) && !memcmp(&reader->bytes[8], form, 4);
    return isRiff ? reader.release() : nullptr;
}

int64_t FindRiffChunk(RiffFile file, const char (&type)[5]) {
    while (file->next + 8 <= file->bytes.size()) {
        const uint8_t* header = &file->bytes[file->next];
        const size_t start = file->next + 8;
        const size_t size = std::min<size_t>(ReadLittle(header + 4, 4), file->bytes.size() - start);
        file->next = start + size + size % 2;
        if (memcmp(header, type, 4)) continue;
        file->position = start;
        file->chunkEnd = start + size;
        return static_cast<int64_t>(size);
    }
    return -1;
}

size_t ReadRiff(RiffFile file, void* buffer, size_t count) {
    count = std::min(count, file->chunkEnd - file->position);
    std::copy_n(file->bytes.data() + file->position, count, static_cast<uint8_t*>(buffer));
    file->position += count;
    return count;
}

void SkipRiff(RiffFile file, size_t count) {
    file->position += std::min(count, file->chunkEnd - file->position);
}
void CloseRiff(RiffFile file) {
    delete file;
}

WavePlayer* OpenWavePlayer(const char* path) {
    const std::unique_ptr<RiffReader> file(OpenRiff(path, "WAVE"));
    uint8_t header[26] = {};
    if (!file || FindRiffChunk(file.get(), "fmt ") < 16) return nullptr;
    ReadRiff(file.get(), header, sizeof header);
    uint32_t kind = ReadLittle(header, 2);
    if (kind == kExtensible) kind = ReadLittle(header + 24, 2);

    auto player = std::make_unique<WavePlayer>();
    WaveFormat& format = player->format;
    format.channels = static_cast<int>(ReadLittle(header + 2, 2));
    format.samplesPerSecond = static_cast<int>(ReadLittle(header + 4, 4));
    format.bits = static_cast<int>(ReadLittle(header + 14, 2));
    const bool known = kind == kPcm && (FormatFor(format.bits) || format.bits == 24);
    if (!known || format.channels < 1 || format.channels > 8 || format.samplesPerSecond < 1) return nullptr;

    const int64_t size = FindRiffChunk(file.get(), "data");
    if (size < 0) return nullptr;
    player->bytes.resize(size - size % player->FrameSize());
    ReadRiff(file.get(), player->bytes.data(), player->bytes.size());
    format.samples = static_cast<int32_t>(player->bytes.size() / player->FrameSize());
    if (format.bits == 24) {
        player->bytes = Widen(player->bytes);
        format.bits = 32;
    }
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
    Start(soundFile.get(), 0, soundFile->bytes.size());
    return 1;
}

BOOL MessageBeep(UINT) {
    static WavePlayer* beep = MakeBeep();
    ++beeps;
    return Start(beep, 0, beep->bytes.size());
}

int CountBeeps() {
    return beeps;
}

}  // namespace host
