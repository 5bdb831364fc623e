#include "tools/mkavatars/figure/studio.h"

#include "tools/mkavatars/figure/members.h"

namespace {

size_t NumberOf(const std::string& member) {
    return size_t(std::ranges::find(Members(), member, &Member::name) - Members().begin());
}

// The points of a surface, each moving with the first member that has it.
struct Puppet {
    struct Point {
        Vec place;
        size_t owner;
    };
    std::vector<Point> points;
    std::vector<size_t> corners;  // three points for each patch
    std::vector<Vec> pivots;

    explicit Puppet(const Surface& surface);
    void Deform(const Deformation& deformation, double amount);
    void LowerArms();
};

Puppet::Puppet(const Surface& surface) {
    std::map<PointKey, size_t> numbers;
    for (const Patch& patch : surface) {
        const size_t member = NumberOf(patch.member);
        for (const Spot& spot : patch.spots) {
            const auto [known, isNew] = numbers.emplace(KeyOf(spot.point), points.size());
            if (isNew) points.push_back({Proportioned(spot.point), member});
            points[known->second].owner = std::min(points[known->second].owner, member);
            corners.push_back(known->second);
        }
    }
    for (const Member& member : Members()) pivots.push_back(member.pivot);
}

void Puppet::Deform(const Deformation& deformation, double amount) {
    const Vec pivot = pivots[NumberOf(deformation.reference)];
    std::vector<bool> isChosen(pivots.size());
    for (const std::string& member : deformation.members) isChosen[NumberOf(member)] = true;
    std::vector<Vec> moves(pivots.size());
    for (size_t i = 1; i < pivots.size(); ++i) {
        const size_t parent = NumberOf(Members()[i].parent);
        moves[i] = isChosen[parent] ? deformation.Apply(pivots[i], pivot, amount) - pivots[i] : moves[parent];
        pivots[i] += moves[i];
    }
    for (auto& [place, owner] : points)
        place = isChosen[owner] ? deformation.Apply(place, pivot, amount) : place + moves[owner];
}

void Puppet::LowerArms() {
    for (const std::string side : {"-g", "-d"}) {
        const size_t arm = NumberOf("bras" + side), shoulder = NumberOf("epaul" + side), hand = NumberOf("main" + side);
        const double degrees = side == "-g" ? -kStandingArmDegrees : kStandingArmDegrees;
        const Turn whole({0, 0, degrees}), half({0, 0, degrees / 2});
        for (auto& [place, owner] : points)
            if (owner >= arm && owner <= hand)
                place = pivots[arm] + (owner == shoulder ? half : whole).Apply(place - pivots[arm]);
    }
}

constexpr int kSamples = 2;  // a pixel, each way

struct Film {
    static constexpr float kEmpty = -1e9;
    struct Grain {
        Vector3 colour;
        float depth = kEmpty;
    };
    int width, height;
    std::vector<Grain> grains = std::vector<Grain>(size_t(width * height));

    Picture Developed() const;
};

Picture Film::Developed() const {
    return Picture(width / kSamples, height / kSamples, [&](int x, int y) {
        Vector3 sum;
        int count = 0;
        for (int i = 0; i < kSamples * kSamples; ++i) {
            const Grain& grain = grains[size_t((y * kSamples + i / kSamples) * width + x * kSamples + i % kSamples)];
            sum += grain.colour;
            count += grain.depth != kEmpty;
        }
        return Texel{ToDouble(sum) / std::max(count, 1), double(count) / (kSamples * kSamples)};
    });
}

}  // namespace

Picture Photograph(const Sitter& sitter, const Shot& shot, int width, int height) {
    Puppet puppet(sitter.surface);
    for (const auto& [slider, weight] : sitter.weights)
        for (const Deformation& deformation : slider->deformations) puppet.Deform(deformation, 2 * weight - 1);
    puppet.LowerArms();

    Film film = {width * kSamples, height * kSamples};
    const Turn yaw({0, shot.yaw, 0}), pitch({shot.pitch, 0, 0});
    for (Puppet::Point& point : puppet.points) {
        const Vec p = pitch.Apply(yaw.Apply(point.place - shot.middle)) * (film.height / shot.height);
        point.place = {film.width / 2.0 + p.x, film.height / 2.0 - p.y, p.z};
    }
    const size_t* corner = puppet.corners.data();
    for (const Patch& patch : sitter.surface) {
        std::array<Vec, 3> p;
        for (Vec& place : p) place = puppet.points[*corner++].place;
        if (Cross(p[1] - p[0], p[2] - p[0]).z > 0 || patch.material == kClear) continue;
        const Picture& texture = sitter.textures.at(patch.material);
        ForEachTexel(p, film.width, film.height, [&](int x, int y, const std::array<double, 3>& shares) {
            Vec at;  // u, v, depth
            for (size_t i = 0; i < 3; ++i) at += Vec{patch.spots[i].uv.u, patch.spots[i].uv.v, p[i].z} * shares[i];
            Film::Grain& grain = film.grains[size_t(y * film.width + x)];
            if (at.z > grain.depth) grain = {ToFloat(texture.Sample(at.x, at.y)), float(at.z)};
        });
    }
    return film.Developed();
}
