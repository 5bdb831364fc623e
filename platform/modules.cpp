#include "platform/modules.h"

#include <dlfcn.h>

#include <mutex>

#include "platform/files.h"
#include "platform/locale.h"

namespace host {

namespace {

// Handles are numbers that callers test for "below 32" and keep in 32 bits: 0x400000 for the program, 0x10000 more for
// each library loaded.
constexpr uintptr_t kProgramHandle = 0x400000, kHandleStep = 0x10000;

struct LoadedModule {
    std::string path;
    void* library = nullptr;  // the host's handle; null for plugged modules
    int users = 0;
    std::vector<PluggedProcedure> procedures;
};

struct PluggedModule {
    std::string name;
    std::vector<PluggedProcedure> procedures;
};

std::recursive_mutex lock;
std::vector<LoadedModule> loaded;  // entry 0 is the program
std::vector<PluggedModule> plugged;

std::vector<LoadedModule>& Modules() {
    if (loaded.empty()) loaded.push_back({.path = ProgramPath(), .library = dlopen(nullptr, RTLD_NOW), .users = 1});
    return loaded;
}

HMODULE HandleOf(const LoadedModule& module) {
    return reinterpret_cast<HMODULE>(kProgramHandle + kHandleStep * (&module - loaded.data()));
}

LoadedModule* Find(HMODULE module) {
    const auto number = module ? reinterpret_cast<uintptr_t>(module) : kProgramHandle;
    const uintptr_t index = (number - kProgramHandle) / kHandleStep;
    auto& modules = Modules();
    return number >= kProgramHandle && index < modules.size() && modules[index].users ? &modules[index] : nullptr;
}

std::string_view NameOf(std::string_view path) {
    return path.substr(path.find_last_of("\\/:") + 1);
}

// "name" and "name.dll" are the same library; a point at the end means a name without extension.
std::string WithExtension(std::string_view path) {
    return std::string(path) + (NameOf(path).find('.') == std::string_view::npos ? ".dll" : "");
}

HMODULE Add(LoadedModule module) {
    auto& modules = Modules();
    for (auto& place : modules) {
        if (place.users) continue;
        place = std::move(module);
        return HandleOf(place);
    }
    modules.push_back(std::move(module));
    return HandleOf(modules.back());
}

LoadedModule* FindByName(std::string_view name) {
    for (auto& module : Modules())
        if (module.users && EqualIgnoringCase(NameOf(module.path), NameOf(name))) return &module;
    return nullptr;
}

HMODULE FailToLoad() {
    SetLastError(ERROR_MOD_NOT_FOUND);
    return nullptr;
}

template <typename Matches>
std::span<const uint8_t> FindResource(HMODULE module, std::string_view type, Matches matches) {
    const auto* resource = static_cast<const ModuleResource*>(GetProcAddress(module, "kModuleResources"));
    for (; resource && resource->type; ++resource)
        if (EqualIgnoringCase(resource->type, type) && matches(*resource))
            return {static_cast<const uint8_t*>(resource->data), resource->size};
    return {};
}

}  // namespace

HMODULE LoadLibraryA(const char* path) {
    if (!path || !*path) return FailToLoad();
    std::lock_guard guard(lock);
    const std::string name = WithExtension(path);
    for (const auto& module : plugged) {
        if (!EqualIgnoringCase(module.name, NameOf(name))) continue;
        if (LoadedModule* known = FindByName(name)) return ++known->users, HandleOf(*known);
        return Add({.path = name, .users = 1, .procedures = module.procedures});
    }

    std::string full = name;
    if (NameOf(name) == name) {
        const std::string program = ProgramPath();
        full = program.substr(0, program.find_last_of('\\') + 1) + name;
    }
    const FoundPath file = FindPath(full);
    if (file.error) return FailToLoad();
    full = WindowsPath(file.host);
    for (auto& module : Modules()) {
        if (!module.users || !module.library || &module == &loaded[0] || module.path != full) continue;
        ++module.users;
        return HandleOf(module);
    }
    void* library = dlopen(file.host.c_str(), RTLD_NOW | RTLD_LOCAL);
    return library ? Add({.path = full, .library = library, .users = 1}) : FailToLoad();
}

BOOL FreeLibrary(HMODULE handle) {
    std::lock_guard guard(lock);
    LoadedModule* module = Find(handle);
    if (!module) {
        SetLastError(ERROR_INVALID_HANDLE);
        return 0;
    }
    if (module == &loaded[0] || --module->users) return 1;
    void* library = module->library;
    *module = {};
    if (library) dlclose(library);
    return 1;
}

void* GetProcAddress(HMODULE handle, const char* name) {
    std::lock_guard guard(lock);
    void* found = nullptr;
    if (const LoadedModule* module = Find(handle)) {
        if (module->library) found = dlsym(module->library, name);
        for (const auto& procedure : module->procedures)
            if (procedure.name == name) found = procedure.address;
    }
    if (!found) SetLastError(ERROR_PROC_NOT_FOUND);
    return found;
}

void* GetProcAddress(HMODULE handle, int ordinal) {
    std::lock_guard guard(lock);
    if (const LoadedModule* module = Find(handle))
        for (const auto& procedure : module->procedures)
            if (procedure.ordinal == ordinal) return procedure.address;
    SetLastError(ERROR_PROC_NOT_FOUND);
    return nullptr;
}

HMODULE GetModuleHandleA(const char* name) {
    std::lock_guard guard(lock);
    auto& modules = Modules();
    if (!name) return HandleOf(modules[0]);
    for (const auto& module : modules)
        if (module.users && EqualIgnoringCase(NameOf(module.path), NameOf(WithExtension(name))))
            return HandleOf(module);
    return FailToLoad();
}

HMODULE ModuleOfAddress(const void* address) {
    std::lock_guard guard(lock);
    Dl_info info;
    auto& modules = Modules();
    if (!dladdr(address, &info)) return nullptr;
    // The program is the one whose name the loader leaves as it was called.
    void* library = dlopen(info.dli_fname, RTLD_NOW | RTLD_NOLOAD);
    if (!library) return HandleOf(modules[0]);
    dlclose(library);
    for (const auto& module : modules)
        if (module.users && module.library == library) return HandleOf(module);
    return Add({.path = WindowsPath(info.dli_fname), .library = dlopen(info.dli_fname, RTLD_NOW), .users = 1});
}

DWORD GetModuleFileNameA(HMODULE handle, char* buffer, DWORD size) {
    std::lock_guard guard(lock);
    const LoadedModule* module = Find(handle);
    if (!module || !size) {
        SetLastError(ERROR_INVALID_HANDLE);
        return 0;
    }
    const std::string path = module == &loaded[0] ? ProgramPath() : module->path;
    const size_t length = std::min<size_t>(path.size(), size - 1);
    memcpy(buffer, path.data(), length);
    buffer[length] = 0;
    return static_cast<DWORD>(length);
}

std::span<const uint8_t> FindModuleResource(HMODULE module, std::string_view type, int id) {
    return FindResource(module, type,
                        [&](const ModuleResource& resource) { return !resource.name && resource.id == id; });
}

std::span<const uint8_t> FindModuleResource(HMODULE module, std::string_view type, std::string_view name) {
    return FindResource(module, type, [&](const ModuleResource& resource) {
        return resource.name && EqualIgnoringCase(resource.name, name);
    });
}

std::string LoadModuleString(HINSTANCE module, UINT id) {
    const auto text = FindModuleResource(module, "STRING", static_cast<int>(id));
    return {text.begin(), text.end()};
}

int LoadStringA(HINSTANCE module, UINT id, char* buffer, int size) {
    if (!buffer || size <= 0) return 0;
    const std::string text = LoadModuleString(module, id);
    const size_t length = std::min<size_t>(text.size(), size - 1);
    memcpy(buffer, text.data(), length);
    buffer[length] = 0;
    return static_cast<int>(length);
}

void PlugModule(const char* fileName, std::vector<PluggedProcedure> procedures) {
    std::lock_guard guard(lock);
    UnplugModule(fileName);
    plugged.push_back({WithExtension(fileName), std::move(procedures)});
}

void UnplugModule(const char* fileName) {
    std::lock_guard guard(lock);
    std::erase_if(plugged, [&](const auto& module) { return EqualIgnoringCase(module.name, WithExtension(fileName)); });
}

}  // namespace host
