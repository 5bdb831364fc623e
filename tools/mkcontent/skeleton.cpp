#include "tools/mkcontent/skeleton.h"

#include <stdexcept>

namespace {

bool HasSide(const std::string& part) {
    return part.size() > 1 && std::isupper(static_cast<unsigned char>(part[1]));
}

}  // namespace

std::vector<std::string> Skeleton::PosedParts() const {
    std::vector<std::string> names = Parts();
    std::erase_if(names, [&](const std::string& part) { return Joint(part).name == "Eye"; });
    return names;
}

std::vector<std::string> Skeleton::Parts() const {
    std::vector<std::string> names;
    for (const JointRow& joint : body.joints)
        if (!joint.isPaired) names.push_back(joint.name);
    for (const char* side : {"l", "r"})
        for (const JointRow& joint : body.joints)
            if (joint.isPaired) names.push_back(side + joint.name);
    return names;
}

const JointRow& Skeleton::Joint(const std::string& part) const {
    const std::string name = HasSide(part) ? part.substr(1) : part;
    for (const JointRow& joint : body.joints)
        if (joint.name == name) return joint;
    throw std::runtime_error("the figure has no part " + part);
}

std::string Skeleton::ParentOf(const std::string& part) const {
    const std::string& parent = Joint(part).parent;
    const bool isPaired = !parent.empty() && std::isupper(static_cast<unsigned char>(parent[0]));
    return isPaired ? part[0] + parent : parent;
}

Vec Skeleton::Placed(Vec point, std::string part, const Pose& pose) const {
    for (; !part.empty(); part = ParentOf(part)) {
        const auto turned = pose.find(part);
        if (turned == pose.end()) continue;
        const JointRow& joint = Joint(part);
        const Vec centre = part[0] == 'r' && HasSide(part) ? Mirrored(joint.centre) : joint.centre;
        point -= centre;
        for (char letter : joint.order) {
            Vec degrees;
            degrees[size_t(letter - 'x')] = turned->second[size_t(letter - 'x')];
            point = Turn(degrees).Apply(point);
        }
        point += centre;
    }
    return point;
}

double Skeleton::LowestPoint(const Pose& pose) const {
    double lowest = 1e9;
    for (const auto& [part, place] : body.soles)
        lowest = std::min({lowest, Placed(place, "l" + part, pose).y, Placed(Mirrored(place), "r" + part, pose).y});
    return lowest;
}
