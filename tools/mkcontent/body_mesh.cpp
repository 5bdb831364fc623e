#include "tools/mkcontent/body_mesh.h"

#include "tools/mkcontent/text.h"

int NumberOfName(std::vector<std::string>& names, const std::string& name) {
    const auto found = std::find(names.begin(), names.end(), name);
    if (found != names.end()) return int(found - names.begin());
    names.push_back(name);
    return int(names.size()) - 1;
}

BodyMesh::Corner BodyMesh::AddCorner(const Vec& point, const std::array<double, 2>& texture) {
    points.push_back(point);
    textures.push_back(texture);
    return {int(points.size()) - 1, int(textures.size()) - 1};
}

void BodyMesh::AddStrip(const std::vector<Corner>& below, const std::vector<Corner>& above, int part, int material) {
    for (size_t i = 0; i + 1 < below.size(); ++i)
        faces.push_back({{below[i], below[i + 1], above[i + 1], above[i]}, part, material});
}

void BodyMesh::Add(const BodyMesh& other) {
    const int firstPoint = int(points.size()), firstTexture = int(textures.size());
    points.insert(points.end(), other.points.begin(), other.points.end());
    textures.insert(textures.end(), other.textures.begin(), other.textures.end());
    for (Face face : other.faces) {
        face.part = PartNumber(other.parts[size_t(face.part)]);
        face.material = MaterialNumber(other.materials[size_t(face.material)]);
        for (Corner& corner : face.corners)
            corner = {corner.point + firstPoint, corner.texture < 0 ? -1 : corner.texture + firstTexture};
        faces.push_back(std::move(face));
    }
}

bool BodyMesh::HasFacesOf(const std::string& part) const {
    return std::ranges::any_of(faces, [&](const Face& face) { return parts[size_t(face.part)] == part; });
}

std::string WriteObj(const BodyMesh& mesh, double scale) {
    std::string text;
    for (const Vec& p : mesh.points) text += Format("v %.6f %.6f %.6f\n", p.x * scale, p.y * scale, p.z * scale);
    for (const auto& [u, v] : mesh.textures) text += Format("vt %.5f %.5f\n", u, v);
    for (int part = 0; part < int(mesh.parts.size()); ++part) {
        text += "g " + mesh.parts[size_t(part)] + "\n";
        for (int material = 0; material < int(mesh.materials.size()); ++material) {
            bool isNamed = false;
            for (const BodyMesh::Face& face : mesh.faces) {
                if (face.part != part || face.material != material) continue;
                if (!isNamed) text += "usemtl " + mesh.materials[size_t(material)] + "\n";
                isNamed = true;
                text += "f";
                for (const BodyMesh::Corner& corner : face.corners) {
                    text += Format(" %d", corner.point + 1);
                    if (corner.texture >= 0) text += Format("/%d", corner.texture + 1);
                }
                text += "\n";
            }
        }
    }
    return text;
}
