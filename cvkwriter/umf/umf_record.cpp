#include "cvkwriter/umf/umf_record.h"

#include "cvkwriter/umf/umf_writers.h"

namespace kvo {

void RFOUMFPlugImpl::WriteBody(BitStream& stream) {
    try {
        Write(stream, host_.GetOptions());
    } catch (const TooManyNumbersX&) {  // comes before anything has reached the stream
        WriterOptions uncompressed = host_.GetOptions();
        uncompressed.uncompressed = true;
        Write(stream, uncompressed);
    }
}

UMFPlugList RFOUMFPlugImpl::MakePlugs(const WriterOptions& options) {
    UMFPlugList plugs;
    const FullDetail all(object_.Mesh());
    AddVertexColours(plugs, object_, options);
    for (const auto& factory : host_.Factories()) factory->CreateWriters(plugs, object_, options);
    return plugs;
}

void RFOUMFPlugImpl::Write(BitStream& stream, const WriterOptions& options) {
    UMFPlugList plugs = MakePlugs(options);
    if (UMFHistory* history = object_.Mesh()->History()) history->SetFaceCount(options.baseFaceCount);
    if (options.uncompressed)
        UMFNoComprWriter(*object_.Mesh(), plugs, options.exactRing).WriteRecord(stream);
    else
        UMFComprWriter(*object_.Mesh(), plugs, options.exactRing).WriteRecord(stream);
}

}  // namespace kvo
