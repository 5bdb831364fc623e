#include "macshim/utilities/toolbox.h"

#include "macshim/files/paths_and_volumes.h"
#include "macshim/memory/memory_manager.h"
#include "macshim/quickdraw/cursors.h"
#include "macshim/resources/resource_manager.h"
#include "macshim/utilities/international.h"
#include "macshim/utilities/mac_characters.h"
#include "platform/gdi.h"

namespace {

constexpr Fixed kOne = 0x10000, kMostFixed = 0x7FFFFFFF, kLeastFixed = INT32_MIN;
constexpr Fixed kQuarterPi = 51472, kHalfPi = 102944, kPi = 205888;
constexpr int kLongestPacket = 127;

int16_t CountOf(const Handle list) {
    return static_cast<int16_t>(*reinterpret_cast<const uint16_t*>(*list));
}

uint8_t BitMask(int32_t bit) {
    return static_cast<uint8_t>(0x80 >> (bit & 7));
}
size_t ByteOf(int32_t bit) {
    return static_cast<uint16_t>(bit / 8);
}

int32_t Saturate(int64_t value) {
    return static_cast<int32_t>(std::clamp<int64_t>(value, INT32_MIN, INT32_MAX));
}

int Sign(int difference) {
    return (difference > 0) - (difference < 0);
}

// Sine and cosine of small angles as polynomials of the square.
Fract SmallSine(Fract u) {
    const Fract t = FracMul(u, u);
    return FracMul(u, FracMul(FracMul(FracMul(-209399, t) + 8946434, t) - 178956794, t) + 0x40000000);
}
Fract SmallCosine(Fract u) {
    const Fract t = FracMul(u, u);
    return FracMul(FracMul(FracMul(-1364951, t) + 44547129, t) - 536776893, t) + 0x40000000;
}

Fract SineFrom(Fixed angle, int octant) {
    const uint32_t magnitude = angle < 0 ? 0u - static_cast<uint32_t>(angle) : static_cast<uint32_t>(angle);
    octant += static_cast<int>(magnitude / kQuarterPi);
    const auto rest = static_cast<Fixed>(magnitude % kQuarterPi);
    const Fract u = rest << 14, v = (kQuarterPi - rest) << 14;
    const Fract results[] = {SmallSine(u), SmallCosine(v), SmallCosine(u), SmallSine(v)};
    return octant & 4 ? -results[octant & 3] : results[octant & 3];
}

}  // namespace

StringHandle GetString(int16_t id) {
    return reinterpret_cast<StringHandle>(GetResource('STR ', id));
}

void GetIndString(StringPtr out, int16_t id, int16_t index) {
    out[0] = 0;
    const Handle list = GetResource('STR#', id);
    if (!list || !*list) return;
    const std::string_view bytes(*list, static_cast<size_t>(GetHandleSize(list)));
    int left = bytes.size() >= 2 && index <= CountOf(list) ? index : 0;
    for (size_t at = 2; left > 0 && at < bytes.size(); --left) {
        const std::string_view text = bytes.substr(at + 1, static_cast<uint8_t>(bytes[at]));
        if (left == 1) CopyName(text, out);
        at += 1 + text.size();
    }
    ReleaseResource(list);
}

Handle GetIcon(int16_t id) {
    return GetResource('ICON', id);
}
Pattern** GetPattern(int16_t id) {
    return reinterpret_cast<Pattern**>(GetResource('PAT ', id));
}
Picture** GetPicture(int16_t id) {
    return reinterpret_cast<Picture**>(GetResource('PICT', id));
}

Cursor** GetCursor(int16_t id) {
    constexpr int kStandardCursors = 5;
    static const Cursor* standard[kStandardCursors];
    if (id < 0 || id >= kStandardCursors) return reinterpret_cast<Cursor**>(GetResource('CURS', id));
    standard[id] = GetStandardCursor(id);
    return const_cast<Cursor**>(&standard[id]);
}

