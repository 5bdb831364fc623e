#include "tools/mkavatars/screen/flat_models.h"

#include "tools/mkavatars/kit/drawing.h"
#include "tools/mkavatars/kit/shapes.h"
#include "tools/mkavatars/screen/stage.h"

namespace {

constexpr double kLayer = 0.25;  // from one part to the next in front of it
constexpr char kRoot[] = "root";

Area AreaOf(const Statement& line, size_t first) {
    return {line.Number(first), line.Number(first + 1), line.Number(first + 2), line.Number(first + 3)};
}

Uv OnCircle(int step, int steps, double radius) {
    return {0.5 + radius * std::cos(kFullTurn * step / steps), 0.5 - radius * std::sin(kFullTurn * step / steps)};
}

// In shares of the part's area.
std::vector<Uv> OutlineOf(const Statement& line) {
    constexpr int kDiscCorners = 48;
    if (line.Has("diamond")) return {{0.5, 0}, {0, 0.5}, {0.5, 1}, {1, 0.5}};
    if (line.Has("wedge")) return {{0, 0}, {0.5, 1}, {1, 0}};
    if (line.Has("arrow")) return {{0, 0}, {0, 1}, {0.28, 0.72}, {0.7, 0.7}};
    if (!line.Has("disc")) return {{0, 0}, {0, 1}, {1, 1}, {1, 0}};
    std::vector<Uv> outline;
    for (int i = 0; i < kDiscCorners; ++i) outline.push_back(OnCircle(i, kDiscCorners, 0.5));
    return outline;
}

class ModelMaker {
  public:
    ModelMaker(std::string style, const std::map<std::string, Picture>& photos, const DataFolder& data)
        : style(std::move(style)), photos(photos), data(data) {}

    void Read(const Statement& line);
    void Finish();

  private:
    Picture Paint(const Statement& line, const Area& where) const;
    std::string MaterialOf(const Statement& line);
    Area PictureArea(const Statement& line) const;
    Vec PointAt(const Statement& line, const Uv& share) const;
    void AddPart(const Statement& line);
    void AddBack(const Statement& line);

    const std::string style;
    const std::map<std::string, Picture>& photos;
    const DataFolder& data;
    std::string name;
    Model model;
    Area area;  // of the last part
    double z = 0;
};

Picture ModelMaker::Paint(const Statement& line, const Area& where) const {
    const int width = int(line.NumberOf("texels", where.width * kTexelsPerPixel)),
              height = int(line.NumberOf("texels", where.height * kTexelsPerPixel));
    Picture picture(width, height, Texel{ColourOf(line.WordOf("on", "222222"))});
    try {
        if (line.Has("over")) picture.Lay(photos.at(line.WordOf("over")));
        picture.Lay(Draw(style + line.drawing, {0, 0, where.width, where.height}, width, height));
    } catch (const std::exception& problem) {
        line.Fail(problem.what());
    }
    return picture;
}

std::string ModelMaker::MaterialOf(const Statement& line) {
    if (line.Has("plain")) {
        const std::string colour = line.WordOf("plain"), material = (line.Has("twosided") ? "both" : "plain") + colour;
        model.materials[material] = {ColourOf(colour), "", line.Has("twosided")};
        return material;
    }
    if (!line.Has("paint")) line.Fail("neither plain nor paint");
    const std::string material = line.WordOf("paint");
    if (model.materials.emplace(material, Material{kWhite, material + ".tga", false, line.Has("button")}).second)
        data.Write(material + ".tga", Paint(line, PictureArea(line)));
    return material;
}

Area ModelMaker::PictureArea(const Statement& line) const {
    if (!line.Has("across")) return area;
    const size_t first = line.Find("across") + 1;
    return {line.Number(first), area.top, line.Number(first + 1), area.height};
}

Vec ModelMaker::PointAt(const Statement& line, const Uv& share) const {
    const double x = area.left + share.u * area.width, y = area.top + share.v * area.height;
    return line.Has("depth") ? SeenAt(x, y, line.NumberOf("depth", 0)) : Vec{x, -y, z};
}

void ModelMaker::AddPart(const Statement& line) {
    area = AreaOf(line, 2);
    z = kLayer * line.NumberOf("layer", double(model.parts.size() - 1));
    Part part = {line.Word(1), line.WordOf("in", kRoot)};
    if (line.Has("centred")) part.pivot = PointAt(line, {0.5, 0.5});
    if (line.Has("level")) part.pivot.y = -line.NumberOf("level", 0);

    const std::string material = MaterialOf(line);
    if (line.Has("ball")) {
        AddBall(part, material, part.pivot, area.width / 2);
    } else if (line.Has("ring")) {
        constexpr int kCorners = 32;
        AddGrid(part, material, kCorners, 1, [&](int column, int row) {
            return Corner{PointAt(line, OnCircle(column, kCorners, row ? 0.5 : 0.4))};
        });
    } else {
        const Area picture = PictureArea(line);
        std::vector<Corner> outline;
        for (const Uv& share : OutlineOf(line))
            outline.push_back(
                {PointAt(line, share), {(area.left + share.u * area.width - picture.left) / picture.width, share.v}});
        part.AddFan(outline, material);
    }
    model.parts.push_back(std::move(part));
}

// It comes to the front when the part is turned round its middle.
void ModelMaker::AddBack(const Statement& line) {
    std::vector<Corner> outline;
    for (const Uv& share : OutlineOf(line))
        outline.push_back({PointAt(line, {1 - share.u, share.v}) - Vec{0, 0, kLayer / 2}, share});
    model.parts.back().AddFan(outline, MaterialOf(line));
}

void ModelMaker::Read(const Statement& line) {
    if (line.Is("model")) {
        Finish();
        name = line.Word(1);
        model.parts = {{kRoot}};
    } else if (line.Is("picture")) {
        data.Write(line.Word(1) + ".tga", Paint(line, {0, 0, line.Number(2), line.Number(3)}));
    } else if (line.Is("style")) {
        return;
    } else if (model.parts.empty()) {
        line.Fail("outside a model");
    } else if (line.Is("part")) {
        AddPart(line);
    } else if (line.Is("back")) {
        AddBack(line);
    } else if (line.Is("next")) {
        model.parts.push_back({"dummy", kRoot, {line.Number(1), -line.Number(2), 0}});
    } else if (line.Is("stage")) {
        AddStage(model, AreaOf(line, 1), line.Number(5), ColourOf(line.Word(6)), ColourOf(line.Word(7)));
    } else {
        line.Fail("unknown statement");
    }
}

void ModelMaker::Finish() {
    if (!model.parts.empty()) data.Write(name + ".3ds", model);
}

}  // namespace

std::string StyleOf(const std::vector<Statement>& screen) {
    std::string style;
    for (const Statement& line : screen)
        if (line.Is("style")) style += line.drawing;
    return style;
}

void MakeFlatModels(const std::vector<Statement>& screen, const std::map<std::string, Picture>& photos,
                    const DataFolder& data) {
    ModelMaker maker(StyleOf(screen), photos, data);
    for (const Statement& line : screen) maker.Read(line);
    maker.Finish();
}
