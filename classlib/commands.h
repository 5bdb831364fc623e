// The commands that the class library itself answers. The program's own stand in its list of command numbers.
#pragma once

#include <cstdint>

enum StandardCommand : int32_t {
    cmdNull = 0,
    cmdQuit = 1,
    cmdNew = 2,
    cmdOpen = 3,
    cmdClose = 4,
    cmdSave = 5,
    cmdSaveAs = 6,
    cmdRevert = 7,
    cmdPageSetup = 8,
    cmdPrint = 9,
    cmdUndo = 16,
    cmdCut = 18,
    cmdCopy = 19,
    cmdPaste = 20,
    cmdClear = 21,
    cmdOK = 100,
    cmdCancel = 101,
    cmdAbout = 256,
};