void GetIndPattern(Pattern* pattern, int16_t id, int16_t index) {
    const Handle list = index > 0 ? GetResource('PAT#', id) : nullptr;
    if (!list || !*list || GetHandleSize(list) < 2) {
        *pattern = {};
        return;
    }
    const Size at = 2 + 8 * (index - 1);
    if (index <= CountOf(list) && at + 8 <= GetHandleSize(list)) memcpy(pattern->pat, *list + at, 8);
}

StringHandle NewString(ConstStringPtr text) {
    Handle handle;
    PtrToHand(text, &handle, text[0] + 1);
    return reinterpret_cast<StringHandle>(handle);
}

OSErr SetString(StringHandle string, ConstStringPtr text) {
    return PtrToXHand(text, reinterpret_cast<Handle>(string), text[0] + 1);
}

void UpperString(StringPtr text, Boolean diacSensitive) {
    for (int i = 1; i <= text[0]; ++i) {
        const MacCharacter& character = MacCharTable[text[i]];
        text[i] = diacSensitive ? character.upper : character.base;
    }
}

int16_t RelString(ConstStringPtr a, ConstStringPtr b, Boolean caseSensitive, Boolean diacSensitive) {
    if (caseSensitive > 1 || diacSensitive > 1) return 0;
    if (caseSensitive && diacSensitive) return IUMagString(a + 1, b + 1, a[0], b[0]);
    for (int i = 1; i <= std::min(a[0], b[0]); ++i) {
        const MacCharacter &x = MacCharTable[a[i]], &y = MacCharTable[b[i]];
        int difference = x.base - y.base;
        if (!difference && diacSensitive) difference = MacCharTable[x.upper].accent - MacCharTable[y.upper].accent;
        if (!difference && caseSensitive) difference = (x.accent >= 10) - (y.accent >= 10);
        if (difference) return static_cast<int16_t>(Sign(difference));
    }
    return static_cast<int16_t>(Sign(a[0] - b[0]));
}

void PackBits(Ptr* source, Ptr* destination, int16_t sourceBytes) {
    const char *from = *source, *const end = from + std::max<int16_t>(sourceBytes, 0);
    char* to = *destination;
    auto startsRun = [&](const char* at) { return end - at >= 3 && at[0] == at[1] && at[0] == at[2]; };
    while (from < end) {
        const char* stop = from;
        if (startsRun(from)) {
            while (stop < end && *stop == *from) ++stop;
            for (ptrdiff_t left = stop - from; left > 0; left -= kLongestPacket) {
                *to++ = static_cast<char>(1 - std::min<ptrdiff_t>(left, kLongestPacket));
                *to++ = *from;
            }
        } else {
            while (stop < end && !startsRun(stop) && stop - from < kLongestPacket) ++stop;
            *to++ = static_cast<char>(stop - from - 1);
            to = std::copy(from, stop, to);
        }
        from = stop;
    }
    *source = const_cast<Ptr>(from);
    *destination = to;
}

void UnpackBits(Ptr* source, Ptr* destination, int16_t destinationBytes) {
    const char* from = *source;
    char *to = *destination, *const end = to + std::max<int16_t>(destinationBytes, 0);
    while (to < end) {
        const auto header = static_cast<int8_t>(*from++);
        if (header >= 0) {
            to = std::copy_n(from, std::min<ptrdiff_t>(header + 1, end - to), to);
            from += header + 1;
        } else {
            to = std::fill_n(to, std::min<ptrdiff_t>(1 - header, end - to), *from++);
        }
    }
    *source = const_cast<Ptr>(from);
    *destination = to;
}

void HPackBits(Ptr* source, Ptr* destination, int16_t sourceBytes) {
    PackBits(source, destination, sourceBytes);
}
void HUnpackBits(Ptr* source, Ptr* destination, int16_t destinationBytes) {
    UnpackBits(source, destination, destinationBytes);
}

