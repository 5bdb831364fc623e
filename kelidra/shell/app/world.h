// The running program: owns log, gadgets, scene and view, reads the scene file and steps the frames.
#pragma once

#include <memory>
#include <string>

#include "kelidra/engine/scene/scene.h"
#include "kelidra/engine/scene/view3d.h"
#include "platform/basics.h"

namespace kelidra {

class CAvatarMakerGadget;
class CDPFile;
class CErrorLog;
class CGadgetManager;
class StartScreen;

class CWorld {
  public:
    bool askForDevice = false;
    bool fullScreen = false;

    CWorld();
    ~CWorld();
    static CWorld* Current();  // the one that lives; null in a test that has made none

    CErrorLog& Log() { return *log; }
    CGadgetManager& Gadgets() { return *gadgets; }
    CGadgetManager* CurrentGadgets() { return currentGadgets; }  // null until a scene file has been read
    CScene* Scene() { return scene.get(); }
    CView3D* View() { return view.get(); }
    host::HWND MainWindow() const { return mainWindow; }

    bool Start(const std::string& sceneFile);
    bool LoadGadgets(const std::string& sceneFile);
    bool LoadScene(const std::string& sceneFile, CScene* into, CDPFile& file);
    void AnimateStartScreen();

    void Step();
    bool Pause();
    bool Resume();
    bool IsPaused() const { return paused; }
    void RenderTwice(bool force);  // unforced: only while paused in a window

    // Round a long operation: the pointer looks busy. They do not nest.
    int BeginWait(bool force = true);
    void EndWait();

    bool SaveAvatar(const std::string& path);
    bool LoadAvatar(const std::string& path);
    bool MergeAvatar(const std::string& path);

    void AskToQuit();  // at once while there is nothing to lose, or nobody to ask
    void Quit();
    void Teardown();

  private:
    void CreateGadgets(CDPFile& file);
    void LoadDefaultAvatars(CDPFile& file);
    bool ReadAvatar(const std::string& path, void (CAvatarMakerGadget::*takeSections)(CDPFile&));

    std::unique_ptr<CErrorLog> log;
    std::unique_ptr<CView3D> view;
    std::unique_ptr<CScene> scene;
    std::unique_ptr<CGadgetManager> gadgets;
    std::unique_ptr<StartScreen> startScreen;
    CGadgetManager* currentGadgets = nullptr;
    host::HWND mainWindow = nullptr;
    bool started = false, paused = false, quitting = false;
    int waitCount = 0;
    std::string endScreen;
};

// BeginWait and EndWait for a scope, where there is a world. Only the outermost counts: another would draw an avatar
// that is half dressed.
class WorldWait {
  public:
    WorldWait();
    WorldWait(const WorldWait&) = delete;
    ~WorldWait();
};

}  // namespace kelidra
