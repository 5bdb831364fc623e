#include "platform/sound.h"
#include "platform/testing/temporary_folder.h"

namespace host {
namespace {

std::string Little(uint32_t value, int bytes) {
    std::string text;
    for (int i = 0; i < bytes; ++i) text += static_cast<char>(value >> 8 * i);
    return text;
}

// 8-bit mono; an unknown chunk of odd length comes first.
std::string Wave(int samples) {
    const std::string format =
        Little(1, 2) + Little(1, 2) + Little(8000, 4) + Little(8000, 4) + Little(1, 2) + Little(8, 2);
    std::string data;
    for (int i = 0; i < samples; ++i) data += static_cast<char>(i % 100 + 1);
    const std::string chunks = "junk" + Little(3, 4) + std::string("abc\0", 4) + "fmt " + Little(16, 4) + format +
                               "data" + Little(static_cast<uint32_t>(samples), 4) + data;
    return "RIFF" + Little(static_cast<uint32_t>(chunks.size() + 4), 4) + "WAVE" + chunks;
}

TEST(Sound, PlaysAStretchAndKnowsTheClipWithoutADevice) {
    const TemporaryFolder folder;
    folder.Write("a.wav", Wave(4000));
    folder.Write("cut.wav", Wave(4000).substr(0, 2000));
    folder.Write("no.wav", "RIFFxxxxAVI ");
    folder.Write("silent.wav", Wave(0));
    WavePlayer* player = OpenWavePlayer(folder.Windows("a.wav").c_str());
    ASSERT_TRUE(player);
    const WaveFormat format = GetWaveFormat(player);
    EXPECT_EQ(format.samples, 4000);
    EXPECT_EQ(format.bits, 8);
    EXPECT_EQ(format.samplesPerSecond, 8000);
    if (PlayWaveRange(player, 100, 500)) {
        EXPECT_TRUE(IsWavePlaying(player));
        StopWave(player);
        EXPECT_FALSE(IsWavePlaying(player));
    }
    CloseWavePlayer(player);

    WavePlayer* cut = OpenWavePlayer(folder.Windows("cut.wav").c_str());
    EXPECT_LT(GetWaveFormat(cut).samples, 2000);
    CloseWavePlayer(cut);
    WavePlayer* silent = OpenWavePlayer(folder.Windows("silent.wav").c_str());
    if (silent) PlayWaveRange(silent, 0, 100);
    if (silent) CloseWavePlayer(silent);
    EXPECT_FALSE(OpenWavePlayer(folder.Windows("no.wav").c_str()));
    EXPECT_FALSE(PlaySoundA(folder.Windows("none.wav").c_str(), nullptr, SND_FILENAME | SND_ASYNC));
    const int beeps = CountBeeps();
    MessageBeep(MB_BEEP_OK);
    EXPECT_EQ(CountBeeps(), beeps + 1);
}

}  // namespace
}  // namespace host