bool BitTst(const void* bytes, int32_t bit) {
    return static_cast<const uint8_t*>(bytes)[ByteOf(bit)] & BitMask(bit);
}
void BitSet(void* bytes, int32_t bit) {
    static_cast<uint8_t*>(bytes)[ByteOf(bit)] |= BitMask(bit);
}
void BitClr(void* bytes, int32_t bit) {
    static_cast<uint8_t*>(bytes)[ByteOf(bit)] &= static_cast<uint8_t>(~BitMask(bit));
}
int32_t BitAnd(int32_t a, int32_t b) {
    return a & b;
}
int32_t BitOr(int32_t a, int32_t b) {
    return a | b;
}
int32_t BitXor(int32_t a, int32_t b) {
    return a ^ b;
}
int32_t BitShift(int32_t value, int16_t count) {
    return count >= 0 ? static_cast<int32_t>(static_cast<uint32_t>(value) << (count & 31)) : value >> (-count & 31);
}
int16_t HiWord(int32_t value) {
    return static_cast<int16_t>(value >> 16);
}
int16_t LoWord(int32_t value) {
    return static_cast<int16_t>(value);
}
int32_t DeltaPoint(Point a, Point b) {
    return static_cast<int32_t>(static_cast<uint32_t>(a.v - b.v) << 16 | (static_cast<uint32_t>(a.h - b.h) & 0xFFFF));
}

Fixed FixRatio(int16_t numerator, int16_t denominator) {
    if (numerator == denominator) return kOne;
    if (denominator == 0) return numerator >= 0 ? kMostFixed : -kMostFixed;
    return Saturate(int64_t{numerator} * kOne / denominator);
}

Fixed FixMul(Fixed a, Fixed b) {
    if (a == kOne) return b;
    if (b == kOne) return a;
    return static_cast<Fixed>((int64_t{a} * b + 0x8000) >> 16);
}

Fixed FixDiv(Fixed a, Fixed b) {
    if (b == kOne) return a;
    if (b == 0) return a < 0 ? kLeastFixed : kMostFixed;
    const int64_t dividend = std::abs(int64_t{a}), divisor = std::abs(int64_t{b});
    const int64_t magnitude = std::min<int64_t>(((dividend << 16) + divisor / 2) / divisor, kMostFixed);
    return static_cast<Fixed>((a < 0) != (b < 0) ? -magnitude : magnitude);
}

int16_t FixRound(Fixed x) {
    const int64_t magnitude = (std::abs(int64_t{x}) + 0x8000) >> 16;
    return static_cast<int16_t>(x < 0 ? -magnitude : magnitude);
}
int32_t Fix2Long(Fixed x) {
    return (x >> 16) + (x >> 15 & 1);
}
Fixed Long2Fix(int32_t n) {
    return static_cast<Fixed>(static_cast<uint32_t>(n) << 16);
}
double Fix2X(Fixed x) {
    return x / 65536.0;
}
Fixed X2Fix(double x) {
    if (!(x < 32768.0)) return kMostFixed;
    return x <= -32768.0 ? kLeastFixed : Saturate(static_cast<int64_t>(x * 65536.0 + (x < 0 ? -0.5 : 0.5)));
}
Fixed Frac2Fix(Fract x) {
    return x >> 14;
}
double Frac2X(Fract x) {
    return x / 1073741824.0;
}
Fract X2Frac(double x) {
    const double scaled = x * 1073741824.0 + (x < 0 ? -0.5 : 0.5);
    return !(scaled < 2147483648.0) ? kMostFixed : scaled <= -2147483648.0 ? kLeastFixed : static_cast<Fract>(scaled);
}
Fract FracMul(Fract a, Fract b) {
    return static_cast<Fract>(int64_t{a} * b >> 30);
}

Fract FracDiv(Fract a, Fract b) {
    if (b == 0) return a < 0 ? kLeastFixed : kMostFixed;
    return Saturate(int64_t{a} * 0x40000000 / b);
}

