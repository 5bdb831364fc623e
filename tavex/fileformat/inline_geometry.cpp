// Meshes that were made or changed in the program are kept in the scene file itself, in the manner of an OBJ file.

#include "platform/trimmed.h"
#include "tavex/base/alert_hook.h"
#include "tavex/fileformat/blocks.h"
#include "tavex/scene/geometry/mesh.h"
#include "tavex/scene/geometry/mesh_editing.h"
#include "tavex/scene/geometry/obj_reader.h"

namespace {

constexpr int16_t kBadTextureMessage = 62;

// Whether a corner such as "3/1" names a texture vertex 0, or any where there are none.
bool HasBadTextureIndex(std::string_view text, bool hasTextureVertices) {
    const auto isDigit = [&](size_t at) { return at < text.size() && text[at] >= '0' && text[at] <= '9'; };
    for (size_t slash = text.find('/'); slash != text.npos; slash = text.find('/', slash + 1)) {
        if (!isDigit(slash + 1) || (hasTextureVertices && (text[slash + 1] != '0' || isDigit(slash + 2)))) continue;
        size_t start = slash;
        while (start > 0 && isDigit(start - 1)) --start;
        if (start < slash && start > 0 && (text[start - 1] == ' ' || text[start - 1] == '\t')) return true;
    }
    return false;
}

}  // namespace

GeomMesh* ReadInlineGeometry(SceneReader& in) {
    int firstLine = 0;
    std::string_view text = in.BlockText(&firstLine);
    text = text.substr(0, text.find_last_not_of(" \t") + 1);  // whole lines only
    std::string problem;
    GeomMesh* mesh = text.empty() ? nullptr : ReadObjText(text, firstLine, &problem);
    if (!problem.empty()) in.Note(problem);
    if (!mesh) return nullptr;
    if (HasBadTextureIndex(text, mesh->texture)) in.Warn(MessageText(kBadTextureMessage));
    if (mesh->numbMaterials == 0) GeomAddPreviewMaterial(mesh);
    GeomValidateElements(mesh);
    return mesh;
}

void WriteInlineGeometry(SceneWriter& out, const GeomMesh& mesh) {
    const GeomTexture* texture = mesh.texture && mesh.texture->numbTVerts > 0 ? mesh.texture : nullptr;
    out("\t\tnumbVerts    ", mesh.numbVerts, "\n");
    out("\t\tnumbTVerts    ", texture ? texture->numbTVerts : 0, "\n");
    out("\t\tnumbTSets     ", texture ? texture->numbTSets : 0, "\n");
    out("\t\tnumbElems   ", mesh.numbElems, "\n\t\tnumbSets    ", mesh.numbSets, "\n");
    for (const Vector3& vertex : mesh.Vertices())
        out("\t\tv ", SixPlaces{vertex.x}, " ", SixPlaces{vertex.y}, " ", SixPlaces{vertex.z}, "\n");
    if (texture) {
        for (const GeomTexVertex& point : std::span(texture->tverts, size_t(texture->numbTVerts)))
            out("\t\tvt ", SixPlaces{point.u}, " ", SixPlaces{point.v}, "\n");
    }

    int material = -1;
    std::vector<uint32_t> groups(size_t(mesh.GroupWords()));
    for (int i = 0; i < mesh.numbElems; ++i) {
        const GeomElement& element = mesh.elems[i];
        if (element.material != material && element.material < mesh.numbMaterials) {
            material = element.material;
            out("\t\tusemtl ", host::Trimmed(mesh.materials[material].name), "\n");
        }
        if (element.IsHidden()) continue;
        if (!std::ranges::equal(mesh.Groups(i), groups)) {
            groups.assign(mesh.Groups(i).begin(), mesh.Groups(i).end());
            out("\t\tg");
            for (int slot = 0; slot < mesh.groupCapacity; ++slot)
                if (mesh.groupNames[slot].text[0] && mesh.IsInGroup(i, slot)) out("\t\t", mesh.groupNames[slot].text);
            out("\n");
        }

        out(element.kind == kLineElement ? "\t\tl" : element.kind == kPointElement ? "\t\tp" : "\t\tf");
        const std::span<int32_t> corners = mesh.Corners(element), texCorners = mesh.TexCorners(i);
        for (size_t corner = 0; corner < corners.size(); ++corner) {
            out(" ", corners[corner] + 1);
            if (texture && corner < texCorners.size()) out("/", texCorners[corner] + 1);
        }
        out("\n");
    }
}
