// Makes the data folder of the avatar editor: its screen, the figures and their wardrobe.
//
//     mkavatars <content folder> <data folder>
//
// The same sources always give the same bytes.
#include <cstdio>

#include "tools/mkavatars/motion/gestures.h"
#include "tools/mkavatars/screen/face_grid.h"
#include "tools/mkavatars/screen/flat_models.h"
#include "tools/mkavatars/screen/font.h"
#include "tools/mkavatars/screen/sounds.h"
#include "tools/mkavatars/screen/stage.h"

namespace {

namespace fs = std::filesystem;

void CopyTexts(const fs::path& texts, const DataFolder& data) {
    for (const fs::directory_entry& entry : fs::recursive_directory_iterator(texts))
        if (entry.is_regular_file()) data.WriteText(entry.path().lexically_relative(texts), ReadWhole(entry.path()));
}

void Make(const fs::path& content, const DataFolder& data) {
    const fs::path sources = content / "kelidra";
    const std::vector<Statement> screen = ReadTable(sources / "screen.par");
    for (const char* folder : {"Saves", "Avatars", "Photos", "Temp"}) data.MakeFolder(folder);
    CopyTexts(sources / "texts", data);
    MakeFont(data);
    MakeSounds(data);
    MakeGestures(ReadTable(sources / "gestures.par"), ReadTable(content / "figure.par"), data);
    MakePodium(data);
    MakeFaceGrid(data);
    MakeFlatModels(screen, {}, data);
}

}  // namespace

int main(int count, char** arguments) {
    const std::vector<std::string> words(arguments + 1, arguments + count);
    if (words.size() != 2) {
        std::fprintf(stderr, "usage: mkavatars <content folder> <data folder>\n");
        return 2;
    }
    try {
        Make(words[0], DataFolder(words[1]));
    } catch (const std::exception& problem) {
        std::fprintf(stderr, "mkavatars: %s\n", problem.what());
        return 1;
    }
}
