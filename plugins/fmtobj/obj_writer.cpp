#include "plugins/fmtobj/obj_writer.h"

#include <algorithm>

#include "platform/files.h"
#include "platform/host_names.h"
#include "plugins/fmtobj/texts.h"
#include "plugins/kit/file_path.h"
#include "plugins/kit/sound_numbers.h"
#include "plugins/kit/suite_acquisition.h"
#include "plugins/kit/text_file.h"
#include "plugins/kit/text_writing.h"

namespace {

constexpr const char* kKeywords[] = {"fo", "l", "f", "p"};  // by the kind of an element

// Many readers take one word for the name of a group or a material.
std::string InOneWord(std::string name) {
    std::ranges::replace(name, ' ', '_');
    return name;
}

// "walk_1" of the first frame is "walk" for all of them.
std::string NameOfFrames(std::string_view name) {
    return std::string(name.substr(0, name.rfind('_')));
}

// "lHand:2" is a part of the second figure; what has no number stands for itself.
std::string_view OwnerOf(std::string_view internalName) {
    const size_t colon = internalName.rfind(':');
    return colon == internalName.npos ? internalName : internalName.substr(colon);
}

bool IsOutOfRange(const GeomMesh& mesh, const GeomElement& element) {
    return element.first < 0 || element.count < 0 || int64_t(element.first) + element.count > mesh.numbSets;
}

}  // namespace

int32_t CObjWriter::Enumerate(const char* internalName, const char* displayName, GeomMesh* mesh,
                              const Vector3* vertexNormals, const Vector3*) {
    if (!(mesh->flags & kMeshMarked)) return 0;
    hasSoundNumbers = hasSoundNumbers && HasSoundNumbers(*mesh, vertexNormals);
    const bool isFirst = text.empty();
    AppendLine(text, "#  ----------------------------------------------------------");
    AppendLine(text, "#  InternalName: ", internalName);
    AppendLine(text, "#  ExternalName: ", displayName);
    AppendLine(text, "#  Num verts:  ", mesh->numbVerts);
    AppendLine(text, "#  Num sets:   ", mesh->numbSets);
    AppendLine(text, "#  Num elems:  ", mesh->numbElems);
    const GeomTexture* texture = mesh->texture;
    if (texture) {
        AppendLine(text, "#  Num tverts: ", texture->numbTVerts);
        AppendLine(text, "#  Num tsets:  ", texture->numbTSets);
        AppendLine(text, "#  Num tElems: ", texture->numbTElems);
    } else {
        AppendLine(text, "#  No Texture");
    }
    if (isFirst) AppendLine(text, "\nmtllib\t", std::string_view(library).substr(PathFolder(library).size()));

    for (const Vector3& v : mesh->Vertices()) AppendLine(text, "v ", v.x, " ", v.y, " ", v.z);
    for (int i = 0; texture && i < texture->numbTVerts; ++i)
        AppendLine(text, "vt ", texture->tverts[i].u, " ", texture->tverts[i].v);
    for (int i = 0; vertexNormals && i < mesh->numbVerts; ++i)
        AppendLine(text, "vn ", vertexNormals[i].x, " ", vertexNormals[i].y, " ", vertexNormals[i].z);

    object = InOneWord(displayName);
    owner = OwnerOf(internalName);
    AppendLine(text, "g ", NameOfGroup(object));
    WriteElements(*mesh, WriteMtl(*mesh), vertexNormals);
    vertexBase += mesh->numbVerts;
    if (texture) textureBase += texture->numbTVerts;
    return 0;
}

