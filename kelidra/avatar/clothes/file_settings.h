// The section "FileMan" of the scene file: which levels of clothing belong to which tab, what each level allows, and
// how the avatar is exported.
#pragma once

#include <algorithm>
#include <string>
#include <vector>

namespace kelidra {

class CDPFile;

struct LevelList {
    std::vector<float> levels;

    bool Has(float level) const { return std::ranges::count(levels, level) > 0; }
};

struct FileSettings {
    struct LevelRange {
        float low = 0, high = 0;  // both belong to it
    };
    struct Tab {
        int panel = 0;
        std::vector<LevelRange> ranges;
    };
    static constexpr int kNoPanel = -1;

    bool Read(CDPFile& file, const std::string& dataFolder);
    int FindPanelForLevel(float level) const;
    float HighestLevelOf(float tab) const;  // 0 for a tab without levels

    std::string packageFolder;  // of the exports, inside the data folder
    std::string saveTitle, loadTitle;
    bool export3ds = false, exportVrml = true;

    std::vector<Tab> levelTable;
    LevelList noPanelLevels, noPatchLevels, noAlphaLevels, noRemoveLevels, noSaveLevels;
    std::vector<std::string> autoLoad;  // full paths

    int faceMenu = 0;
    float faceLevel = 0;
    std::string tempFolder;  // for the face's package; ends in a backslash
};

}  // namespace kelidra
