// The program's suites. They are there while a selector is handled, and null between calls.
#pragma once

#include "plugins/host_interface/suites.h"

extern const BlockSuite* gBlockSuite;
extern const FileFormatSuite* gFileFormatSuite;
extern const FileFormat3DSuite* gSuite3D;
extern const UserSuite* gUserSuite;
extern const QnfFileFormatSuite* gQnfFileFormatSuite;  // null when the program has none

struct SuiteTableEntry {
    const char* name = nullptr;
    int32_t version = 0;
    bool isRequired = true;
    void (*keep)(const void* table) = nullptr;
    const void* table = nullptr;
};
std::span<const SuiteTableEntry> SuiteTable();

// Result: 0, or that of the first required suite that is missing.
int32_t AcquireSuites(const BasicSuite* basic);
int32_t ReleaseSuites(const BasicSuite* basic);
