#include "tavex/ui/library/hierarchy_conversion.h"

#include "macshim/files/paths_and_volumes.h"
#include "platform/files.h"
#include "platform/streams.h"
#include "tavex/app/commands/document_commands.h"
#include "tavex/app/document/tui_doc.h"
#include "tavex/base/alert_hook.h"
#include "tavex/base/resource_ids.h"
#include "tavex/base/text_lines_and_paths.h"
#include "tavex/fileformat/blocks.h"
#include "tavex/interchange/standard_hierarchy.h"
#include "tavex/scene/services.h"
#include "tavex/ui/dialogs/name_prompts.h"
#include "tavex/ui/library/library_palette.h"
#include "tavex/ui/panes/status_bar.h"
#include "tavex/ui/support/file_chooser.h"

namespace {

constexpr int16_t kFigureLibrary = 50, kNewFigures = 56;  // of the folders
constexpr int16_t kConvertedMeshes = 4, kScripts = 5;     // of the program
constexpr int16_t kHierarchyNotRead = 57, kFigureNotWritten = 58, kFolderNotMade = 35, kNoHierarchy = 68;
constexpr int16_t kDamagedHierarchy = 52;  // the texts behind it tell the problems -1, -2 and -3

bool HasFolder(const std::string& path) {
    const std::string folder = ProgramFilePath(path);
    if (host::FileExists(folder.c_str()) || host::CreateDirectoryA(folder.c_str(), nullptr)) return true;
    ShowWarningText(MessageText(kFolderNotMade, folder));
    return false;
}

bool TellUnlessWritten(bool isWritten, const std::string& path) {
    if (!isWritten) ShowWarningText(MessageText(kFigureNotWritten, path));
    return isWritten;
}

std::string StandardFile(const char* name) {
    return GetIndexedString(kFolderTexts, kScripts) + name;
}

}  // namespace

void CHierarchyBuilder::WriteFigureFile() {
    const std::string path = WriteFiles();
    if (path.empty()) return;
    AddFigureFile(document, path, EntryTitle(path));
    if (gServices.savePreview) gServices.savePreview(ProgramFilePath(path));
    gLibraries->ShowEntry(
        {LibraryKind::Figure, GetIndexedString(kFileNameTexts, kNewFigures), path.substr(path.rfind(':') + 1)});
}

std::string CHierarchyBuilder::WriteFiles() {
    const std::string subFolder = GetIndexedString(kFileNameTexts, kNewFigures);
    if (!HasFolder(LibraryPath(kFigureLibrary, "", subFolder))) return {};

    std::string name, path;
    for (;;) {
        if (!AskForName(&document, "Name of the new figure:", name)) return {};
        name = SafeFileName(name);
        if (name.empty()) return {};
        path = LibraryPath(kFigureLibrary, subFolder, name + ".cr2");
        if (!host::FileExists(ProgramFilePath(path).c_str())) break;
        CallAlertHook(AlertKind::Caution, kFigureExistsAlert);
    }
    if (HasSharedGeometry()) {
        const std::string folder = GetIndexedString(kFolderTexts, kConvertedMeshes);
        const std::string mesh = folder + name + ".obj";
        const std::string fullPath = ProgramFilePath(mesh);
        if (!HasFolder(folder) || !TellUnlessWritten(WriteObjFile(fullPath), fullPath)) return {};
        SetGeometryFile(mesh);
    }
    const std::string fullPath = ProgramFilePath(path);
    return TellUnlessWritten(CFigureBuilder::WriteFigureFile(fullPath), fullPath) ? path : std::string();
}

bool CHierarchyBuilder::ConvertHierarchyFile() {
    CFileChooser chooser({'THI '});
    if (!chooser.AskOpenFile("Convert hierarchy file")) return false;
    const std::string& path = chooser.ChosenPath();
    const std::unique_ptr<std::FILE, int (*)(std::FILE*)> file(host::OpenStream(path.c_str(), "r"), std::fclose);
    if (!file) {
        ShowWarningText(MessageText(kHierarchyNotRead, path));
        return false;
    }
    CTavexStatusBar status;
    status.SetText(" Hierarchy Conversion  ");
    const auto progress = [&](float share) { return status.SetProgress(share), int(status.UserCancelled()); };
    const int problem = ReadHierarchyFile(file.get(), path.substr(0, path.rfind('\\') + 1), progress);
    if (problem > 0) return false;  // it has been told
    if (!problem && HasParts()) return true;
    ShowWarningText(MessageText(problem ? int16_t(kDamagedHierarchy - problem) : kNoHierarchy, NameIn(path)));
    return false;
}

void CHierarchyBuilder::Build(std::span<actor* const> actors) {
    if (BuildFromActors(actors) == 0) WriteFigureFile();
}

void ConvertHierarchyFile(TUIDoc& document) {
    CHierarchyBuilder builder(document);
    if (builder.ConvertHierarchyFile()) builder.WriteFigureFile();
}

void ApplyStandardHierarchy(std::span<actor* const> actors) {
    CStdHierarchy standard;
    if (standard.ReadFigureLinks(StandardFile("StdHierarchy.txt"))) standard.ApplyLinks(actors);
}

void ApplyStandardGimbals(std::span<actor* const> actors) {
    CStdHierarchy standard;
    if (standard.ReadFigureLinks(StandardFile("StdHierarchy.txt")) &&
        standard.ReadGimbals(StandardFile("StdGimbals.txt")))
        standard.ApplyGimbals(actors);
}
