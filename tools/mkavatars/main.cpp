// Makes the data folder of the avatar editor: its screen, the figures and their wardrobe.
//
//     mkavatars <content folder> <data folder>
//     mkavatars --look <picture.png> <content folder> [outfit...]     shows both bodies while tables are being changed
//
// The same sources always give the same bytes.
#include <malloc.h>

#include <cstdio>

#include "tools/mkavatars/figure/members.h"
#include "tools/mkavatars/motion/gestures.h"
#include "tools/mkavatars/screen/face_grid.h"
#include "tools/mkavatars/screen/flat_models.h"
#include "tools/mkavatars/screen/font.h"
#include "tools/mkavatars/screen/sounds.h"
#include "tools/mkavatars/screen/stage.h"
#include "tools/mkavatars/wardrobe/pages.h"

namespace {

namespace fs = std::filesystem;

// Pictures come and go by the thousand. Asking the system for the pages of each took half of the tool's time.
void KeepFreedMemory() {
    constexpr int kMegabyte = 1 << 20;
    mallopt(M_ARENA_MAX, 1);
    mallopt(M_MMAP_MAX, 0);
    mallopt(M_TRIM_THRESHOLD, 1024 * kMegabyte);
}

void CopyTexts(const fs::path& texts, const DataFolder& data) {
    for (const fs::directory_entry& entry : fs::recursive_directory_iterator(texts))
        if (entry.is_regular_file()) data.WriteText(entry.path().lexically_relative(texts), ReadWhole(entry.path()));
}

// The man's skin as it is before anything is worn.
void WriteBaseModels(const Collection& man, const DataFolder& data) {
    data.Write("Body\\fine.3ds", BaseModelOf(man.figure.skin[kFine]));
    data.Write("Body\\coarse.3ds", BaseModelOf(man.figure.skin[kCoarse]));
    for (const auto& [name, texture] : man.Dressed(man.OutfitOf({})).textures)
        data.Write("Body\\" + name + ".tga", texture);
}

struct Wardrobe {
    explicit Wardrobe(const fs::path& content)
        : figures(MakeFigures(content)),
          sliderTable(ReadTable(content / "kelidra/sliders.par")),
          patternTable(ReadTable(content / "kelidra/patterns.par")),
          table(ReadTable(content / "kelidra/wardrobe.par")) {}

    const std::vector<Figure> figures;
    const std::vector<Statement> sliderTable, patternTable, table;
    const std::vector<Slider> sliders = ReadSliders(sliderTable);
    const Patterns patterns = MakePatterns(patternTable);
    const Collection man = {table, figures[0], sliders, patterns}, woman = {table, figures[1], sliders, patterns};
};

void Make(const fs::path& content, const DataFolder& data) {
    const fs::path sources = content / "kelidra";
    const std::vector<Statement> screen = ReadTable(sources / "screen.par"),
                                 poses = ReadTable(sources / "gestures.par");
    const std::string style = StyleOf(screen);
    for (const char* folder : {"Saves", "Avatars", "Photos", "Anims", "Temp"}) data.MakeFolder(folder);
    CopyTexts(sources / "texts", data);
    MakeFont(data);
    MakeSounds(data);
    MakePodium(data);
    MakeFaceGrid(data);

    const Wardrobe wardrobe(content);
    WriteBaseModels(wardrobe.man, data);
    MakeGestures(poses, ReadTable(content / "figure.par"), BaseModelOf(wardrobe.man.figure.skin[kFine]), data);
    WriteSliders(wardrobe.sliderTable, data);
    WriteBanks(wardrobe.patternTable, wardrobe.patterns, style, data);
    for (const Collection* collection : {&wardrobe.man, &wardrobe.woman}) {
        collection->Write(GestureListOf(poses), data);
        WritePages(*collection, style, data);
        WritePortrait(*collection, data);
    }
    MakeFlatModels(screen, IntroPhotos(wardrobe.woman, wardrobe.man), data);
}

void Look(const fs::path& picture, const fs::path& content, const std::vector<std::string>& outfits) {
    const Wardrobe wardrobe(content);
    const Picture woman = ContactSheet(wardrobe.woman, outfits);
    Picture both(woman.width, 2 * woman.height);
    both.Lay(woman);
    both.Lay(ContactSheet(wardrobe.man, outfits), 0, woman.height);
    SavePng(picture, both);
}

}  // namespace

int main(int count, char** arguments) {
    const std::vector<std::string> words(arguments + 1, arguments + count);
    const bool looks = words.size() >= 3 && words[0] == "--look";
    if (!looks && words.size() != 2) {
        std::fprintf(stderr,
                     "usage: mkavatars <content folder> <data folder>\n"
                     "       mkavatars --look <picture.png> <content folder> [outfit...]\n");
        return 2;
    }
    KeepFreedMemory();
    try {
        if (looks) {
            Look(words[1], words[2], {words.begin() + 3, words.end()});
        } else {
            Make(words[0], DataFolder(words[1]));
        }
    } catch (const std::exception& problem) {
        std::fprintf(stderr, "mkavatars: %s\n", problem.what());
        return 1;
    }
}
