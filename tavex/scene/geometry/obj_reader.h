// Reads Wavefront OBJ text into a mesh: vertices, texture coordinates, faces, lines, points, groups and materials.
// Normals, material libraries, curves and everything else of the format are passed over.
#pragma once

#include <cstdio>
#include <functional>
#include <string>
#include <string_view>

struct GeomMesh;
namespace host {
class ShortNames;
}

// Gets the share of the file that has been read, 0 to 1. Answering 1 cancels the read.
using ObjProgress = std::function<int(float)>;

// A new mesh, or null when the file cannot be opened, when memory runs out, or when the callback cancels. Faces with a
// wrong vertex are left out. What is wrong is told in the problem text, or, without one, to the user.
// A mesh keeps the first 15 letters of a group's name, and groups that begin alike are one in it: scenes name them so.
// With group names they stay apart, and these tell what each is called in the mesh.
GeomMesh* ReadObjFile(const char* path, const ObjProgress& progress = {}, std::string* problem = nullptr,
                      host::ShortNames* groupNames = nullptr);
// The text of one that stands inside another file, from the given line on.
GeomMesh* ReadObjText(std::string_view text, int firstLine, std::string* problem);
GeomMesh* ReadObjStream(std::FILE* file, const ObjProgress& progress = {}, std::string* problem = nullptr);
