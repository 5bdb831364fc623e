// A folder for files that are needed for a moment, in the temporary folder or in the given one. It goes with its files.
#pragma once

#include <string>

namespace host {

class ScratchFolder {
  public:
    ScratchFolder();
    explicit ScratchFolder(const std::string& parent);  // a Windows path; the last error tells why none could be made
    ~ScratchFolder();
    ScratchFolder(const ScratchFolder&) = delete;

    bool IsMade() const { return isMade; }
    std::string Path(
        const std::string& name) const;  // a Windows path; where no folder could be made, writing to it fails

  private:
    std::string hostFolder;
    bool isMade = false;
};

}  // namespace host
