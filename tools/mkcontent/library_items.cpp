#include "tools/mkcontent/library_items.h"

#include <fstream>
#include <functional>
#include <stdexcept>

#include "tools/mkcontent/body_mesh.h"
#include "tools/mkcontent/scene_text.h"
#include "tools/mkcontent/skeleton.h"
#include "tools/mkcontent/text.h"

namespace {

const char* const kFingers[] = {"Index", "Mid", "Ring", "Pinky"};

// Right hand or leg: turns about y and z run the other way.
Vec OnSide(const Vec& degrees, char side) {
    return side == 'r' ? Vec{degrees.x, -degrees.y, -degrees.z} : degrees;
}

std::string Key(const char* type, const std::string& name, double value) {
    return Format("\t\t%s %s\n\t\t\t{\n\t\t\tkeys\n\t\t\t\t{\n\t\t\t\tk 0 %g\n\t\t\t\t}\n\t\t\t}\n", type, name.c_str(),
                  value);
}

const std::string kStart = "{\nversion\n\t{\n\tnumber 4\n\t}\n";

std::string ActorTurns(const Skeleton& skeleton, const std::string& part, const Vec& degrees,
                       const std::string& more = "") {
    std::string text = Format("actor %s\n\t{\n\tchannels\n\t\t{\n", part.c_str());
    for (char letter : skeleton.Joint(part).order) {
        const std::string type = std::string("rotate") + char(letter - 32);
        text += Key(type.c_str(), letter + std::string("rot"), degrees[size_t(letter - 'x')]);
    }
    return text + more + "\t\t}\n\t}\n";
}

class Library {
  public:
    explicit Library(const BodyTable& table) : body(table), skeleton(table) {}

    void Read(const std::string& line) {
        std::vector<std::string> words = Words(line);
        if (words.empty()) return;
        const std::string keyword = words[0];
        if (keyword == "pose" || keyword == "lights") {
            Finish();
            name = Rest(line, keyword);
            (keyword == "pose" ? isPose : isLights) = true;
        } else if (keyword == "hand" || keyword == "face" || keyword == "view") {
            Finish();
            SplitName(words);
            if (keyword == "hand") return AddHand(Numbers(words, 0, 19));
            if (keyword == "face") return AddFace(words);
            AddView(Numbers(words, 0, 8));
        } else if (keyword == "light" && isLights) {
            const std::vector<double> n = Numbers(words, 2, 7);
            lights.push_back({words[1], n[0], n[1], {n[2], n[3], n[4]}, n[5], n[6]});
        } else if (isPose) {
            AddTurn(words);
        } else {
            throw std::runtime_error("unknown keyword " + keyword);
        }
    }

    // The pose or the lights that were collected line by line.
    void Finish() {
        if (isPose) WritePose();
        if (isLights) WriteLights();
        isPose = isLights = false;
        pose.clear();
        lights.clear();
    }

    std::vector<LibraryItem> items;

  private:
    static std::string Rest(const std::string& line, const std::string& keyword) {
        std::string text = line.substr(line.find(keyword) + keyword.size());
        text.erase(0, text.find_first_not_of(' '));
        text.erase(text.find_last_not_of(' ') + 1);
        return text;
    }

    // A name may hold blanks; it ends where numbers or settings begin.
    void SplitName(std::vector<std::string>& words) {
        size_t first = 1;
        name.clear();
        for (; first < words.size(); ++first) {
            const std::string& word = words[first];
            const bool isNumber =
                std::isdigit(static_cast<unsigned char>(word.back())) && word.find('/') == std::string::npos;
            if (isNumber || word.find('=') != std::string::npos) break;
            name += (name.empty() ? "" : " ") + word;
        }
        words.erase(words.begin(), words.begin() + long(first));
    }

    // ---- Poses and hands ----

    void Turn(const std::string& part, const Vec& degrees) {
        skeleton.Joint(part);  // must exist
        pose[part] = OnSide(degrees, std::isupper(static_cast<unsigned char>(part[1])) ? part[0] : 'l');
    }

    void AddTurn(const std::vector<std::string>& words) {
        const std::string& part = words[0];
        if (part.ends_with("fingers")) {
            const double bend = Numbers(words, 1, 1)[0];
            for (const char* side : {"l", "r"}) {
                if (part != "fingers" && part[0] != side[0]) continue;
                for (const char* finger : kFingers)
                    for (int joint = 1; joint <= 3; ++joint)
                        Turn(side + std::string(finger) + std::to_string(joint),
                             {0, 0, joint == 2 ? 1.3 * bend : bend});
            }
            return;
        }
        const std::vector<double> n = Numbers(words, 1, 3);
        const Vec degrees = {n[0], n[1], n[2]};
        if (std::isupper(static_cast<unsigned char>(part[0]))) {
            Turn("l" + part, degrees);
            Turn("r" + part, degrees);
        } else {
            Turn(part, degrees);
        }
    }

    void WritePose() {
        const double scale = body["scale"];
        std::string text =
            kStart + Format("thighLength %g\ncanonType 8\n",
                            Length(skeleton.Joint("lShin").centre - skeleton.Joint("lThigh").centre) * scale);
        for (const std::string& part : skeleton.PosedParts()) {
            std::string place;
            if (part == "hip") {
                const double rise = -skeleton.LowestPoint(pose) * scale;
                place = Key("translateX", "xtran", 0) + Key("translateY", "ytran", std::abs(rise) < 1e-4 ? 0 : rise) +
                        Key("translateZ", "ztran", 0);
            }
            text += ActorTurns(skeleton, part, pose.contains(part) ? pose.at(part) : Vec{}, place);
        }
        items.push_back({"pose/" + name + ".tv2", text + "figure \n\t{\n\t}\n}\n"});
    }

