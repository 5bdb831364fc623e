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

#include "tools/mkcontent/animal.h"
#include "tools/mkcontent/cutting.h"
#include "tools/mkcontent/face_features.h"
#include "tools/mkcontent/figure_file.h"
#include "tools/mkcontent/garments.h"
#include "tools/mkcontent/hair.h"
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
    std::string name, geometry;
    std::vector<std::string> variants;      // sets of the figure's table
    bool paintsSkin = false;                // for all that name its picture
    std::vector<std::string> garment = {};  // the materials that are taken off the body
};
const FigureRow kFigures[] = {
    {"People/Standard Figure", "standard", {}, true},
    {"People/Woman", "woman", {"woman", "bob"}, true},
    {"People/Casual Man", "casualMan", {"clothed", "casual", "shoes", "darkskin"}},
    {"People/Casual Woman", "casualWoman", {"woman", "bob", "clothed", "casualwoman", "shoes", "brownskin"}},
    {"People/Tall Figure", "tall", {"tall", "darkskin"}},
    {"People/Small Figure", "small", {"small", "brownskin"}},
    {"People/Slim Figure", "slim", {"slim"}},
    {"People/Heavy Figure", "heavy", {"heavy"}},
    {"Clothes/Man's Shorts", "manShorts", {"clothed", "casual", "garment", "noshirt", "shorts"}, false, {"pants"}},
    {"Clothes/Woman's Shirt", "womanShirt", {"woman", "clothed", "casualwoman", "womangarment"}, false, {"shirt"}},
    {"Clothes/Woman's Trousers",
     "womanTrousers",
     {"woman", "clothed", "casualwoman", "womangarment", "noshirt"},
     false,
     {"pants"}},
    {"Clothes/Woman's Pullover",
     "womanPullover",
     {"woman", "clothed", "casualwoman", "womangarment", "pullover"},
     false,
     {"shirt"}},
    {"Clothes/Woman's Shorts",
     "womanShorts",
     {"woman", "clothed", "casualwoman", "womangarment", "noshirt", "womanshorts"},
     false,
     {"pants"}},
    {"Clothes/Woman's Skirt", "womanSkirt", {"woman", "clothed", "skirt"}, false, {"skirt"}},
    {"Clothes/Woman's Jacket",
     "womanJacket",
     {"woman", "clothed", "casualwoman", "womangarment", "womanjacket"},
     false,
     {"shirt", "bands"}},
    {"Clothes/Man's Shoes", "manShoes", {"shoes", "manshoes"}, false, {"shoes", "soles", "laces"}},
    {"Clothes/Woman's Shoes", "womanShoes", {"woman", "shoes", "womanshoes"}, false, {"shoes", "soles"}},
};

// Men of other builds have clothes of their own.
std::vector<FigureRow> Figures() {
    std::vector<FigureRow> figures(std::begin(kFigures), std::end(kFigures));
    const struct {
        std::string name;
        std::vector<std::string> variants, materials;
    } cuts[] = {
        {"Shirt", {}, {"shirt"}}, {"Trousers", {"noshirt"}, {"pants"}}, {"Jacket", {"jacket"}, {"shirt", "bands"}}};
    for (const auto& [name, build] :
         {std::pair{"Man's ", "man"}, {"Heavy Man's ", "heavy"}, {"Small Man's ", "small"}, {"Tall Man's ", "tall"}}) {
        for (const auto& cut : cuts) {
            std::vector<std::string> variants = {build, "clothed", "casual", "garment"};
            variants.insert(variants.end(), cut.variants.begin(), cut.variants.end());
            figures.push_back({"Clothes/" + (name + cut.name), build + cut.name, variants, false, cut.materials});
        }
    }
    return figures;
}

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

