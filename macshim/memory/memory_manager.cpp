#include "macshim/memory/memory_manager.h"

#include "macshim/memory/memory_limits.h"
#include "macshim/memory/sub_allocator.h"
#include "macshim/resources/resource_manager.h"
#include "macshim/session.h"
#include "macshim/utilities/system.h"
#include "platform/memory.h"

namespace {

enum class Storage : uint8_t {
    Unused,  // the record belongs to no handle
    None,
    Own,    // a block of the system
    Small,  // a block of the sub-allocator
};

// What a handle points to. The data's address comes first, so that **handle is the data.
struct MasterRecord {
    Ptr data = nullptr;
    Size size = 0;
    Storage storage = Storage::Unused;
    uint8_t resourceSlot = 0;
    bool purgeable : 1 = false;
    bool isResource : 1 = false;
    bool holdsBitmap : 1 = false;
};

struct MasterBlock {
    std::unique_ptr<MasterRecord[]> records;
    size_t count;
    bool Holds(const MasterRecord* record) const { return record >= records.get() && record < records.get() + count; }
};

constexpr size_t kMostRecordsTogether = 4093;
constexpr int16_t kUsualMasters = 64;

// By address. It outlives everything that holds a handle, up to the end of the process.
std::vector<MasterBlock>& masterBlocks = *new std::vector<MasterBlock>;
std::vector<MasterRecord*> freeRecords;
size_t recordCount = 0;
Zone zone = {.moreMast = kUsualMasters};
GrowZoneProc growZone = nullptr;

// Where the master pointer of a handle of size 0 points, so that it differs from a purged one's null.
alignas(16) char noData[16];

// Data that is being copied must not be purged by the allocation of its copy.
const void* keptData[2];
class KeepFromPurging {
  public:
    explicit KeepFromPurging(const void* data)
        : slot(keptData[0] ? 1 : 0), before(std::exchange(keptData[slot], data)) {}
    ~KeepFromPurging() { keptData[slot] = before; }
    KeepFromPurging(const KeepFromPurging&) = delete;

  private:
    int slot;
    const void* before;
};

bool IsKept(const MasterRecord& record) {
    return std::any_of(std::begin(keptData), std::end(keptData), [&](const void* data) {
        return data && data >= record.data && data < record.data + record.size;
    });
}

MasterRecord& RecordOf(Handle handle) {
    return *reinterpret_cast<MasterRecord*>(handle);
}
Handle HandleOf(MasterRecord* record) {
    return reinterpret_cast<Handle>(record);
}

void SetMemErr(OSErr error) {
    *toolboxGlobals.MemErr = error;
}
bool Fail(OSErr error) {
    SetMemErr(error);
    return false;
}

bool AddMasterBlock(size_t count) {
    std::unique_ptr<MasterRecord[]> records(new (std::nothrow) MasterRecord[count]);
    if (!records) return false;
    freeRecords.reserve(recordCount + count);
    for (size_t i = count; i-- > 0;) freeRecords.push_back(&records[i]);
    recordCount += count;
    const auto place = std::find_if(masterBlocks.begin(), masterBlocks.end(),
                                    [&](const MasterBlock& block) { return block.records > records; });
    masterBlocks.insert(place, {std::move(records), count});
    return true;
}

MasterRecord* TakeRecord() {
    // Programs with many handles get them in larger blocks.
    const size_t more = std::clamp<size_t>(recordCount / 4, std::max<size_t>(zone.moreMast, 1), kMostRecordsTogether);
    if (freeRecords.empty() && !AddMasterBlock(more)) return nullptr;
    MasterRecord* record = freeRecords.back();
    freeRecords.pop_back();
    *record = {.data = noData, .storage = Storage::None};
    return record;
}

void ReleaseRecord(MasterRecord* record) {
    *record = {};
    freeRecords.push_back(record);
}

bool IsSmall(Size size) {
    return HasFlag(kFlagSubAllocator) && size < librarySettings[kSettingSubAllocatorThreshold];
}

Ptr AllocateData(Size size, Storage* storage) {
    *storage = IsSmall(size) ? Storage::Small : Storage::Own;
    return static_cast<Ptr>(*storage == Storage::Small ? SubBlockAlloc(size)
                                                       : AllocLocalBlock(host::LMEM_ZEROINIT, size));
}

void FreeData(MasterRecord& record) {
    if (record.storage == Storage::Own) FreeLocalBlock(record.data);
    if (record.storage == Storage::Small) SubBlockFree(record.data);
    record.storage = Storage::None;
}

// The marker in front of a pointer's data tells it from a block of the sub-allocator.
struct alignas(16) PointerHeader {
    uint32_t unused[3] = {};
    uint32_t marker = 0xFFFFFFFF;
};

PointerHeader* HeaderOf(const void* pointer) {
    return static_cast<PointerHeader*>(const_cast<void*>(pointer)) - 1;
}

constexpr Size kLargestPointer = INT32_MAX - static_cast<Size>(sizeof(PointerHeader));

// Tries an allocation, then again after each step that may have freed something.
template <typename Allocation>
void* WithRetries(Size bytes, Allocation allocate) {
    if (void* block = allocate()) return block;
    PurgeHandles(bytes);
    if (void* block = allocate()) return block;
    if (CallGrowZone(bytes) < bytes) return nullptr;
    PurgeHandles(bytes);
    return allocate();
}

int32_t UnitsOf(size_t bytes) {
    return 1 + static_cast<int32_t>(bytes >> 16);
}

}  // namespace

