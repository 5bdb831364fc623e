#include <cassert>

#include "macshim/session.h"
#include "macshim/toolbox.h"
#include "tavex/app/commands/plugin_commands.h"
#include "tavex/app/document/ui_anim_controller.h"
#include "tavex/app/output/document_rendering.h"
#include "tavex/app/shell/event_dispatcher.h"
#include "tavex/app/shell/picture_source.h"
#include "tavex/app/shell/scene_object_hook.h"
#include "tavex/app/shell/script_menu.h"
#include "tavex/app/shell/startup_screen.h"
#include "tavex/app/shell/tui_app.h"
#include "tavex/base/alert_hook.h"
#include "tavex/base/folder_scanning.h"
#include "tavex/base/offscreen_image.h"
#include "tavex/base/text_lines_and_paths.h"
#include "tavex/fileformat/display_names.h"
#include "tavex/fileformat/preferences.h"
#include "tavex/interchange/image_engine.h"
#include "tavex/render/image/image_renderer.h"
#include "tavex/scene/globals.h"
#include "tavex/scene/services.h"
#include "tavex/ui/animation/anim_palette.h"
#include "tavex/ui/animation/parameter_graph_window.h"
#include "tavex/ui/library/library_palette.h"
#include "tavex/ui/manager/manager.h"
#include "tavex/ui/modes/mode_palette.h"
#include "tavex/ui/support/centred_alerts.h"
#include "tavex/ui/support/view_dialog.h"

TUIApp* gTavex = nullptr;

namespace {

// Without a file of preferences the tools stand at the right edge of the screen, beside the document, and the library
// beside them.
void LoadPreferences() {
    constexpr int kPaletteWidth = 188, kLibraryWidth = 216, kGap = 4, kTitle = 20;
    const Rect screen = (*GetGrayRgn())->rgnBBox;
    gPreferences.modePaletteLoc = {int16_t(std::max<int>(screen.top, GetMBarHeight()) + kTitle),
                                   int16_t(screen.right - kPaletteWidth - kGap)};
    gPreferences.libraryPaletteLoc = {gPreferences.modePaletteLoc.v,
                                      int16_t(gPreferences.modePaletteLoc.h - kGap - kLibraryWidth)};
    gPreferences.boundingBoxes = false;  // whole meshes are fast enough to be dragged
    // The time line stands at the lower edge and leaves the pop-ups of the document free.
    constexpr int16_t kTimeLineHeight = 252, kTimeLineWidth = 740, kPopups = 36;
    gPreferences.animPaletteSize = {kTimeLineHeight, kTimeLineWidth};
    gPreferences.animPaletteLoc = {int16_t(screen.bottom - kPopups - kTimeLineHeight), kGap};
    gPreferences.hierEditorLoc = GetPalettePosition(0);
    gPreferences.statusBarLoc = gPreferences.jointTweakLoc = gPreferences.groupPaletteLoc = GetPalettePosition(2);
    gPreferences.graphPaletteLoc = FirstGraphPlace();
    const Point tools = gPreferences.modePaletteLoc, library = gPreferences.libraryPaletteLoc;
    ReadPreferences(gPreferences);
    // Side by side as they stood by themselves, or where places outside of the desktop go: nobody has put them there,
    // and on a screen of another size they would cover the picture.
    const Point broughtBack = {35, std::min(int16_t(screen.right - 10), int16_t(468))};
    Point &toolsNow = gPreferences.modePaletteLoc, &libraryNow = gPreferences.libraryPaletteLoc;
    const bool areUnmoved =
        toolsNow.v == tools.v && libraryNow.v == library.v && toolsNow.h - libraryNow.h == tools.h - library.h;
    const bool areBroughtBack = toolsNow.v == broughtBack.v || toolsNow.h == broughtBack.h;
    if (!gPreferences.uiPrevious || areUnmoved || areBroughtBack) toolsNow = tools, libraryNow = library;
    gShowLights = gPreferences.showLights;
}

void ShowStartupStep(CInterfaceManager::StartupStep step) {
    if (gInterfaceManager) gInterfaceManager->ShowStartupScreen(step);
}

// The classic palettes have no layouts.
void ConnectWindowLayouts() {
    gServices.saveWindowLayout = [](const std::string& path) {
        if (gInterfaceManager && !gInterfaceManager->SaveLayoutToFile(path)) ShowNotWritten(path);
    };
    gServices.readWindowLayout = [](const std::string& path) {
        if (!gInterfaceManager || !gInterfaceManager->LoadLayoutFromFile(path)) SysBeep(1);
    };
}

}  // namespace

