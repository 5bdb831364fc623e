#include "tavex/app/document/tui_doc.h"
#include "tavex/app/document/unknown_change.h"
#include "tavex/app/shell/tui_app.h"
#include "tavex/app/view/main_view_pane.h"
#include "tavex/base/vectors_and_matrices.h"
#include "tavex/render/image/image_renderer.h"
#include "tavex/scene/actor/actor.h"
#include "tavex/scene/anim_controller.h"
#include "tavex/scene/channels/channel.h"
#include "tavex/scene/globals.h"
#include "tavex/scene/props/camera.h"
#include "tavex/scene/props/light.h"
#include "tavex/scene/props/sphere_handles.h"
#include "tavex/ui/animation/anim_palette.h"
#include "tavex/ui/dialogs/export_dialogs.h"
#include "tavex/ui/editors/hierarchy_window.h"
#include "tavex/ui/editors/joint_editor.h"
#include "tavex/ui/library/library_palette.h"
#include "tavex/ui/manager/manager.h"
#include "tavex/ui/modes/mode_palette.h"
#include "tavex/ui/panes/actor_popups.h"
#include "tavex/ui/panes/document_window.h"
#include "tavex/ui/support/command_numbers.h"

void TUIDoc::AddActorFirst(actor* object, bool listInMenu, bool toCurrentFigure) {
    CUniverse::AddActorFirst(object, listInMenu, toCurrentFigure);
    if (listInMenu) AddActorMenuEntry(object->displayName, object);
}

void TUIDoc::AddActor(actor* object, bool listInMenu, bool toCurrentFigure) {
    CUniverse::AddActor(object, listInMenu, toCurrentFigure);
    if (listInMenu) AddActorMenuEntry(object->displayName, object);
}

void TUIDoc::AddActorBeforeLightsAndCameras(actor* object, bool listInMenu) {
    CUniverse::AddActorBeforeLightsAndCameras(object, listInMenu);
    if (listInMenu) AddActorMenuEntry(object->displayName, object);
}

void TUIDoc::AddActorMenuEntry(std::string_view name, actor* object) {
    if (actorPopup && !gBatchUpdate) actorPopup->AddItem(name, object);
}

void TUIDoc::RebuildActorMenu() {
    if (hierarchyWindow) hierarchyWindow->SceneHasChanged();
    if (!actorPopup || gBatchUpdate) return;
    if (gModes) gModes->FillActorPopup(CollectCurrentActors().get());
    actorPopup->SelectObject(currentActor.Get());
    gTavex->DoCommand(cmdShowParameters);
}

void TUIDoc::RebuildFigurePopup() {
    if (!figurePopup || gBatchUpdate) return;
    figurePopup->ClearItems();
    for (figure* object : figures)
        figurePopup->AddItem(object->displayOn ? object->displayName : "(" + object->displayName + ")", object);
    figurePopup->SelectObject(currentFigure.Get());
    if (gLibraries) gLibraries->ArrangeButtons();
    RebuildActorMenu();
}

void TUIDoc::ProviderChanged(CCollaborator* provider, int32_t reason, void* info) {
    if (reason == kPopupChosen && provider == figurePopup) {
        // Also after a camera, a light or a prop, which would stay chosen, it goes on with a part.
        if (const auto* person = static_cast<figure*>(figurePopup->ChosenObject())) SelectActor(PartAsBefore(*person));
    } else if (reason == kPopupChosen && provider == actorPopup) {
        SelectActorFromPopup();
    }
    CDocument::ProviderChanged(provider, reason, info);
}

void TUIDoc::SelectActorFromPopup() {
    if (auto* chosen = static_cast<actor*>(actorPopup ? actorPopup->ChosenObject() : nullptr)) SelectActor(chosen);
}

namespace {

// A light shows where it stands while it is chosen.
void ShowLamps(TUIDoc& document, actor* before) {
    if (auto* lamp = dynamic_cast<light*>(document.currentActor.Get())) {
        lamp->SetVisible(true);
        document.UpdateActor(lamp);
        gLightRedrawPending = true;
    }
    const auto* lamp = dynamic_cast<light*>(before);
    if (!document.display.lightDisplay && lamp && lamp->lightType == kInfiniteLight) before->SetVisible(false);
}

}  // namespace

