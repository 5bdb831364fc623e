#include "tavex/interchange/plugin_host.h"

#include <algorithm>

#include "classlib/failure.h"
#include "macshim/files/catalogue.h"
#include "macshim/files/paths_and_volumes.h"
#include "macshim/resources/resource_manager.h"
#include "macshim/toolboxui/toolboxui.h"
#include "platform/locale.h"
#include "platform/ui.h"
#include "tavex/base/alert_hook.h"
#include "tavex/base/folder_scanning.h"
#include "tavex/base/resource_ids.h"
#include "tavex/base/text_lines_and_paths.h"
#include "tavex/interchange/host_suites.h"
#include "tavex/interchange/suite3d_import.h"

PlugInServices gPlugInServices;

namespace {

constexpr int16_t kAlertTexts = 25, kErrorText = 8;
constexpr int16_t kTooManyText = 7, kExportPrompt = 10;
constexpr int kMostFormats = 24;
constexpr std::string_view kExtension = ".ARP";

// They live as long as the process, and with them the blocks that plug-ins keep in their globals.
PlugInFormats &imports = *new PlugInFormats, &exports = *new PlugInFormats;

// The plug-in that tells its formats just now.
struct {
    const PlugInRecord* plugIn = nullptr;
    std::vector<PlugInRecord*> formats;
} starting;

// The path that the user has chosen last, for an import or for all frames of an export.
std::string gLastPlugInFileSpec;

std::string FolderOfLastFile() {
    return std::string(DirectoryIn(gLastPlugInFileSpec));
}

PlugInFileSpec SpecOf(const std::string& path) {
    PlugInFileSpec spec{.volume = VRefNumFromPath(path.c_str()), .directory = RegisterDirectory(DirectoryIn(path))};
    CopyName(NameIn(path), spec.name);
    return spec;
}

void ReportPlugInError(const PlugInRecord& record, int32_t code) {
    if (!code || code == kPlugInCancelled || code == kPlugInDebug) return;
    gPlugInServices.alertWithCode(kErrorText, OSType(code),
                                  "Error in plugin '" + std::string(NameIn(record.library)) + "'");
}

// Formats without an entry or a version are those of something else.
bool ReadProperties(PlugInRecord& plugIn) {
    const host::HMODULE module = host::LoadLibraryA(plugIn.library.c_str());
    if (!module) return false;
    if (const auto info = ParsePipl(host::FindModuleResource(module, "PIPL", kPropertyListId)))
        plugIn.properties = *info;
    host::FreeLibrary(module);
    return !plugIn.properties.entryName.empty() && plugIn.properties.version > 0;
}

// They share the block of the plug-in that has told them.
void AdoptRegisteredFormats(void* globals) {
    for (PlugInRecord* format : starting.formats) format->globals = globals;
    starting = {};
}

void RegisterPlugInFile(const std::string& library) {
    if (NameIn(library).starts_with('~')) return;
    gPlugInServices.showLoading(std::string(NameIn(library)));
    PlugInRecord plugIn{.library = library};
    if (!ReadProperties(plugIn) || LoadPlugIn(plugIn)) return;

    starting = {&plugIn, {}};
    CallPlugIn(plugIn, kSelectStartup);
    CallPlugIn(plugIn, kSelectUnload);
    UnloadPlugIn(plugIn);
    AdoptRegisteredFormats(plugIn.globals);
}

bool OpenResources(PlugInRecord& record) {
    const auto data = host::FindModuleResource(record.module, "RSRC", kResourceFileNameId);
    if (data.empty()) return true;
    const std::string name(data.begin(), std::ranges::find(data, 0));
    const PlugInFileSpec folder = SpecOf(record.library);
    Str255 file;
    CopyName(name, file);
    constexpr int8_t kRead = 1;
    record.resourceFile = HOpenResFile(folder.volume, folder.directory, file, kRead);
    return record.resourceFile > 0;
}

// New files get the first extension.
host::FileFilter FilterOf(const PlugInRecord& record) {
    constexpr OSType kMetafile = '3DMF';  // other programs call them by all four letters
    host::FileFilter filter{record.title, {}};
    if (!record.extension.empty()) filter.extensions = {record.extension};
    if (record.fileType == kMetafile) filter.extensions.push_back("3dmf");
    return filter;
}

bool IsControlHeld() {
    EventRecord event;
    OSEventAvail(everyEvent, &event);
    return event.modifiers & controlKey;
}

}  // namespace

const PlugInFormats& ImportFormats() {
    return imports;
}

const PlugInFormats& ExportFormats() {
    return exports;
}

std::vector<PlugInRecord*> FormatsInMenu(const PlugInFormats& formats) {
    std::vector<PlugInRecord*> shown;
    for (const auto& format : formats)
        if (format->role != FormatRole::ImportWithoutItem) shown.push_back(format.get());
    return shown;
}

void LoadPlugIns(const std::string& folder) {
    const FolderScan scan{.start = {VRefNumFromPath(folder.c_str()), RegisterDirectory(folder)}, .isFlat = true};
    std::vector<std::string> libraries;
    ScanFolder(scan, [&](const FolderItem& item) {
        const size_t point = std::min(item.name.rfind('.'), item.name.size());
        if (host::EqualIgnoringCase(item.name.substr(point), kExtension))
            libraries.push_back(folder + '\\' + item.name);
    });
    std::ranges::for_each(libraries, RegisterPlugInFile);
}

