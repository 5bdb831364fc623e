// Materials of actors and figures with their image maps, and the matrices and points that old figure files name before
// they use them.

#include "platform/files.h"
#include "platform/moved_files.h"
#include "tavex/base/alert_hook.h"
#include "tavex/base/text_lines_and_paths.h"
#include "tavex/base/vectors_and_matrices.h"
#include "tavex/fileformat/blocks.h"
#include "tavex/fileformat/internal_names.h"
#include "tavex/scene/actor/actor.h"
#include "tavex/scene/figure/figure.h"
#include "tavex/scene/geometry/geometry_store.h"
#include "tavex/scene/geometry/image_maps.h"
#include "tavex/scene/geometry/material.h"
#include "tavex/scene/services.h"

namespace {

constexpr int16_t kMissingImageMessage = 17;
constexpr int16_t kMapList = 1029;
constexpr std::string_view kNoMap = "NO_MAP";

// ---- Image maps ----

std::string FolderOf(std::string_view path) {
    return std::string(path.substr(0, path.find_last_of('\\') + 1));
}

// Where the file names it, or beside the scene; empty when it is in neither place.
std::string FindImage(const SceneReader& in, std::string_view path) {
    const std::string place = ProgramFilePath(path);
    return host::FileExists(place.c_str()) ? place : host::FindMovedFile(place, {FolderOf(in.FileName())});
}

// There, or wherever it is now.
std::string PlaceOfImage(SceneReader& in, std::string_view path) {
    const std::string there = FindImage(in, path), place = there.empty() ? ProgramFilePath(path) : there;
    const auto [image, isNew] = in.images.try_emplace(place);
    if (isNew) image->second = gServices.locateImage ? gServices.locateImage(place) : there;
    return image->second;
}

// The place of the map in the registry; 1 for none. One that is missing on this machine stays in the scene.
int ReadMapLine(SceneReader& in, bool isBump, bool warns = true) {
    const std::string path = DisplayNameFromInternal(in.ReadFilePath());
    if (path == kNoMap || path.empty()) return 1;
    int32_t volume = 0, folder = 0;
    in.Read(volume, folder);  // of the machine that wrote the file

    // Many of the pictures that old scenes name have been converted since.
    const bool isConverted = StrEqualNoCase(SetPathExtension(path, "pict"), path) && FindImage(in, path).empty();
    std::string found = PlaceOfImage(in, isConverted ? SetPathExtension(path, "tif") : path);
    const bool isMissing = found.empty();
    if (isMissing) found = ProgramFilePath(path);
    const std::string name = found.substr(found.find_last_of('\\') + 1);
    const int place = isBump ? gImageMaps.AddBumpMap(name, found) : gImageMaps.AddTextureMap(name, found);
    if (isMissing) {
        (isBump ? gImageMaps.BumpMapAt(place) : gImageMaps.TextureMapAt(place))->hasFile = false;
        if (warns) in.NoteMissing(kMissingImageMessage, found);
    }
    return place;
}

void WriteMapLine(SceneWriter& out, std::string_view keyword, const ImageMapRecord* map) {
    if (!map || map->path.empty()) {
        out("\t\t", keyword, " ", kNoMap, "\n");
        return;
    }
    out("\t\t", keyword, " \"");
    out.AddListed(InternalNameFromDisplay(PathForScenes(map->path)), {kMapList});
    out("\"\n \t\t\t\t0 0 \n");
}

// ---- Materials ----

template <MaterialFlag flag>
void ReadFlag(SceneReader& in, MaterialRecord& material) {
    bool on = false;
    if (in.Read(on)) material.flags = on ? material.flags | flag : material.flags & ~uint32_t(flag);
}

template <int32_t MaterialRecord::*index, bool isBump = false>
void ReadMapOf(SceneReader& in, MaterialRecord& material) {
    material.*index = ReadMapLine(in, isBump);
}

constexpr auto kMaterialKeywords = KeywordTable<MaterialRecord>({
    {"KaColor", Store<&MaterialRecord::KaColor>},
    {"KdColor", Store<&MaterialRecord::KdColor>},
    {"KsColor", Store<&MaterialRecord::KsColor>},
    {"TextureColor", Store<&MaterialRecord::TextureColor>},
    {"ReflectionColor", Store<&MaterialRecord::ReflectionColor>},
    {"NsExponent", Store<&MaterialRecord::NsExponent>},
    {"bumpStrength", Store<&MaterialRecord::bumpStrength>},
    {"reflectionStrength", Store<&MaterialRecord::reflectionStrength>},
    {"tMin", Store<&MaterialRecord::tMin>},
    {"tMax", Store<&MaterialRecord::tMax>},
    {"tExpo", Store<&MaterialRecord::tExpo>},
    {"ksIgnoreTexture", ReadFlag<kKsIgnoreTexture>},
    {"reflectThruLights", ReadFlag<kReflectThruLights>},
    {"reflectThruKd", ReadFlag<kReflectThruKd>},
    {"textureMap", ReadMapOf<&MaterialRecord::textureIndex>},
    {"reflectionMap", ReadMapOf<&MaterialRecord::reflectionIndex>},
    {"transparencyMap", ReadMapOf<&MaterialRecord::transparencyIndex>},
    {"bumpMap", ReadMapOf<&MaterialRecord::bumpIndex, true>},
    {"textureIndex", Store<&MaterialRecord::textureIndex>},
    {"bumpIndex", Store<&MaterialRecord::bumpIndex>},
});

// Either of the two records of a name, made when the owner has none.
template <typename Owner>
MaterialRecord* ReadNamedMaterial(SceneReader& in, Owner& owner, bool preset) {
    GeomMaterial entry;
    const std::string given = in.ReadValueLine();
    host::ShortNames& names = in.materialNames.try_emplace(&owner, sizeof entry.name - 1).first->second;
    const std::string& name = names.Of(given.empty() ? "Preview" : given);
    name.copy(entry.name, name.size());
    MaterialRecord *material = nullptr, *presetMaterial = nullptr;
    if (!owner.FindMaterial(name, &material, &presetMaterial)) {
        owner.AddMaterial(&entry);
        owner.FindMaterial(name, &material, &presetMaterial);
    }
    return preset ? presetMaterial : material;
}

// The meshes have brought the materials already, in the order of the parts: they come to stand in the file's.
void MoveToEnd(MaterialRecord** chain, MaterialRecord* material) {
    while (*chain && *chain != material) chain = &(*chain)->next;
    if (!*chain) return;
    *chain = std::exchange(material->next, nullptr);
    while (*chain) chain = &(*chain)->next;
    *chain = material;
}

void WriteMaterialBody(SceneWriter& out, const MaterialRecord& material) {
    out("\t\tKdColor ", material.KdColor, " \n\t\tKaColor ", material.KaColor, " \n");
    out("\t\tKsColor ", material.KsColor, " \n\t\tTextureColor ", material.TextureColor, " \n");
    out("\t\tNsExponent ", material.NsExponent, " \n\t\ttMin ", material.tMin, " \n\t\ttMax ", material.tMax, " \n");
    out("\t\ttExpo ", material.tExpo, " \n\t\tbumpStrength ", material.bumpStrength, " \n");
    out("\t\tksIgnoreTexture ", (material.flags & kKsIgnoreTexture) != 0, " \n");
    out("\t\treflectThruLights ", (material.flags & kReflectThruLights) != 0, " \n");
    out("\t\treflectThruKd ", (material.flags & kReflectThruKd) != 0, " \n");
    WriteMapLine(out, "textureMap", gImageMaps.TextureMapAt(material.textureIndex));
    WriteMapLine(out, "bumpMap", gImageMaps.BumpMapAt(material.bumpIndex));
    WriteMapLine(out, "reflectionMap", gImageMaps.TextureMapAt(material.reflectionIndex));
    WriteMapLine(out, "transparencyMap", gImageMaps.TextureMapAt(material.transparencyIndex));
    out("\t\tReflectionColor ", material.ReflectionColor, " \n");
    out("\t\treflectionStrength ", material.reflectionStrength, " \n");
}

// All but the name.
void CopyMaterialSettings(const MaterialRecord& source, MaterialRecord* destination) {
    MaterialRecord settings = source;
    std::memcpy(settings.name, destination->name, sizeof settings.name);
    CopyMaterial(destination, settings);
}

}  // namespace

