#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <cerrno>
#include <charconv>
#include <csignal>
#include <filesystem>

#include "platform/files.h"

namespace host {

namespace {

constexpr off_t kLongestFile = 0x7FFFFFFF;

bool Fail(DWORD error) {
    SetLastError(error);
    return false;
}
bool FailByErrno() {
    return Fail(ErrorFromErrno(errno));
}

class Descriptor {
  public:
    Descriptor(const std::string& hostPath, int flags) : number(open(hostPath.c_str(), flags | O_CLOEXEC)) {}
    ~Descriptor() {
        if (number >= 0) close(number);
    }
    Descriptor(const Descriptor&) = delete;

    const int number;
};

bool WriteBytes(const std::string& hostPath, std::string_view bytes) {
    const Descriptor file(hostPath, O_WRONLY);
    if (file.number < 0) return FailByErrno();
    while (!bytes.empty()) {
        const ssize_t count = write(file.number, bytes.data(), bytes.size());
        if (count < 0 && errno != EINTR) return FailByErrno();
        if (count > 0) bytes.remove_prefix(size_t(count));
    }
    return true;
}

// Some file systems cannot be asked to; there is no more to be done on them.
bool SyncToDisk(const std::string& hostPath) {
    const Descriptor file(hostPath, O_RDONLY);
    return (file.number >= 0 && (fsync(file.number) == 0 || errno == EINVAL)) || FailByErrno();
}

std::string FolderOf(const std::string& hostPath) {
    return std::filesystem::path(hostPath).parent_path();
}

// What a symbolic link leads to, so that the link stays one.
std::string BehindLinks(const std::string& hostPath) {
    std::error_code error;
    const std::filesystem::path real = std::filesystem::canonical(hostPath, error);
    return error ? hostPath : real.string();
}

// ---- Files that are being written. Their names tell by which process of which computer. ----

std::string NameOfUnfinished() {
    char computer[256] = {};
    gethostname(computer, sizeof computer - 1);
    return ".new-" + std::to_string(std::hash<std::string_view>()(computer) % 10000) + "-";
}

// What a process that was killed has left in the folder.
void RemoveLeftovers(const std::string& folder) {
    const std::string beginning = NameOfUnfinished();
    std::error_code error;
    for (std::filesystem::directory_iterator file(folder, error), end; !error && file != end; file.increment(error)) {
        const std::string name = file->path().filename();
        if (!name.starts_with(beginning) || !name.ends_with(".tmp")) continue;
        pid_t process = 0;
        std::from_chars(name.data() + beginning.size(), name.data() + name.size(), process);
        if (process > 0 && kill(process, 0) != 0 && errno == ESRCH) unlink(file->path().c_str());
    }
}

std::string NewFileIn(const std::string& folder) {
    static int count = 0;
    RemoveLeftovers(folder);
    const std::string beginning = folder + "/" + NameOfUnfinished() + std::to_string(getpid()) + "-";
    for (;;) {
        const std::string path = beginning + std::to_string(++count) + ".tmp";
        const int file = open(path.c_str(), O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC, 0666);
        if (file >= 0) return close(file), path;
        if (errno != EEXIST) return FailByErrno(), "";
    }
}

// At once: on a full disk whoever reads why it failed needs the room.
template <typename Files>
void RemoveUnfinished(Files& files) {
    const DWORD error = GetLastError();
    for (const auto& file : files) unlink(file.fresh.c_str());
    files.clear();
    SetLastError(error);
}

}  // namespace

std::string PlaceBehindLinks(const std::string& path) {
    const FoundPath found = FindPath(path);
    return found.error ? "" : BehindLinks(found.host);
}

std::optional<std::string> ReadWholeFile(const std::string& path) {
    const auto fail = [](DWORD error) { return SetLastError(error), std::nullopt; };
    const FoundPath found = FindPath(path);
    if (found.error) return fail(found.error);
    const Descriptor file(found.host, O_RDONLY | O_NONBLOCK);  // a pipe without a writer must not hold us up
    struct stat info;
    if (file.number < 0 || fstat(file.number, &info) != 0) return fail(ErrorFromErrno(errno));
    if (!S_ISREG(info.st_mode)) return fail(ERROR_ACCESS_DENIED);
    if (info.st_size > kLongestFile) return fail(ERROR_FILE_TOO_LARGE);

    std::string bytes(size_t(info.st_size), 0);
    for (size_t done = 0; done < bytes.size();) {
        const ssize_t count = read(file.number, bytes.data() + done, bytes.size() - done);
        if (count < 0 && errno != EINTR) return fail(ErrorFromErrno(errno));
        if (count == 0) bytes.resize(done);
        if (count > 0) done += size_t(count);
    }
    return bytes;
}

bool ReplaceWholeFile(const std::string& path, std::string_view bytes) {
    FileReplacement replacement;
    return replacement.Write(path, bytes) && replacement.Commit();
}

std::string WithDiskLineEnds(std::string_view text) {
    std::string result;
    result.reserve(text.size() + size_t(std::ranges::count(text, '\n')));
    for (size_t at = 0; at < text.size();) {
        const size_t end = std::min(text.find('\n', at), text.size());
        const bool hasReturn = end > at && text[end - 1] == '\r';
        result += text.substr(at, end - at);
        if (end < text.size()) result += hasReturn ? "\n" : "\r\n";
        at = end + 1;
    }
    return result;
}

std::string WhyNotWritten(DWORD error) {
    switch (error) {
        case ERROR_DISK_FULL: return "The disk is full.";
        case ERROR_ACCESS_DENIED:
        case ERROR_WRITE_PROTECT: return "The file or its folder is protected against writing.";
        case ERROR_FILE_NOT_FOUND:
        case ERROR_PATH_NOT_FOUND: return "Its folder does not exist.";
        case ERROR_INVALID_NAME: return "No file can have this name.";
        case ERROR_NOT_ENOUGH_MEMORY: return "There is not enough memory.";
        case ERROR_FILE_TOO_LARGE: return "It would be larger than 2 GB.";
        default: return "";
    }
}

std::string WhyNotRead(DWORD error, std::string_view expected) {
    switch (error) {
        case ERROR_FILE_NOT_FOUND:
        case ERROR_PATH_NOT_FOUND: return "The file was not found.";
        case ERROR_ACCESS_DENIED: return "The file is protected against reading.";
        case ERROR_NOT_ENOUGH_MEMORY: return "There is not enough memory.";
        case ERROR_FILE_TOO_LARGE: return "It is larger than 2 GB.";
        case ERROR_BAD_FORMAT: return "It is no " + std::string(expected) + ".";
        case ERROR_FILE_CORRUPT: return "It is damaged, or of a form that the program does not know.";
        case ERROR_UNSUPPORTED_TYPE: return "It is compressed in a way that the program does not know.";
        default: return "";
    }
}

FileReplacement::~FileReplacement() {
    RemoveUnfinished(files);
}

bool FileReplacement::Add(const std::string& path) {
    const FoundPath found = FindPathToCreate(path);
    if (found.error) return Fail(found.error);
    const std::string target = BehindLinks(found.host);
    struct stat info;
    const bool exists = stat(target.c_str(), &info) == 0;
    if (exists && (!S_ISREG(info.st_mode) || !(info.st_mode & (S_IWUSR | S_IWGRP | S_IWOTH))))
        return Fail(ERROR_ACCESS_DENIED);

    const std::string fresh = NewFileIn(FolderOf(target));
    if (fresh.empty()) return false;
    files.push_back({.fresh = fresh, .target = target});
    if (exists) chmod(files.back().fresh.c_str(), info.st_mode & 07777);
    return true;
}

std::string FileReplacement::Begin(const std::string& path) {
    hasFailed = hasFailed || !Add(path);
    if (hasFailed) RemoveUnfinished(files);
    return hasFailed ? "" : WindowsPath(files.back().fresh);
}

bool FileReplacement::Write(const std::string& path, std::string_view bytes) {
    hasFailed = hasFailed || !Add(path) || !WriteBytes(files.back().fresh, bytes);
    if (hasFailed) RemoveUnfinished(files);
    return !hasFailed;
}

bool FileReplacement::Commit() {
    hasFailed = hasFailed || !std::ranges::all_of(files, SyncToDisk, &File::fresh);
    // Moving a file within its folder needs no room on the disk.
    while (!hasFailed && !files.empty()) {
        const File file = files.front();
        hasFailed = rename(file.fresh.c_str(), file.target.c_str()) != 0 && !FailByErrno();
        if (hasFailed) break;
        files.erase(files.begin());
        SyncToDisk(FolderOf(file.target));
    }
    if (hasFailed) RemoveUnfinished(files);
    return !hasFailed;
}

}  // namespace host
