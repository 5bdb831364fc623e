#include "macshim/scrap.h"

#include "macshim/files/paths_and_volumes.h"
#include "macshim/memory/memory_manager.h"
#include "macshim/resources/open_resource_files.h"
#include "macshim/session.h"
#include "macshim/toolboxui/toolboxui.h"
#include "platform/clipboard.h"
#include "platform/locale.h"
#include "platform/paths.h"

namespace {

constexpr host::UINT kLeaveProgram = 0x401;

// While the library itself works on the clipboard, it does not hear of the change.
bool busy = false;

struct ClipboardUse {
    bool open;
    ClipboardUse() : open(host::OpenClipboard(session.frameWindow)) { busy = true; }
    ~ClipboardUse() {
        if (open) host::CloseClipboard();
        busy = false;
    }
};

void ForgetScrap() {
    ScrapStuff& scrap = *toolboxGlobals.ScrapInfo;
    scrap.scrapSize = 0;
    scrap.scrapHandle = nullptr;
    scrap.scrapState = 0;
    ++scrap.scrapCount;
}

// The screen's context is lent for one call.
bool Convert(ClipboardOperation operation, host::UINT format, Handle destination, ResType type, void* data,
             int32_t* result) {
    if (!session.clipboardCallback) return false;
    const host::HDC screen = host::GetDC(nullptr);
    const bool handled = session.clipboardCallback(operation, format, screen, destination, type, data, result);
    host::ReleaseDC(nullptr, screen);
    return handled;
}

// The parameters as programs read them: the message, the count, then the files, each padded to an even length.
struct ParameterHeader {
    int16_t message = 0, count = 0;
};
constexpr size_t kTypeAt = 4, kVersionAt = 8, kNameAt = 10;

size_t EntrySize(const char* entry) {
    return (kNameAt + static_cast<uint8_t>(entry[kNameAt]) + 2) & ~size_t{1};
}

const ParameterHeader* Parameters() {
    const Handle handle = *toolboxGlobals.AppParmHandle;
    return handle && *handle ? reinterpret_cast<const ParameterHeader*>(*handle) : nullptr;
}

std::string EntryOf(const SFReply& reply) {
    std::string entry(kNameAt, '\0');
    memcpy(&entry[0], &reply.vRefNum, sizeof reply.vRefNum);
    memcpy(&entry[kTypeAt], &reply.fType, sizeof reply.fType);
    entry.append(reinterpret_cast<const char*>(reply.fName), reply.fName[0] + 1u);
    entry.resize(EntrySize(entry.data()));
    return entry;
}

}  // namespace

OSErr ZeroScrap() {
    const ClipboardUse clipboard;
    if (clipboard.open) host::EmptyClipboard();
    ForgetScrap();
    return noErr;
}

OSErr PutScrap(int32_t length, ResType type, const void* source) {
    const ClipboardUse clipboard;
    if (!clipboard.open) return fLckdErr;
    return Convert(ClipboardOperation::Put, 0, nullptr, type, const_cast<void*>(source), &length) ? noErr : noScrapErr;
}

int32_t GetScrap(Handle destination, ResType type, int32_t* offset) {
    const ClipboardUse clipboard;
    if (!clipboard.open) return fLckdErr;
    int32_t result = noTypeErr, before = 0;
    for (host::UINT format = host::EnumClipboardFormats(0); format; format = host::EnumClipboardFormats(format)) {
        if (Convert(ClipboardOperation::Get, format, destination, type, &before, &result)) break;
        ++before;
    }
    if (offset) *offset = before;
    return result;
}

ScrapStuff* InfoScrap() {
    return toolboxGlobals.ScrapInfo;
}
OSErr LoadScrap() {
    return noErr;
}

OSErr UnloadScrap() {
    toolboxGlobals.ScrapInfo->scrapState = 0;
    return noErr;
}

void MSH_DrawClipboard() {
    if (busy) return;
    ForgetScrap();
    for (host::UINT format = host::EnumClipboardFormats(0); format; format = host::EnumClipboardFormats(format)) {
        int32_t result = 0;
        if (Convert(ClipboardOperation::Changed, format, nullptr, 0, nullptr, &result)) return;
    }
}

void SplitCommandLine(char* commandLine) {
    const std::string line = commandLine;
    char* out = commandLine;
    for (size_t at = 0; at < line.size();) {
        if (static_cast<uint8_t>(line[at]) <= ' ') {
            ++at;
            continue;
        }
        const bool quoted = line[at] == '"';
        at += quoted;
        if (out > commandLine) *out++ = '|';
        while (at < line.size() && (quoted ? line[at] != '"' : static_cast<uint8_t>(line[at]) > ' '))
            *out++ = line[at++];
        at += quoted;
    }
    *out = 0;
}

void ReadApplicationFiles(const char* commandLine, const char* startDirectory) {
    DisposeHandle(std::exchange(*toolboxGlobals.AppParmHandle, nullptr));
    std::string folder = startDirectory && *startDirectory ? startDirectory : host::CurrentDirectory();
    if (!folder.ends_with('\\')) folder += '\\';

    ParameterHeader header;
    std::string entries;
    for (std::string_view rest = commandLine ? commandLine : ""; !rest.empty();) {
        const size_t end = std::min(rest.find('|'), rest.size());
        const std::string argument(rest.substr(0, end));
        rest.remove_prefix(std::min(end + 1, rest.size()));
        if (host::EqualIgnoringCase(argument, "/p")) {
            header.message = 1;
        } else if (!argument.empty()) {
            SFReply reply;
            const std::string path = IsAbsolutePath(argument) ? argument : folder + argument;
            MSH_DosFSpec2MacSFReply(0, 0, 0, 0, 0, path.c_str(), &reply);
            if (!reply.good) continue;
            entries += EntryOf(reply);
            ++header.count;
        }
    }
    Handle parameters;
    if (PtrToHand(&header, &parameters, sizeof header) == noErr)
        PtrAndHand(entries.data(), parameters, static_cast<Size>(entries.size()));
    *toolboxGlobals.AppParmHandle = parameters;
}

void CountAppFiles(int16_t* message, int16_t* count) {
    const ParameterHeader* parameters = Parameters();
    *message = parameters ? parameters->message : int16_t{0};
    *count = parameters ? parameters->count : int16_t{0};
}

void GetAppFiles(int16_t index, AppFile* file) {
    const ParameterHeader* parameters = Parameters();
    if (!parameters || index < 1 || index > parameters->count) return;
    const char* entry = reinterpret_cast<const char*>(parameters + 1);
    while (--index > 0) entry += EntrySize(entry);
    memcpy(&file->vRefNum, entry, sizeof file->vRefNum);
    memcpy(&file->fType, entry + kTypeAt, sizeof file->fType);
    memcpy(&file->versNum, entry + kVersionAt, sizeof file->versNum);
    CopyName(TextOf(reinterpret_cast<ConstStringPtr>(entry + kNameAt)), file->fName);
}

void ClrAppFiles(int16_t) {}

void GetAppParms(StringPtr name, int16_t* refNum, Handle* parameters) {
    char program[kPathSize];
    CopyName(NameIn(MSH_MakeAppPathName(program, nullptr)), name);
    const ResourceFile* application = ResourceFileInSlot(1);
    *refNum = application ? application->refNum : int16_t{-1};
    *parameters = *toolboxGlobals.AppParmHandle;
}

void ExitToShell() {
    if (frameProcedure) frameProcedure(session.frameWindow, kLeaveProgram, 0, 0);
    host::PostQuitMessage(0);
}
