#include "plugins/fmtcvk/streaming_export.h"
#include "plugins/kit/plugin_entry.h"

const FileFormat kFileFormat = {
    .fileType = 'CVK ',
    .textList = 16001,
    .titleItem = 1,
    .extensionItem = 4,
    .registeredName = "Corvisk",
    .options = kWritesFormat,
    .exportFile = ExportCorvisk,
    .propertyName = "File Format Corvisk",
    .resourceFile = "fmtcvk.RSR",
};
