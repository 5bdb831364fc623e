#include "classlib/failure.h"
#include "macshim/quickdraw/quickdraw.h"
#include "macshim/toolboxui/toolboxui.h"
#include "tavex/app/document/tui_doc.h"
#include "tavex/app/document/ui_anim_controller.h"
#include "tavex/app/shell/startup_screen.h"
#include "tavex/app/shell/tui_app.h"
#include "tavex/app/view/tool_mouse_tasks.h"
#include "tavex/fileformat/preferences.h"
#include "tavex/scene/actor/actor.h"
#include "tavex/scene/anim_controller.h"
#include "tavex/scene/globals.h"
#include "tavex/ui/animation/anim_palette.h"
#include "tavex/ui/animation/parameter_graph_window.h"
#include "tavex/ui/dialogs/help_screen.h"
#include "tavex/ui/editors/group_editor.h"
#include "tavex/ui/editors/hierarchy_window.h"
#include "tavex/ui/editors/joint_editor.h"
#include "tavex/ui/editors/preferences_dialog.h"
#include "tavex/ui/editors/tree_maker_window.h"
#include "tavex/ui/library/library_palette.h"
#include "tavex/ui/manager/manager.h"
#include "tavex/ui/modes/mode_palette.h"
#include "tavex/ui/support/centred_alerts.h"
#include "tavex/ui/support/command_numbers.h"
#include "tavex/ui/walk/walk_designer_window.h"

