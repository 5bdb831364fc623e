// What files, directories and volumes are like: types, sizes and dates, walking through a directory by index, the
// default directory, working directories, standard folders.
#pragma once

#include "macshim/files/parameter_block.h"

constexpr uint8_t kLockedAttribute = 0x01, kDirectoryAttribute = 0x10, kOpenAttribute = 0x80;  // of ioFlAttrib

OSErr GetFInfo(ConstStringPtr name, int16_t vRefNum, FInfo* info);
OSErr HGetFInfo(int16_t vRefNum, int32_t dirID, ConstStringPtr name, FInfo* info);
OSErr FSpGetFInfo(const FSSpec* spec, FInfo* info);
OSErr PBGetFInfo(ParmBlkPtr block, Boolean async = false);
OSErr PBGetFInfoSync(ParmBlkPtr block);
OSErr PBHGetFInfo(ParmBlkPtr block, Boolean async = false);
OSErr PBHGetFInfoSync(ParmBlkPtr block);
// ioFDirIndex: 0 = by name, from 1 = the entry of the directory, negative = the directory itself.
OSErr PBGetCatInfo(ParmBlkPtr block, Boolean async = false);
OSErr PBGetCatInfoSync(ParmBlkPtr block);
// Only the dates are stored.
OSErr PBSetFInfo(ParmBlkPtr block, Boolean async = false);
OSErr PBHSetFInfo(ParmBlkPtr block, Boolean async = false);
OSErr PBHSetFInfoSync(ParmBlkPtr block);

OSErr GetVInfo(int16_t drive, StringPtr name, int16_t* vRefNum, int32_t* freeBytes);
OSErr PBGetVInfo(ParmBlkPtr block, Boolean async = false);
OSErr PBGetVInfoSync(ParmBlkPtr block);
OSErr PBHGetVInfo(ParmBlkPtr block, Boolean async = false);
OSErr PBHGetVInfoSync(ParmBlkPtr block);
OSErr PBHGetVolParms(ParmBlkPtr block, Boolean async = false);
OSErr PBHGetVolParmsSync(ParmBlkPtr block);
OSErr FlushVol(ConstStringPtr name, int16_t vRefNum);
OSErr PBFlushVol(ParmBlkPtr block, Boolean async = false);

OSErr GetVol(StringPtr name, int16_t* vRefNum);
OSErr HGetVol(StringPtr name, int16_t* vRefNum, int32_t* dirID);
OSErr SetVol(ConstStringPtr name, int16_t vRefNum);
OSErr HSetVol(ConstStringPtr name, int16_t vRefNum, int32_t dirID);
OSErr PBGetVol(ParmBlkPtr block, Boolean async = false);
OSErr PBHGetVol(ParmBlkPtr block, Boolean async = false);
OSErr PBSetVol(ParmBlkPtr block, Boolean async = false);
OSErr PBHSetVol(ParmBlkPtr block, Boolean async = false);

OSErr OpenWD(int16_t vRefNum, int32_t dirID, int32_t procID, int16_t* wdRefNum);
OSErr CloseWD(int16_t wdRefNum);
OSErr GetWDInfo(int16_t wdRefNum, int16_t* vRefNum, int32_t* dirID, int32_t* procID);
OSErr PBOpenWD(ParmBlkPtr block, Boolean async = false);
OSErr PBCloseWD(ParmBlkPtr block, Boolean async = false);
OSErr PBGetWDInfo(ParmBlkPtr block, Boolean async = false);
OSErr PBGetWDInfoSync(ParmBlkPtr block);

OSErr PBGetFCBInfo(ParmBlkPtr block, Boolean async = false);
OSErr PBGetFCBInfoSync(ParmBlkPtr block);
OSErr GetVRefNum(int16_t refNum, int16_t* vRefNum);
OSErr FindFolder(int16_t vRefNum, OSType folderType, Boolean create, int16_t* foundVRefNum, int32_t* foundDirID);

// Types go by the extension of a name, as the application has them in its table (MSH_Set_MacWin).
OSType FileTypeOf(ConstStringPtr name);
