#include "plugins/kit/sound_numbers.h"

#include <algorithm>

#include "plugins/kit/suite_acquisition.h"

namespace {

constexpr struct {
    bool operator()(const Vector3& v) const { return std::isfinite(v.x) && std::isfinite(v.y) && std::isfinite(v.z); }
    bool operator()(const GeomTexVertex& place) const { return std::isfinite(place.u) && std::isfinite(place.v); }
} IsSound;

template <typename Item>
bool AreSound(int32_t (*get)(int32_t, Item*), int32_t count) {
    for (int32_t i = 0; i < count; ++i)
        if (Item item; !get(i, &item) && !IsSound(item)) return false;
    return true;
}

}  // namespace

int32_t BeginSoundExport(ExportHeader* header, std::string_view fileName) {
    const int32_t result = gSuite3D->BeginExport(header);
    if (result) return result == kPlugInCannot ? TellNothingToWrite(fileName) : result;
    MeshCountsRecord counts;
    gSuite3D->GetMeshCounts(0, &counts);
    if (AreSound(gSuite3D->GetCoord, counts.coordinates) && AreSound(gSuite3D->GetVertexNormal, counts.normals) &&
        AreSound(gSuite3D->GetTextureCoord, counts.textureCoordinates))
        return kPlugInDone;
    gSuite3D->EndExport();
    return TellOfUnsoundNumbers();
}

bool HasSoundNumbers(const GeomMesh& mesh, const Vector3* vertexNormals) {
    return std::ranges::all_of(mesh.Vertices(), IsSound) &&
           (!vertexNormals || std::all_of(vertexNormals, vertexNormals + mesh.numbVerts, IsSound)) &&
           (!mesh.texture ||
            std::all_of(mesh.texture->tverts, mesh.texture->tverts + mesh.texture->numbTVerts, IsSound));
}

int32_t TellOfUnsoundNumbers() {
    gSuite3D->ShowImportMessage(
        "The scene cannot be written: a part of it lies farther out than numbers can tell. Look for a dial with an "
        "extreme value.");
    return kPlugInCancelled;
}

int32_t TellNothingToWrite(std::string_view fileName) {
    const std::string text =
        "\"" + std::string(fileName) + "\" has not been written: nothing that was chosen has faces.";
    gSuite3D->ShowImportMessage(text.c_str());
    return kPlugInCancelled;
}
