// A scene of its own for tests, read from texts and files. What the user would be told is kept.
#pragma once

#include <string>

#include "tavex/base/alert_hook.h"
#include "tavex/fileformat/blocks.h"
#include "tavex/scene/anim_controller.h"
#include "tavex/scene/figure/figure.h"
#include "tavex/scene/globals.h"
#include "tavex/scene/services.h"
#include "tavex/scene/universe/universe.h"

class LoadedScene : private AlertHook {
  public:
    LoadedScene()
        : scene(nullptr, nullptr),
          kept(gCurrentScene, &scene),
          keptVersion(gSceneFileVersion, 2.0f),
          previousHook(SetAlertHook(this)) {}
    explicit LoadedScene(const std::string& text, uint32_t mode = 32) : LoadedScene() { status = Read(text, mode); }
    ~LoadedScene() { SetAlertHook(previousHook ? previousHook : &silent); }

    int Read(const std::string& text, uint32_t mode = 32) {
        SceneReader in(&scene);
        in.OpenText(text, "test");
        return Read(in, mode);
    }
    int ReadFile(const std::string& path, uint32_t mode = 32) {
        SceneReader in(&scene);
        return in.OpenSceneFile(path) ? Read(in, mode) : -1;
    }

    std::string Text(uint32_t mode = kNormalIO) {
        const Restoring flags(gSceneIOFlags, mode);
        SceneWriter out;
        scene.Write(out);
        return out.Text();
    }

    // Warnings and notes, each on a line.
    const std::string& Complaints() const { return complaints; }

    CUniverse scene;
    int status = 0;
    int answer = 0;  // to questions

  private:
    int Read(SceneReader& in, uint32_t mode) {
        const Restoring flags(gSceneIOFlags, mode);
        gFigureResFile = {};
        return scene.Read(in);
    }
    int32_t ShowAlert(AlertKind, int32_t alertId, int32_t, int32_t item) override {
        complaints += "alert " + std::to_string(alertId) + " " + std::to_string(item) + "\n";
        return answer;
    }
    int32_t ShowWarningText(const std::string& text) override {
        complaints += text + "\n";
        return 0;
    }

    struct Silent : AlertHook {
        int32_t ShowAlert(AlertKind, int32_t, int32_t, int32_t) override { return 0; }
        int32_t ShowWarningText(const std::string&) override { return 0; }
    };
    inline static Silent silent;

    Restoring<CUniverse*> kept;
    Restoring<float> keptVersion;
    AlertHook* previousHook;
    std::string complaints;
};

// Empty when both are the same; else the lines around the first difference.
inline std::string FirstDifference(const std::string& a, const std::string& b) {
    const size_t place = size_t(std::ranges::mismatch(a, b).in1 - a.begin());
    if (place == a.size() && place == b.size()) return "";
    const size_t start = place < 200 ? 0 : place - 200;
    return "--- " + a.substr(start, 400) + "\n--- " + b.substr(start, 400);
}
