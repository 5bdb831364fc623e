#include "tavex/fileformat/poses.h"

#include "tavex/fileformat/scene_io.h"
#include "tavex/scene/actor/actor.h"
#include "tavex/scene/channels/channel.h"
#include "tavex/scene/figure/figure.h"
#include "tavex/scene/universe/universe.h"

namespace {

// Turning chains into joint angles sets keys: this takes them back.
class KeptKeys {
  public:
    explicit KeptKeys(const figure& person) {
        for (const actor* part : person.actors)
            for (CChannel* channel : part->channels)
                kept.push_back({ObjectRef<CChannel>(channel), *channel->track, channel->staticValue});
    }
    ~KeptKeys() {
        for (const Kept& before : kept) {
            if (!before.channel) continue;
            *before.channel->track = before.track;
            before.channel->staticValue = before.staticValue;
            before.channel->cacheFirstFrame = -1;
            before.channel->owner->MarkChanged();
            before.channel->owner->Invalidate();
        }
    }

  private:
    struct Kept {
        ObjectRef<CChannel> channel;
        CKeyTrack track;
        float staticValue;
    };
    std::vector<Kept> kept;
};

}  // namespace

bool SavePose(figure& person, const char* name, const char* library, PoseFileOptions options) {
    std::string firstBlock;
    options.firstBlock = &firstBlock;
    {
        const Restoring quiet(gBatchUpdate, true);
        const KeptKeys keys(person);
        options.bakeIK = true;
        if (!person.WritePoseFile(name, library, options)) return false;
    }
    person.scene->UpdateAndSolve();
    options.bakeIK = false;
    options.extraBits = kSecondBlockIO;
    return person.WritePoseFile(name, library, options);
}

// The second reading sets the goals of the chains. They would pull the limbs of a figure of quite another size out of
// shape.
void ApplyPose(figure& person, const char* name, const char* library, PoseFileOptions options) {
    constexpr float kSimilar = 1.4f;
    gThighLength = 0;
    const float thigh = person.MeasureThighLength();
    options.bakeIK = true;
    person.ReadPoseFile(name, library, options);
    if (gThighLength != 0 && (gThighLength >= kSimilar * thigh || thigh >= kSimilar * gThighLength)) return;
    options.bakeIK = false;
    options.extraBits = kSecondBlockIO;
    person.ReadPoseFile(name, library, options);
}
