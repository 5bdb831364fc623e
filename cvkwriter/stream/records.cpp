#include "cvkwriter/stream/records.h"

#include "cvkwriter/stream/errors.h"

namespace kvo {

void RFOPlug::WriteFramed(BitStream& stream) {
    EndFramed(stream, BeginFramed(stream));
}

RFOPlug::Frame RFOPlug::BeginFramed(BitStream& stream) {
    if (!*Name()) throw ErrorX("Unknown", "Empty plug name");
    const bool wasHeld = stream.IsHeld();
    stream.Hold(true);
    WriteString(stream, Name(), true);
    const uint64_t lengthPosition = stream.Position();
    stream.PutBits(0, 32);
    return {lengthPosition, wasHeld};
}

void RFOPlug::EndFramed(BitStream& stream, const Frame& frame) {
    const uint64_t start = stream.Position();
    WriteBody(stream);
    PatchBodyLength(stream, frame.lengthPosition, stream.Position() - start);
    stream.PutZerosToByte();
    stream.Hold(frame.wasHeld);
}

void PatchBodyLength(BitStream& stream, uint64_t lengthPosition, uint64_t bits) {
    if (bits > UINT32_MAX) throw BitStreamX("record too long");
    stream.Patch(lengthPosition, uint32_t(bits), 32);
}

}  // namespace kvo
