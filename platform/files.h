// Files and folders by Windows path. Handles are small numbers; -1 and the last error tell of a failure.
#pragma once

#include <ctime>
#include <vector>

#include "platform/basics.h"
#include "platform/clock.h"
#include "platform/paths.h"

namespace host {

inline const HANDLE INVALID_HANDLE_VALUE = reinterpret_cast<HANDLE>(intptr_t{-1});
constexpr DWORD INVALID_FILE_SIZE = 0xFFFFFFFF, INVALID_SET_FILE_POINTER = 0xFFFFFFFF;

constexpr DWORD GENERIC_READ = 0x80000000, GENERIC_WRITE = 0x40000000;
constexpr DWORD FILE_SHARE_READ = 1, FILE_SHARE_WRITE = 2;
constexpr DWORD CREATE_NEW = 1, CREATE_ALWAYS = 2, OPEN_EXISTING = 3, OPEN_ALWAYS = 4, TRUNCATE_EXISTING = 5;

constexpr DWORD FILE_ATTRIBUTE_READONLY = 0x01, FILE_ATTRIBUTE_HIDDEN = 0x02, FILE_ATTRIBUTE_DIRECTORY = 0x10,
                FILE_ATTRIBUTE_ARCHIVE = 0x20, FILE_ATTRIBUTE_NORMAL = 0x80, INVALID_FILE_ATTRIBUTES = 0xFFFFFFFF;

// Sharing and security are not looked at: who may open what a second time is decided by the File Manager.
HANDLE CreateFileA(const char* path, DWORD access, DWORD sharing, void* security, DWORD disposition, DWORD attributes,
                   HANDLE templateFile = nullptr);
BOOL CloseHandle(HANDLE file);
int DescriptorOf(HANDLE file);  // the host's own number, -1 for no file
// A short read at the end of the file, and a short write on a full disk, are successes.
BOOL ReadFile(HANDLE file, void* buffer, DWORD count, DWORD* read, void* overlapped = nullptr);
BOOL WriteFile(HANDLE file, const void* buffer, DWORD count, DWORD* written, void* overlapped = nullptr);
constexpr DWORD FILE_BEGIN = 0, FILE_CURRENT = 1, FILE_END = 2;
DWORD SetFilePointer(HANDLE file, LONG distance, LONG* high, DWORD method);  // up to 2 GB
BOOL SetEndOfFile(HANDLE file);
DWORD GetFileSize(HANDLE file, DWORD* high);
BOOL FlushFileBuffers(HANDLE file);
bool GetFileDosTime(HANDLE file, DosTime* lastWrite);
bool SetFileDosTime(HANDLE file, DosTime lastWrite);

DWORD GetFileAttributesA(const char* path);
BOOL SetFileAttributesA(const char* path, DWORD attributes);  // only read-only can be changed
bool FileExists(const char* path);                            // also for folders
uint64_t FileVersion(const std::string& path);          // another one after each change of the file; 0 without one
std::string PlaceBehindLinks(const std::string& path);  // by the host's path; empty when it is not there

BOOL CreateDirectoryA(const char* path, void* security);
BOOL RemoveDirectoryA(const char* path);
BOOL DeleteFileA(const char* path);
BOOL MoveFileA(const char* from, const char* to);   // never over an existing file; also to another host file system
BOOL RenameFile(const char* from, const char* to);  // the same within one host file system

// All the bytes of a plain file; pipes and devices, which can go on for ever, are refused.
std::optional<std::string> ReadWholeFile(const std::string& path);
// The one way to write a file that may exist: whatever happens, a power cut too, there is either the old file or the
// whole new one. Permissions and symbolic links stay; a read-only file is refused. The last error tells why it failed.
bool ReplaceWholeFile(const std::string& path, std::string_view bytes);
std::string WithDiskLineEnds(std::string_view text);  // CR LF
constexpr DWORD ERROR_FILE_TOO_LARGE = 223;
std::string WhyNotWritten(DWORD error);  // a sentence for the user; empty when there is nothing to say

// The same for files that belong together, and for those that are written piece by piece. The new ones wait beside the
// old ones; without Commit, or after any failure, they go and the old ones stay.
class FileReplacement {
  public:
    FileReplacement() = default;
    FileReplacement(const FileReplacement&) = delete;
    ~FileReplacement();

    bool Write(const std::string& path, std::string_view bytes);
    // The path of an empty file, which the caller fills and closes. Empty when there can be none.
    std::string Begin(const std::string& path);
    bool Commit();

  private:
    bool Add(const std::string& path);

    struct File {
        std::string fresh, target;  // the host's paths
    };
    std::vector<File> files;
    bool hasFailed = false;
};

// What may be wrong with a file that is there, beside what the host says.
constexpr DWORD ERROR_BAD_FORMAT = 11;          // of another kind
constexpr DWORD ERROR_FILE_CORRUPT = 1392;      // damaged, or of a form that is not known
constexpr DWORD ERROR_UNSUPPORTED_TYPE = 1630;  // compressed in a way that is not known
std::string WhyNotRead(DWORD error, std::string_view expected = "file of this kind");

// Entries come sorted without regard to case, "." and ".." first. A pattern may hold '*' and '?' in its last element;
// "*.*" matches every name.
struct WIN32_FIND_DATAA {
    DWORD dwFileAttributes = 0;
    uint64_t size = 0;
    time_t lastWriteTime = 0;
    char cFileName[MAX_PATH] = {};
};
HANDLE FindFirstFileA(const char* pattern, WIN32_FIND_DATAA* found);
BOOL FindNextFileA(HANDLE search, WIN32_FIND_DATAA* found);
BOOL FindClose(HANDLE search);
bool MatchesPattern(std::string_view name, std::string_view pattern);

// At most 2 GB are reported, in clusters that fit 16 bits.
BOOL GetDiskFreeSpaceA(const char* root, DWORD* sectorsPerCluster, DWORD* bytesPerSector, DWORD* freeClusters,
                       DWORD* totalClusters);

}  // namespace host