    // Hand files are those of a right hand.
    void AddHand(const std::vector<double>& n) {
        std::map<std::string, Vec> turns = {
            {"Thumb1", {n[4], n[0], n[3]}}, {"Thumb2", {0, n[1], n[5]}}, {"Thumb3", {0, n[2], 0}}};
        static constexpr double kSpread[] = {-1, -0.25, 0.45, 1.2};  // the index finger moves towards the thumb
        // Closed fingers meet on the palm, not beside it.
        static constexpr double kTwist[] = {0.2, 0.04, -0.12, -0.4};
        for (size_t finger = 0; finger < 4; ++finger) {
            for (size_t joint = 0; joint < 3; ++joint) {
                const double bend = n[6 + 3 * finger + joint], spread = joint == 0 ? kSpread[finger] * n[18] : 0;
                const double twist = joint == 0 ? kTwist[finger] * std::max(bend, 0.0) : 0;
                turns[kFingers[finger] + std::to_string(joint + 1)] = {twist, spread, -bend};
            }
        }
        std::string text = kStart;
        for (const auto& [part, degrees] : turns) text += ActorTurns(skeleton, "r" + part, OnSide(degrees, 'r'));
        items.push_back({"hand/" + name + ".hd2", text + "}\n"});
    }

    void AddFace(const std::vector<std::string>& settings) {
        std::string text = kStart + "actor head\n\t{\n\tchannels\n\t\t{\n";
        std::map<std::string, double> values;
        for (const std::string& setting : settings) {
            const size_t equals = setting.find('=');
            values[WithBlanks(setting.substr(0, equals))] = Numbers({setting.substr(equals + 1)}, 0, 1)[0];
        }
        std::vector<std::string> dials;
        for (const MorphRow& row : body.morphs)
            for (const std::string& dial : row.Dials()) NumberOfName(dials, dial);
        for (const std::string& morph : dials) {
            text += Key("targetGeom", morph, values.contains(morph) ? values[morph] : 0);
            values.erase(morph);
        }
        if (!values.empty()) throw std::runtime_error("no face has " + values.begin()->first);
        items.push_back({"face/" + name + ".fc2", text + "\t\t}\n\t}\n}\n"});
    }

    // ---- Lights and cameras ----

    void WriteLights() {
        std::string text = kStart;
        for (const LightRow& light : lights) {
            text += Format("light %s\n\t{\n\tlightType 0\n\tchannels\n\t\t{\n", light.name.c_str()) +
                    Key("rotateX", "xrot", light.xTurn) + Key("rotateY", "yrot", light.yTurn) +
                    Key("rotateZ", "zrot", 0) + Key("kdRed", "RED", light.colour[0]) +
                    Key("kdGreen", "GREEN", light.colour[1]) + Key("kdBlue", "BLUE", light.colour[2]) +
                    Key("kdIntensity", "INTENSITY", light.intensity) +
                    Key("depthMapStrength", "depthMapStrength", ShadowStrength(light)) +
                    Format("\t\t}\n\tdoShadow %d\n\tlightOn 1\n\t}\n", light.shadow > 0);
        }
        items.push_back({"light/" + name + ".lt2", text + "}\n"});
    }

    void AddView(const std::vector<double>& n) {
        const std::pair<const char*, const char*> dials[] = {
            {"focal", "focal"},  {"scale", "scale"},       {"rotateX", "pitch"},     {"rotateY", "yaw"},
            {"rotateZ", "roll"}, {"translateX", "dollyX"}, {"translateY", "dollyY"}, {"translateZ", "dollyZ"}};
        std::string text = kStart + "camera MAIN_CAMERA\n\t{\n\tparent UNIVERSE\n\tchannels\n\t\t{\n";
        const double scale = CameraScale(n[0], n[1]);
        for (size_t i = 0; i < n.size(); ++i) {
            const bool isPlace = i >= 5;  // which counts in the camera's scale
            text += Key(dials[i].first, dials[i].second, i == 1 ? scale : isPlace ? n[i] / scale : n[i]);
        }
        // One that has hung on something has its size in these.
        for (const auto& [type, dial] : {std::pair{"scaleX", "xScale"}, {"scaleY", "yScale"}, {"scaleZ", "zScale"}})
            text += Key(type, dial, 1);
        text += "\t\t}\n\t}\ndoc\n\t{\n\tuseCamera MAIN_CAMERA\n\t}\n}\n";
        items.push_back({"camera/" + name + ".cm2", text});
    }

    const BodyTable& body;
    Skeleton skeleton;
    std::string name;
    bool isPose = false, isLights = false;
    Pose pose;
    std::vector<LightRow> lights;
};

}  // namespace

std::vector<LibraryItem> MakeLibrary(const std::string& tablePath, const BodyTable& body) {
    std::ifstream file(tablePath);
    if (!file) throw std::runtime_error("cannot open " + tablePath);
    Library library(body);
    int lineNumber = 0;
    for (std::string line; std::getline(file, line);) {
        ++lineNumber;
        try {
            library.Read(line.substr(0, line.find('#')));
        } catch (const std::exception& problem) {
            throw std::runtime_error(tablePath + ":" + std::to_string(lineNumber) + ": " + problem.what());
        }
    }
    library.Finish();
    return std::move(library.items);
}
