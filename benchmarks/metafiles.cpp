// The standard figure on its way out as a 3D metafile and back, by the program's own suites. The argument is the number
// of copies of it: the time has to grow with the faces and no faster.
#include "benchmarks/shipped_scene.h"
#include "platform/testing/temporary_folder.h"
#include "plugins/fmt3dmf/export_3dmf.h"
#include "plugins/fmt3dmf/import_3dmf.h"
#include "plugins/kit/plugin_entry.h"
#include "plugins/kit/suite_acquisition.h"
#include "tavex/interchange/host_suites.h"
#include "tavex/interchange/suite3d_import.h"

namespace {

// The scene with copies of the figure as props beside it, and all of that in a file.
struct Exchange {
    Exchange(MF3DForm form, int64_t copies) {
        gGlobals = &globals;
        AcquireSuites(&kBasicSuite);
        view.Open();
        gImportOptions.weldVertices = true;
        Export(form);
        for (int64_t i = 1; i < copies; ++i) Import3dmf(path);
        gImportOptions = {};
        isReady = Export(form) == 0;
    }
    ~Exchange() {
        MF3DFlushBlockCache();
        ReleaseSuites(&kBasicSuite);
    }
    int32_t Export(MF3DForm form) {
        const auto actors = view.scene.CollectAllActors();
        for (actor* part : *actors) part->SetFlag(kActorMarked, true);
        return Export3dmf(path, form);
    }

    ShippedView view{1024, 768};
    const Restoring<CUniverse*> current{gCurrentScene, &view.scene};
    PlugInGlobals globals;
    const host::TemporaryFolder folder;
    const std::string path = folder.Windows("figure.3mf");
    bool isReady = false;
};

void Measure(benchmark::State& state, MF3DForm form, bool isImport) {
    if (!IsShippedSceneReady(state)) return;
    Exchange exchange(form, state.range());
    for (auto _ : state)
        if (!exchange.isReady || (isImport ? Import3dmf(exchange.path) : exchange.Export(form)))
            state.SkipWithError("it has failed");
    state.counters["MB"] = double(exchange.folder.Read("figure.3mf").size()) / 1e6;
}

void ExportMetafile(benchmark::State& state, MF3DForm form) {
    Measure(state, form, false);
}
void ImportMetafile(benchmark::State& state, MF3DForm form) {
    Measure(state, form, true);
}
BENCHMARK_CAPTURE(ExportMetafile, binary, MF3DForm::Binary)->Arg(1)->Arg(10)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(ExportMetafile, text, MF3DForm::Text)->Arg(1)->Arg(10)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(ImportMetafile, binary, MF3DForm::Binary)->Arg(1)->Arg(10)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(ImportMetafile, text, MF3DForm::Text)->Arg(1)->Arg(10)->Unit(benchmark::kMillisecond);

}  // namespace
