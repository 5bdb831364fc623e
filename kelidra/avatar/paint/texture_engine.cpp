#include "kelidra/avatar/paint/texture_engine.h"

#include <algorithm>
#include <cstdlib>

#include "kelidra/engine/files/keyed_section.h"
#include "kelidra/engine/files/message_boxes.h"
#include "kelidra/engine/mesh/materials.h"

namespace kelidra {
namespace {

constexpr long kMostTextures = 98;

constexpr int kAtlasWidth = 256, kAtlasHeight = 512;
constexpr int kHalvedTextures = 7, kHalvedSide = 128;
constexpr int kSmallTextures = 2, kSmallSide = 32;  // side by side in the eighth place

}  // namespace

TextureEngine::~TextureEngine() {
    FreeTextures();
}

void TextureEngine::FreeTextures() {
    for (const Texture& texture : textures) {
        if (texture.previewMaterial >= 0) gMaterialTable.Free(texture.previewMaterial);
    }
    textures.clear();
    faceTexture = -1;
}

bool TextureEngine::ReadTextureList(CDPFile& file) {
    FreeTextures();
    std::vector<std::pair<long, std::string>> lines;
    int faceNumber = 0;
    const bool found = ReadKeyedSection(file, "TEX-LIST", {{"VisageTextureIdx", [&] { faceNumber = file.ReadInt(); }}},
                                        [&](const std::string& key) {
                                            const long number = std::strtol(key.c_str(), nullptr, 10);
                                            if (number >= 1 && number <= kMostTextures)
                                                lines.emplace_back(number, file.ReadString());
                                        });
    textures.resize(lines.size());
    for (const auto& [number, name] : lines) {
        if (number <= Count()) textures[number - 1].name = name;
    }
    std::ranges::for_each(textures, Prepare);
    if (faceNumber >= 1 && faceNumber <= Count()) faceTexture = faceNumber - 1;
    return found;
}

// A texture without a textured material keeps an empty picture, on which nothing is painted.
void TextureEngine::Prepare(Texture& texture) {
    if (texture.name.empty()) return;
    texture.material = gMaterialTable.Find(texture.name);
    const CMaterial* material = gMaterialTable.At(texture.material);
    if (!material || !material->texture) return;
    texture.picture.Create(material->texture->width, material->texture->height, true, 0, 0, 0, 255);

    CMaterial* preview = gMaterialTable.Duplicate(*material);
    if (!preview) return;
    texture.previewMaterial = gMaterialTable.IndexOf(preview);
    preview->values.flags |= kMaterialColourKey | kMaterialTwoSided;
    if (!preview->MakeTextureUnique()) return;
    if (gDriver) gDriver->R3DsetColorKey(preview->texture->handle, kColourKey);
    CopyImageToMaterialTexture(texture.previewMaterial, texture.picture);
}

std::vector<std::string> TextureEngine::Names() const {
    std::vector<std::string> names;
    for (const Texture& texture : textures) names.push_back(texture.name);
    return names;
}

int TextureEngine::IndexOfMaterial(int slot) const {
    const auto found = std::ranges::find(textures, slot, &Texture::material);
    return slot < 0 || found == textures.end() ? -1 : static_cast<int>(found - textures.begin());
}

int TextureEngine::FaceMaterial() const {
    return faceTexture < 0 ? -1 : MaterialOf(faceTexture);
}

void TextureEngine::MarkLayer(const CPatchLayer& layer) {
    for (int i = 0; i < Count(); ++i) textures[i].dirty |= layer.HasPicture(i);
}

void TextureEngine::MarkAll() {
    for (Texture& texture : textures) texture.dirty = true;
}

void TextureEngine::Begin() {
    if (std::exchange(building, true)) ShowWarning({"TextureEngine::Allready in Build mode"});
}

void TextureEngine::Build(const CPatchLayer& layer) {
    if (!building) return ShowWarning({"TextureEngine::Trying to Build when not in build mode"});
    ComposeDirty(layer);
}

void TextureEngine::EndBuild() {
    if (!std::exchange(building, false)) return ShowWarning({"TextureEngine::EndBuild called when not in build mode"});
    for (Texture& texture : textures) {
        if (std::exchange(texture.dirty, false) && !texture.picture.IsEmpty()) {
            CopyImageToMaterialTexture(texture.material, texture.picture);
        }
    }
}

void TextureEngine::ComposeLayerNow(const CPatchLayer& layer) {
    MarkLayer(layer);
    ComposeDirty(layer);
}

void TextureEngine::ComposeDirty(const CPatchLayer& layer) {
    for (int i = 0; i < Count(); ++i) {
        if (!textures[i].dirty || !layer.HasPicture(i) || layer.Compose(textures[i].picture, i)) continue;
        const std::string& path = layer.picturePaths[i];
        if (unreadable.insert(path).second) ShowWarning({"Cannot read the picture", path});
    }
}

MeshPtr TextureEngine::BuildPreviewMesh(const CMesh& mesh, const CPatchLayer& layer) {
    const MeshPtr copy = mesh.CloneCopy();
    std::vector<bool> covered(textures.size());
    CImage picture;
    for (int i = 0; i < Count(); ++i) {
        const Texture& texture = textures[i];
        if (texture.previewMaterial < 0) continue;
        picture.Create(texture.picture.Width(), texture.picture.Height(), true, 255, 0, 255, 255);
        covered[i] = layer.ComposePreview(picture, i);
        if (!covered[i]) continue;
        CopyImageToMaterialTexture(texture.previewMaterial, picture);
        copy->materials.push_back(texture.previewMaterial);
    }
    for (MeshFace& face : copy->faces) {
        const int texture = IndexOfMaterial(face.material);
        if (texture >= 0 && covered[texture]) {
            face.material = textures[texture].previewMaterial;
        } else {
            face.hidden = true;
        }
    }
    return copy;
}

CImage TextureEngine::BuildAtlas() const {
    CImage atlas;
    atlas.Create(kAtlasWidth, kAtlasHeight, true, 0, 0, 0, 255);
    const auto left = [](int place) { return place % 2 * kHalvedSide; };
    const auto top = [](int place) { return place / 2 * kHalvedSide; };
    for (int i = 0; i < std::min(Count(), kHalvedTextures); ++i) {
        CImage halved;
        halved.Create(kHalvedSide, kHalvedSide, true, 0, 0, 0, 255);
        halved.HalveFrom(PictureOf(i));
        atlas.CopyRect(halved, 0, 0, left(i), top(i), kHalvedSide, kHalvedSide);
    }
    for (int i = 0; i < std::min(Count() - kHalvedTextures, kSmallTextures); ++i) {
        atlas.CopyRect(PictureOf(kHalvedTextures + i), 0, 0, left(kHalvedTextures) + i * kSmallSide,
                       top(kHalvedTextures), kSmallSide, kSmallSide);
    }
    return atlas;
}

}  // namespace kelidra
