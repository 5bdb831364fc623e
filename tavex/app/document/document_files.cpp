#include "classlib/application.h"
#include "classlib/failure.h"
#include "classlib/files.h"
#include "macshim/files/paths_and_volumes.h"
#include "macshim/toolbox.h"
#include "platform/files.h"
#include "platform/locale.h"
#include "platform/programs.h"
#include "tavex/app/document/legacy_document_reader.h"
#include "tavex/app/document/tui_doc.h"
#include "tavex/app/shell/tui_app.h"
#include "tavex/base/alert_hook.h"
#include "tavex/base/arrays.h"
#include "tavex/base/folder_scanning.h"
#include "tavex/base/resource_ids.h"
#include "tavex/base/text_lines_and_paths.h"
#include "tavex/fileformat/preferences.h"
#include "tavex/fileformat/scene_io.h"
#include "tavex/fileformat/scene_writer.h"
#include "tavex/fileformat/whole_reading.h"
#include "tavex/interchange/image_engine.h"
#include "tavex/interchange/image_file_request.h"
#include "tavex/render/image/image_renderer.h"
#include "tavex/scene/anim_controller.h"
#include "tavex/scene/globals.h"
#include "tavex/scene/movie_size.h"
#include "tavex/scene/props/camera.h"
#include "tavex/ui/support/centred_alerts.h"
#include "tavex/ui/support/command_numbers.h"
#include "tavex/ui/support/file_chooser.h"
#include "tavex/ui/support/pascal_strings.h"

FolderPlace gExportFolder;

namespace {

constexpr OSType kSceneFile = 'TV3F';
constexpr int16_t kSavePrompt = 1030, kExportPrompt = 150;

std::string PromptText(int16_t id) {
    Handle text = GetResource('STR ', id);
    return text && GetHandleSize(text) > 0 ? WindowsText(reinterpret_cast<StringPtr>(*text)) : "";
}

// Asks for a name; the reply then names the file by its full path.
void AskForNewFile(SFReply& reply, const std::string& prompt, const std::string& proposed, OSType type) {
    MSH_SF_String(1, 0, &type);
    SFPutFile({}, ToolboxText(prompt), ToolboxText(proposed), nullptr, &reply);
    ForceNextPrepare();
}

bool IsReadable(const std::string& path, OSType type) {
    const std::string lower = host::LowerCase(path);
    return IsSceneType(type) || type == 'pp2T' || lower.ends_with(".tv3") || lower.ends_with(".pp2");
}

// Another program, or another copy of this one, may have saved its work there.
bool MayReplace(const std::string& path, uint64_t knownVersion) {
    constexpr int16_t kChangedMeanwhile = 71;
    const uint64_t version = host::FileVersion(path);
    if (!version || !knownVersion || version == knownVersion) return true;
    return ShowAlert(kYesNoAlert, AlertSign::Caution, MessageText(kChangedMeanwhile, NameIn(path))) == 1;
}

// The scene takes the old one's place only when the picture beside it has been written, too.
bool WriteWithPicture(TUIDoc& document, const std::string& path, bool currentPoseOnly) {
    SceneWriter out;
    out.Try([&] { document.Write(out, currentPoseOnly); });
    bool isWritten = false;
    {
        host::FileReplacement scene;
        isWritten = out.SaveWith(scene, path) && document.SaveCompanionPicture(path) && scene.Commit();
    }
    if (!isWritten) ShowNotWritten(path);
    return isWritten;
}

// After a scene was added: the longer animation counts, and the current frame is the last one of the shorter.
void JoinAnimations(CAnimController& time, int framesBefore) {
    const int added = time.FrameCount();
    if (added == framesBefore) return;
    if (added < framesBefore) time.SetFrameCount(framesBefore, false, false);
    time.SetCurrentFrame(float(std::min(added, framesBefore) - 1), true, true);
}

}  // namespace

bool TUIDoc::Save() {
    if (!file) return SaveAs();
    // A document that was read from another kind of file is saved beside it, but not over a scene that lies there.
    std::string path = PathOfSpec(file->Spec());
    if (!host::LowerCase(path).ends_with(".tv3")) {
        path = SetPathExtension(path, "tv3");
        if (host::FileExists(path.c_str())) return SaveAs();
    }
    if (!MayReplace(path, fileVersion)) return false;
    const bool showedImage = renderShown;  // it would be gone with the next change
    if (showedImage) DoCommand(cmdSaveImage);
    SetWatchCursor();
    const bool isWritten = IsAbsolutePath(path) && WriteWithPicture(*this, path, false);
    InitCursor();
    if (!isWritten) return false;  // the user was told; the file on disk is the old one

    FSSpec spec;
    if (SpecOfPath(path, &spec)) file->Specify(spec);
    fileVersion = host::FileVersion(path);
    UpdateWindowTitle();
    dirty = false;
    host::SHAddToRecentDocs(host::SHARD_PATH, path.c_str());
    if (showedImage) DoCommand(cmdRedraw);
    return true;
}

