// Reads the 3D faces of DXF text into one mesh, with an object for each colour.
#pragma once

#include <string_view>
#include <vector>

#include "plugins/fmtdxf/texts.h"
#include "plugins/host_interface/suites.h"

int32_t ImportDxf(const FileFormatMessage& message);

struct DxfFaces {
    std::vector<ResolvedTriangle> triangles;
    int16_t objects = 0;  // one for each colour, in the order of their first use
    bool hasBlocks = false;
    bool isCancelled = false;
    DxfAlert problem = kNoAlert;  // why the rest is missing: kPartReadAlert or kTooManyColoursAlert
};

DxfFaces ReadDxfFaces(std::string_view text);
