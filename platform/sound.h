// Sound: playing a stretch of a WAV file, short sounds and the beep. Without an audio device everything works but is
// silent.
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
WavePlayer* OpenWavePlayer(const char* path);  // null, with the last error set, for what is no sound
// Starts the samples from first up to, not with, end; what the player was playing is cut off.
bool PlayWaveRange(WavePlayer* player, int32_t first, int32_t end);
void StopWave(WavePlayer* player);
bool IsWavePlaying(WavePlayer* player);
WaveFormat GetWaveFormat(const WavePlayer* player);
// All of them, channels together: 8 bits from 0 to 255, 16 and 32 bits with a sign, whatever the file holds.
std::span<const uint8_t> SamplesOfWave(const WavePlayer* player);
void CloseWavePlayer(WavePlayer* player);

constexpr DWORD SND_ASYNC = 0x1, SND_NODEFAULT = 0x2, SND_NOSTOP = 0x10, SND_PURGE = 0x40, SND_FILENAME = 0x20000;
// Starts a sound file, or ends the one that plays (null). False for a file that cannot be played.
BOOL PlaySoundA(const char* path, HMODULE module, DWORD flags);

constexpr UINT MB_BEEP_OK = 0;
BOOL MessageBeep(UINT kind);
int CountBeeps();  // since the program started, for tests

}  // namespace host
