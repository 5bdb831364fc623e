// Positions: differences to the vertex that was split, in steps of a grid over the bounds.
#include "cvkwriter/umf/adaptive_coders.h"
#include "cvkwriter/umf/attribute_plugs.h"
#include "cvkwriter/umf/quantiser.h"

namespace kvo {

namespace {

class UMFOCoordPlug final : public UMFOCommonPlug {
  public:
    UMFOCoordPlug(const DuTrans& object, int precision) : object_(object) {
        const Box& box = object.Bounds();
        const Vec3 size = box.max - box.min;
        float cell = std::ldexp(std::max({size.x, size.y, size.z}), -precision);
        cell += FLT_MIN;
        const auto quantiser = [cell](float min, float max) {
            return Quantiser(min, max, std::max(Quantiser::BitsFor((max - min) / cell), 1));
        };
        axes_ = {quantiser(box.min.x, box.max.x), quantiser(box.min.y, box.max.y), quantiser(box.min.z, box.max.z)};
        for (const Vec3& p : object.positions) places_.push_back({axes_[0](p.x), axes_[1](p.y), axes_[2](p.z)});
    }

    void BeginMesh(UMFOutput& out) override {
        if (out.uncompressed) return;
        for (const Quantiser& axis : axes_) out.stream.PutFloat(axis.min);
        for (const Quantiser& axis : axes_) out.stream.PutFloat(axis.max);
        for (const Quantiser& axis : axes_) out.stream.PutBits(axis.bits, 5);
        for (auto* coders : {&steps_, &alone_})
            for (RangeTreeCoder& coder : *coders) coder.WriteHeader(out.stream);
    }

    void PutVertex(UMFOutput& out, Vertex* parent, Vertex* vertex) override {
        const int index = out.mesh.OldVertexIndex(vertex);
        if (out.uncompressed) {
            const Vec3& p = object_.positions[index];
            for (const float value : {p.x, p.y, p.z}) out.stream.PutFloat(value);
            return;
        }
        for (int i = 0; i < 3; ++i) {
            if (parent)
                steps_[i].Put(out.stream, places_[index][i] - places_[out.mesh.OldVertexIndex(parent)][i]);
            else
                alone_[i].Put(out.stream, places_[index][i]);
        }
    }

  private:
    const DuTrans& object_;
    std::array<Quantiser, 3> axes_;
    std::vector<std::array<int, 3>> places_;
    std::array<RangeTreeCoder, 3> steps_, alone_;
};

}  // namespace

void UMFCoordFactory::CreateWriters(UMFPlugList& plugs, DuTrans& object, const WriterOptions& options) {
    if (!options.coordinates || object.positions.empty()) return;
    object.UpdateBounds(false);
    plugs.Add(options.uncompressed ? "no_compr::c" : "c",
              std::make_unique<UMFOCoordPlug>(object, options.coordinatePrecision));
}

}  // namespace kvo
