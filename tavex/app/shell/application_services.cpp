#include "tavex/app/document/tui_doc.h"
#include "tavex/app/shell/tui_app.h"
#include "tavex/base/arrays.h"
#include "tavex/base/offscreen_image.h"
#include "tavex/interchange/image_engine.h"
#include "tavex/render/image/image_renderer.h"
#include "tavex/scene/channels/channel_kinds.h"
#include "tavex/ui/animation/anim_palette.h"
#include "tavex/ui/editors/group_editor.h"
#include "tavex/ui/editors/joint_editor.h"
#include "tavex/ui/library/library_palette.h"
#include "tavex/ui/manager/manager.h"
#include "tavex/ui/modes/mode_palette.h"
#include "tavex/ui/walk/walk_designer_window.h"

int TUIAppListener::Notify(CUniverse* scene, int code) {
    if (code == cmdActorsChanged && gTavex && gTavex->document == scene) gTavex->document->RebuildActorMenu();
    return CSceneListener::Notify(scene, code);
}

int TUIAppListener::OnObject(CSceneElement* object, int a, int b) {
    if (a == kLightColourChanged && gModes) gModes->RefreshLightColors();
    return CSceneListener::OnObject(object, a, b);
}

int32_t TUIApp::CleanUp() {
    interfaceManager.reset();  // first: it asks the palettes where they are
    delete std::exchange(gJointEditor, nullptr);
    delete std::exchange(gLibraries, nullptr);
    delete std::exchange(gGroupEditor, nullptr);
    delete std::exchange(gWalkDesignWindow, nullptr);
    delete std::exchange(gModes, nullptr);
    delete gAnimPalette;
    delete std::exchange(gSceneRenderer, nullptr);
    viewBuffer.reset();
    ShutDownImageEngine();
    FreeMemoryReserve();
    return 0;
}

void TUIApp::Resume() {
    CApplication::Resume();
    if (document) SetCurrentDocument(document);
}

bool TUIApp::MemoryShortage(Size) {
    FreeMemoryReserve();
    return true;
}

// Each window that closes takes itself off the lists; one that stays ends the quitting.
bool TUIApp::CloseAllWindows() {
    while (CWindow* front = gDesktop->FrontRegularWindow()) {
        CDirector* director = front->Director();
        if (!director || !director->Close(true)) return false;
    }
    while (!renderWindows.empty()) {
        if (!renderWindows.front()->Close(true)) return false;
    }
    return true;
}

void TUIApp::AddRenderWindow(CDirector* window) {
    if (window) renderWindows.push_back(window);
}

void TUIApp::RemoveRenderWindow(CDirector* window) {
    std::erase(renderWindows, window);
}
