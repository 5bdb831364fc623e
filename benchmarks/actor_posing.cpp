// What a drag of a body part costs before anything is drawn: the standard figure is posed, updated, and its meshes are
// deformed, placed and given normals.
#include <benchmark/benchmark.h>

#include "tavex/render/context/render_context.h"
#include "tavex/scene/actor/actor.h"
#include "tavex/scene/deform/testing/standard_figure.h"

namespace {

void PosePart(benchmark::State& state, const char* name) {
    StandardFigure test;
    TVLRenderContext context;  // of a view: meshes are made ready for it
    const Restoring view(gCurrentRenderContext, &context);
    test.scene.displayStyle = kShaded;
    for (actor* part : test.scene.currentFigure->actors) part->WeldTo(part->parent);
    CChannel* turn = test.Part(name)->FindChannelById(kRotateXId);
    const auto update = [&] {
        test.Part(name)->RefreshAfterPose();
        for (actor* part : test.scene.currentFigure->actors) {
            if (!part->changedForDisplay) continue;
            part->UpdateDisplayGeometry({});
            part->SetChangedForDisplay(false);
        }
    };
    update();
    int vertices = 0;
    for (const actor* part : test.scene.currentFigure->actors)
        vertices += part->geometry ? part->geometry->numbVerts : 0;
    state.counters["vertices"] = vertices;
    float angle = 0;
    for (auto _ : state) {
        turn->SetValue(angle = angle < 40 ? angle + 1 : 0);
        update();
    }
}
BENCHMARK_CAPTURE(PosePart, hip, "hip")->Unit(benchmark::kMicrosecond);
BENCHMARK_CAPTURE(PosePart, forearm, "lForeArm")->Unit(benchmark::kMicrosecond);
BENCHMARK_CAPTURE(PosePart, hand, "lHand")->Unit(benchmark::kMicrosecond);

}  // namespace
