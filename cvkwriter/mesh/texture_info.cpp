#include "cvkwriter/mesh/texture_info.h"

namespace kvo {

TxtInfo::~TxtInfo() {
    TellAggregates([this](TxtInfoAgg& aggregate) { aggregate.TextureDestroyed(*this); });
}

TxtInfo* TxtInfo::Clone(int mode) const {
    auto clone = new TxtInfo;
    clone->name = name, clone->quality = quality, clone->kind = kind;
    clone->flag6 = flag6, clone->flag7 = flag7, clone->flag9 = flag9;
    std::copy_n(flags8, 2, clone->flags8);
    clone->cloneMode = mode;
    clone->image = image && !(mode & kShareImage) ? std::make_shared<const Snap>(*image) : image;
    TellAggregates([&](TxtInfoAgg& aggregate) { aggregate.CloneMade(*this, *clone); });
    return clone;
}

}  // namespace kvo
