// Posing: the argument is the number of figures in the scene, each with both hands held by IK.
#include <benchmark/benchmark.h>

#include "tavex/scene/testing/small_figure.h"

namespace {

struct Crowd : SmallFigure {
    explicit Crowd(int count) {
        while (scene.figures.GetCount() < count) AddFigure();
        scene.UpdateAll();
        for (figure* person : scene.figures) {
            for (const std::string side : {"l", "r"}) {
                inkyChain* arm = person->ChainAt(person->NewInkyChain());
                for (const char* part : {"Shldr", "ForeArm"})
                    person->AddToChain(arm, person->PartNamed(side + part), false);
                person->AddToChain(arm, person->PartNamed(side + "Hand"), true);
                arm->SetOn(true);
            }
            person->AttachInkyGoals(nullptr);
        }
        scene.UpdateAndSolve();
    }

    void Bow(figure* person) {
        actor* abdomen = person->PartNamed("abdomen");
        abdomen->FindChannelById(kRotateXId)->SetValue(bend = bend > 20 ? 0 : bend + 1);
        scene.UpdateActor(abdomen);
    }

    float bend = 0;
};

void EveryFigureMoves(benchmark::State& state) {
    Crowd crowd(int(state.range(0)));
    for (auto _ : state) {
        for (figure* person : crowd.scene.figures) crowd.Bow(person);
        crowd.scene.UpdateAndSolve();
    }
}
BENCHMARK(EveryFigureMoves)->Arg(1)->Arg(10)->Arg(40)->Unit(benchmark::kMicrosecond);

void OneFigureMoves(benchmark::State& state) {
    Crowd crowd(int(state.range(0)));
    for (auto _ : state) {
        crowd.Bow(crowd.body);
        crowd.scene.UpdateAndSolve();
    }
}
BENCHMARK(OneFigureMoves)->Arg(1)->Arg(10)->Arg(40)->Unit(benchmark::kMicrosecond);

}  // namespace
