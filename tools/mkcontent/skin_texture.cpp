#include "tools/mkcontent/skin_texture.h"

#include <png.h>

#include <stdexcept>

namespace {

constexpr int kSize = 1024, kBleed = 6;  // pixels; colours run over the edges of the parts, so that no seam shows
constexpr double kPlain = 0.93;          // of untouched skin: some places are lighter

// Smooth noise between -1 and 1, the same on every machine.
double Noise(const Vec& p) {
    const auto corner = [](int x, int y, int z) {
        uint32_t h = uint32_t(x) * 0x8DA6B343u ^ uint32_t(y) * 0xD8163841u ^ uint32_t(z) * 0xCB1AB31Fu;
        h = (h ^ h >> 13) * 0x5BD1E995u;
        return double((h ^ h >> 15) & 0xFFFF) / 32767.5 - 1;
    };
    const int x = int(std::floor(p.x)), y = int(std::floor(p.y)), z = int(std::floor(p.z));
    const Vec t = {Smooth(0, 1, p.x - x), Smooth(0, 1, p.y - y), Smooth(0, 1, p.z - z)};
    double sum = 0;
    for (int i = 0; i < 8; ++i) {
        const int a = i & 1, b = i >> 1 & 1, c = i >> 2;
        sum += corner(x + a, y + b, z + c) * (a ? t.x : 1 - t.x) * (b ? t.y : 1 - t.y) * (c ? t.z : 1 - t.z);
    }
    return sum;
}

class Painter {
  public:
    Painter(const BodyTable& body, const BodyModel& model)
        : body(body), model(model), pixels(kSize * kSize), isPainted(kSize * kSize) {
        const auto add = [&](Vec place, double radius, double strength) {
            blushes.push_back({place, radius, strength});
        };
        add({4.4, 170.2, 9.6}, 2.7, 0.4);  // cheek
        add({0, 169.4, 13}, 1.9, 0.6);     // tip of the nose
        add({0, 163, 11}, 2.2, 0.2);
        add({8, 171.5, 0}, 3.6, 0.7);  // ear
        add({9.7, 50.5, 6}, 4.2, 0.45);
        add({10, 4, -5}, 4, 0.6);
        add({46.5, 148, -6}, 3.2, 0.6);
        add({8.3, 136, 11}, 2.6, 0.3);
        for (const JointRow& joint : body.joints) {
            const bool isFinger = joint.isPaired && std::isdigit(static_cast<unsigned char>(joint.name.back()));
            if (isFinger) add(joint.centre + Vec{0, 0.8, 0}, 1.2, 0.5);
        }
    }

    void Run() {
        for (const BodyMesh::Face& face : model.mesh.faces) {
            if (IsHidden(face)) continue;
            for (size_t corner = 1; corner + 1 < face.corners.size(); ++corner)
                PaintTriangle(face, {face.corners[0], face.corners[corner], face.corners[corner + 1]});
        }
        for (int round = 0; round < kBleed; ++round) Bleed();
    }

    void Save(const std::string& path) const {
        std::vector<uint8_t> bytes;
        for (const Vec& pixel : pixels)
            for (size_t i = 0; i < 3; ++i) bytes.push_back(uint8_t(std::clamp(pixel[i], 0.0, 1.0) * 255 + 0.5));
        png_image image = {};
        image.version = PNG_IMAGE_VERSION;
        image.width = image.height = kSize;
        image.format = PNG_FORMAT_RGB;
        if (!png_image_write_to_file(&image, path.c_str(), 0, bytes.data(), 0, nullptr))
            throw std::runtime_error("cannot write " + path);
    }

  private:
    struct Blush {
        Vec place;
        double radius, strength;
    };

    // Hair has a picture of its own; eyes lie behind the skin, at the same place of the sheet. Below clothes there is
    // skin: other figures that wear less share the picture.
    bool IsHidden(const BodyMesh::Face& face) const {
        const std::string& material = model.mesh.materials[size_t(face.material)];
        return material != "skin" && material != "lips" && material != "shirt" && material != "pants";
    }

