#include "tools/mkcontent/packed_mesh.h"

#include <zlib.h>

#include <memory>
#include <sstream>
#include <stdexcept>

BodyMesh ReadPackedObj(const std::string& path, double scale) {
    const std::unique_ptr<gzFile_s, int (*)(gzFile)> file(gzopen(path.c_str(), "rb"), gzclose);
    if (!file) throw std::runtime_error("cannot open " + path);
    BodyMesh mesh;
    int part = 0, material = 0;
    char line[256];
    while (gzgets(file.get(), line, sizeof line)) {
        std::istringstream in(line);
        std::string keyword, word;
        in >> keyword;
        if (keyword == "v") {
            Vec point;
            in >> point.x >> point.y >> point.z;
            mesh.points.push_back(point / scale);
        } else if (keyword == "vt") {
            auto& [u, v] = mesh.textures.emplace_back();
            in >> u >> v;
        } else if (keyword == "g" && in >> word) {
            part = mesh.PartNumber(word);
        } else if (keyword == "usemtl" && in >> word) {
            material = mesh.MaterialNumber(word);
        } else if (keyword == "f") {
            BodyMesh::Face face = {{}, part, material};
            while (in >> word) {
                BodyMesh::Corner corner;
                std::sscanf(word.c_str(), "%d/%d", &corner.point, &corner.texture);
                face.corners.push_back({corner.point - 1, corner.texture - 1});
            }
            mesh.faces.push_back(std::move(face));
        }
    }
    return mesh;
}
