#include "tavex/scene/geometry/geometry_store.h"

#include <filesystem>
#include <limits>

#include "macshim/files/paths_and_volumes.h"
#include "macshim/memory/memory_manager.h"
#include "macshim/resources/resource_manager.h"
#include "platform/files.h"
#include "platform/locale.h"
#include "platform/paths.h"
#include "platform/scratch_folder.h"
#include "platform/streams.h"
#include "tavex/base/alert_hook.h"
#include "tavex/base/arrays.h"
#include "tavex/base/current_resource_file.h"
#include "tavex/base/folder_scanning.h"
#include "tavex/base/resource_ids.h"
#include "tavex/base/text_lines_and_paths.h"
#include "tavex/scene/geometry/geometry_record.h"
#include "tavex/scene/geometry/mesh_editing.h"
#include "tavex/scene/globals.h"
#include "tavex/scene/services.h"

CGeometryCache gGeometryCache;

namespace {

constexpr ResType kGeometryType = 'ACTR', kGroupNamesType = 'STR#';
constexpr int kObjResource = 13;  // where the mesh of an OBJ file lies in its resource file
constexpr int16_t kUnreadableObjMessage = 37;

void Warn(const std::string& text) {
    if (gServices.showAlert) gServices.showAlert(text, 1);
}

// A colon or Windows path, seen from a folder.
std::string FullPath(std::string_view path, int volume, int directory) {
    const std::string windowsPath = ColonPathToWindows(path);
    std::string full;
    return PathOf(directory, int16_t(volume), windowsPath, &full) == noErr ? full : windowsPath;
}

// The data of a resource, released at the end of a block.
class GeometryResource {
  public:
    explicit GeometryResource(int id) : handle(GetResource(kGeometryType, int16_t(id))) {
        if (handle) LoadResource(handle);
    }
    ~GeometryResource() {
        if (handle) ReleaseResource(handle);
    }
    GeometryResource(const GeometryResource&) = delete;

    explicit operator bool() const { return handle && *handle; }
    std::span<const uint8_t> Data() const {
        return {reinterpret_cast<const uint8_t*>(*handle), size_t(GetHandleSize(handle))};
    }