Handle NewHandle(Size size) {
    SetMemErr(noErr);
    MasterRecord* record = size < 0 ? nullptr : TakeRecord();
    if (!record) {
        SetMemErr(memFullErr);
        return nullptr;
    }
    if (size == 0) return HandleOf(record);

    Storage storage;
    Ptr data = AllocateData(size, &storage);
    if (!data) {
        ReleaseRecord(record);
        SetMemErr(memFullErr);
        return nullptr;
    }
    record->data = data;
    record->size = size;
    record->storage = storage;
    return HandleOf(record);
}

Handle NewHandleClear(Size size) {
    return NewHandle(size);
}
Handle NewHandleSys(Size size) {
    return NewHandle(size);
}
Handle NewHandleSysClear(Size size) {
    return NewHandle(size);
}

Handle NewEmptyHandle() {
    const Handle handle = NewHandle(0);
    EmptyHandle(handle);
    return handle;
}

void DisposeHandle(Handle handle) {
    if (!handle) return;
    if (HasFlag(kFlagDebug) && !IsHandle(handle)) {
        ReportDamage(handle);
        return;
    }
    MasterRecord& record = RecordOf(handle);
    if (record.storage == Storage::Unused) return;
    if (record.isResource) return ReleaseResource(handle);
    FreeData(record);
    ReleaseRecord(&record);
}

void EmptyHandle(Handle handle) {
    if (!handle) return;
    MasterRecord& record = RecordOf(handle);
    FreeData(record);
    record.data = nullptr;
    record.size = 0;
}

Size GetHandleSize(Handle handle) {
    SetMemErr(handle ? noErr : nilHandleErr);
    return handle ? RecordOf(handle).size : 0;
}

bool SetHandleSize(Handle handle, Size size) {
    if (size < 0) return Fail(memFullErr);
    if (!handle) return Fail(nilHandleErr);
    SetMemErr(noErr);
    MasterRecord& record = RecordOf(handle);
    if (size == record.size) return true;
    if (size == 0) {
        FreeData(record);
        record.data = noData;
        record.size = 0;
        return true;
    }

    const KeepFromPurging keep(record.data);
    const Storage kind = IsSmall(size) ? Storage::Small : Storage::Own;
    Ptr data;
    if (record.storage != kind) {
        Storage storage;
        data = AllocateData(size, &storage);
        if (!data) return Fail(memFullErr);
        memcpy(data, record.data ? record.data : noData, std::min(size, record.size));
        FreeData(record);
        record.storage = storage;
    } else if (kind == Storage::Small) {
        data = static_cast<Ptr>(SubBlockRealloc(record.data, size));
    } else {
        data = static_cast<Ptr>(ReallocLocalBlock(record.data, size, host::LMEM_MOVEABLE | host::LMEM_ZEROINIT));
    }
    if (!data) return Fail(memFullErr);
    record.data = data;
    record.size = size;
    return true;
}

bool ReallocateHandle(Handle handle, Size size) {
    return SetHandleSize(handle, size);
}

Handle RecoverHandle(const void* data) {
    if (!data) return nullptr;
    for (const auto& block : masterBlocks)
        for (size_t i = 0; i < block.count; ++i)
            if (block.records[i].data == data && block.records[i].storage > Storage::None)
                return HandleOf(&block.records[i]);
    return nullptr;
}

bool IsHandle(const void* handle) {
    const auto* record = static_cast<const MasterRecord*>(handle);
    auto block =
        std::upper_bound(masterBlocks.begin(), masterBlocks.end(), record,
                         [](const MasterRecord* address, const MasterBlock& b) { return address < b.records.get(); });
    if (block == masterBlocks.begin() || !(--block)->Holds(record)) return false;
    const auto offset = reinterpret_cast<uintptr_t>(handle) - reinterpret_cast<uintptr_t>(block->records.get());
    return offset % sizeof(MasterRecord) == 0 && record->storage != Storage::Unused;
}

int8_t HGetState(Handle handle) {
    if (!handle) return 0;
    const MasterRecord& record = RecordOf(handle);
    return static_cast<int8_t>((record.storage > Storage::None ? kHandleLocked : 0) |
                               (record.purgeable ? kHandlePurgeable : 0) | (record.isResource ? kHandleResource : 0));
}

