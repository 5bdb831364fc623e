// Files of the core library, by name or as new temporary files.
#pragma once

#include "platform/basics.h"
#include "tavex/base/vlcore/PublicAPI/file_path.h"

enum class VLOpenMode { Read, Write, CreateOrTruncate, ReadWrite, OpenOrCreate };

class TVLFile {
  public:
    explicit TVLFile(const TVLFilePath& path) : path(path) {}
    TVLFile();  // A new temporary file.
    ~TVLFile() { Close(); }
    TVLFile(const TVLFile&) = delete;
    TVLFile& operator=(const TVLFile&) = delete;

    bool IsValid() const { return path.IsValid(); }
    const TVLFilePath& Path() const { return path; }
    bool Exists() const;

    // False when it is open already.
    bool Open(VLOpenMode mode);

    // True also when fewer bytes were there: look at the count.
    bool Read(void* buffer, uint32_t size, uint32_t& count);
    bool Write(const void* buffer, uint32_t size, uint32_t& count);
    bool Seek(int32_t distance, uint32_t method);
    bool Close();

    // Only a closed file.
    bool Delete();

  private:
    TVLFilePath path;
    host::HANDLE handle = nullptr;
};
