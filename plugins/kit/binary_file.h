// A buffered file with a slot of its own, which closes itself. One that is written takes the place of an old one only
// when it is whole. After a failure the host's last error tells why.
#pragma once

#include <string>

#include "platform/files.h"
#include "plugins/kit/buffered_file.h"

class BinaryFile : public BufferedFile {
  public:
    BinaryFile() = default;
    BinaryFile(const BinaryFile&) = delete;
    ~BinaryFile() { Close(); }

    bool Open(const std::string& path);  // to be read; plain files only
    bool Create(const std::string& path);
    bool Commit();  // false also when any write has failed

  private:
    bool OpenInFreeSlot(const std::string& path, int16_t mode);
    void Close();

    host::FileReplacement replacement;
    int slotIndex = -1;
};
