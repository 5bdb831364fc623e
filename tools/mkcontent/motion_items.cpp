#include "tools/mkcontent/motion_items.h"

#include <fstream>
#include <stdexcept>

#include "tools/mkcontent/skeleton.h"
#include "tools/mkcontent/text.h"

namespace {

constexpr int kFrames = 30;
// A file begins with the left foot flat on the ground and the right one at its highest, which Leg Lift measures by.
constexpr double kFirstPhase = 0.18;
constexpr double kTurn = 2 * std::numbers::pi;

// Lengths in centimetres of the figure's table, angles in degrees. The phase of a foot runs from 0 to 1; it pushes
// in the first half.
//
// The walk generator moves the figure by the ankle that moves back, by the slower one when both do, and holds such a
// foot on the ground. So an ankle moves back only while it stands, and in a walk both turn round at the same moment.
struct Walk {
    std::string name;
    std::map<std::string, double> settings;
    std::vector<double> pitch;  // of a foot: phases and angles, toes down counting up

    double operator[](const std::string& setting) const {
        const auto found = settings.find(setting);
        if (found == settings.end()) throw std::runtime_error(name + " has no " + setting);
        return found->second;
    }
};

class Walker {
  public:
    Walker(const BodyTable& body, const Walk& walk) : walk(walk), skeleton(body), scale(body["scale"]) {}

    std::string Text() {
        std::vector<Frame> frames;
        for (int frame = 0; frame < kFrames; ++frame) {
            frames.push_back(At(kFirstPhase + double(frame % (kFrames - 1)) / (kFrames - 1)));
        }

        const double thigh = Length(skeleton.Joint("lShin").centre - skeleton.Joint("lThigh").centre);
        std::string text = Format("{\nversion\n\t{\n\tnumber 4\n\t}\nclearFigureKeys %d\nthighLength %g\ncanonType 8\n",
                                  kFrames, thigh * scale);
        for (const std::string& part : skeleton.PosedParts()) {
            text += Format("actor %s\n\t{\n\tchannels\n\t\t{\n", part.c_str());
            for (char letter : skeleton.Joint(part).order)
                text += Track(frames, 'r', letter, [&](const Frame& frame) {
                    const auto found = frame.pose.find(part);
                    return found == frame.pose.end() ? 0 : found->second[size_t(letter - 'x')];
                });
            for (size_t axis = 0; part == "hip" && axis < 3; ++axis)
                text += Track(frames, 't', "xyz"[axis], [&](const Frame& frame) { return frame.hip[axis] * scale; });
            text += "\t\t}\n\t}\n";
        }
        return text + "figure \n\t{\n\t}\n}\n";
    }

  private:
    struct Frame {
        Pose pose;
        Vec hip;  // how far it has moved
    };

    template <typename Value>
    static std::string Track(const std::vector<Frame>& frames, char kind, char letter, const Value& value) {
        const char* type = kind == 'r' ? "rotate" : "translate";
        std::string text = Format("\t\t%s%c %c%s\n\t\t\t{\n\t\t\tkeys\n\t\t\t\t{\n", type, letter - 32, letter,
                                  kind == 'r' ? "rot" : "tran");
        bool isStill = true;
        for (const Frame& frame : frames) isStill = isStill && value(frame) == value(frames[0]);
        for (size_t i = 0; i < (isStill ? 1 : frames.size()); ++i)
            text += Format("\t\t\t\tk %d %.5g\n", int(i), value(frames[i]));
        return text + "\t\t\t\t}\n\t\t\t}\n";
    }

    // ---- Feet ----

    // From the ankle.
    static constexpr Vec kHeel = {0, -8.5, -4.2}, kBall = {0, -8.5, 15.8};

    double Pitch(double phase) const {
        const std::vector<double>& p = walk.pitch;
        size_t i = 0;
        while (i + 4 < p.size() && p[i + 2] < phase) i += 2;
        return Mix(p[i + 1], p[i + 3], Smooth(p[i], p[i + 2], phase));
    }

    // The toes stay flat on the ground, and straighten in the air.
    double ToeTurn(double phase) const {
        return -std::max(Pitch(phase), 0.0) * (1 - Smooth(0.05, 0.2, phase - walk["off"]));
    }

    // How far below the ankle the foot reaches: to its heel, its ball or the tip of the toes.
    double Depth(double phase) const {
        const Turn foot({Pitch(phase), 0, 0}), toes({Pitch(phase) + ToeTurn(phase), 0, 0});
        const double ball = foot.Apply(kBall).y;
        return -std::min({foot.Apply(kHeel).y, ball, ball + toes.Apply({0, 0, 6}).y});
    }

    // How much of its way back the ankle has gone at a share of that time: evenly, but for the turns at both ends.
    double Pushed(double share) const {
        if (share > 0.5) return 1 - Pushed(1 - share);
        const double turn = walk["turn"] / walk["stance"];
        return (share < turn ? share * share / (2 * turn) : share - turn / 2) / (1 - turn);
    }

