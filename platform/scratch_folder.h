// A folder of its own in the temporary folder, for files that are needed for a moment. It goes with all that is in it.
#pragma once

#include <string>

namespace host {

class ScratchFolder {
  public:
    ScratchFolder();
    ~ScratchFolder();
    ScratchFolder(const ScratchFolder&) = delete;

    std::string Path(
        const std::string& name) const;  // a Windows path; where no folder could be made, writing to it fails

  private:
    std::string hostFolder;
    bool isMade = false;
};

}  // namespace host
