#include "tavex/base/vlcore/PublicAPI/file.h"

#include "platform/files.h"

TVLFile::TVLFile() {
    if (!path.MakeTempName()) path.Invalidate();
}

bool TVLFile::Exists() const {
    return host::GetFileAttributesA(path.Text().c_str()) != host::INVALID_FILE_ATTRIBUTES;
}

bool TVLFile::Open(VLOpenMode mode) {
    static constexpr struct {
        host::DWORD access, disposition;
    } kModes[] = {
        {host::GENERIC_READ, host::OPEN_EXISTING},
        {host::GENERIC_WRITE, host::OPEN_EXISTING},
        {host::GENERIC_READ | host::GENERIC_WRITE, host::CREATE_ALWAYS},
        {host::GENERIC_READ | host::GENERIC_WRITE, host::OPEN_EXISTING},
        {host::GENERIC_READ | host::GENERIC_WRITE, host::OPEN_ALWAYS},
    };
    if (handle || !IsValid()) return false;
    const auto [access, disposition] = kModes[static_cast<size_t>(mode)];
    handle = host::CreateFileA(path.Text().c_str(), access, 0, nullptr, disposition, host::FILE_ATTRIBUTE_NORMAL);
    if (handle == host::INVALID_HANDLE_VALUE) handle = nullptr;
    return handle != nullptr;
}

bool TVLFile::Read(void* buffer, uint32_t size, uint32_t& count) {
    count = 0;
    return handle && buffer && host::ReadFile(handle, buffer, size, &count);
}

bool TVLFile::Write(const void* buffer, uint32_t size, uint32_t& count) {
    count = 0;
    return handle && buffer && host::WriteFile(handle, buffer, size, &count);
}

bool TVLFile::Seek(int32_t distance, uint32_t method) {
    return handle && host::SetFilePointer(handle, distance, nullptr, method) != host::INVALID_SET_FILE_POINTER;
}

bool TVLFile::Close() {
    return handle && host::CloseHandle(std::exchange(handle, nullptr));
}

bool TVLFile::Delete() {
    return !handle && host::DeleteFileA(path.Text().c_str());
}