    // Against the body, which halts while the ankles turn round: so the hip goes on evenly.
    double HipForward(double phase) const {
        const double share = 2 * phase - std::floor(2 * phase);
        return walk["step"] * (share - Pushed(share));
    }

    // Where the ankle is against its place at rest.
    Vec AnkleAt(double phase) const {
        const double stance = walk["stance"], landing = (0.5 - stance) / 2;
        const double time = phase < landing ? phase + 1 : phase, since = time - landing;
        const double swung = Mix(Smooth(stance, 1, since), (since - stance) / (1 - stance), walk["snap"]);
        const double back = since < stance ? Pushed(since / stance) : 1 - swung;
        const double inTheAir = std::max(time - walk["off"], 0.0) / (1 + landing - walk["off"]);
        const double rise =
            Smooth(0, 0.25, inTheAir) * std::sin(kTurn / 2 * std::pow(inTheAir, 0.6));  // most of it early
        const double clearance = walk["lift"] * rise;
        return {0, Depth(phase) + kBall.y + clearance, walk["ahead"] + walk["step"] * (0.5 - back)};
    }

    // Turns thigh, shin and foot until heel, ball and ankle lie where they should.
    void PlaceFoot(Frame& frame, const std::string& side, double phase) const {
        phase -= std::floor(phase);
        const Vec move = AnkleAt(phase);
        const double mirror = side == "l" ? 1 : -1;
        const Vec ankle = skeleton.Joint("lFoot").centre;
        const Vec points[] = {{0, 0, 0}, {0, -5, 15}, {6, -5, 0}};
        const Turn turn({Pitch(phase), 0, 0}), out({0, mirror * walk["toesOut"], 0});
        const auto sided = [&](Vec v) { return Vec{v.x * mirror, v.y, v.z}; };

        const std::string thigh = side + "Thigh", shin = side + "Shin", foot = side + "Foot";
        std::array<double*, 6> angles = {&frame.pose[thigh].x, &frame.pose[thigh].z, &frame.pose[shin].x,
                                         &frame.pose[foot].x,  &frame.pose[foot].y,  &frame.pose[foot].z};

        // A first answer in the plane, the knee in front.
        const double upper = Length(skeleton.Joint(thigh).centre - skeleton.Joint(shin).centre);
        const double lower = Length(skeleton.Joint(shin).centre - ankle);
        const double down = upper + lower + frame.hip.y - move.y, ahead = move.z - frame.hip.z;
        const double reach = std::min(std::hypot(down, ahead), (upper + lower) * 0.999);
        const auto corner = [](double a, double b, double opposite) {
            return Degrees(std::acos((a * a + b * b - opposite * opposite) / (2 * a * b)));
        };
        frame.pose[thigh].x = -Degrees(std::atan2(ahead, down)) - corner(upper, reach, lower);
        frame.pose[shin].x = 180 - corner(upper, lower, reach);
        frame.pose[foot].x = Pitch(phase) - frame.pose[thigh].x - frame.pose[shin].x;
        frame.pose[thigh].y = -frame.pose["hip"].y + mirror * walk["toesOut"] / 2;
        const auto misses = [&] {
            std::array<double, 9> result;
            for (size_t i = 0; i < 3; ++i) {
                const Vec wish =
                    sided({walk["track"], ankle.y, ankle.z}) + move + out.Apply(turn.Apply(sided(points[i])));
                const Vec miss = skeleton.Placed(sided(ankle + points[i]), foot, frame.pose) + frame.hip - wish;
                for (size_t axis = 0; axis < 3; ++axis) result[3 * i + axis] = miss[axis];
            }
            return result;
        };
        for (int round = 0; round < 8; ++round) {
            constexpr double kSmall = 0.01, kDamping = 0.002;
            const std::array<double, 9> now = misses();
            std::array<std::array<double, 9>, 6> slopes;
            for (size_t i = 0; i < 6; ++i) {
                *angles[i] += kSmall;
                slopes[i] = misses();
                for (size_t k = 0; k < 9; ++k) slopes[i][k] = (slopes[i][k] - now[k]) / kSmall;
                *angles[i] -= kSmall;
            }
            std::array<std::array<double, 7>, 6> rows{};
            for (size_t i = 0; i < 6; ++i) {
                for (size_t j = 0; j < 6; ++j)
                    for (size_t k = 0; k < 9; ++k) rows[i][j] += slopes[i][k] * slopes[j][k];
                for (size_t k = 0; k < 9; ++k) rows[i][6] -= slopes[i][k] * now[k];
                rows[i][i] += kDamping;
            }
            Solve(rows);
            for (size_t i = 0; i < 6; ++i) *angles[i] += std::clamp(rows[i][6], -15.0, 15.0);
            frame.pose[shin].x = std::max(frame.pose[shin].x, 3.0);  // knees don't bend backwards
        }
        frame.pose[side + "Toe"] = {ToeTurn(phase), 0, 0};
    }

