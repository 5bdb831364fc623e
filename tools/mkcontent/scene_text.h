// Cameras, lights and props as scene text, from short tables.
#pragma once

#include <array>
#include <string>
#include <vector>

struct CameraRow {
    std::string name, role;                       // the role is a keyword of the document block, or empty
    double focal = 25.4, width = 1.1;             // of what is seen where it turns about
    std::array<double, 3> turn = {}, place = {};  // pitch, yaw, roll; x, y, z
    bool hasOffsets = false;                      // it can follow a part of a figure
};
struct LightRow {
    std::string name;
    double xTurn = 0, yTurn = 0;
    std::array<double, 3> colour = {1, 1, 1};
    double intensity = 1, shadow = 0;
};

struct SceneTable {
    std::vector<CameraRow> cameras;
    std::vector<LightRow> lights;
};
SceneTable ReadSceneTable(const std::string& path);

double CameraScale(double focal, double width);
double ShadowStrength(const LightRow& light);
std::string WriteCamera(const CameraRow& camera);
std::string WriteLight(const LightRow& light);
std::string WriteDefaultScene(const SceneTable& scene);
void SaveGroundFade(const std::string& path);  // the picture that says where its floor is seen
