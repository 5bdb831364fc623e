// What the walk generator knows while it keys a range of frames. Pairs are left, right.
#pragma once

#include "tavex/scene/anim_controller.h"
#include "tavex/scene/universe/universe.h"
#include "tavex/ui/walk/walk_generator.h"

struct CWalkGenerator::Run {
    CUniverse& scene;
    int32_t first = 0, last = 0;  // frames, in rising order
    CPathCurve path;              // in the direction of the walk
    std::array<actor*, 2> feet{};
    std::array<CChannel*, 6> placement{};  // of the body: rotations, translations; null where missing

    double duration = 1;  // of a cycle, in seconds
    double fit = 1;       // of the steps to the path
    Vector3d lookTarget;
    std::vector<CPathCurve::Sample> turns;

    double phase = 0;
    double distance = 0;  // along the path
    Vector3 angles;       // of the body
    bool turnsRight = false;
    std::array<double, 2> scale = {1, 1};  // of the steps
    std::array<double, 2> forward{};       // where the feet were in the frame before
    std::array<bool, 2> isPlanted = {true, false};

    void GoTo(int frame) const { scene.animController->SetCurrentFrame(float(frame), false, false); }
};