    // Gauss elimination of a positive definite system; the answers stand in the last column.
    static void Solve(std::array<std::array<double, 7>, 6>& rows) {
        for (size_t i = 0; i < 6; ++i) {
            const double pivot = rows[i][i];
            for (double& value : rows[i]) value /= pivot;
            for (size_t j = 0; j < 6; ++j) {
                if (j == i) continue;
                const double factor = rows[j][i];
                for (size_t k = 0; k < 7; ++k) rows[j][k] -= factor * rows[i][k];
            }
        }
    }

    // ---- The whole figure ----

    Frame At(double phase) const {
        Frame frame;
        const double side = std::cos(kTurn * phase), lean = walk["lean"], hipTurn = walk["hipTurn"];
        const double over = std::sin(kTurn * (phase - 0.06)), beat = std::cos(2 * kTurn * (phase - walk["low"]));
        frame.hip = {walk["sway"] * over, -walk["crouch"] - walk["bounce"] * beat, HipForward(phase)};
        frame.pose["hip"] = {lean * 0.3, -hipTurn * side, walk["hipDrop"] * over};
        PlaceFoot(frame, "l", phase);
        PlaceFoot(frame, "r", phase + 0.5);

        const double turn = hipTurn + walk["chestTurn"];
        frame.pose["abdomen"] = {lean * 0.35, turn * 0.5 * side, -walk["hipDrop"] * over * 0.6};
        frame.pose["chest"] = {lean * 0.35, turn * 0.5 * side, -walk["hipDrop"] * over * 0.5};
        frame.pose["neck"] = {walk["headDown"] * 0.5 - lean * 0.3, -walk["chestTurn"] * 0.5 * side, 0};
        frame.pose["head"] = {walk["headDown"] * 0.5 - lean * 0.5 - 1.2 * beat, -walk["chestTurn"] * 0.5 * side, 0};
        for (const char* arm : {"l", "r"}) {
            // Against the leg of its side. The elbow follows a little later.
            const double mirror = arm[0] == 'l' ? 1 : -1;
            const double swing = side * mirror, late = std::cos(kTurn * (phase - 0.05)) * mirror;
            const std::string name = arm;
            frame.pose[name + "Collar"] = {0, mirror * walk["armSwing"] * 0.12 * swing, 0};
            frame.pose[name + "Shldr"] = {walk["armTwist"], mirror * (walk["armSwing"] * swing - walk["armAhead"]),
                                          mirror * -walk["armDown"]};
            frame.pose[name + "ForeArm"] = {0, mirror * -(walk["elbow"] - walk["elbowSwing"] * late), 0};
            frame.pose[name + "Hand"] = {0, 0, mirror * -4};
            for (const char* finger : {"Index", "Mid", "Ring", "Pinky"})
                for (const char* joint : {"1", "2", "3"})
                    frame.pose[name + finger + joint] = {0, 0, mirror * -walk["fingers"]};
        }
        return frame;
    }

    Walk walk;
    Skeleton skeleton;
    double scale;
};

std::string StyleText(const std::vector<double>& settings, const std::map<std::string, double>& levels) {
    static constexpr const char* kNames[] = {"HeadBounce", "ArmSwing", "ArmOut", "HipSwing", "LegLift", "Stride"};
    std::string text = "WALKSTYLE_VERSION  1\n";
    for (size_t i = 0; i < settings.size(); ++i) text += Format("%s %f\n", kNames[i], settings[i]);
    for (const auto& [name, weight] : levels) text += Format("STYLE_LEVEL %f\n%s\n", weight, name.c_str());
    return text;
}

}  // namespace

std::vector<LibraryItem> MakeWalks(const std::string& tablePath, const BodyTable& body) {
    std::ifstream file(tablePath);
    if (!file) throw std::runtime_error("cannot open " + tablePath);
    std::vector<Walk> walks;
    std::vector<LibraryItem> items;
    for (std::string line; std::getline(file, line);) {
        const std::vector<std::string> words = Words(line);
        if (words.empty()) continue;
        if (words[0] == "walk") {
            walks.push_back({words[1], {}, {}});
        } else if (words[0] == "style") {
            std::map<std::string, double> shares;  // of all walks but the first, which the styles start from
            for (size_t i = 1; i < walks.size(); ++i) shares[walks[i].name] = 0;
            for (size_t i = 8; i < words.size(); ++i) {
                const size_t equals = words[i].find('=');
                shares.at(words[i].substr(0, equals)) = std::stod(words[i].substr(equals + 1));
            }
            items.push_back({"walks/" + words[1] + ".twk", StyleText(Numbers(words, 2, 6), shares)});
        } else if (words[0] == "pitch") {
            walks.back().pitch = Numbers(words, 1);
        } else {
            for (size_t i = 0; i + 1 < words.size(); i += 2)
                walks.back().settings[words[i]] = Numbers(words, i + 1, 1)[0];
        }
    }
    for (const Walk& walk : walks)
        items.push_back({"libraries/pose/Walk Designer/" + walk.name + ".tv2", Walker(body, walk).Text()});
    return items;
}
