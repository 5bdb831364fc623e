#include "tavex/interchange/joint_hierarchy_reader.h"

#include <charconv>

#include "tavex/base/alert_hook.h"
#include "tavex/base/text_lines_and_paths.h"
#include "tavex/fileformat/scene_io.h"

namespace {

constexpr int16_t kUnknownChainPart = 52;
constexpr int kDeepest = 1023;
constexpr std::string_view kBlanks = " \t\r\n";

std::string_view NextWord(std::string_view& line) {
    line.remove_prefix(std::min(line.find_first_not_of(kBlanks), line.size()));
    const std::string_view word = line.substr(0, line.find_first_of(kBlanks));
    line.remove_prefix(word.size());
    return word;
}

std::string ValueOf(std::string_view line) {
    line.remove_prefix(std::min(line.find_first_not_of(kBlanks), line.size()));
    line = line.substr(0, line.find_last_not_of(kBlanks) + 1);
    if (line.size() >= 2 && line.front() == '"' && line.back() == '"') line = line.substr(1, line.size() - 2);
    return std::string(line);
}

class HierarchyReader {
  public:
    HierarchyReader(FigureDescription& figure, std::vector<std::string>& partFiles)
        : figure(figure), partFiles(partFiles) {}

    int ReadLine(std::string_view line) {
        if (line.starts_with("\xEF\xBB\xBF")) line.remove_prefix(3);
        for (std::string_view word = NextWord(line); !word.empty(); word = NextWord(line)) {
            if (word[0] == '#' || word.starts_with("//")) return 0;
            if (word == "objFile") return figure.geometryFile = ValueOf(line), 0;
            if (word == "ikChain") return ReadChain(line), 0;
            if (word[0] >= '0' && word[0] <= '9') return ReadPart(word, line);
        }
        return 0;
    }

  private:
    int ReadPart(std::string_view number, std::string_view line) {
        int depth = 0;
        std::from_chars(number.data(), number.data() + number.size(), depth);
        FigurePart part;
        part.name = NextWord(line);
        const std::string_view order = NextWord(line), kind = NextWord(line);
        if (order.empty() || !NextWord(line).empty()) return -1;
        if (depth < 1 || depth > kDeepest) return -2;
        if (!IsRotationOrder(order, part.order)) return -3;

        if (size_t(depth) >= lastOfDepth.size()) lastOfDepth.resize(size_t(depth) + 1, -1);
        part.parent = lastOfDepth[size_t(depth) - 1];
        lastOfDepth[size_t(depth)] = int(figure.parts.size());
        part.isCurve = kind == "curve";
        part.hasSkin = !part.isCurve;
        partFiles.emplace_back(part.isCurve ? std::string_view() : kind);
        figure.parts.push_back(std::move(part));
        return 0;
    }

    void ReadChain(std::string_view line) {
        FigureChain chain;
        chain.name = NextWord(line);
        for (std::string_view name = NextWord(line); !name.empty(); name = NextWord(line)) {
            const auto part = std::ranges::find(figure.parts, name, &FigurePart::name);
            if (part == figure.parts.end()) {
                ShowWarningText(MessageText(kUnknownChainPart, name));
                continue;
            }
            if (chain.goal >= 0) chain.links.push_back(chain.goal);
            chain.goal = int(part - figure.parts.begin());
        }
        figure.chains.push_back(std::move(chain));
    }

    FigureDescription& figure;
    std::vector<std::string>& partFiles;
    std::vector<int> lastOfDepth = {-1};
};

}  // namespace

bool IsRotationOrder(std::string_view word, std::array<char, 3>& order) {
    if (word.size() != 3) return false;
    std::array<char, 3> letters;
    for (size_t i = 0; i < 3; ++i) letters[i] = char(word[i] | 0x20);
    std::array<char, 3> sorted = letters;
    std::ranges::sort(sorted);
    if (sorted != std::array{'x', 'y', 'z'}) return false;
    order = letters;
    return true;
}

int ReadJointHierarchy(std::FILE* file, FigureDescription& figure, std::vector<std::string>& partFiles) {
    HierarchyReader reader(figure, partFiles);
    for (std::string line; ReadTextLine(line, file);)
        if (const int problem = reader.ReadLine(line)) return problem;
    return 0;
}
