// An empty folder that stands in for the program's own and goes with the test.
#pragma once

#include "macshim/files/paths_and_volumes.h"
#include "platform/testing/temporary_folder.h"
#include "tavex/base/folder_scanning.h"
#include "tavex/scene/globals.h"

class TestProgramFolder : public host::TemporaryFolder {
  public:
    TestProgramFolder() : kept(gProgramFolder, gProgramFolder) {
        int16_t workingDirectory = 0;
        gProgramFolder.directory =
            MSH_DirIDFromPath((Windows() + "\\").c_str(), &gProgramFolder.volume, &workingDirectory);
    }

  private:
    Restoring<FolderPlace> kept;
};