void HSetState(Handle handle, int8_t state) {
    if (!handle) return;
    RecordOf(handle).purgeable = state & kHandlePurgeable;
    RecordOf(handle).isResource = state & kHandleResource;
}

void HPurge(Handle handle) {
    if (handle) RecordOf(handle).purgeable = true;
}
void HNoPurge(Handle handle) {
    if (handle) RecordOf(handle).purgeable = false;
}
void HSetRBit(Handle handle) {
    if (handle) RecordOf(handle).isResource = true;
}
void HClrRBit(Handle handle) {
    if (handle) RecordOf(handle).isResource = false;
}
void HSetCBit(Handle handle) {
    if (handle) RecordOf(handle).holdsBitmap = true;
}
bool HGetCBit(Handle handle) {
    return handle && RecordOf(handle).holdsBitmap;
}

Ptr NewPtr(Size size) {
    SetMemErr(noErr);
    Ptr data = nullptr;
    if (size >= 0 && IsSmall(size)) {
        data = static_cast<Ptr>(SubBlockAlloc(size));
    } else if (size >= 0 && size <= kLargestPointer) {
        void* block = AllocLocalBlock(host::LMEM_ZEROINIT, size + static_cast<Size>(sizeof(PointerHeader)));
        if (block) data = reinterpret_cast<Ptr>(new (block) PointerHeader + 1);
    }
    if (!data) SetMemErr(memFullErr);
    return data;
}

Ptr NewPtrClear(Size size) {
    return NewPtr(size);
}
Ptr NewPtrSys(Size size) {
    return NewPtr(size);
}
Ptr NewPtrSysClear(Size size) {
    return NewPtr(size);
}

void DisposePtr(void* pointer) {
    if (!pointer) return;
    if (IsSubBlock(pointer))
        SubBlockFree(pointer);
    else
        FreeLocalBlock(HeaderOf(pointer));
}

Size GetPtrSize(const void* pointer) {
    if (!pointer) return 0;
    if (IsSubBlock(pointer)) return SubBlockSize(pointer);
    return static_cast<Size>(host::LocalSize(HeaderOf(pointer)) - sizeof(PointerHeader));
}

bool SetPtrSize(void* pointer, Size size) {
    SetMemErr(noErr);
    if (!pointer || size < 0 || size > kLargestPointer) return Fail(memFullErr);
    const bool resized =
        IsSubBlock(pointer)
            ? ResizeSubBlock(pointer, size)
            : ReallocLocalBlock(HeaderOf(pointer), size + static_cast<Size>(sizeof(PointerHeader)), 0) != nullptr;
    return resized || Fail(memFullErr);
}

OSErr HandToHand(Handle* handle) {
    if (!handle || !*handle) {
        SetMemErr(nilHandleErr);
        return nilHandleErr;
    }
    const MasterRecord& source = RecordOf(*handle);
    const KeepFromPurging keep(source.data);
    const Handle copy = NewHandle(source.size);
    if (copy) BlockMove(source.data, *copy, source.size);
    *handle = copy;
    return MemError();
}

OSErr PtrToHand(const void* source, Handle* handle, Size count) {
    const KeepFromPurging keep(source);
    *handle = NewHandle(count);
    if (*handle) BlockMove(source, **handle, count);
    return MemError();
}

OSErr PtrToXHand(const void* source, Handle handle, Size count) {
    if (!handle) return noErr;
    const KeepFromPurging keep(source);
    if (SetHandleSize(handle, count)) BlockMove(source, *handle, count);
    return MemError();
}

OSErr PtrAndHand(const void* source, Handle handle, Size count) {
    if (!handle || !source || count <= 0) return noErr;
    const KeepFromPurging keep(source);
    const Size before = RecordOf(handle).size;
    if (count > INT32_MAX - before) {
        SetMemErr(memFullErr);
        return memFullErr;
    }
    if (SetHandleSize(handle, before + count)) BlockMove(source, *handle + before, count);
    return MemError();
}

OSErr HandAndHand(Handle source, Handle destination) {
    if (!source || !destination) return noErr;
    const Size count = RecordOf(source).size;
    if (source != destination) return PtrAndHand(*source, destination, count);
    // Appending a handle to itself: its data moves when it grows.
    if (count > INT32_MAX / 2)
        SetMemErr(memFullErr);
    else if (SetHandleSize(destination, 2 * count))
        BlockMove(*destination, *destination + count, count);
    return MemError();
}

void BlockMove(const void* source, void* destination, Size count) {
    if (count <= 0 || !source || !destination || source == noData || destination == noData) return;
    memmove(destination, source, count);
}

Handle TempNewHandle(Size size, OSErr* error) {
    const Handle handle = NewHandle(size);
    if (error) *error = MemError();
    return handle;
}

