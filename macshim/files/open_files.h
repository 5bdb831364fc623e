// Open files. A reference number is a place in a table of 64; a place outlives its host file, which can be closed for a
// while and is opened again by itself. Files have one fork.
#pragma once

#include <string>

#include "macshim/files/parameter_block.h"
#include "platform/files.h"

// By reference number.
constexpr int16_t kReadOnly = 0, kReadWrite = 2, kNoReadSharing = 0x10, kNoSharing = 0x20, kAccessBits = 0xF;
int16_t MSH_FHOpen(const char* path, int16_t mode, OSErr* error);  // -1 = not opened
int16_t MSH_FHCreate(const char* path, int16_t mode);              // 1 = a file that is read-only from then on
int16_t MSH_FHClose(int16_t refNum);                               // 0 or -1
int32_t MSH_FHRead(int16_t refNum, void* buffer, int32_t count);   // bytes read, -1 = not open
int32_t MSH_FHWrite(int16_t refNum, const void* buffer, int32_t count);
int32_t MSH_FHLSeek(int16_t refNum, int32_t offset, int16_t from);  // 0 start, 1 here, 2 end; the new position or -1
host::HANDLE MSH_FHMap(int16_t refNum);
int16_t MSH_FHUnMap(host::HANDLE file);
int MSH_FHGetAttr(int16_t refNum);
int16_t MSH_FHReOpen(int16_t open, int16_t refNum);  // 0 closes the host's file for a while, 1 opens it again
void MSH_FHReOpenAll(int16_t open);
OSErr MSH_FHSetEOF0(int16_t refNum);
// For the other managers.
OSErr ReopenForWriting(int16_t refNum);
const std::string* OpenFilePath(int16_t refNum);  // null = not open
bool IsOpenForWriting(int16_t refNum);
int16_t FindOpenFile(const char* path);  // -1 = not open
void SetNextFileSlot(int16_t refNum);    // for the next file opened, when it is free
void CloseAllFiles();

OSErr FSOpen(ConstStringPtr name, int16_t vRefNum, int16_t* refNum);
OSErr HOpen(int16_t vRefNum, int32_t dirID, ConstStringPtr name, int8_t permission, int16_t* refNum);
OSErr HOpenDF(int16_t vRefNum, int32_t dirID, ConstStringPtr name, int8_t permission, int16_t* refNum);
OSErr FSClose(int16_t refNum);
OSErr FSRead(int16_t refNum, int32_t* count, void* buffer);
OSErr FSWrite(int16_t refNum, int32_t* count, const void* buffer);
enum : int16_t { fsAtMark, fsFromStart, fsFromLEOF, fsFromMark };
OSErr GetFPos(int16_t refNum, int32_t* position);
OSErr SetFPos(int16_t refNum, int16_t mode, int32_t offset);
OSErr GetEOF(int16_t refNum, int32_t* length);
OSErr SetEOF(int16_t refNum, int32_t length);
OSErr Allocate(int16_t refNum, int32_t* count);

OSErr Create(ConstStringPtr name, int16_t vRefNum, OSType creator, OSType fileType);
OSErr HCreate(int16_t vRefNum, int32_t dirID, ConstStringPtr name, OSType creator, OSType fileType);
OSErr FSDelete(ConstStringPtr name, int16_t vRefNum);
OSErr HDelete(int16_t vRefNum, int32_t dirID, ConstStringPtr name);
OSErr Rename(ConstStringPtr oldName, int16_t vRefNum, ConstStringPtr newName);
OSErr HRename(int16_t vRefNum, int32_t dirID, ConstStringPtr oldName, ConstStringPtr newName);
OSErr DirCreate(int16_t vRefNum, int32_t parentDirID, ConstStringPtr name, int32_t* dirID);

