#include "tavex/ui/library/library_palette.h"

#include "macshim/toolbox.h"
#include "macshim/toolboxui/toolboxui.h"
#include "platform/files.h"
#include "tavex/app/document/tui_doc.h"
#include "tavex/app/document/ui_anim_controller.h"
#include "tavex/app/shell/tui_app.h"
#include "tavex/base/alert_hook.h"
#include "tavex/base/current_resource_file.h"
#include "tavex/base/resource_ids.h"
#include "tavex/base/text_lines_and_paths.h"
#include "tavex/fileformat/preferences.h"
#include "tavex/fileformat/scene_io.h"
#include "tavex/ui/dialogs/name_prompts.h"
#include "tavex/ui/library/docked_library.h"
#include "tavex/ui/library/library_panes.h"
#include "tavex/ui/manager/manager.h"
#include "tavex/ui/support/centred_alerts.h"
#include "tavex/ui/support/command_numbers.h"
#include "tavex/ui/support/pascal_strings.h"
#include "tavex/ui/support/popup_menus.h"

CLibraries* gLibraries = nullptr;

namespace {

constexpr int16_t kApplyText = 1, kChangeFigureText = 2, kNewLibraryText = 7;
constexpr int16_t kNoFolders = 27, kFolderNotMade = 35, kNotDeleted = 33;  // messages

constexpr int16_t kIndexId = 1001;
constexpr size_t kIndexSize = 264, kIndexName = 2;

// Libraries are remembered in the program's own resource file. A scene leaves that of its figure in front.
int16_t programResources = -1;

std::string RememberedLibrary(LibraryKind kind) {
    const CurrentResourceFile own(programResources);
    const Handle stored = GetResource(InfoOf(kind).indexType, kIndexId);
    if (!stored || GetHandleSize(stored) < Size(kIndexSize)) return {};
    const char* name = *stored + kIndexName;
    return {name, strnlen(name, 255)};
}

void ForgetLibrary(LibraryKind kind) {
    const CurrentResourceFile own(programResources);
    const Handle stored = Get1Resource(InfoOf(kind).indexType, kIndexId);
    if (!stored) return;
    RemoveResource(stored);
    DisposeHandle(stored);
}

bool HasFolder(const std::string& path) {
    return host::FileExists(ProgramFilePath(path).c_str());
}

TUIDoc* OpenDocument() {
    return gTavex ? gTavex->document : nullptr;
}

void StopPlaying() {
    auto* player = dynamic_cast<TUIAnimController*>(gCurrentAnimController);
    if (player && player->IsPlaying()) player->Stop(false);
}

}  // namespace

void CLibraries::Init(CDirectorOwner* chief) {
    programResources = CurResFile();  // no scene has been read yet
    CFloatDirector::Init(chief);
    RegisterLibraryPaneClasses();
    BuildWindow(kView);
    table = &Item<CLibraryTable>(kTable);
    table->SetDoubleClickCommand(cmdApplyEntry);
    popup = &Item<CPopupPane>(kLibraryPopup);
    preview = &Item<CLibPreviewPane>(kPreview);
    (new CLibrariesT3)->Init(this);  // it goes with this one
}

void CLibraries::OpenPalette() {
    SelectKind(LibraryKind::Pose);  // its files may have changed
    if (!Entries()) return;
    OpenAt(gPreferences.libraryPaletteLoc);
    window->Select();
}

void CLibraries::KeepPlace() const {
    const Rect place = window->GetBounds();
    gPreferences.libraryPaletteLoc = {place.top, place.left};
    gPreferences.libraryPaletteOn = window->IsVisible();
}

void CLibraries::CloseWindow(CWindow* closing) {
    CFloatDirector::CloseWindow(closing);
    KeepPlace();  // and that it is closed: the next document leaves it so
}

