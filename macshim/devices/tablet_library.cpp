#include "macshim/devices/tablet_library.h"

#include "platform/modules.h"

namespace {

constexpr uintptr_t kFirstRealHandle = 32;  // below are error numbers
host::HMODULE library = nullptr;
std::array<void*, 256> functions = {};

}  // namespace

void* LoadWintabFunction(int ordinal) {
    void*& function = functions.at(ordinal);
    if (function) return function;
    if (!library) library = host::LoadLibraryA("WINTAB32.DLL");
    if (reinterpret_cast<uintptr_t>(library) < kFirstRealHandle) library = nullptr;
    return library ? function = host::GetProcAddress(library, ordinal) : nullptr;
}

void UnloadWintab() {
    functions = {};
    if (library) host::FreeLibrary(std::exchange(library, nullptr));
}