OSErr FSMakeFSSpec(int16_t vRefNum, int32_t dirID, ConstStringPtr name, FSSpec* spec);
OSErr FSpOpenDF(const FSSpec* spec, int8_t permission, int16_t* refNum);
OSErr FSpCreate(const FSSpec* spec, OSType creator, OSType fileType, int16_t script);
OSErr FSpDelete(const FSSpec* spec);
OSErr FSpRename(const FSSpec* spec, ConstStringPtr newName);
OSErr FSpExchangeFiles(const FSSpec* first, const FSSpec* second);  // each open file follows its data

// With a parameter block.
OSErr PBOpen(ParmBlkPtr block, Boolean async = false);
OSErr PBHOpen(ParmBlkPtr block, Boolean async = false);
OSErr PBHOpenDeny(ParmBlkPtr block, Boolean async = false);
OSErr PBClose(ParmBlkPtr block, Boolean async = false);
OSErr PBRead(ParmBlkPtr block, Boolean async = false);
OSErr PBWrite(ParmBlkPtr block, Boolean async = false);
OSErr PBGetFPos(ParmBlkPtr block, Boolean async = false);
OSErr PBSetFPos(ParmBlkPtr block, Boolean async = false);
OSErr PBGetEOF(ParmBlkPtr block, Boolean async = false);
OSErr PBSetEOF(ParmBlkPtr block, Boolean async = false);
OSErr PBFlushFile(ParmBlkPtr block, Boolean async = false);
OSErr PBFlushFileAsync(ParmBlkPtr block);
OSErr PBCreate(ParmBlkPtr block, Boolean async = false);
OSErr PBHCreate(ParmBlkPtr block, Boolean async = false);
OSErr PBDelete(ParmBlkPtr block, Boolean async = false);
OSErr PBHDelete(ParmBlkPtr block, Boolean async = false);
OSErr PBHRename(ParmBlkPtr block, Boolean async = false);
OSErr PBDirCreate(ParmBlkPtr block, Boolean async = false);

// Sets or clears a file's read-only mark.
OSErr LockFile(ConstStringPtr name, int16_t vRefNum);
OSErr UnlockFile(ConstStringPtr name, int16_t vRefNum);

// Not supported.
OSErr OpenRF(ConstStringPtr name, int16_t vRefNum, int16_t* refNum);
OSErr HOpenRF(int16_t vRefNum, int32_t dirID, ConstStringPtr name, int8_t permission, int16_t* refNum);
OSErr SetFInfo(ConstStringPtr name, int16_t vRefNum, const FInfo* info);
OSErr HSetFInfo(int16_t vRefNum, int32_t dirID, ConstStringPtr name, const FInfo* info);
OSErr FSpSetFInfo(const FSSpec* spec, const FInfo* info);
OSErr PBOpenRF(ParmBlkPtr block, Boolean async = false);
OSErr PBHOpenRF(ParmBlkPtr block, Boolean async = false);
OSErr PBHSetFLock(ParmBlkPtr block, Boolean async = false);
OSErr PBHRstFLock(ParmBlkPtr block, Boolean async = false);
OSErr PBLockRange(ParmBlkPtr block, Boolean async = false);
OSErr PBUnlockRange(ParmBlkPtr block, Boolean async = false);
OSErr PBCatMove(ParmBlkPtr block, Boolean async = false);
OSErr PBCatMoveSync(ParmBlkPtr block);
OSErr PBCatSearch(ParmBlkPtr block, Boolean async = false);
OSErr PBSetCatInfoSync(ParmBlkPtr block);
OSErr PBControl(ParmBlkPtr block, Boolean async = false);
OSErr PBControlSync(ParmBlkPtr block);
OSErr PBDTGetPath(ParmBlkPtr block);
OSErr PBDTGetIcon(ParmBlkPtr block, Boolean async = false);
OSErr PBDTGetAPPL(ParmBlkPtr block, Boolean async = false);
OSErr PBDTGetAPPLSync(ParmBlkPtr block);
