#include "cvkwriter/umf/umf_record.h"

#include "cvkwriter/umf/umf_writers.h"

namespace kvo {

void RFOUMFPlug::WriteBody(BitStream& stream) {
    UMFPlugList plugs = MakeAttributePlugs(object_, options_);
    if (UMFHistory* history = object_.Mesh()->History()) history->SetFaceCount(options_.baseFaceCount);
    UMFWriter(*object_.Mesh(), plugs, {options_.exactRing, options_.uncompressed}).WriteRecord(stream);
}

}  // namespace kvo
