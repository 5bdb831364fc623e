// What the document tells about an export before a plug-in asks for the scene.
#pragma once

#include <cstdint>

struct ExportFrames {
    int32_t first = 0, last = 0;
    bool selectionChanged = false;  // the user has picked single parts: each becomes an object
};

void SetExportFrameRange(const ExportFrames& frames);
const ExportFrames& ExportFrameRange();
void SetExportFirstFrame(bool isFirst);  // of the files of one export

enum class ExportMode : int32_t {
    None = 0,
    Triangles = 1,
    Polygons = 2,
    Scene = 6
};  // Scene: it writes all frames itself
ExportMode GetExportMode();
void SetExportMode(ExportMode mode);
