// The program's preferences: how views start, where palettes stand, which interface is used. One record for the whole
// run, kept in a small text file below the program's folder.
#pragma once

#include <cstdint>

#include "macshim/toolbox_types.h"

struct PreferencesRecord {
    bool boundingBoxes = true;
    bool depthCue = false;
    bool showLights = false;
    bool offscreenView = true;
    bool bendBodyParts = true;
    bool backfaceCull = false;
    bool hiliteBodyPart = true;
    RGBColor backgroundColor = {49000, 49000, 49000};
    RGBColor foregroundColor = {16000, 16000, 16000};

    // Top left corners on the desktop; the start-up chooses them by the size of the screen. Sizes have the height
    // first, as points have the vertical coordinate.
    Point modePaletteLoc = {86, 475};
    Point libraryPaletteLoc = {86, 646};
    Point animPaletteLoc = {508, 7};
    Point animPaletteSize = {209, 632};
    Point statusBarLoc = {508, 7};
    Point jointTweakLoc = {508, 7};
    Point graphPaletteLoc = {40, 60};
    Point graphPaletteSize = {240, 560};
    Point groupPaletteLoc = {508, 7};
    Point hierEditorLoc = {86, 475};
    Point hierEditorSize = {448, 290};
    Rect documentWindow = {44, 6, 394, 356};  // not in the file

    bool libraryPaletteOn = false;
    bool parmDialsOn = false;
    bool animPaletteOn = false;
    bool quaternionOn = false;
    bool genitalsOn = true;
    bool useVelmUI = true;
    bool launchPreferred = false;
    bool uiPrevious = true;
};

extern PreferencesRecord gPreferences;
extern int32_t gDrawOffscreen;

// Without a file, or with one that says nothing, the record's values are written as the first one. Places outside of
// the desktop are brought back onto it. Failures leave the record as it is, and nobody is told.
void ReadPreferences(PreferencesRecord& record);
bool WritePreferences(const PreferencesRecord& record);
void KeepPreferences();  // writes those of the program; tells of the first failure of a run
