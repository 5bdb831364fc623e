// The walk style of the generator and its file.

#include <algorithm>
#include <string_view>

#include "platform/trimmed.h"
#include "tavex/base/safe_numbers.h"
#include "tavex/base/text_lines_and_paths.h"
#include "tavex/ui/walk/walk_generator.h"

namespace {

constexpr struct {
    const char* word;
    float WalkStyle::*value;
} kSettings[] = {{"HeadBounce", &WalkStyle::headBounce}, {"ArmSwing", &WalkStyle::armSwing},
                 {"ArmOut", &WalkStyle::armOut},         {"HipSwing", &WalkStyle::hipSwing},
                 {"LegLift", &WalkStyle::legLift},       {"Stride", &WalkStyle::stride}};

std::string_view BareName(std::string_view text) {
    text = host::Trimmed(text);
    if (text.size() >= 2 && text.front() == '"' && text.back() == '"') text = text.substr(1, text.size() - 2);
    return text;
}

}  // namespace

void CWalkGenerator::ClearLevelWeights() {
    for (WalkStyle::Level& level : style.levels) level.weight = 0;
}

int CWalkGenerator::WriteStyle(FILE* file) const {
    if (!file) return -1;
    std::fprintf(file, "WALKSTYLE_VERSION  %d\n", 1);
    for (const auto& setting : kSettings) std::fprintf(file, "%s %f\n", setting.word, style.*setting.value);
    for (const WalkStyle::Level& level : style.levels)
        std::fprintf(file, "STYLE_LEVEL %f\n%s\n", level.weight, level.name.c_str());
    return 0;
}

int CWalkGenerator::ReadStyle(FILE* file) {
    char word[32] = {};
    int version = 0;
    if (!file || std::fscanf(file, "%31s", word) != 1 || std::string_view(word) != "WALKSTYLE_VERSION") return -1;
    if (std::fscanf(file, "%d", &version) != 1) return 0;

    for (std::string line; ReadTextLine(line, file);) {
        float value = 0;
        const int found = std::sscanf(line.c_str(), "%31s %f", word, &value);
        if (found < 1) continue;
        constexpr float kLargestSetting = 100;
        value = Bounded(value, kLargestSetting);
        for (const auto& setting : kSettings)
            if (found == 2 && std::string_view(word) == setting.word) style.*setting.value = value;

        if (std::string_view(word) != "STYLE_LEVEL" || !ReadTextLine(line, file)) continue;
        const auto level = std::ranges::find(style.levels, BareName(line), &WalkStyle::Level::name);
        if (level != style.levels.end() && found == 2) level->weight = value;
    }
    return 0;
}
