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

    // Others.
    cmdUseThisScene = 646,
    cmdGrowBranches = 681,
    cmdChooseObjects = 687,
    cmdNoActor = 688,
    cmdPrintCurrentFrame = 601,
};
