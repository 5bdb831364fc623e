#include "tools/mkcontent/motion_items.h"

#include <fstream>
#include <stdexcept>

#include "tools/mkcontent/skeleton.h"
#include "tools/mkcontent/text.h"

namespace {

constexpr int kFrames = 30;
constexpr double kTurn = 2 * std::numbers::pi;

// Lengths in centimetres of the figure's table, angles in degrees. The cycle runs from 0 to 1 and begins when the left
// foot comes down.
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
            const bool isLast = frame == kFrames - 1;
            frames.push_back(isLast ? frames[0] : At(double(frame) / (kFrames - 1), frames));
        }

        const double thigh = Length(skeleton.Joint("lShin").centre - skeleton.Joint("lThigh").centre);
        std::string text =
            Format("{\nversion\n\t{\n\tnumber 4\n\t}\nclearFigureKeys %d\nthighLength %g\n", kFrames, thigh * scale);
        for (const std::string& part : skeleton.Parts()) {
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

    struct FootPlace {
        Vec ankle;  // against where it is at rest
        double pitch = 0;
    };

    double Pitch(double phase) const {
        const std::vector<double>& p = walk.pitch;
        size_t i = 0;
        while (i + 4 < p.size() && p[i + 2] < phase) i += 2;
        return Mix(p[i + 1], p[i + 3], Smooth(p[i], p[i + 2], phase));
    }

    // A foot on the ground stays where it is while the body moves on, and rolls over its heel and its ball.
    FootPlace Standing(double phase) const {
        const double pitch = Pitch(phase), stride = walk["stride"];
        const Vec pivot = {0, -8.5, pitch < 0 ? -4.2 : 15.8};  // from the ankle
        Vec ankle = pivot - Turn({pitch, 0, 0}).Apply(pivot);
        ankle.z += walk["ahead"] + stride * (walk["stance"] / 2 - phase);
        return {ankle, pitch};
    }

    FootPlace FootAt(double phase) const {
        phase -= std::floor(phase);
        const double stance = walk["stance"];
        if (phase <= stance) return Standing(phase);

        // Through the air, beginning and ending as fast as the ground.
        constexpr double kStep = 0.001;
        const double length = 1 - stance, t = (phase - stance) / length, t2 = t * t, t3 = t2 * t;
        const Vec from = Standing(stance).ankle, to = Standing(0).ankle;
        const Vec leaving = (from - Standing(stance - kStep).ankle) * (length / kStep);
        const Vec landing = (Standing(kStep).ankle - to) * (length / kStep);
        Vec ankle =
            from * (2 * t3 - 3 * t2 + 1) + leaving * (t3 - 2 * t2 + t) + to * (3 * t2 - 2 * t3) + landing * (t3 - t2);
        ankle.y += walk["lift"] * std::pow(std::sin(std::numbers::pi * t), 2);
        return {ankle, Pitch(phase)};
    }

    // Turns thigh, shin and foot until heel, ball and ankle lie where they should.
    void PlaceFoot(Frame& frame, const std::string& side, double phase) const {
        const FootPlace place = FootAt(phase);
        const double mirror = side == "l" ? 1 : -1;
        const Vec ankle = skeleton.Joint("lFoot").centre;
        const Vec points[] = {{0, 0, 0}, {0, -5, 15}, {6, -5, 0}};
        const Turn turn({place.pitch, 0, 0}), out({0, mirror * walk["toesOut"], 0});
        const auto sided = [&](Vec v) { return Vec{v.x * mirror, v.y, v.z}; };

        const std::string thigh = side + "Thigh", shin = side + "Shin", foot = side + "Foot";
        std::array<double*, 6> angles = {&frame.pose[thigh].x, &frame.pose[thigh].z, &frame.pose[shin].x,
                                         &frame.pose[foot].x,  &frame.pose[foot].y,  &frame.pose[foot].z};
        frame.pose[thigh].y = -frame.pose["hip"].y + mirror * walk["toesOut"] / 2;
        const auto misses = [&] {
            std::array<double, 9> result;
            for (size_t i = 0; i < 3; ++i) {
                const Vec wish =
                    sided({walk["track"], ankle.y, ankle.z}) + place.ankle + out.Apply(turn.Apply(sided(points[i])));
                const Vec miss = skeleton.Placed(sided(ankle + points[i]), foot, frame.pose) + frame.hip - wish;
                for (size_t axis = 0; axis < 3; ++axis) result[3 * i + axis] = miss[axis];
            }
            return result;
        };
        for (int round = 0; round < 12; ++round) {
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
        }
        // The toes stay flat on the ground, and straighten in the air.
        const double late = phase - std::floor(phase) - walk["stance"];
        frame.pose[side + "Toe"] = {-std::max(place.pitch, 0.0) * (1 - Smooth(0, 0.12, late)), 0, 0};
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

    Frame At(double phase, const std::vector<Frame>& before) const {
        Frame frame;
        const double side = std::cos(kTurn * phase), lean = walk["lean"], hipTurn = walk["hipTurn"];
        const double over = std::sin(kTurn * (phase - 0.06)), beat = std::cos(2 * kTurn * (phase - walk["low"]));
        frame.hip = {walk["sway"] * over, -walk["crouch"] - walk["bounce"] * beat, 0};
        frame.pose["hip"] = {lean * 0.3, -hipTurn * side, walk["hipDrop"] * over};
        for (const char* leg : {"l", "r"}) {
            for (const char* part : {"Thigh", "Shin", "Foot"}) {
                const std::string name = leg + std::string(part);
                frame.pose[name] = !before.empty()  ? before.back().pose.at(name)
                                   : name[1] == 'T' ? Vec{-25, 0, 0}
                                   : name[1] == 'S' ? Vec{35, 0, 0}
                                                    : Vec{};
            }
            PlaceFoot(frame, leg, phase + (leg[0] == 'l' ? 0 : 0.5));
        }
        const double turn = hipTurn + walk["chestTurn"];
        frame.pose["abdomen"] = {lean * 0.35, turn * 0.5 * side, -walk["hipDrop"] * over * 0.6};
        frame.pose["chest"] = {lean * 0.35, turn * 0.5 * side, -walk["hipDrop"] * over * 0.5};
        frame.pose["neck"] = {-lean * 0.3, -walk["chestTurn"] * 0.5 * side, 0};
        frame.pose["head"] = {-lean * 0.5 - 1.2 * beat, -walk["chestTurn"] * 0.5 * side, 0};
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
