#include "tools/mkavatars/wardrobe/collection.h"

#include <set>

#include "tools/mkavatars/kit/jobs.h"
#include "tools/mkcontent/text.h"

namespace {

constexpr char kStart[] = "start";

std::vector<Block> BlocksFor(const std::vector<Statement>& table, const std::string& body) {
    std::vector<Block> blocks;
    const auto applies = [&](const Statement& line) { return line.WordOf("for", body) == body; };
    for (const Statement& line : table) {
        if (line.Is("style") || line.Is("package") || line.Is("outfit") || line.Is("page")) {
            blocks.push_back({line});
        } else if (blocks.empty()) {
            line.Fail("belongs to nothing");
        } else if (applies(line)) {
            blocks.back().lines.push_back(line);
        }
    }
    std::erase_if(blocks, [&](const Block& block) { return !applies(block.heading); });
    return blocks;
}

void PutOn(Sitter& sitter, const Package& package, const Colour& tint, const Picture& pattern) {
    const auto coloured = [&](Picture picture) {
        picture.Multiply(pattern);
        picture.Multiply(tint);
        return picture;
    };
    for (const auto& [texture, picture] : package.layer)
        sitter.textures.try_emplace(texture, kTextureSize, kTextureSize).first->second.Lay(coloured(picture));
    for (const auto& [material, picture] : package.textures)
        sitter.textures[material] = IsTinted(material) ? coloured(picture) : picture;

    std::set<std::string> replaced;
    for (const Patch& patch : package.item[kFine]) replaced.insert(patch.member);
    std::erase_if(sitter.surface, [&](const Patch& patch) { return replaced.contains(patch.member); });
    std::ranges::copy(package.item[kFine], std::back_inserter(sitter.surface));
}

}  // namespace

Collection::Collection(const std::vector<Statement>& table, const Figure& figure, const std::vector<Slider>& sliders,
                       const Patterns& patterns)
    : figure(figure), sliders(sliders), patterns(patterns), blocks(BlocksFor(table, figure.name)) {
    std::string style;
    for (const Block* block : BlocksOf("style")) style += block->heading.drawing;
    const std::vector<const Block*> orders = BlocksOf("package");
    packages.resize(orders.size());
    InParallel(orders.size(),
               [&](size_t i) { packages[i] = MakePackage(orders[i]->heading, orders[i]->lines, figure, style); });
}

std::vector<const Block*> Collection::BlocksOf(std::string_view keyword) const {
    std::vector<const Block*> found;
    for (const Block& block : blocks)
        if (block.heading.Is(keyword)) found.push_back(&block);
    return found;
}

const Package& Collection::PackageOf(const Statement& wearing) const {
    const auto package = std::ranges::find(packages, wearing.Word(1), &Package::file);
    if (package == packages.end()) wearing.Fail(figure.name + " has no package " + wearing.Word(1));
    return *package;
}

Outfit Collection::OutfitOf(const std::vector<std::string>& names) const {
    Outfit outfit;
    for (const Block* block : BlocksOf("outfit"))
        if (const std::string& name = block->heading.Word(1); name == kStart || std::ranges::count(names, name))
            std::ranges::copy(block->lines, std::back_inserter(outfit));
    return outfit;
}

std::vector<std::pair<const Slider*, double>> Collection::WeightsOf(const Outfit& outfit) const {
    std::vector<std::pair<const Slider*, double>> weights;
    for (const Slider& slider : sliders) {
        double weight = 0.5;
        for (const Statement& line : outfit)
            if (line.Is("build")) weight += line.NumberOf(slider.name, 0);
        weights.emplace_back(&slider, std::clamp(weight, 0.0, 1.0));
    }
    return weights;
}

Sitter Collection::Dressed(const Outfit& outfit) const {
    std::map<double, const Statement*> byLevel;
    for (const Statement& line : outfit)
        if (line.Is("wear")) byLevel[PackageOf(line).level] = &line;
    Sitter sitter = {figure.skin[kFine], {}, WeightsOf(outfit)};
    const Picture plain;
    for (const auto& [level, line] : byLevel)
        PutOn(sitter, PackageOf(*line), ColourOf(line->Word(2)),
              line->Has("pattern") ? patterns.at(line->WordOf("pattern")) : plain);
    return sitter;
}

// Every package is given a colour: the editor loads one again only when it has been changed.
std::string Collection::LinesOf(const Outfit& outfit) const {
    std::string text;
    for (const Statement& line : outfit) {
        if (!line.Is("wear")) continue;
        const Colour colour = ColourOf(line.Word(2)) * 255;
        text += Format("SAP,%s\\%s.SAP\nColor,%.0f,%.0f,%.0f\n", figure.name.c_str(), PackageOf(line).file.c_str(),
                       colour.x, colour.y, colour.z);
        if (line.Has("pattern")) text += "Patch,Banks\\" + line.WordOf("pattern") + ".tga\n";
    }
    if (std::ranges::none_of(outfit, [](const Statement& line) { return line.Is("build"); })) return text;
    text += "[Michus]\n";
    for (const auto& [slider, weight] : WeightsOf(outfit))
        if (slider->package == sliders[0].package)
            text += Format("%s,%s,%.2f\n", slider->menu.c_str(), slider->name.c_str(), weight);
    return text;
}

void Collection::Write(const std::string& gestureList, const DataFolder& data) const {
    const std::string folder = figure.name + "\\";
    InParallel(packages.size(), [&](size_t i) { WritePackage(packages[i], folder, data); });
    for (const Block* block : BlocksOf("outfit")) {
        const std::string& name = block->heading.Word(1);
        if (name == kStart) {
            data.WriteText(folder + name + ".SAV", kSaveFileHeading + ("SetColl," + figure.name) +
                                                       "\nSAP,Body\\shape.SAP\nSAP,Body\\head.SAP\n" +
                                                       LinesOf(block->lines) + gestureList);
        } else if (block->heading.Has("saved")) {
            data.WriteText(folder + name + ".SAV", kSaveFileHeading + ("NoClear\n" + LinesOf(block->lines)));
        }
    }
}
