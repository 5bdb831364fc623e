#include "tools/mkcontent/skin_texture.h"

#include "tools/mkcontent/dice.h"
#include "tools/mkcontent/face_features.h"
#include "tools/mkcontent/hair.h"
#include "tools/mkcontent/png_file.h"

namespace {

constexpr int kSize = 1024, kBleed = 6;  // pixels; colours run over the edges of the parts, so that no seam shows
// Of untouched skin. The view tells 32 tones apart: this is the middle of one, so that pores don't show as dots there.
constexpr double kPlain = 236 / 255.0;

class Painter {
  public:
    Painter(const BodyTable& body, const BodyModel& model)
        : body(body), model(model), field(body), brow(body), pixels(kSize * kSize), isPainted(kSize * kSize) {
        const auto add = [&](Vec place, double radius, double strength) {
            blushes.push_back({place, radius, strength});
        };
        add({4.2, 169.2, 9.6}, 3, body["cheeks"]);  // cheek
        add({0, 169.4, 13}, 1.9, 0.3);              // tip of the nose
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
        SavePng(path, kSize, kSize, [&](int x, int y) { return pixels[size_t(y * kSize + x)]; });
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
        const double fine = Mottle(p * 5.5), middle = Mottle(p * 1.7 + Vec{7, 3, 1}),
                     wide = Mottle(p * 0.45 + Vec{1, 9, 4});
        if (material == "lips") {
            const double lines = Mottle({p.x * 9, p.y * 1.5, p.z});
            const double tone = kPlain + 0.05 * lines;
            return {tone, tone - 0.01, tone - 0.01};
        }

        double blood = 0.02 * middle + 0.02 * wide;
        for (const auto& [place, radius, strength] : blushes) {
            const double s = Length(p - place) / radius;
            if (s < 1.6) blood += strength * std::exp(-2.2 * s * s);
        }
        blood += 0.55 * Smooth(71, 76, p.x) * (1 - Smooth(146.2, 147.6, p.y));  // palm and the inside of the fingers
        if (p.y < 3) blood += 0.5 * (1 - Smooth(0.3, 1.4, p.y));                // sole
        const double pores = 1 + 0.006 * fine + 0.005 * middle;
        Vec colour = Vec{1 - 0.03 * blood, 1 - 0.17 * blood, 1 - 0.155 * blood} * (kPlain * pores);

        return p.y > 155 ? Times(colour, FaceShade(p, fine, middle)) : colour;
    }

    Vec FaceShade(const Vec& p, double fine, double middle) const {
        Vec shade = {1, 1, 1};
        const auto tint = [&](const Vec& colour, double share) {
            shade = Times(shade, Mix(Vec{1, 1, 1}, colour, share));
        };
        const auto spot = [&](const Vec& centre, const Vec& radii) {
            return std::exp(-std::pow(Length(Over(p - centre, radii)), 2));
        };
        // It thins out towards the cheek and the ear, in a round line and unevenly.
        const double below = (166.6 + 0.42 * std::max(0.0, p.x - 2.5) + 1.6 - p.y + 0.5 * middle) / 3.4;
        const double before = (p.z - 1 + 0.7 * middle) / 6;
        const double away = std::hypot(1 - std::clamp(below, 0.0, 1.0), 1 - std::clamp(before, 0.0, 1.0));
        const double beard = Smooth(1, 0.1, away + 0.12 * fine) * Smooth(159, 162, p.y + middle + 0.3 * fine);
        tint({0.86, 0.87, 0.89}, body["beard"] * beard * (0.8 + 0.2 * fine));  // where it has been shaved

        const double hairline = HairlineAt(body, p);
        // It begins softly over the forehead, where not all hair grows as low.
        const double aside = Smooth(35, 65, Degrees(std::atan2(p.x, p.z - body["head.zc"])));
        const double onScalp = (1 - OnEar(p)) * Smooth(hairline + Mix(0.6, -0.7, aside),
                                                       hairline + Mix(3.0, 0.5, aside), p.y + 0.06 * fine);
        tint({0.55, 0.52, 0.51}, onScalp * (0.9 + 0.1 * fine));  // the roots of cut hair
        if (p.z < 5) return shade;

        tint({0.72, 0.64, 0.66},
             body["eye.shade"] * spot({body["eye.x"] + 0.45, body["eye.y"] + 0.4, 9.4}, {1.5, 0.62, 3}));
        const double first = brow.lower.First(), last = brow.lower.Last(), x = std::clamp(p.x, first, last);
        const double inBrow = Smooth(-0.12, 0.16, std::min(p.y - brow.lower(x), brow.upper(x) - p.y)) *
                              Smooth(first - 0.2, first + 0.7, p.x) * Smooth(last + 0.1, last - 0.5, p.x);
        tint({0.42, 0.39, 0.38}, inBrow * (0.85 + 0.15 * fine));
        return shade;
    }

    // Its hollow lies as deep as the scalp around it; its rim stands off the head. A little beyond the rim, too: there
    // the skin has the same place in the picture.
    double OnEar(const Vec& p) const {
        if (p.x < 6) return 0;
        const double tilt = Radians(body["ear.tilt"]), z = p.z - body["ear.z"], y = p.y - body["ear.y"];
        const double across = -(z * std::cos(tilt) + y * std::sin(tilt)) / (0.61 * body["ear.w"]);
        const double along = (y * std::cos(tilt) - z * std::sin(tilt)) / (0.5 * body["ear.h"]);
        const double out = std::hypot(across < 0 ? across / 0.62 : across, along);
        return std::max(Smooth(1.12, 1.02, out), Smooth(0.1, 0.3, field(p)));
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
    const BodyField field;
    const BrowLines brow;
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
