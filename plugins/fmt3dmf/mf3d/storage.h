// Where the bytes of a metafile are. Failures are thrown.
#pragma once

#include <memory>
#include <string>

#include "plugins/fmt3dmf/mf3d/errors.h"

class MF3DStorageOps {
  public:
    virtual ~MF3DStorageOps() = default;
    virtual void Read(void* bytes, size_t count) = 0;
    virtual void Write(const void* bytes, size_t count) = 0;
    virtual uint64_t GetPosition() const = 0;
    virtual void SetPosition(uint64_t position) = 0;
    virtual uint64_t Length() const = 0;  // of what is read
    virtual void Close() = 0;             // without it, what was written is thrown away
};

struct MF3DFileSpec {
    std::string path;
    bool isForWriting = false;  // an old file stays until the new one has been closed
};

std::unique_ptr<MF3DStorageOps> MF3DFileOpen(const MF3DFileSpec& spec);
