#include "tavex/interchange/suite3d_table.h"

namespace {

FileFormat3DSuite MakeTable() {
    FileFormat3DSuite suite = {
        .BeginTextures = SuiteNotImplemented,
        .CreateTexture = SuiteNotImplemented,
        .DuplicateTexture = SuiteNotImplemented,
        .SetTextureMap = SuiteNotImplemented,
        .SetImportName = SuiteNotImplemented,
        .SetViewport = SuiteNotImplemented,
        .SetView = SuiteNotImplemented,
        .SetLightCount = SuiteNotImplemented,
        .SetAmbient = SuiteNotImplemented,
        .SetLight = SuiteNotImplemented,
        .SetTextureFile = SuiteNotImplemented,
        .SetTexturePlacement = SuiteNotImplemented,
        .SetBackground = SuiteNotImplemented,
        .SetBackgroundFile = SuiteNotImplemented,
        .SetEnvironmentFile = SuiteNotImplemented,
        .SetFlatPhotometry = SuiteNotImplemented,
        .ReleaseObjectExtraInfo = SuiteNotImplemented,
        .EndPolygons = SuiteNotImplemented,
    };
    FillExportEntries(suite);
    FillImportEntries(suite);
    FillSceneAccessEntries(suite);
    return suite;
}

}  // namespace

const FileFormat3DSuite k3DSuite = MakeTable();
