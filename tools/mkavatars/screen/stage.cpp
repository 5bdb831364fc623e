#include "tools/mkavatars/screen/stage.h"

#include "tools/mkavatars/kit/noise.h"
#include "tools/mkavatars/kit/shapes.h"

namespace {

constexpr Vec kCamera = {20, 120, 599};
constexpr double kFocalLength = 1599.1, kMiddleX = 640, kMiddleY = 400;
constexpr double kPodiumRadius = 52, kPodiumHeight = 6;

Picture PodiumTop() {
    constexpr int kSize = 256;
    return Picture(kSize, kSize, [](int x, int y) {
        const Vec p = Vec{x + 0.5 - kSize / 2, 0, y + 0.5 - kSize / 2} * (2 * kPodiumRadius / kSize);
        const auto shadow = [&](const Vec& centre, const Vec& radii) {
            return Smooth(1, 0, Length(Over(Vec{std::abs(p.x), 0, p.z} - centre, radii)));
        };
        const double light = (1 - 0.42 * shadow({0, 0, 5}, {42, 1, 44})) * (1 - 0.6 * shadow({12, 0, 9}, {13, 1, 30}));
        return Texel{Dithered(ColourOf("707176") * light, x, y)};
    });
}

}  // namespace

Vec SeenAt(double x, double y, double depth) {
    const double scale = (kCamera.z - depth) / kFocalLength;
    return {kCamera.x + (x - kMiddleX) * scale, kCamera.y - (y - kMiddleY) * scale, depth};
}

// Of rings, since a texture has too few greys.
void AddStage(Model& model, const Area& area, double depth, const Colour& middle, const Colour& edge) {
    constexpr int kRings = 28, kCorners = 48;  // a multiple of 8, so that the corners of the area are among them
    Part part = {"stage", model.parts[0].name};
    for (int ring = 0; ring < kRings; ++ring) {
        const std::string material = "stage" + std::to_string(ring);
        model.materials[material].colour = Mix(middle, edge, ring / (kRings - 1.0));
        AddGrid(part, material, kCorners, 1, [&](int column, int row) {
            const double x = std::cos(kFullTurn * column / kCorners), y = -std::sin(kFullTurn * column / kCorners);
            const int step = ring + row;
            const double radius = std::min(step == kRings ? 2 : 1.15 * std::pow(double(step) / kRings, 0.7),
                                           1 / std::max(std::abs(x), std::abs(y)));
            return Corner{SeenAt(area.left + area.width * (1 + x * radius) / 2,
                                 area.top + area.height * (1 + y * radius) / 2, depth)};
        });
    }
    model.parts.push_back(std::move(part));
}

void MakePodium(const DataFolder& data) {
    constexpr int kCorners = 64;
    constexpr struct {
        double radius, y;
        const char* material;  // of the band that ends here
    } kProfile[] = {{0, 0, ""},
                    {47.8, 0, "podium"},
                    {49.3, 0, "podium-ring"},
                    {kPodiumRadius - 0.5, 0, "podium"},
                    {kPodiumRadius, -0.5, "podium-edge"},
                    {kPodiumRadius, -kPodiumHeight, "podium-side"}};
    Model model = {{{"podium"}},
                   {{"podium", {kWhite, "podium.tga"}},
                    {"podium-ring", {ColourOf("4fc3d0")}},
                    {"podium-edge", {ColourOf("55565a")}},
                    {"podium-side", {ColourOf("27272a")}}}};
    for (size_t band = 1; band < std::size(kProfile); ++band) {
        AddGrid(model.parts[0], kProfile[band].material, kCorners, 1, [&](int column, int row) {
            const auto& ring = kProfile[band - 1 + size_t(row)];
            const Vec p = Around(kFullTurn * column / kCorners) * ring.radius;
            return Corner{{p.x, ring.y, p.z}, {0.5 + p.x / (2 * kPodiumRadius), 0.5 + p.z / (2 * kPodiumRadius)}};
        });
    }
    data.Write("podium.3ds", model);
    data.Write("podium.tga", PodiumTop());
}