    const Handle handle;
};

// Geometry records don't hold the names of groups: a string list of the same number, in the same file, does.
void ReadGroupNames(GeomMesh* mesh, Handle geometry, int id) {
    const CurrentResourceFile home(HomeResFile(geometry));
    const Handle list = Get1Resource(kGroupNamesType, int16_t(id));
    if (list) LoadResource(list);
    if (!list || !*list) return;
    const char *at = *list + 2, *end = *list + GetHandleSize(list);
    for (int slot = 0; slot < mesh->groupCapacity && at < end && at + 1 + uint8_t(*at) <= end; ++slot) {
        const size_t length = uint8_t(*at++);
        std::copy_n(at, std::min(length, sizeof(GeomGroupName) - 1), mesh->groupNames[slot].text);
        at += length;
    }
    ReleaseResource(list);
}

std::string GroupNameList(const GeomMesh& mesh) {
    const auto count = int16_t(mesh.groupCapacity);
    std::string list(reinterpret_cast<const char*>(&count), 2);
    for (const GeomGroupName& name : std::span(mesh.groupNames, size_t(mesh.groupCapacity))) {
        list += char(std::strlen(name.text));
        list += name.text;
    }
    return list;
}

// Geometry is kept in the file's byte order. The program registers the type for all its files; tools and tests don't.
void SwapGeometryResource(int32_t fromFile, ResType type, int16_t, int32_t size, void* data) {
    if (type == kGeometryType) SwapGeometryRecords({static_cast<uint8_t*>(data), size_t(size)}, fromFile != 0);
}

// In place of the resource of that type and number in the current file.
bool ReplaceResource(ResType type, int id, std::string_view name, const void* data, size_t size) {
    if (const Handle old = Get1Resource(type, int16_t(id))) {
        RemoveResource(old);
        DisposeHandle(old);
    }
    Handle handle = nullptr;
    if (PtrToHand(data, &handle, Size(size)) != noErr) return false;
    Str255 resourceName;
    CopyName(name, resourceName);
    AddResource(handle, type, int16_t(id), resourceName);
    if (ResError() != noErr) {
        DisposeHandle(handle);
        return false;
    }
    WriteResource(handle);
    const bool written = ResError() == noErr;
    ReleaseResource(handle);
    return written;
}

// As it comes from a record, so that the first use of an OBJ file shows the same as every later one.
void FinishMesh(GeomMesh* mesh) {
    if (mesh->numbMaterials == 0) GeomAddPreviewMaterial(mesh);
    GeomValidateElements(mesh);
    GeomCompactMaterials(mesh);
}

bool IsNewer(const std::string& path, const std::string& than) {
    std::error_code error;
    const auto time = std::filesystem::last_write_time(host::HostPath(path), error);
    if (error) return false;
    const auto otherTime = std::filesystem::last_write_time(host::HostPath(than), error);
    return !error && time > otherTime;
}

// What comes of a file later may be newer, or of another one that has got its number.
void CloseGeometryFile(int file) {
    gGeometryCache.ForgetFile(file);
    CloseResFile(int16_t(file));
}

// Into the resource file that belongs to the path, which is made when it is missing.
bool WriteToCompanion(std::span<const GeometryRecord> records, const GeomMesh* groups, const std::string& path, int id,
                      std::string_view name) {
    const int16_t before = CurResFile();
    int file = OpenGeometryCompanion(path);
    if (file == -1) {
        Str255 fileName;
        CopyName(SetPathExtension(path, "rsr"), fileName);
        CreateResFile(fileName);
        file = OpenGeometryCompanion(path);
    }
    if (file == -1) return false;

    UseResFile(int16_t(file));
    const std::vector<uint8_t> data = WriteGeometryRecords(records);
    bool written = ReplaceResource(kGeometryType, id, name, data.data(), data.size());
    if (written && groups) {
        const std::string names = GroupNameList(*groups);
        written = ReplaceResource(kGroupNamesType, id, "", names.data(), names.size());
    }
    CloseGeometryFile(file);
    UseResFile(before);
    return written;
}

bool IsObjOfProgram(const std::string& objPath) {
    const std::string path = host::LowerCase(host::FullPath(objPath));
    return path.starts_with(host::LowerCase(FullPath(":", gProgramFolder.volume, gProgramFolder.directory))) &&
           path.ends_with(".obj");
}

// Scenes name any file they like. Only the program's own meshes get a quicker copy beside them, and it never takes the
// place of another file.
bool MayKeepCopyOf(const std::string& objPath) {
    return IsObjOfProgram(objPath) && !host::FileExists(SetPathExtension(objPath, "rsr").c_str());
}

bool AreInOneFolder(const std::string& path, const std::string& other) {
    const auto folderOf = [](const std::string& file) {
        const std::string full = host::LowerCase(host::FullPath(file));
        return full.substr(0, full.rfind('\\'));
    };
    return !other.empty() && folderOf(path) == folderOf(other);
}

// Null when the file has no resource, or an older one than the OBJ file.
GeomMesh* ReadFromCompanion(const std::string& objPath) {
    if (IsNewer(objPath, SetPathExtension(objPath, "rsr"))) return nullptr;
    const int16_t before = CurResFile();
    const int file = OpenGeometryCompanion(objPath);
    if (file == -1) return nullptr;
    UseResFile(int16_t(file));
    const Handle own = Get1Resource(kGeometryType, kObjResource);
    GeomMesh* mesh = own ? ReadActrResource(kObjResource) : nullptr;
    CloseGeometryFile(file);
    UseResFile(before);
    return mesh;
}

}  // namespace

// ---- The cache ----

CGeometryCache::Entry* CGeometryCache::FindEntry(const Entry& source) {
    const auto found = std::ranges::find_if(entries, [&](const Entry& entry) {
        return entry.name == source.name && entry.path == source.path && entry.resourceId == source.resourceId &&
               entry.resourceFile == source.resourceFile && entry.volume == source.volume &&
               entry.directory == source.directory;
    });
    return found == entries.end() ? nullptr : &*found;
}

GeomMesh* CGeometryCache::Find(std::string_view name, int resourceId, int resourceFile, bool load, bool addUser,
                               std::string_view path, int volume, int directory) {
    const Entry source = path.empty() ? Entry{std::string(name), resourceId, resourceFile}
                                      : Entry{std::string(name), 0, 0, std::string(path), volume, directory};
    Entry* entry = FindEntry(source);
    if (!entry && load && path.empty() && LoadResourceMesh(name, resourceId, resourceFile)) {
        entry = FindEntry(source);
        if (entry) --entry->users;
    }
    if (!entry) return nullptr;
    if (addUser) ++entry->users;
    return entry->mesh.get();
}

