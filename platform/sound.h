// Sound: playing a stretch of a WAV file, reading RIFF files, short sounds and the beep. Only plain PCM is played;
// without an audio device everything works but is silent.
#pragma once

#include "platform/basics.h"

namespace host {

UINT waveOutGetNumDevs();

// A WAV file ready to play. What is known of it holds without an audio device, too.
struct WavePlayer;
struct WaveFormat {
    int32_t samples = 0;  // for each channel
    int bits = 0, channels = 0, samplesPerSecond = 0;
};
WavePlayer* OpenWavePlayer(const char* path);  // null for a file that is no PCM WAV file
// Starts the samples from first up to, not with, end; what the player was playing is cut off.
bool PlayWaveRange(WavePlayer* player, int32_t first, int32_t end);
void StopWave(WavePlayer* player);
bool IsWavePlaying(WavePlayer* player);
WaveFormat GetWaveFormat(const WavePlayer* player);
void CloseWavePlayer(WavePlayer* player);

// RIFF files: chunks of four-character types. Sizes from the file are cut to what it holds.
using RiffFile = struct RiffReader*;
constexpr uint32_t RiffCode(const char (&text)[5]) {  // as it stands in the file
    return static_cast<uint8_t>(text[0]) | static_cast<uint8_t>(text[1]) << 8 | static_cast<uint8_t>(text[2]) << 16 |
           static_cast<uint32_t>(static_cast<uint8_t>(text[3])) << 24;
}
RiffFile OpenRiff(const char* path, const char (&form)[5]);  // null when it is no such file
// Goes to the data of the next chunk of this type, searching from the chunk read last. -1 = there is none.
int64_t FindRiffChunk(RiffFile file, const char (&type)[5]);
size_t ReadRiff(RiffFile file, void* buffer, size_t count);  // of the chunk's rest; the count read
void SkipRiff(RiffFile file, size_t count);
void CloseRiff(RiffFile file);

constexpr DWORD SND_ASYNC = 0x1, SND_NODEFAULT = 0x2, SND_NOSTOP = 0x10, SND_PURGE = 0x40, SND_FILENAME = 0x20000;
// Starts a sound file, or ends the one that plays (null). False for a file that cannot be played.
BOOL PlaySoundA(const char* path, HMODULE module, DWORD flags);

constexpr UINT MB_BEEP_OK = 0;
BOOL MessageBeep(UINT kind);
int CountBeeps();  // since the program started, for tests

}  // namespace host
