#include "tools/mkcontent/scene_text.h"

#include <fstream>
#include <stdexcept>

#include "tavex/interchange/figure_text.h"
#include "tools/mkcontent/body_table.h"
#include "tools/mkcontent/png_file.h"
#include "tools/mkcontent/shown_names.h"
#include "tools/mkcontent/text.h"

namespace {

constexpr float kFar = 100000;
constexpr float kShadowMapSize = 1024;  // as new lights have

std::string Dial(const char* type, const char* name, double value, double trackingScale = 0.004,
                 bool isHidden = false) {
    return WriteChannel({type, name, ShownName(name), float(value), -kFar, kFar, float(trackingScale), isHidden});
}

std::string ScaleDials(double scale) {
    std::string text = WriteChannel({"scale", "scale", ShownName("scale"), float(scale), 0.001f, kFar, 0.004f, false});
    for (const auto& [type, name] : {std::pair{"scaleX", "xScale"}, {"scaleY", "yScale"}, {"scaleZ", "zScale"}})
        text += WriteChannel({type, name, ShownName(name), 1, 0.001f, kFar, 0.004f, false});
    return text;
}

std::string ShadowCameraName(const LightRow& light) {
    return "SHADOW_CAM_" + light.name;
}

// Looks along its light and frames by itself what casts shadows.
std::string WriteShadowCamera(const LightRow& light) {
    return "camera " + ShadowCameraName(light) + "\n\t{\n\tname Shadow Camera " + light.name.substr(5) +
           "\n\toff\n\tdynamicsLock 1\n\thidden 1\n\taddToMenu 0\n\tincludeInDepthCue 0\n\tparent " + light.name +
           "\n\tendPoint 0 1 0\n\tchannels\n\t\t{\n" + Dial("camAutoScale", "autoScale", 1, 0.004, true) +
           Dial("scale", "scale", 1) + Dial("translateZ", "ztran", -100, 0.004, true) +
           Dial("camAutoCenterX", "autoX", 0, 0.004, true) + Dial("camAutoCenterY", "autoY", 0, 0.004, true) +
           Dial("translateX", "xtran", 0) + Dial("translateY", "ytran", 0) +
           "\t\t}\n\tport 0 1 0 1\n\tcameraModel depth\n\t}\n";
}

// In final images the floor fades out all round: it has no edge, and hides little of a photograph. The views know only
// tMax, and show it whole; the exponent keeps that value out of final images. The floor has a style of its own:
// filled like the figures it would hide their silhouettes. It is much larger than they are: in the depth cue they would
// all look far away.
constexpr char kGround[] =
    "prop GROUND\n\t{\n\tname GROUND\n\ton\n\taddToMenu 1\n\tparent UNIVERSE\n"
    "\tdisplayMode SHADED\n\tcustomMaterial 1\n\tincludeInDepthCue 0\n"
    "\tmaterial Preview\n\t\t{\n\t\tKdColor 0.41 0.41 0.41 1\n\t\tKaColor 0.06 0.065 0.075 1\n"
    "\t\tKsColor 0 0 0 1\n\t\tNsExponent 10\n\t\ttMin 1\n\t\ttMax 0\n\t\ttExpo 5000\n"
    "\t\ttransparencyMap \":Runtime:textures:ground.png\"\n\t\t0 0\n\t\t}\n"
    "\tmaterial Grid\n\t\t{\n\t\tKdColor 0 0 0 1\n\t\tKaColor 0.48 0.48 0.49 1\n\t\tKsColor 0 0 0 1\n"
    "\t\t}\n\t}\n";

}  // namespace

SceneTable ReadSceneTable(const std::string& path) {
    std::ifstream file(path);
    if (!file) throw std::runtime_error("cannot open " + path);
    SceneTable scene;
    for (std::string line; std::getline(file, line);) {
        const std::vector<std::string> words = Words(line);
        if (words.empty()) continue;
        if (words[0] == "camera") {
            const std::vector<double> n = Numbers(words, 3, 8);
            scene.cameras.push_back({words[1],
                                     words[2] == "-" ? "" : words[2],
                                     n[0],
                                     n[1],
                                     {n[2], n[3], n[4]},
                                     {n[5], n[6], n[7]},
                                     words.back() == "offsets"});
        } else if (words[0] == "light") {
            const std::vector<double> n = Numbers(words, 2, 7);
            scene.lights.push_back({words[1], n[0], n[1], {n[2], n[3], n[4]}, n[5], n[6]});
        } else {
            throw std::runtime_error(path + ": unknown keyword " + words[0]);
        }
    }
    return scene;
}

// The eye stands 1.1 times the scale before the place it turns about. Longer lenses stand farther away. Four decimals
// are what saved scenes keep for certain.
double CameraScale(double focal, double width) {
    constexpr double kEyeDistance = 1.1, kMillimetresPerInch = 25.4;
    return focal > 0 ? std::round(1e4 * focal / kMillimetresPerInch * width / kEyeDistance) / 1e4 : width;
}

// "LHAND_CAMERA" is shown as "Left Hand Camera", as in the menus.
std::string ShownCameraName(const std::string& name) {
    std::string text = name;
    for (const auto& [start, shown] : {std::pair<std::string, std::string>{"LHAND", "LEFT HAND"},
                                       {"RHAND", "RIGHT HAND"},
                                       {"SIDE", "RIGHT"},
                                       {"AUX", "AUXILIARY"}})
        if (text.starts_with(start)) text.replace(0, start.size(), shown);
    for (size_t i = 1; i < text.size(); ++i) {
        if (text[i] == '_') text[i] = ' ';
        if (text[i - 1] != ' ') text[i] = char(std::tolower(text[i]));
    }
    return text;
}

