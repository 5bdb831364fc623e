// A texture that meshes and material groups share: its image and what the file says of it.
#pragma once

#include <memory>
#include <string>

#include "cvkwriter/mesh/aggregates.h"
#include "cvkwriter/ref_counting.h"
#include "cvkwriter/stream/snap.h"

namespace kvo {

class TxtInfo;

class TxtInfoAgg {
  public:
    virtual ~TxtInfoAgg() = default;
    virtual void CloneMade(const TxtInfo& source, TxtInfo& clone) {}
    virtual void TextureDestroyed(TxtInfo& texture) {}
};

class TxtInfo final : public refobj, public TAggHost<TxtInfoAgg> {
  public:
    std::string name;
    std::shared_ptr<const Snap> image;
    int writeId = -1;  // its number in the file, given when the records are made
    int quality = 85;  // JPEG

    // One bit each in the file
    bool kind = false;
    bool flag6 = true, flag7 = true, flag9 = false;
    bool flags8[2] = {};

    enum CloneMode { kCopyImage = 0, kShareImage = 1 };
    int cloneMode = kCopyImage;
    TxtInfo* Clone(int mode) const;

    ~TxtInfo() override;
};

}  // namespace kvo
