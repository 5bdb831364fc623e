// What an object has as a whole: display settings, material, placement, named texts.
#include "cvkwriter/umf/object_plugs.h"

#include <algorithm>

#include "cvkwriter/umf/attribute_plugs.h"

namespace kvo {

void PutMaterial(BitStream& stream, const MaterialRecord& material) {
    constexpr int kKnownFlags = 0x3F;
    stream.PutBits(uint32_t(material.flags & kKnownFlags), 7);
    for (int i = 0; i < MaterialRecord::kColours; ++i)
        if (material.Has(MaterialRecord::Index(i)))
            stream.PutBits(material.colours[i], material.flags & MaterialRecord::kWideColours ? 32 : 24);
    if (material.flags & MaterialRecord::kHasShininess)
        stream.PutBits(uint32_t(std::clamp<int>(material.shininess, 0, 127)), 7);
}

namespace {

class UMFODispSettingsPlug final : public UMFOCommonPlug {
  public:
    static uint32_t ValueOf(const DuTrans& object) {
        const bool computes = object.NormalsComputed() && object.normals.empty() && !object.CreaseNormals();
        return (object.flags & DuTrans::kNoNormals ? 1 : 0) | (object.flags & DuTrans::kDisplay1 ? 2 : 0) |
               (object.flags & DuTrans::kDisplay2 ? 4 : 0) | (computes ? 8 : 0);
    }
    explicit UMFODispSettingsPlug(uint32_t value) : value_(value) {}
    std::optional<HeaderKind> Header() const override { return kOneNumber; }
    void BeginMesh(UMFOutput& out) override { out.stream.PutVarUInt(value_); }

  private:
    uint32_t value_;
};

class UMFOOverallMatPlug final : public UMFOCommonPlug {
  public:
    explicit UMFOOverallMatPlug(const MaterialRecord& material) : material_(material) {}
    void BeginMesh(UMFOutput& out) override { PutMaterial(out.stream, material_); }

  private:
    const MaterialRecord& material_;
};

// Readers that do not know the plug can skip its data.
class UMFOSkippableHeaderPlug : public UMFOCommonPlug {
  public:
    std::optional<HeaderKind> Header() const final { return kOneChunk; }
    void BeginMesh(UMFOutput& out) final {
        MemBitStream body;
        body.Reset(BitStream::kWrite);
        WriteBody(body);
        FlushChunk(body, out.stream);
    }

  protected:
    virtual void WriteBody(BitStream& stream) = 0;
};

class UMFOCTransformPlug final : public UMFOSkippableHeaderPlug {
  public:
    explicit UMFOCTransformPlug(const XFormRecord& transform) : transform_(transform) {}

  private:
    void WriteBody(BitStream& stream) override {
        const auto& [scale, x, y, z, w, translation] = transform_;
        for (const float value : {x, y, z, w, translation.x, translation.y, translation.z, scale})
            stream.PutFloat(value);
    }
    const XFormRecord& transform_;
};

class UMFOVarPropPlug final : public UMFOSkippableHeaderPlug {
  public:
    explicit UMFOVarPropPlug(const PropertyDictionary& properties) : properties_(properties) {}

  private:
    void WriteBody(BitStream& stream) override {
        stream.PutVarUInt(uint32_t(properties_.Count()));
        properties_.ForEach([&](const PropertyDictionary::Entry& entry) {
            WriteString(stream, entry.key, false);
            WriteString(stream, entry.value, false);
        });
    }
    const PropertyDictionary& properties_;
};

}  // namespace

void UMFPerObjectFactory::CreateWriters(UMFPlugList& plugs, DuTrans& object, const WriterOptions& options) {
    if (const uint32_t settings = UMFODispSettingsPlug::ValueOf(object); options.displaySettings && settings)
        plugs.Add("ds", std::make_unique<UMFODispSettingsPlug>(settings));
    if (options.overallMaterial && object.material)
        plugs.Add("m", std::make_unique<UMFOOverallMatPlug>(*object.material));
    if (options.transform && !object.transform.IsIdentity())
        plugs.Add("xf", std::make_unique<UMFOCTransformPlug>(object.transform));
    if (object.properties) plugs.Add("vp", std::make_unique<UMFOVarPropPlug>(*object.properties));
}

}  // namespace kvo