bool TUIDoc::SaveFileAs(SFReply& reply) {
    FSSpec spec;
    if (!SpecOfPath(PathOfReply(reply), &spec)) {
        ShowAlert(kNotWrittenAlert, AlertSign::Stop);
        return false;
    }
    // A name under which nothing could be written is not kept.
    std::unique_ptr<CDataFile> before = std::exchange(file, std::make_unique<CDataFile>());
    file->Specify(spec);
    const uint64_t versionBefore = std::exchange(fileVersion, 0);  // the user has been asked
    if (Save()) return true;
    file = std::move(before);
    fileVersion = versionBefore;
    return false;
}

bool TUIDoc::PickFileName(SFReply& reply) {
    AskForNewFile(reply, PromptText(kSavePrompt), SetPathExtension(FileName(), "tv3"), kSceneFile);
    return reply.good;
}

void TUIDoc::OpenDocumentFile(SFReply& reply) {
    FSSpec spec;
    if (SpecOfPath(PathOfReply(reply), &spec)) OpenFile(spec, reply.fType);
}

void TUIDoc::Revert() {
    gTavex->RevertDocument();
}

bool TUIDoc::OpenFile(const FSSpec& spec, OSType type) {
    const std::string path = PathOfSpec(spec);
    if (!IsReadable(path, type)) return false;
    SetWatchCursor();
    if (gImportingScene) {
        // A picture beside the present scene is not the one that another scene names.
        if (file) ForgetFavoriteFolder(DirectoryIn(PathOfSpec(file->Spec())));
    } else {
        CImageFileRequest::SetFolder(path);  // whole projects are moved: what the scene names may lie beside it
        file = std::make_unique<CDataFile>();
        file->Specify(spec);
        fileVersion = host::FileVersion(path);
    }
    const bool isRead = ReadSceneFile(path);
    UpdateWindowTitle();
    FollowCurrentFigure();
    InitCursor();
    return isRead;
}

bool TUIDoc::AskOpenFile() {
    CFileChooser chooser({kSceneFile, 'tvr2', '.tav', 'pp2T'});
    FSSpec spec;
    return chooser.AskOpenFile("Add scene") && CanBeOpened(chooser.ChosenPath()) &&
           SpecOfPath(chooser.ChosenPath(), &spec) && OpenFile(spec, chooser.ChosenType());
}

bool TUIDoc::ReadSceneFile(const std::string& path) {
    constexpr int kStyleUntold = kShadedOutline;
    const int framesBefore = animController->FrameCount(), styleBefore = displayStyle;
    if (!gImportingScene) {
        EndCustomRendered();
        displayStyle = kStyleUntold;
    }
    bool isRead = false;
    {
        const Restoring quiet(gBatchUpdate, true);
        const Restoring<uint32_t> mode(gSceneIOFlags, kNewObjectsIO);
        if (IsLegacyScene(path)) {
            isRead = ReadWhollyOrNot(*this, path, [&] { isRead = ReadLegacyFile(path); }) && isRead;
        } else {
            isRead = ReadFile(path.c_str(), {kNewObjectsIO}) == 0;
        }
    }
    // A scene tells its style at its end. Without that it is drawn like a new one.
    if (!isRead && displayStyle == kStyleUntold) displayStyle = styleBefore;
    SetGenitalsOn(gPreferences.genitalsOn);
    if (gImportingScene) JoinAnimations(*animController, framesBefore);
    if (HasShapeOfView(newWinWidth, newWinHeight)) newWinHasOwnShape = false;
    RestoreSceneGlobals();
    if (isRead && !gImportingScene && !gMemoryFailed) LoadCompanionPicture(path);
    FindFigureAtWork(gImportingScene);
    RebuildFigurePopup();
    animController->SetCurrentFrame(animController->CurrentFrame(), false, true);
    return isRead;
}

std::string PresetScenePath(int kind) {
    constexpr int16_t kStartupItem = 65;
    if (kind != kStartupScene && kind != kPreferredScene) return {};
    const std::string name = GetIndexedString(kFileNameTexts, int16_t(kStartupItem + kind - kStartupScene));
    return name.empty() ? name : ProgramFilePath(SetPathExtension(name, "tv3"));
}

bool TUIDoc::SaveToPresetPath(int kind) {
    const std::string path = PresetScenePath(kind);
    if (path.empty()) return false;
    SetWatchCursor();
    const Restoring<uint32_t> mode(gSceneIOFlags, kNormalIO);
    const bool isWritten = WriteWithPicture(*this, path, true);
    InitCursor();
    return isWritten;
}

void BeginInExportFolder() {
    if (gExportFolder == FolderPlace{}) return;
    *toolboxGlobals.CurDirStore = gExportFolder.directory;
    *toolboxGlobals.SFSaveDisk = int16_t(-gExportFolder.volume);
}

void KeepExportFolder(const std::string& chosenPath) {
    FSSpec spec;
    if (SpecOfPath(chosenPath, &spec)) gExportFolder = {spec.vRefNum, spec.parID};
}

void AskExportFileName(TUIDoc* document, SFReply& reply, std::string_view extension, OSType type, int16_t promptId) {
    BeginInExportFolder();
    const std::string proposed = SetPathExtension(document->FileName(), "") + std::string(extension);
    AskForNewFile(reply, PromptText(promptId ? promptId : kExportPrompt), proposed, type);
    if (!reply.good) return;

    const std::string path = PathOfReply(reply);
    KeepExportFolder(path);
    memcpy(reply.fName, ToolboxText(path).text, sizeof reply.fName);
}
