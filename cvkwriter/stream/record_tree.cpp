#include "cvkwriter/stream/record_tree.h"

#include <algorithm>
#include <limits>

#include "cvkwriter/mesh/mesh_object.h"
#include "cvkwriter/stream/groups.h"
#include "cvkwriter/stream/jpeg_records.h"
#include "cvkwriter/umf/umf_record.h"

namespace kvo {

namespace {

void PutVector(BitStream& stream, const Vec3& v) {
    for (const float value : {v.x, v.y, v.z}) stream.PutFloat(value);
}

class RFOCvkPlug final : public RFOPlug {
  public:
    RFOCvkPlug(int versionA, int versionB, RFOPlug& child)
        : RFOPlug("cvk"), versionA_(versionA), versionB_(versionB), child_(child) {}
    void WriteBody(BitStream& stream) override {
        stream.PutVarUInt(versionA_);
        stream.PutVarUInt(versionB_);
        child_.WriteFramed(stream);
    }

  private:
    int versionA_, versionB_;
    RFOPlug& child_;
};

class RFOBBoxPlug final : public RFOPlug {
  public:
    explicit RFOBBoxPlug(const Box& box) : RFOPlug("bbox"), box_(box) {}
    void WriteBody(BitStream& stream) override {
        PutVector(stream, box_.min);
        PutVector(stream, box_.max);
    }

  private:
    Box box_;
};

// Around the meshes where they are placed.
class RFOBSpherePlug final : public RFOPlug {
  public:
    explicit RFOBSpherePlug(const std::vector<DuTrans*>& meshes) : RFOPlug("bsphe") {
        for (const DuTrans* mesh : meshes) centre_ += PlacedMiddle(*mesh);
        // Without meshes the centre is no number, the one that a processor makes of 0 / 0.
        centre_ = meshes.empty() ? Vec3{kNowhere, kNowhere, kNowhere} : centre_ * (1.0f / float(meshes.size()));
        for (const DuTrans* mesh : meshes) {
            const Vec3 middle = Middle(*mesh);
            float farthest = 0;
            for (const Vec3& p : mesh->positions) farthest = std::max(farthest, Dot(p - middle, p - middle));
            radius_ =
                std::max(radius_, std::sqrt(farthest) * mesh->transform.scale + Length(PlacedMiddle(*mesh) - centre_));
        }
    }
    void WriteBody(BitStream& stream) override {
        PutVector(stream, centre_);
        stream.PutFloat(radius_);
    }

  private:
    static constexpr float kNowhere = -std::numeric_limits<float>::quiet_NaN();
    static Vec3 Middle(const DuTrans& mesh) { return (mesh.Bounds().min + mesh.Bounds().max) * 0.5f; }
    static Vec3 PlacedMiddle(const DuTrans& mesh) { return mesh.transform.Place(Middle(mesh)); }

    Vec3 centre_;
    float radius_ = 0;
};

class RFOGeneralTxmPlug final : public RFOPlug {
  public:
    explicit RFOGeneralTxmPlug(TxtInfo* texture) : RFOPlug("txm"), texture_(texture) {
        picture_.SetImage(texture->image);
        picture_.SetQuality(texture->quality);
    }
    void WriteBody(BitStream& stream) override {
        const TxtInfo& t = *texture_;
        for (const bool bit : {t.flags8[0], t.flags8[1], t.flag9, t.flag6, t.flag7, t.kind}) stream.PutBit(bit);
        stream.PutVarUInt(t.writeId);
        stream.PutVarUInt(t.quality);
        WriteString(stream, t.name, true);
        picture_.WriteFramed(stream);
    }

  private:
    Ref<TxtInfo> texture_;
    RFOJpegPlug picture_;
};

class TreeBuilder {
  public:
    explicit TreeBuilder(const WriterOptions& options) : options_(options) {}
    void Write(BitStream& stream, const std::vector<DuTrans*>& meshes);

  private:
    using List = std::vector<RFOPlug*>;
    template <typename Record, typename... Arguments>
    void Add(List& list, Arguments&&... arguments) {
        list.push_back(records_.emplace_back(std::make_unique<Record>(std::forward<Arguments>(arguments)...)).get());
    }
    // In the order in which they are written
    template <typename Visit>
    void ForEachTexture(const DuTrans& mesh, Visit visit) const {
        if (mesh.texture && options_.textures) visit(*mesh.texture);
        if (!mesh.MaterialGroups()) return;
        for (const MaterialGroup& group : mesh.MaterialGroups()->groups)
            if (group.texture) visit(*group.texture);
    }

    const WriterOptions& options_;
    std::vector<std::unique_ptr<RFOPlug>> records_;
};

void TreeBuilder::Write(BitStream& stream, const std::vector<DuTrans*>& meshes) {
    Box box;
    for (DuTrans* mesh : meshes) {
        ForEachTexture(*mesh, [](TxtInfo& texture) { texture.writeId = -1; });
        mesh->UpdateBounds(false);
        box.Widen(mesh->Bounds());
    }

    List inner, textures;
    int textureCount = 0;
    for (DuTrans* mesh : meshes) {
        Add<RFOUMFPlug>(inner, *mesh, options_);
        ForEachTexture(*mesh, [&](TxtInfo& texture) {
            if (texture.writeId >= 0) return;  // it is shared
            texture.writeId = textureCount++;
            Add<RFOGeneralTxmPlug>(options_.texturesLast ? textures : inner, &texture);
        });
    }
    inner.insert(inner.end(), textures.begin(), textures.end());
    inner.insert(inner.end(), options_.extraRecords.begin(), options_.extraRecords.end());

    List outer = options_.headerRecords;
    if (options_.boundingSphere) Add<RFOBSpherePlug>(outer, meshes);
    if (options_.boundingBox) Add<RFOBBoxPlug>(outer, options_.box.value_or(box));
    const RFGpMode mode = options_.multiplexLevel <= 1 ? RFGpMode::Sequential
                          : options_.proportional      ? RFGpMode::Proportional
                                                       : RFGpMode::RoundRobin;
    Add<RFOGpPlug>(outer, inner, mode, options_.chunkSize);
    outer.insert(outer.end(), options_.trailerRecords.begin(), options_.trailerRecords.end());

    RFOGpPlug all(outer, RFGpMode::Sequential);
    RFOCvkPlug(options_.oldVersion, !options_.oldVersion && options_.exactRing, all).WriteFramed(stream);
    stream.Flush();
}

}  // namespace

void WriteRecordTree(BitStream& stream, const std::vector<DuTrans*>& objects, const WriterOptions& options) {
    std::vector<DuTrans*> meshes;
    std::ranges::copy_if(objects, std::back_inserter(meshes),
                         [](const DuTrans* object) { return object->Mesh() && !object->positions.empty(); });
    TreeBuilder(options).Write(stream, meshes);
}

}  // namespace kvo
