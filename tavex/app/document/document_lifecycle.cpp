#include "classlib/application.h"
#include "classlib/files.h"
#include "macshim/quickdraw/quickdraw.h"
#include "macshim/toolboxui/toolboxui.h"
#include "tavex/app/document/tui_doc.h"
#include "tavex/app/document/unknown_change.h"
#include "tavex/app/shell/event_pump.h"
#include "tavex/app/shell/tui_app.h"
#include "tavex/app/view/background_footage.h"
#include "tavex/base/resource_ids.h"
#include "tavex/base/text_lines_and_paths.h"
#include "tavex/fileformat/preferences.h"
#include "tavex/interchange/suite3d_import.h"
#include "tavex/render/image/image_renderer.h"
#include "tavex/scene/anim_controller.h"
#include "tavex/scene/geometry/image_maps.h"
#include "tavex/scene/globals.h"
#include "tavex/scene/props/camera.h"
#include "tavex/scene/universe/scene_state.h"
#include "tavex/ui/editors/hierarchy_window.h"
#include "tavex/ui/manager/manager.h"
#include "tavex/ui/support/centred_alerts.h"
#include "tavex/ui/support/command_numbers.h"
#include "tavex/ui/support/pascal_strings.h"

CTask* gPendingUndoTask = nullptr;
bool gRedrawPending = false;
bool gLightRedrawPending = false;

static constexpr int16_t kSaveAlert = 10;

TUIDoc::TUIDoc(CGWorldBuffer* viewBuffer) : TUIDocListener(this), CUniverse(viewBuffer, this) {
    next = &gTavex->listener;
}

TUIDoc::~TUIDoc() {
    ForgetUndo();                                    // it may hold objects of the scene
    delete std::exchange(hierarchyWindow, nullptr);  // before the scene that it shows
    StopListening();
    if (gInterfaceManager) gInterfaceManager->DropWindowList();
    if (Window()) Window()->Hide();
    if (gSceneRenderer && gSceneRenderer->scene == this) gSceneRenderer->scene = nullptr;
    if (gTavex && gTavex->document == this) gTavex->SetCurrentDocument(nullptr);
    ResetImportCounter();
}

void TUIDoc::Init(CDirectorOwner* chief, bool canPrint) {
    CDocument::Init(chief, canPrint);
    if (gInterfaceManager) gInterfaceManager->ShowStartupScreen(CInterfaceManager::StartupStep::Done);
    BuildWindow();
}

void TUIDoc::Activate() {
    CDocument::Activate();
    if (gTavex->document != this) gTavex->SetCurrentDocument(this);
}

// The task may be one that a drag has made on its own: it is the one that Undo offers.
void TUIDoc::NotifyTask(CTask* task) {
    gPendingUndoTask = task;
    gHasUnknownChange = false;
    CDocument::NotifyTask(task);
}

bool TUIDoc::ChildWindowClosing(CWindow* closing) {
    if (!hierarchyWindow || closing != hierarchyWindow->Window()) return false;
    HierarchyWindowClosed();
    if (firstReceiver) firstReceiver->BecomeGopher(true);
    return true;
}

void TUIDoc::HierarchyWindowClosed() {
    RememberHierarchyPlace();
    delete std::exchange(hierarchyWindow, nullptr);
}

void TUIDoc::RememberHierarchyPlace() const {
    if (!hierarchyWindow) return;
    const Rect place = hierarchyWindow->Window()->GetBounds();
    gPreferences.hierEditorLoc = {place.top, place.left};
    gPreferences.hierEditorSize = {int16_t(place.bottom - place.top), int16_t(place.right - place.left)};
}

void TUIDoc::RestoreSceneGlobals() {
    gCurrentAnimController = animController.get();
}

std::string TUIDoc::FileName() const {
    constexpr int16_t kUntitled = 2;
    return file ? std::string(reinterpret_cast<const char*>(file->Name() + 1), file->Name()[0])
                : SetPathExtension(GetIndexedString(kTitleTexts, kUntitled), "tv3");
}

void TUIDoc::UpdateWindowTitle() {
    if (!Window()) return;
    std::string title = SetPathExtension(FileName(), "tv3");
    // The movie is called like the scene until the user gives it a name of its own.
    std::string& movie = animController->movie.movieName;
    if (movie.empty() || StrEqualNoCase(SetPathExtension(movie, "tv3"), movie)) movie = title;
    if (currentCamera) title += "  [" + currentCamera->displayName + "]";
    Window()->SetTitle(ToolboxText(title));
}

bool TUIDoc::AskSaveChanges() {
    if (!dirty) return true;
    if (Window()) Window()->Select();
    gApplication->CheckReserve();
    const SaveAnswer answer = AskToSave(kSaveAlert, FileName());
    return answer == SaveAnswer::Save ? Save() : answer == SaveAnswer::DontSave;
}

bool TUIDoc::Close(bool quitting) {
    if (animController->IsPlaying() || gPumping > 0) return false;
    if (!skipSavePrompt && !AskSaveChanges()) return false;
    gTavex->closedScene = file ? PathOfSpec(file->Spec()) : "";

    gImageMaps.ReleaseImages();
    ReleaseFootage();
    gTavex->RememberPalettePlaces();
    gTavex->DoCommand(cmdHidePalettes);
    gGopher = gApplication;
    gTavex->SetCurrentDocument(nullptr);
    gPendingUndoTask = nullptr;
    gRedrawPending = gLightRedrawPending = false;
    return CDocument::Close(quitting);
}
