#include "plugins/kit/format_registration.h"

#include "macshim/utilities/toolbox.h"
#include "plugins/kit/plugin_entry.h"
#include "plugins/kit/suite_acquisition.h"

int32_t RegisterFormats(const PlugInMessage& message) {
    Str255 title, extension;
    GetIndString(title, kFileFormat.textList, kFileFormat.titleItem);
    const char* name = kFileFormat.registeredName ? kFileFormat.registeredName : reinterpret_cast<const char*>(title);
    if (!gQnfFileFormatSuite) {
        const FileFormatParams params{.fileType = kFileFormat.fileType, .title = title};
        return gFileFormatSuite->AddFileFormat(message.plugIn, name, &params, kFileFormat.options, gGlobals);
    }
    QnfFileFormatRecord record{.title = title, .fileType = kFileFormat.fileType, .secondType = kFileFormat.secondType};
    GetIndString(extension, kFileFormat.textList, kFileFormat.extensionItem);
    extension[0] = std::min<uint8_t>(extension[0], sizeof record.extension - 1);
    memcpy(record.extension, extension, extension[0] + 1);
    return gQnfFileFormatSuite->AddFileFormat(message.plugIn, name, &record, kFileFormat.options, gGlobals);
}

int32_t GetFormatParameters(const FileFormatMessage& message) {
    if (message.task != FormatTask::Import || !kFileFormat.asksImportOptions) return kPlugInDone;
    if (!gGlobals) return kPlugInCannot;
    uint8_t cancelled = 0;
    gSuite3D->ImportOptionsDialog(&gGlobals->importOption2, &gGlobals->importOption1, &cancelled);
    gGlobals->retainRawObjects = false;
    return cancelled ? kPlugInCancelled : kPlugInDone;
}

int32_t GoFileFormat(const FileFormatMessage& message) {
    if (!gSuite3D) return kPlugInCancelled;  // granted, but not handed over
    switch (message.task) {
        case FormatTask::Import:
            return kFileFormat.importFile ? kFileFormat.importFile(message) : kPlugInNotImplemented;
        case FormatTask::Export:
            return kFileFormat.exportFile ? kFileFormat.exportFile(message) : kPlugInNotImplemented;
        case FormatTask::None: break;
    }
    return kPlugInDone;
}

int32_t CheckFileFormat(const PlugInMessage&) {
    return kPlugInDone;
}
