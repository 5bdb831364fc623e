#include "plugins/fmtobj/obj_reader.h"
#include "plugins/fmtobj/obj_writer.h"
#include "plugins/kit/plugin_entry.h"

const FileFormat kFileFormat = {
    .fileType = 'OBJ ',
    .textList = 16001,
    .titleItem = 1,
    .extensionItem = 4,
    .registeredName = "Wavefront OBJ",
    .importFile = ImportObj,
    .exportFile = ExportObj,
    .propertyName = "File Format OBJ",
    .resourceFile = "fmtobj.RSR",
};
