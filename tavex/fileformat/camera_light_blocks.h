// Library items of cameras and lights. A name without a folder is a path of its own.
#pragma once

#include <string_view>

class CUniverse;

bool ReadCameraFile(CUniverse& scene, std::string_view name, std::string_view folder = {});
bool WriteCameraFile(CUniverse& scene, std::string_view name, std::string_view folder = {}, bool currentOnly = false,
                     bool markedOnly = false);
bool ReadLightFile(CUniverse& scene, std::string_view name, std::string_view folder = {});
bool WriteLightFile(CUniverse& scene, std::string_view name, std::string_view folder = {}, bool markedOnly = false);
