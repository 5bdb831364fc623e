// How models that plug-ins read are cleaned and placed before they become props.
#pragma once

#include <string_view>

// Kept for the whole run; the user edits them before an import.
struct ImportOptions {
    bool centre = true, setOnFloor = false;
    bool normalize = true;  // so many percent of the height of a figure
    float sizePercent = 100;
    float offset[3] = {};
    bool weldVertices = false, orientToNormals = true, reverseWinding = false;
    bool flipU = false, flipV = false;
};
extern ImportOptions gImportOptions;

void SetImportedFile(std::string_view path);  // gives the prop its name
void ResetImportCounter();                    // the numbers in the names of imported props begin again
