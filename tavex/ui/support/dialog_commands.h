// What the buttons of dialogs and editors send. Each window answers its own, so a number can have two meanings.
#pragma once

#include <cstdint>

enum DialogCommand : int32_t {
    // Walk Designer.
    cmdApplyWalk = 587,
    cmdPlayWalk = 609,
    cmdWalkFromFront = 611,
    cmdWalkFromSide = 612,
    cmdWalkFromTop = 613,
    cmdWalkFromThreeQuarters = 614,
    cmdResetWalk = 615,
    cmdLoadWalkStyle = 644,
    cmdSaveWalkStyle = 645,
    cmdChangeWalker = 663,

    // The animation palette, beside those that the interface shares with it. Most stand for a command of the document.
    cmdPaletteLoopStart = 554,
    cmdPaletteLoopEnd = 555,
    cmdPaletteKeyElement = 559,
    cmdPaletteRefreshKeys = 560,
    cmdPaletteLength = 561,
    cmdPaletteFrame = 562,
    cmdPaletteNextFigureKey = 563,
    cmdPalettePreviousFigureKey = 564,
    cmdPaletteUnkeyFigure = 565,
    cmdPaletteKeyFigure = 566,
    cmdPaletteInterpolation = 572,
    cmdPaletteLoop = 588,
    cmdAddKeys = 594,
    cmdDeleteKeys = 595,
    cmdFirstRow = 597,
    cmdNextRow = 598,
    cmdPreviousRow = 599,
    cmdLastRow = 600,
    cmdPaletteSkipFrames = 610,
    cmdSplineKeys = 616,
    cmdLinearKeys = 617,
    cmdBreakKeys = 618,
    cmdPaletteMute = 638,
    cmdConstantKeys = 644,

    // The graph of a parameter.
    cmdGraphLinear = 619,
    cmdGraphSpline = 620,
    cmdGraphBreak = 621,
    cmdGraphAddKeys = 622,
    cmdGraphDeleteKeys = 623,
    cmdGraphPreviousKey = 624,
    cmdGraphNextKey = 625,

    // Properties.
    cmdSetParent = 589,
    cmdBrowseForTarget = 626,
    cmdAddPartTarget = 627,
    cmdAddPropTarget = 628,
    cmdAddDeformedElement = 648,
    cmdEditFalloff = 649,

    // Joint Editor.
    cmdApplyJoint = 606,
    cmdZeroFigure = 607,
    cmdAlignJoint = 629,

    // Group Editor.
    cmdPreviousGroup = 664,
    cmdMakeGroupProp = 665,
    cmdNextGroup = 666,
    cmdAddAllFaces = 667,
    cmdRemoveAllFaces = 668,
    cmdInvertGroup = 669,
    cmdRemoveGroupFaces = 670,
    cmdAddMaterialFaces = 671,
    cmdSetGroupMaterial = 672,
    cmdNewGroup = 673,
    cmdDeleteGroup = 674,
    cmdAddGroupFaces = 676,
    cmdPropPerGroup = 677,
    cmdProjectGroupTexture = 685,
    cmdReverseGroup = 686,

    // Materials.
    cmdAcceptMaterials = 1268,
    cmdRevertMaterial = 1386,
    cmdAddTextureMap = 1221,
    cmdAddBumpMap = 1222,
    cmdAddReflectionMap = 1473,
    cmdAddTransparencyMap = 1476,
    cmdObjectColour = 1271,
    cmdHighlightColour = 1272,
    cmdAmbientColour = 1377,
    cmdReflectionColour = 1474,

    // Help.
    cmdAnimHelp = 602,
    cmdScrollingHelp = 603,

    // Hidden buttons, which do nothing.
    cmdSpareKeys1 = 569,
    cmdSpareKeys2 = 570,
    cmdSpareKeys3 = 571,
    cmdSparePreference = 647,

    // Sketch Designer.
    cmdGradientOff = 654,
    cmdGradientCombined = 655,
    cmdGradientThreshold = 656,
    cmdUVSpaceOn = 660,
    cmdUVSpaceOff = 661,

    // Others.
    cmdUseThisScene = 646,
    cmdTurnPicture = 689,
    cmdGrowBranches = 681,
    cmdChooseObjects = 687,
    cmdNoActor = 688,
    cmdPrintCurrentFrame = 601,
};
