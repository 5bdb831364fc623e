// What the user of the avatar editor waits for, in the whole program with a copy of the shipped data.
#include <benchmark/benchmark.h>

#include "kelidra/avatar/avatar_maker.h"
#include "kelidra/avatar/clothes/clothing_packages.h"
#include "kelidra/avatar/face/face_editor.h"
#include "kelidra/avatar/shape/presets.h"
#include "kelidra/shell/app/application.h"
#include "platform/clock.h"
#include "platform/testing/temporary_folder.h"
#include "platform/ui/window.h"

using namespace kelidra;

namespace {

void EnterProgramFolder() {
    static const host::TemporaryFolder folder;
    if (std::filesystem::is_empty(folder.Host())) {
        std::filesystem::copy(KELIDRA_FOLDER, folder.Host(), std::filesystem::copy_options::recursive);
        setenv("TAVEX_SETTINGS", folder.Host().c_str(), 1);
        setenv("SDL_AUDIODRIVER", "dummy", 1);
    }
    host::SetCurrentDirectoryA(folder.Windows().c_str());
}

// With the wardrobe open, as most of the time.
struct Editor : CEditorApp {
    explicit Editor(int width = 1280) {
        EnterProgramFolder();
        InitInstance();
        host::SizeScreen(width, width * 10 / 16);
        Press(host::VK_RETURN);
        Press(host::VK_NEXT);
    }
    ~Editor() override { ExitInstance(); }

    void Press(int key) {
        world.Gadgets().KeyDown(key, 1, 0);
        world.Gadgets().KeyUp(key, 1, 0);
        for (int frame = 0; frame < 60; ++frame) Frame();
    }
    void Frame() {
        OnIdle();
        host::Sleep(16);  // by the test clock; the host shows the frame
    }
    CAvatarMakerGadget& Maker() { return *world.Gadgets().Find<CAvatarMakerGadget>(CAvatarMakerGadget::kName); }
    std::string Data(const std::string& name) { return world.Scene()->dataFolder + name; }
};

void StartToIntro(benchmark::State& state) {
    EnterProgramFolder();
    for (auto _ : state) {
        CEditorApp editor;
        editor.InitInstance();
        editor.OnIdle();
        editor.ExitInstance();
    }
}

void AvatarTurns(benchmark::State& state) {
    Editor editor(static_cast<int>(state.range()));
    for (auto _ : state) {
        editor.Maker().model->Root().angles.y += 20;
        editor.Maker().model->Root().outOfDate = true;
        editor.Frame();
    }
}

void EverythingMoves(benchmark::State& state) {
    Editor editor(static_cast<int>(state.range()));
    for (float step = 1; auto _ : state) {
        editor.world.Scene()->cameras[0].position.x += step = -step;
        editor.world.View()->RenderFrame();
        host::Sleep(16);
    }
}

void EverythingIsSmoothed(benchmark::State& state) {
    Editor editor(static_cast<int>(state.range()));
    for (float step = 1; auto _ : state) {
        state.PauseTiming();
        editor.world.Scene()->cameras[0].position.x += step = -step;
        editor.world.View()->RenderFrame();
        host::Sleep(100);
        state.ResumeTiming();
        editor.world.View()->RenderFrame();
    }
}

void StillFrame(benchmark::State& state) {
    Editor editor;
    for (auto _ : state) editor.Frame();
}

void SliderStep(benchmark::State& state) {
    Editor editor;
    CMichuGadget& presets = *editor.Maker().michu;
    for (float step = 0.1f; auto _ : state) {
        presets.FirstSlot()->weight += step = -step;
        presets.RefreshWeights();
        editor.Maker().RefreshModel(false);
    }
}

void Load(benchmark::State& state, const char* one, const char* other) {
    Editor editor;
    for (auto _ : state) {
        editor.Maker().LoadByExtension(editor.Data(one));
        std::swap(one, other);
    }
}

void ApplyAPhoto(benchmark::State& state) {
    Editor editor;
    auto& face = *editor.world.Gadgets().Find<CFaceEditorGadget>(CFaceEditorGadget::kName);
    face.ImportPhoto(editor.Data("Woman\\wface1_6.tga"));
    for (auto _ : state) face.Apply();
}

void Write(benchmark::State& state, bool (FileMan::*write)(const std::string&), const char* name) {
    Editor editor;
    for (auto _ : state)
        if (!(*editor.Maker().fileMan.*write)(editor.Data(name))) state.SkipWithError("It could not be written.");
}

}  // namespace

BENCHMARK(StartToIntro)->Unit(benchmark::kMillisecond);
BENCHMARK(AvatarTurns)->Arg(1280)->Arg(1920)->Unit(benchmark::kMillisecond);
BENCHMARK(EverythingMoves)->Arg(1280)->Arg(1920)->Unit(benchmark::kMillisecond);
BENCHMARK(EverythingIsSmoothed)->Arg(1280)->Arg(1920)->Unit(benchmark::kMillisecond);
BENCHMARK(StillFrame)->Unit(benchmark::kMillisecond);
BENCHMARK(SliderStep)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(Load, Garment, "Woman\\jacket1.SAV", "Woman\\tee2.SAV")->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(Load, Body, "Man\\start.SAV", "Woman\\start.SAV")->Unit(benchmark::kMillisecond);
BENCHMARK(ApplyAPhoto)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(Write, Save, &FileMan::SaveWork, "Saves\\measured.SAV")->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(Write, Export, &FileMan::SaveAvatTex, "Avatars\\measured.wrl")->Unit(benchmark::kMillisecond);
