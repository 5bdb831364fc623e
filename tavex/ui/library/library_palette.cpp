#include "tavex/ui/library/library_palette.h"

#include "classlib/application.h"
#include "classlib/dialog.h"
#include "classlib/popup.h"
#include "classlib/text.h"
#include "classlib/view_loader.h"
#include "macshim/toolbox.h"
#include "macshim/toolboxui/toolboxui.h"
#include "platform/files.h"
#include "tavex/app/document/tui_doc.h"
#include "tavex/app/document/ui_anim_controller.h"
#include "tavex/app/shell/tui_app.h"
#include "tavex/base/alert_hook.h"
#include "tavex/base/resource_ids.h"
#include "tavex/base/text_lines_and_paths.h"
#include "tavex/fileformat/preferences.h"
#include "tavex/fileformat/scene_io.h"
#include "tavex/ui/library/docked_library.h"
#include "tavex/ui/library/library_panes.h"
#include "tavex/ui/manager/manager.h"
#include "tavex/ui/support/command_numbers.h"
#include "tavex/ui/support/pascal_strings.h"
#include "tavex/ui/support/popup_menus.h"

CLibraries* gLibraries = nullptr;

namespace {

constexpr int32_t kView = 40 * 256;
enum Item : int32_t {
    kTable = kView + 2,
    kApply = kView + 3,
    kStore = kView + 4,
    kDelete = kView + 5,
    kLibraryPopup = kView + 12,
    kAddFigure = kView + 13,
    kPreview = kView + 14,
    kApplyLeft = kView + 20,
    kApplyRight,
    kStoreLeft,
    kStoreRight,
};

constexpr int16_t kApplyText = 1, kChangeFigureText = 2, kNewLibraryText = 7;
constexpr int16_t kNoFolders = 27, kFolderNotMade = 35, kNotDeleted = 33;  // messages

constexpr int16_t kIndexId = 1001;
constexpr size_t kIndexSize = 264, kIndexName = 2;

std::string RememberedLibrary(LibraryKind kind) {
    const Handle stored = GetResource(InfoOf(kind).indexType, kIndexId);
    if (!stored || GetHandleSize(stored) < Size(kIndexSize)) return {};
    const char* name = *stored + kIndexName;
    return {name, strnlen(name, 255)};
}

void ForgetLibrary(LibraryKind kind) {
    const Handle stored = Get1Resource(InfoOf(kind).indexType, kIndexId);
    if (!stored) return;
    RemoveResource(stored);
    DisposeHandle(stored);
}

// In the program's own resource file, for the next start. Where that can't be written it is not kept.
void RememberLibrary(LibraryKind kind, const std::string& library) {
    if (RememberedLibrary(kind) == library) return;
    ForgetLibrary(kind);
    const Handle made = NewHandleClear(kIndexSize);
    if (!made) return;
    memcpy(*made + kIndexName, library.data(), std::min<size_t>(library.size(), 255));
    AddResource(made, InfoOf(kind).indexType, kIndexId, ToolboxText(InfoOf(kind).indexName));
    UpdateResFile(CurResFile());
}

bool HasFolder(const std::string& path) {
    return host::FileExists(ProgramFilePath(path).c_str());
}

class CLibName : public CDialogDirector {
  public:
    void Init(CDirectorOwner* chief) override {
        CDialogDirector::Init(chief);
        BuildFrom("LibName");
        field = Window()->Find<CDialogText>(48 * 256 + 4);
        field->SetRequired(true);
    }
    std::string Name() const {
        Str255 text;
        field->GetText(text);
        return SafeFileName(WindowsText(text));
    }

  private:
    CDialogText* field = nullptr;
};

TUIDoc* OpenDocument() {
    return gTavex ? gTavex->document : nullptr;
}

void StopPlaying() {
    auto* player = dynamic_cast<TUIAnimController*>(gCurrentAnimController);
    if (player && player->IsPlaying()) player->Stop(false);
}

}  // namespace

void CLibraries::Init(CDirectorOwner* chief) {
    CFloatDirector::Init(chief);
    RegisterLibraryPaneClasses();
    SetWindow(LoadView("Libraries", this));
    table = window->Find<CLibraryTable>(kTable);
    table->SetDoubleClickCommand(cmdApplyEntry);
    popup = window->Find<CPopupPane>(kLibraryPopup);
    preview = window->Find<CLibPreviewPane>(kPreview);
    (new CLibrariesT3)->Init(this);  // it goes with this one
}

void CLibraries::OpenPalette() {
    SelectKind(LibraryKind::Pose);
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
        if (InfoOf(each).selectCommand == command) return SelectKind(each);
    switch (command) {
        case cmdApplyEntry:
        case cmdApplyRightHand:
        case cmdApplyLeftHand:
        case cmdAddLibraryFigure: return Apply(command);
        case cmdStoreEntry:
        case cmdStoreLeftHand:
        case cmdStoreRightHand: return Save(command);
        case cmdDeleteEntry: return DeleteEntry();
        case cmdSortEntries:
        case cmdSortEntriesDown: return Sort(command == cmdSortEntries);
        case cmdToggleLibraries: return CFloatDirector::DoCommand(cmdLibraries, extra);
        default: CFloatDirector::DoCommand(command, extra);
    }
}

void CLibraries::UpdateMenus() {
    CFloatDirector::UpdateMenus();
    for (int32_t command = cmdApplyEntry; command <= cmdSelectCameras; ++command) gBartender->Enable(command);
}

