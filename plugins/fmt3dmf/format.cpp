#include "plugins/fmt3dmf/export_3dmf.h"
#include "plugins/fmt3dmf/import_3dmf.h"
#include "plugins/fmt3dmf/results.h"
#include "plugins/fmt3dmf/retained_list.h"
#include "plugins/kit/file_path.h"
#include "plugins/kit/plugin_entry.h"

namespace {

// What an alert has explained is not reported a second time.
int32_t ForProgram(int32_t result) {
    return !result || IsHostResult(result) || result == kMF3DExportNotEnded ? result : kPlugInCancelled;
}

constexpr FileFormat::Library kLibrary = {MF3DResetBlockCache, MF3DFlushBlockCache, FreeRetainedList};

}  // namespace

const FileFormat kFileFormat = {
    .fileType = '3DMF',
    .textList = 17000,
    .titleItem = 1,
    .extensionItem = 5,
    .importFile = [](const FileFormatMessage& message) { return ForProgram(Import3dmf(MakeFilePath(message.file))); },
    .exportFile = [](const FileFormatMessage& message) { return ForProgram(Export3dmf(MakeFilePath(message.file))); },
    .propertyName = "File Format 3DMF",
    .resourceFile = "fmt3dmf.RSR",
    .library = &kLibrary,
};
