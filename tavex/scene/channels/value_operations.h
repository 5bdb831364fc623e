// A value operation lets one channel follow another: it combines the channel's value with that of a source channel,
// which may belong to another actor or figure.
//
// The source is known by the internal names of its figure, actor and channel until it is first needed, so an operation
// can be read from a file before its source.
#pragma once

#include <string>
#include <string_view>

#include "tavex/scene/object_ref.h"
#include "tavex/scene/scene_object_types.h"

class actor;
class CChannel;
class SceneWriter;

class CValueOp : public CSceneElement {
  public:
    explicit CValueOp(ObjectTypeCode typeCode, CUniverse* scene = nullptr, CSceneListener* listener = nullptr);

    // The value combined with that of the source; unchanged while the source cannot be found.
    float Apply(float value);
    float Op(float value, float sourceValue) const;

    void SetSource(CChannel* channel);
    // Remembers the names and looks the source up. An empty figure name stands for an actor outside of figures.
    void Resolve(std::string_view figure, std::string_view actorToFind, std::string_view channelToFind);
    void DropProvider(CDependency* object) override;

    bool HasSameNames(const CValueOp& other) const {
        return figureName == other.figureName && actorName == other.actorName && channelName == other.channelName;
    }

    void Write(SceneWriter& out) const;  // tavex/fileformat

    std::string figureName, actorName, channelName;
    CChannel* channel = nullptr;  // whose value it changes and who owns it
    ObjectRef<CChannel> source;
    ObjectRef<actor> presetActor;  // searched for the channel in place of an actor of that name
    float delta = 0;               // factor of valueOpDeltaAdd

  private:
    bool isApplying = false;  // channels can follow each other in a circle
};
