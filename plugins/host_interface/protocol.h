// How the program talks to its file-format plug-ins: it calls ENTRYPOINT with a selector and the message that belongs
// to it. Results are 0 or a four-character code whose first character is the most significant byte.
#pragma once

#include <cstdint>

#include "macshim/toolbox_types.h"

struct BasicSuite;

enum PlugInResult : int32_t {
    kPlugInDone = 0,
    kPlugInCancelled = 'STOP',  // the user wants no more: nothing to report
    kPlugInDebug = 'DBUG',      // not reported either
    kPlugInNotImplemented = '!IMP',
    kPlugInNoMemory = '!MEM',
    kPlugInBadParameter = 'PARM',
    kPlugInCannot = 'CANT',  // called at the wrong time
    kPlugInNoSuite = 'STE?',
    kPlugInNotLoaded = 'NAM?',
};

// The program sends the first six.
constexpr const char* kSelectStartup = "AI Startup Plug-in";
constexpr const char* kSelectReload = "AI Reload Plug-in";
constexpr const char* kSelectAbout = "AI About Plug-in";
constexpr const char* kSelectGetParameters = "AI Get File Format Parameters";
constexpr const char* kSelectGo = "AI Go File Format";
constexpr const char* kSelectUnload = "AI Unload Plug-in";
constexpr const char* kSelectGetFilterParameters = "AI Get Filter Parameters";
constexpr const char* kSelectGoFilter = "AI Go Filter";
constexpr const char* kSelectShutdown = "AI Shutdown Plug-in";
constexpr const char* kSelectCheckFormat = "AI Check File Format";
constexpr const char* kSelectFileClose = "AI File Close Hook";
constexpr const char* kSelectAcquireProperty = "AI Acquire Property";
constexpr const char* kSelectReleaseProperty = "AI Release Property";

// The head of every message.
struct PlugInMessage {
    intptr_t plugIn = 0;      // handed back when formats are registered
    void* globals = nullptr;  // kept by the program between calls; the plug-in may replace it
    const BasicSuite* basicSuite = nullptr;
};

struct PlugInFileSpec {
    int16_t volume = 0;
    int32_t directory = 0;
    Str255 name = {};
};

enum class FormatTask : int32_t { None = 0, Import = 1, Export = 2 };

// With the selectors that ask for parameters and let a format go.
struct FileFormatMessage : PlugInMessage {
    intptr_t format = 0;
    PlugInFileSpec file;
    FormatTask task = FormatTask::None;
};

struct PropertyMessage : PlugInMessage {
    uint32_t vendor = 0, key = 0;
    int32_t id = 0;
    void* property = nullptr;  // a PlugInProperty with its data behind it
    intptr_t reference = 0;
};

struct FileCloseMessage : PlugInMessage {
    void* retained = nullptr;  // what the plug-in gave to RetainImport
};

// One property of a property list; its data follows, padded to a multiple of 4.
struct PlugInProperty {
    uint32_t vendor = 0, key = 0;
    int32_t id = 0, length = 0;
};

// The module resources that every plug-in carries.
constexpr int kPropertyListId = 16000;     // "PIPL"
constexpr int kResourceFileNameId = 1985;  // "RSRC": its file of texts and alerts, beside it

using PlugInEntry = int32_t (*)(const char* selector, PlugInMessage* message);
constexpr const char* kPlugInEntryName = "ENTRYPOINT";
