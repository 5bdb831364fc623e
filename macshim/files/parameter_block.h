// The one record in which File Manager calls take their arguments and leave their answers. Each call names the fields
// it uses; all others are left alone.
#pragma once

#include "macshim/toolbox_types.h"

struct FInfo {
    OSType fdType = 0, fdCreator = 0;
    uint16_t fdFlags = 0;
    Point fdLocation;
    int16_t fdFldr = 0;
};

struct ParamBlockRec {
    OSErr ioResult = noErr;
    StringPtr ioNamePtr = nullptr;
    int16_t ioVRefNum = 0;

    // Open files
    int16_t ioRefNum = 0;
    int8_t ioPermssn = 0;
    intptr_t ioMisc = 0;  // a length, or the address of a new name
    void* ioBuffer = nullptr;
    int32_t ioReqCount = 0, ioActCount = 0;
    int16_t ioPosMode = 0;
    int32_t ioPosOffset = 0;

    // Files and directories in the catalogue; dates are seconds since 1904
    int16_t ioFDirIndex = 0;
    uint8_t ioFlAttrib = 0;
    FInfo ioFlFndrInfo;
    int32_t ioDirID = 0, ioFlParID = 0;
    int32_t ioFlLgLen = 0, ioFlPyLen = 0, ioFlRLgLen = 0, ioFlRPyLen = 0;
    uint32_t ioFlCrDat = 0, ioFlMdDat = 0;

    // Volumes
    int16_t ioVolIndex = 0;
    uint16_t ioVAtrb = 0, ioVNmAlBlks = 0, ioVFrBlk = 0;
    uint32_t ioVAlBlkSiz = 0;

    // Working directories
    int16_t ioWDVRefNum = 0;
    int32_t ioWDProcID = 0, ioWDDirID = 0;
};
using ParmBlkPtr = ParamBlockRec*;

// Stores a call's result in its record, too.
inline OSErr Finish(ParamBlockRec* block, OSErr result) {
    return block->ioResult = result;
}
