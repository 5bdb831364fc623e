#include "tools/mkavatars/figure/members.h"

namespace {

constexpr Vec kHip = {0, 98, -1}, kThigh = {9.2, 94.5, -0.8}, kKnee = {9.6, 50, -0.8}, kHead = {0, 163.5, -0.5},
              kShoulder = {17.3, 148.3, -1.5}, kElbow = {46, 148.2, -1.9}, kWrist = {71, 148.3, -1.3};

bool IsInHand(const Vec& point) {
    return std::abs(point.x) > kWrist.x + 0.5;
}

// The editor's resting wrist turns the hand back by a quarter.
Vec InScene(const Vec& point) {
    Vec p = Proportioned(point);
    if (IsInHand(point)) p = {p.x, kWrist.y + (p.z - kWrist.z), kWrist.z - (p.y - kWrist.y)};
    return p * kUnitsPerCentimetre;
}

void Fill(Model& model, const Surface& surface) {
    for (const Patch& patch : surface) {
        std::vector<Corner> corners;
        for (const Spot& spot : patch.spots)
            corners.push_back(
                {InScene(spot.point), {std::clamp(spot.uv.u, 0.0, 1.0), std::clamp(spot.uv.v, 0.0, 1.0)}});
        model.Find(patch.member)->AddFan(corners, patch.material);
        model.materials[patch.material] =
            patch.material == kClear ? Material{.isClear = true} : Material{.texture = patch.material + ".tga"};
    }
}

void AddPair(std::vector<Member>& members, const std::vector<Member>& limb) {
    for (const std::string side : {"-g", "-d"})
        for (const Member& member : limb)
            members.push_back({member.name + side, &member == &limb[0] ? member.parent : member.parent + side,
                               side == "-g" ? member.pivot : Mirrored(member.pivot)});
}

std::vector<Member> MakeMembers() {
    std::vector<Member> members = {{"avatar", "", {}}, {"center", "avatar", kHip}, {"bassin", "center", kHip}};
    AddPair(members, {{"cuisse", "bassin", kThigh},
                      {"fesse", "cuisse", kThigh},
                      {"jambe", "cuisse", kKnee},
                      {"genou", "jambe", kKnee},
                      {"pied", "jambe", {10, 8.5, -0.3}}});
    members.insert(members.end(), {{"ventre", "bassin", {0, 105, -2.5}},
                                   {"dos", "ventre", {0, 120.5, -4}},
                                   {"cou", "dos", {0, 153, -3.8}},
                                   {"dummy-tet", "cou", kHead}});
    for (const char* name : {"tete", "cheveux", "chapeau", "lunettes"}) members.push_back({name, "dummy-tet", kHead});
    AddPair(members, {{"bras", "dos", kShoulder},
                      {"epaul", "bras", kShoulder},
                      {"avbras", "bras", kElbow},
                      {"coude", "avbras", kElbow},
                      {"main", "avbras", kWrist}});
    return members;
}

}  // namespace

const std::vector<Member>& Members() {
    static const std::vector<Member> members = MakeMembers();
    return members;
}

std::vector<std::string> MembersOfRegion(const std::string& region) {
    static const std::map<std::string, std::vector<std::string>> kRegions = {
        {"top", {"ventre", "dos", "bras", "epaul", "avbras", "coude"}},
        {"bottom", {"bassin", "cuisse", "fesse", "jambe", "genou"}},
        {"shoes", {"pied"}}};
    std::vector<std::string> names;
    const auto stems = kRegions.find(region);
    for (const Member& member : Members()) {
        const auto isStem = [&](const std::string& stem) { return member.name.starts_with(stem); };
        if (region == "body" || (stems != kRegions.end() && std::ranges::any_of(stems->second, isStem)))
            names.push_back(member.name);
    }
    return names;
}

Vec Proportioned(const Vec& point) {
    constexpr double kHandSize = 0.88, kHeadGrowth = 0.1, kShorterNeck = 0.8;
    constexpr Vec kCrown = {0, 184, 1};
    if (IsInHand(point)) return Mix(point.x > 0 ? kWrist : Mirrored(kWrist), point, kHandSize);
    const double inHead = Smooth(150, 164, point.y) * Smooth(30, 15, std::abs(point.x));
    return point + ((point - kCrown) * kHeadGrowth - Vec{0, kShorterNeck, 0}) * inHead;
}

Model BaseModelOf(const Surface& surface) {
    Model model;
    for (const Member& member : Members())
        model.parts.push_back({member.name, member.parent, member.pivot * kUnitsPerCentimetre});
    Fill(model, surface);
    return model;
}

// The pointer holds an item at its root.
Model ItemOf(const Surface& surface) {
    Model model = BaseModelOf(surface);
    std::erase_if(model.parts, [](const Part& part) { return part.triangles.empty(); });
    Vec sum;
    for (const Patch& patch : surface) sum += InScene(patch.spots[0].point);
    for (Part& part : model.parts) part.parent = "item";
    model.parts.insert(model.parts.begin(), {"item", "", sum / double(surface.size())});
    return model;
}
