// For benchmarks of the scene that comes with the program.
#pragma once

#include <benchmark/benchmark.h>

#include "tavex/fileformat/testing/shipped_view.h"
#include "tavex/interchange/image_engine.h"

// The scene's folder has to be there: build the target dist first.
inline bool IsShippedSceneReady(benchmark::State& state) {
    static const bool started = (InitGraf(nullptr), InitFonts(), StartImageEngine(), ShippedFolder().directory != 0);
    if (!started) state.SkipWithError("build the target dist first");
    return started;
}
