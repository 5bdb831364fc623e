// A dial turned to an absurd value makes places overflow. No format can hold what is no number: rather than a file that
// nobody can read, the user gets a message.
#pragma once

#include <string_view>

#include "plugins/host_interface/suites.h"

// BeginExport, and a look at its tables. Unless the result is 0 the export has ended.
int32_t BeginSoundExport(ExportHeader* header, std::string_view fileName);

// For those who get the meshes one by one.
bool HasSoundNumbers(const GeomMesh& mesh, const Vector3* vertexNormals);
int32_t TellOfUnsoundNumbers();  // the result is for the program
int32_t TellNothingToWrite(std::string_view fileName);
