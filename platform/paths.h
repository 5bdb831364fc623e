// Windows paths on the host's file system. Everything above this layer names files by Windows paths (Windows-1252, at
// most 259 characters) relative to one current directory; `C:\` is the host's `/`. Case does not matter, and what the
// host calls a file is what listings show.
#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "platform/basics.h"

namespace host {

constexpr size_t MAX_PATH = 260;

// The host's form (UTF-8) of a Windows path, for libraries that open files themselves. The last element need not exist.
// Empty, with the last error set, when its folder is missing.
std::string HostPath(std::string_view windowsPath);
std::string WindowsPath(std::string_view hostPath);

// The same with all that is known about the way there.
struct FoundPath {
    std::string host;             // empty when the folder it lies in is missing
    std::string hostAsGiven;      // the same with the last name in the letters of the caller
    DWORD error = ERROR_SUCCESS;  // why there is no such file or folder
    explicit operator bool() const { return error == ERROR_SUCCESS; }
};
FoundPath FindPath(std::string_view windowsPath);
// Where a new file of this name goes, or the existing one of that name. Fails on names that no file can have.
FoundPath FindPathToCreate(std::string_view windowsPath);

// The path as it would be written in full: drive, all folders, no "." and "..". Names stay as they are given.
std::string FullPath(std::string_view windowsPath);

// The same for something that exists, as the host spells it. Empty, with the last error set, when it is not there.
std::string CanonicalPath(std::string_view windowsPath);

// One current directory for the whole process and one more for each drive. The host's own never changes.
BOOL SetCurrentDirectoryA(const char* path);
DWORD GetCurrentDirectoryA(DWORD size, char* buffer);  // length, or the size needed when the buffer is too small
std::string CurrentDirectory();

// Fixed places.
std::string ProgramPath();  // with ".EXE" when the host's file has no extension
DWORD GetTempPathA(DWORD size, char* buffer);
UINT GetTempFileNameA(const char* folder, const char* prefix, UINT number, char* path);  // creates the empty file
std::string SettingsFolder();                                         // Windows path; created when missing
UINT GetWindowsDirectoryA(char* buffer, UINT size);                   // the same
DWORD GetShortPathNameA(const char* path, char* buffer, DWORD size);  // the path as the host spells it

constexpr UINT DRIVE_NO_ROOT_DIR = 1, DRIVE_REMOVABLE = 2, DRIVE_FIXED = 3, DRIVE_REMOTE = 4, DRIVE_CDROM = 5;
UINT GetDriveTypeA(const char* root);
DWORD GetLogicalDrives();  // bit 0 = A:

// Splits "C:\folder\name.ext" into "C:", "\folder\", "name" and ".ext", and joins it again. Null = not wanted. The
// buffers hold 3, 256, 256 and 256 characters.
void SplitPath(const char* path, char* drive, char* folder, char* name, char* extension);
void MakePath(char* path, const char* drive, const char* folder, const char* name, const char* extension);

struct PathParts {
    std::string_view drive, folder, name, extension;
};
PathParts SplitPath(std::string_view path);

struct Drive {
    std::string hostFolder;  // of its root, without a trailing slash; "" = the host's root
    UINT type = DRIVE_FIXED;
    DWORD sectorsPerCluster = 0, bytesPerSector = 0, freeClusters = 0, totalClusters = 0;  // 0 = the real figures
};
std::optional<Drive> FindDrive(char letter);

// Lends a drive letter to a share on the network. 0 or the error: this host has no network folders of its own.
DWORD ConnectNetworkDrive(const char* drive, const char* share);
void DisconnectNetworkDrive(const char* drive);

// For tests.
void SetNetworkShare(std::string_view share, const Drive& drive);  // "\\\\server\\share"
void SetDrive(char letter, const Drive& drive);
void RemoveDrive(char letter);
void SetProgramPath(std::string_view hostPath);  // "" = the real one

}  // namespace host
