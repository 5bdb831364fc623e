// The elements around the view. A plate's number is also that of its group, and names the rectangle that the group's
// elements are placed in. The caption of element n is item 100 + n of the interface's texts.
#pragma once

enum ElementNumber : int {
    kBackgroundElement = 0,
    kMessageLine0 = 1,
    kMessageLine1 = 2,
    kCaptionText = 3,
    kRenderButton = 4,
    kSmoothViewButton = 5,

    kBackgroundSwatch = 6,
    kForegroundSwatch = 10,
    kShadowSwatch = 12,
    kGroundSwatch = 13,

    // A handle shows and hides its group.
    kCameraHandle = 7,
    kLightHandle = 8,
    kToolsHandle = 9,
    kStylesHandle = 11,
    kSlotsHandle = 14,
    kDialsHandle = 75,

    kStylesPlate = 15,
    kFirstStyleButton = 16,  // 12 styles, 3 kinds of tracking, depth cue, shadows, ground

    kCameraPlate = 35,
    kCameraBall = 36,
    kPlanePad = 37,
    kGroundPad = 38,
    kSidePad = 39,
    kRollPad = 40,
    kFocalPad = 41,
    kCameraPopup = 42,
    kFirstCameraButton = 44,

    kLightPlate = 49,
    kLightBall = 50,
    kFirstLightButton = 51,
    kLightSwatch = 54,
    kBrightnessDigits = 55,
    kNewLightButton = 56,
    kDeleteLightButton = 57,
    kLightPropertiesButton = 58,

    kDialsPlate = 71,
    kDialActorName = 72,
    kDialPropertiesButton = 73,
    kDialScrollBar = 76,

    kToolsPlate = 89,
    kLibraryButton = 91,  // the tools have 90 and 92 to 100

    kSlotsPlate = 101,
    kSlotKindPopup = 102,
    kFirstSlot = 104,

    kAnimationPlate = 142,
    kTransportStrip = 143,
    kKeyStrip = 144,
    kFrameDigits = 145,
    kFrameSlash = 146,
    kFrameCountDigits = 147,
    kAnimPaletteButton = 148,

    kFigurePopup = 152,
    kActorPopup = 154,
    kSelectionPlate = 156,  // under the two pop-ups and the colours; it is always there

    kFirstDial = 200,
};
