#include "classlib/failure.h"
#include "classlib/files.h"
#include "macshim/files/paths_and_volumes.h"
#include "macshim/toolbox.h"
#include "platform/files.h"
#include "platform/programs.h"
#include "platform/trimmed.h"
#include "tavex/app/document/legacy_document_reader.h"
#include "tavex/app/document/tui_doc.h"
#include "tavex/app/shell/tui_app.h"
#include "tavex/base/alert_hook.h"
#include "tavex/base/arrays.h"
#include "tavex/base/folder_scanning.h"
#include "tavex/base/offscreen_image.h"
#include "tavex/base/random_numbers.h"
#include "tavex/base/text_lines_and_paths.h"
#include "tavex/fileformat/preferences.h"
#include "tavex/interchange/image_engine.h"
#include "tavex/render/image/image_renderer.h"
#include "tavex/scene/actor/actor.h"
#include "tavex/scene/geometry/image_maps.h"
#include "tavex/scene/globals.h"
#include "tavex/ui/animation/anim_palette.h"
#include "tavex/ui/editors/group_editor.h"
#include "tavex/ui/editors/joint_editor.h"
#include "tavex/ui/library/library_palette.h"
#include "tavex/ui/manager/manager.h"
#include "tavex/ui/modes/mode_palette.h"
#include "tavex/ui/panes/document_window.h"
#include "tavex/ui/support/centred_alerts.h"
#include "tavex/ui/support/command_numbers.h"
#include "tavex/ui/support/pascal_strings.h"
#include "tavex/ui/walk/walk_designer_window.h"

namespace {

constexpr int kNewScene = 41;  // in the list of files that belong to the program

// Files are read into a document that nobody sees yet.
class Opening {
    Restoring<bool> opening{gOpeningDocument, true};
};

// A scene that was cut short can be opened, but it is no reason to give up a whole one.
bool HasItsEnd(const std::string& path) {
    const std::string text = host::ReadWholeFile(path).value_or("");
    if (IsLegacyScene(path) || host::Trimmed(text).ends_with('}')) return true;
    ShowWarningText("The end of \"" + std::string(NameIn(path)) + "\" is missing. The scene stays as it is.");
    return false;
}

// Nothing has come into it but the views and the ground that every scene has.
bool IsEmpty(const TUIDoc& scene) {
    const auto isOwn = [](const actor* object) { return object->IsKindOf(kAnyProp) && !object->HasBaseName("GROUND"); };
    return scene.figures.GetCount() == 0 && !scene.actors.Find(isOwn);
}

// What a scene file leaves out is as the user prefers it, or as it always begins; never as in the scene before.
void BeginSettings() {
    BeginSceneSettings();
    BeginRenderSettings();
    SeedRandom(1);  // colours and lights by chance
    gFourViews = false;
    gFastTracking = gPreferences.boundingBoxes;
    gBendBodies = gPreferences.bendBodyParts;
    gQuatInterpolation = gPreferences.quaternionOn;
    gBackgroundColor = gPreferences.backgroundColor;
    gForegroundColor = gPreferences.foregroundColor;
}

}  // namespace

bool IsSceneFileName(const Str255 name) {
    const std::string text = WindowsText(name);
    return text.ends_with(".tv3") || text.ends_with(".TV3");
}

bool IsSceneType(OSType type) {
    return type == '.tav' || type == 'tvr2' || type == 'TV3F';
}

void TUIApp::StartUpAction(int16_t) {
    if (!document) gGopher->DoCommand(cmdNew);  // also when none of those handed over could be opened
    if (interfaceManager) interfaceManager->ShowStartupScreen(CInterfaceManager::StartupStep::Done);
}

void TUIApp::ChooseFile(SFReply& reply) {
    BeginInExportFolder();
    MSH_SF_String(int16_t(fileTypes.size()), -1, fileTypes.data());
    SFGetFile({}, ToolboxText("Open scene"), nullptr, int16_t(fileTypes.size()), fileTypes.data(), nullptr, &reply);
    ForceNextPrepare();
    if (reply.good) KeepExportFolder(PathOfReply(reply));
}

bool TUIApp::CloseOpenDocument() {
    return !document || document->Close(false);
}

bool TUIApp::MakeViewBuffer() {
    if (viewBuffer) return true;
    auto buffer = std::make_unique<CGWorldBuffer>();
    if (!buffer->Create(460, 345, CGWorldBuffer::kWithRenderContext)) return false;
    buffer->SetOrigin(0, 0);
    viewBuffer = std::move(buffer);
    return true;
}

// Its next redraw gives the buffer the size of the view.
void TUIApp::UseOffscreenView() {
    gUseOffscreen = gPreferences.offscreenView = MakeViewBuffer();
    gRedrawPending = true;
}

void TUIApp::NewDocument(bool withDefaultFigure) {
    if (!MakeViewBuffer()) Failure(memFullErr, 0);
    SetWatchCursor();
    ResetFavoriteFolders();
    BeginSettings();
    // Until it is the current document nobody else knows of it; a failure deletes it together with its window.
    auto made = std::make_unique<TUIDoc>(viewBuffer.get());
    TUIDoc* doc = made.get();
    const Restoring quiet(gBatchUpdate, true);
    gCurrentScene = doc;
    doc->Init(this, true);
    SetCurrentDocument(doc);
    try {
        doc->LoadDefaultScene();
        if (gShowLights && !doc->display.lightDisplay) doc->DoCommand(cmdLightIndicators);
        if (withDefaultFigure) {
            doc->LoadSceneResource(kNewScene);
            if (doc->currentFigure) doc->currentFigure->SwitchLegChainsOn();
            doc->SelectActor(doc->FindActor("chest"));
        }
    } catch (...) {
        SetCurrentDocument(nullptr);
        throw;
    }
    made.release();
    doc->UpdateWindowTitle();
    if (!doc->currentCamera) doc->currentCamera = doc->mainCamera;
}

