#include "tavex/interchange/obj_writer.h"

#include <cstdio>

namespace {

template <typename... Values>
void Add(std::string& text, const char* format, Values... values) {
    char line[128];
    text.append(line, size_t(std::snprintf(line, sizeof line, format, values...)));
}

void AddGroups(std::string& text, const GeomMesh& mesh, int element) {
    text += 'g';
    for (int slot = 0; slot < mesh.groupCapacity; ++slot) {
        const char* name = mesh.groupNames[slot].text;
        if (*name && mesh.IsInGroup(element, slot)) text.append(" ").append(name);
    }
    text += '\n';
}

void AddElement(std::string& text, const GeomMesh& mesh, int index) {
    const GeomElement& element = mesh.elems[index];
    text += element.kind == kLineElement ? 'l' : element.kind == kPointElement ? 'p' : 'f';
    const std::span<const int32_t> corners = mesh.Corners(element), texture = mesh.TexCorners(index);
    for (size_t i = 0; i < corners.size(); ++i) {
        Add(text, " %d", corners[i] + 1);
        if (i < texture.size()) Add(text, "/%d", texture[i] + 1);
    }
    text += '\n';
}

}  // namespace

std::string InOneWord(std::string name) {
    std::ranges::replace(name, ' ', '_');
    return name;
}

std::string WriteObjText(const GeomMesh& mesh) {
    const GeomTexture* texture = mesh.texture && mesh.texture->numbTVerts ? mesh.texture : nullptr;
    int groups = 0;
    for (int slot = 0; slot < mesh.groupCapacity; ++slot) groups += mesh.groupNames[slot].text[0] != 0;

    std::string text;
    Add(text, "#\t\tnumbVerts    %d\n", mesh.numbVerts);
    Add(text, "#\t\tnumbTVerts    %d\n", texture ? texture->numbTVerts : 0);
    Add(text, "#\t\tnumbTSets     %d\n", texture ? texture->numbTSets : 0);
    Add(text, "#\t\tnumbElems   %d\n#\t\tnumbSets    %d\n", mesh.numbElems, groups);
    for (const Vector3& place : std::span(mesh.verts, size_t(mesh.numbVerts)))
        Add(text, "v %f %f %f\n", place.x, place.y, place.z);
    for (int i = 0; texture && i < texture->numbTVerts; ++i)
        Add(text, "vt %f %f\n", texture->tverts[i].u, texture->tverts[i].v);

    int material = -1;
    std::vector<uint32_t> groupsBefore(size_t(mesh.GroupWords()));
    for (int i = 0; i < mesh.numbElems; ++i) {
        const GeomElement& element = mesh.elems[i];
        if (element.material != material && element.material < mesh.numbMaterials)
            text.append("usemtl ").append(InOneWord(mesh.materials[element.material].name)).append("\n");
        material = element.material;
        if (element.IsHidden()) continue;
        if (const std::span<const uint32_t> words = mesh.Groups(i); !std::ranges::equal(words, groupsBefore)) {
            groupsBefore.assign(words.begin(), words.end());
            AddGroups(text, mesh, i);
        }
        AddElement(text, mesh, i);
    }
    return text;
}