// While many changes are made at once the lists wait for whoever makes them.
void TUIDoc::ShowSelection(const SelectionChange& change) {
    actor* const object = currentActor;
    if (object != change.before) {
        firstReceiver = mainView;
        ShowLamps(*this, change.before);
        if (object) object->CurrentChannel();
        // A selected camera is the one that the view looks through, and all but one are off.
        if (auto* const view = dynamic_cast<camera*>(object); view && view->HasFlag(kActorOff)) {
            const Restoring unchanged(gHasUnknownChange, gHasUnknownChange);  // it may begin to follow somebody
            ShowCamera(view);
        }
    }
    if (change.isOtherFigure && !gBatchUpdate) {
        RebuildFigurePopup();
    } else if (object != change.before) {
        if (actorPopup) actorPopup->SelectObject(object);
        gTavex->DoCommand(cmdShowParameters);
    }
    if (object != change.before || change.isOtherFigure) {
        if (hierarchyWindow && object) hierarchyWindow->SelectObject(object);
        if (gAnimPalette) gAnimPalette->Refresh();
        gRedrawPending = true;
    }
    if (change.tools == Tools::Follow && !gBatchUpdate) SyncToCurrentActor();
}

void TUIDoc::RefreshViews(bool force) {
    if (force) ForceNextPrepare();
    if (mainView) mainView->Prepare();
}

void TUIDoc::GetViewRect(ViewRect* out) {
    if (!viewFollowsWindow || !mainView) return CUniverse::GetViewRect(out);
    *out = {0, 0, mainView->ViewHeight(), mainView->ViewWidth()};
}

// The view gets exactly this size, and keeps its new proportions if it kept the old ones. What the classic window has
// no room for on the screen can be scrolled to. An image in a new window that was upright or wide like the view turns
// with it.
void TUIDoc::SetAspect(int width, int height) {
    CUniverse::SetAspect(width, height);
    CConstrainedWindow* window = DocumentWindow();
    if (!window || width <= 0 || height <= 0) return;
    const auto before = mainView->ViewWidth() <=> mainView->ViewHeight();
    if (before == (height <=> width) && before == (newWinWidth <=> newWinHeight)) std::swap(newWinWidth, newWinHeight);
    const bool wasLocked = window->IsSizeLocked(), wasConstrained = window->AreProportionsConstrained();
    window->SetSizeLocked(false);
    window->SetConstrainProportions(false);
    window->SetViewSize(width, height);
    window->FitToScreen();
    gInterfaceManager ? window->CentreInRoom() : mainView->SetViewSize(width, height);
    window->SetConstrainProportions(wasConstrained);
    window->SetSizeLocked(wasLocked);
}

void TUIDoc::SetScreenPlace(int left, int top) {
    CUniverse::SetScreenPlace(left, top);
    if (!DocumentWindow()) return;
    DocumentWindow()->Move(left, top);
    DocumentWindow()->FitToScreen();
}

void TUIDoc::GetScreenPlace(int* left, int* top) {
    if (DocumentWindow()) {
        const Rect bounds = DocumentWindow()->GetBounds();
        CUniverse::SetScreenPlace(bounds.left, bounds.top);
    }
    CUniverse::GetScreenPlace(left, top);
}

int TUIDoc::GetFrameRange(int* start, int* end) {
    if (startFrame || endFrame || animController->FrameCount() < 2) return CUniverse::GetFrameRange(start, end);
    CSaveRange dialog;
    dialog.Init(this, *animController);
    if (dialog.RunModal() != cmdOK) return 1;
    *start = dialog.FirstFrame();
    *end = dialog.LastFrame();
    return 0;
}

int TUIDoc::RefreshInterface(int kind, int) {
    constexpr int kView = 1, kAnimationPalette = 2;
    if (kind == kView) return Notify(cmdEvaluateRedraw);
    if (kind != kAnimationPalette || !gAnimPalette) return 0;
    gAnimPalette->Refresh();
    return 1;
}

int TUIDoc::SetInterfaceState(int kind, int value) {
    constexpr int kLiveTimeLine = 2;
    if (kind != kLiveTimeLine || !gAnimPalette) return 0;
    const bool before = gAnimPalette->IsTimeLineLive();
    gAnimPalette->SetTimeLineLive(value);
    return before;
}

bool TUIDoc::AfterPartialUpdate() {
    if (jointEditClick) return true;
    const auto* sphere = dynamic_cast<const CMatSphere*>(gCurrentActor.Get());
    return sphere && sphere->IsActive() && gJointEditor && gJointEditor->Window()->IsVisible();
}

void TUIDoc::CheckInterrupt() {
    constexpr int kCapsLock = 57;
    if (animController->IsPlaying() && IsKeyHeld(kCapsLock)) CUniverse::CheckInterrupt();
}

int TUIDoc::LoadDefaultScene(const char* path) {
    const int result = CUniverse::LoadDefaultScene(path);
    RebuildFigurePopup();
    return result;
}

int TUIDoc::LoadSceneResource(int index, const char* path) {
    const int result = CUniverse::LoadSceneResource(index, path);
    RebuildFigurePopup();
    return result;
}
