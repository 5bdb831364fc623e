#include "classlib/failure.h"
#include "macshim/quickdraw/quickdraw.h"
#include "macshim/toolboxui/toolboxui.h"
#include "tavex/app/document/tui_doc.h"
#include "tavex/app/output/document_sketches.h"
#include "tavex/app/shell/tui_app.h"
#include "tavex/app/shell/waiting_requests.h"
#include "tavex/app/view/main_view_pane.h"
#include "tavex/app/view/tool_mouse_tasks.h"
#include "tavex/base/offscreen_image.h"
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
#include "tavex/ui/panes/document_window.h"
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
    if (gGroupEditor) gGroupEditor->Load();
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
    if (present == directors.end()) {
        auto* made = new CTreeMaker;  // the document deletes it
        made->Init(&document);
        return made->OpenFirst();
    }
    auto* maker = static_cast<CTreeMaker*>(*present);
    const Rect place = maker->Window()->GetBounds();
    maker->OpenAt({place.top, place.left});
}

// Letters choose those tools that can be used just now; digits choose the mode.
void ChooseByKey(const TUIDoc& document, int key) {
    static constexpr struct {
        char key;
        Tool tool;
    } kTools[] = {
        {'T', kTranslateTool}, {'R', kRotateTool}, {'S', kScaleTool}, {'W', kTwistTool}, {'Z', kTranslateInOutTool},
        {'C', kColourTool},    {'L', kLockTool},   {'P', kTaperTool}, {'F', kFocalTool},
    };
    static constexpr EditingMode kModes[] = {kActorMode, kBodyMode, kCameraMode, kLightMode};

    if (key >= '1' && key <= '4') return gModes->SetMode(kModes[key - '1']);
    for (const auto& each : kTools) {
        if (toupper(key) == each.key && ToolUsable(gCurrentMode, each.tool, !HasPerspective(document)))
            return gModes->SetTool(each.tool, true);
    }
}

// The keys that stand for buttons of the animation palette. False: not one of them.
bool DoAnimationKey(int key, int modifiers) {
    static constexpr struct {
        int key;
        int32_t plain, withShift = plain, toTheEnd = plain;  // with Option or Command
    } kKeys[] = {
        {kKeyReturn, cmdPlay},
        {kKeyEnter, cmdPlay},
        {kKeyTab, cmdNextKey, cmdPreviousKey},
        {kKeyHome, cmdFirstFrame},
        {kKeyEnd, cmdLastFrame},
        {kKeyLeft, cmdPreviousFrame, cmdPreviousKey, cmdFirstFrame},
        {kKeyRight, cmdNextFrame, cmdNextKey, cmdLastFrame},
        {kKeyUp, cmdPreviousRow, cmdPreviousRow, cmdFirstRow},
        {kKeyDown, cmdNextRow, cmdNextRow, cmdLastRow},
    };
    if (IsPlaying()) return gAnimPalette->DoCommand(modifiers & optionKey ? cmdStop : cmdStopAndReturn), true;
    for (const auto& each : kKeys) {
        if (each.key != key) continue;
        const int32_t command = modifiers & shiftKey ? each.withShift : each.plain;
        gAnimPalette->DoCommand(modifiers & (optionKey | cmdKey) ? each.toTheEnd : command);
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
    if (dialog.RunModal() == cmdOK) KeepPreferences();
}

}  // namespace

