#include "macshim/resources/resource_startup.h"

#include "macshim/files/paths_and_volumes.h"
#include "macshim/quickdraw/cursors.h"
#include "macshim/resources/open_resource_files.h"
#include "macshim/resources/resource_manager.h"
#include "macshim/session.h"
#include "macshim/utilities/international.h"
#include "macshim/utilities/system.h"
#include "platform/modules.h"
#include "platform/settings.h"

namespace {

constexpr host::UINT kNoLibraryFileText = 1030, kNoApplicationFileText = 1033, kApplicationFileName = 2193;

struct CodeResource {
    ResType type = 0;
    int16_t id = 0;
    ProcPtr procedure = nullptr;  // null = a free place
};
std::array<CodeResource, 64> codeResources;

int16_t OpenBesideProgram(const std::string& name) {
    char path[kPathSize];
    return OpenResourceFile(MSH_MakeAppPathName(path, name.c_str()), librarySettings[kSettingResourcesReadOnly]);
}

int16_t OpenInFolder(std::string folder, const std::string& name) {
    if (folder.empty()) return -1;
    if (!folder.ends_with('\\')) folder += '\\';
    return OpenResourceFile(folder + name, librarySettings[kSettingResourcesReadOnly]);
}

// "" = named after the program.
std::string ApplicationFileName() {
    return host::LoadModuleString(session.instance, kApplicationFileName);
}

}  // namespace

int16_t InitResources() {
    SetResLoad(1);
    ForgetResourceFiles();
    InitCursorTable();

    const std::string library = session.libraryResourceFile ? session.libraryResourceFile : "";
    const std::string folder = library.empty() ? "" : host::GetEnvironmentPath("RSRPATH");
    int16_t libraryFile = 0;
    if (!library.empty()) {
        libraryFile = OpenInFolder(folder, library);
        if (libraryFile < 0) libraryFile = OpenBesideProgram(library);
        if (libraryFile < 0) {
            DebugStr(host::LoadModuleString(session.instance, kNoLibraryFileText).c_str());
            return 0;
        }
    }

    const std::string given = ApplicationFileName();
    char path[kPathSize];
    const std::string name(given.empty() ? NameIn(MSH_MakeAppPathName(path, ".RSR")) : std::string_view(given));
    int16_t applicationFile = OpenInFolder(folder, name);
    if (applicationFile < 0) applicationFile = OpenBesideProgram(given.empty() ? ".RSR" : given);
    if (applicationFile < 0) {
        DebugStr(host::LoadModuleString(session.instance, kNoApplicationFileText).c_str());
        return 0;
    }
    InitInternational();
    return library.empty() ? applicationFile : libraryFile;
}

ProcPtr MSH_CodeResource(int16_t operation, ResType type, int16_t id, ProcPtr procedure) {
    auto find = [&](auto matches) {
        const auto found = std::find_if(codeResources.begin(), codeResources.end(), matches);
        return found == codeResources.end() ? nullptr : &*found;
    };
    auto isThis = [&](const CodeResource& code) { return code.procedure && code.type == type && code.id == id; };
    switch (operation) {
        case kCodeRegister: {
            CodeResource* place = find([](const CodeResource& code) { return !code.procedure; });
            if (place) *place = {type, id, MakeCallback(procedure)};
            return place ? place->procedure : nullptr;
        }
        case kCodeFind: {
            const CodeResource* found = find(isThis);
            return found ? found->procedure : nullptr;
        }
        case kCodeUnregister:
        case kCodeUnregisterAtEnd:
            while (CodeResource* found = find(isThis)) FreeCallback(std::exchange(*found, {}).procedure);
            return nullptr;
        case kCodeClear: codeResources = {}; return nullptr;
        case kCodeIsRegistered:
            return find([&](const CodeResource& code) { return code.type == type && code.procedure == procedure; })
                       ? procedure
                       : nullptr;
        default: return nullptr;
    }
}
