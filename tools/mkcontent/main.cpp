// Makes the files that the program reads at run time: scenes, figures, props and the library.
//
//     mkcontent <folder of tables> <program folder> [figure...]      of the figures only those that are named, if any
//     mkcontent --look <picture.png> <folder of tables> [set...]     shows a figure while its table is being changed
//
// The same tables always give the same bytes.
#include <cstdio>
#include <filesystem>
#include <fstream>
#include <stdexcept>

#include "tools/mkcontent/figure_file.h"
#include "tools/mkcontent/hair_locks.h"
#include "tools/mkcontent/library_items.h"
#include "tools/mkcontent/motion_items.h"
#include "tools/mkcontent/prop_items.h"
#include "tools/mkcontent/scene_text.h"
#include "tools/mkcontent/sketch_presets.h"
#include "tools/mkcontent/skin_texture.h"
#include "tools/mkcontent/viewer.h"

namespace {

namespace fs = std::filesystem;

struct FigureRow {
    const char *name, *geometry, *skin;
    std::vector<std::string> variants;  // sets of the figure's table
};
const FigureRow kFigures[] = {
    {"Standard Figure", "standard", "standard", {}},
    {"Woman", "woman", "woman", {"woman"}},
    {"Casual Man", "casualMan", "standard", {"casual", "shoes"}},
    {"Casual Woman", "casualWoman", "woman", {"woman", "casualwoman", "shoes"}},
    {"Tall Figure", "tall", "standard", {"tall"}},
    {"Small Figure", "small", "standard", {"small"}},
    {"Slim Figure", "slim", "standard", {"slim"}},
    {"Heavy Figure", "heavy", "standard", {"heavy"}},
};

std::string ReadWhole(const fs::path& path) {
    std::ifstream file(path, std::ios::binary);
    return {std::istreambuf_iterator<char>(file), {}};
}

// Lines end as in all text files of the program. What has not changed is left alone: the program keeps meshes in its
// own form beside their files, and makes them anew when they are gone.
void Write(const fs::path& path, const std::string& text) {
    std::string lines;
    lines.reserve(text.size() + text.size() / 16);
    for (char c : text) {
        if (c == '\n') lines += '\r';
        lines += c;
    }
    if (fs::exists(path) && ReadWhole(path) == lines) return;
    fs::create_directories(path.parent_path());
    if (path.extension() == ".obj") fs::remove(fs::path(path).replace_extension(".rsr"));
    std::ofstream file(path, std::ios::binary);
    file << lines;
    if (!file.flush()) throw std::runtime_error("cannot write " + path.string());
}

void Make(const fs::path& tables, const fs::path& program, const std::vector<std::string>& chosen) {
    const fs::path runtime = program / "Runtime", geometries = runtime / "Geometries", library = runtime / "libraries";

    for (const PropShape& shape : MakePropShapes()) Write(geometries / shape.path, shape.obj);

    Write(runtime / "scripts/camerasAndLights", WriteDefaultScene(ReadSceneTable(tables / "scene.par")));
    const std::string standardFigure = "{\nreadScript :Runtime:libraries:figure:People:Standard Figure.cr2\n}\n";
    Write(runtime / "scripts/newScene", standardFigure);
    Write(runtime / "scripts/tavex1SetTemplate", standardFigure);
    for (const char* name : {"maleCommon.include", "figureCommon.include", "defaultMaterial"})
        Write(runtime / "figures" / name, "{\n}\n");

    const BodyTable man(tables / "figure.par", {});
    Write(runtime / "scripts/StdHierarchy.txt", WriteStandardHierarchy(man));
    Write(runtime / "scripts/StdGimbals.txt", WriteStandardOrders(man));
    for (const LibraryItem& item : MakeLibrary(tables / "library.par", man)) Write(library / item.path, item.text);
    for (const LibraryItem& item : MakePropItems(man)) Write(library / item.path, item.text);
    for (const PropShape& shape : MakeHairShapes(man)) Write(geometries / shape.path, shape.obj);
    for (const LibraryItem& item : MakeWalks(tables / "walks.par", man)) Write(runtime / item.path, item.text);
    for (const LibraryItem& item : MakeSketchPresets(tables / "sketches.par")) Write(runtime / item.path, item.text);
    for (const char* folder : {"links", "textures", "plugins", "Geometries/converted"})
        fs::create_directories(runtime / folder);
    SaveHairTexture((runtime / "textures/hair.png").string());
    SaveGroundFade((runtime / "textures/ground.png").string());
    for (const FigureRow& row : kFigures) {
        if (!chosen.empty() && std::ranges::find(chosen, row.name) == chosen.end()) continue;
        const BodyTable body(tables / "figure.par", row.variants);
        const BodyModel model = MakeBody(body);
        const std::string geometry = std::string("standard/") + row.geometry + ".obj";
        Write(geometries / geometry, WriteObj(model.mesh, body["scale"]));
        Write(library / "figure/People" / (std::string(row.name) + ".cr2"),
              WriteFigureFile(body, model, std::string(":Runtime:Geometries:standard:") + row.geometry + ".obj",
                              std::string(":Runtime:textures:") + row.skin + "Skin.png"));
        const bool hasOwnSkin = std::string_view(row.skin) == row.geometry;
        if (hasOwnSkin)
            SaveSkinTexture((runtime / "textures" / (std::string(row.skin) + "Skin.png")).string(), body, model);
    }
}

void Look(const std::string& picture, const fs::path& tables, const std::vector<std::string>& variants) {
    const BodyTable body(tables / "figure.par", variants);
    const BodyModel model = MakeBody(body);
    double height = 0, reach = 0;
    for (const Vec& point : model.mesh.points) {
        height = std::max(height, point.y);
        reach = std::max(reach, point.x);
    }
    const View views[] = {{},
                          {{0, 92, 0}, 196, 50, 0},
                          {{0, 92, 0}, 196, 180, 0},
                          {{0, height - 14, 4}, 32, 0, 0},
                          {{0, height - 14, 4}, 32, -45, 0, true},
                          {{reach - 8, height - 37, 1}, 24, 0, 90, true},
                          {{11, 3, 9}, 30, 40, 20, true}};
    SavePicture(picture, model.mesh, body.materials, {std::begin(views), std::end(views)}, 360, 640);
}

}  // namespace

int main(int count, char** arguments) {
    const std::vector<std::string> words(arguments + 1, arguments + count);
    const bool looks = words.size() >= 3 && words[0] == "--look";
    if (!looks && words.size() < 2) {
        std::fprintf(stderr,
                     "usage: mkcontent <folder of tables> <program folder> [figure...]\n"
                     "       mkcontent --look <picture.png> <folder of tables> [set...]\n");
        return 2;
    }
    try {
        if (looks) {
            Look(words[1], words[2], {words.begin() + 3, words.end()});
        } else {
            Make(words[0], words[1], {words.begin() + 2, words.end()});
        }
    } catch (const std::exception& problem) {
        std::fprintf(stderr, "mkcontent: %s\n", problem.what());
        return 1;
    }
}
