#include "cvkwriter/stream/record_tree.h"

#include <algorithm>
#include <limits>

#include "cvkwriter/mesh/mesh_object.h"
#include "cvkwriter/stream/groups.h"
#include "cvkwriter/stream/jpeg_records.h"

namespace kvo {

namespace {

void PutVector(BitStream& stream, const Vec3& v) {
    for (const float value : {v.x, v.y, v.z}) stream.PutFloat(value);
}

class RFOVersPlug : public RFOPlug {
  public:
    RFOVersPlug(const char* name, int versionA, int versionB)
        : RFOPlug(name), versionA_(versionA), versionB_(versionB) {}
    void WriteBody(BitStream& stream) override {
        stream.PutVarUInt(versionA_);
        stream.PutVarUInt(versionB_);
    }

  private:
    int versionA_, versionB_;
};

class RFOCvkPlug final : public RFOVersPlug {
  public:
    RFOCvkPlug(int versionA, int versionB, RFOPlug& child) : RFOVersPlug("cvk", versionA, versionB), child_(child) {}
    void WriteBody(BitStream& stream) override {
        RFOVersPlug::WriteBody(stream);
        child_.WriteFramed(stream);
    }

  private:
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

// In the order in which they are written
std::vector<TxtInfo*> TexturesOf(const DuTrans& mesh, const WriterOptions& options) {
    std::vector<TxtInfo*> textures;
    if (mesh.texture && options.textures) textures.push_back(mesh.texture.get());
    if (!mesh.MaterialGroups()) return textures;
    for (const MaterialGroup& group : mesh.MaterialGroups()->groups)
        if (group.texture) textures.push_back(group.texture.get());
    return textures;
}

}  // namespace

template <typename Record, typename... Arguments>
RFOPlug* RFOHistFile::Make(Arguments&&... arguments) {
    return records_.emplace_back(std::make_unique<Record>(std::forward<Arguments>(arguments)...)).get();
}

RFOPlug* RFOHistFile::MakeUMFRecord(DuTrans& mesh) {
    return Make<RFOUMFPlugImpl>(mesh, *this);
}

void RFOHistFile::AddTextureRecords(List& list, const DuTrans& mesh) {
    for (TxtInfo* texture : TexturesOf(mesh, GetOptions())) {
        if (texture->writeId >= 0) continue;  // it is shared
        texture->writeId = textureCount_++;
        list.push_back(Make<RFOGeneralTxmPlug>(texture));
    }
}

RFOHistFile::List RFOHistFile::MakeMeshRecords(const std::vector<DuTrans*>& meshes) {
    const WriterOptions& options = GetOptions();
    textureCount_ = 0;
    for (const DuTrans* mesh : meshes)
        for (TxtInfo* texture : TexturesOf(*mesh, options)) texture->writeId = -1;
    List records, textures;
    for (DuTrans* mesh : meshes) {
        records.push_back(MakeUMFRecord(*mesh));
        AddTextureRecords(options.texturesLast ? textures : records, *mesh);
    }
    records.insert(records.end(), textures.begin(), textures.end());
    records.insert(records.end(), options.extraRecords.begin(), options.extraRecords.end());
    return records;
}

void RFOHistFile::Write(std::vector<DuTrans*> meshes) {
    const WriterOptions& options = GetOptions();
    std::erase_if(meshes, [](const DuTrans* object) { return !object->Mesh() || object->positions.empty(); });
    Box box;
    for (DuTrans* mesh : meshes) {
        mesh->UpdateBounds(false);
        box.Widen(mesh->Bounds());
    }

    List outer = options.headerRecords;
    if (options.boundingSphere) outer.push_back(Make<RFOBSpherePlug>(meshes));
    if (options.boundingBox) outer.push_back(Make<RFOBBoxPlug>(options.box.value_or(box)));
    const RFGpMode mode = options.multiplexLevel <= 1 ? RFGpMode::Sequential
                          : options.proportional      ? RFGpMode::Proportional
                                                      : RFGpMode::RoundRobin;
    outer.push_back(Make<RFOGpPlug>(MakeMeshRecords(meshes), mode, options.chunkSize));
    outer.insert(outer.end(), options.trailerRecords.begin(), options.trailerRecords.end());

    RFOGpPlug all(outer, RFGpMode::Sequential);
    RFOCvkPlug(options.oldVersion, !options.oldVersion && options.exactRing, all).WriteFramed(stream_);
    stream_.Flush();
}

}  // namespace kvo
