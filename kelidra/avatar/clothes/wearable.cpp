#include "kelidra/avatar/clothes/wearable.h"

#include "kelidra/engine/files/file_paths.h"
#include "kelidra/engine/mesh/materials.h"

namespace kelidra {
namespace {

constexpr size_t kMostFabrics = 6;
constexpr int kPatternWidth = 256;

bool IsCustomisable(const CMaterial& material) {
    return material.texture && material.name.size() >= 2 && material.name.end()[-2] == '-';
}

void MultiplyByPattern(CImage& picture, const CImage& pattern) {
    if (picture.Width() == kPatternWidth) return picture.Modulate(pattern);
    // Any size but the half would stay black, and take the picture with it.
    if (pattern.Width() != 2 * picture.Width() || pattern.Height() != 2 * picture.Height()) return;
    CImage half = CImage::CImageSized(picture.Width(), picture.Height());
    half.HalveFrom(pattern);
    picture.Modulate(half);
}

}  // namespace

void CWearable::ApplyPattern(const std::string& name) {
    CImage pattern;
    const bool patterned = name != kNoPattern && pattern.LoadFile(name);
    patternName = patterned ? name : kNoPattern;

    fabrics.clear();
    for (int slot : mesh->materials) {
        const CMaterial* material = gMaterialTable.At(slot);
        if (!material || !IsCustomisable(*material) || fabrics.size() == kMostFabrics) continue;
        CImage picture;
        if (!picture.LoadFile(GetFileFolder(path) + ChangeExtension(material->texture->name, "TGA"))) continue;
        if (patterned) MultiplyByPattern(picture, pattern);
        fabrics.push_back({slot, std::move(picture)});
    }
    Upload();
}

void CWearable::SetTint(Rgb8 colour) {
    tint = colour;
    fabrics.empty() ? ApplyPattern(patternName) : Upload();
}

void CWearable::Upload() const {
    for (const Fabric& fabric : fabrics) {
        CImage tinted;
        tinted.CopyFrom(fabric.picture);
        if (tint != kNoTint) tinted.Tint(tint.red, tint.green, tint.blue);
        CopyImageToMaterialTexture(fabric.material, tinted);
    }
}

}  // namespace kelidra
