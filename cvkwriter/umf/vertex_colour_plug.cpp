// Colours of vertices, from the object's list or kept in the vertices themselves.
#include "cvkwriter/umf/adaptive_coders.h"
#include "cvkwriter/umf/attribute_plugs.h"

namespace kvo {

namespace {

class VertexColourPlug : public UMFOCommonPlug {
  public:
    explicit VertexColourPlug(const DuTrans& object) : object_(object) {}

    void BeginMesh(UMFOutput& out) override {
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

  protected:
    virtual uint32_t Colour(const UMFOutput& out, Vertex* vertex) const = 0;
    const DuTrans& object_;

  private:
    std::array<SymbolCoder, 3> steps_, alone_;
};

struct UMFOVertColorPlug final : VertexColourPlug {
    using VertexColourPlug::VertexColourPlug;
    uint32_t Colour(const UMFOutput& out, Vertex* vertex) const override {
        return object_.vertexColours[out.mesh.OldVertexIndex(vertex)];
    }
};

struct UMFOVColorPlug final : VertexColourPlug {
    using VertexColourPlug::VertexColourPlug;
    uint32_t Colour(const UMFOutput&, Vertex* vertex) const override {
        return *vertex->Words(object_.vertexColourSlot);
    }
};

}  // namespace

// They have no uncompressed form.
void AddVertexColours(UMFPlugList& plugs, DuTrans& object, const WriterOptions& options) {
    if (options.uncompressed) return;
    if (options.vertexSlotColours && object.vertexColourSlot) plugs.Add("vc", std::make_unique<UMFOVColorPlug>(object));
    if (options.vertexColours && object.vertexColours.size() >= object.positions.size() && !object.positions.empty())
        plugs.Add("vc", std::make_unique<UMFOVertColorPlug>(object));
}

}  // namespace kvo