void CObjWriter::WriteElements(const GeomMesh& mesh, const Names& materials, bool hasNormals) {
    int material = -1;
    std::vector<uint32_t> groups(size_t(mesh.GroupWords()));
    for (int i = 0; i < mesh.numbElems; ++i) {
        const GeomElement& element = mesh.elems[i];
        if (element.IsHidden() || IsOutOfRange(mesh, element)) continue;
        if (const auto own = mesh.Groups(i); !std::ranges::equal(own, groups)) {
            groups.assign(own.begin(), own.end());
            WriteGroups(mesh, i);
        }
        if (element.material != material && element.material < mesh.numbMaterials) {
            material = element.material;
            AppendLine(text, "usemtl ", materials[size_t(material)]);
        }
        if (element.kind >= std::size(kKeywords)) continue;
        Append(text, kKeywords[element.kind]);
        const auto corners = mesh.Corners(element), textureCorners = mesh.TexCorners(i);
        for (size_t corner = 0; corner < corners.size(); ++corner) {
            const int32_t vertex = corners[corner] + vertexBase + 1;
            const bool hasTexture = corner < textureCorners.size();
            Append(text, " ");
            Append(text, vertex);
            if (hasTexture) {
                Append(text, "/");
                Append(text, textureCorners[corner] + textureBase + 1);
            }
            if (hasNormals) {
                Append(text, hasTexture ? "/" : "//");
                Append(text, vertex);
            }
        }
        text += '\n';
    }
}

// Parts of one figure share their groups; the next figure has groups of its own, though they are called the same.
std::string CObjWriter::NameOfGroup(const std::string& wanted) {
    std::string name = wanted;
    for (int number = 2; groupOwners.try_emplace(name, owner).first->second != owner; ++number)
        name = wanted + "_" + std::to_string(number);
    return name;
}

void CObjWriter::WriteGroups(const GeomMesh& mesh, int element) {
    Append(text, "g");
    for (int slot = 0; slot < mesh.groupCapacity; ++slot) {
        const std::string_view name = mesh.groupNames[slot].text;
        const auto equal = [](char a, char b) { return tolower(uint8_t(a)) == tolower(uint8_t(b)); };
        if (name.empty() || !mesh.IsInGroup(element, slot) || std::ranges::equal(name, object, equal)) continue;
        Append(text, " ");
        Append(text, NameOfGroup(std::string(name)));
    }
    AppendLine(text, " ", NameOfGroup(object));
}

// Faces name their material: two that look different need two names.
CObjWriter::Names CObjWriter::WriteMtl(const GeomMesh& mesh) {
    Names names;
    for (const GeomMaterial& entry : mesh.Materials()) {
        const std::string wanted = InOneWord(entry.name);
        std::string& name = names.emplace_back(wanted);
        if (!entry.material) continue;
        const std::string look = DescribeMaterial(*entry.material);
        for (int number = 2;; ++number) {
            const auto [known, isNew] = writtenMaterials.try_emplace(name, look);
            if (isNew) materialText += "newmtl " + name + "\n" + look;
            if (known->second == look) break;
            name = wanted + "_" + std::to_string(number);
        }
    }
    return names;
}

// Below the model's folder a map is found from there, any other has to be copied beside the model. Where another one
// has that name, or lies there, it is named by its whole path: its material would show the other.
const std::string& CObjWriter::NameOfMap(const std::string& path) {
    const auto [known, isNew] = maps.try_emplace(path);
    std::string& name = known->second;
    if (!isNew) return name;
    const std::string folder(PathFolder(library));
    const bool isBelow = path.starts_with(folder);
    const std::string file = path.substr(isBelow ? folder.size() : PathFolder(path).size());
    name = file;
    std::ranges::replace(name, '\\', '/');
    const bool hasNamesake =
        std::ranges::any_of(maps, [&](const auto& other) { return other.first != path && other.second == name; });
    const auto there = isBelow ? std::nullopt : host::ReadWholeFile(folder + file);
    if (hasNamesake || (there && there != host::ReadWholeFile(path))) name = host::WithHostSeparators(path);
    return name;
}

