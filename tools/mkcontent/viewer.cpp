#include "tools/mkcontent/viewer.h"

#include "tools/mkcontent/png_file.h"

namespace {

constexpr int kFine = 2;  // samples a pixel, each way

struct Picture {
    int width, height;
    std::vector<Vec> colours;
    std::vector<double> depths;
};

std::vector<Vec> PointNormals(const BodyMesh& mesh) {
    std::vector<Vec> normals(mesh.points.size());
    for (const BodyMesh::Face& face : mesh.faces) {
        const size_t count = face.corners.size();
        Vec normal;
        for (size_t i = 0; i < count; ++i)
            normal += Cross(mesh.points[size_t(face.corners[i].point)],
                            mesh.points[size_t(face.corners[(i + 1) % count].point)]);
        for (const BodyMesh::Corner& corner : face.corners) normals[size_t(corner.point)] += normal;
    }
    for (Vec& normal : normals) normal = Normalized(normal);
    return normals;
}

Vec Shade(const Vec& normal, const MaterialRow& material) {
    static const struct {
        Vec direction, colour;
    } kLamps[] = {{Normalized(Vec{-0.5, 0.6, 0.7}), {0.72, 0.68, 0.63}},
                  {Normalized(Vec{0.8, 0.2, 0.5}), {0.22, 0.24, 0.28}},
                  {Normalized(Vec{0.1, 0.5, -0.9}), {0.3, 0.3, 0.33}}};
    Vec light = {0.16, 0.16, 0.18};
    double shine = 0;
    for (const auto& [direction, colour] : kLamps) {
        light += colour * std::max(0.0, Dot(normal, direction));
        const Vec half = Normalized(direction + Vec{0, 0, 1});
        shine += colour.x * std::pow(std::max(0.0, Dot(normal, half)), material.hardness);
    }
    return Times(material.colour, light) + Vec{1, 1, 1} * (shine * material.shine);
}

void DrawTriangle(Picture& picture, const std::array<Vec, 3>& p, const std::array<Vec, 3>& normals,
                  const MaterialRow& material, const std::array<bool, 3>& edges, bool showsEdges) {
    const double area = (p[1].x - p[0].x) * (p[2].y - p[0].y) - (p[2].x - p[0].x) * (p[1].y - p[0].y);
    if (area == 0) return;
    const int left = std::max(0, int(std::min({p[0].x, p[1].x, p[2].x}))),
              right = std::min(picture.width - 1, int(std::max({p[0].x, p[1].x, p[2].x})) + 1),
              top = std::max(0, int(std::min({p[0].y, p[1].y, p[2].y}))),
              bottom = std::min(picture.height - 1, int(std::max({p[0].y, p[1].y, p[2].y})) + 1);
    for (int y = top; y <= bottom; ++y) {
        for (int x = left; x <= right; ++x) {
            std::array<double, 3> share;
            double nearest = 1e9;
            bool isInside = true;
            for (size_t i = 0; i < 3; ++i) {
                const Vec &a = p[(i + 1) % 3], &b = p[(i + 2) % 3];
                share[i] = ((a.x - x) * (b.y - y) - (b.x - x) * (a.y - y)) / area;
                isInside = isInside && share[i] >= 0;
                if (edges[i]) nearest = std::min(nearest, std::abs(share[i] * area) / std::hypot(b.x - a.x, b.y - a.y));
            }
            if (!isInside) continue;
            const double depth = p[0].z * share[0] + p[1].z * share[1] + p[2].z * share[2];
            const size_t at = size_t(y * picture.width + x);
            if (depth <= picture.depths[at]) continue;
            picture.depths[at] = depth;
            const Vec normal = Normalized(normals[0] * share[0] + normals[1] * share[1] + normals[2] * share[2]);
            Vec colour = Shade(normal, material);
            if (area > 0) colour = Vec{0.9, 0.2, 0.7} * 0.7;  // the inside shows
            if (showsEdges && nearest < 0.8) colour *= 0.45;
            picture.colours[at] = colour;
        }
    }
}

void Draw(Picture& picture, const BodyMesh& mesh, const std::vector<Vec>& normals,
          const std::vector<MaterialRow>& materials, const View& view, int left, int width) {
    const double scale = picture.height / view.height;
    const Turn turn({view.pitch, view.yaw, 0});
    const auto project = [&](const Vec& point) {
        Vec p = Turn({0, view.yaw, 0}).Apply(point - view.target);
        p = Turn({view.pitch, 0, 0}).Apply(p);
        return Vec{left + width / 2.0 + p.x * scale, picture.height / 2.0 - p.y * scale, p.z};
    };
    const auto turned = [&](const Vec& n) { return Turn({view.pitch, 0, 0}).Apply(Turn({0, view.yaw, 0}).Apply(n)); };
    std::vector<Vec> places(mesh.points.size()), directions(mesh.points.size());
    for (size_t i = 0; i < places.size(); ++i) {
        places[i] = project(mesh.points[i]);
        directions[i] = turned(normals[i]);
    }
    for (const BodyMesh::Face& face : mesh.faces) {
        const std::string& name = mesh.materials[size_t(face.material)];
        const auto found =
            std::find_if(materials.begin(), materials.end(), [&](auto& row) { return row.name == name; });
        const MaterialRow material = found == materials.end() ? MaterialRow{name, {0.7, 0.7, 0.7}, 0.1, 10} : *found;
        const size_t count = face.corners.size();
        for (size_t i = 1; i + 1 < count; ++i) {
            const std::array<size_t, 3> at = {size_t(face.corners[0].point), size_t(face.corners[i].point),
                                              size_t(face.corners[i + 1].point)};
            const std::array<Vec, 3> p = {places[at[0]], places[at[1]], places[at[2]]};
            if (std::max({p[0].x, p[1].x, p[2].x}) > left + width || std::min({p[0].x, p[1].x, p[2].x}) < left)
                continue;
            DrawTriangle(picture, p, {directions[at[0]], directions[at[1]], directions[at[2]]}, material,
                         {true, i + 2 == count, i == 1}, view.showsEdges);
        }
    }
}

}  // namespace

void SavePicture(const std::string& path, const BodyMesh& mesh, const std::vector<MaterialRow>& materials,
                 const std::vector<View>& views, int width, int height) {
    const int wide = width * int(views.size());
    Picture picture = {wide * kFine, height * kFine, {}, {}};
    for (int i = 0; i < picture.width * picture.height; ++i)
        picture.colours.push_back(Vec{0.62, 0.64, 0.67} * (1 - 0.4 * i / (picture.width * picture.height)));
    picture.depths.assign(picture.colours.size(), -1e9);
    const std::vector<Vec> normals = PointNormals(mesh);
    for (size_t i = 0; i < views.size(); ++i)
        Draw(picture, mesh, normals, materials, views[i], int(i) * width * kFine, width * kFine);

    SavePng(path, wide, height, [&](int x, int y) {
        Vec sum;
        for (int j = 0; j < kFine; ++j)
            for (int i = 0; i < kFine; ++i)
                sum += picture.colours[size_t((y * kFine + j) * picture.width + x * kFine + i)];
        return sum / (kFine * kFine);
    });
}
