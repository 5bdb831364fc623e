// Deformer props stand in the scene and deform other actors, their targets. The magnet pulls and turns a target's
// surface the way the magnet itself is moved against its base.
//
// On every target the deformer has a channel. It keeps the weights that the zones give the target's vertices, and its
// value is the strength of the effect.
#pragma once

#include <vector>

#include "tavex/scene/actor/prop.h"
#include "tavex/scene/channels/channel.h"

class baseProp;
class CZoneProp;
class deformerPropChan;

class CDeformerProp : public prop {
  public:
    using prop::prop;
    ~CDeformerProp() override;

    void Reset() override;
    virtual void BuildGeometry() {}

    // Moves the vertices of one target, each by its weight.
    virtual void DeformVertices(Vector3* vertices, int count, float value, const Vector3& origin, const float* weights,
                                actor* target, const Vector3* normals) {}

    virtual bool NeedsNormals() const { return false; }  // of the target's mesh at rest

    // The target's channel for this deformer, made when there is none.
    deformerPropChan* TargetChannel(actor* target);
    void AddTargetChannel(deformerPropChan* channel);
    void RemoveTargetChannel(deformerPropChan* channel);
    void AddZone(CZoneProp* zone);
    void RemoveZone(CZoneProp* zone);

    // True when the scene's current actor is the deformer or something that belongs to it.
    bool InvolvesActor() const;

    int Draw(const Matrix4& view) override;

    ObjectRef<actor> base;                    // what the magnet is measured against
    std::vector<ObjectRef<CZoneProp>> zones;  // none: the whole target
    std::vector<ObjectRef<deformerPropChan>> targetChannels;
    ObjectRef<actor> lastTarget;
};

class magnetDeformerProp : public CDeformerProp {
  public:
    using CDeformerProp::CDeformerProp;
    void Reset() override;
    void BuildGeometry() override;
    void DeformVertices(Vector3* vertices, int count, float value, const Vector3& origin, const float* weights,
                        actor* target, const Vector3* normals) override;
    void Write(SceneWriter& out) override;  // tavex/fileformat

    // The magnet's own channels act on every vertex by its weight, so that a turn stays a turn. Off: vertices move
    // along straight lines.
    bool transformPerVertex = true;
};

// deformerPropChan, on the target.
class deformerPropChan : public CChannel {
  public:
    explicit deformerPropChan(ObjectTypeCode typeCode = kDeformerPropChannel, CSceneListener* listener = nullptr)
        : CChannel(typeCode, listener) {}

    struct ZoneRecord {
        ObjectRef<CZoneProp> zone;
        int32_t mode = 1;  // kept for scene files
    };

    void Init(std::string_view name, int group, int channelId, actor* owner, int flags) override;
    void SetDeformer(CDeformerProp* newDeformer);
    void AddZone(CZoneProp* zone, int mode);
    void RemoveZone(CZoneProp* zone);
    void SetTransformPerVertex(bool on);

    void SetZoneGeometry(GeomMesh* mesh) override;
    void UpdateZoneWeights(GeomMesh* mesh);
    void Deform(Vector3* vertices, int count, const Vector3& origin) override;

    std::vector<ZoneRecord> zones;
    ObjectRef<CDeformerProp> deformer;
    bool transformPerVertex = false;  // the deformer needs the normals of the owner's mesh

  private:
    std::vector<float> combinedWeights;  // one for each vertex
    std::vector<float> zoneWeights;      // of one more zone, while they are combined
    std::vector<Vector3> vertexNormals;
};
