// Works in the editor's own space: y up, the avatar faces +z and has its left at -x.
#include "tools/mkavatars/motion/gestures.h"

#include "kelidra/engine/files/formatted.h"
#include "kelidra/engine/math/vector_math.h"

namespace {

using kelidra::CQuaternion;
using kelidra::CVector;
using kelidra::Formatted;
using kelidra::VectorX;
using kelidra::VectorY;
using kelidra::VectorZ;

constexpr float kUnitsInCentimetre = 1.19f;
constexpr float kOnTheGround = 0.1f;
constexpr int kLastKey = 8;
constexpr const char* kGestureFolder = "Gestures";  // not the one into which the user saves
constexpr double kStandUpSpeed = 5;
constexpr CVector kLeftArm{-1, 0, 0};

constexpr const char* kTrunkParts[] = {"center", "bassin", "ventre", "dos", "cou", "dummy-tet"};
constexpr const char* kLimbParts[] = {"cuisse", "jambe", "pied", "bras", "avbras", "main"};
// The parts that turn back by half of a joint's turn. An exported avatar needs tracks for them.
const std::map<std::string, std::string> kBlendParts = {
    {"cuisse", "fesse"}, {"jambe", "genou"}, {"bras", "epaul"}, {"avbras", "coude"}};

using Pose = std::map<std::string, CQuaternion>;  // by part

struct Gesture {
    std::string name;
    double speed = 0;
    std::map<int, std::vector<const Statement*>> lines;  // by key
};

struct Joints {
    CVector hip, thigh, shin, foot;  // on the left
};

CQuaternion Turn(const CVector& axis, double degrees) {
    CQuaternion turn;
    turn.FromAxisAngle(axis, static_cast<float>(degrees) * kelidra::kPi / 180);
    return turn;
}

CQuaternion Unit(const CQuaternion& q) {
    const float length = std::copysign(std::sqrt(q.Dot(q)), q.w);
    return {q.x / length, q.y / length, q.z / length, q.w / length};
}

CQuaternion Half(const CQuaternion& q) {
    return Unit({q.x, q.y, q.z, q.w + 1});
}

CVector Turned(const CQuaternion& turn, const CVector& vector) {
    kelidra::CMatrix matrix;
    matrix.FromQuaternion(turn);
    return matrix.Rotate(vector);
}

// The limb's twist is shared out as the editor's track ball does it.
Pose LeftArm(const Statement& line) {
    const CVector bone = Turned(Turn(VectorY, line.Number(3)).Times(Turn(VectorZ, 90 - line.Number(2))), kLeftArm);
    const CVector axis = kLeftArm.Cross(bone);
    const CQuaternion swing = Unit({axis.x, axis.y, axis.z, 1 + kLeftArm.Dot(bone)});
    const CQuaternion twist = Turn(kLeftArm, line.Number(4) / 2), turn = Turn(kLeftArm, line.Number(6) / 2);
    return {{"bras", swing.Times(twist)},
            {"avbras", twist.Times(Turn(VectorY, line.Number(5))).Times(turn)},
            {"main", turn.Times(Turn(VectorZ, line.Number(7))).Times(Turn(VectorX, 90))}};
}

Pose LeftLeg(const Statement& line) {
    const CQuaternion thigh = Turn(VectorX, -line.Number(2)).Times(Turn(VectorZ, -line.Number(3)));
    const CQuaternion knee = Turn(VectorX, line.Number(4));
    return {{"cuisse", thigh},
            {"jambe", knee},
            {"pied", thigh.Times(knee).Conjugate().Times(Turn(VectorX, line.Number(5)))}};
}

void AddLimb(Pose& pose, const std::string& side, const Pose& left) {
    for (const auto& [part, q] : left) {
        if (side != "right") pose[part + "-g"] = q;
        if (side != "left") pose[part + "-d"] = {q.x, -q.y, -q.z, q.w};
    }
}

// Only the parts that the lines name.
Pose PoseOf(const std::vector<const Statement*>& lines) {
    Pose pose;
    for (const Statement* line : lines) {
        const auto bent = [&] {
            return Turn(VectorX, line->Number(1))
                .Times(Turn(VectorZ, line->Number(2)))
                .Times(Turn(VectorY, -line->Number(3)));
        };
        if (line->Is("arm")) {
            AddLimb(pose, line->Word(1), LeftArm(*line));
        } else if (line->Is("leg")) {
            AddLimb(pose, line->Word(1), LeftLeg(*line));
        } else if (line->Is("hips")) {
            pose["bassin"] = bent();
        } else if (line->Is("back")) {
            pose["ventre"] = pose["dos"] = Half(bent());
        } else if (line->Is("head")) {
            pose["cou"] = pose["dummy-tet"] = Half(bent());
        } else if (!line->Is("hop")) {
            line->Fail("no such member");
        }
    }
    // The table's legs do not turn with the hips.
    for (const char* thigh : {"cuisse-g", "cuisse-d"})
        if (pose.contains("bassin")) pose[thigh] = pose["bassin"].Conjugate().Times(pose[thigh]);
    return pose;
}

// Where the hip must be for the feet to stay on their spot, the lower one on the ground.
CVector HipPlace(Pose pose, const Joints& joints) {
    const auto footShift = [&](const std::string& side, float mirror) {
        const auto bone = [=](CVector from, CVector to) {
            return CVector{mirror * (to.x - from.x), to.y - from.y, to.z - from.z};
        };
        const CQuaternion pelvis = pose["bassin"], thigh = pelvis.Times(pose["cuisse" + side]);
        return Turned(pelvis, bone(joints.hip, joints.thigh))
            .Plus(Turned(thigh, bone(joints.thigh, joints.shin)))
            .Plus(Turned(thigh.Times(pose["jambe" + side]), bone(joints.shin, joints.foot)))
            .Minus(bone(joints.hip, joints.foot));
    };
    const CVector left = footShift("-g", 1), right = footShift("-d", -1);
    return joints.hip.Minus({(left.x + right.x) / 2, std::min(left.y, right.y), (left.z + right.z) / 2});
}

float HopOf(const std::vector<const Statement*>& lines) {
    const auto hop = std::ranges::find_if(lines, [](const Statement* line) { return line->Is("hop"); });
    return hop == lines.end() ? 0 : static_cast<float>((*hop)->Number(1)) * kUnitsInCentimetre;
}

// The body without clothes, for what its pose needs in height.
class Doll {
  public:
    explicit Doll(const Model& body);
    // Above the ground on which it stands; `hip` is the place of the member "center".
    float LowestPoint(const Pose& pose, const CVector& hip) const;

