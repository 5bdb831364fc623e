// How the File Manager names things: a volume (drive letters -1 to -26, then network shares) or a working-directory
// number, a directory ID, and a name; and how these become full paths and come back. A directory keeps its numbers as
// long as the program runs.
#pragma once

#include <string>
#include <string_view>

#include "macshim/toolbox_types.h"

constexpr int32_t kNoDirectory = 0, kRootDirectory = 2;
constexpr int16_t kDefaultVolume = 0, kNoVolume = static_cast<int16_t>(0xEEEE);
constexpr size_t kPathSize = 256;  // of every buffer for a path, its terminating zero included

// The path of a file or directory. A directory ID goes before the volume; a name that is a full path goes before both.
OSErr MSH_HFSpec(int32_t dirID, int16_t vRefNum, ConstStringPtr name, char* path);
OSErr MSH_FSpec(int16_t vRefNum, ConstStringPtr name, char* path);
// The directory that a path lies in (a path ending in a backslash: itself), registered. A root has number 0.
int32_t MSH_DirIDFromPath(const char* path, int16_t* vRefNum, int16_t* workingDirectory);
// Makes a directory (null: the current one) the default; its number, or the drive's for a root.
int16_t MSH_CurDirvRefNum(const char* path);
int16_t VRefNumFromPath(const char* path);

// The same within the library.
OSErr PathOf(int32_t dirID, int16_t vRefNum, std::string_view name, std::string* path);
int32_t RegisterDirectory(std::string_view path);  // kNoDirectory when there are no numbers left or it must exist
int32_t DirectoryOfVolume(int16_t vRefNum);        // of a working-directory number, too
int16_t WorkingDirectoryNumber(int32_t dirID);     // 0 for a root, kNoVolume for no directory
std::string DirectoryPath(int32_t dirID);          // ends in a backslash; "" for a root
std::string VolumeRoot(int16_t vRefNum);           // "C:\" or "\\server\share\"; "" when there is no such volume
bool IsAbsolutePath(std::string_view path);
int KnownVolumes();                                   // 26 and the network shares met so far
std::string_view NameIn(std::string_view path);       // behind the last separator
std::string_view DirectoryIn(std::string_view path);  // up to and with it
std::string_view TextOf(ConstStringPtr string);       // of a string with a length byte; null is empty
void CopyName(std::string_view name, StringPtr out);  // cut to 255 characters; null is ignored
void ResetDirectories();

// Drives count from 0 = A:.
bool IsRemovableDrive(int drive);
int FirstFixedDrive();
int DriveType(int drive);

// Not supported.
void* GetDrvQHdr();
void* GetVCBQHdr();
void DILoad();
void DIUnload();
int16_t DIBadMount(Point where, int32_t event);
