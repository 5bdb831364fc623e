#include "tools/mkcontent/face_morphs.h"

namespace {

using Carrier = NetPoint::Carrier;

class Morphing {
  public:
    explicit Morphing(const BodyNet& bodyNet) : net(bodyNet), body(net.body), mayMove(net.points.size(), true) {
        for (const NetFace& face : net.faces)
            for (int corner = 0; corner < face.Corners() && net.parts[size_t(face.part)] != "head"; ++corner)
                mayMove[size_t(face.points[size_t(corner)])] = false;
    }

    std::vector<NetMorph> Run() {
        for (const MorphRow& row : body.morphs) {
            const std::vector<std::string> dials = row.Dials();
            for (size_t side = 0; side < 2; ++side) {
                const bool isOneSided = dials.size() == 2;
                Apply(row, false, MorphNamed(dials[isOneSided ? side : 0]).moves[side]);
                if (row.isMirrored) Apply(row, true, MorphNamed(dials[isOneSided ? 1 - side : 0]).moves[side]);
            }
        }
        for (NetMorph& morph : morphs)
            for (std::vector<Vec>& moves : morph.moves)
                for (size_t i = 0; i < moves.size(); ++i)
                    if (const NetPoint& lash = net.points[i]; lash.lidPoint >= 0)
                        moves[i] = moves[size_t(lash.lidPoint)] * lash.lidShare;
        return std::move(morphs);
    }

  private:
    NetMorph& MorphNamed(const std::string& name) {
        const auto found = std::ranges::find(morphs, name, &NetMorph::name);
        if (found != morphs.end()) return *found;
        const std::vector<Vec> still(net.points.size());
        return morphs.emplace_back(NetMorph{name, {still, still}});
    }

    // A spot on the other half of the face reaches over the middle.
    void Apply(const MorphRow& row, bool isOnOtherHalf, std::vector<Vec>& moves) const {
        if (row.anchor == "lids") return MoveLids(row.offset.x, row.offset.y, moves);
        const Vec centre = row.anchor == "mouth" || row.anchor == "brow" ? CentreOf(row) : Vec{};
        for (size_t i = 0; i < moves.size(); ++i) {
            const NetPoint& point = net.points[i];
            if (!mayMove[i]) continue;
            if (row.anchor == "jaw") {
                moves[i] += JawMove(point, row.offset.x);
            } else if (row.anchor == "tongue") {
                if (point.carrier == Carrier::Tongue) moves[i] += TongueMove(point.p, row.offset);
            } else if (point.carrier == Carrier::Skin) {
                const double s = Length(Over(point.p - (isOnOtherHalf ? Mirrored(centre) : centre), row.radii));
                if (s >= 1) continue;
                moves[i] += (isOnOtherHalf ? Mirrored(row.offset) : row.offset) *
                            (ShareOf(row, point) * std::pow(1 - s * s, 3));
            }
        }
    }

    Vec CentreOf(const MorphRow& row) const {
        Vec centre = row.centre;
        if (row.anchor == "mouth") centre.x *= body["mouth.w"] / 2.5;
        centre.y += row.anchor == "mouth" ? body["mouth.y"] : body.List("brow").at(1);
        centre.z += net.field.CastIn({centre.x, centre.y, 40}, {0, 0, -1}).z;
        return centre;
    }

    double ShareOf(const MorphRow& row, const NetPoint& point) const {
        if (row.anchor == "brow")
            return Smooth(body["eye.y"] + 0.4, body["eye.y"] + 1.4, point.p.y);  // spares the lids
        return row.side == "all" ? 1 : row.side == "low" ? BelowMouth(point) : 1 - BelowMouth(point);
    }

    // 1 for what goes with the lower lip, 0 for the upper. The corners and the cheeks beside them go with both.
    double BelowMouth(const NetPoint& point) const {
        constexpr double kCorner = 0.4;
        const double across = point.p.x / (0.95 * body["mouth.w"]), up = point.p.y - body["mouth.y"];
        const double parted = std::sqrt(std::max(0.0, 1 - across * across));
        const double away = Smooth(0, 1.8 + 1.2 * std::max(0.0, across - 1), std::abs(up));
        const double apart = 1 - (1 - parted) * (1 - away);
        const bool isBelow = point.mouthSide ? point.mouthSide < 0 : up < 0;
        return Mix(kCorner, isBelow ? 1.0 : 0.0, apart);
    }

    // About its hinge before the ears. The throat stays.
    Vec JawMove(const NetPoint& point, double degrees) const {
        constexpr Vec kHinge = {0, 169.5, 1};
        double share = point.carrier != Carrier::Skull;
        if (point.carrier == Carrier::Skin) {
            const double back = Mix(5.2, 1.0, Smooth(161.5, 166, point.p.y));
            share = BelowMouth(point) * Smooth(back, back + 4.2, point.p.z);
        }
        return kHinge + Turn({degrees * share, 0, 0}).Apply(point.p - kHinge) - point.p;
    }

    static Vec TongueMove(const Vec& p, const Vec& offset) { return offset * Smooth(6.5, 10, p.z); }

    // Each lid glides over the ball by a share of the way to the other.
    void MoveLids(double upper, double lower, std::vector<Vec>& moves) const {
        const Vec centre = {body["eye.x"], body["eye.y"], body["eye.z"]};
        for (const auto& [points, ringShare] : net.eyelids) {
            const size_t count = points.size();
            for (size_t n = 1; n < count; ++n) {
                if (n == count / 2) continue;
                const double share = ringShare * (n > count / 2 ? upper : lower);
                const Vec from = net.points[size_t(points[n])].p - centre,
                          to = net.points[size_t(points[count - n])].p - centre;
                const Vec direction = Normalized(Mix(Normalized(from), Normalized(to), share));
                const double distance = Mix(Length(from), Length(to), std::max(share, 0.0)) + 0.05 * std::abs(share);
                moves[size_t(points[n])] += direction * distance - from;
            }
        }
    }

    const BodyNet& net;
    const BodyTable& body;
    std::vector<bool> mayMove;
    std::vector<NetMorph> morphs;
};

}  // namespace

std::vector<NetMorph> MakeFaceMorphs(const BodyNet& net) {
    return Morphing(net).Run();
}
