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

UMFPlugList MakeAttributePlugs(DuTrans& object, const WriterOptions& options) {
    UMFPlugList plugs;
    const FullDetail all(object.Mesh());
    for (AddPlugs* add : {AddVertexColours, AddCoordinates, AddQualityCurve, AddFaceColours, AddTextureCoords,
                          AddMaterialGroups, AddCreaseNormals, AddObjectData})
        add(plugs, object, options);
    return plugs;
}

void FlushChunk(BitStream& source, BitStream& target) {
    const uint64_t bits = source.Position();
    if (bits > INT32_MAX) throw BitStreamX("chunk too long");
    target.PutVarUInt(uint32_t(bits));
    target.PutFrom(source.Data(), 0, bits);
    source.Reset(BitStream::kWrite);
}

}  // namespace kvo
