// A morph target is a second shape of a body part, such as a smile. The channel keeps the vertices that differ and adds
// them in proportion to its value, so any number of targets mix.
#pragma once

#include <vector>

#include "tavex/scene/channels/channel.h"

class targetGeom : public CChannel {
  public:
    explicit targetGeom(ObjectTypeCode typeCode = kTargetGeomChannel, CSceneListener* listener = nullptr)
        : CChannel(typeCode, listener) {}

    // With a target mesh the differences are made at once.
    void Setup(std::string_view name, int group, int channelId, actor* owner, int flags, const GeomMesh* target);

    // Takes the differences between the target and the owner's mesh. False when the vertex counts differ, which
    // changes nothing, or without a target, which clears them.
    bool SetTargetGeometry(const GeomMesh* target);
    // Whatever the shape, its largest offset moves by the same distance for each step of the dial.
    void FitDial();

    void SetValue(float value) override;
    void Deform(Vector3* vertices, int count, const Vector3& origin) override;
    void SetZoneGeometry(GeomMesh* mesh) override;

    struct Delta {
        int32_t vertex = 0;
        Vector3 offset = {};
    };
    std::vector<Delta> deltas;
    int32_t numbDeltas = 0;  // vertices of the target shape, as scene files name it
};
