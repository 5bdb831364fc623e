#include "tavex/ui/library/docked_library.h"

#include <sstream>

#include "classlib/desktop.h"
#include "classlib/view_loader.h"
#include "macshim/toolbox.h"
#include "platform/streams.h"
#include "tavex/app/document/tui_doc.h"
#include "tavex/app/shell/tui_app.h"
#include "tavex/base/alert_hook.h"
#include "tavex/base/resource_ids.h"
#include "tavex/base/text_lines_and_paths.h"
#include "tavex/fileformat/preferences.h"
#include "tavex/fileformat/scene_io.h"
#include "tavex/scene/actor/actor.h"
#include "tavex/scene/channels/channel.h"
#include "tavex/scene/figure/clothes.h"
#include "tavex/scene/globals.h"
#include "tavex/ui/library/library_palette.h"
#include "tavex/ui/library/library_panes.h"
#include "tavex/ui/manager/manager.h"
#include "tavex/ui/panes/sketch_pane.h"
#include "tavex/ui/support/centred_alerts.h"
#include "tavex/ui/support/command_numbers.h"
#include "tavex/ui/support/popup_menu.h"

CLibrariesT3* gLibrariesT3 = nullptr;

namespace {

constexpr int32_t kPane = 328 * 256 + 1;
constexpr int16_t kApplyText = 1, kChangeFigureText = 2, kNewLibraryText = 7;

// A pose of several frames says so near its beginning.
int FrameCountOf(const LibraryEntry& entry) {
    constexpr int kLinesToRead = 15;
    const std::unique_ptr<std::FILE, int (*)(std::FILE*)> file(
        host::OpenStream(ProgramFilePath(entry.Path()).c_str(), "r"), std::fclose);
    char line[256];
    for (int i = 0; file && i < kLinesToRead && std::fgets(line, sizeof line, file.get()); ++i) {
        std::istringstream words(line);
        std::string keyword;
        if (int count = 0; words >> keyword >> count && keyword == "clearFigureKeys") return count;
    }
    return 0;
}

ImageRef MakeEntryPreviewImage(const LibraryEntry& entry) {
    constexpr int32_t kCameraFrame = 17182;
    const InterfacePicture stored = LoadEntryPicture(entry.Path());
    if (!stored) return nullptr;
    const TVLImage picture(stored.width, stored.height, 32, true, VLImageMemory::Plain);
    if (!picture.IsValid()) return nullptr;
    for (int y = 0; y < stored.height; ++y)
        std::copy_n(&stored.pixels[size_t(y) * stored.width], stored.width, picture.PixelMap().At<uint32_t>(0, y));
    if (const ImageRef frame = entry.kind == LibraryKind::Camera ? LoadInterfaceMask(kCameraFrame) : nullptr)
        TVLBlitter().PaintThroughMask(picture.PixelMap(), nullptr, frame->PixelMap(), nullptr, 0xFFFFFFFF);
    return WithDropShadow(picture);
}

actor* ChosenHand() {
    if (!gCurrentActor) return nullptr;
    const bool isHand = gCurrentActor->HasBaseName("lHand") || gCurrentActor->HasBaseName("rHand");
    return isHand ? gCurrentActor.Get() : gCurrentActor->HandAncestor();
}

// The command for the hand that is chosen, or that the user names; 0 for none.
int32_t CommandForHand(int32_t command) {
    constexpr int16_t kQuestion = 136, kRight = 1, kLeft = 2;
    actor* const hand = ChosenHand();
    const int16_t side = hand ? hand->HasBaseName("lHand") ? kLeft : kRight : ShowAlert(kQuestion, AlertSign::Question);
    if (side != kLeft && side != kRight) return 0;
    if (command == cmdApplyEntry) return side == kLeft ? cmdApplyLeftHand : cmdApplyRightHand;
    return side == kLeft ? cmdStoreLeftHand : cmdStoreRightHand;
}

// Whether the scene has what an entry of the kind is given to, and what one is made of.
struct KindUse {
    bool canApply, canStore;
};

KindUse UseOf(LibraryKind kind, const TUIDoc& document) {
    const figure* const person = WearerOf(document.currentFigure);
    actor* const head = person ? person->PartNamed("head") : nullptr;
    const bool isProp = gCurrentActor && gCurrentActor->IsKindOf(kAnyProp);
    switch (kind) {
        case LibraryKind::Pose:
        case LibraryKind::Figure: return {document.currentFigure != nullptr, document.currentFigure != nullptr};
        case LibraryKind::Face: {
            const bool hasFace = head && head->FindChannelById(kTargetGeomId);
            return {hasFace, hasFace};
        }
        case LibraryKind::Hair: return {head != nullptr, isProp};
        case LibraryKind::Prop: return {true, isProp};
        default: return {true, true};
    }
}

}  // namespace

CPictureList::Preview MakeEntryPreview(const LibraryEntry& entry) {
    const int frames = FrameCountOf(entry);
    return {MakeEntryPreviewImage(entry), frames < 2 ? "" : std::to_string(frames)};
}

// ---- Life ----

void CLibrariesT3::Init(CDirectorOwner* chief) {
    CFloatDirector::Init(chief);
    RegisterSketchPanes();
    SetWindow(LoadView("LibrariesT3", this));
    pane = window->Find<CVeskPane>(kPane);
    BuildElements();
    Dock();
    gLibrariesT3 = this;
}

CLibrariesT3::~CLibrariesT3() {
    if (gLibrariesT3 == this) gLibrariesT3 = nullptr;
}

