#include "cvkwriter/umf/umf_record.h"

#include "cvkwriter/umf/umf_writers.h"

namespace kvo {

void RFOUMFPlug::WriteBody(BitStream& stream) {
    try {
        Write(stream, options_);
    } catch (const TooManyNumbersX&) {  // comes before anything has reached the stream
        WriterOptions uncompressed = options_;
        uncompressed.uncompressed = true;
        Write(stream, uncompressed);
    }
}

void RFOUMFPlug::Write(BitStream& stream, const WriterOptions& options) {
    UMFPlugList plugs = MakeAttributePlugs(object_, options);
    if (UMFHistory* history = object_.Mesh()->History()) history->SetFaceCount(options.baseFaceCount);
    UMFWriter(*object_.Mesh(), plugs, {options.exactRing, options.uncompressed}).WriteRecord(stream);
}

}  // namespace kvo
