#include "platform/files.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <sys/statvfs.h>
#include <unistd.h>

#include <cerrno>
#include <filesystem>

#include "platform/devices.h"
#include "platform/folder_names.h"
#include "platform/host_names.h"
#include "platform/locale.h"

namespace host {

namespace {

constexpr intptr_t kFirstFileHandle = 256;
constexpr off_t kLargestPosition = 0x7FFFFFFF;
constexpr mode_t kWriteBits = S_IWUSR | S_IWGRP | S_IWOTH;

HANDLE HandleOf(int descriptor) {
    return reinterpret_cast<HANDLE>(descriptor + kFirstFileHandle);
}

// The answer of a call that failed.
BOOL Fail(DWORD error) {
    SetLastError(error);
    return 0;
}
BOOL FailByErrno() {
    return Fail(ErrorFromErrno(errno));
}
BOOL Succeeded(int result) {
    return result == 0 ? 1 : FailByErrno();
}

DWORD AttributesOf(std::string_view name, const struct stat& info) {
    DWORD attributes = S_ISDIR(info.st_mode) ? FILE_ATTRIBUTE_DIRECTORY : FILE_ATTRIBUTE_ARCHIVE;
    if (!(info.st_mode & kWriteBits)) attributes |= FILE_ATTRIBUTE_READONLY;
    if (name.size() > 1 && name[0] == '.' && name != "..") attributes |= FILE_ATTRIBUTE_HIDDEN;
    return attributes;
}

std::string_view NameOf(std::string_view hostPath) {
    return hostPath.substr(hostPath.rfind('/') + 1);
}

bool IsReadOnly(const struct stat& info) {
    return !(info.st_mode & kWriteBits);
}

BOOL CopyThenDelete(const std::string& from, const std::string& to) {
    std::error_code error;
    struct stat info;
    if (stat(from.c_str(), &info) != 0) return FailByErrno();
    if (S_ISDIR(info.st_mode)) return Fail(ERROR_NOT_SAME_DEVICE);
    if (!std::filesystem::copy_file(from, to, error)) {
        if (error.value() != EEXIST) unlink(to.c_str());
        return Fail(ErrorFromErrno(error.value()));
    }
    const timespec times[2] = {info.st_atim, info.st_mtim};
    utimensat(AT_FDCWD, to.c_str(), times, 0);
    return Succeeded(unlink(from.c_str()));
}

int RenameWithoutReplacing(const std::string& from, const std::string& to) {
    if (renameat2(AT_FDCWD, from.c_str(), AT_FDCWD, to.c_str(), RENAME_NOREPLACE) == 0) return 0;
    if (errno != EINVAL && errno != ENOSYS) return -1;
    // A host file system that cannot do it in one step.
    struct stat info;
    if (lstat(to.c_str(), &info) == 0) {
        errno = EEXIST;
        return -1;
    }
    return rename(from.c_str(), to.c_str());
}

BOOL Move(const char* from, const char* to, bool mayCopy) {
    const FoundPath source = FindPath(from);
    if (source.error) return Fail(source.error);
    const FoundPath target = FindPathToCreate(to);
    if (target.error) return Fail(target.error);
    if (source.host == target.host)  // only the letters' case may change
        return source.host == target.hostAsGiven || Succeeded(rename(source.host.c_str(), target.hostAsGiven.c_str()));
    if (RenameWithoutReplacing(source.host, target.host) == 0) return 1;
    if (errno == EXDEV && mayCopy) return CopyThenDelete(source.host, target.host);
    return FailByErrno();
}

// One search: the names of the folder as they were when it began.
struct Search {
    std::string folder, pattern;
    std::shared_ptr<const FolderNames> names;
    std::vector<std::string> others;  // "." and "..", or the one file that a plain name means
    size_t next = 0;
};

bool Describe(const std::string& folder, const std::string& hostName, std::string_view name, WIN32_FIND_DATAA* found) {
    struct stat info;
    const std::string path = folder + "/" + hostName;
    if (name.size() >= MAX_PATH || (stat(path.c_str(), &info) != 0 && lstat(path.c_str(), &info) != 0)) return false;
    found->dwFileAttributes = AttributesOf(name, info);
    found->size = S_ISDIR(info.st_mode) ? 0 : info.st_size;
    found->lastWriteTime = info.st_mtime;
    memcpy(found->cFileName, name.data(), name.size());
    found->cFileName[name.size()] = 0;
    return true;
}

bool FindNext(Search& search, WIN32_FIND_DATAA* found) {
    while (search.next < search.others.size()) {
        const std::string& name = search.others[search.next++];
        if (Describe(search.folder, name, WindowsName(name), found)) return true;
    }
    if (!search.names) return false;
    const auto& names = search.names->Sorted();
    while (search.next - search.others.size() < names.size()) {
        const auto& name = names[search.next++ - search.others.size()];
        if (MatchesPattern(name.windows, search.pattern) && Describe(search.folder, name.host, name.windows, found))
            return true;
    }
    return false;
}

}  // namespace

int DescriptorOf(HANDLE file) {
    const auto number = reinterpret_cast<intptr_t>(file) - kFirstFileHandle;
    return number >= 0 && number < INT32_MAX ? static_cast<int>(number) : -1;
}

HANDLE CreateFileA(const char* path, DWORD access, DWORD, void*, DWORD disposition, DWORD attributes, HANDLE) {
    auto fail = [](DWORD error) {
        SetLastError(error);
        return INVALID_HANDLE_VALUE;
    };
    if (const int port = SerialPortDescriptor(path); port >= 0) return HandleOf(port);
    const bool creates = disposition == CREATE_NEW || disposition == CREATE_ALWAYS || disposition == OPEN_ALWAYS;
    const FoundPath file = creates ? FindPathToCreate(path) : FindPath(path);
    if (file.error) return fail(file.error);

    struct stat info;
    const bool exists = stat(file.host.c_str(), &info) == 0;
    if (exists && disposition == CREATE_NEW) return fail(ERROR_FILE_EXISTS);
    if (exists && S_ISDIR(info.st_mode)) return fail(ERROR_ACCESS_DENIED);
    const bool writes = access & GENERIC_WRITE;
    // A pipe waits for its other end, and a device can be read for ever.
    if (exists && !S_ISREG(info.st_mode) && (S_ISFIFO(info.st_mode) || !writes)) return fail(ERROR_ACCESS_DENIED);
    if (exists && IsReadOnly(info) && (writes || disposition == CREATE_ALWAYS)) return fail(ERROR_ACCESS_DENIED);

    int flags = O_CLOEXEC | (writes ? access & GENERIC_READ ? O_RDWR : O_WRONLY : O_RDONLY);
    if (creates) flags |= O_CREAT;
    if (disposition == CREATE_NEW) flags |= O_EXCL;
    if (disposition == CREATE_ALWAYS || disposition == TRUNCATE_EXISTING) flags |= O_TRUNC;
    const int descriptor = open(file.host.c_str(), flags, attributes & FILE_ATTRIBUTE_READONLY ? 0444 : 0666);
    if (descriptor < 0) return fail(errno == EEXIST ? ERROR_FILE_EXISTS : ErrorFromErrno(errno));
    SetLastError(exists && disposition != OPEN_EXISTING ? ERROR_ALREADY_EXISTS : ERROR_SUCCESS);
    return HandleOf(descriptor);
}

BOOL CloseHandle(HANDLE file) {
    return Succeeded(close(DescriptorOf(file)));
}

BOOL ReadFile(HANDLE file, void* buffer, DWORD count, DWORD* read, void*) {
    DWORD done = 0;
    if (read) *read = 0;
    while (done < count) {
        const ssize_t got = ::read(DescriptorOf(file), static_cast<char*>(buffer) + done, count - done);
        if (got < 0 && errno == EINTR) continue;
        if (got < 0 && errno != EAGAIN) return FailByErrno();
        if (got <= 0) break;  // the end, or nothing waiting in a port
        done += static_cast<DWORD>(got);
    }
    if (read) *read = done;
    return 1;
}

BOOL WriteFile(HANDLE file, const void* buffer, DWORD count, DWORD* written, void*) {
    DWORD done = 0;
    if (written) *written = 0;
    while (done < count) {
        const ssize_t put = ::write(DescriptorOf(file), static_cast<const char*>(buffer) + done, count - done);
        if (put < 0 && errno == EINTR) continue;
        if (put < 0 && (errno == ENOSPC || errno == EDQUOT || errno == EFBIG)) break;
        if (put < 0) return FailByErrno();
        done += static_cast<DWORD>(put);
    }
    if (written) *written = done;
    return 1;
}

DWORD SetFilePointer(HANDLE file, LONG distance, LONG*, DWORD method) {
    const int descriptor = DescriptorOf(file);
    struct stat info;
    off_t from = 0;
    if (method == FILE_CURRENT) from = lseek(descriptor, 0, SEEK_CUR);
    if (method == FILE_END) from = fstat(descriptor, &info) == 0 ? info.st_size : -1;
    const off_t position = from + distance;
    if (from >= 0 && (position < 0 || position > kLargestPosition)) {
        SetLastError(ERROR_NEGATIVE_SEEK);
        return INVALID_SET_FILE_POINTER;
    }
    if (from < 0 || lseek(descriptor, position, SEEK_SET) < 0) {
        FailByErrno();
        return INVALID_SET_FILE_POINTER;
    }
    return static_cast<DWORD>(position);
}

BOOL SetEndOfFile(HANDLE file) {
    const off_t position = lseek(DescriptorOf(file), 0, SEEK_CUR);
    return position < 0 ? FailByErrno() : Succeeded(ftruncate(DescriptorOf(file), position));
}

DWORD GetFileSize(HANDLE file, DWORD* high) {
    struct stat info;
    if (fstat(DescriptorOf(file), &info) != 0) {
        FailByErrno();
        return INVALID_FILE_SIZE;
    }
    if (high) *high = static_cast<DWORD>(info.st_size >> 32);
    return static_cast<DWORD>(info.st_size);
}

BOOL FlushFileBuffers(HANDLE file) {
    return fsync(DescriptorOf(file)) == 0 || errno == EINVAL ? 1 : FailByErrno();
}

bool GetFileDosTime(HANDLE file, DosTime* lastWrite) {
    struct stat info;
    if (fstat(DescriptorOf(file), &info) != 0) return FailByErrno();
    *lastWrite = DosTimeFrom(info.st_mtime);
    return true;
}

bool SetFileDosTime(HANDLE file, DosTime lastWrite) {
    const timespec time = {.tv_sec = TimeFromDos(lastWrite), .tv_nsec = 0};
    const timespec times[2] = {time, time};
    return Succeeded(futimens(DescriptorOf(file), times));
}

DWORD GetFileAttributesA(const char* path) {
    const FoundPath file = FindPath(path);
    struct stat info;
    if (!file.error && stat(file.host.c_str(), &info) == 0) return AttributesOf(NameOf(file.host), info);
    SetLastError(file.error ? file.error : ErrorFromErrno(errno));
    return INVALID_FILE_ATTRIBUTES;
}

BOOL SetFileAttributesA(const char* path, DWORD attributes) {
    const FoundPath file = FindPath(path);
    struct stat info;
    if (file.error) return Fail(file.error);
    if (stat(file.host.c_str(), &info) != 0) return FailByErrno();
    const mode_t mode = attributes & FILE_ATTRIBUTE_READONLY ? info.st_mode & ~kWriteBits : info.st_mode | S_IWUSR;
    return Succeeded(chmod(file.host.c_str(), mode & 07777));
}

bool FileExists(const char* path) {
    return GetFileAttributesA(path) != INVALID_FILE_ATTRIBUTES;
}

uint64_t FileVersion(const std::string& path) {
    const FoundPath found = FindPath(path);
    struct stat info;
    if (found.error || stat(found.host.c_str(), &info) != 0) return 0;
    const uint64_t time = uint64_t(info.st_mtim.tv_sec) * 1'000'000'000 + uint64_t(info.st_mtim.tv_nsec);
    return (time ^ (uint64_t(info.st_ino) << 32)) | 1;  // a replaced file is another one
}

BOOL CreateDirectoryA(const char* path, void*) {
    const FoundPath folder = FindPathToCreate(path);
    return folder.error ? Fail(folder.error) : Succeeded(mkdir(folder.host.c_str(), 0777));
}

BOOL RemoveDirectoryA(const char* path) {
    const FoundPath folder = FindPath(path);
    if (folder.error) return Fail(folder.error);
    if (rmdir(folder.host.c_str()) == 0) return 1;
    return Fail(errno == ENOTDIR ? ERROR_DIRECTORY : ErrorFromErrno(errno));
}

BOOL DeleteFileA(const char* path) {
    const FoundPath file = FindPath(path);
    if (file.error) return Fail(file.error);
    struct stat info;
    // The host would delete a read-only file.
    if (stat(file.host.c_str(), &info) == 0 && (S_ISDIR(info.st_mode) || IsReadOnly(info)))
        return Fail(ERROR_ACCESS_DENIED);
    return Succeeded(unlink(file.host.c_str()));
}

BOOL MoveFileA(const char* from, const char* to) {
    return Move(from, to, true);
}
BOOL RenameFile(const char* from, const char* to) {
    return Move(from, to, false);
}

bool MatchesPattern(std::string_view name, std::string_view pattern) {
    if (pattern == "*.*" || pattern == "*") return true;
    // Where the last '*' stands, and from where in the name it may have to swallow one character more.
    size_t star = pattern.npos, retry = 0, n = 0, p = 0;
    while (n < name.size()) {
        if (p < pattern.size() && pattern[p] == '*') {
            star = p++;
            retry = n;
        } else if (p < pattern.size() && (pattern[p] == '?' || LowerCase(pattern[p]) == LowerCase(name[n]))) {
            ++p, ++n;
        } else if (star != pattern.npos) {
            p = star + 1;
            n = ++retry;
        } else {
            return false;
        }
    }
    while (p < pattern.size() && pattern[p] == '*') ++p;
    return p == pattern.size();
}

HANDLE FindFirstFileA(const char* pattern, WIN32_FIND_DATAA* found) {
    auto fail = [](DWORD error) {
        SetLastError(error);
        return INVALID_HANDLE_VALUE;
    };
    const std::string_view path = pattern;
    const size_t nameStart = path.find_last_of("\\/:") + 1;  // 0 without any
    const std::string_view name = path.substr(nameStart);

    auto search = std::make_unique<Search>();
    if (name.find_first_of("*?") == name.npos) {
        const FoundPath file = FindPath(path);
        if (file.error) return fail(file.error);
        if (name.empty()) return fail(ERROR_FILE_NOT_FOUND);
        search->folder = file.host.substr(0, file.host.rfind('/'));
        search->others = {std::string(NameOf(file.host))};
    } else {
        const FoundPath folder = FindPath(nameStart ? path.substr(0, nameStart) : ".");
        if (folder.error) return fail(folder.error == ERROR_FILE_NOT_FOUND ? ERROR_PATH_NOT_FOUND : folder.error);
        search->folder = folder.host;
        search->pattern = name;
        search->names = FolderNames::Of(folder.host);
        if (!search->names) return fail(errno == EACCES ? ERROR_ACCESS_DENIED : ERROR_PATH_NOT_FOUND);
        const bool isRoot = FullPath(nameStart ? path.substr(0, nameStart) : ".").size() <= 3;
        for (const char* dots : {".", ".."})
            if (!isRoot && MatchesPattern(dots, name)) search->others.emplace_back(dots);
    }
    if (!FindNext(*search, found)) return fail(ERROR_FILE_NOT_FOUND);
    return search.release();
}

BOOL FindNextFileA(HANDLE search, WIN32_FIND_DATAA* found) {
    if (!search || search == INVALID_HANDLE_VALUE) return Fail(ERROR_INVALID_HANDLE);
    return FindNext(*static_cast<Search*>(search), found) ? 1 : Fail(ERROR_NO_MORE_FILES);
}

BOOL FindClose(HANDLE search) {
    if (!search || search == INVALID_HANDLE_VALUE) return Fail(ERROR_INVALID_HANDLE);
    delete static_cast<Search*>(search);
    return 1;
}

BOOL GetDiskFreeSpaceA(const char* root, DWORD* sectorsPerCluster, DWORD* bytesPerSector, DWORD* freeClusters,
                       DWORD* totalClusters) {
    constexpr DWORD kSectors = 64, kSectorSize = 512, kMostClusters = 65535;
    const FoundPath folder = FindPath(root ? root : ".");
    if (folder.error) return Fail(folder.error);
    const auto drive = FindDrive(FullPath(root ? root : ".")[0]);
    if (drive && drive->totalClusters) {
        *sectorsPerCluster = drive->sectorsPerCluster;
        *bytesPerSector = drive->bytesPerSector;
        *freeClusters = drive->freeClusters;
        *totalClusters = drive->totalClusters;
        return 1;
    }
    struct statvfs info;
    if (statvfs(folder.host.c_str(), &info) != 0) return FailByErrno();
    auto clusters = [&](uint64_t blocks) {
        const uint64_t count = blocks * info.f_frsize / (kSectors * kSectorSize);
        return static_cast<DWORD>(std::min<uint64_t>(count, kMostClusters));
    };
    *sectorsPerCluster = kSectors;
    *bytesPerSector = kSectorSize;
    *freeClusters = clusters(info.f_bavail);
    *totalClusters = clusters(info.f_blocks);
    return 1;
}

}  // namespace host