void AddPlugInFormat(PlugInRecord format) {
    if (!starting.plugIn) return;
    if (starting.formats.size() == kMostFormats) {
        static bool isTold = false;
        std::string text = WithName(GetIndexedString(kPlugInTexts, kTooManyText), format.title);
        if (const size_t place = text.find("%d"); place != text.npos)
            text.replace(place, 2, std::to_string(kMostFormats));
        if (!std::exchange(isTold, true)) gPlugInServices.alertWithCode(kErrorText, 'INIT', text);
        return;
    }
    format.library = starting.plugIn->library;
    format.properties = starting.plugIn->properties;
    PlugInFormats& list = format.role == FormatRole::Export ? exports : imports;
    list.push_back(std::make_unique<PlugInRecord>(std::move(format)));
    starting.formats.push_back(list.back().get());
}

int32_t LoadPlugIn(PlugInRecord& record) {
    if (record.loadCount > 0) return ++record.loadCount, kPlugInDone;
    record.module = host::LoadLibraryA(record.library.c_str());
    if (!record.module) return kPlugInNotLoaded;
    record.entry =
        reinterpret_cast<PlugInEntry>(host::GetProcAddress(record.module, record.properties.entryName.c_str()));
    record.resourceFile = -1;
    record.loadCount = 1;
    if (record.entry && OpenResources(record)) return kPlugInDone;
    UnloadPlugIn(record);
    return kPlugInNotLoaded;
}

void UnloadPlugIn(PlugInRecord& record) {
    if (record.loadCount == 0 || --record.loadCount > 0) return;
    if (record.resourceFile > 0) CloseResFile(record.resourceFile);
    host::FreeLibrary(record.module);
    record.resourceFile = -1;
    record.module = nullptr;
    record.entry = nullptr;
}

int32_t CallPlugIn(PlugInRecord& record, const char* selector, PlugInMessage* message) {
    if (LoadPlugIn(record)) return kPlugInNotLoaded;
    const int16_t resourceFile = CurResFile();
    if (record.resourceFile > 0) UseResFile(record.resourceFile);
    PlugInMessage head;
    if (!message) message = &head;
    message->plugIn = record.reference;
    message->globals = record.globals;
    message->basicSuite = &kBasicSuite;

    ResetPlugInProgress();
    const int32_t result = record.entry(selector, message);
    record.globals = message->globals;
    ResetPlugInProgress();
    UseResFile(resourceFile);
    ReportPlugInError(record, result);
    UnloadPlugIn(record);
    return result;
}

int32_t RunPlugIn(PlugInRecord& record, FormatTask task, const std::string& path) {
    const bool isAbout = IsControlHeld();
    if (const int32_t error = LoadPlugIn(record)) {
        ReportPlugInError(record, error);
        return error;
    }
    const AtEnd unload([&] { UnloadPlugIn(record); });
    record.lastFile = path;
    FileFormatMessage message;
    message.format = record.reference;
    message.file = SpecOf(path);
    message.task = task;
    if (task == FormatTask::Import) SetImportedFile(path);

    CallPlugIn(record, kSelectReload);
    int32_t result = isAbout ? CallPlugIn(record, kSelectAbout) : CallPlugIn(record, kSelectGetParameters, &message);
    if (!result && !isAbout) result = CallPlugIn(record, kSelectGo, &message);
    const int32_t unloaded = CallPlugIn(record, kSelectUnload);
    return result ? result : unloaded;
}

int32_t RunImportPlugIn(PlugInRecord& record) {
    host::FileDialog dialog{.title = record.title, .folder = FolderOfLastFile(), .filters = {FilterOf(record)}};
    if (const OSType second = record.secondType ? record.secondType : record.fileType == 'EPSF' ? 'TEXT' : 0) {
        dialog.filters[0].extensions.clear();
        dialog.accepts = [&record, second](const std::string& path) {
            const OSType type = FileTypeOf(SpecOf(path).name);
            return type == record.fileType || type == second ||
                   StrEqualNoCase(path, SetPathExtension(path, record.extension));
        };
    }
    if (!host::AskForFileToOpen(dialog)) return kPlugInCancelled;
    gLastPlugInFileSpec = dialog.path;
    return RunPlugIn(record, FormatTask::Import, dialog.path);
}

int32_t RunExportPlugIn(PlugInRecord& record, int frame, int firstFrame, int lastFrame) {
    constexpr int16_t kNames = 128, kUntitled = 5;
    const bool isSingleFrame = firstFrame == lastFrame;
    const auto fileOf = [&](const std::string& path, int number) {
        return isSingleFrame ? path
                             : SetPathExtension(path, "") + "_" + std::to_string(number + 1) + "." + record.extension;
    };
    if (frame == firstFrame) {
        host::FileDialog dialog{.title = WithName(GetIndexedString(kPlugInTexts, kExportPrompt), record.title),
                                .name = GetIndexedString(kNames, kUntitled),
                                .folder = FolderOfLastFile(),
                                .filters = {FilterOf(record)}};
        if (isSingleFrame && !record.extension.empty()) dialog.name += "." + record.extension;
        dialog.filesWritten = [&](const std::string& path) {
            std::vector<std::string> files;
            // Plug-ins that number the frames by themselves count from 0.
            for (int number = firstFrame - !isSingleFrame; number <= lastFrame; ++number)
                files.push_back(fileOf(path, number));
            return files;
        };
        if (!host::AskForFileToSave(dialog)) return kPlugInCancelled;
        gLastPlugInFileSpec = dialog.path;
    }
    return RunPlugIn(record, FormatTask::Export, fileOf(gLastPlugInFileSpec, frame));
}
