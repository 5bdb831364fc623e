#include "tools/mkcontent/garments.h"

#include <map>

BodyMesh TakeOff(const BodyMesh& dressed, const std::string& material) {
    BodyMesh garment;
    std::map<int, int> points;
    for (const BodyMesh::Face& face : dressed.faces) {
        if (dressed.materials[size_t(face.material)] != material) continue;
        BodyMesh::Face copy = {
            {}, garment.PartNumber(dressed.parts[size_t(face.part)]), garment.MaterialNumber(material)};
        for (const BodyMesh::Corner& corner : face.corners) {
            const auto [entry, isNew] = points.try_emplace(corner.point, int(garment.points.size()));
            if (isNew) garment.points.push_back(dressed.points[size_t(corner.point)]);
            copy.corners.push_back({entry->second, -1});
        }
        garment.faces.push_back(std::move(copy));
    }
    LayFlat(garment, material);
    return garment;
}

void LayFlat(BodyMesh& mesh, const std::string& material) {
    constexpr double kSeam = -1;  // z
    const int number = mesh.MaterialNumber(material);
    double reach = 0, low = 1e9, high = -1e9;
    for (const BodyMesh::Face& face : mesh.faces) {
        if (face.material != number) continue;
        for (const BodyMesh::Corner& corner : face.corners) {
            const Vec& p = mesh.points[size_t(corner.point)];
            reach = std::max(reach, p.x);
            low = std::min(low, p.y);
            high = std::max(high, p.y);
        }
    }
    std::map<std::pair<int, bool>, int> known;
    for (BodyMesh::Face& face : mesh.faces) {
        if (face.material != number) continue;
        const bool isFront = mesh.points[size_t(face.corners[0].point)].z > kSeam;
        for (BodyMesh::Corner& corner : face.corners) {
            const Vec& p = mesh.points[size_t(corner.point)];
            const auto [entry, isNew] = known.try_emplace({corner.point, isFront}, int(mesh.textures.size()));
            const double aside = 0.25 * p.x / reach;
            if (isNew) mesh.textures.push_back({isFront ? 0.25 + aside : 0.75 - aside, (p.y - low) / (high - low)});
            corner.texture = entry->second;
        }
    }
}
