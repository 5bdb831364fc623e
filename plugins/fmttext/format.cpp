#include "plugins/fmttext/text_model.h"
#include "plugins/kit/plugin_entry.h"

const FileFormat kFileFormat = {
    .fileType = 'VTXT',
    .textList = 16001,
    .titleItem = 4,
    .extensionItem = 5,
    .registeredName = "Text",
    .asksImportOptions = false,  // the reader does when it comes to the size of the view
    .importFile = ImportText,
    .exportFile = ExportText,
    .propertyName = "File Format Text",
    .resourceFile = "fmttext.RSR",
};
