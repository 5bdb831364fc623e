// Colours of faces, and the quality curve that a history may carry.
#include "cvkwriter/umf/adaptive_coders.h"
#include "cvkwriter/umf/attribute_plugs.h"

namespace kvo {

namespace {

class UMFOFaceColorPlug final : public UMFOCommonPlug {
  public:
    explicit UMFOFaceColorPlug(int slot) : slot_(slot) {}
    void BeginMesh(UMFOutput& out) override {
        if (out.uncompressed) return;
        for (SymbolCoder& coder : coders_) coder.WriteHeader(out.stream);
    }
    // Red, and how much the others differ from it: nothing in greys.
    void PutFace(UMFOutput& out, Face* face) override {
        const uint32_t colour = uint32_t(*face->Words(slot_));
        if (out.uncompressed) return out.stream.PutBits(colour, 32);
        const int red = colour & 0xFF, green = colour >> 8 & 0xFF, blue = colour >> 16 & 0xFF;
        coders_[0].Put(out.stream, red);
        coders_[1].Put(out.stream, red - green);
        coders_[2].Put(out.stream, red - blue);
    }

  private:
    int slot_;
    std::array<SymbolCoder, 3> coders_;
};

class UMFOQualCurvePlug final : public UMFOCommonPlug {
  public:
    explicit UMFOQualCurvePlug(const QualityCurve& curve) : curve_(curve) {}
    std::optional<HeaderKind> Header() const override { return kOneChunk; }
    void BeginMesh(UMFOutput& out) override {
        MemBitStream body;
        body.Reset(BitStream::kWrite);
        body.PutVarUInt(uint32_t(curve_.pairs.size()));
        for (const auto& pair : curve_.pairs)
            for (const int32_t value : pair) body.PutBits(uint32_t(value), 32);
        for (const int32_t value : {curve_.a, curve_.b}) PutShort(body, uint32_t(value));
        FlushChunk(body, out.stream);
    }

  private:
    // 4 bits of length, then the bits below the highest one
    static void PutShort(BitStream& stream, uint32_t value) {
        const int length = std::bit_width(value);
        stream.PutBits(uint32_t(length), 4);
        if (length > 1) stream.PutBits(value, length - 1);
    }
    const QualityCurve& curve_;
};

}  // namespace

void UMFFaceColorFactory::CreateWriters(UMFPlugList& plugs, DuTrans& object, const WriterOptions& options) {
    if (options.faceColours && object.faceColourSlot)
        plugs.Add(options.uncompressed ? "no_compr::fc" : "fc",
                  std::make_unique<UMFOFaceColorPlug>(object.faceColourSlot));
}

void UMFQualCurveFactory::CreateWriters(UMFPlugList& plugs, DuTrans& object, const WriterOptions& options) {
    const UMFHistory* history = object.Mesh() ? object.Mesh()->History() : nullptr;
    if (history && history->qualityCurve) plugs.Add("qc2", std::make_unique<UMFOQualCurvePlug>(*history->qualityCurve));
}

}  // namespace kvo
