#include "kelidra/shell/app/world.h"

#include "kelidra/avatar/avatar_maker.h"
#include "kelidra/avatar/clothes/patch_banks.h"
#include "kelidra/engine/device/device_settings.h"
#include "kelidra/engine/device/error_dialogs.h"
#include "kelidra/engine/files/message_boxes.h"
#include "kelidra/engine/files/sectioned_file.h"
#include "kelidra/engine/images/planar_image.h"
#include "kelidra/outside/framework/framework.h"
#include "kelidra/shell/app/start_screen.h"
#include "kelidra/shell/explorer/explorer_gadget.h"
#include "kelidra/shell/explorer/intro_gadget.h"
#include "kelidra/shell/explorer/scene_objects_loader.h"
#include "kelidra/shell/gadgets/camera_gadget.h"
#include "kelidra/shell/gadgets/pointer_gadget.h"
#include "kelidra/shell/gadgets/screenshots.h"
#include "platform/files.h"
#include "platform/locale.h"

namespace kelidra {
namespace {

CWorld* currentWorld = nullptr;
int openWaits = 0;

void ShowSystemCursor(bool show) {
    while ((host::ShowCursor(show) >= 0) != show) {
    }
}

CPointerGadget* PointerOf(CGadgetManager* gadgets) {
    return gadgets ? gadgets->Find<CPointerGadget>() : nullptr;
}

CAvatarMakerGadget* AvatarMakerOrWarning(CGadgetManager& gadgets) {
    auto* maker = gadgets.Find<CAvatarMakerGadget>();
    if (!maker) ShowWarning({"MiBu is not there"});
    return maker;
}

bool ReadSceneFile(const std::string& path, CDPFile& file) {
    CDeviceSettings settings;
    settings.Read();
    if (!file.Read(path) && !file.Read(settings.InstalledSceneFile())) return false;
    file.SetMode(CDPFile::Mode::Read);
    return true;
}

void ReadFolders(CDPFile& file, const std::string& sceneFile, CScene& scene) {
    if (!file.FindSection("Path")) {
        scene.dataFolder = GetFileFolder(sceneFile);
    } else if (host::EqualIgnoringCase(file.ReadString(), "Data")) {
        scene.dataFolder = file.ReadString() + "\\";
    }
    for (file.FindSection("Directory"); !file.EndOfSection(); file.NextLine()) {
        const std::string name = file.ReadString();
        if (!name.empty() && name.find("..") == std::string::npos)
            host::CreateDirectoryA((scene.dataFolder + name).c_str(), nullptr);
    }
}

}  // namespace

CWorld::CWorld() : log(std::make_unique<CErrorLog>()), gadgets(std::make_unique<CGadgetManager>()) {
    currentWorld = this;
}

CWorld::~CWorld() {
    Teardown();
    if (currentWorld == this) currentWorld = nullptr;
}

CWorld* CWorld::Current() {
    return currentWorld;
}

bool CWorld::Start(const std::string& sceneFile) {
    if (started) return true;
    mainWindow = GetMainWindow();
    CDeviceSettings settings;
    settings.Read();
    settings.CapturePlacement(mainWindow);
    host::ShowWindow(mainWindow, host::SW_SHOWMAXIMIZED);  // now: the device may have to ask or to complain
    host::UpdateWindow(mainWindow);
    view = std::make_unique<CView3D>();
    if (!view->OpenDevice(mainWindow, &settings, askForDevice, fullScreen, sceneFile)) {
        view.reset();
        ShowDeviceError(sceneFile);
        return false;
    }

    InitAngleTables();
    InitImageLibrary();
    scene = std::make_unique<CScene>();
    view->SetScene(scene.get());
    view->SetCamera(&scene->cameras[0]);
    scene->view = view.get();
    return started = true;
}

bool CWorld::LoadGadgets(const std::string& sceneFile) {
    if (!view->windowed) ShowSystemCursor(false);
    CDPFile file(log.get());
    const bool loaded = LoadScene(sceneFile, scene.get(), file);
    if (loaded) CreateGadgets(file);
    startScreen.reset();

    if (view->ShowsDrawnPointer()) {
        scene->ShowCursorObject();
    } else {
        ShowSystemCursor(true);
    }
    if (!loaded) {
        ShowWarning({sceneFile, "PARSER OPEN FAILED"});
    } else if (!gadgets->FindGadget(CExplorerGadget::kName)) {
        ShowWarning({sceneFile, "The interface that it describes cannot be built."});
    }
    return loaded;
}

bool CWorld::LoadScene(const std::string& sceneFile, CScene* into, CDPFile& file) {
    if (!into || !ReadSceneFile(sceneFile, file)) return false;
    currentGadgets = nullptr;
    gadgets->DeleteAll();
    into->Clear();
    into->errorCount = 0;
    gMaterialTable.Clear();

    ReadFolders(file, sceneFile, *into);
    startScreen.reset();
    if (file.FindSection("StartScreen")) startScreen = std::make_unique<StartScreen>(*view, file, into->dataFolder);
    endScreen = file.FindSection("EndScreen") ? file.ReadString() : "";
    AnimateStartScreen();

    gMaterialTable.textureFolder = into->dataFolder;
    if (file.FindSection("Sky")) into->SetSky(file.ReadString());
    AnimateStartScreen();
    if (file.FindSection("Surround") && host::EqualIgnoringCase(file.ReadString(), "cube")) {
        const std::string model = file.ReadString();
        into->SetSurround(model + ".3ds", file.ReadFloat());
    }
    AnimateStartScreen();
    LoadWorldObjects(file, *into);
    return true;
}

void CWorld::CreateGadgets(CDPFile& file) {
    currentGadgets = gadgets.get();
    const auto step = [this](auto* made) {
        AnimateStartScreen();
        return made;
    };
    step(CreateScreenshotGadget(*gadgets, *scene));
    step(CreateCameraGadget(*gadgets, scene.get(), &file));
    if (CPointerGadget* pointer = step(CreatePointerGadget(*gadgets, scene.get(), &file))) {
        pointer->Activate();
        pointer->ResetButtons();
        pointer->ClipToWindow();
    }
    CExplorerGadget* explorer = step(CreateExplorerGadget(*gadgets, *scene, file));
    CIntroGadget* intro = step(CreateIntroGadget(*gadgets, *scene, file));
    step(CreateBankPicker(*gadgets, *scene, file));
    if (step(CreateAvatarMaker(*gadgets, *scene, file))) LoadDefaultAvatars(file);
    if (explorer) step(explorer)->Start(scene->dataFolder + "Collections");
    if (intro) step(intro)->Start();
}

void CWorld::LoadDefaultAvatars(CDPFile& file) {
    for (file.FindSection("Default"); !file.EndOfSection(); file.NextLine()) {
        const std::string name = file.ReadString();
        if (host::EqualIgnoringCase(GetFileExtension(name), "mib")) LoadAvatar(scene->dataFolder + name);
    }
}

void CWorld::AnimateStartScreen() {
    if (startScreen) startScreen->Animate();
}

void CWorld::Step() {
    if (paused || !view || !view->hasDevice) return;
    scene->StampTime();
    scene->AnimStep();
    if (currentGadgets) currentGadgets->Frame(scene->clock);
    if (view->ready) view->RenderFrame();
}

bool CWorld::Pause() {
    if (quitting || paused) return false;
    paused = true;
    if (view && !view->windowed) view->SetAside();
    if (CPointerGadget* pointer = PointerOf(currentGadgets)) pointer->ReleaseClip();
    return true;
}

bool CWorld::Resume() {
    if (!paused) return false;
    paused = false;
    if (view && !view->windowed) view->Restore();
    if (CPointerGadget* pointer = PointerOf(currentGadgets)) {
        pointer->ClipToWindow();
        pointer->ResetButtons();
        pointer->UseDefaultLook();
    }
    return true;
}

void CWorld::RenderTwice(bool force) {
    if (!view || !view->ready || startScreen || !(force || (paused && view->windowed))) return;
    view->RenderFrame();
    view->RenderFrame();
    ShowWhatIsDrawn();
}

int CWorld::BeginWait(bool force) {
    if (waitCount != 0) return waitCount;
    if (currentGadgets) {
        if (CPointerGadget* pointer = PointerOf(currentGadgets)) pointer->UseBusyLook();
        RenderTwice(force);
    }
    return waitCount = 1;
}

void CWorld::EndWait() {
    if (!currentGadgets || waitCount == 0 || --waitCount > 0) return;
    if (CPointerGadget* pointer = PointerOf(currentGadgets)) pointer->UseDefaultLook();
}

bool CWorld::SaveAvatar(const std::string& path) {
    CDPFile file(log.get());
    if (file.Create(path, "VARNEL", "1.0a", "Varnel")) {
        file.SetMode(CDPFile::Mode::Write);
        CAvatarMakerGadget* maker = AvatarMakerOrWarning(*gadgets);
        if (!maker) return false;
        if (maker->SaveSections(file) && file.Write()) return true;
    }
    ShowWarning({path, "PARSER CREATE FAILED"});
    return false;
}

bool CWorld::LoadAvatar(const std::string& path) {
    return ReadAvatar(path, &CAvatarMakerGadget::LoadSections);
}

bool CWorld::MergeAvatar(const std::string& path) {
    return ReadAvatar(path, &CAvatarMakerGadget::MergeSections);
}

bool CWorld::ReadAvatar(const std::string& path, void (CAvatarMakerGadget::*takeSections)(CDPFile&)) {
    CDPFile file(log.get());
    if (!file.Read(path)) {
        ShowWarning({path, "PARSER OPEN FAILED"});
        return false;
    }
    file.SetMode(CDPFile::Mode::Read);
    if (CAvatarMakerGadget* maker = AvatarMakerOrWarning(*gadgets)) (maker->*takeSections)(file);
    return true;
}

void CWorld::AskToQuit() {
    CGadget *explorer = gadgets->FindGadget(CExplorerGadget::kName), *intro = gadgets->FindGadget(CIntroGadget::kName);
    if (!explorer || !PointerOf(currentGadgets) || (intro && intro->IsActive())) return Quit();
    Resume();
    gadgets->Send(explorer, kEventQuitRequest, nullptr, nullptr, true);
}

void CWorld::Quit() {
    quitting = true;
    host::PostQuitMessage(0);
}

void CWorld::Teardown() {
    if (!started) return;
    view->Restore();
    if (!view->windowed) ShowSystemCursor(false);
    if (!endScreen.empty()) view->ShowPicture(scene->dataFolder + endScreen);
    const uint32_t shownAt = host::GetTickCount();

    CDeviceSettings settings;
    settings.Read();
    view->CopyToSettings(settings);
    settings.Write();  // if it fails, the device is chosen anew

    currentGadgets = nullptr;
    startScreen.reset();
    gadgets->DeleteAll();
    scene.reset();
    FreeAngleTables();
    ShutdownImageLibrary();
    started = false;

    if (!endScreen.empty()) WaitOutEndScreen(shownAt);
    view.reset();
    ShowSystemCursor(true);
}

WorldWait::WorldWait() {
    if (openWaits++ == 0 && currentWorld) currentWorld->BeginWait();
}

WorldWait::~WorldWait() {
    if (--openWaits == 0 && currentWorld) currentWorld->EndWait();
}

}  // namespace kelidra