void MakeFigure(const FigureRow& row, const fs::path& tables, const fs::path& runtime) {
    const BodyTable body(tables / "figure.par", row.variants);
    BodyModel model = MakeBody(body);
    const std::string file = row.geometry + ".obj", entry = row.name + ".cr2";
    const fs::path old = runtime / "Geometries/standard" / file, library = runtime / "libraries/figure";
    if (!row.garment.empty()) {
        const BodyMesh mesh = body.Has("skirt") ? SewSkirt(body) : TakeOff(model.mesh, row.garment);
        Write(old, WriteObj(mesh, body["scale"]));
        return Write(library / entry, WriteGarmentFile(body, model, mesh, ":Runtime:Geometries:standard:" + file));
    }
    if (row.paintsSkin) {
        SaveSkinTexture(runtime / "textures" / (body.pictures.at("skin") + ".png"), body, model);
    } else {
        for (BodyMesh* mesh : {&model.mesh, &model.oldMesh})
            for (const char* material : {"shirt", "pants"}) LayFlat(*mesh, {material});
    }
    Write(runtime / "Geometries/bodies" / file, WriteObj(model.mesh, body["scale"]));
    Write(runtime / "Geometries/heads" / file, WriteObj(model.hair, body["scale"]));
    Write(library / entry, WriteFigureFile(body, model, ":Runtime:Geometries:bodies:" + file, "heads:" + file));

    // Scenes that were saved before have coarser meshes, the oldest with the hair as a part of the head. Their morphs
    // fit only these numbers of points.
    Write(runtime / "Geometries/people" / file, WriteObj(model.oldMesh, body["scale"]));
    BodyMesh hair = model.oldHair;
    hair.Add(model.oldLining);
    Write(runtime / "Geometries/people" / (row.geometry + "Hair.obj"), WriteObj(hair, body["scale"]));
    model.oldHair.parts = {"head"};
    model.oldMesh.Add(model.oldHair);
    Write(old, WriteObj(model.oldMesh, body["scale"]));
}

void MakeHorse(const fs::path& tables, const fs::path& runtime) {
    const BodyTable body(tables / "horse.par", {});
    const BodyModel model = MakeAnimal(body);
    SaveCoatTexture(runtime / "textures" / (body.pictures.at("hide") + ".png"), body);
    Write(runtime / "Geometries/animals/horse.obj", WriteObj(model.mesh, body["scale"]));
    Write(runtime / "libraries/figure/Animals/Horse.cr2",
          WriteFigureFile(body, model, ":Runtime:Geometries:animals:horse.obj"));
    for (const LibraryItem& item : MakeLibrary(tables / "horse_poses.par", body))
        Write(runtime / "libraries" / item.path, item.text);
}

void Make(const fs::path& tables, const fs::path& program, const std::vector<std::string>& chosen) {
    const fs::path runtime = program / "Runtime", geometries = runtime / "Geometries", library = runtime / "libraries";

    for (const PropShape& shape : MakePropShapes()) Write(geometries / shape.path, shape.obj);

    Write(runtime / "scripts/camerasAndLights", WriteDefaultScene(ReadSceneTable(tables / "scene.par")));
    const std::string standardFigure = "{\nreadScript :Runtime:libraries:figure:People:Standard Figure.cr2\n";
    Write(runtime / "scripts/newScene", standardFigure + "readScript :Runtime:sketch:SketchDefault.tvs\n}\n");
    Write(runtime / "scripts/tavex1SetTemplate", standardFigure + "}\n");
    for (const char* name : {"maleCommon.include", "figureCommon.include", "defaultMaterial"})
        Write(runtime / "figures" / name, "{\n}\n");

    const BodyTable man(tables / "figure.par", {});
    Write(runtime / "scripts/StdHierarchy.txt", WriteStandardHierarchy(man));
    Write(runtime / "scripts/StdGimbals.txt", WriteStandardOrders(man));
    for (const LibraryItem& item : MakeLibrary(tables / "library.par", man)) Write(library / item.path, item.text);
    for (const LibraryItem& item : MakePropItems(man)) Write(library / item.path, item.text);
    for (const PropShape& shape : MakeHairShapes(tables / "figure.par")) Write(geometries / shape.path, shape.obj);
    for (const LibraryItem& item : MakeWalks(tables / "walks.par", man)) Write(runtime / item.path, item.text);
    for (const LibraryItem& item : MakeSketchPresets(tables / "sketches.par")) Write(runtime / item.path, item.text);
    for (const char* folder : {"links", "textures", "plugins", "Geometries/converted"})
        fs::create_directories(runtime / folder);
    SaveHairTexture(runtime / "textures/hair.png");
    SaveEyeTexture(runtime / "textures/eye.png");
    SaveWoodTexture(runtime / "textures/wood.png");
    SaveGroundFade(runtime / "textures/ground.png");

    const auto isChosen = [&](std::string_view name) {
        return chosen.empty() ||
               std::ranges::any_of(chosen, [&](const std::string& end) { return name.ends_with("/" + end); });
    };
    for (const FigureRow& row : Figures())
        if (isChosen(row.name)) MakeFigure(row, tables, runtime);
    if (isChosen("Animals/Horse")) MakeHorse(tables, runtime);
}

void Look(const std::string& picture, const fs::path& tables, const std::vector<std::string>& variants) {
    const BodyTable body(tables / "figure.par", variants);
    BodyModel model = MakeBody(body);
    model.mesh.Add(model.hair);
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