template <typename Owner>
static MaterialRecord* ReadMaterial(SceneReader& in, Owner& owner, bool preset) {
    MaterialRecord* material = ReadNamedMaterial(in, owner, preset);
    if (!material) return in.SkipBlock(), nullptr;
    ReadBlock(in, *material, kMaterialKeywords);
    MoveToEnd(preset ? &owner.presetMaterials : &owner.materials, material);
    return material;
}

void ReadMaterialBlock(SceneReader& in, actor& owner, bool preset) {
    ReadMaterial(in, owner, preset);
}

void ReadMaterialBlock(SceneReader& in, figure& owner, bool preset) {
    const MaterialRecord* material = ReadMaterial(in, owner, preset);
    if (!material) return;

    // Figures of these versions had one material for all of them.
    if (gSceneFileVersion < 2 || gSceneFileVersion >= 3) return;
    for (MaterialRecord* other = preset ? owner.presetMaterials : owner.materials; other; other = other->next) {
        CopyMaterialSettings(*material, other);
    }
}

void WriteMaterials(SceneWriter& out, const MaterialRecord* materials, const MaterialRecord* presets) {
    const auto write = [&out](std::string_view keyword, const MaterialRecord* material) {
        for (; material; material = material->next) {
            out("\t", keyword, " ", Name{material->name}, "\n\t\t{\n");
            WriteMaterialBody(out, *material);
            out("\t\t}\n");
        }
    };
    write("material", materials);
    write("presetMaterial", presets);
}