void CLibraries::DoCommand(int32_t command, intptr_t extra) {
    for (const LibraryKind each : kLibraryKinds)
        if (InfoOf(each).selectCommand == command) return SwitchKind(each);
    switch (command) {
        case cmdApplyEntry:
        case cmdApplyRightHand:
        case cmdApplyLeftHand: return ApplyEntry(command);
        case cmdAddLibraryFigure: return AddFigure();
        case cmdStoreEntry:
        case cmdStoreLeftHand:
        case cmdStoreRightHand: return AddToLibrary(command);
        case cmdDeleteEntry: return DeleteEntry();
        case cmdSortEntries:
        case cmdSortEntriesDown: return SortEntries(command == cmdSortEntries);
        case cmdToggleLibraries: return CFloatDirector::DoCommand(cmdLibraries, extra);
        default: CFloatDirector::DoCommand(command, extra);
    }
}

void CLibraries::UpdateMenus() {
    CFloatDirector::UpdateMenus();
    for (const auto& [first, last] :
         {std::pair(cmdApplyEntry, cmdSelectCameras), std::pair(cmdAddLibraryFigure, cmdAddLibraryFigure),
          std::pair(cmdSelectHands, cmdStoreRightHand)})
        for (int32_t command = first; command <= last; ++command) gBartender->Enable(command);
}

void CLibraries::ProviderChanged(CCollaborator* provider, int32_t reason, void* info) {
    if (provider == popup && reason == kPopupChosen) return ChooseLibrary(*static_cast<int16_t*>(info));
    if (provider == table && reason == kRowChosen) return StopPlaying(), ShowSelectedEntry();
    CFloatDirector::ProviderChanged(provider, reason, info);
}

// ---- Kinds and their libraries

void CLibraries::SwitchKind(LibraryKind wanted) {
    if (kind != wanted || !Current().entries) SelectKind(wanted);
}

void CLibraries::SelectKind(LibraryKind wanted) {
    kind = wanted;
    if (auto* button = window->Find<CPictureButton>(InfoOf(kind).button)) button->SetValue(1);
    OpenCurrentLibrary();
}

void CLibraries::OpenCurrentLibrary() {
    if (!EnsureLibraryFolders()) {
        ShowWarningText(MessageText(kNoFolders));
        window->Hide();
        return;
    }
    std::string& library = Current().library;
    if (library.empty()) library = RememberedLibrary(kind);
    if (library.empty() || !HasFolder(LibraryFolder(kind, library))) {
        ForgetLibrary(kind);
        library = GetIndexedString(kFileNameTexts, InfoOf(kind).defaultLibrary);
        if (!MakeLibraryFolder(kind, library)) library.clear();
    }
    FillLibraryPopup();
    RebuildEntryList();
}

// In the program's own resource file, for the next start. Where that can't be written it is not kept.
void CLibraries::SaveLibraryIndex() const {
    const CurrentResourceFile own(programResources);
    const std::string& library = GetLibraryName();
    if (RememberedLibrary(kind) == library) return;
    ForgetLibrary(kind);
    const Handle made = NewHandleClear(kIndexSize);
    if (!made) return;
    memcpy(*made + kIndexName, library.data(), std::min<size_t>(library.size(), 255));
    AddResource(made, InfoOf(kind).indexType, kIndexId, ToolboxText(InfoOf(kind).indexName));
    UpdateResFile(CurResFile());
}

bool CLibraries::AskLibraryFileName() {
    constexpr int16_t kPrompt = 128;
    if (kind == LibraryKind::Pose) return false;
    const StringHandle prompt = GetString(kPrompt);
    SFReply reply = {};
    SFPutFile({}, prompt ? *prompt : ToolboxText().text,
              ToolboxText(GetIndexedString(kFileNameTexts, InfoOf(kind).defaultLibrary)), nullptr, &reply);
    if (!reply.good) return false;
    SaveLibraryIndex();
    RebuildEntryList();
    return true;
}

void CLibraries::ReopenLibrary() {
    OpenCurrentLibrary();
}

