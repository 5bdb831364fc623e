// Texture coordinates: one for each vertex of an object with one texture, or, with material groups, one for each corner
// of a face.
#include <unordered_map>

#include "cvkwriter/umf/adaptive_coders.h"
#include "cvkwriter/umf/attribute_plugs.h"
#include "cvkwriter/umf/object_plugs.h"
#include "cvkwriter/umf/quantiser.h"

namespace kvo {

namespace {

struct TexBox {
    Vec2 min = {FLT_MAX, FLT_MAX}, max = {-FLT_MAX, -FLT_MAX};
    void Widen(const Vec2& p) {
        min = {std::min(min.u, p.u), std::min(min.v, p.v)};
        max = {std::max(max.u, p.u), std::max(max.v, p.v)};
    }
};

// Steps of a part of a texel in both directions, within a box of coordinates
class TexQuantiser {
  public:
    TexQuantiser() = default;
    TexQuantiser(TexBox box, const TxtInfo& texture, int stepsForTexel) {
        constexpr float kFarthest = 100000;  // a coordinate beyond is a mistake, and would take all precision
        if (box.min.u > box.max.u) box = {{}, {}};
        const auto axis = [&](float min, float max, int texels) {
            min = std::clamp(min, -kFarthest, kFarthest);
            max = std::clamp(max, min, kFarthest);
            return Quantiser(min, max, Quantiser::BitsFor(double(texels) * stepsForTexel * (double(max) - min)));
        };
        const Snap* image = texture.image.get();
        u_ = axis(box.min.u, box.max.u, image ? image->width : 0);
        v_ = axis(box.min.v, box.max.v, image ? image->height : 0);
    }
    void WriteHeader(BitStream& stream) const {
        for (const float value : {u_.min, v_.min, u_.max, v_.max}) stream.PutFloat(value);
        for (const int bits : {u_.bits, v_.bits}) stream.PutBits(uint32_t(bits), 5);
    }
    std::array<int, 2> operator()(const Vec2& p) const { return {u_(p.u), v_(p.v)}; }

  private:
    Quantiser u_, v_;
};

using CoderPair = std::array<RangeTreeCoder, 2>;

void PutFloats(BitStream& stream, const Vec2& p) {
    stream.PutFloat(p.u);
    stream.PutFloat(p.v);
}

class UMFOTxtPlug final : public UMFOCommonPlug {
  public:
    UMFOTxtPlug(const DuTrans& object, int stepsForTexel) : object_(object) {
        TexBox box;
        for (const Vec2& p : object.texCoords) box.Widen(p);
        quantiser_ = TexQuantiser(box, *object.texture, stepsForTexel);
        for (const Vec2& p : object.texCoords) places_.push_back(quantiser_(p));
    }
    void BeginMesh(UMFOutput& out) override {
        out.stream.PutVarUInt(uint32_t(object_.texture->writeId + 1));
        if (out.uncompressed) return;
        quantiser_.WriteHeader(out.stream);
        for (CoderPair* coders : {&steps_, &alone_})
            for (RangeTreeCoder& coder : *coders) coder.WriteHeader(out.stream);
    }
    void PutVertex(UMFOutput& out, Vertex* parent, Vertex* vertex) override {
        const size_t index = size_t(out.mesh.OldVertexIndex(vertex));
        if (out.uncompressed) return PutFloats(out.stream, object_.texCoords[index]);
        for (size_t i = 0; i < 2; ++i) {
            if (parent)
                steps_[i].Put(out.stream, places_[index][i] - places_[size_t(out.mesh.OldVertexIndex(parent))][i]);
            else
                alone_[i].Put(out.stream, places_[index][i]);
        }
    }

  private:
    const DuTrans& object_;
    TexQuantiser quantiser_;
    std::vector<std::array<int, 2>> places_;
    CoderPair steps_, alone_;
};

// Corners that share a coordinate name it by the place at which it came first in its group.
class UMFOCreaseTxtPlug final : public UMFOCommonPlug {
  public:
    UMFOCreaseTxtPlug(const MaterialGroupSet& set, const DuTriang& mesh, int stepsForTexel)
        : set_(set), groups_(set.groups.size()) {
        std::vector<TexBox> boxes(groups_.size());
        for (Face* face : mesh.Faces()) {
            const size_t group = GroupOf(face);
            if (!IsTextured(group)) continue;
            for (int k = 0; k < 3; ++k) boxes[group].Widen(set.texCoords[size_t(face->Words(set.cornerSlot)[k])]);
        }
        for (size_t i = 0; i < groups_.size(); ++i)
            if (IsTextured(i)) groups_[i].quantiser = TexQuantiser(boxes[i], *set.groups[i].texture, stepsForTexel);
    }

