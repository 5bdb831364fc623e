#include "platform/standins/old_system.h"

#include <cstring>

#include "platform/modules.h"

namespace host {

namespace {

int freeForDrawing, freeForWindows;
ModuleResource userResources[2];
ThreeDCalls calls;

uint32_t HeapSpaces(HMODULE module) {
    constexpr uint32_t kHeapSize = 1000;
    const bool isDrawing = module == GetModuleHandleA("GDI");
    return kHeapSize << 16 | static_cast<uint32_t>(isDrawing ? freeForDrawing : freeForWindows);
}

BOOL Register(HINSTANCE) {
    return ++calls.registered;
}
BOOL Subclass(HINSTANCE) {
    return ++calls.subclassed;
}
BOOL Unregister(HINSTANCE) {
    return ++calls.unregistered;
}

template <typename Procedure>
void* Address(Procedure* procedure) {
    return reinterpret_cast<void*>(procedure);
}

}  // namespace

void PlugOldKernel(int drawing, int windows, const char* ownerName) {
    freeForDrawing = drawing;
    freeForWindows = windows;
    userResources[0] = {
        .type = "STRING", .id = 514, .data = ownerName, .size = static_cast<uint32_t>(strlen(ownerName))};
    PlugModule("KERNEL", {{.name = "GETHEAPSPACES", .address = Address(HeapSpaces)}});
    PlugModule("GDI", {});
    PlugModule("USER", {});
    PlugModule("USER.EXE", {{.name = "kModuleResources", .address = userResources}});
    for (const char* name : {"KERNEL", "GDI", "USER"}) LoadLibraryA(name);
}

void UnplugOldKernel() {
    for (const char* name : {"KERNEL", "GDI", "USER"}) FreeLibrary(GetModuleHandleA(name));
    for (const char* name : {"KERNEL", "GDI", "USER", "USER.EXE"}) UnplugModule(name);
}

ThreeDCalls& PlugThreeDLibrary() {
    PlugModule("CTL3D32.DLL", {{.ordinal = 12, .address = Address(Register)},
                               {.ordinal = 16, .address = Address(Subclass)},
                               {.ordinal = 13, .address = Address(Unregister)}});
    return calls = {};
}

void UnplugThreeDLibrary() {
    UnplugModule("CTL3D32.DLL");
}

}  // namespace host
