#include "classlib/failure.h"
#include "macshim/quickdraw/quickdraw.h"
#include "macshim/toolboxui/toolboxui.h"
#include "tavex/app/command_numbers.h"
#include "tavex/app/startup_screen.h"
#include "tavex/app/tool_mouse_tasks.h"
#include "tavex/app/tui_app.h"
#include "tavex/app/tui_doc.h"
#include "tavex/app/ui_anim_controller.h"
#include "tavex/fileformat/preferences.h"
#include "tavex/scene/actor/actor.h"
#include "tavex/scene/anim_controller.h"
#include "tavex/scene/globals.h"
#include "tavex/ui/anim_palette.h"
#include "tavex/ui/hierarchy_window.h"
#include "tavex/ui/joint_editor.h"
#include "tavex/ui/library_palette.h"
#include "tavex/ui/mode_palette.h"
#include "tavex/ui/preferences_dialog.h"

namespace {

bool IsPlaying() {
    return gCurrentAnimController && gCurrentAnimController->IsPlaying();
}

void ShowParameters() {
    actor* const shown = gCurrentActor;
    if (gModes) gModes->LoadParameterDials(shown ? shown->ChannelList() : nullptr, shown);
    if (gJointEditor && gJointEditor->Window()->IsVisible()) gJointEditor->SetActor(shown);
}

void ToggleJointEditor() {
    if (!gJointEditor) {
        gJointEditor = new CJointTweak;
        gJointEditor->Init(gTavex);
    }
    CWindow* window = gJointEditor->Window();
    if (window->IsVisible()) return gJointEditor->CloseWindow(window);
    const Rect screen = (*GetGrayRgn())->rgnBBox;
    const Rect bounds = window->GetBounds();
    Point corner = gPreferences.jointTweakLoc;
    corner.v = std::min<int16_t>(corner.v, int16_t(screen.bottom - (bounds.bottom - bounds.top) - 4));
    gJointEditor->SetActor(gCurrentActor);
    gJointEditor->OpenAt(corner);
    if (gTavex->document) gTavex->document->DoCommand(cmdEvaluateRedraw);
}

// Letters choose tools, some of which belong to one mode; digits choose the mode.
void ChooseByKey(int key) {
    static constexpr struct {
        char key;
        Tool tool;
        int32_t onlyIn = 0;
    } kTools[] = {
        {'T', kTranslateTool},
        {'R', kRotateTool},
        {'S', kScaleTool},
        {'W', kTwistTool},
        {'Z', kTranslateInOutTool},
        {'C', kColourTool},
        {'L', kLockTool, kActorMode},
        {'P', kTaperTool, kActorMode},
        {'F', kFocalTool, kCameraMode},
    };
    static constexpr EditingMode kModes[] = {kActorMode, kBodyMode, kCameraMode, kLightMode};

    if (key >= '1' && key <= '4') return gModes->SetMode(kModes[key - '1']);
    for (const auto& each : kTools) {
        if (toupper(key) == each.key && (!each.onlyIn || each.onlyIn == gCurrentMode))
            return gModes->SetTool(each.tool, true);
    }
}

// The keys of the time line: shift goes from key to key, option to the ends. False: not one of them.
bool DoAnimationKey(int key, bool shift, bool option) {
    auto* animation = dynamic_cast<TUIAnimController*>(gCurrentAnimController);
    if (!animation) return false;
    switch (key) {
        case kKeyReturn:
        case kKeyEnter: animation->Play(); return true;
        case kKeyTab: shift ? animation->GoToPreviousKey(false) : animation->GoToNextKey(false); return true;
        case kKeyHome: animation->GoToFrame(0); return true;
        case kKeyEnd: animation->GoToLastFrame(); return true;
        case kKeyLeft:
            if (option) return animation->GoToFrame(0), true;
            shift ? animation->GoToPreviousKey(false) : animation->StepBackward();
            return true;
        case kKeyRight:
            if (option) return animation->GoToLastFrame(), true;
            shift ? animation->GoToNextKey(false) : animation->StepForward();
            return true;
        case kKeyUp:
        case kKeyDown:
            if (!gAnimPalette || !gAnimPalette->IsOpen()) return false;
            gAnimPalette->DoCommand(key == kKeyUp ? cmdPreviousRow : cmdNextRow);
            return true;
    }
    return false;
}

void EditPreferences() {
    CTavex3Prefs dialog;
    dialog.Init(gTavex);
    if (dialog.RunModal() == cmdOK) WritePreferences(gPreferences);
}

}  // namespace

