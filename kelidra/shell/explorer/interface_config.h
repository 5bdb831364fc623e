// The sections "GUI-..." of the scene file that only describe: font, camera views, the circle of tabs, the looks of
// the widgets, the texts of the dialogs. Each reader answers whether its section is there.
#pragma once

#include <array>
#include <string>

#include "kelidra/shell/gadgets/camera_gadget.h"
#include "kelidra/shell/widgets/widget_styles.h"

namespace kelidra {

struct CameraViews {
    CameraMove bank, custom, closeUp, lower;
};

struct TabCircle {
    CVector start, delta;  // yaw in degrees, radius, height
    CVector centre;
};

enum PresetUse { kTabPreset, kPanelPreset, kOptionPreset, kPresetCount };
using WidgetPresets = std::array<WidgetPreset, kPresetCount>;

struct DialogTexts {
    std::string quit = "Quit", confirm = "Are You Sure ?";
    std::string overwrite = "OVERWRITE ?", discard = "DISCARD CHANGES ?", noFile = "NO FILE";
    std::string yesNo = "YES     NO", ok = "OK";
};

bool ReadFont(CDPFile& file, const CScene& scene);
bool ReadCameraViews(CDPFile& file, CameraViews& views);
bool ReadTabCircle(CDPFile& file, TabCircle& circle);
bool ReadWidgetPresets(CDPFile& file, CScene& scene, WidgetPresets& presets);
bool ReadDialogTexts(CDPFile& file, DialogTexts& texts);

}  // namespace kelidra