void ReadTextureInfoBlock(SceneReader& in) {
    constexpr auto kKeywords = KeywordTable<SceneReader>({
        {"textureMap", [](SceneReader& in, SceneReader&) { ReadMapLine(in, false, false); }},
        {"bumpMap", [](SceneReader& in, SceneReader&) { ReadMapLine(in, true, false); }},
    });
    ReadBlock(in, in, kKeywords);
}

// ---- Named matrices and points ----

namespace {

void MultiplyBy(Matrix4& matrix, const Matrix4& factor) {
    MatrixMultiply(matrix, factor, matrix);
}

template <int axis>
void ReadRotation(SceneReader& in, Matrix4& matrix) {
    float degrees = 0;
    Matrix4 rotation;
    if (!in.Read(degrees)) return;
    MatrixRotation(axis, DegreesToRadians(degrees), rotation);
    MultiplyBy(matrix, rotation);
}

constexpr auto kMatrixKeywords = KeywordTable<Matrix4>({
    {"scale",
     [](SceneReader& in, Matrix4& matrix) {
         Vector3 factors;
         Matrix4 scale;
         if (!in.Read(factors)) return;
         MatrixScale(factors.x, factors.y, factors.z, scale);
         MultiplyBy(matrix, scale);
     }},
    {"translate",
     [](SceneReader& in, Matrix4& matrix) {
         Vector3 way;
         Matrix4 translation;
         if (!in.Read(way)) return;
         MatrixTranslation(way.x, way.y, way.z, translation);
         MultiplyBy(matrix, translation);
     }},
    {"rotateX", ReadRotation<0>},
    {"rotateY", ReadRotation<1>},
    {"rotateZ", ReadRotation<2>},
    {"raw", [](SceneReader& in, Matrix4& matrix) { in.Read(matrix); }},
    {"identity",
     [](SceneReader& in, Matrix4& matrix) {
         float ignored = 0;
         in.Read(ignored);
         matrix = {};
     }},
});

template <float Vector3::*coordinate, char operation>
void ChangeCoordinate(SceneReader& in, Vector3& vertex) {
    float value = 0;
    if (!in.Read(value)) return;
    if (operation == '=') vertex.*coordinate = value;
    if (operation == '+') vertex.*coordinate += value;
    if (operation == '*') vertex.*coordinate *= value;
}

void TakeMeshVertex(Vector3& vertex, const GeomMesh* mesh, int32_t corner) {
    if (mesh && corner >= 0 && corner < mesh->numbSets) vertex = mesh->verts[mesh->sets[corner]];
}

void ReadBuiltInVertex(SceneReader& in, Vector3& vertex) {
    int32_t id = 0, corner = 0;
    if (!in.Read(id)) return;
    const std::string name(in.Word());
    if (in.Read(corner))
        TakeMeshVertex(vertex, gGeometryCache.Find(name, id, gCurrentResFile.reference, true, false), corner);
}

void ReadFileVertex(SceneReader& in, Vector3& vertex) {
    int32_t volume = 0, folder = 0, corner = 0;
    in.Read(volume, folder);
    const std::string path = ProgramFilePath(in.ReadFilePath());
    if (!in.Read(corner)) return;
    const std::string name = in.ReadValueLine();
    if (gGeometryCache.LoadGeomFile(0, 0, path, false))
        TakeMeshVertex(vertex, gGeometryCache.Find(name, 0, 0, false, false, path), corner);
}

constexpr auto kVertexKeywords = KeywordTable<Vector3>({
    {"x", ChangeCoordinate<&Vector3::x, '='>},
    {"y", ChangeCoordinate<&Vector3::y, '='>},
    {"z", ChangeCoordinate<&Vector3::z, '='>},
    {"xyz", [](SceneReader& in, Vector3& vertex) { in.Read(vertex); }},
    {"geomHandlerVert", ReadBuiltInVertex},
    {"geomVertFromFile", ReadFileVertex},
    {"xAdd", ChangeCoordinate<&Vector3::x, '+'>},
    {"yAdd", ChangeCoordinate<&Vector3::y, '+'>},
    {"zAdd", ChangeCoordinate<&Vector3::z, '+'>},
    {"xMult", ChangeCoordinate<&Vector3::x, '*'>},
    {"yMult", ChangeCoordinate<&Vector3::y, '*'>},
    {"zMult", ChangeCoordinate<&Vector3::z, '*'>},
});

}  // namespace

void ReadMatrixBlock(SceneReader& in) {
    const std::string name = in.ReadValueLine();
    Matrix4& matrix = in.matrices[name.empty() ? "matrixWithNoName" : name];
    matrix = {};
    ReadBlock(in, matrix, kMatrixKeywords);
}

void ReadVertexBlock(SceneReader& in) {
    const std::string name = in.ReadValueLine();
    ReadBlock(in, in.vertices[name.empty() ? "vertexWithNoName" : name], kVertexKeywords);
}