void TUIApp::DoCommand(int32_t command, intptr_t extra) {
    switch (command) {
        case cmdQuit:
            if (gModes && gModes->Window()) {
                const Rect place = gModes->Window()->GetBounds();
                gPreferences.modePaletteLoc = {place.top, place.left};
            }
            if (gLibraries) gLibraries->KeepPlace();
            if (gAnimPalette) gAnimPalette->RememberPlace();
            WritePreferences(gPreferences);
            return CApplication::DoCommand(command, extra);
        case cmdAbout: return ShowAboutScreen();
        case cmdPreferences: return EditPreferences();
        case cmdNew: return CreateDocument();
        case cmdOpen: {
            SFReply reply;
            ChooseFile(reply);
            if (reply.good) OpenDocument(reply);
            return;
        }
        case cmdUndo:
            Undo();
            if (document) document->DoCommand(cmdSceneChanged);  // saving before the undo does not cover it
            return ShowParameters();
        case cmdActorChosen:
        case cmdShowParameters: return ShowParameters();
        case cmdWatchCursor: return SetWatchCursor();
        case cmdArrowCursor: return InitCursor();
        case cmdJointEditor: return ToggleJointEditor();
        case cmdEditingTools:
            if (!gModes || !gModes->Window()) return;
            return gModes->Window()->IsVisible() ? gModes->Window()->Hide() : ShowEditingTools();
        case cmdLibraries:
            if (!gLibraries->Window()->IsVisible()) return gLibraries->OpenPalette();
            gLibraries->KeepPlace();
            gLibraries->Window()->Hide();
            return;
        case cmdAnimationPalette:
            if (!gAnimPalette) return;
            return gAnimPalette->IsOpen() ? void(gAnimPalette->Close(false)) : gAnimPalette->Open();
        default: return CApplication::DoCommand(command, extra);
    }
}

void TUIApp::DoKeyDown(int16_t character, int16_t keyCode, const EventRecord* event) {
    if (gDesktop->FrontWindowIsModal()) return;  // a key that the dialog has no use for
    if (IsPlaying()) return static_cast<TUIAnimController*>(gCurrentAnimController)->Stop(false);
    const int modifiers = event ? event->modifiers : 0;
    if (!document || !gModes || DoAnimationKey(keyCode, modifiers & shiftKey, modifiers & optionKey)) return;
    if (keyCode != kKeyDelete && keyCode != kKeyBackspace) return ChooseByKey(character);
    gBartender->UpdateAllMenus();  // which know what can be deleted
    if (gBartender->IsEnabled(cmdDeleteObject)) document->DoCommand(cmdDeleteObject);
}

void TUIApp::UpdateMenus() {
    CApplication::UpdateMenus();
    if (gDesktop->FrontWindowIsModal()) return;
    gBartender->Enable(cmdNew);
    gBartender->Enable(cmdEditingTools);
    if (document) gBartender->Enable(cmdJointEditor);
    gBartender->Check(cmdJointEditor, gJointEditor && gJointEditor->Window()->IsVisible());
    gBartender->Enable(cmdLibraries);
    gBartender->Check(cmdLibraries, gLibraries && gLibraries->Window()->IsVisible());
    gBartender->Enable(cmdPreferences);
    gBartender->Enable(cmdAnimationPalette);
    gBartender->Check(cmdAnimationPalette, gAnimPalette && gAnimPalette->IsOpen());
    if (CanUndo()) gBartender->Enable(cmdUndo);
    gBartender->SetItemText(cmdUndo, LastTask() && LastTask()->undone ? StringPtr("\x04Redo") : StringPtr("\x04Undo"));
    gBartender->Check(cmdEditingTools, gModes && gModes->Window() && gModes->Window()->IsVisible());
}

bool TUIApp::CanUndo() {
    return document && LastTask() && LastTask() == gPendingUndoTask;
}

void TUIApp::TaskGone(CTask* task) {
    if (gPendingUndoTask == task) gPendingUndoTask = nullptr;
}

void TUIApp::Idle() {
    if (!document) return;
    if (gRedrawPending || gLightRedrawPending) {
        gLightRedrawPending = false;
        document->DoCommand(cmdRedraw);
    }
    CAnimController& animation = *document->animController;
    if (animation.HasFrameChanged()) {
        animation.ClearFrameChanged();
        ShowParameters();
    }
    if (document->hierarchyWindow) document->hierarchyWindow->RebuildIfStale();
    document->ProcessInvalidActors();
    document->ClearChangeFlags();
}
