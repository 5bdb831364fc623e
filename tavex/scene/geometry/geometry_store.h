// Where meshes are kept: the cache that lets all actors with the same body part share one mesh, and the resource files
// beside OBJ files, from which they load faster the next time.
#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "tavex/scene/geometry/mesh.h"
#include "tavex/scene/geometry/obj_reader.h"

// Counts the users of every mesh it holds. Whoever takes a mesh gives it back with Release and never disposes it.
class CGeometryCache {
  public:
    // A mesh of a resource or, with a path, of a geometry file. Without one in the cache, load fetches it from the
    // resource; addUser counts the caller in.
    GeomMesh* Find(std::string_view name, int resourceId, int resourceFile, bool load, bool addUser,
                   std::string_view path = {}, int volume = 0, int directory = 0);
    bool Holds(const GeomMesh* mesh) const;

    // Takes the mesh, with one user. When it has one of that name and resource, that one gains the user.
    void Add(GeomMeshPtr mesh, std::string_view name, int resourceId, int resourceFile);

    // False when the cache doesn't hold the mesh. Without users left the mesh is disposed.
    bool Release(GeomMesh* mesh);
    void ForgetFile(int resourceFile);  // its meshes stay with their users, but nobody else gets them
    void PurgeUnused();

    // All return whether the geometry is there afterwards. Without keepUsers the loaded meshes have no users yet.
    bool LoadResourceMesh(std::string_view name, int resourceId, int resourceFile);
    bool LoadActorResource(int resourceId, int resourceFile, bool keepUsers);
    bool LoadGeomFile(int volume, int directory, std::string_view path, bool keepUsers);

  private:
    struct Entry {
        std::string name;
        int resourceId = 0;
        int resourceFile = 0;
        std::string path;  // of a geometry file; empty for a resource
        int volume = 0;
        int directory = 0;
        GeomMeshPtr mesh;
        int users = 1;
    };
    Entry* FindEntry(const Entry& source);
    void AddRecords(std::span<const uint8_t> data, const Entry& source, bool keepUsers);

    std::vector<Entry> entries;
};

extern CGeometryCache gGeometryCache;

// The first mesh of an 'ACTR' resource in the current chain of resource files, as it is stored; null without one.
GeomMesh* ReadActrResource(int resourceId);

// Opens the resource file that belongs to a path, such as body.rsr to body.obj, ready for geometry. -1 = there is none.
int OpenGeometryCompanion(const std::string& path);
// That of an OBJ file, with a mesh for each of its groups. It is made when it is missing or older than the OBJ file:
// beside it in the program's folder and in that of the scene that names it, for others in a scratch folder.
int OpenGeometryOfObj(const std::string& objPath, const std::string& scenePath = {});

// Writes a mesh as 'ACTR' resource into the resource file that belongs to the path, which is made when it is missing:
// whole, or one record for each of its groups. The user is told when it fails.
bool WriteGeomResource(const GeomMesh* mesh, const std::string& path, int resourceId, std::string_view resourceName,
                       bool split);

// From an OBJ file, seen from a folder, into a resource.
bool ConvertObjToResourceGeom(std::string_view objPath, std::string_view resourcePath, int resourceId, bool split,
                              int volume, int directory, const ObjProgress& progress = {});

// The mesh of an OBJ file, seen from a folder. The first time it goes into a resource file beside it, from which it
// comes as long as the OBJ file stays the same. Null after a message.
GeomMesh* LoadObjThroughResourceCache(std::string_view path, int volume, int directory);
