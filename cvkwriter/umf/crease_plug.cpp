// How a reader gets the normals: from the shape and a crease angle, from smoothing groups, or one by one.
#include <algorithm>
#include <unordered_map>

#include "cvkwriter/umf/adaptive_coders.h"
#include "cvkwriter/umf/attribute_plugs.h"

namespace kvo {

namespace {

enum class NormalKind { Angle = 0, SmoothingGroups = 1, Explicit = 2 };

class UMFOCreaseNormPlug : public UMFOCommonPlug {
  protected:
    static void PutKind(BitStream& stream, NormalKind kind) { stream.PutBits(uint32_t(kind), 4); }
};

class AnglePlug final : public UMFOCreaseNormPlug {
  public:
    AnglePlug(float mergeAngle, float creaseAngle) : mergeAngle_(mergeAngle), creaseAngle_(creaseAngle) {}
    void BeginMesh(UMFOutput& out) override {
        PutKind(out.stream, NormalKind::Angle);
        out.stream.PutFloat(mergeAngle_);
        out.stream.PutFloat(creaseAngle_);
    }

  private:
    float mergeAngle_, creaseAngle_;
};

// The groups of a face are a word of 32 bits. It is written when it comes first, then by its number.
class SmoothingGroupPlug final : public UMFOCreaseNormPlug {
  public:
    explicit SmoothingGroupPlug(const CreaseNormalSet& set) : set_(set) {}
    void BeginPass() override { numbers_.clear(); }
    void BeginMesh(UMFOutput& out) override {
        PutKind(out.stream, NormalKind::SmoothingGroups);
        out.stream.PutFloat(set_.mergeAngle);
        coder_.WriteHeader(out.stream);
    }
    void PutFace(UMFOutput& out, Face* face) override {
        const uint32_t word = uint32_t(*face->Words(set_.smoothingSlot));
        const auto [entry, isNew] = numbers_.try_emplace(word, int(numbers_.size()));
        const int number = isNew ? -1 : entry->second;
        if (out.uncompressed)
            out.stream.PutVarUInt(uint32_t(number + 1));
        else
            coder_.Put(out.stream, number);
        if (isNew) out.stream.PutBits(word, 32);
    }

  private:
    const CreaseNormalSet& set_;
    SymbolCoder coder_{{.min = -1}};
    std::unordered_map<uint32_t, int> numbers_;
};

class ExplicitNormalPlug final : public UMFOCreaseNormPlug {
  public:
    explicit ExplicitNormalPlug(const CreaseNormalSet& set) : set_(set) {}
    void BeginPass() override {
        numbers_.assign(set_.normals.size(), -1);
        written_ = 0;
    }
    void BeginMesh(UMFOutput& out) override { PutKind(out.stream, NormalKind::Explicit); }
    void PutFace(UMFOutput& out, Face* face) override {
        for (int k = 0; k < 3; ++k) PutNormal(out.stream, face->Words(set_.normalSlot)[k]);
    }
    void VertexSplit(UMFOutput& out, const UMFSplitState& state) override;

  private:
    // What a split changes around one vertex
    struct Changes {
        Vertex* vertex;
        std::vector<NormalChange> arcs;  // one: the whole fan
    };
    void PutNormal(BitStream& stream, int32_t normal);
    void PutChanges(UMFOutput& out, const Changes& changes);

    const CreaseNormalSet& set_;
    std::vector<int> numbers_;  // in the file, -1 = not written yet
    int written_ = 0;
};

void ExplicitNormalPlug::PutNormal(BitStream& stream, int32_t normal) {
    int& number = numbers_.at(size_t(normal));
    PutBounded(stream, number < 0 ? written_ : number, written_ + 1);
    if (number >= 0) return;
    number = written_++;
    const Vec3& n = set_.normals[size_t(normal)];
    for (const float value : {n.x, n.y, n.z}) stream.PutFloat(value);
}

void ExplicitNormalPlug::PutChanges(UMFOutput& out, const Changes& changes) {
    out.stream.PutBit(changes.arcs.size() == 1);
    if (changes.arcs.size() == 1) return PutNormal(out.stream, changes.arcs[0].normal);
    Corner before = out.mesh.FirstCorner(changes.vertex);
    const int places = FanSize(before);
    PutBounded(out.stream, int(changes.arcs.size()), places);
    for (const NormalChange& arc : changes.arcs) {
        PutBounded(out.stream, StepsInFan(before, arc.corner), places);
        PutNormal(out.stream, arc.normal);
        before = arc.corner;
    }
}

void ExplicitNormalPlug::VertexSplit(UMFOutput& out, const UMFSplitState& state) {
    UMFOPlug::VertexSplit(out, state);
    out.stream.PutBit(!state.split.normals.empty());
    if (state.split.normals.empty()) return;

    Changes own = {state.vertex, {}};
    std::vector<Changes> others;
    for (const NormalChange& change : state.split.normals) {
        Vertex* vertex = change.corner.Next().V();
        if (vertex == state.vertex) {
            own.arcs.push_back(change);
            continue;
        }
        auto found = std::ranges::find(others, vertex, &Changes::vertex);
        if (found == others.end()) found = others.insert(found, {vertex, {}});
        found->arcs.push_back(change);
    }
    out.stream.PutBit(!own.arcs.empty());
    if (!own.arcs.empty()) PutChanges(out, own);
    const int ring = int(state.ring.size());
    PutBounded(out.stream, int(others.size()), ring);
    for (const Changes& changes : others) {
        PutBounded(out.stream, int(std::ranges::find(state.ring, changes.vertex) - state.ring.begin()), ring);
        PutChanges(out, changes);
    }
}

std::unique_ptr<UMFOPlug> MakeNormalPlug(const CreaseNormalSet* set, int type, float creaseAngle) {
    enum Type { kExplicit = 1, kAngle = 2 };  // all others: what the set is made for
    if (type == kAngle) return std::make_unique<AnglePlug>(set ? set->mergeAngle : 2.0f, creaseAngle);
    if (type != kExplicit) {
        if (set->IsAngleBased()) return std::make_unique<AnglePlug>(set->mergeAngle, set->creaseAngle);
        if (set->UsesSmoothingGroups() && set->smoothingSlot) return std::make_unique<SmoothingGroupPlug>(*set);
    }
    return set->normalSlot ? std::make_unique<ExplicitNormalPlug>(*set) : nullptr;
}

}  // namespace

void UMFCreaseNormFactory::CreateWriters(UMFPlugList& plugs, DuTrans& object, const WriterOptions& options) {
    constexpr int kAngle = 2, kNone = 3;
    const CreaseNormalSet* set = object.CreaseNormals();
    int type = options.normalType;
    float creaseAngle = options.creaseAngle;
    if (options.exactRing || set || !object.MaterialGroups()) {
        if (!options.normals || (type != kAngle && (!set || type == kNone))) return;
    } else {
        // An object with material groups and no normals of its own is smooth all over.
        type = kAngle;
        creaseAngle = 180;
    }
    if (auto plug = MakeNormalPlug(set, type, creaseAngle)) plugs.Add("aN", std::move(plug));
}

}  // namespace kvo
