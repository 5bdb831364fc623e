// Commands that set how things are shown. The handlers carry them out, the menus check them.
#pragma once

#include "tavex/app/command_numbers.h"
#include "tavex/scene/actor/actor.h"
#include "tavex/scene/universe/universe.h"

// The display styles have a command each for the whole document, the current actor and the current figure.
struct StyleCommands {
    DisplayStyle style;
    int32_t document, ofActor, ofFigure;
};
inline constexpr StyleCommands kStyleCommands[] = {
    {kWireframe, cmdWireframe, 1421, 1430},
    {kEdgesOnly, cmdOutline, 1422, 1431},
    {kSilhouette, cmdSilhouette, 1423, 1432},
    {kHiddenLine, cmdHiddenLine, 1424, 1433},
    {kShaded, cmdSmoothShaded, 1425, 1434},
    {kShadedOutline, cmdShadedOutline, 1426, 1435},
    {kSketchShaded, cmdSketchShaded, 1427, 1436},
    {kFlatShaded, cmdFlatShaded, 1428, 1437},
    {kTextureShaded, cmdTextureShaded, 1409, 1410},
    {kSmoothLined, cmdSmoothLined, 1494, 1497},
    {kFlatLined, cmdFlatLined, 1493, 1496},
    {kCartoonNoLine, cmdCartoon, 1495, 1498},
    {kUseParent, 0, 1429, 1438},
};

// The drawing aids that are simply on or off.
struct GuideCommand {
    int32_t command;
    bool SceneDisplaySettings::*setting;
};
inline constexpr GuideCommand kGuideCommands[] = {
    {cmdFigureBoxGuide, &SceneDisplaySettings::canonGuide},
    {cmdHeadGuides, &SceneDisplaySettings::headGuides},
    {cmdHipShoulderGuides, &SceneDisplaySettings::hipShoulder},
    {cmdVanishingLines, &SceneDisplaySettings::vanishingLines},
    {cmdHorizon, &SceneDisplaySettings::horizon},
};

// Figure heights in heads; 0 = none of them.
struct HeightCommand {
    int32_t command;
    float heads;
};
inline constexpr HeightCommand kHeightCommands[] = {{1152, 4},    {1153, 5}, {1154, 6},    {1155, 7},
                                                    {1148, 7.5f}, {1149, 8}, {1150, 8.5f}, {1156, 0}};

inline constexpr int32_t kCameraCommands[] = {cmdMainCamera,     cmdFrontCamera,     cmdTopCamera,    cmdRightCamera,
                                              cmdLeftCamera,     cmdDollyCamera,     cmdPosingCamera, cmdFaceCamera,
                                              cmdLeftHandCamera, cmdRightHandCamera, cmdAuxCamera,    cmdBackCamera,
                                              cmdBottomCamera};
