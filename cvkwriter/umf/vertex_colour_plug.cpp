// Colours of vertices, from the object's list or kept in the vertices themselves.
#include "cvkwriter/umf/adaptive_coders.h"
#include "cvkwriter/umf/attribute_plugs.h"

namespace kvo {

namespace {

class UMFOVertColorPlug final : public UMFOPlug {
  public:
    explicit UMFOVertColorPlug(const DuTrans& object, int slot) : object_(object), slot_(slot) {}

    void WriteHeader(UMFOutput& out) override {
        for (auto* coders : {&steps_, &alone_})
            for (SymbolCoder& coder : *coders) coder.WriteHeader(out.stream);
    }
    void PutVertex(UMFOutput& out, Vertex* parent, Vertex* vertex) override {
        const uint32_t colour = Colour(out, vertex), before = parent ? Colour(out, parent) : 0;
        for (int i = 0; i < 3; ++i) {
            const int value = int(colour >> 8 * i & 0xFF) - int(before >> 8 * i & 0xFF);
            (parent ? steps_ : alone_)[i].Put(out.stream, value);
        }
    }

  private:
    uint32_t Colour(const UMFOutput& out, Vertex* vertex) const {
        return slot_ ? *vertex->Words(slot_) : object_.vertexColours[out.mesh.OldVertexIndex(vertex)];
    }
    const DuTrans& object_;
    int slot_;  // 0: the object's list
    std::array<SymbolCoder, 3> steps_, alone_;
};

}  // namespace

// They have no uncompressed form.
void AddVertexColours(UMFPlugList& plugs, DuTrans& object, const WriterOptions& options) {
    if (options.uncompressed) return;
    if (options.vertexSlotColours && object.vertexColourSlot)
        plugs.Add("vc", std::make_unique<UMFOVertColorPlug>(object, object.vertexColourSlot));
    if (options.vertexColours && object.vertexColours.size() >= object.positions.size() && !object.positions.empty())
        plugs.Add("vc", std::make_unique<UMFOVertColorPlug>(object, 0));
}

}  // namespace kvo
