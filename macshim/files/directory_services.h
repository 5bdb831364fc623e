// What the File Manager asks of the host's file system. 0 = done, else the host's error.
#pragma once

#include <string>

#include "macshim/toolbox_types.h"
#include "platform/files.h"

int CurrentDrive();  // 0 = A:
host::DWORD GetCurrentFolder(std::string* path);
host::DWORD SetCurrentDrive(int drive);
host::DWORD SetCurrentFolder(const char* path);
host::DWORD CreateFolder(const char* path);
host::DWORD DeleteHostFile(const char* path);
host::DWORD MoveHostFile(const char* from, const char* to);
int FileAttributes(const char* path);  // 0x01 read-only, 0x02 hidden, 0x10 directory, 0x20 file; -1 = not there
host::DWORD FileDate(host::HANDLE file, host::DosTime* lastWrite);
host::DWORD SetFileDate(host::HANDLE file, host::DosTime lastWrite);

struct DiskSpace {
    uint32_t sectorsPerCluster = 0;
    uint16_t bytesPerSector = 0, freeClusters = 0, totalClusters = 0;
};
host::DWORD FreeDiskSpace(int drive, DiskSpace* space);

// A search through a folder. Nothing found and the end are both ERROR_NO_MORE_FILES.
class FolderSearch {
  public:
    FolderSearch() = default;
    ~FolderSearch() { Close(); }
    FolderSearch(FolderSearch&& other) noexcept : handle(std::exchange(other.handle, host::INVALID_HANDLE_VALUE)) {}
    FolderSearch& operator=(FolderSearch&& other) noexcept {
        std::swap(handle, other.handle);
        return *this;
    }

    host::DWORD First(const std::string& pattern, host::WIN32_FIND_DATAA* found);
    host::DWORD Next(host::WIN32_FIND_DATAA* found);  // ERROR_INVALID_HANDLE when nothing is being searched
    void Close();

  private:
    host::HANDLE handle = host::INVALID_HANDLE_VALUE;
};

OSErr FileManagerError(host::DWORD error);
