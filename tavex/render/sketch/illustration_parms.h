// How a scene looks when it is drawn with brush strokes: kept by the scene, edited by the sketch designer.
#pragma once

#include <cstdint>

struct StrokeParms {
    float density = 0.26f;  // chance that a candidate pixel starts a stroke
    int32_t lineLength = 11;
    float minRadius = 0.01f;  // half the thickness on bright and on dark pixels
    float maxRadius = 0.4f;
    float lineRandomness = 0;
    float strokeHeadLength = 0.2f;  // fractions of the stroke that taper
    float strokeTailLength = 0.2f;
    float colorRandom = 0;
    float crossHatch = 0;
    float opacity = 1;
    int32_t britenessSegCutOff = 170;  // brightness 0 to 255 between which a stroke runs
    int32_t britenessLoSegCutOff = 0;
    int32_t totalNormCutOff = 70;  // a stroke ends when direction or colour have changed by more
    int32_t colorSegCutOff = 60;
    bool coloredLines = false;
    int32_t brushStyle = 0;

    bool operator==(const StrokeParms&) const = default;
};

struct IllustrationParms {
    StrokeParms background = {.density = 0.2f, .lineLength = 20, .lineRandomness = 0.3f, .brushStyle = 1};
    StrokeParms foreground = {.density = 0.12f, .lineLength = 12, .strokeHeadLength = 0.3f, .strokeTailLength = 0.3f};
    StrokeParms edge = {.density = 0.15f, .lineLength = 20, .strokeHeadLength = 0.25f, .strokeTailLength = 0.25f};
    bool combineGradient = false;
    bool thresholdGradient = true;
    bool combineColor = false;
    bool overBlack = false;
    bool autoDensity = false;
    bool useUVspace = false;
    int32_t normalSegCutOff = 255;
    int32_t bgStyle = 8;
    float autoSpacing = 0;
    float colorBlend = 0;
    float liteFactor1 = 1;
    float liteFactor2 = 1;
    float liteFactor3 = 1;

    bool operator==(const IllustrationParms&) const = default;
};