TUIApp::TUIApp() {
    gTavex = this;
}

TUIApp::~TUIApp() {
    gTavex = nullptr;
}

void TUIApp::Init() {
    constexpr Size kReserve = 300000, kMoreForRainyDays = 70000, kMoreForCredit = 40000;
    constexpr int16_t kExtraMasters = 14;
    MSH_SetFlags(0, 0, 0x1000, 0x1000);
    CApplication::Init(kExtraMasters, kReserve + kMoreForRainyDays, kReserve + kMoreForCredit);
    ConnectEngineAlerts();
    gIsViewBeingDrawn = [] { return gTavex && gTavex->viewBuffer && gTavex->viewBuffer->IsDrawing(); };
    CFolderContext();  // finds the program's folder
    LoadDisplayNames();
    LoadPreferences();
    ConnectPictureSource();
    if (gPreferences.useVelmUI) interfaceManager = std::make_unique<CInterfaceManager>();
    ShowStartupStep(CInterfaceManager::StartupStep::Begun);
    if (!interfaceManager) ShowStartupScreen();

    InstallObjectHook();
    InstallAnimController();
    StartImageEngine();
    gSceneRenderer = new CSceneRenderer;
    ConnectRendering();
    ConnectWindowLayouts();
    ConnectPlugIns();
    EndStartupScreen(true);
    ShowStartupStep(CInterfaceManager::StartupStep::PlugInsLoaded);
    RegisterDialogClasses();
    gModes = new CModes;
    gModes->Init(this);
    gLibraries = new CLibraries;
    gLibraries->Init(this);
    (new CAnimPalette)->Init(this);
    ShowStartupStep(CInterfaceManager::StartupStep::PalettesMade);
    UseOffscreenView();
    assert(gServices.IsComplete());
}

// The composited interface shows a picture of its own; the waiting is the same.
void TUIApp::ShowStartupScreen() {
    startupScreen = std::make_unique<CStartupScreen>();
    interfaceManager ? ShowStartupStep(CInterfaceManager::StartupStep::AboutOn) : startupScreen->Init();
}

void TUIApp::ShowStartupText(const std::string& text, const std::string& below) {
    if (startupScreen) return startupScreen->ShowText(text, below);
    ShowStatusText(1, text);
    ShowStatusText(0, below);
}

void TUIApp::EndStartupScreen(bool timed) {
    if (!startupScreen) return;
    startupScreen->ShowText({}, {});
    startupScreen->Wait(timed);
    ShowStartupStep(CInterfaceManager::StartupStep::AboutOff);
    startupScreen.reset();
    FlushEvents(mDownMask | mUpMask | keyDownMask | keyUpMask | autoKeyMask, 0);
}

void TUIApp::MakeSwitchboard() {
    switchboard = std::make_unique<CEventDispatcher>();
}

void TUIApp::MakeDesktop() {
    desktop = std::make_unique<TUIDesktop>();
}

void TUIApp::SetUpFileParameters() {
    fileTypes = {'TV3F', 'tvr2', '.tav'};
}

void TUIApp::SetUpMenus() {
    CApplication::SetUpMenus();
    BuildScriptMenu();
}