void TUIApp::DoCommand(int32_t command, intptr_t extra) {
    if (interfaceManager && interfaceManager->DoCommand(command)) return;
    if (DoPaletteCommand(command, extra)) return;
    switch (command) {
        case cmdQuit:
            if (IsPlaying()) return RequestQuitting();  // which ends the playing first
            RememberPalettePlaces();
            KeepPreferences();
            CApplication::DoCommand(command, extra);
            return ForgetQuitRequest();
        case cmdAbout: ShowStartupScreen(); return EndStartupScreen(false);
        case cmdHelpScreen: return ShowHelpScreen();
        case cmdPreferences: return EditPreferences();
        case cmdNew:
        case cmdStartOver: return CreateDocument();
        case cmdOpen: {
            SFReply reply;
            ChooseFile(reply);
            if (reply.good) OpenDocument(reply);
            return;
        }
        case cmdUndo:
            if (document) document->EndUndoStep();
            Undo();
            if (document) document->DoCommand(cmdSceneChanged);  // saving before the undo does not cover it
            return ShowParameters();
        case cmdActorChosen:
        case cmdShowParameters: return ShowParameters();
        case cmdWatchCursor: return SetWatchCursor();
        case cmdArrowCursor: return InitCursor();
        case cmdOffscreenView: return UseOffscreenView();
        case cmdApplyViewDepth:
            if (viewBuffer && gUseOffscreen) viewBuffer->Resize(viewBuffer->Width(), viewBuffer->Height());
            if (document) document->DoCommand(cmdRedraw);
            return;
        case cmdImportLibrary: return gLibraries->ImportLibraryFile(CLibraries::AskLibraryFile());
        default: return CApplication::DoCommand(command, extra);
    }
}

void TUIApp::DoKeyDown(int16_t character, int16_t keyCode, const EventRecord* event) {
    if (gDesktop->FrontWindowIsModal()) return;  // a key that the dialog has no use for
    const int modifiers = event ? event->modifiers : 0;
    if (!document || !gModes || DoAnimationKey(keyCode, modifiers)) return;
    if (modifiers & cmdKey) return;  // the shortcut of a command that is disabled just now
    const TypedSequence sequence = FollowSequence(character);
    if (sequence == TypedSequence::Hair) return ShowHairMaker(*document);
    if (sequence != TypedSequence::None) return SwitchInterface(sequence == TypedSequence::CompositedInterface);
    if (keyCode != kKeyDelete && keyCode != kKeyBackspace) return ChooseByKey(*document, character);
    gBartender->UpdateAllMenus();  // which know what can be deleted
    if (gBartender->IsEnabled(cmdDeleteObject)) document->DoCommand(cmdDeleteObject);
}

void TUIApp::UpdateMenus() {
    CApplication::UpdateMenus();
    if (gDesktop->FrontWindowIsModal()) return;
    for (int32_t command : {int32_t(cmdNew), int32_t(cmdImportLibrary), int32_t(cmdPreferences)})
        if (!IsPlaying()) gBartender->Enable(command);
    if (CanUndo()) gBartender->Enable(cmdUndo);
    gBartender->SetItemText(cmdUndo, LastTask() && LastTask()->undone ? StringPtr("\x04Redo") : StringPtr("\x04Undo"));
    UpdatePaletteMenus();
    if (interfaceManager) interfaceManager->UpdateMenus();
}

bool TUIApp::CanUndo() {
    return document && LastTask() && LastTask() == gPendingUndoTask;
}

void TUIApp::EventDone() {
    if (document) document->EndUndoStep();
}

void TUIApp::TaskGone(CTask* task) {
    if (gPendingUndoTask == task) gPendingUndoTask = nullptr;
}

void TUIApp::Idle() {
    if (gWalkDesignWindow) gWalkDesignWindow->Idle();
    if (!document) return;
    if (!interfaceManager) document->DocumentWindow()->FollowScreen();
    // The deformers of the selected part alone are shown: they follow the selection.
    constexpr auto kCurrentOnly = DeformerDisplay::CurrentOnly;
    if (document->deformerDisplay == kCurrentOnly && document->sceneFlags & kSelectionChanged &&
        document->ShowDeformers(kCurrentOnly))
        gRedrawPending = true;
    if (gRedrawPending || gLightRedrawPending) {
        gLightRedrawPending = false;
        document->DoCommand(cmdRedraw);
    }
    CAnimController& animation = *document->animController;
    if (animation.HasFrameChanged()) {
        animation.ClearFrameChanged();
        ShowParameters();
    }
    if (document->hierarchyWindow) document->hierarchyWindow->Idle();
    FollowInGraph();
    FollowInSketchDesigner(*document);
    if (gAnimPalette) gAnimPalette->FollowParameter();
    document->ProcessInvalidActors();
    document->ClearChangeFlags();
}
