#include "kelidra/avatar/export/export_atlas.h"

#include "kelidra/engine/mesh/materials.h"

namespace kelidra {
namespace {

constexpr size_t kMostMaterials = 32;

float PlacedSize(int size) {
    return static_cast<float>(size == 256 ? 128 : size);
}

std::vector<CAtlasEntry> EntriesOf(const CMesh& mesh) {
    std::vector<int> slots;
    for (const MeshFace& face : mesh.faces)
        if (slots.size() < kMostMaterials && !std::ranges::count(slots, face.material)) slots.push_back(face.material);

    std::vector<CAtlasEntry> entries;
    for (const int slot : slots) {
        const CMaterial* material = gMaterialTable.At(slot);
        if (!material || !material->texture || std::ranges::count(entries, material->name, &CAtlasEntry::name))
            continue;
        const int width = material->texture->width, height = material->texture->height;
        entries.push_back({material->name, slot, float(width), float(height), PlacedSize(width), PlacedSize(height)});
    }
    for (auto first = entries.begin(); first != entries.end(); ++first) {
        for (auto later = first + 1; later != entries.end(); ++later)
            if (later->width > first->width && later->height > first->height) std::swap(*first, *later);
    }
    return entries;
}

bool Overlap(const CAtlasEntry& a, const CAtlasEntry& b) {
    return a.x < b.x + b.placedWidth && b.x < a.x + a.placedWidth && a.y < b.y + b.placedHeight &&
           b.y < a.y + a.placedHeight;
}

// The first free place, column by column. It can only be at the border or beside what has been placed.
bool Place(CAtlasEntry& entry, const std::vector<CAtlasEntry>& placed, float width, float height) {
    std::vector<float> columns{0}, rows{0};
    for (const CAtlasEntry& other : placed) {
        columns.push_back(other.x + other.placedWidth);
        rows.push_back(other.y + other.placedHeight);
    }
    std::ranges::sort(columns);
    std::ranges::sort(rows);
    for (const float x : columns) {
        for (const float y : rows) {
            entry.x = x, entry.y = y;
            const bool inside = x + entry.placedWidth <= width && y + entry.placedHeight <= height;
            if (inside && std::ranges::none_of(placed, [&](const CAtlasEntry& other) { return Overlap(entry, other); }))
                return true;
        }
    }
    return false;
}

}  // namespace

bool CExportAtlas::Build(const CMesh& mesh, int atlasWidth, int atlasHeight) {
    const auto width = static_cast<float>(atlasWidth), height = static_cast<float>(atlasHeight);
    std::vector<CAtlasEntry> wanted = EntriesOf(mesh);
    entries.clear();
    for (CAtlasEntry& entry : wanted) {
        if (!Place(entry, entries, width, height)) continue;
        entry.uOffset = entry.x / width, entry.uScale = entry.placedWidth / width;
        entry.vOffset = entry.y / height, entry.vScale = entry.placedHeight / height;
        entries.push_back(entry);
    }
    return entries.size() == wanted.size();
}

void CExportAtlas::RemapTexCoords(CMesh& mesh) const {
    if (entries.empty()) return;
    // Half a pixel off the border: on it, the colours of the neighbour shine through.
    const auto inside = [](float place, float pixels) { return std::clamp(place, 0.5f / pixels, 1 - 0.5f / pixels); };
    for (MeshFace& face : mesh.faces) {
        const auto found = std::ranges::find(entries, face.material, &CAtlasEntry::material);
        const CAtlasEntry& entry = found == entries.end() ? entries.front() : *found;
        for (TexCoord& uv : face.uv)
            uv = {inside(uv.u, entry.placedWidth) * entry.uScale + entry.uOffset,
                  1 - (inside(uv.v, entry.placedHeight) * entry.vScale + entry.vOffset)};
    }
}

}  // namespace kelidra