std::string WriteCamera(const CameraRow& camera) {
    std::string text = "camera " + camera.name + "\n\t{\n\tname " + ShownCameraName(camera.name) + "\n\t" +
                       (camera.role == "mainCamera" ? "on" : "off") +
                       "\n\tdynamicsLock 1\n\thidden 0\n\taddToMenu 1\n\tparent UNIVERSE\n\tchannels\n\t\t{\n";
    if (camera.hasOffsets) {
        for (const auto& [type, name] :
             {std::pair{"xOffsetA", "xOffset"}, {"yOffsetA", "yOffset"}, {"zOffsetA", "zOffset"}})
            text += Dial(type, name, 0, 0.004, true);
    }
    text += WriteChannel({"focal", "focal", ShownName("focal"), float(camera.focal), 0, kFar, 0.1f, false});
    const double scale = CameraScale(camera.focal, camera.width);
    text += ScaleDials(scale);
    // In this order the horizon stays level, however far the camera is turned and tilted.
    text += Dial("rotateZ", "roll", camera.turn[2], 1) + Dial("rotateX", "pitch", camera.turn[0], 1) +
            Dial("rotateY", "yaw", camera.turn[1], 1);
    text += Dial("translateX", "dollyX", camera.place[0] / scale) +
            Dial("translateY", "dollyY", camera.place[1] / scale) +
            Dial("translateZ", "dollyZ", camera.place[2] / scale);
    return text + "\t\t}\n\tport 0 1 1 0\n\tcameraModel tavex\n\t}\n";
}

// A light that casts none has full ones once they are switched on.
double ShadowStrength(const LightRow& light) {
    return light.shadow > 0 ? light.shadow : 1;
}

std::string WriteLight(const LightRow& light) {
    std::string text = "light " + light.name + "\n\t{\n\tname " + ShownName(light.name) +
                       "\n\ton\n\tdynamicsLock 1\n\thidden 0\n\taddToMenu 1\n\tendPoint 0 0 0.07\n\tparent UNIVERSE\n"
                       "\tlightType 0\n\tchannels\n\t\t{\n";
    text += Dial("rotateX", "xrot", light.xTurn, 1) + Dial("rotateY", "yrot", light.yTurn, 1) +
            Dial("rotateZ", "zrot", 0, 1);
    text += Dial("kdRed", "RED", light.colour[0]) + Dial("kdGreen", "GREEN", light.colour[1]) +
            Dial("kdBlue", "BLUE", light.colour[2]) + Dial("kdIntensity", "INTENSITY", light.intensity);
    text += WriteChannel(
        {"depthMapStrength", "depthMapStrength", "Shadow", float(ShadowStrength(light)), 0, 1, 0.004f, false});
    text += WriteChannel({"depthMapSize", "depthMapSize", "Shadow Map Size", kShadowMapSize, 16, 4096, 4, false});
    text += Dial("translateX", "xtran", -0.25, 0.004, true) + Dial("translateY", "ytran", 0.4, 0.004, true) +
            Dial("translateZ", "ztran", 0, 0.004, true);
    text += "\t\t}\n";
    return text + Format("\tdepthCamera %s\n\tdoShadow %d\n\tlightOn 1\n\t}\n", ShadowCameraName(light).c_str(),
                         light.shadow > 0);
}

std::string WriteDefaultScene(const SceneTable& scene) {
    std::string text = "{\nversion\n\t{\n\tnumber 4\n\t}\nactor UNIVERSE\n\t{\n\t}\n";
    text += "prop GROUND\n\t{\n\tstorageOffset 0 0 0\n\tobjFileGeom 0 0 :Runtime:Geometries:props:ground.obj\n\t}\n";
    for (const LightRow& light : scene.lights) text += "light " + light.name + "\n\t{\n\t}\n";
    for (const CameraRow& camera : scene.cameras) text += WriteCamera(camera);
    for (const LightRow& light : scene.lights) text += WriteShadowCamera(light) + WriteLight(light);
    text += kGround;
    text += "actor UNIVERSE\n\t{\n\tname UNIVERSE\n\t}\n";
    text += "renderDefaults\n\t{\n\tantialiasing 1\n\t}\n";

    text += "doc\n\t{\n\taddActor GROUND\n\taddActor UNIVERSE\n\trootActor UNIVERSE\n";
    for (const CameraRow& camera : scene.cameras) text += "\taddCamera " + camera.name + "\n";
    for (const LightRow& light : scene.lights)
        text += "\taddLight " + light.name + "\n\taddCamera " + ShadowCameraName(light) + "\n";
    for (const CameraRow& camera : scene.cameras)
        if (!camera.role.empty()) text += "\t" + camera.role + " " + camera.name + "\n";
    return text + "\tuseCamera " + scene.cameras.at(0).name +
           "\n\tbgColor 0.37 0.37 0.38\n\tfgColor 0.88 0.88 0.86\n\tshadowColor 0.27 0.27 0.28\n"
           "\tdisplayMode TEXTURESHADED\n\tgroundDisplay 1\n\tgroundShadows 1\n\t}\n}\n";
}

void SaveGroundFade(const std::string& path) {
    constexpr int kSize = 256;
    SavePng(path, kSize, kSize, [](int x, int y) {
        const double distance = std::hypot(x + 0.5 - kSize / 2, y + 0.5 - kSize / 2) / (kSize / 2);
        return Vec{1, 1, 1} * std::pow(1 - Smooth(0.12, 0.9, distance), 2);
    });
}