// The libraries, a line, and what makes a new one.
void CLibraries::FillLibraryPopup() {
    ClearLibraryPopup();
    for (const std::string& name : LibrariesOf(kind)) InsertLibraryPopupName(name);
    PopupPaneAddSeparator(popup);
    InsertLibraryPopupName(GetIndexedString(kLibraryTexts, kNewLibraryText));
    ShowLibraryName(GetLibraryName());
}

void CLibraries::ClearLibraryPopup() {
    PopupPaneClear(popup);
}

void CLibraries::InsertLibraryPopupName(const std::string& name) {
    PopupPaneAddUnique(popup, name);
}

void CLibraries::ShowLibraryName(const std::string& name) {
    PopupPaneSelectText(popup, name);
}

void CLibraries::ChooseLibrary(int item) {
    const std::string name = PopupPaneGetItemText(popup, item);
    const bool isLibrary = item <= popup->Menu()->Count() - 2;
    if (!isLibrary) ShowLibraryName(GetLibraryName());  // it stays the current one
    if (item == popup->Menu()->Count()) return AskNewLibrary();
    if (!isLibrary) return;
    Current().library = name;
    RebuildEntryList();
    SaveLibraryIndex();
}

void CLibraries::AskNewLibrary() {
    CLibName dialog;
    dialog.Init(this);
    if (dialog.RunModal() != cmdOK) return;
    const std::string name = SafeFileName(dialog.GetName());
    const std::vector<std::string> present = LibrariesOf(kind);
    const auto same =
        std::ranges::find_if(present, [&](const std::string& each) { return StrEqualNoCase(each, name); });
    if (!name.empty()) NewLibrary(same == present.end() ? name : *same);  // "mine" is the folder "Mine"
}

bool CLibraries::NewLibrary(const std::string& name) {
    if (!MakeLibraryFolder(kind, name)) {
        ShowWarningText(MessageText(kFolderNotMade, ProgramFilePath(LibraryFolder(kind, name))));
        return false;
    }
    Current().library = name;
    SaveLibraryIndex();
    ReopenLibrary();
    return true;
}

// ---- Entries

void CLibraries::RebuildEntryList() {
    auto entries = NewLibraryArray(kind);
    entries->FillFromFolder(GetLibraryName());
    entries->SortByName(true);
    table->SetArray(entries.get());
    Item<CLibraryName>(kCaption).RefreshName(GetLibraryName());
    Current().entries = std::move(entries);
    table->ScrollTo({}, true);
    table->SelectRow(0, true);
    ShowSelectedEntry();
}

LibraryEntry CLibraries::SelectedEntry() const {
    const int32_t row = table->SelectedRow();
    return {kind, GetLibraryName(), row < 0 || !Entries() ? std::string() : Entries()->NameAt(row + 1)};
}

void CLibraries::ShowEntry(const LibraryEntry& entry) {
    if (gInterfaceManager) return gLibrariesT3->ShowEntry(entry);
    if (!window->IsVisible()) OpenPalette();
    SwitchKind(entry.kind);
    if (NewLibrary(entry.library)) SelectEntry(entry.name);
}

void CLibraries::SelectEntry(std::string_view name) {
    if (!Entries()) return;                                  // its folder can't be made
    table->SelectRow(Entries()->FindEntry(name) - 1, true);  // no other one in place of what is not there
    table->ScrollToSelection();
}

void CLibraries::ShowSelectedEntry() {
    const LibraryEntry entry = SelectedEntry();
    preview->ShowEntry(entry.name.empty() ? std::string() : entry.Path());
    ArrangeButtons();
}

