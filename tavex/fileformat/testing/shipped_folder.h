// The finished program folder beside the tests, as far as it has been built.
#pragma once

#include "macshim/files/paths_and_volumes.h"
#include "platform/files.h"
#include "tavex/base/folder_scanning.h"

// Its directory is 0 while it is not there.
inline FolderPlace ShippedFolder() {
    const std::string program = host::ProgramPath();
    FolderPlace place;
    for (const char* way : {"dist\\", "..\\dist\\"}) {  // the benchmarks stand in a folder of their own
        const std::string folder = program.substr(0, program.find_last_of('\\') + 1) + way;
        if (!host::FileExists((folder + "Runtime\\scripts\\newScene").c_str())) continue;
        int16_t workingDirectory = 0;
        place.directory = MSH_DirIDFromPath(folder.c_str(), &place.volume, &workingDirectory);
        break;
    }
    return place;
}
