#include "tavex/base/sound_clips.h"

#include <gtest/gtest.h>

#include "platform/testing/temporary_folder.h"

namespace {

// A WAV file whose samples count up.
void WriteWave(const host::TemporaryFolder& folder, const std::string& name, int bits, int channels, int rate,
               int samples) {
    std::string data;
    for (int i = 0; i < samples; ++i) {
        for (int channel = 0; channel < channels; ++channel) {
            data.append(bits == 24 ? 1 : 0, '\x55');
            data.push_back(static_cast<char>(i));
            if (bits > 8) data.push_back(static_cast<char>(channel));
        }
    }
    const auto number = [](uint32_t value, int bytes) {
        return std::string(reinterpret_cast<const char*>(&value), bytes);
    };
    const int block = channels * bits / 8;
    const std::string format = number(1, 2) + number(channels, 2) + number(rate, 4) + number(rate * block, 4) +
                               number(block, 2) + number(bits, 2);
    const std::string body = "WAVEfmt " + number(16, 4) + format + "data" + number(data.size(), 4) + data;
    folder.Write(name, "RIFF" + number(body.size(), 4) + body);
}

class SoundClip : public testing::Test {
  protected:
    host::TemporaryFolder folder;
};

TEST_F(SoundClip, KnowsItsLengthAndShowsItsSamples) {
    WriteWave(folder, "steps.wav", 16, 2, 44100, 44100 + 1);
    const auto clip = CreateWaveClip(folder.Windows("steps.wav"));
    ASSERT_TRUE(clip);
    EXPECT_EQ(clip->TotalSamples(), 44101);
    EXPECT_EQ(clip->FrameCount(), 31);
    EXPECT_EQ(clip->Channels(), 2);
    EXPECT_EQ(clip->FullScale(), 32768);

    EXPECT_EQ(clip->LoadSamples(0, 0), 1470);
    EXPECT_EQ(clip->GetSample(7, 0), 7);
    EXPECT_EQ(clip->GetSample(7, 1), 256 + 7);
    EXPECT_EQ(clip->GetSample(1470, 0), 0) << "silence outside";
    EXPECT_EQ(clip->LoadSamples(1, 40), 44101 - 1470);
    EXPECT_EQ(clip->GetSample(0, 0), 1470 % 256);
    EXPECT_EQ(clip->LoadSamples(31, 40), 0);
    EXPECT_EQ(clip->GetSample(0, 0), 0);

    folder.Write("steps.wav", "damaged");
    EXPECT_EQ(clip->LoadSamples(2, 3), 2940) << "read once";
    EXPECT_EQ(clip->GetSample(0, 0), 2940 % 256);
}

TEST_F(SoundClip, ShowsWhatStudiosRecord) {
    WriteWave(folder, "studio.wav", 24, 2, 48000, 4800);
    const auto clip = CreateWaveClip(folder.Windows("studio.wav"));
    ASSERT_TRUE(clip);
    EXPECT_EQ(clip->LoadSamples(0, 0), 1600);
    EXPECT_EQ(clip->GetSample(9, 1), 256 + 9);
}

TEST_F(SoundClip, PlaysOnlyWhereItLiesOnTheTimeLine) {
    WriteWave(folder, "beat.wav", 8, 1, 3000, 3000);
    const auto clip = CreateWaveClip(folder.Windows("beat.wav"));
    ASSERT_TRUE(clip);
    clip->start.SetFrame(10);
    clip->end.SetFrame(20);
    EXPECT_EQ(clip->PlayAtFrame(9, 0), 0);
    EXPECT_EQ(clip->PlayAtFrame(10, 0), 10);
    EXPECT_EQ(clip->PlayAtFrame(20, 5), 20);
    EXPECT_EQ(clip->PlayAtFrame(21, 0), 0);
    clip->muted = true;
    EXPECT_EQ(clip->PlayAtFrame(15, 0), 0);
    clip->Stop();
    EXPECT_EQ(clip->GetSample(0, 0), 127);
}

TEST_F(SoundClip, OtherFilesGiveNone) {
    folder.Write("text.wav", "no sound");
    EXPECT_EQ(CreateWaveClip(folder.Windows("missing.wav")), nullptr);
    EXPECT_EQ(CreateWaveClip(folder.Windows("text.wav"), 'AIFF'), nullptr);
    const auto clip = CreateWaveClip(folder.Windows("text.wav"));
    ASSERT_TRUE(clip) << "there, but silent";
    EXPECT_EQ(clip->FrameCount(), 0);
    EXPECT_EQ(clip->PlayAtFrame(0, 1), 0);
    EXPECT_EQ(clip->LoadSamples(0, 5), 0);
}

}  // namespace