void TempDisposeHandle(Handle handle, OSErr* error) {
    DisposeHandle(handle);
    if (error) *error = MemError();
}

OSErr MemError() {
    return *toolboxGlobals.MemErr;
}

void MoreMasters() {
    for (int more = zone.moreMast; more > 0; more -= kMostRecordsTogether)
        AddMasterBlock(std::min<size_t>(zone.moreMast, kMostRecordsTogether));
}

GrowZoneProc SetGrowZone(GrowZoneProc procedure) {
    FreeCallback(reinterpret_cast<ProcPtr>(growZone));
    return growZone = reinterpret_cast<GrowZoneProc>(MakeCallback(reinterpret_cast<ProcPtr>(procedure)));
}

THz GetZone() {
    return &zone;
}
THz ApplicationZone() {
    return &zone;
}
THz HandleZone(Handle) {
    return &zone;
}
OSErr HoldMemory(void*, uint32_t) {
    return noErr;
}
OSErr UnholdMemory(void*, uint32_t) {
    return noErr;
}

void InitZone(GrowZoneProc, int16_t, Ptr, Ptr) {}
void SetZone(THz) {}
void ReserveMem(Size) {}
void SetApplLimit(Ptr) {}
void MaxApplZone() {}

THz SystemZone() {
    DebugStr(" SystemZone");
    return nullptr;
}
Ptr TopMem() {
    DebugStr(" TopMem");
    return nullptr;
}
Handle GZSaveHnd() {
    DebugStr(" GZSaveHnd");
    return nullptr;
}
Size TempFreeMem() {
    DebugStr(" TempFreeMem");
    return 0;
}

void MemoryInit() {
    zone = {.moreMast = kUsualMasters};
    memoryAccount.bytesInUse = 0;
    memoryAccount.units = 0;
    // The oldest systems need some of their page file for themselves.
    intptr_t& reserve = librarySettings[kSettingPageFileReserve];
    if (host::GetVersion() >> 30 == 2 && !reserve) reserve = 196608;
}

void MemoryShutdown() {
    for (auto& block : masterBlocks)
        for (size_t i = 0; i < block.count; ++i)
            if (block.records[i].storage == Storage::Own) FreeLocalBlock(block.records[i].data);
    masterBlocks.clear();
    freeRecords.clear();
    recordCount = 0;
    ReleaseAllSegments();
}

void SetHandleResSlot(Handle handle, int slot) {
    RecordOf(handle).resourceSlot = static_cast<uint8_t>(slot);
}
int GetHandleResSlot(Handle handle) {
    return RecordOf(handle).resourceSlot;
}

bool PurgeHandles(int64_t bytes) {
    int64_t freed = 0;
    for (auto& block : masterBlocks) {
        for (size_t i = 0; i < block.count; ++i) {
            MasterRecord& record = block.records[i];
            if (!record.purgeable || record.storage <= Storage::None || IsKept(record)) continue;
            if (record.storage == Storage::Own) freed += record.size;
            EmptyHandle(HandleOf(&record));
            if (freed >= bytes) return true;
        }
    }
    return freed >= bytes;
}

Size CallGrowZone(Size needed) {
    return growZone ? growZone(needed) : 0;
}

void* AllocLocalBlock(uint32_t flags, Size bytes) {
    if (memoryAccount.limited && bytes >= memoryAccount.smallestChecked && !MakeRoomUnderLimit(bytes)) return nullptr;
    void* block = WithRetries(bytes, [&] { return host::LocalAlloc(flags, bytes); });
    if (!block) return nullptr;
    memoryAccount.bytesInUse += bytes;
    memoryAccount.units += UnitsOf(bytes);
    return block;
}

void* ReallocLocalBlock(void* block, Size bytes, uint32_t flags) {
    if (!block) return nullptr;
    const auto before = static_cast<Size>(host::LocalSize(block));
    if (memoryAccount.limited && bytes >= memoryAccount.smallestChecked && !MakeRoomUnderLimit(int64_t{bytes} - before))
        return nullptr;
    auto resize = [&] { return host::LocalReAlloc(block, bytes, flags); };
    // Freeing other blocks gives no room to one that may not move.
    void* resized = flags & host::LMEM_MOVEABLE ? WithRetries(bytes, resize) : resize();
    if (!resized) return nullptr;
    memoryAccount.bytesInUse += int64_t{bytes} - before;
    memoryAccount.units += UnitsOf(bytes) - UnitsOf(before);
    return resized;
}

void FreeLocalBlock(void* block) {
    if (!block) return;
    const size_t bytes = host::LocalSize(block);
    memoryAccount.bytesInUse -= static_cast<int64_t>(bytes);
    memoryAccount.units -= UnitsOf(bytes);
    host::LocalFree(block);
}
