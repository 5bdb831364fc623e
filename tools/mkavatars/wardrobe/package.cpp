#include "tools/mkavatars/wardrobe/package.h"

#include <set>

#include "tools/mkavatars/figure/members.h"
#include "tools/mkavatars/figure/shading.h"
#include "tools/mkavatars/kit/drawing.h"
#include "tools/mkavatars/wardrobe/cloth.h"
#include "tools/mkavatars/wardrobe/headwear.h"
#include "tools/mkcontent/text.h"

namespace {

class Tailor {
  public:
    Tailor(const Statement& heading, const Figure& figure, const std::string& style);

    void Add(const Statement& piece);
    Package package;

  private:
    void AddToItem(const std::array<Surface, kDetails>& surface);
    void AddToLayer(const std::string& texture, const Picture& picture);
    void Add(const Headwear& headwear);
    void Sew(const Statement& piece, std::array<Surface, kDetails> cloth);
    void DropHiddenSkin(const Cut& cut);
    void SlimThighs(double hem);
    void Paint(const Statement& piece);
    void PaintFace(const Statement& piece);

    const Figure& figure;
    const std::string& style;
    std::vector<std::string> members;
};

Tailor::Tailor(const Statement& heading, const Figure& figure, const std::string& style)
    : package{heading.Word(1), heading.Word(2), heading.Number(3),
              char(std::tolower(figure.name[0])) + heading.Word(1)},
      figure(figure),
      style(style),
      members(MembersOfRegion(heading.WordOf("replaces"))) {
    for (const Detail detail : {kFine, kCoarse})
        std::ranges::copy_if(figure.skin[detail], std::back_inserter(package.item[detail]),
                             [&](const Patch& patch) { return std::ranges::count(members, patch.member); });
}

void Tailor::AddToItem(const std::array<Surface, kDetails>& surface) {
    for (const Detail detail : {kFine, kCoarse})
        std::ranges::copy(surface[detail], std::back_inserter(package.item[detail]));
}

void Tailor::AddToLayer(const std::string& texture, const Picture& picture) {
    if (std::ranges::none_of(picture.texels, [](const Texel& texel) { return texel.alpha > 0; })) return;
    package.layer.try_emplace(texture, kTextureSize, kTextureSize, Texel{{}, 0}).first->second.Lay(picture);
}

void Tailor::Add(const Headwear& headwear) {
    AddToItem(headwear.surface);
    (package.textures[headwear.surface[kFine][0].material] = headwear.texture).MakeOpaque();
}

// A piece of a fixed colour gets one small texture, so that it hardly counts in the export.
void Tailor::Sew(const Statement& piece, std::array<Surface, kDetails> cloth) {
    constexpr int kSmallTexture = 64;
    const bool isFixed = piece.Has("fixed");
    std::set<std::string> materials;
    for (Surface& surface : cloth) {
        for (Patch& patch : surface) {
            patch.material = package.itemName + (isFixed                    ? "0"
                                                 : patch.material == "back" ? "-2"
                                                 : patch.material == "arms" ? "-3"
                                                                            : "-1");
            materials.insert(patch.material);
        }
    }
    const ClothPainter painter(piece, style);
    for (const std::string& material : materials) {
        Picture& texture = package.textures[material];
        texture = Bake(
            cloth[kFine], material, [&](const Spot& spot) { return Texel{painter(spot).colour}; },
            isFixed ? kSmallTexture : kTextureSize);
        texture.MakeOpaque();
        if (isFixed) texture.Multiply(ColourOf(piece.WordOf("fixed")));
        if (piece.Is("skirt")) PaintLining(texture);
    }
    AddToItem(cloth);
}

void Tailor::DropHiddenSkin(const Cut& cut) {
    constexpr double kOverlap = 0.3;
    for (Surface& surface : package.item)
        std::erase_if(surface, [&](const Patch& patch) {
            return std::ranges::count(kSkinTextures, patch.material) &&
                   std::ranges::all_of(patch.spots, [&](const Spot& spot) { return cut.Cover(spot.home) > kOverlap; });
        });
}

// Or they would come through a skirt when they swing.
void Tailor::SlimThighs(double hem) {
    for (Surface& surface : package.item) {
        for (Patch& patch : surface) {
            for (Spot& spot : patch.spots) {
                const double hidden = Smooth(hem + 2, hem + 16, spot.home.y) * Smooth(104, 94, spot.home.y);
                spot.point = Times(spot.point, Mix(Vec{1, 1, 1}, Vec{0.8, 1, 0.55}, hidden));
            }
        }
    }
}

void Tailor::Paint(const Statement& piece) {
    const Cut cut(piece);
    const ClothPainter painter(piece, style);
    for (const char* texture : {"front", "back", "arms", "legs", "feet"})
        AddToLayer(texture, Bake(figure.skin[kFine], texture, [&](const Spot& spot) {
                       return cut.Cover(spot.home) > -0.3 ? painter(spot) : Texel{{}, 0};
                   }));
}

// The drawing is the face's texture. Beards go on round the jaw, and fade behind that texture: few of its texels cover
// the sides, where their edge would be frayed.
void Tailor::PaintFace(const Statement& piece) {
    const Picture drawing =
        Draw(style + piece.drawing, {-kTextureSize / 2, 0, kTextureSize, kTextureSize}, kTextureSize, kTextureSize);
    if (!piece.Has("wraps")) return AddToLayer("face", drawing);
    for (const char* texture : {"face", "head"}) {
        AddToLayer(texture, Bake(figure.skin[kFine], texture, [&](const Spot& spot) {
                       const auto texel = [](double place) { return std::clamp(int(place), 0, kTextureSize - 1); };
                       const Texel& seen =
                           drawing.At(texel(kTextureSize / 2 + 10 * spot.point.x), texel(10 * (185 - spot.point.y)));
                       const double slant = Mix(0.45, 0.1, Smooth(3, 6, std::abs(spot.point.x)));  // most at the chin
                       const double jaw = Smooth(1, 3, spot.point.z - slant * std::max(0.0, 168 - spot.point.y));
                       return Texel{seen.colour * LightOn(spot.point, spot.normal), seen.alpha * jaw};
                   }));
    }
}

void Tailor::Add(const Statement& piece) {
    const std::string tinted = package.itemName + "-1";
    if (piece.Is("skin")) {
        for (const std::string& texture : kSkinTextures)
            (package.layer[texture] = SkinTexture(figure, texture)).MakeOpaque();
    } else if (piece.Is("paint")) {
        Paint(piece);
    } else if (piece.Is("face")) {
        PaintFace(piece);
    } else if (piece.Is("cloth")) {
        DropHiddenSkin(Cut(piece));
        Sew(piece, ClothOf(piece, figure, members));
    } else if (piece.Is("skirt")) {
        SlimThighs(piece.NumberOf("low", 0));
        Sew(piece, {SkirtOf(piece, figure, kFine), SkirtOf(piece, figure, kCoarse)});
    } else if (piece.Is("hair")) {
        Add(MakeHair(piece, figure, tinted));
    } else if (piece.Is("hat")) {
        Add(MakeHat(piece, figure, tinted));
    } else if (piece.Is("glasses")) {
        Add(MakeFrame(piece, tinted));
        if (piece.Has("lenses")) Add(MakeLenses(piece, package.itemName + "0"));
        AddToItem({MakeGrip(piece), {}});
    } else {
        piece.Fail("unknown kind of piece");
    }
}

}  // namespace

