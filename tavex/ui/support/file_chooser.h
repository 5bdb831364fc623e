// Asks for a file to read, of the types that its folder context has.
#pragma once

#include "tavex/base/folder_scanning.h"

class CFileChooser : public CFolderContext {
  public:
    using CFolderContext::CFolderContext;

    // The title says what for. False: cancelled, and the file chosen before stays.
    bool AskOpenFile(std::string_view title);

    const std::string& ChosenPath() const { return path; }
    OSType ChosenType() const { return type; }
    FolderPlace GetChosenFolder() const;

  private:
    std::string path;
    OSType type = 0;
};

bool AskForMovieFile(std::string_view title, FSSpec* spec);  // false: cancelled
bool QuickTimeVersion(int32_t* version);                     // false, and 0: there is no movie toolbox
