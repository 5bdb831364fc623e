// Opening and saving. The large scene has 30 MB: a head with a hundred thousand vertices and ten morph targets.
#include <benchmark/benchmark.h>

#include "tavex/fileformat/blocks.h"
#include "tavex/scene/deform/morph_target.h"
#include "tavex/scene/testing/small_figure.h"

namespace {

std::string TextOf(CUniverse& scene) {
    SceneWriter out;
    scene.Write(out);
    return out.Text();
}

std::string LargeScene() {
    SmallFigure small;
    actor* head = small.NewActor("bust", small.root, kPropType);
    head->SetGeometry(NewTube({0, 0, 0}, {0, 1, 0}, 0.5f, 500, 130));
    head->SetGeometrySource(kGeomCustom);
    GeomMeshPtr shape(CopyGeomMesh(head->geometry));
    for (int i = 0; i < shape->numbVerts; ++i)
        shape->verts[i] += Vector3{0.01f, 0.0001f * float(i % 97), 0.3f / float(i + 1)};
    for (int i = 0; i < 10; ++i) head->AddMorphTarget(shape.get(), ("shape " + std::to_string(i)).c_str());
    return TextOf(small.scene);
}

std::string Posed() {
    SmallFigure small;
    return TextOf(small.scene);
}

void Open(benchmark::State& state, const std::string& text) {
    for (auto _ : state) {
        CUniverse scene(nullptr, nullptr);
        const Restoring kept(gCurrentScene, &scene);
        const Restoring mode(gSceneIOFlags, uint32_t(32));
        SceneReader in(&scene);
        in.OpenText(text, "benchmark");
        scene.Read(in);
    }
    state.SetBytesProcessed(int64_t(state.iterations() * text.size()));
}

void Save(benchmark::State& state, const std::string& text) {
    CUniverse scene(nullptr, nullptr);
    const Restoring kept(gCurrentScene, &scene);
    const Restoring mode(gSceneIOFlags, uint32_t(32));
    SceneReader in(&scene);
    in.OpenText(text, "benchmark");
    scene.Read(in);
    for (auto _ : state) benchmark::DoNotOptimize(TextOf(scene));
    state.SetBytesProcessed(int64_t(state.iterations() * text.size()));
}

void OpenFigure(benchmark::State& state) {
    Open(state, Posed());
}
void OpenLargeScene(benchmark::State& state) {
    Open(state, LargeScene());
}
void SaveLargeScene(benchmark::State& state) {
    Save(state, LargeScene());
}
BENCHMARK(OpenFigure)->Unit(benchmark::kMillisecond);
BENCHMARK(OpenLargeScene)->Unit(benchmark::kMillisecond);
BENCHMARK(SaveLargeScene)->Unit(benchmark::kMillisecond);

}  // namespace
