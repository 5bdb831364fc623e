#include "tavex/fileformat/poses.h"

#include <algorithm>

#include "tavex/base/vectors_and_matrices.h"
#include "tavex/fileformat/scene_io.h"
#include "tavex/scene/actor/actor.h"
#include "tavex/scene/figure/figure.h"
#include "tavex/scene/figure/kept_keys.h"
#include "tavex/scene/universe/universe.h"

bool SavePose(figure& person, const char* name, const char* library, PoseFileOptions options) {
    std::string firstBlock;
    options.firstBlock = &firstBlock;
    options.extraBits |= kAimsIO;
    {
        const Restoring quiet(gBatchUpdate, true);
        const KeptKeys keys(person);  // turning chains into joint angles sets others
        options.bakeIK = true;
        if (!person.WritePoseFile(name, library, options)) return false;
    }
    person.scene->UpdateAndSolve();
    options.bakeIK = false;
    options.extraBits |= kSecondBlockIO;
    return person.WritePoseFile(name, library, options);
}

namespace {

// Where the goals of the chains that are on end: a foot that is out of reach points there.
std::vector<Vector3> EndsOfGoals(figure& person) {
    person.scene->UpdateAndSolve();
    std::vector<Vector3> places;
    for (const auto& chain : person.chains)
        if (const actor* goal = chain->IsOn() ? chain->Goal() : nullptr)
            places.push_back(MatrixTransformPoint(goal->endPoint, goal->displayMatrix));
    return places;
}

}  // namespace

// The second reading sets the goals of the chains. They would pull the limbs of a figure of another size or of other
// proportions out of shape, and its feet off the ground: such a one keeps the joint angles, and its goals go by these.
void ApplyPose(figure& person, const char* name, const char* library, PoseFileOptions options) {
    constexpr float kSimilar = 1.4f, kSamePlace = 0.005f;
    const float thigh = person.MeasureThighLength();
    options.bakeIK = true;
    person.ReadPoseFile(name, library, options);
    const float other = gPose.thighLength;
    if (gPose.heads != person.canonType) return;
    if (other != 0 && (other >= kSimilar * thigh || thigh >= kSimilar * other)) return;

    const std::vector<Vector3> places = EndsOfGoals(person);
    KeptKeys fromAngles(person);
    options.bakeIK = false;
    options.extraBits = kSecondBlockIO;
    person.ReadPoseFile(name, library, options);
    const auto isSame = [](const Vector3& a, const Vector3& b) { return Length(a - b) < kSamePlace; };
    if (std::ranges::equal(places, EndsOfGoals(person), isSame)) fromAngles.Forget();
}