bool CGeometryCache::Holds(const GeomMesh* mesh) const {
    return std::ranges::any_of(entries, [=](const Entry& entry) { return entry.mesh.get() == mesh; });
}

void CGeometryCache::Add(GeomMeshPtr mesh, std::string_view name, int resourceId, int resourceFile) {
    if (!mesh || Find(name, resourceId, resourceFile, false, true)) return;
    entries.push_back(
        {.name = std::string(name), .resourceId = resourceId, .resourceFile = resourceFile, .mesh = std::move(mesh)});
}

bool CGeometryCache::Release(GeomMesh* mesh) {
    const auto entry = std::ranges::find_if(entries, [=](const Entry& e) { return e.mesh.get() == mesh; });
    if (entry == entries.end()) return false;
    if (--entry->users <= 0) entries.erase(entry);
    return true;
}

void CGeometryCache::ForgetFile(int resourceFile) {
    constexpr int kNone = std::numeric_limits<int>::min();
    for (Entry& entry : entries)
        if (entry.path.empty() && entry.resourceFile == resourceFile) entry.resourceFile = kNone;
}

void CGeometryCache::PurgeUnused() {
    std::erase_if(entries, [](const Entry& entry) { return entry.users < 1; });
}

// Adds what is not there yet.
void CGeometryCache::AddRecords(std::span<const uint8_t> data, const Entry& source, bool keepUsers) {
    std::string problem;
    for (GeometryRecord& record : ReadGeometryRecords(data, gGeomHandlerOffset, &problem)) {
        Entry entry{record.name, source.resourceId, source.resourceFile, source.path, source.volume, source.directory};
        if (FindEntry(entry)) continue;
        entry.mesh = std::move(record.mesh);
        entry.users = keepUsers ? 1 : 0;
        entries.push_back(std::move(entry));
    }
    if (!problem.empty()) Warn(source.path + (source.path.empty() ? "" : ": ") + problem);
}

bool CGeometryCache::LoadResourceMesh(std::string_view name, int resourceId, int resourceFile) {
    if (Find(name, resourceId, resourceFile, false, false)) return true;
    const CurrentResourceFile current(resourceFile);
    const GeometryResource resource(resourceId);
    if (!resource) return false;
    for (GeometryRecord& record : ReadGeometryRecords(resource.Data(), gGeomHandlerOffset)) {
        if (record.name != name) continue;
        Add(std::move(record.mesh), name, resourceId, resourceFile);
        return true;
    }
    return false;
}

bool CGeometryCache::LoadActorResource(int resourceId, int resourceFile, bool keepUsers) {
    auto isLoaded = [&](const Entry& e) {
        return e.path.empty() && e.resourceId == resourceId && e.resourceFile == resourceFile;
    };
    if (std::ranges::any_of(entries, isLoaded)) return true;
    const CurrentResourceFile current(resourceFile);
    const GeometryResource resource(resourceId);
    if (!resource) return false;
    AddRecords(resource.Data(), {.resourceId = resourceId, .resourceFile = resourceFile}, keepUsers);
    return std::ranges::any_of(entries, isLoaded);
}

bool CGeometryCache::LoadGeomFile(int volume, int directory, std::string_view path, bool keepUsers) {
    auto isLoaded = [&](const Entry& e) { return e.path == path && e.volume == volume && e.directory == directory; };
    if (path.empty() || std::ranges::any_of(entries, isLoaded)) return !path.empty();

    const std::string fullPath = FullPath(path, volume, directory);
    if (!host::FileExists(fullPath.c_str())) return false;
    std::FILE* file = host::OpenStream(fullPath.c_str(), "rb");
    if (!file) {
        Warn("Cannot open geom file " + fullPath + ". ");
        return false;
    }
    std::fseek(file, 0, SEEK_END);
    std::vector<uint8_t> data(size_t(std::max(0L, std::ftell(file))));
    std::rewind(file);
    const bool complete = std::fread(data.data(), 1, data.size(), file) == data.size();
    std::fclose(file);
    if (!complete) {
        Warn("Cannot read geom file " + fullPath + ". There may not be enough memory. ");
        return false;
    }
    AddRecords(data, {.path = std::string(path), .volume = volume, .directory = directory}, keepUsers);
    return std::ranges::any_of(entries, isLoaded);
}

