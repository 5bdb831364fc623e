#include "tools/mkavatars/wardrobe/patterns.h"

#include "tools/mkavatars/figure/surface.h"
#include "tools/mkavatars/kit/drawing.h"
#include "tools/mkavatars/kit/noise.h"
#include "tools/mkcontent/text.h"

namespace {

constexpr int kCell = 96, kColumns = 8, kRows = 4, kMargin = 4;
constexpr char kLarge[] = "2";  // behind the name of a pattern at twice its size

Picture PatternOf(const Statement& line, int scale) {
    const int size = int(line.Number(2)) * scale;
    Picture tile(size, size, Texel{kWhite});
    tile.Lay(Draw(line.drawing, {0, 0, line.Number(2), line.Number(2)}, size, size));
    const double grain = line.NumberOf("grain", 0);
    const int across = int(line.NumberOf("across", 1)) * scale, along = int(line.NumberOf("along", 1)) * scale;
    return Picture(kTextureSize, kTextureSize, [&](int x, int y) {
        return Texel{tile.At(x % size, y % size).colour *
                     (1 - grain * (1 + Chance(x / across, (y + 5 * x * (along > across)) / along)) / 2)};
    });
}

void WriteBank(const Statement& bank, const std::vector<std::string>& names, const Patterns& patterns,
               const std::string& style, const DataFolder& data) {
    const std::string& file = bank.Word(1);
    Picture sheet(kCell * kColumns, kCell * kRows, Texel{ColourOf("2a2a2a")});
    sheet.Lay(Draw(
        style +
            R"(<rect class="button" x="2" y="2" width="44" height="44"/><text class="middle note" x="24" y="28">None</text>)",
        {0, 0, kCell / 2, kCell / 2}, kCell, kCell));
    std::string text = Format("[TYPE]\nBANK\n[Info]\nName,%s\nList,%s.tga\nNbPatch,%zu\n[IMG]\n1,NONE\n",
                              bank.Word(2).c_str(), file.c_str(), names.size() + 1);
    int place = 1;
    for (const std::string& name : names) {
        const Picture& pattern = patterns.at(name);
        sheet.Lay(Picture(kCell - 2 * kMargin, kCell - 2 * kMargin,
                          [&](int x, int y) { return Texel{pattern.At(x / 2, y / 2).colour * 0.9}; }),
                  place / kRows * kCell + kMargin, place % kRows * kCell + kMargin);
        text += Format("%d,%s.tga\n", ++place, name.c_str());
        data.Write("Banks\\" + name + ".tga", pattern);
    }
    data.Write("Banks\\" + file + ".tga", sheet);
    data.WriteText("Banks\\" + file + ".bnk", text);
}

}  // namespace

Patterns MakePatterns(const std::vector<Statement>& table) {
    Patterns patterns;
    for (const Statement& line : table) {
        if (!line.Is("pattern")) continue;
        patterns[line.Word(1)] = PatternOf(line, 1);
        patterns[line.Word(1) + kLarge] = PatternOf(line, 2);
    }
    return patterns;
}

void WriteBanks(const std::vector<Statement>& table, const Patterns& patterns, const std::string& style,
                const DataFolder& data) {
    for (auto line = table.begin(); line != table.end();) {
        const Statement& bank = *line;
        if (!bank.Is("bank")) bank.Fail("a bank is expected");
        std::vector<std::string> names;
        while (++line != table.end() && line->Is("pattern")) names.push_back(line->Word(1));
        for (const std::string& name : std::vector(names)) names.push_back(name + kLarge);
        WriteBank(bank, names, patterns, style, data);
    }
}