void CLibrariesT3::Open() {
    if (IsOpen()) return;
    Dock();
    if (header->IsShown()) ShowKind(kind);
    window->Show();
    window->Select();
    gPreferences.libraryPaletteOn = true;
    if (gInterfaceManager) gInterfaceManager->Relayout();
    Refresh();
}

bool CLibrariesT3::Close(bool) {
    if (!IsOpen()) return true;
    window->Hide();
    gPreferences.libraryPaletteOn = false;
    if (gInterfaceManager) gInterfaceManager->Relayout();
    return true;
}

void CLibrariesT3::Refresh() {
    if (!IsOpen()) return;
    Dock();
    UpdateLibraryButtons();
}

// ---- Kinds, libraries, entries ----

void CLibrariesT3::ShowKind(LibraryKind wanted) {
    constexpr int16_t kNoFolders = 27;
    if (!EnsureLibraryFolders()) {
        ShowWarningText(MessageText(kNoFolders));
        gPreferences.libraryPaletteOn = false;
        return;
    }
    kind = wanted;
    std::string& library = Current().library;
    const std::vector<std::string> libraries = LibrariesOf(kind);
    if (!std::ranges::count(libraries, library))
        library = kind == LibraryKind::Figure ? GetIndexedString(kFileNameTexts, InfoOf(kind).defaultLibrary)
                  : libraries.empty()         ? ""
                                              : std::ranges::min(libraries);
    RebuildEntryList();

    std::vector<LibraryEntry> all;
    std::vector<std::string> names;
    for (int32_t i = 1; i <= Current().entries->Count(); ++i) {
        const std::string file = Current().entries->NameAt(i), name = file.substr(file.rfind(':') + 1);
        all.push_back({kind, library, file});
        names.push_back(name.size() > 4 && name[name.size() - 4] == '.' ? name.substr(0, name.size() - 4) : name);
    }
    ShowKindPictures(kind);
    title->SetText(library);
    buttons[0][0]->caption =
        GetIndexedString(kLibraryTexts, kind == LibraryKind::Figure ? kChangeFigureText : kApplyText);
    entries->SetItems(std::move(names), [all](int index) { return MakeEntryPreview(all[size_t(index)]); });
    UpdateLibraryButtons();
}

void CLibrariesT3::RebuildEntryList() {
    auto read = NewLibraryArray(kind);
    if (!Current().library.empty()) read->FillFromFolder(Current().library);
    read->SortByName(true);
    Current().entries = std::move(read);
}

void CLibrariesT3::ShowEntry(const LibraryEntry& entry) {
    Open();
    shelves[size_t(entry.kind) - 1].library = entry.library;
    ShowKind(entry.kind);
    entries->Select(Current().entries->FindEntry(entry.name) - 1);
}

// The last one makes a new library.
std::vector<std::string> CLibrariesT3::FillLibraryMenu() {
    std::vector<std::string> texts = LibrariesOf(kind);
    std::ranges::sort(texts);
    if (!texts.empty()) texts.emplace_back();
    texts.push_back(GetIndexedString(kLibraryTexts, kNewLibraryText));
    return texts;
}

void CLibrariesT3::ChooseLibrary() {
    const std::vector<std::string> texts = FillLibraryMenu();
    const auto current = std::ranges::find(texts, Current().library) - texts.begin();
    TUIPopupMenu menu(texts);
    if (size_t(current) + 2 < texts.size()) menu.SetCheck(int16_t(current + 1));
    const int16_t item = menu.PopUp(pane->ToScreen(title->Bounds().TopLeft()));
    if (item < 1) return;
    if (size_t(item) < texts.size()) {
        Current().library = texts[size_t(item - 1)];
    } else {
        SyncFloatingPalette({});
        gLibraries->AskNewLibrary();
        Current().library = gLibraries->GetLibraryName();
    }
    ShowKind(kind);
}

// ---- What is done with entries ----

void CLibrariesT3::PerformEntryCommand(int32_t command) {
    const bool stores = command == cmdStoreEntry, deletes = command == cmdDeleteEntry;
    const bool isSelected = entries->Selected() != CPictureList::kNone;
    if (!isSelected && !stores) return SysBeep(1);
    if (kind == LibraryKind::Hand && (command == cmdApplyEntry || command == cmdStoreEntry))
        command = CommandForHand(command);
    if (!command) return;

    SyncFloatingPalette(isSelected ? Current().entries->NameAt(entries->Selected() + 1) : "");
    if (!stores && gLibraries->SelectedEntry().name.empty()) {  // another copy of the program has deleted it
        if (!deletes)
            ShowNotOpened(ProgramFilePath(Current().entries->PathAt(entries->Selected() + 1)),
                          "It is no longer there.");
        return ShowKind(kind);
    }
    gLibraries->DoCommand(command);
    if (!stores && !deletes) return;
    ShowKind(kind);
    entries->Select(Current().entries->FindEntry(gLibraries->SelectedEntry().name) - 1);
}

void CLibrariesT3::SyncFloatingPalette(std::string_view entry) {
    gLibraries->DoCommand(InfoOf(kind).selectCommand);
    if (!Current().library.empty()) gLibraries->NewLibrary(Current().library);
    gLibraries->SelectEntry(entry);
}

void CLibrariesT3::UpdateLibraryButtons() {
    const TUIDoc* document = gTavex->document;
    const KindUse use = document ? UseOf(kind, *document) : KindUse{};
    const bool isSelected = entries->Selected() != CPictureList::kNone;
    const bool shown[] = {isSelected && use.canApply, isSelected && kind == LibraryKind::Figure && document,
                          use.canStore, isSelected};
    for (size_t i = 0; i < buttons.size(); ++i)
        for (CInterfaceElement* part : buttons[i]) part->SetVisible(shown[i]);
}
