// Reads and writes 3D metafiles of version 1.0, object by object: binary in either byte order, and text.
#pragma once

#include "plugins/fmt3dmf/mf3d/attribute_objects.h"
#include "plugins/fmt3dmf/mf3d/geometry_objects.h"
#include "plugins/fmt3dmf/mf3d/storage.h"

class MF3DStream {
  public:
    virtual ~MF3DStream() = default;
    virtual void Close() = 0;
};

// An output that is destroyed without this leaves no file, and an old one as it was.
inline MF3DError MF3DClose(std::unique_ptr<MF3DStream> stream) {
    return stream ? ResultOf([&] { stream->Close(); }) : kMF3DNoError;
}
