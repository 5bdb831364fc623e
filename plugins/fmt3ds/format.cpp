#include "plugins/fmt3ds/reader.h"
#include "plugins/fmt3ds/writer.h"
#include "plugins/kit/plugin_entry.h"

const FileFormat kFileFormat = {
    .fileType = '3DSM',
    .textList = 16001,
    .titleItem = 4,
    .extensionItem = 6,
    .registeredName = "3D Studio",
    .secondType = 'TEXT',
    .importFile = Import3ds,
    .exportFile = Export3ds,
    .propertyName = "File Format 3D Studio",
    .resourceFile = "fmt3ds.RSR",
    .exportedSuite = "3D Studio File Format Plug-in",
};