    void PaintTriangle(const BodyMesh::Face& face, const std::array<BodyMesh::Corner, 3>& corners) {
        std::array<Vec, 3> p, place;
        for (size_t i = 0; i < 3; ++i) {
            const auto& [u, v] = model.mesh.textures[size_t(corners[i].texture)];
            p[i] = {u * kSize, (1 - v) * kSize, 0};
            place[i] = model.plainPoints[size_t(corners[i].point)];
        }
        const double area = (p[1].x - p[0].x) * (p[2].y - p[0].y) - (p[2].x - p[0].x) * (p[1].y - p[0].y);
        if (area == 0) return;
        const std::string& material = model.mesh.materials[size_t(face.material)];
        const int left = std::max(0, int(std::min({p[0].x, p[1].x, p[2].x}))),
                  right = std::min(kSize - 1, int(std::max({p[0].x, p[1].x, p[2].x}))),
                  top = std::max(0, int(std::min({p[0].y, p[1].y, p[2].y}))),
                  bottom = std::min(kSize - 1, int(std::max({p[0].y, p[1].y, p[2].y})));
        for (int y = top; y <= bottom; ++y) {
            for (int x = left; x <= right; ++x) {
                const double px = x + 0.5, py = y + 0.5;
                std::array<double, 3> share;
                bool isInside = true;
                for (size_t i = 0; i < 3; ++i) {
                    const Vec &a = p[(i + 1) % 3], &b = p[(i + 2) % 3];
                    share[i] = ((a.x - px) * (b.y - py) - (b.x - px) * (a.y - py)) / area;
                    isInside = isInside && share[i] >= -0.02;
                }
                if (!isInside) continue;
                const size_t at = size_t(y * kSize + x);
                pixels[at] = Colour(place[0] * share[0] + place[1] * share[1] + place[2] * share[2], material);
                isPainted[at] = true;
            }
        }
    }

    Vec Colour(Vec p, const std::string& material) const {
        p.x = std::abs(p.x);
        const double fine = Noise(p * 5.5), middle = Noise(p * 1.7 + Vec{7, 3, 1}),
                     wide = Noise(p * 0.45 + Vec{1, 9, 4});
        if (material == "lips") {
            const double lines = Noise({p.x * 9, p.y * 1.5, p.z});
            const double tone = kPlain + 0.05 * lines;
            return {tone, tone - 0.01, tone - 0.01};
        }

        double blood = 0.07 + 0.05 * middle + 0.05 * wide;
        for (const auto& [place, radius, strength] : blushes) {
            const double s = Length(p - place) / radius;
            if (s < 1.6) blood += strength * std::exp(-2.2 * s * s);
        }
        if (p.x > 72) blood += 0.55 * (1 - Smooth(146.2, 147.6, p.y));  // palm and the inside of the fingers
        if (p.y < 3) blood += 0.5 * (1 - Smooth(0.3, 1.4, p.y));        // sole
        const double pores = 1 + 0.014 * fine + 0.012 * middle;
        Vec colour = Vec{1 - 0.03 * blood, 1 - 0.17 * blood, 1 - 0.155 * blood} * (kPlain * pores);

        const double eye = std::exp(-1.6 * std::pow(Length(Over(p - Vec{3.2, 171.6, 10.2}, {1.9, 1.1, 2})), 2));
        colour = Times(colour, Vec{1 - 0.07 * eye, 1 - 0.11 * eye, 1 - 0.08 * eye});  // thin skin below the eyes
        if (p.y > 155) {                                                              // where a beard has been shaved
            const double cheek = 166.6 + 0.42 * std::max(0.0, p.x - 2.5),
                         beard = (1 - Smooth(cheek - 0.8, cheek + 1, p.y)) * Smooth(1.5, 4.5, p.z) *
                                 Smooth(157.5, 160, p.y);
            const double stubble = body["beard"] * beard * (0.8 + 0.2 * fine);
            colour = Times(colour, Vec{1 - 0.13 * stubble, 1 - 0.10 * stubble, 1 - 0.075 * stubble});
        }
        return colour;
    }

    void Bleed() {
        const std::vector<bool> before = isPainted;
        for (int y = 0; y < kSize; ++y) {
            for (int x = 0; x < kSize; ++x) {
                if (before[size_t(y * kSize + x)]) continue;
                Vec sum;
                int count = 0;
                for (int j = std::max(y - 1, 0); j <= std::min(y + 1, kSize - 1); ++j)
                    for (int i = std::max(x - 1, 0); i <= std::min(x + 1, kSize - 1); ++i)
                        if (before[size_t(j * kSize + i)]) {
                            sum += pixels[size_t(j * kSize + i)];
                            ++count;
                        }
                if (!count) continue;
                pixels[size_t(y * kSize + x)] = sum / count;
                isPainted[size_t(y * kSize + x)] = true;
            }
        }
    }

    const BodyTable& body;
    const BodyModel& model;
    std::vector<Vec> pixels;
    std::vector<bool> isPainted;
    std::vector<Blush> blushes;
};

}  // namespace

void SaveSkinTexture(const std::string& path, const BodyTable& body, const BodyModel& model) {
    Painter painter(body, model);
    painter.Run();
    painter.Save(path);
}
