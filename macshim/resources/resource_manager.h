// Resources: typed, numbered and named blocks of data in files. Open files form a chain, the newest first; a search
// begins at the current file and goes on to older ones. A resource is handed out as a handle that belongs to its file
// until it is detached. Every call leaves its error in ResError.
#pragma once

#include "macshim/memory/byte_order.h"

constexpr uint8_t resSysHeap = 0x40, resPurgeable = 0x20, resLocked = 0x10, resProtected = 0x08, resPreload = 0x04,
                  resChanged = 0x02;
constexpr int16_t mapReadOnly = 0x80, mapCompact = 0x40, mapChanged = 0x20;

// Files, by reference numbers. -1 = not opened.
int16_t OpenResFile(ConstStringPtr name);
int16_t OpenRFPerm(ConstStringPtr name, int16_t vRefNum, int8_t permission);
int16_t HOpenResFile(int16_t vRefNum, int32_t dirID, ConstStringPtr name, int8_t permission);
int16_t FSpOpenResFile(const FSSpec* spec, int8_t permission);                               // not supported
void FSpCreateResFile(const FSSpec* spec, OSType creator, OSType fileType, int16_t script);  // not supported
void CreateResFile(ConstStringPtr name);
void HCreateResFile(int16_t vRefNum, int32_t dirID, ConstStringPtr name);
void CloseResFile(int16_t refNum);   // saves what has changed
void UpdateResFile(int16_t refNum);  // the same, and the file stays open
void UseResFile(int16_t refNum);     // 0 = the library's own file
int16_t CurResFile();
int16_t HomeResFile(Handle resource);
int16_t GetResFileAttrs(int16_t refNum);  // of the current file, whatever the number
void SetResFileAttrs(int16_t refNum, int16_t attributes);

// With "1" of the current file only.
int16_t Count1Types();
int16_t CountTypes();
void Get1IndType(ResType* type, int16_t index);  // from 1
void GetIndType(ResType* type, int16_t index);
int16_t Count1Resources(ResType type);
int16_t CountResources(ResType type);
Handle Get1Resource(ResType type, int16_t id);
Handle GetResource(ResType type, int16_t id);
Handle RGetResource(ResType type, int16_t id);
Handle Get1IndResource(ResType type, int16_t index);
Handle GetIndResource(ResType type, int16_t index);
Handle Get1NamedResource(ResType type, ConstStringPtr name);
Handle GetNamedResource(ResType type, ConstStringPtr name);
int16_t UniqueID(ResType type);
int16_t Unique1ID(ResType type);

void LoadResource(Handle resource);
void ReleaseResource(Handle resource);  // frees the handle; changes that were not written are gone
void DetachResource(Handle resource);   // from now on an ordinary handle
void GetResInfo(Handle resource, int16_t* id, ResType* type, uint8_t* name);
void SetResInfo(Handle resource, int16_t id, ConstStringPtr name);
int16_t GetResAttrs(Handle resource);
void SetResAttrs(Handle resource, int16_t attributes);
Size SizeRsrc(Handle resource);  // of its data as stored, without loading it
Size GetResourceSizeOnDisk(Handle resource);
Size GetMaxResourceSize(Handle resource);

void ChangedResource(Handle resource);
void AddResource(Handle data, ResType type, int16_t id, ConstStringPtr name);
void RemoveResource(Handle resource);  // the handle stays
void WriteResource(Handle resource);

void SetResLoad(Boolean load);  // off = handles come empty
void SetResPurge(Boolean purge);
OSErr ResError();

// Not supported.
void SetResourceSize(Handle resource, Size size);
void ReadPartialResource(Handle resource, Size offset, void* buffer, Size count);
void WritePartialResource(Handle resource, Size offset, const void* buffer, Size count);

// Converts the numbers of a file's own resource types. Returns the procedure so far and makes the file current.
SwapResourceProc MSH_SetSwapResourceProc(int16_t refNum, SwapResourceProc procedure);
