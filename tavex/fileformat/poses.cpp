#include "tavex/fileformat/poses.h"

#include "tavex/fileformat/scene_io.h"
#include "tavex/scene/figure/figure.h"
#include "tavex/scene/figure/kept_keys.h"
#include "tavex/scene/universe/universe.h"

bool SavePose(figure& person, const char* name, const char* library, PoseFileOptions options) {
    std::string firstBlock;
    options.firstBlock = &firstBlock;
    {
        const Restoring quiet(gBatchUpdate, true);
        const KeptKeys keys(person);  // turning chains into joint angles sets others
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