Fract FracSqrt(Fract x) {
    const uint64_t square = uint64_t{static_cast<uint32_t>(x)} << 30;
    auto root = static_cast<uint64_t>(std::sqrt(static_cast<double>(square)));
    while (root * root > square) --root;
    while ((root + 1) * (root + 1) <= square) ++root;
    return static_cast<Fract>(root);
}

Fract FracSin(Fixed angle) {
    return SineFrom(angle, angle < 0 ? 4 : 0);
}
Fract FracCos(Fixed angle) {
    return SineFrom(angle, 2);
}

Fixed FixATan2(int32_t x, int32_t y) {
    if (x == 0) return y == 0 ? 0 : y > 0 ? kHalfPi : -kHalfPi;
    if (y == 0) return x > 0 ? 0 : kPi;
    const auto a = Saturate(std::abs(int64_t{x})), b = Saturate(std::abs(int64_t{y}));
    const Fract q = FracDiv(std::min(a, b), std::max(a, b)), t = FracMul(q, q);
    Fract p = -12583336;
    for (Fract coefficient : {56529665, -125011984, 207812392, -357151043, 1073717360}) p = FracMul(p, t) + coefficient;
    p = FracMul(q, p);
    Fixed angle = (p >> 14) + (p >> 13 & 1);
    if (b >= a)
        angle = x > 0 ? kHalfPi - angle : kHalfPi + angle;
    else if (x < 0)
        angle = kPi - angle;
    return y < 0 ? -angle : angle;
}

int16_t AngleFromSlope(Fixed slope) {
    return static_cast<int16_t>(std::atan(slope / 65536.0) * 57.29577951308232 + 0.5);
}

int32_t Munger(Handle handle, int32_t offset, const void* target, int32_t targetLength, const void* replacement,
               int32_t replacementLength) {
    const Size size = GetHandleSize(handle);
    if (!handle || offset < 0 || replacementLength < 0) return -1;
    const bool roomOnly = replacement == reinterpret_cast<const void*>(intptr_t{-1});

    if (targetLength == 0 && replacement && replacementLength > 0) {
        const int64_t grown = int64_t{std::max(size, offset)} + replacementLength;
        if (grown > INT32_MAX || !SetHandleSize(handle, static_cast<Size>(grown))) return -1;
        BlockMove(*handle + offset, *handle + offset + replacementLength, size - offset);
        if (!roomOnly) BlockMove(replacement, *handle + offset, replacementLength);
        return offset + replacementLength;
    }

    int32_t found = offset;
    if (target) {
        const std::string_view bytes(*handle, static_cast<size_t>(size));
        const std::string_view wanted(static_cast<const char*>(target), static_cast<size_t>(std::max(targetLength, 0)));
        const size_t place =
            wanted.empty() || offset > size ? bytes.npos : bytes.find(wanted, static_cast<size_t>(offset));
        if (place == bytes.npos) return -1;
        found = static_cast<int32_t>(place);
    } else if (offset > size) {
        return -1;
    }
    if (!replacement && (target || replacementLength)) return found;

    const int32_t oldLength = targetLength < 0 ? size - found : std::min(targetLength, size - found);
    const int32_t newLength = replacement ? replacementLength : 0, tail = size - found - oldLength;
    if (int64_t{size} + newLength - oldLength > INT32_MAX) return -1;
    if (newLength > oldLength && !SetHandleSize(handle, size + newLength - oldLength)) return -1;
    BlockMove(*handle + found + oldLength, *handle + found + newLength, tail);
    if (replacement && !roomOnly) BlockMove(replacement, *handle + found, newLength);
    if (newLength < oldLength) SetHandleSize(handle, size + newLength - oldLength);
    return replacement ? found + newLength : found;
}

void ScreenRes(int16_t* horizontal, int16_t* vertical) {
    const host::HDC screen = host::GetDC(nullptr);
    *horizontal = static_cast<int16_t>(host::GetDeviceCaps(screen, host::LOGPIXELSX));
    *vertical = static_cast<int16_t>(host::GetDeviceCaps(screen, host::LOGPIXELSY));
    host::ReleaseDC(nullptr, screen);
}
