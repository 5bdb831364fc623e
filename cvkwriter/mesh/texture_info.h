// A texture that meshes and material groups share: its image and what the file says of it.
#pragma once

#include <memory>
#include <string>

#include "cvkwriter/ref_counting.h"
#include "cvkwriter/stream/snap.h"

namespace kvo {

class TxtInfo : public refobj {
  public:
    std::string name;
    std::shared_ptr<const Snap> image;
    int writeId = -1;  // its number in the file, given when the records are made

    // One bit each in the file
    int kind = 0;
    bool flag6 = true, flag7 = true, flag9 = false;
    bool flags8[2] = {};
    int quality = 85;  // JPEG

    enum CloneMode { kCopyImage = 0, kShareImage = 1 };
    int cloneMode = kCopyImage;
    virtual TxtInfo* Clone(int mode) const;
};

}  // namespace kvo
