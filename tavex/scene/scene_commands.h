// The commands of the program that the scene itself sends, through its listeners.
#pragma once

#include <cstdint>

constexpr int32_t cmdRedraw = 1032;          // nothing needs to be evaluated
constexpr int32_t cmdActorsChanged = 1038;   // an actor was added or a file was read
constexpr int32_t cmdDragEndPoint = 1070;    // a body part's end point is being dragged
constexpr int32_t cmdEvaluateRedraw = 1072;  // everything needs to be evaluated
constexpr int32_t cmdSceneChanged = 1094;    // there is something to save
constexpr int32_t cmdWatchCursor = 1117;     // long work begins
constexpr int32_t cmdArrowCursor = 1119;     // and ends
constexpr int32_t cmdFrameCountChanged = 1177;
constexpr int32_t cmdBodyPartMoved = 1288;  // any actor but a camera, light or prop
