// The renderer's settings in an older scene format: words, each followed by its value.
#include "tavex/render/image/image_renderer.h"

int CSceneRenderer::ReadHiddenLineData(std::FILE* file) {
    const struct {
        std::string_view word;
        float* number;
        bool* flag;
    } settings[] = {
        {"KD", &Kd, nullptr},
        {"KS", &Ks, nullptr},
        {"NS", &Ns, nullptr},
        {"TEXTURE_STRENGTH", &textureStrength, nullptr},
        {"BUMP_STRENGTH", &bumpStrength, nullptr},
        {"ANTIALIASING", nullptr, &antialiasing},
        {"USE_TEXTURE", nullptr, &useTexture},
        {"USE_BUMP", nullptr, &useBump},
    };
    char text[32];
    while (std::fscanf(file, "%31s", text) == 1) {
        const std::string_view word = text;
        if (word == "END_HID_LINE_DATA") return 0;
        for (const auto& setting : settings) {
            if (word != setting.word) continue;
            int value = 0;
            const int read = setting.number ? std::fscanf(file, "%f", setting.number) : std::fscanf(file, "%d", &value);
            if (read != 1) return -1;
            if (setting.flag) *setting.flag = value & 255;
        }
    }
    return 0;
}
