#include "platform/basics.h"

#include <cerrno>
#include <mutex>
#include <thread>

#include "platform/locale.h"

namespace host {

namespace {

thread_local DWORD lastError = ERROR_SUCCESS;
DWORD version = kHostVersion;

constexpr WORD kFirstAtom = 0xC000;
std::mutex atomLock;
std::vector<std::string> atoms;

}  // namespace

DWORD GetLastError() {
    return lastError;
}
void SetLastError(DWORD error) {
    lastError = error;
}

DWORD ErrorFromErrno(int number) {
    switch (number) {
        case 0: return ERROR_SUCCESS;
        case ENOENT: return ERROR_FILE_NOT_FOUND;
        case ENOTDIR: return ERROR_PATH_NOT_FOUND;
        case EMFILE:
        case ENFILE: return ERROR_TOO_MANY_OPEN_FILES;
        case EACCES:
        case EPERM:
        case EISDIR: return ERROR_ACCESS_DENIED;
        case EBADF: return ERROR_INVALID_HANDLE;
        case ENOMEM: return ERROR_NOT_ENOUGH_MEMORY;
        case EXDEV: return ERROR_NOT_SAME_DEVICE;
        case EROFS: return ERROR_WRITE_PROTECT;
        case ENOSPC:
        case EFBIG:
        case EDQUOT: return ERROR_DISK_FULL;
        case EEXIST: return ERROR_ALREADY_EXISTS;
        case ENOTEMPTY: return ERROR_DIR_NOT_EMPTY;
        case EINVAL:
        case ENAMETOOLONG: return ERROR_INVALID_NAME;
        default: return ERROR_GEN_FAILURE;
    }
}

UINT SetErrorMode(UINT) {
    return 0;
}

DWORD GetVersion() {
    return version;
}
void SetHostVersion(DWORD word) {
    version = word;
}

int MulDiv(int a, int b, int c) {
    if (c == 0) return -1;
    const int64_t product = int64_t{a} * b, divisor = std::abs(int64_t{c});
    const int64_t magnitude = (std::abs(product) + divisor / 2) / divisor;
    if (magnitude > INT32_MAX) return -1;
    return static_cast<int>((product < 0) != (c < 0) ? -magnitude : magnitude);
}

WORD GlobalAddAtom(const char* name) {
    if (!name || !*name) return 0;
    std::lock_guard guard(atomLock);
    auto atom =
        std::find_if(atoms.begin(), atoms.end(), [&](const auto& known) { return EqualIgnoringCase(known, name); });
    if (atom == atoms.end()) atom = atoms.insert(atom, name);
    return static_cast<WORD>(kFirstAtom + (atom - atoms.begin()));
}

WORD GlobalDeleteAtom(WORD atom) {
    std::lock_guard guard(atomLock);
    if (atom >= kFirstAtom && atom - kFirstAtom < int(atoms.size())) atoms[atom - kFirstAtom].clear();
    return 0;
}

int ProcessorCount() {
    return std::max(1u, std::thread::hardware_concurrency());
}

}  // namespace host