// ---- Resources ----

GeomMesh* ReadActrResource(int resourceId) {
    const GeometryResource resource(resourceId);
    if (!resource) return nullptr;
    std::string problem;
    std::vector<GeometryRecord> records = ReadGeometryRecords(resource.Data(), {}, &problem);
    if (!problem.empty()) Warn(problem);
    if (records.empty()) return nullptr;
    ReadGroupNames(records[0].mesh.get(), resource.handle, resourceId);
    return records[0].mesh.release();
}

int OpenGeometryCompanion(const std::string& path) {
    const int16_t file = OpenCompanionResourceFile(path);
    if (file != -1) MSH_SetSwapResourceProc(file, SwapGeometryResource);
    return file;
}

int OpenGeometryOfObj(const std::string& objPath, const std::string& scenePath) {
    const auto open = [&](const std::string& path) {
        const int file = OpenGeometryCompanion(path);
        if (file == -1) return -1;
        const CurrentResourceFile current(file);
        return Count1Resources(kGeometryType) > 0 ? file : -1;
    };
    const auto openMade = [&](const std::string& path) {
        return IsNewer(objPath, SetPathExtension(path, "rsr")) ? -1 : open(path);
    };
    if (const int file = openMade(objPath); file != -1 || !host::FileExists(objPath.c_str())) return file;

    static const host::ScratchFolder elsewhere;
    std::string path = objPath;
    if (!IsObjOfProgram(objPath) && !AreInOneFolder(objPath, scenePath)) {
        path = elsewhere.Path(std::to_string(std::hash<std::string>()(host::FullPath(objPath))) + ".obj");
        if (const int file = openMade(path); file != -1) return file;
    }
    const GeomMeshPtr mesh(ReadObjFile(objPath.c_str()));
    return mesh && WriteGeomResource(mesh.get(), path, kObjResource, "", true) ? open(path) : -1;
}

bool WriteGeomResource(const GeomMesh* mesh, const std::string& path, int resourceId, std::string_view resourceName,
                       bool split) {
    std::vector<GeometryRecord> records;
    for (int slot = 0; split && slot < mesh->groupCapacity; ++slot) {
        const char* name = mesh->groupNames[slot].text;
        if (*name) records.push_back({name, GeomMeshPtr(GeomExtractGroup(mesh, name))});
        if (*name && !records.back().mesh) return false;
    }
    if (split && records.empty()) {
        Warn("No groups in geom,  cannot make rsrc file.");
        return false;
    }
    if (!split) records.push_back({"ResourceGeom", GeomMeshPtr(CopyGeomMesh(mesh))});
    if (!records[0].mesh) return false;
    if (WriteToCompanion(records, split ? nullptr : mesh, path, resourceId, resourceName)) return true;
    Warn("Cannot open " + SetPathExtension(path, "rsr") + ".");
    return false;
}

bool ConvertObjToResourceGeom(std::string_view objPath, std::string_view resourcePath, int resourceId, bool split,
                              int volume, int directory, const ObjProgress& progress) {
    const std::string path = FullPath(objPath, volume, directory);
    const GeomMeshPtr mesh(ReadObjFile(path.c_str(), progress));
    return mesh && WriteGeomResource(mesh.get(), FullPath(resourcePath, volume, directory), resourceId, path, split);
}

GeomMesh* LoadObjThroughResourceCache(std::string_view path, int volume, int directory) {
    const std::string fullPath = FullPath(path, volume, directory);
    if (GeomMesh* mesh = ReadFromCompanion(fullPath)) return mesh;

    std::string problem;
    GeomMesh* mesh = ReadObjFile(fullPath.c_str(), {}, &problem);
    if (!mesh && problem.empty()) problem = MessageText(kUnreadableObjMessage, fullPath);
    if (!problem.empty()) Warn(problem);
    if (!mesh) return nullptr;
    FinishMesh(mesh);
    if (!MayKeepCopyOf(fullPath)) return mesh;
    // In a folder that can't be written to, the OBJ file is simply read again the next time.
    const GeometryRecord record{"ResourceGeom", GeomMeshPtr(CopyGeomMesh(mesh))};
    if (record.mesh) WriteToCompanion({&record, 1}, mesh, fullPath, kObjResource, fullPath);
    return mesh;
}
