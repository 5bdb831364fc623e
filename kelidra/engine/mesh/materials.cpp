#include "kelidra/engine/mesh/materials.h"

#include "kelidra/engine/files/file_paths.h"
#include "kelidra/engine/scene/view3d.h"
#include "platform/locale.h"

namespace kelidra {
namespace {

constexpr size_t kLongestName = 63;
constexpr uint32_t kKnownFlags = kMaterialTransparent * 2 - 1;

int copyCount = 0;

}  // namespace

CMaterialTable gMaterialTable;

CMaterial& CMaterial::operator=(const CMaterial& source) {
    name = (source.name + "#" + std::to_string(copyCount++)).substr(0, kLongestName);
    values = source.values;
    texture = source.texture;
    return *this;
}

bool CMaterial::SetTexture(TexturePtr newTexture) {
    if (newTexture == texture) return true;
    texture = std::move(newTexture);
    Set(kMaterialTextured, texture != nullptr);
    return true;
}

bool CMaterial::MakeTextureUnique() {
    if (!Has(kMaterialTextured)) return false;
    if (!texture) return true;
    texture = std::make_shared<CTexture>(*texture);
    if (Has(kMaterialColourKey) && gDriver) gDriver->R3DsetColorKey(texture->handle, kColourKey);
    return true;
}

CMaterialTable::CMaterialTable(int count) : slots(count) {}

int CMaterialTable::FirstFreeSlot() const {
    const auto slot = std::ranges::find_if(slots, [](const auto& material) { return !material; });
    return slot == slots.end() ? -1 : static_cast<int>(slot - slots.begin());
}

int CMaterialTable::AddFrom3DS(std::string_view name, const MaterialValues& values, std::string_view textureName,
                               int sourceIndex) {
    name = name.substr(0, kLongestName);
    if (const int known = Find(name); known >= 0) return known;
    const int slot = FirstFreeSlot();
    if (slot < 0) return -1;

    CMaterial& material = slots[slot].emplace();
    material.name = name;
    material.values = values;
    material.values.sourceIndex = sourceIndex;
    material.values.tint = MaterialValues().tint;
    material.values.flags &= kKnownFlags;
    if (material.Has(kMaterialTextured)) LoadTexture(material, textureName.substr(0, kLongestName));
    return slot;
}

int CMaterialTable::Add(std::string_view name, const MaterialValues& values, std::string_view textureName) {
    return AddFrom3DS(name, values, textureName, FirstFreeSlot());
}

void CMaterialTable::LoadTexture(CMaterial& material, std::string_view textureName) {
    material.texture = CTexture::Find(textureName);
    if (material.texture) return;

    auto texture = std::make_shared<CTexture>(textureName);
    const std::string path = textureFolder + std::string(textureName);
    if (!texture->CreateFromFile(ChangeExtension(path, "PCX")) &&
        !texture->CreateFromFile(ChangeExtension(path, "TGA")))
        return material.Set(kMaterialTextured, false);
    if (material.Has(kMaterialColourKey)) gDriver->R3DsetColorKey(texture->handle, kColourKey);
    material.texture = std::move(texture);
}

CMaterial* CMaterialTable::Allocate() {
    const int slot = FirstFreeSlot();
    if (slot < 0) return nullptr;
    CMaterial& material = slots[slot].emplace();
    material.name = "Unnamed";
    material.values.flags = kMaterialSmooth | kMaterialAllocated;
    return &material;
}

CMaterial* CMaterialTable::Duplicate(const CMaterial& source) {
    CMaterial* material = Allocate();
    if (material) *material = source;
    return material;
}

bool CMaterialTable::Free(int slot) {
    if (!At(slot)) return false;
    slots[slot].reset();
    return true;
}

void CMaterialTable::Clear() {
    for (auto& slot : slots) slot.reset();
}

CMaterial* CMaterialTable::At(int slot) {
    return slot >= 0 && slot < std::ssize(slots) && slots[slot] ? &*slots[slot] : nullptr;
}

int CMaterialTable::Find(std::string_view name) const {
    for (int slot = 0; slot < std::ssize(slots); ++slot)
        if (slots[slot] && host::EqualIgnoringCase(slots[slot]->name, name)) return slot;
    return -1;
}

int CMaterialTable::IndexOf(const CMaterial* material) const {
    for (int slot = 0; slot < std::ssize(slots); ++slot)
        if (slots[slot] && &*slots[slot] == material) return slot;
    return -1;
}

std::string CMaterialTable::Report() const {
    std::string text;
    for (size_t slot = 0; slot < slots.size(); ++slot) {
        text += "Material " + std::to_string(slot);
        if (slots[slot] && slots[slot]->texture) text += ",Tex : " + slots[slot]->texture->name;
        text += slots[slot] ? "\n" : "Unused\n";
        text += "\n\n";
    }
    return text;
}

void CMaterialTable::ResetDrawingState() {
    currentTexture = kNoHandle;
    current.flags = 0;
    ApplyFlags();
}

void CMaterialTable::ApplyFlags() {
    const bool textured = current.flags & kMaterialTextured;
    gDriver->R3DsetBlend(R3D_BLEND_NONE);
    gDriver->R3DsetColorCombine(R3D_COLORCOMBINE_MODULATE);
    gDriver->R3DsetFill(textured ? R3D_FILL_TEXTURED : R3D_FILL_PLAIN);
    gDriver->R3DsetColorSource(textured ? R3D_COLOR_ITERATED : R3D_COLOR_FLAT);
    gDriver->R3DsetTexCombine(textured ? R3D_TEXCOMBINE_MODULATE : R3D_TEXCOMBINE_NONE);
    gDriver->R3DsetOpacity(textured && current.flags & kMaterialColourKey ? R3D_OPACITY_KEYED : R3D_OPACITY_NONE);
    gDriver->R3DsetCulling(current.flags & kMaterialTwoSided ? R3D_CULL_NONE : R3D_CULL_BACK);
}

void CMaterialTable::ApplyMaterial(int slot) {
    static const CMaterial kMissing;
    const CMaterial* found = At(slot);
    const CMaterial& material = found ? *found : kMissing;
    const bool flagsDiffer = material.values.flags != current.flags;
    current = material.values;
    if (flagsDiffer) ApplyFlags();

    const R3DHandle texture = material.texture ? material.texture->handle : kNoHandle;
    if (!material.Has(kMaterialTextured) || texture == currentTexture) return;
    gDriver->R3DbindTexture(texture, 0, 0);
    gDriver->R3DsetTexture(0, texture);
    gDriver->R3DsetOpacity(material.Has(kMaterialColourKey) ? R3D_OPACITY_KEYED : R3D_OPACITY_NONE);
    currentTexture = texture;
}

void CMaterialTable::SetupTriangle(const MeshFace& face, ClipVertex& a, ClipVertex& b, ClipVertex& c) {
    ApplyMaterial(face.material);
    const bool textured = current.flags & kMaterialTextured;
    if (textured) a.uv = face.uv[0], b.uv = face.uv[1], c.uv = face.uv[2];
    a.colour = b.colour = c.colour = textured && !(current.flags & kMaterialSmooth) ? current.tint : current.ambient;
}

void CopyImageToMaterialTexture(int slot, const CImage& image) {
    const CMaterial* material = gMaterialTable.At(slot);
    if (material && material->texture) CopyImageToTexture(*material->texture, image);
}

}  // namespace kelidra
