#include "platform/sound.h"
#include "platform/files.h"
#include "platform/testing/temporary_folder.h"

namespace host {
namespace {

std::string Little(uint32_t value, int bytes) {
    std::string text;
    for (int i = 0; i < bytes; ++i) text += static_cast<char>(value >> 8 * i);
    return text;
}

// Mono; an unknown chunk of odd length comes first.
std::string Wave(int kind, int bits, const std::string& data) {
    const std::string format = Little(kind, 2) + Little(1, 2) + Little(8000, 4) + Little(1000 * bits, 4) +
                               Little(bits / 8, 2) + Little(bits, 2);
    const std::string chunks = "junk" + Little(3, 4) + std::string("abc\0", 4) + "fmt " + Little(16, 4) + format +
                               "data" + Little(static_cast<uint32_t>(data.size()), 4) + data;
    return "RIFF" + Little(static_cast<uint32_t>(chunks.size() + 4), 4) + "WAVE" + chunks;
}
std::string Wave(int samples) {
    std::string data;
    for (int i = 0; i < samples; ++i) data += static_cast<char>(i % 100 + 1);
    return Wave(1, 8, data);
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

TEST(Sound, IsReadInAllCommonFormsAndOthersSayWhatTheyAre) {
    const TemporaryFolder folder;
    constexpr int kPcm = 1, kFloat = 3, kMuLaw = 7, kMp3 = 0x55;
    const struct {
        const char* what;
        std::string file;
        int bits, upper;  // of the samples that come out, the upper two bytes
        DWORD error = ERROR_SUCCESS;
    } cases[] = {
        {"24 bits", Wave(kPcm, 24, "\x11\x22\x33"), 32, 0x3322},
        {"numbers with a point", Wave(kFloat, 32, std::string("\0\0\0\x3F", 4)), 32, 0x4000},
        {"telephone", Wave(kMuLaw, 8, "\x8F"), 16, 16764},
        {"MP3 in a WAV file", Wave(kMp3, 8, "abcd"), 0, 0, ERROR_FILE_CORRUPT},
        {"AIFF", "FORM\1\1\1\1AIFFCOMM", 0, 0, ERROR_BAD_FORMAT},
    };
    for (const auto& c : cases) {
        folder.Write("a.wav", c.file);
        WavePlayer* player = OpenWavePlayer(folder.Windows("a.wav").c_str());
        ASSERT_EQ(player != nullptr, c.error == ERROR_SUCCESS) << c.what;
        if (!player) {
            EXPECT_EQ(GetLastError(), c.error) << c.what;
            continue;
        }
        EXPECT_EQ(GetWaveFormat(player).samples, 1) << c.what;
        EXPECT_EQ(GetWaveFormat(player).bits, c.bits) << c.what;
        const auto samples = SamplesOfWave(player);
        EXPECT_NEAR(samples[samples.size() - 1] << 8 | samples[samples.size() - 2], c.upper, 1) << c.what;
        CloseWavePlayer(player);
    }
}

}  // namespace
}  // namespace host