// Those of the kind stand below each other.
void CLibraries::ArrangeButtons() {
    enum Where { kOthers = 1, kFigures = 2, kHands = 4, kEverywhere = 7 };
    enum Needs { kEntry = 1, kFigure = 2 };
    static constexpr struct {
        int32_t item;
        int where, needs;
    } kButtons[] = {
        {kApply, kOthers | kFigures, kEntry | kFigure},
        {kApplyLeft, kHands, kEntry | kFigure},
        {kApplyRight, kHands, kEntry | kFigure},
        {kAddFigure, kFigures, kEntry},
        {kStore, kOthers | kFigures, kFigure},
        {kStoreLeft, kHands, kFigure},
        {kStoreRight, kHands, kFigure},
        {kDelete, kEverywhere, kEntry},
    };
    const int where = kind == LibraryKind::Figure ? kFigures : kind == LibraryKind::Hand ? kHands : kOthers;
    const TUIDoc* document = OpenDocument();
    const bool hasFigure = !NeedsFigure(kind) || (document && document->currentFigure);
    const bool hasEntry = table->SelectedRow() >= 0;
    int32_t top = Item<CPane>(kApply).GetPlace().v;
    for (const auto& each : kButtons) {
        auto* button = &Item<CLibraryButton>(each.item);
        if (!(each.where & where)) {
            button->Hide();
            continue;
        }
        constexpr int kGap = 2;
        button->Place(button->GetPlace().h, std::exchange(top, top + button->Height() + kGap), true);
        button->Show();
        const bool isUsable = (hasEntry || !(each.needs & kEntry)) && (hasFigure || !(each.needs & kFigure));
        isUsable ? button->Activate() : button->Deactivate();
    }
    const int16_t caption = kind == LibraryKind::Figure ? kChangeFigureText : kApplyText;
    Item<CLibraryButton>(kApply).SetTitle(ToolboxText(GetIndexedString(kLibraryTexts, caption)));
}

void CLibraries::SortEntries(bool ascending) {
    if (!Current().entries) return;
    const std::string selected = SelectedEntry().name;
    Current().entries->SortByName(ascending);
    SelectEntry(selected);
}

void CLibraries::ApplyEntry(int32_t command) {
    TUIDoc* document = OpenDocument();
    const LibraryEntry entry = SelectedEntry();
    if (!document || entry.name.empty()) return;
    StopPlaying();
    ApplyLibraryEntry(*document, entry, command == cmdApplyLeftHand ? HandSide::Left : HandSide::Right);
}

void CLibraries::ApplyFirstPose() {
    SwitchKind(LibraryKind::Pose);
    table->SelectRow(0, true);
    ApplyEntry(cmdApplyEntry);
}

void CLibraries::AddFigure() {
    const LibraryEntry entry = SelectedEntry();
    if (!OpenDocument() || kind != LibraryKind::Figure || entry.name.empty()) return;
    StopPlaying();
    AddLibraryFigure(*OpenDocument(), entry);
}

void CLibraries::AddToLibrary(int32_t command) {
    TUIDoc* document = OpenDocument();
    StopPlaying();
    LibraryEntry entry{kind, GetLibraryName()};
    if (!document ||
        !SaveLibraryEntry(*document, entry, command == cmdStoreLeftHand ? HandSide::Left : HandSide::Right))
        return;
    RebuildEntryList();
    SelectEntry(entry.name);
}

void CLibraries::DeleteEntry() {
    const LibraryEntry entry = SelectedEntry();
    if (entry.name.empty()) return;
    StopPlaying();
    if (AskToDelete(EntryTitle(entry.name), Deleted::FromLibrary)) DeleteEntryFiles(entry);
}

void CLibraries::DeleteEntryFiles(const LibraryEntry& entry) {
    const std::string path = ProgramFilePath(entry.Path());
    if (!host::DeleteFileA(path.c_str()) && host::FileExists(path.c_str())) {
        ShowWarningText(MessageText(kNotDeleted, path));
        return;
    }
    host::DeleteFileA(SetPathExtension(path, "rsr").c_str());
    const int32_t row = table->SelectedRow();
    Current().entries->Remove(row + 1);
    table->SelectRow(std::min(row, Entries()->Count() - 1), true);
    ShowSelectedEntry();
}