  private:
    struct Limb {
        std::string name;
        size_t parent = 0;
        CVector pivot;                // from the parent's
        std::vector<CVector> points;  // from its own
    };
    std::vector<Limb> limbs;
};

// Models have the figure's left at +x, the editor at -x.
CVector VectorOf(const Vec& v) {
    return {static_cast<float>(-v.x), static_cast<float>(v.y), static_cast<float>(v.z)};
}

Doll::Doll(const Model& body) {
    for (const Part& part : body.parts) {
        const auto parent = std::ranges::find(body.parts, part.parent, &Part::name);
        const bool isRoot = parent == body.parts.end();
        Limb& limb = limbs.emplace_back(part.name, isRoot ? 0 : parent - body.parts.begin(),
                                        VectorOf(isRoot ? part.pivot : part.pivot - parent->pivot));
        for (const Triangle& triangle : part.triangles)
            for (const Corner& corner : triangle.corners) limb.points.push_back(VectorOf(corner.point - part.pivot));
    }
}

float Doll::LowestPoint(const Pose& pose, const CVector& hip) const {
    std::vector<std::pair<CQuaternion, CVector>> placed;  // turn and pivot in the scene
    float lowest = 0;
    for (const Limb& limb : limbs) {
        const auto turned = pose.find(limb.name);
        const CQuaternion own = turned == pose.end() ? CQuaternion{} : turned->second;
        if (placed.empty()) {
            placed.emplace_back(own, limb.pivot);
            continue;
        }
        const auto [turn, pivot] = placed[limb.parent];
        const CVector shift = limb.name == "center" ? hip : limb.pivot;
        placed.emplace_back(turn.Times(own), pivot.Plus(Turned(turn, shift)));
        kelidra::CMatrix matrix;
        matrix.FromQuaternion(placed.back().first);
        for (const CVector& point : limb.points)
            lowest = std::min(lowest, matrix.Rotate(point).y + placed.back().second.y);
    }
    return lowest;
}

struct Track {
    std::map<int, CQuaternion> rotations;
    std::map<int, CVector> positions;
};
using Tracks = std::map<std::string, Track>;

Tracks StandTracks(Pose standing, const Joints& joints) {
    Tracks tracks;
    for (const char* part : kTrunkParts) tracks[part].rotations[1] = standing[part];
    for (const std::string limb : kLimbParts)
        for (const char* side : {"-g", "-d"}) tracks[limb + side].rotations[1] = standing[limb + side];
    tracks["center"].positions[1] = joints.hip;
    return tracks;
}

CQuaternion Mixed(const CQuaternion& a, const CQuaternion& b, float share) {
    const float toB = std::copysign(share, a.Dot(b)), toA = 1 - share;
    return Unit({toA * a.x + toB * b.x, toA * a.y + toB * b.y, toA * a.z + toB * b.z, toA * a.w + toB * b.w});
}
CVector Mixed(const CVector& a, const CVector& b, float share) {
    return a.Scaled(1 - share).Plus(b.Scaled(share));
}

// Between two keys, evenly.
template <typename Value>
Value ValueAt(const std::map<int, Value>& keys, int key) {
    const auto after = keys.lower_bound(key);
    if (after == keys.end()) return keys.rbegin()->second;
    if (after->first == key || after == keys.begin()) return after->second;
    const auto before = std::prev(after);
    return Mixed(before->second, after->second, float(key - before->first) / float(after->first - before->first));
}

// Lifts the avatar where it would sink into the ground, as the editor does for gestures that are made there. It then
// needs every key: the last of those that dip would hold it up until the end.
void KeepAboveGround(Tracks& tracks, const Joints& joints, const Doll& doll, Pose standing) {
    const std::map<int, CVector> places =
        tracks.contains("center") ? tracks["center"].positions : std::map<int, CVector>{{0, joints.hip}};
    std::map<int, CVector> above;
    bool dips = false;
    for (int key = 0; key <= kLastKey; ++key) {
        Pose pose = standing;
        for (const auto& [part, track] : tracks) pose[part] = ValueAt(track.rotations, key);
        const CVector hip = ValueAt(places, key);
        const float depth = doll.LowestPoint(pose, hip);
        dips |= depth < -kOnTheGround;
        above[key] = hip.Minus({0, depth, 0});
    }
    if (!dips) return;
    tracks["center"].positions = above;
    for (int key : {0, kLastKey}) tracks["center"].rotations[key] = standing["center"];
}

Tracks GestureTracks(const Gesture& gesture, Pose standing, const Joints& joints, const Doll& doll) {
    Tracks tracks;
    for (const auto& [key, lines] : gesture.lines) {
        const Pose pose = PoseOf(lines);
        for (const auto& [part, rotation] : pose) tracks[part].rotations[key] = rotation;
        if (pose.contains("cuisse-g"))
            tracks["center"].positions[key] = HipPlace(pose, joints).Plus({0, HopOf(lines), 0});
    }
    for (auto& [part, track] : tracks) {
        for (int key : {0, kLastKey}) {
            track.rotations[key] = standing[part];
            if (!track.positions.empty()) track.positions[key] = joints.hip;
        }
    }
    for (const auto& [joint, blend] : kBlendParts) {
        for (const char* side : {"-g", "-d"}) {
            if (!tracks.contains(joint + side)) continue;
            for (const auto& [key, q] : tracks[joint + side].rotations)
                tracks[blend + side].rotations[key] = Half(Unit(q).Conjugate());
        }
    }
    KeepAboveGround(tracks, joints, doll, standing);
    return tracks;
}

void WriteGesture(const DataFolder& data, const std::string& folder, const std::string& name, int length, double speed,
                  const Tracks& tracks) {
    std::string text = Formatted("[TYPE]\nVARNEL\n[Sequence]\nName,%s\nLength,%d\nNbMembers,%zu\nSpeed,%.4f\n",
                                 name.c_str(), length, tracks.size(), speed / 1000);
    int number = 0;
    for (const auto& [part, track] : tracks) {
        text += Formatted("[Member%d]\nName,%s\nQuaternions,%zu\n", number++, part.c_str(), track.rotations.size());
        for (const auto& [key, q] : track.rotations)
            text += Formatted("%d,%.4f,%.4f,%.4f,%.4f\n", key, q.x, q.y, q.z, q.w);
        if (!track.positions.empty()) text += Formatted("Positions,%zu\n", track.positions.size());
        for (const auto& [key, p] : track.positions) text += Formatted("%d,%.4f,%.4f,%.4f\n", key, p.x, p.y, p.z);
    }
    data.WriteText(folder + "\\" + name + ".Gsq", text);
}

CVector JointOf(const std::vector<Statement>& figure, const std::string& name) {
    const auto joint =
        std::ranges::find_if(figure, [&](const Statement& line) { return line.Is("joint") && line.Word(1) == name; });
    if (joint == figure.end()) throw std::runtime_error("the figure has no joint " + name);
    return CVector(-joint->Number(3), joint->Number(4), joint->Number(5)).Scaled(kUnitsInCentimetre);
}

// The first is the stand.
std::vector<Gesture> ReadGestures(const std::vector<Statement>& table) {
    std::vector<Gesture> gestures(1);
    std::vector<double> keys = {0};
    for (const Statement& line : table) {
        if (line.Is("gesture")) {
            gestures.push_back({line.Word(1), line.Number(2)});
        } else if (line.Is("at")) {
            keys = line.NumbersFrom(1);
        } else if (!line.Is("stand")) {
            for (double key : keys) gestures.back().lines[static_cast<int>(key)].push_back(&line);
        }
    }
    return gestures;
}

}  // namespace

void MakeGestures(const std::vector<Statement>& poses, const std::vector<Statement>& figure, const Model& body,
                  const DataFolder& data) {
    const Joints joints{JointOf(figure, "hip"), JointOf(figure, "Thigh"), JointOf(figure, "Shin"),
                        JointOf(figure, "Foot")};
    std::vector<Gesture> gestures = ReadGestures(poses);
    const Pose standing = PoseOf(gestures[0].lines[0]);
    const Doll doll(body);
    WriteGesture(data, "Body", "Stand", 1, kStandUpSpeed, StandTracks(standing, joints));
    for (const Gesture& gesture : std::span(gestures).subspan(1))
        WriteGesture(data, kGestureFolder, gesture.name, kLastKey, gesture.speed,
                     GestureTracks(gesture, standing, joints, doll));
}

std::string GestureListOf(const std::vector<Statement>& poses) {
    std::string text = "[GESTURES]\n";
    for (const Statement& line : poses)
        if (line.Is("gesture"))
            text += Formatted("%s\\%s.Gsq,%.4f\n", kGestureFolder, line.Word(1).c_str(), line.Number(2) / 1000);
    return text;
}
