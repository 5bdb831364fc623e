// The plain types that every Toolbox call speaks in.
#pragma once

#include <cstdint>

using Byte = uint8_t;
using SignedByte = int8_t;
using Boolean = uint8_t;
using Style = uint8_t;
using OSErr = int16_t;
using OSType = uint32_t;  // four characters, the first in the highest byte: 'TEXT'
using ResType = OSType;
using Size = int32_t;
using Fixed = int32_t;  // 16.16
using Fract = int32_t;  // 2.30
using Ptr = char*;
using Handle = Ptr*;
using ProcPtr = void (*)();

// Length byte, then at most that many characters in the Macintosh character set.
using Str255 = uint8_t[256];
using Str63 = uint8_t[64];
using Str31 = uint8_t[32];
using StringPtr = uint8_t*;
using ConstStringPtr = const uint8_t*;
using StringHandle = StringPtr*;

struct Point {
    int16_t v = 0;
    int16_t h = 0;
    bool operator==(const Point&) const = default;
};

struct Rect {
    int16_t top = 0;
    int16_t left = 0;
    int16_t bottom = 0;
    int16_t right = 0;
    bool operator==(const Rect&) const = default;
};

struct RGBColor {
    uint16_t red = 0;
    uint16_t green = 0;
    uint16_t blue = 0;
    bool operator==(const RGBColor&) const = default;
};

struct Pattern {
    uint8_t pat[8] = {};
};

// A file by its volume or working directory, its directory and its name. The name may be a full path.
struct FSSpec {
    int16_t vRefNum = 0;
    int32_t parID = 0;
    Str255 name = {};
};

struct QElem {
    QElem* qLink = nullptr;
    int16_t qType = 0;
};

struct QHdr {
    int16_t qFlags = 0;
    QElem* qHead = nullptr;
    QElem* qTail = nullptr;
};

constexpr OSErr noErr = 0;
constexpr OSErr paramErr = -50;
constexpr OSErr userCanceledErr = -128;
// Memory
constexpr OSErr memFullErr = -108;
constexpr OSErr nilHandleErr = -109;
constexpr OSErr memWZErr = -111;
constexpr OSErr memPurErr = -112;
// Files
constexpr OSErr dskFulErr = -34;
constexpr OSErr nsvErr = -35;
constexpr OSErr ioErr = -36;
constexpr OSErr bdNamErr = -37;
constexpr OSErr fnOpnErr = -38;
constexpr OSErr eofErr = -39;
constexpr OSErr tmfoErr = -42;
constexpr OSErr fnfErr = -43;
constexpr OSErr wPrErr = -44;
constexpr OSErr fLckdErr = -45;
constexpr OSErr fBsyErr = -47;
constexpr OSErr dupFNErr = -48;
constexpr OSErr opWrErr = -49;
constexpr OSErr rfNumErr = -51;
constexpr OSErr permErr = -54;
constexpr OSErr extFSErr = -58;
constexpr OSErr wrPermErr = -61;
constexpr OSErr dirNFErr = -120;
constexpr OSErr diffVolErr = -1303;
// Resources
constexpr OSErr resNotFound = -192;
constexpr OSErr resFNotFound = -193;
constexpr OSErr addResFailed = -194;
constexpr OSErr resAttrErr = -198;
constexpr OSErr mapReadErr = -199;
