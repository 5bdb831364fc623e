#include "macshim/files/directory_services.h"

namespace {

using namespace host;

DWORD Answer(BOOL done) {
    return done ? ERROR_SUCCESS : GetLastError();
}

std::string RootOf(int drive) {
    return {static_cast<char>('A' + drive), ':'};
}

}  // namespace

int CurrentDrive() {
    return CurrentDirectory()[0] - 'A';
}

DWORD GetCurrentFolder(std::string* path) {
    *path = CurrentDirectory();
    return ERROR_SUCCESS;
}

DWORD SetCurrentDrive(int drive) {
    return SetCurrentFolder(RootOf(drive).c_str());
}
DWORD SetCurrentFolder(const char* path) {
    return Answer(SetCurrentDirectoryA(path));
}
DWORD CreateFolder(const char* path) {
    return Answer(CreateDirectoryA(path, nullptr));
}
DWORD DeleteHostFile(const char* path) {
    return Answer(DeleteFileA(path));
}
DWORD MoveHostFile(const char* from, const char* to) {
    return Answer(RenameFile(from, to));
}
int FileAttributes(const char* path) {
    return static_cast<int>(GetFileAttributesA(path));
}
DWORD FileDate(HANDLE file, DosTime* lastWrite) {
    return Answer(GetFileDosTime(file, lastWrite));
}
DWORD SetFileDate(HANDLE file, DosTime lastWrite) {
    return Answer(SetFileDosTime(file, lastWrite));
}

DWORD FreeDiskSpace(int drive, DiskSpace* space) {
    DWORD sectors, bytes, free, total;
    if (!GetDiskFreeSpaceA((RootOf(drive) + "\\").c_str(), &sectors, &bytes, &free, &total)) return GetLastError();
    *space = {sectors, static_cast<uint16_t>(bytes), static_cast<uint16_t>(free), static_cast<uint16_t>(total)};
    return ERROR_SUCCESS;
}

DWORD FolderSearch::First(const std::string& pattern, WIN32_FIND_DATAA* found) {
    Close();
    handle = FindFirstFileA(pattern.c_str(), found);
    if (handle != INVALID_HANDLE_VALUE) return ERROR_SUCCESS;
    const DWORD error = GetLastError();
    return error == ERROR_FILE_NOT_FOUND ? ERROR_NO_MORE_FILES : error;
}

DWORD FolderSearch::Next(WIN32_FIND_DATAA* found) {
    if (FindNextFileA(handle, found)) return ERROR_SUCCESS;
    const DWORD error = GetLastError();
    Close();
    return error;
}

void FolderSearch::Close() {
    if (handle != INVALID_HANDLE_VALUE) FindClose(std::exchange(handle, INVALID_HANDLE_VALUE));
}

OSErr FileManagerError(DWORD error) {
    switch (error) {
        case ERROR_SUCCESS: return noErr;
        case ERROR_PATH_NOT_FOUND: return dirNFErr;
        case ERROR_TOO_MANY_OPEN_FILES: return tmfoErr;
        case ERROR_ACCESS_DENIED: return permErr;
        case ERROR_INVALID_DRIVE:
        case ERROR_INVALID_NAME: return bdNamErr;
        case ERROR_NOT_SAME_DEVICE: return extFSErr;
        case ERROR_WRITE_PROTECT: return wPrErr;
        case ERROR_FILE_EXISTS:
        case ERROR_ALREADY_EXISTS: return dupFNErr;
        case ERROR_DISK_FULL: return dskFulErr;
        default: return fnfErr;
    }
}
