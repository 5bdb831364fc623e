// The suite through which plug-ins read the scene and bring models into it. Its two sides stand in files of their own.
#pragma once

#include "plugins/host_interface/suites.h"

extern const FileFormat3DSuite k3DSuite;

void FillExportEntries(FileFormat3DSuite& suite);
void FillImportEntries(FileFormat3DSuite& suite);
void FillSceneAccessEntries(FileFormat3DSuite& suite);
