// Libraries loaded at run time, and the resources that each program and library carries in itself.
#pragma once

#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "platform/basics.h"

namespace host {

// A bare name is looked for beside the program only. Libraries count how often they are loaded. 0 = not there.
HMODULE LoadLibraryA(const char* path);
BOOL FreeLibrary(HMODULE module);
void* GetProcAddress(HMODULE module, const char* name);  // also data
void* GetProcAddress(HMODULE module, int ordinal);       // only libraries that tests plug in have ordinals
HMODULE GetModuleHandleA(const char* name);              // null = the program
HMODULE ModuleOfAddress(const void* address);            // the program or library that holds some code or data
DWORD GetModuleFileNameA(HMODULE module, char* buffer, DWORD size);  // null = the program

// One entry of the table `kModuleResources` that a program or library exports (extern "C", visible). The last entry has
// no type.
struct ModuleResource {
    const char* type = nullptr;  // "STRING", "DIALOG", "PIPL" ... in any case
    int id = 0;
    const char* name = nullptr;  // null when it has a number
    const void* data = nullptr;
    uint32_t size = 0;
};
std::span<const uint8_t> FindModuleResource(HMODULE module, std::string_view type, int id);
std::span<const uint8_t> FindModuleResource(HMODULE module, std::string_view type, std::string_view name);

// The text of a string resource (Windows-1252), cut to the buffer. Result: its length, 0 when there is none.
int LoadStringA(HINSTANCE module, UINT id, char* buffer, int size);
std::string LoadModuleString(HINSTANCE module, UINT id);

// For tests: lets the calls above answer for a library that does not exist.
struct PluggedProcedure {
    std::string name;
    int ordinal = 0;
    void* address = nullptr;
};
void PlugModule(const char* fileName, std::vector<PluggedProcedure> procedures);
void UnplugModule(const char* fileName);

}  // namespace host
