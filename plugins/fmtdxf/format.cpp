#include "plugins/fmtdxf/dxf_reader.h"
#include "plugins/fmtdxf/dxf_writer.h"
#include "plugins/kit/plugin_entry.h"

const FileFormat kFileFormat = {
    .fileType = 'DXF ',
    .textList = 17000,
    .titleItem = 1,
    .extensionItem = 4,
    .registeredName = "DXF",
    .importFile = ImportDxf,
    .exportFile = ExportDxf,
    .propertyName = "File Format DXF",
    .resourceFile = "FMTDXF.RSR",
    .exportedSuite = "DXF File Format Plug-in",
};