    void BeginPass() override {
        for (Group& group : groups_) group.places.clear();
    }
    void BeginMesh(UMFOutput& out) override {
        out.stream.PutVarUInt(uint32_t(groups_.size()));
        for (size_t i = 0; i < groups_.size(); ++i) {
            const MaterialGroup& group = set_.groups[i];
            out.stream.PutBit(group.HasMaterial());
            if (group.HasMaterial()) PutMaterial(out.stream, group.material);
            out.stream.PutBit(IsTextured(i));
            if (!IsTextured(i)) continue;
            out.stream.PutVarUInt(uint32_t(group.texture->writeId));
            if (out.uncompressed) continue;
            groups_[i].quantiser.WriteHeader(out.stream);
            for (RangeTreeCoder& coder : groups_[i].coders) coder.WriteHeader(out.stream);
            for (int unused = 0; unused < 2; ++unused) RangeTreeCoder().WriteHeader(out.stream);
        }
    }
    void PutFace(UMFOutput& out, Face* face) override {
        PutBounded(out.stream, int(GroupOf(face)), int(groups_.size()));
        for (int k = 0; k < 3; ++k) PutCorner(out, face, k);
    }
    // Readers get the coordinates before they flip edges.
    void VertexSplit(UMFOutput& out, const UMFSplitState& state) override {
        const std::span<Corner> flips = state.split.flips;
        for (size_t i = flips.size(); i-- > 0;) UnflipEdge(flips[i], set_.cornerSlot);
        UMFOPlug::VertexSplit(out, state);
        for (Face* face : state.movedFaces)
            PutCorner(out, face, face->vertices[1] == state.vertex ? 1 : face->vertices[2] == state.vertex ? 2 : 0);
        for (const Corner corner : flips) FlipEdge(corner, set_.cornerSlot);
    }

  private:
    struct Group {
        TexQuantiser quantiser;
        CoderPair coders;
        std::unordered_map<int32_t, int> places;  // by texture coordinate
    };
    size_t GroupOf(Face* face) const {
        const size_t group = set_.groupSlot ? size_t(*face->Words(set_.groupSlot)) : 0;
        return group < groups_.size() ? group : 0;
    }
    bool IsTextured(size_t group) const {
        return set_.cornerSlot && group < groups_.size() && set_.groups[group].texture;
    }
    void PutCorner(UMFOutput& out, Face* face, int corner) {
        const size_t index = GroupOf(face);
        if (!IsTextured(index)) return;
        Group& group = groups_[index];
        const int32_t coordinate = face->Words(set_.cornerSlot)[corner];
        const int count = int(group.places.size());
        const auto [place, isNew] = group.places.try_emplace(coordinate, count);
        PutBounded(out.stream, place->second, count + 1);
        if (!isNew) return;
        const Vec2& p = set_.texCoords[size_t(coordinate)];
        if (out.uncompressed) return PutFloats(out.stream, p);
        const std::array<int, 2> steps = group.quantiser(p);
        for (size_t i = 0; i < 2; ++i) group.coders[i].Put(out.stream, steps[i]);
    }

    const MaterialGroupSet& set_;
    std::vector<Group> groups_;
};

}  // namespace

void UMFTxtFactory::CreateWriters(UMFPlugList& plugs, DuTrans& object, const WriterOptions& options) {
    const bool complete = !object.texCoords.empty() && object.texCoords.size() >= object.positions.size();
    if (options.textureCoords && complete && object.texture)
        plugs.Add(options.uncompressed ? "no_compr::t" : "t",
                  std::make_unique<UMFOTxtPlug>(object, options.textureSteps));
}

void UMFCreaseTxtFactory::CreateWriters(UMFPlugList& plugs, DuTrans& object, const WriterOptions& options) {
    if (options.materialGroups && !options.oldVersion && object.MaterialGroups() && object.Mesh())
        plugs.Add(options.uncompressed ? "no_compr::T" : "T",
                  std::make_unique<UMFOCreaseTxtPlug>(*object.MaterialGroups(), *object.Mesh(), options.textureSteps));
}

}  // namespace kvo
