#include "tools/mkcontent/motion_items.h"

#include <fstream>
#include <stdexcept>

#include "tools/mkcontent/skeleton.h"
#include "tools/mkcontent/text.h"

namespace {

constexpr int kFrames = 30;
constexpr double kTurn = 2 * std::numbers::pi;

struct Walk {
    std::string name;
    double step, lift, crouch, bounce, sway, armSwing, elbow, lean, hipTurn;
};

// One frame: the turns of all parts, and how far hip and feet have moved from where they stand.
struct WalkFrame {
    Pose pose;
    std::map<std::string, Vec> moves;
};

class Walker {
  public:
    Walker(const BodyTable& body, const Walk& walk) : walk(walk), skeleton(body), scale(body["scale"]) {}

    std::string Text() const {
        std::vector<WalkFrame> frames;
        for (int frame = 0; frame < kFrames; ++frame) frames.push_back(At(double(frame) / (kFrames - 1)));

        std::string text =
            Format("{\nversion\n\t{\n\tnumber 4\n\t}\nclearFigureKeys %d\nthighLength %g\n", kFrames, thigh * scale);
        for (const std::string& part : skeleton.Parts()) {
            text += Format("actor %s\n\t{\n\tchannels\n\t\t{\n", part.c_str());
            for (char letter : skeleton.Joint(part).order) {
                const size_t axis = size_t(letter - 'x');
                text += Track(frames, 'r', letter, [&](const WalkFrame& f) {
                    const auto found = f.pose.find(part);
                    return found == f.pose.end() ? 0 : found->second[axis];
                });
            }
            if (frames[0].moves.contains(part)) {
                for (size_t axis = 0; axis < 3; ++axis)
                    text += Track(frames, 't', "xyz"[axis], [&](const WalkFrame& f) { return f.moves.at(part)[axis]; });
            }
            text += "\t\t}\n\t}\n";
        }
        return text + "figure \n\t{\n\t}\n}\n";
    }

  private:
    template <typename Value>
    static std::string Track(const std::vector<WalkFrame>& frames, char kind, char letter, const Value& value) {
        const char* type = kind == 'r' ? "rotate" : "translate";
        std::string text = Format("\t\t%s%c %c%s\n\t\t\t{\n\t\t\tkeys\n\t\t\t\t{\n", type, letter - 32, letter,
                                  kind == 'r' ? "rot" : "tran");
        bool isStill = true;
        for (const WalkFrame& frame : frames) isStill = isStill && value(frame) == value(frames[0]);
        for (size_t i = 0; i < (isStill ? 1 : frames.size()); ++i)
            text += Format("\t\t\t\tk %d %.5g\n", int(i), value(frames[i]));
        return text + "\t\t\t\t}\n\t\t\t}\n";
    }

    // Half of the cycle the foot stands and the body moves on over it; then it swings to the front.
    Vec FootMove(double phase) const {
        phase -= std::floor(phase);
        if (phase < 0.5) return {0, 0, walk.step * (1 - 4 * phase)};
        const double swing = (phase - 0.5) * 2, way = swing * swing * (3 - 2 * swing);
        return {0, walk.lift * std::sin(std::numbers::pi * swing), walk.step * (2 * way - 1)};
    }

    // Thigh and shin reach from the hip to the ankle, the knee in front.
    void BendLeg(WalkFrame& frame, const std::string& side, const Vec& hipMove, double phase) const {
        const Vec move = FootMove(phase);
        frame.moves[side + "Foot"] = move;
        const double down = thigh + shin - (move.y - hipMove.y) / scale, forward = (move.z - hipMove.z) / scale;
        const double reach = std::min(std::hypot(down, forward), (thigh + shin) * 0.9995);
        const double knee = std::acos((thigh * thigh + shin * shin - reach * reach) / (2 * thigh * shin));
        const double hip = std::acos((thigh * thigh + reach * reach - shin * shin) / (2 * thigh * reach));
        const double thighTurn = -Degrees(std::atan2(forward, down) + hip), shinTurn = 180 - Degrees(knee);
        const double swing = phase - std::floor(phase) - 0.5;
        const double pitch =
            swing > 0 ? 30 * std::sin(kTurn * swing) * (1 - 1.4 * swing * 2) : 0;  // toes down, then up
        frame.pose[side + "Thigh"] = {thighTurn, 0, 0};
        frame.pose[side + "Shin"] = {shinTurn, 0, 0};
        frame.pose[side + "Foot"] = {pitch - thighTurn - shinTurn - walk.lean * 0.3, 0, 0};
    }

    WalkFrame At(double phase) const {
        WalkFrame frame;
        const double side = std::cos(kTurn * phase), beat = std::cos(2 * kTurn * phase);
        const Vec hip = {-walk.sway * std::sin(kTurn * phase), -walk.crouch - walk.bounce * (1 + beat), 0};
        frame.moves["hip"] = hip;
        BendLeg(frame, "l", hip, phase);
        BendLeg(frame, "r", hip, phase + 0.5);
        frame.pose["hip"] = {walk.lean * 0.3, -walk.hipTurn * side, 0};
        frame.pose["abdomen"] = {walk.lean * 0.3, walk.hipTurn * side, 0};
        frame.pose["chest"] = {walk.lean * 0.4, walk.hipTurn * side, 0};
        frame.pose["head"] = {-walk.lean * 0.7, -walk.hipTurn * side, 0};
        for (const char* arm : {"l", "r"}) {
            const double mirror = arm[0] == 'l' ? 1 : -1, swing = side * mirror;  // against the leg of its side
            frame.pose[arm + std::string("Shldr")] = {10, mirror * (walk.armSwing * swing - 4), mirror * -76};
            frame.pose[arm + std::string("ForeArm")] = {0, mirror * -(walk.elbow - 0.3 * walk.armSwing * swing), 0};
            for (const char* finger : {"Index", "Mid", "Ring", "Pinky"})
                for (const char* joint : {"1", "2", "3"})
                    frame.pose[arm + std::string(finger) + joint] = {0, 0, mirror * -20};
        }
        return frame;
    }

    Walk walk;
    Skeleton skeleton;
    double scale;
    double thigh = skeleton.Joint("lThigh").centre.y - skeleton.Joint("lShin").centre.y;
    double shin = skeleton.Joint("lShin").centre.y - skeleton.Joint("lFoot").centre.y;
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
    std::vector<LibraryItem> items;
    std::map<std::string, double> levels;  // all walks but the first, which the styles start from
    for (std::string line; std::getline(file, line);) {
        const std::vector<std::string> words = Words(line);
        if (words.empty()) continue;
        if (words[0] == "walk") {
            const std::vector<double> n = Numbers(words, 2, 9);
            const Walk walk = {words[1], n[0], n[1], n[2], n[3], n[4], n[5], n[6], n[7], n[8]};
            if (!items.empty()) levels[walk.name] = 0;
            items.push_back({"libraries/pose/Walk Designer/" + walk.name + ".tv2", Walker(body, walk).Text()});
        } else if (words[0] == "style") {
            std::map<std::string, double> shares = levels;
            for (size_t i = 8; i < words.size(); ++i) {
                const size_t equals = words[i].find('=');
                shares.at(words[i].substr(0, equals)) = std::stod(words[i].substr(equals + 1));
            }
            items.push_back({"walks/" + words[1] + ".twk", StyleText(Numbers(words, 2, 6), shares)});
        } else {
            throw std::runtime_error(tablePath + ": unknown keyword " + words[0]);
        }
    }
    return items;
}
