// The one function that a plug-in exports, and what each plug-in tells it about itself: a file `format.cpp` defines
// `kFileFormat`, the rest is the same for all.
#pragma once

#include "plugins/host_interface/suites.h"

// Survives between calls in a block of the program.
struct PlugInGlobals {
    int16_t importOption1 = 200, importOption2 = 200;
    bool retainRawObjects = false;  // hand what was read to the program, to be written again later
};
extern PlugInGlobals* gGlobals;  // null before the start-up

// Strings are items of a list in the plug-in's resource file.
struct FileFormat {
    OSType fileType = 0;
    int16_t textList = 0, titleItem = 0, extensionItem = 0;
    const char* registeredName = nullptr;  // null: the title
    int32_t options = kReadsFormat | kWritesFormat;
    OSType secondType = 0;
    bool asksImportOptions = true;

    int32_t (*importFile)(const FileFormatMessage& message) = nullptr;
    int32_t (*exportFile)(const FileFormatMessage& message) = nullptr;

    const char* propertyName = nullptr;  // of its property list: "File Format OBJ"
    const char* resourceFile = nullptr;  // beside the plug-in: "fmtobj.RSR"
    const char* exportedSuite = "Test File Format Plug-in";

    // For a plug-in that leaves the objects it has read with the program (retainRawObjects).
    struct Library {
        void (*open)();  // around each call
        void (*close)();
        void (*freeRetained)(void* objects);
    };
    const Library* library = nullptr;
};
extern const FileFormat kFileFormat;
