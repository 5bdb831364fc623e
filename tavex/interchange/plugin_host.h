// File formats that come with plug-ins. At the start every plug-in is loaded once to tell its formats; later it is
// loaded for each file that is read or written, and unloaded again.
#pragma once

#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "platform/modules.h"
#include "plugins/host_interface/protocol.h"
#include "tavex/interchange/plugin_properties.h"

struct ImportOptions;
class actor;

// What plug-ins and their host need from the program above; it fills the table at its start. What is not filled does
// nothing.
struct PlugInServices {
    std::function<void(const std::string& text)> beginProgress = [](const std::string&) {};
    std::function<bool(int32_t value)> updateProgress = [](int32_t) { return false; };  // 0 to 65535; true: stop
    std::function<void()> endProgress = [] {};
    std::function<bool()> isCancelled = [] { return false; };

    std::function<void(const std::string& text)> showMessage = [](const std::string&) {};
    std::function<void(int16_t textNumber, OSType code, const std::string& text)> alertWithCode =
        [](int16_t, OSType, const std::string&) {};

    // False: the user has cancelled.
    std::function<bool(ImportOptions& options)> editImportOptions = [](ImportOptions&) { return true; };
    std::function<bool(bool& onePerPart)> askOnePerPart = [](bool&) { return true; };
    std::function<void(const std::string& name)> showLoading = [](const std::string&) {};
};
extern PlugInServices gPlugInServices;

enum class FormatRole : int16_t { Import = 2, Export = 3, ImportWithoutItem = 4 };

// One file format of a plug-in.
struct PlugInRecord {
    std::string library;  // its full path
    PiplInfo properties;

    FormatRole role = FormatRole::Import;
    OSType fileType = 0, secondType = 0;
    std::string title, extension;
    intptr_t reference = 0;   // the plug-in's own value
    void* globals = nullptr;  // a block that the plug-in keeps between its calls
    std::string lastFile;

    int loadCount = 0;
    host::HMODULE module = nullptr;
    PlugInEntry entry = nullptr;
    int16_t resourceFile = -1;
};
using PlugInFormats = std::vector<std::unique_ptr<PlugInRecord>>;

const PlugInFormats& ImportFormats();
const PlugInFormats& ExportFormats();
// Those with a menu item, in the order of the menus.
std::vector<PlugInRecord*> FormatsInMenu(const PlugInFormats& formats);

void LoadPlugIns(const std::string& folder);  // named without a separator at its end

// By a plug-in that starts up. There is room for 24 formats of one plug-in.
void AddPlugInFormat(PlugInRecord format);

int32_t LoadPlugIn(PlugInRecord& record);  // counted
void UnloadPlugIn(PlugInRecord& record);
// Sends one selector. A failure is shown to the user, unless it was he who stopped the plug-in.
int32_t CallPlugIn(PlugInRecord& record, const char* selector, PlugInMessage* message = nullptr);

// Lets the plug-in read or write a file.
int32_t RunPlugIn(PlugInRecord& record, FormatTask task, const std::string& path);
// Asks for the file first. kPlugInCancelled when there is none.
int32_t RunImportPlugIn(PlugInRecord& record);
// The user is asked for the first frame; the others get numbered names.
int32_t RunExportPlugIn(PlugInRecord& record, int frame, int firstFrame, int lastFrame);
