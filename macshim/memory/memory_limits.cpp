#include "macshim/memory/memory_limits.h"

#include "macshim/memory/memory_manager.h"
#include "macshim/session.h"
#include "platform/memory.h"
#include "platform/modules.h"

MemoryAccount memoryAccount;

namespace {

constexpr Size kEverything = 0x7F000000, kLeftForTheSystem = 32768;
constexpr int32_t kMostUnits = 32767;

bool IsWindowsNT() {
    return !(host::GetVersion() & 0x80000000);
}
bool IsWin32s() {
    return (host::GetVersion() & 0xC0000000) == 0x80000000;
}
int MajorVersion() {
    return static_cast<int>(host::GetVersion() & 0xFF);
}

Size SignedFigure(host::DWORD value) {
    return static_cast<Size>(std::min<host::DWORD>(value, INT32_MAX));
}

}  // namespace

bool MakeRoomUnderLimit(int64_t bytes) {
    const int64_t headroom = memoryAccount.limit - memoryAccount.bytesInUse;
    const int64_t needed = memoryAccount.units < memoryAccount.mostUnits ? bytes - headroom : bytes;
    if (needed <= 0 || PurgeHandles(needed)) return true;
    const auto asked = static_cast<Size>(std::min<int64_t>(needed, INT32_MAX));
    return CallGrowZone(asked) >= asked && PurgeHandles(needed);
}

Size FreeMem() {
    if (memoryAccount.limited && memoryAccount.limit)
        return static_cast<Size>(std::clamp<int64_t>(memoryAccount.limit - memoryAccount.bytesInUse, 0, INT32_MAX));
    host::MEMORYSTATUS status;
    host::GlobalMemoryStatus(&status);
    const int64_t available = status.dwTotalPageFile
                                  ? SignedFigure(status.dwAvailPageFile) - librarySettings[kSettingPageFileReserve]
                                  : SignedFigure(status.dwAvailPhys);
    return static_cast<Size>(std::max<int64_t>(available - kLeftForTheSystem, 0));
}

Size MaxBlock() {
    return FreeMem();
}

Size MaxMem(Size*) {
    return IsWin32s() || IsWindowsNT() ? kEverything : static_cast<Size>(host::LocalCompact(0));
}

Size CompactMem(Size wanted) {
    const bool hasPaging = IsWin32s() || IsWindowsNT() || MajorVersion() >= 4;
    return PurgeHandles(wanted) || hasPaging ? wanted : static_cast<Size>(host::LocalCompact(wanted));
}

void PurgeMem(Size wanted) {
    if (wanted < 65536) PurgeHandles(wanted);
}

void PurgeSpace(Size* total, Size* contiguous) {
    *total = MaxBlock();
    *contiguous = std::min<Size>(*total, 65536);
}

Ptr GetApplLimit() {
    const Size size = memoryAccount.limit ? memoryAccount.limit : static_cast<Size>(host::LocalCompact(0));
    return reinterpret_cast<Ptr>(GetZone()) + size;
}

Size StackSpace() {
    return 2048;
}

void MSH_SetMemoryLimits(Boolean enable, Size limit, Size smallest, int16_t mostUnits) {
    memoryAccount.limited = enable;
    memoryAccount.limit = enable ? limit : 0;
    memoryAccount.smallestChecked = enable ? smallest : 0;
    memoryAccount.mostUnits = enable && mostUnits ? mostUnits : kMostUnits;
}

void MSH_ComputeMemorySize(Size* totalPageFile, Size* availablePageFile, Size* totalPhysical, Size* availablePhysical,
                           Size* inUse) {
    host::MEMORYSTATUS status;
    host::GlobalMemoryStatus(&status);
    if (totalPageFile) *totalPageFile = SignedFigure(status.dwTotalPageFile);
    if (availablePageFile) *availablePageFile = SignedFigure(status.dwAvailPageFile);
    if (totalPhysical) *totalPhysical = SignedFigure(status.dwTotalPhys);
    if (availablePhysical) *availablePhysical = SignedFigure(status.dwAvailPhys);
    if (inUse) *inUse = static_cast<Size>(std::min<int64_t>(memoryAccount.bytesInUse, INT32_MAX));
}

// Only the first system kind has heaps of fixed size; its kernel tells how full they are.
int16_t MSH_GetFreeSystemResources(int16_t which) {
    if ((host::GetVersion() & 0xFFFF) != 3) return 100;
    using HeapSpacesProc = uint32_t (*)(host::HMODULE);
    const auto heapSpaces =
        reinterpret_cast<HeapSpacesProc>(host::GetProcAddress(host::GetModuleHandleA("KERNEL"), "GETHEAPSPACES"));
    auto percentFree = [&](const char* module) -> int16_t {
        if (!heapSpaces) return 100;
        const uint32_t answer = heapSpaces(host::GetModuleHandleA(module)), size = answer >> 16;
        return size ? static_cast<int16_t>((answer & 0xFFFF) * 100 / size) : 100;
    };
    switch (which) {
        case 0: return std::min(percentFree("GDI"), percentFree("USER"));
        case 1: return percentFree("GDI");
        case 2: return percentFree("USER");
        default: return 100;
    }
}
