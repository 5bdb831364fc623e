// Meshes for tests and benchmarks.
#pragma once

#include <zlib.h>

#include <string>

#include "tavex/scene/geometry/mesh.h"
#include "tavex/scene/geometry/obj_reader.h"

inline GeomMeshPtr MeshFromObj(std::string text, std::string* problem = nullptr) {
    std::FILE* file = fmemopen(text.data(), text.size(), "r");
    GeomMeshPtr mesh(ReadObjStream(file, {}, problem));
    std::fclose(file);
    return mesh;
}

// The standard figure as OBJ text: 24,000 polygons in groups named after the body parts.
inline std::string StandardFigureObj() {
    gzFile file = gzopen("tests/data/man.obj.gz", "rb");
    std::string text(3 << 20, '\0');
    text.resize(size_t(std::max(0, gzread(file, text.data(), unsigned(text.size())))));
    gzclose(file);
    return text;
}
