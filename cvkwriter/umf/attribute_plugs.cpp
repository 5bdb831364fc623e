#include "cvkwriter/umf/attribute_plugs.h"

#include "cvkwriter/stream/errors.h"

namespace kvo {

void UMFOPlug::VertexSplit(UMFOutput& out, const UMFSplitState& split) {
    // Vertices that come before their parent stand alone.
    int alone = split.bareBeforeParent;
    for (Vertex* vertex : split.bareVertices) {
        if (alone == 0) PutVertex(out, nullptr, split.parent);
        PutVertex(out, alone-- > 0 ? nullptr : split.parent, vertex);
    }
    if (alone == 0) PutVertex(out, nullptr, split.parent);
    PutVertex(out, split.parent, split.vertex);
    for (Face* face : split.newFaces) PutFace(out, face);
}

void RegisterUmfPlugFactories(UMFPlugRegistry& registry) {
    registry.push_back(std::make_unique<UMFCoordFactory>());
    registry.push_back(std::make_unique<UMFQualCurveFactory>());
    registry.push_back(std::make_unique<UMFFaceColorFactory>());
    registry.push_back(std::make_unique<UMFTxtFactory>());
    registry.push_back(std::make_unique<UMFCreaseTxtFactory>());
    registry.push_back(std::make_unique<UMFCreaseNormFactory>());
    registry.push_back(std::make_unique<UMFPerObjectFactory>());
}

void FlushChunk(BitStream& source, BitStream& target) {
    const uint64_t bits = source.Position();
    if (bits > INT32_MAX) throw BitStreamX("chunk too long");
    target.PutVarUInt(uint32_t(bits));
    target.PutFrom(source.Data(), 0, bits);
    source.Reset(BitStream::kWrite);
}

}  // namespace kvo
