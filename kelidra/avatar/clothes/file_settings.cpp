#include "kelidra/avatar/clothes/file_settings.h"

#include <charconv>
#include <optional>

#include "kelidra/engine/files/keyed_section.h"
#include "platform/locale.h"

namespace kelidra {
namespace {

constexpr size_t kMostRanges = 32, kMostListedLevels = 64, kMostAutoLoads = 16;

float NumberOf(std::string_view text) {
    text.remove_prefix(std::min(text.find_first_not_of(" +"), text.size()));
    float number = 0;
    std::from_chars(text.data(), text.data() + text.size(), number);
    return number;
}

// "1, 3:5"
std::vector<FileSettings::LevelRange> ReadRanges(CDPFile& file) {
    std::vector<FileSettings::LevelRange> ranges;
    while (!file.EndOfLine() && ranges.size() < kMostRanges) {
        const std::string field = file.ReadString();
        const size_t colon = field.find(':');
        ranges.push_back({NumberOf(field), NumberOf(colon == std::string::npos ? field : field.substr(colon + 1))});
    }
    return ranges;
}

KeyReader ListKey(CDPFile& file, std::string_view key, LevelList& list) {
    return {key, [&] {
                list.levels.clear();
                while (!file.EndOfLine() && list.levels.size() < kMostListedLevels) {
                    if (const float level = file.ReadFloat(); level != 0) list.levels.push_back(level);
                }
            }};
}

}  // namespace

bool FileSettings::Read(CDPFile& file, const std::string& dataFolder) {
    tempFolder = dataFolder + "Temp\\";
    size_t levelLines = 0;
    ReadKeyedSection(file, "FileMan", {{"Level", [&] { ++levelLines; }}});
    std::optional<std::vector<LevelRange>> ranges;  // of the last "Level" line

    const auto readExport = [&] {
        export3ds = true;
        if (host::EqualIgnoringCase(file.ReadString(), "ONLY")) exportVrml = false;
    };
    const auto readMenu = [&] {
        if (ranges && levelTable.size() < levelLines) levelTable.push_back({file.ReadInt(), *ranges});
    };
    const auto readAutoLoad = [&] {
        if (autoLoad.size() < kMostAutoLoads) autoLoad.push_back(dataFolder + file.ReadString());
    };
    const auto readTempFolder = [&] {
        const std::string first = file.ReadString();
        tempFolder = host::EqualIgnoringCase(first, "Local") ? dataFolder + file.ReadString() : first;
    };
    return ReadKeyedSection(file, "FileMan",
                            {TextKey(file, "Path", packageFolder),
                             RawTextKey(file, "SaveTitle", saveTitle),
                             RawTextKey(file, "LoadTitle", loadTitle),
                             {"Export3DS", readExport},
                             {"Level", [&] { ranges = ReadRanges(file); }},
                             {"Menu", readMenu},
                             {"VisEdMenu", [&] { faceMenu = file.ReadInt(); }},
                             FloatKey(file, "VisEdLevel", faceLevel),
                             ListKey(file, "NoTissus", noPatchLevels),
                             ListKey(file, "NoAlpha", noAlphaLevels),
                             ListKey(file, "NoRemove", noRemoveLevels),
                             ListKey(file, "NoDrag", noRemoveLevels),
                             ListKey(file, "NoMenu", noPanelLevels),
                             ListKey(file, "NoSave", noSaveLevels),
                             {"AutoLoad", readAutoLoad},
                             {"TempDir", readTempFolder}});
}

int FileSettings::FindPanelForLevel(float level) const {
    for (const Tab& tab : levelTable) {
        for (const LevelRange& range : tab.ranges) {
            if (range.low <= level && level <= range.high) return tab.panel;
        }
    }
    return kNoPanel;
}

float FileSettings::HighestLevelOf(float tab) const {
    const auto found = std::ranges::find_if(levelTable, [&](const Tab& each) { return float(each.panel) == tab; });
    if (found == levelTable.end() || found->ranges.empty()) return 0;
    return std::ranges::max(found->ranges, {}, &LevelRange::high).high;
}

}  // namespace kelidra