Package MakePackage(const Statement& heading, std::span<const Statement> pieces, const Figure& figure,
                    const std::string& style) {
    Tailor tailor(heading, figure, style);
    for (const Statement& piece : pieces) tailor.Add(piece);
    if (!tailor.package.layer.empty() && !tailor.package.item[kFine].empty())
        heading.Fail("the editor saves an item or a layer, not both");
    return std::move(tailor.package);
}

void WritePackage(const Package& package, const std::string& folder, const DataFolder& data) {
    const std::string& name = package.itemName;
    std::string text = Format("[TYPE]\nFULLSAP\n[GENERAL]\nName,%s\nLevel,%g\n", package.title.c_str(), package.level);
    if (package.layer.empty()) {
        text += "[BANK]\n" + name + "\nAVATAR," + name + "low\n";
        data.Write(folder + name + ".3ds", ItemOf(package.item[kFine]));
        data.Write(folder + name + "low.3ds", ItemOf(package.item[kCoarse]));
        for (const auto& [material, texture] : package.textures) data.Write(folder + material + ".tga", texture);
    } else {
        text += "[QXJ]\n";
        for (size_t i = 0; i < std::size(kSkinTextures); ++i) {
            if (!package.layer.contains(kSkinTextures[i])) continue;
            const std::string picture = Format("%s_%zu.tga", name.c_str(), i + 1);
            text += Format("%zu,%s\n", i + 1, picture.c_str());
            data.Write(folder + picture, package.layer.at(kSkinTextures[i]));
        }
    }
    data.WriteText(folder + package.file + ".SAP", text);
}