namespace {

bool IsPlaying() {
    return gCurrentAnimController && gCurrentAnimController->IsPlaying();
}

void ShowParameters() {
    actor* const shown = gCurrentActor;
    if (gModes) gModes->LoadParameterDials(shown ? shown->ChannelList() : nullptr, shown);
    if (gJointEditor && gJointEditor->Window()->IsVisible()) gJointEditor->SetActor(shown);
    if (gGroupEditor) gGroupEditor->ShowActor();
}

void ToggleJointEditor() {
    if (!gJointEditor) {
        gJointEditor = new CJointTweak;
        gJointEditor->Init(gTavex);
    }
    CWindow* window = gJointEditor->Window();
    if (window->IsVisible()) return gJointEditor->CloseWindow(window);
    gJointEditor->SetActor(gCurrentActor);
    gJointEditor->OpenAt(gPreferences.jointTweakLoc);
    if (gTavex->document) gTavex->document->DoCommand(cmdEvaluateRedraw);
}

void ToggleGroupEditor() {
    if (!gGroupEditor) {
        gGroupEditor = new CGrouping;
        gGroupEditor->Init(gTavex);
    }
    CWindow* window = gGroupEditor->Window();
    if (window->IsVisible()) return gGroupEditor->CloseWindow(window);
    gGroupEditor->OpenAt(gPreferences.groupPaletteLoc);
}

void ToggleWalkDesigner() {
    if (!gWalkDesignWindow) {
        gWalkDesignWindow = new CWalkDesignWindow;
        gWalkDesignWindow->Init(gTavex);
    }
    CWindow* window = gWalkDesignWindow->Window();
    if (window->IsVisible()) return gWalkDesignWindow->CloseWindow(window);
    const Rect place = window->GetBounds();
    gWalkDesignWindow->OpenAt({place.top, place.left});
}

// The word "hair", typed into the view, opens the hair maker. Its "a" may be missing. After its first two letters the
// digits 2 and 3 choose the interface.
enum class TypedSequence { None, Hair, ClassicInterface, CompositedInterface };

TypedSequence FollowSequence(int key) {
    constexpr std::string_view kWord = "HIR";
    static size_t typed = 0;
    key = toupper(key);
    if ((typed == 1 && key == 'A') || (typed == 2 && key == 'O')) return TypedSequence::None;
    const size_t before = std::exchange(typed, key == kWord[typed] ? typed + 1 : key == kWord[0] ? 1 : 0);
    if (before > 1 && key == '2') return TypedSequence::ClassicInterface;
    if (before > 1 && key == '3') return TypedSequence::CompositedInterface;
    if (typed < kWord.size()) return TypedSequence::None;
    typed = 0;
    return TypedSequence::Hair;
}

// The user is asked until he has agreed once.
void SwitchInterface(bool composited) {
    constexpr int16_t kQuestion = 3040, kOk = 1;
    static bool hasAgreed = false;
    if (composited == bool(gInterfaceManager)) return;
    hasAgreed = hasAgreed || ShowAlert(kQuestion, AlertSign::Caution) == kOk;
    if (hasAgreed) gTavex->SetInterfaceMode(composited);
}

void ShowHairMaker(TUIDoc& document) {
    const auto& directors = document.Directors();
    const auto isHairMaker = [](CDirector* director) { return dynamic_cast<CTreeMaker*>(director) != nullptr; };
    const auto present = std::ranges::find_if(directors, isHairMaker);
    CTreeMaker* maker = present == directors.end() ? new CTreeMaker : static_cast<CTreeMaker*>(*present);
    if (present == directors.end()) maker->Init(&document);  // the document deletes it
    const Rect place = maker->Window()->GetBounds();
    maker->OpenAt({place.top, place.left});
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

void ShowHelpScreen() {
    CHelpScreen dialog;
    dialog.Init(gTavex);
    dialog.RunModal();
}

void EditPreferences() {
    CTavex3Prefs dialog;
    dialog.Init(gTavex);
    if (dialog.RunModal() == cmdOK) WritePreferences(gPreferences);
}

}  // namespace

void TUIApp::DoCommand(int32_t command, intptr_t extra) {
    if (interfaceManager && interfaceManager->DoCommand(command)) return;
    switch (command) {
        case cmdQuit:
            if (gModes && gModes->Window()) {
                const Rect place = gModes->Window()->GetBounds();
                gPreferences.modePaletteLoc = {place.top, place.left};
            }
            if (gLibraries && !interfaceManager) gLibraries->KeepPlace();
            if (gAnimPalette) gAnimPalette->RememberPlace();
            WritePreferences(gPreferences);
            return CApplication::DoCommand(command, extra);
        case cmdAbout: return ShowAboutScreen();
        case cmdHelpScreen: return ShowHelpScreen();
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
        case cmdGroupEditor: return ToggleGroupEditor();
        case cmdWalkDesigner: return ToggleWalkDesigner();
        case cmdEditingTools:
            if (!gModes || !gModes->Window()) return;
            return gModes->Window()->IsVisible() ? gModes->Window()->Hide() : ShowEditingTools();
        case cmdLibraries: return ToggleLibrary();
        case cmdImportLibrary: return gLibraries->ImportLibraryFile(CLibraries::AskLibraryFile());
        case cmdAnimationPalette:
            if (!gAnimPalette) return;
            return gAnimPalette->IsOpen() ? void(gAnimPalette->Close(false)) : gAnimPalette->Open();
        case cmdGraph:
            if (document) OpenParameterGraph(*document, extra != 0);
            return;
        default: return CApplication::DoCommand(command, extra);
    }
}

void TUIApp::DoKeyDown(int16_t character, int16_t keyCode, const EventRecord* event) {
    if (gDesktop->FrontWindowIsModal()) return;  // a key that the dialog has no use for
    if (IsPlaying()) return static_cast<TUIAnimController*>(gCurrentAnimController)->Stop(false);
    const int modifiers = event ? event->modifiers : 0;
    if (!document || !gModes || DoAnimationKey(keyCode, modifiers & shiftKey, modifiers & optionKey)) return;
    if (modifiers & cmdKey) return;  // the shortcut of a command that is disabled just now
    const TypedSequence sequence = FollowSequence(character);
    if (sequence == TypedSequence::Hair) return ShowHairMaker(*document);
    if (sequence != TypedSequence::None) return SwitchInterface(sequence == TypedSequence::CompositedInterface);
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
    gBartender->Enable(cmdImportLibrary);
    gBartender->Check(cmdLibraries, IsLibraryShown());
    gBartender->Enable(cmdPreferences);
    gBartender->Enable(cmdAnimationPalette);
    if (document && gCurrentActor) gBartender->Enable(cmdGraph);
    gBartender->Check(cmdAnimationPalette, gAnimPalette && gAnimPalette->IsOpen());
    if (document) gBartender->Enable(cmdWalkDesigner);
    if (document) gBartender->Enable(cmdGroupEditor);
    gBartender->Check(cmdGroupEditor, gGroupEditor && gGroupEditor->Window()->IsVisible());
    gBartender->Check(cmdWalkDesigner, gWalkDesignWindow && gWalkDesignWindow->Window()->IsVisible());
    if (CanUndo()) gBartender->Enable(cmdUndo);
    gBartender->SetItemText(cmdUndo, LastTask() && LastTask()->undone ? StringPtr("\x04Redo") : StringPtr("\x04Undo"));
    gBartender->Check(cmdEditingTools, gModes && gModes->Window() && gModes->Window()->IsVisible());
    if (interfaceManager) interfaceManager->UpdateMenus();
}

bool TUIApp::CanUndo() {
    return document && LastTask() && LastTask() == gPendingUndoTask;
}

void TUIApp::TaskGone(CTask* task) {
    if (gPendingUndoTask == task) gPendingUndoTask = nullptr;
}

void TUIApp::Idle() {
    if (gWalkDesignWindow) gWalkDesignWindow->Idle();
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
