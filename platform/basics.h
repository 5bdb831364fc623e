// The smallest things of the host layer: integer and handle types, records that all its modules share, the last error,
// the system's version.
#pragma once

#include <cstdint>

namespace host {

using BYTE = uint8_t;
using WORD = uint16_t;
using DWORD = uint32_t;
using UINT = uint32_t;
using LONG = int32_t;
using BOOL = int;
using WPARAM = uintptr_t;
using LPARAM = intptr_t;
using LRESULT = intptr_t;
using COLORREF = uint32_t;

// File handles are small numbers in a pointer (descriptor + 256), module handles multiples of 0x10000; all others are
// addresses.
using HANDLE = void*;
using HGLOBAL = HANDLE;
using HLOCAL = HANDLE;
using HMODULE = struct Module*;
using HINSTANCE = HMODULE;
using HWND = struct Window*;

struct POINT {
    LONG x = 0, y = 0;
    bool operator==(const POINT&) const = default;
};

struct SIZE {
    LONG cx = 0, cy = 0;
    bool operator==(const SIZE&) const = default;
};

// Left and top belong to the rectangle, right and bottom do not.
struct RECT {
    LONG left = 0, top = 0, right = 0, bottom = 0;
    bool operator==(const RECT&) const = default;
};

// Why the last call on this thread failed.
constexpr DWORD ERROR_SUCCESS = 0;
constexpr DWORD ERROR_FILE_NOT_FOUND = 2;
constexpr DWORD ERROR_PATH_NOT_FOUND = 3;
constexpr DWORD ERROR_TOO_MANY_OPEN_FILES = 4;
constexpr DWORD ERROR_ACCESS_DENIED = 5;
constexpr DWORD ERROR_INVALID_HANDLE = 6;
constexpr DWORD ERROR_NOT_ENOUGH_MEMORY = 8;
constexpr DWORD ERROR_INVALID_DRIVE = 15;
constexpr DWORD ERROR_NOT_SAME_DEVICE = 17;
constexpr DWORD ERROR_NO_MORE_FILES = 18;
constexpr DWORD ERROR_WRITE_PROTECT = 19;
constexpr DWORD ERROR_GEN_FAILURE = 31;
constexpr DWORD ERROR_BAD_NETPATH = 53;
constexpr DWORD ERROR_BAD_NET_NAME = 67;
constexpr DWORD ERROR_FILE_EXISTS = 80;
constexpr DWORD ERROR_INVALID_PARAMETER = 87;
constexpr DWORD ERROR_DISK_FULL = 112;
constexpr DWORD ERROR_INVALID_NAME = 123;
constexpr DWORD ERROR_MOD_NOT_FOUND = 126;
constexpr DWORD ERROR_PROC_NOT_FOUND = 127;
constexpr DWORD ERROR_NEGATIVE_SEEK = 131;
constexpr DWORD ERROR_DIR_NOT_EMPTY = 145;
constexpr DWORD ERROR_ALREADY_EXISTS = 183;
constexpr DWORD ERROR_DIRECTORY = 267;

DWORD GetLastError();
void SetLastError(DWORD error);
// Sets the last error from the C library's error number. For most numbers one answer fits all calls; "no such file"
// depends on the path and is told apart by the path look-up.
DWORD ErrorFromErrno(int number);
UINT SetErrorMode(UINT mode);

// Major version in the low byte, minor in the second, build number above, top bit clear.
constexpr DWORD kHostVersion = 0x05650004;
DWORD GetVersion();
void SetHostVersion(DWORD version);  // for tests of the roads for other systems

// a * b / c without overflow, rounded half away from zero; -1 when c is 0 or the result does not fit.
int MulDiv(int a, int b, int c);

// Names that processes register to find each other.
WORD GlobalAddAtom(const char* name);
WORD GlobalDeleteAtom(WORD atom);

int ProcessorCount();

}  // namespace host
