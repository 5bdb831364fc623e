#include "tools/mkavatars/screen/sounds.h"

#include "tools/mkavatars/kit/bytes.h"
#include "tools/mkavatars/kit/noise.h"
#include "tools/mkavatars/kit/shapes.h"

namespace {

constexpr int kRate = 22050;

struct Sound {
    const char* file;
    double seconds, firstHertz, lastHertz, rustle, loudness;
};
constexpr Sound kSounds[] = {{"click.wav", 0.035, 1300, 900, 0.15, 0.10},
                             {"open.wav", 0.12, 480, 720, 0, 0.07},
                             {"wear.wav", 0.18, 320, 420, 0.8, 0.10},
                             {"error.wav", 0.16, 230, 180, 0, 0.12}};

std::string WaveOf(const Sound& sound) {
    constexpr double kAttack = 0.004;  // seconds
    const int count = int(sound.seconds * kRate);
    Bytes samples;
    double phase = 0;
    for (int i = 0; i < count; ++i) {
        const double done = double(i) / count, swell = Smooth(0, kAttack * kRate, i) * std::pow(1 - done, 3);
        phase += kFullTurn * Mix(sound.firstHertz, sound.lastHertz, done) / kRate;
        samples.Short(int(INT16_MAX * sound.loudness * swell * Mix(std::sin(phase), Noise({i / 4.0}), sound.rustle)));
    }
    const auto chunk = [](const char* tag, const Bytes& content) {
        return Bytes().Text(tag).Long(uint32_t(content.data.size())).Text(content.data).data;
    };
    const Bytes monoOf16Bits = Bytes().Short(1).Short(1).Long(kRate).Long(kRate * 2).Short(2).Short(16);
    return chunk("RIFF", {"WAVE" + chunk("fmt ", monoOf16Bits) + chunk("data", samples)});
}

}  // namespace

void MakeSounds(const DataFolder& data) {
    for (const Sound& sound : kSounds) data.WriteBytes(sound.file, WaveOf(sound));
}
