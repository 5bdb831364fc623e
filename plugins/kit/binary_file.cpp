#include "plugins/kit/binary_file.h"

#include <bit>
#include <filesystem>

#include "macshim/files/open_files.h"

namespace {

constexpr int kSlots = 8;
constexpr int32_t kMemoryToLeave = 1'000'000;

unsigned slotsInUse = 0;  // a bit for each; the buffer lives as long as any is

}  // namespace

bool BinaryFile::Open(const std::string& path) {
    std::error_code ignored;
    if (!std::filesystem::is_regular_file(host::HostPath(path), ignored)) {
        host::SetLastError(host::FileExists(path.c_str()) ? host::ERROR_ACCESS_DENIED : host::ERROR_FILE_NOT_FOUND);
        return false;
    }
    if (!OpenInFreeSlot(path, kReadOnly)) return false;
    InitRead(this, slotIndex, kSlots, 0);
    return true;
}

bool BinaryFile::Create(const std::string& path) {
    const std::string fresh = replacement.Begin(path);
    if (fresh.empty() || !OpenInFreeSlot(fresh, kReadWrite)) return false;
    InitWrite(this, slotIndex, kSlots);
    return true;
}

bool BinaryFile::Commit() {
    FlushWrite(this);
    Close();
    if (!error) return replacement.Commit();
    host::SetLastError(error == dskFulErr ? host::ERROR_DISK_FULL : host::ERROR_GEN_FAILURE);
    return false;
}

bool BinaryFile::OpenInFreeSlot(const std::string& path, int16_t mode) {
    const int free = std::countr_one(slotsInUse);
    if (free == kSlots || !InitIO(kMemoryToLeave)) return false;
    slotIndex = free;
    slotsInUse |= 1u << free;
    block.ioRefNum = MSH_FHOpen(path.c_str(), mode, nullptr);
    return block.ioRefNum >= 0;
}

void BinaryFile::Close() {
    if (slotIndex < 0) return;
    if (block.ioRefNum >= 0 && PBClose(&block) && !error) error = block.ioResult;
    slotsInUse &= ~(1u << std::exchange(slotIndex, -1));
    if (!slotsInUse) TermIO();
}