void TUIApp::ShowDocument() {
    document->RestoreSceneGlobals();
    document->UpdateAndSolve();
    document->RebuildFigurePopup();
    document->SyncToCurrentActor();
    ShowEditingTools();
    if (gPreferences.libraryPaletteOn && !IsLibraryShown()) ToggleLibrary();
    document->Window()->Show();
    document->Window()->Select();
    const bool showsImage = std::exchange(gCustomRendered, false);  // the scene was saved like that
    document->DoCommand(document->currentCamera ? cmdEvaluateRedraw : cmdMainCamera);
    if (showsImage) document->DoCommand(cmdRender);
    DoCommand(cmdShowParameters);
    if (gPreferences.animPaletteOn && gAnimPalette) gAnimPalette->Show();
    document->dirty = gUserFoundImages;
    InitCursor();
}

void TUIApp::CreateDocument() {
    if (!CloseOpenDocument()) return;
    if (!gPreferences.launchPreferred || !OpenPreferredScene(kPreferredScene)) NewDocument(true);
    ShowDocument();
}

bool TUIApp::OpenScene(const FSSpec& spec, OSType type) {
    NewDocument(false);
    bool isRead = false;
    {
        const Opening opening;
        isRead = document->OpenFile(spec, type);
    }
    if (gMemoryFailed) ShowAlert(259, AlertSign::Caution);
    if (!isRead) {
        // What could not be read must not be saved over.
        document->file.reset();
        document->UpdateWindowTitle();
    }
    const Opening opening;  // the window has the size that was saved with its picture
    if (!document->backgroundFile.empty()) document->LoadBackgroundImage(std::string(document->backgroundFile));
    return isRead;
}

void TUIApp::OpenDocument(SFReply& reply) {
    const std::string path = PathOfReply(reply);
    const bool wasOneOpen = document;
    FSSpec spec;
    if (path.empty() || !SpecOfPath(path, &spec)) Failure(fnfErr, 0);
    const bool isScene = IsSceneType(reply.fType) || IsSceneFileName(reply.fName);
    if (!(isScene ? CanBeOpened(path) : TellItIsNoScene(path)) || !CloseOpenDocument()) return;
    const std::string before = closedScene;
    const bool isOpen = OpenScene(spec, reply.fType) || !IsEmpty(*document);
    if (!isOpen && wasOneOpen) GoBackTo(before);
    if (!isOpen && !wasOneOpen) {
        document->skipSavePrompt = true;
        if (CloseOpenDocument()) return;
    }
    ShowDocument();
    if (isOpen) host::SHAddToRecentDocs(host::SHARD_PATH, path.c_str());
}

// It comes as it was saved last. A new one takes the place of what never was.
void TUIApp::GoBackTo(const std::string& scene) {
    document->skipSavePrompt = true;
    if (!CloseOpenDocument()) return;
    FSSpec spec;
    if (host::FileExists(scene.c_str()) && SpecOfPath(scene, &spec))
        OpenScene(spec, 'TV3F');
    else
        NewDocument(true);
}

void TUIApp::RevertDocument() {
    if (!document || !document->file) return;
    const FSSpec spec = document->file->Spec();
    if (!CanBeOpened(PathOfSpec(spec)) || !HasItsEnd(PathOfSpec(spec))) return;
    document->skipSavePrompt = true;
    if (!CloseOpenDocument()) return;
    OpenScene(spec, 'TV3F');
    ShowDocument();
}

// Made by the preferences dialog; the new document is untitled. Of a damaged one nothing is left.
bool TUIApp::OpenPreferredScene(int kind) {
    const std::string path = PresetScenePath(kind);
    FSSpec spec;
    if (path.empty() || !host::FileExists(path.c_str()) || !SpecOfPath(path, &spec)) return false;
    if (!OpenScene(spec, 'TV3F')) {
        document->skipSavePrompt = true;
        CloseOpenDocument();
        return false;
    }
    document->file.reset();
    document->UpdateWindowTitle();
    return true;
}

void TUIApp::SetCurrentDocument(TUIDoc* newDocument) {
    const bool isAnother = std::exchange(document, newDocument) != newDocument;
    gCurrentScene = newDocument;
    if (gSceneRenderer) gSceneRenderer->scene = newDocument;
    // A palette that has the keys passes on what is meant for the document.
    CDirectorOwner* const chief = newDocument ? static_cast<CDirectorOwner*>(newDocument) : this;
    for (CDirector* palette :
         std::initializer_list<CDirector*>{gModes, gLibraries, gJointEditor, gGroupEditor, gWalkDesignWindow})
        if (palette) palette->ReattachDirector(chief);
    if (newDocument) {
        newDocument->RestoreSceneGlobals();
        if (gAnimPalette && isAnother) gAnimPalette->ShowDocument(newDocument);
        return;
    }
    gCurrentAnimController = nullptr;
    if (gJointEditor) gJointEditor->CloseWindow(gJointEditor->Window());
    if (gAnimPalette) gAnimPalette->ShowDocument(nullptr);
    if (gModes) {
        gModes->ClearParameterDials();
        gModes->Close(false);  // hides it
    }
}

void OpenDroppedFile(SFReply& reply) {
    if (!gTavex || gTavex->phase != CApplication::Phase::Running) return;
    try {
        gTavex->OpenDocument(reply);
    } catch (...) {
        ReportFailure();
    }
}