std::string CObjWriter::DescribeMaterial(const MaterialRecord& material) {
    std::string lines;
    const auto colour = [&](std::string_view keyword, const float(&c)[4]) {
        AppendLine(lines, keyword, c[0] * c[3], " ", c[1] * c[3], " ", c[2] * c[3]);
    };
    const auto map = [&](std::string_view keyword, int32_t index, auto find) {
        ImageMapFile file;
        if (index < 2 || (scene.*find)(index, &file)) return;
        if (*file.path) AppendLine(lines, keyword, NameOfMap(file.path));
    };
    AppendLine(lines, "Ns ", material.NsExponent);
    colour("Ka ", material.KaColor);
    colour("Kd ", material.KdColor);
    colour("Ks ", material.KsColor);
    map("map_Kd  ", material.textureIndex, &CPlugInSceneAccess::GetImageMapRecord);
    map("map_Bump  ", material.bumpIndex, &CPlugInSceneAccess::GetSecondListRecord);
    return lines;
}

namespace {

// The user has chosen the name of the model's file, and has not been asked about this one.
bool MayWriteLibrary(const std::string& path, const std::string& bytes) {
    const std::optional<std::string> old = ReadTextFile(path);
    return !old || *old == bytes || ShowAlert(kReplaceLibraryAlert, {path.substr(PathFolder(path).size())}) == 1;
}

// The model and its library, if it has one, belong together: both are written, or neither.
int32_t WriteFiles(const CObjWriter& writer, const std::string& path, const std::string& library) {
    const std::string_view name = std::string_view(path).substr(PathFolder(path).size());
    if (!writer.IsSound()) return TellOfUnsoundNumbers();
    if (writer.Text().empty()) return TellUser(kNothingToWriteText, name);
    const auto asFile = [](std::string_view text) { return host::WithDiskLineEnds(host::HostSpelling(text)); };
    const std::string materials = asFile(writer.MaterialText());
    if (!library.empty() && !MayWriteLibrary(library, materials)) return kPlugInCancelled;
    host::FileReplacement files;
    if (!library.empty() && !files.Write(library, materials))
        return TellNotWritten(kNotWrittenText, library.substr(PathFolder(library).size()));
    const bool isWritten = files.Write(path, asFile(writer.Text())) && files.Commit();
    return isWritten ? kPlugInDone : TellNotWritten(kNotWrittenText, name);
}

int32_t WriteFrames(const PlugInFileSpec& file, const SceneAccessInfo& scene) {
    const bool isSeries = scene.lastFrame > scene.firstFrame;
    const std::string path = MakeFilePath(file);
    const std::string stem =
        std::string(PathFolder(path)) + (isSeries ? NameOfFrames(PathBaseName(path)) : std::string(PathBaseName(path)));
    const std::string library = stem + ".mtl";
    gUserSuite->ProgressText(ListText(kWritingText, FileName(file)).c_str());

    ObjMapNames maps;
    for (int32_t frame = scene.firstFrame; frame <= scene.lastFrame; ++frame) {
        CObjWriter writer(*scene.access, library, maps);
        gUserSuite->Progress(frame - scene.firstFrame, scene.lastFrame - scene.firstFrame + 1);
        if (gUserSuite->Cancelled()) return kPlugInCancelled;
        if (scene.access->SetFrame(float(frame)) || scene.access->EnumerateGeometry(&writer)) return kPlugInCannot;

        const std::string framePath = isSeries ? stem + "_" + std::to_string(frame) + ".obj" : path;
        if (const int32_t result = WriteFiles(writer, framePath, frame == scene.firstFrame ? library : ""))
            return result;
    }
    return kPlugInDone;
}

}  // namespace

int32_t ExportObj(const FileFormatMessage& message) {
    SceneAccessInfo scene;
    if (const int32_t result = gSuite3D->OpenSceneAccess(&scene)) return result;
    const int32_t result = WriteFrames(message.file, scene);
    gUserSuite->EndProgress();
    const int32_t closed = gSuite3D->CloseSceneAccess();
    return result ? result : closed;
}