void CLibraries::ProviderChanged(CCollaborator* provider, int32_t reason, void* info) {
    if (provider == popup && reason == kPopupChosen) return ChooseLibrary(*static_cast<int16_t*>(info));
    if (provider == table && reason == kRowChosen) return ShowSelectedEntry();
    CFloatDirector::ProviderChanged(provider, reason, info);
}

// ---- Kinds and their libraries

void CLibraries::SelectKind(LibraryKind wanted) {
    if (std::exchange(kind, wanted) == wanted && Current().entries) return;
    if (auto* button = window->Find<CPictureButton>(InfoOf(kind).button)) button->SetValue(1);
    OpenCurrentLibrary();
}

void CLibraries::OpenCurrentLibrary() {
    if (!MakeLibraryFolder(kind)) {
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

void CLibraries::ReopenLibrary() {
    OpenCurrentLibrary();
}

void CLibraries::FillLibraryPopup() {
    PopupPaneClear(popup);
    for (const std::string& name : LibrariesOf(kind)) PopupPaneAddUnique(popup, name);
    PopupPaneAddSeparator(popup);
    PopupPaneAddUnique(popup, GetIndexedString(kLibraryTexts, kNewLibraryText));
    PopupPaneSelectText(popup, LibraryName());
}

void CLibraries::ChooseLibrary(int item) {
    const std::string name = PopupPaneGetItemText(popup, item);
    const bool isLibrary = item <= popup->Menu()->Count() - 2;
    if (!isLibrary) PopupPaneSelectText(popup, LibraryName());  // it stays the current one
    if (item == popup->Menu()->Count()) return AskNewLibrary();
    if (!isLibrary) return;
    Current().library = name;
    RebuildEntryList();
    RememberLibrary(kind, name);
}

void CLibraries::AskNewLibrary() {
    CLibName dialog;
    dialog.Init(this);
    if (dialog.RunModal() == cmdOK && !dialog.Name().empty()) NewLibrary(dialog.Name());
}

bool CLibraries::NewLibrary(const std::string& name) {
    if (!MakeLibraryFolder(kind, name)) {
        ShowWarningText(MessageText(kFolderNotMade, ProgramFilePath(LibraryFolder(kind, name))));
        return false;
    }
    Current().library = name;
    RememberLibrary(kind, name);
    ReopenLibrary();
    return true;
}

// ---- Entries

void CLibraries::RebuildEntryList() {
    auto entries = std::make_unique<CLibraryArray>(kind);
    entries->FillFromFolder(LibraryName());
    entries->SortByName(true);
    table->SetArray(entries.get());
    Current().entries = std::move(entries);
    table->ScrollTo({}, true);
    table->SelectRow(0, true);
    ShowSelectedEntry();
}

LibraryEntry CLibraries::SelectedEntry() const {
    const int32_t row = table->SelectedRow();
    return {kind, LibraryName(), row < 0 || !Entries() ? std::string() : Entries()->NameAt(row + 1)};
}

void CLibraries::ShowEntry(const LibraryEntry& entry) {
    if (gInterfaceManager) return gLibrariesT3->ShowEntry(entry);
    if (!window->IsVisible()) OpenPalette();
    SelectKind(entry.kind);
    if (NewLibrary(entry.library)) SelectEntry(entry.name);
}

void CLibraries::SelectEntry(std::string_view name) {
    table->SelectRow(std::max(Entries()->FindEntry(name) - 1, 0), true);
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
    int32_t top = window->Find<CPane>(kApply)->GetPlace().v;
    for (const auto& each : kButtons) {
        auto* button = window->Find<CLibraryButton>(each.item);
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
    window->Find<CLibraryButton>(kApply)->SetTitle(ToolboxText(GetIndexedString(kLibraryTexts, caption)));
}

void CLibraries::Sort(bool ascending) {
    if (!Current().entries) return;
    const std::string selected = SelectedEntry().name;
    Current().entries->SortByName(ascending);
    SelectEntry(selected);
}

void CLibraries::Apply(int32_t command) {
    TUIDoc* document = OpenDocument();
    const LibraryEntry entry = SelectedEntry();
    if (!document || entry.name.empty()) return;
    StopPlaying();
    if (command == cmdAddLibraryFigure) return AddLibraryFigure(*document, entry);
    ApplyLibraryEntry(*document, entry, command == cmdApplyLeftHand ? HandSide::Left : HandSide::Right);
}

void CLibraries::Save(int32_t command) {
    TUIDoc* document = OpenDocument();
    StopPlaying();
    LibraryEntry entry{kind, LibraryName()};
    if (!document ||
        !SaveLibraryEntry(*document, entry, command == cmdStoreLeftHand ? HandSide::Left : HandSide::Right))
        return;
    table->ForgetPicture(entry.Path());
    RebuildEntryList();
    SelectEntry(entry.name);
}

void CLibraries::DeleteEntry() {
    constexpr int16_t kReallyDelete = 134, kYes = 1;
    const LibraryEntry entry = SelectedEntry();
    if (entry.name.empty() || CallAlertHook(AlertKind::Caution, kReallyDelete) != kYes) return;
    const std::string path = ProgramFilePath(entry.Path());
    if (!host::DeleteFileA(path.c_str()) && host::FileExists(path.c_str())) {
        ShowWarningText(MessageText(kNotDeleted, path));
        return;
    }
    host::DeleteFileA(SetPathExtension(path, "rsr").c_str());
    table->ForgetPicture(entry.Path());
    const int32_t row = table->SelectedRow();
    Current().entries->Remove(row + 1);
    table->SelectRow(std::min(row, Entries()->Count() - 1), true);
    ShowSelectedEntry();
}
