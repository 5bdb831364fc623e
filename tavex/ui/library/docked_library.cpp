#include "tavex/ui/library/docked_library.h"

#include <sstream>

#include "classlib/desktop.h"
#include "classlib/view_loader.h"
#include "macshim/toolbox.h"
#include "platform/streams.h"
#include "tavex/app/document/tui_doc.h"
#include "tavex/app/shell/tui_app.h"
#include "tavex/base/resource_ids.h"
#include "tavex/base/text_lines_and_paths.h"
#include "tavex/fileformat/preferences.h"
#include "tavex/fileformat/scene_io.h"
#include "tavex/scene/actor/actor.h"
#include "tavex/scene/channels/channel.h"
#include "tavex/scene/globals.h"
#include "tavex/ui/library/library_palette.h"
#include "tavex/ui/library/library_panes.h"
#include "tavex/ui/manager/manager.h"
#include "tavex/ui/panes/sketch_pane.h"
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

ImageRef PictureOf(const LibraryEntry& entry) {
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

// The command for the hand that the user names; 0 for none.
int32_t AskForHand(int32_t command) {
    constexpr int16_t kDialog = 136, kCancel = 1, kLeft = 2, kRight = 3;
    gDecorator->PositionDialog('DLOG', kDialog);
    const DialogPtr dialog = GetNewDialog(kDialog, nullptr, kInFront);
    if (!dialog) return 0;
    int16_t item = 0;
    while (item < kCancel || item > kRight) ModalDialog(nullptr, &item);
    DisposeDialog(dialog);
    ForceNextPrepare();
    if (item == kCancel) return 0;
    if (command == cmdApplyEntry) return item == kLeft ? cmdApplyLeftHand : cmdApplyRightHand;
    return item == kLeft ? cmdStoreLeftHand : cmdStoreRightHand;
}

// Whether the scene has what an entry of the kind is given to, and what one is made of.
struct KindUse {
    bool canApply, canStore;
};

KindUse UseOf(LibraryKind kind, const TUIDoc* document) {
    if (!document) return {false, false};
    actor* const head = document->FindActor("head");
    const bool isProp = gCurrentActor && gCurrentActor->IsKindOf(kAnyProp);
    switch (kind) {
        case LibraryKind::Pose:
        case LibraryKind::Figure:
        case LibraryKind::Hand: return {document->currentFigure != nullptr, document->currentFigure != nullptr};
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
    return {PictureOf(entry), frames < 2 ? "" : std::to_string(frames)};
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
    if (header->IsShown()) ShowKind(gLibraries->CurrentKind());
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

void CLibrariesT3::ShowKind(LibraryKind kind) {
    gLibraries->SelectKind(kind);
    ShowEntries();
}

void CLibrariesT3::ShowEntry(const LibraryEntry& entry) {
    Open();
    gLibraries->SelectKind(entry.kind);
    gLibraries->NewLibrary(entry.library);
    ShowEntries();
    if (gLibraries->Entries()) entries->Select(gLibraries->Entries()->FindEntry(entry.name) - 1);
}

void CLibrariesT3::ShowEntries() {
    const LibraryKind kind = gLibraries->CurrentKind();
    const CLibraryArray* listed = gLibraries->Entries();
    std::vector<LibraryEntry> all;
    std::vector<std::string> names;
    for (int32_t i = 1; listed && i <= listed->Count(); ++i) {
        const std::string file = listed->NameAt(i), name = file.substr(file.rfind(':') + 1);
        all.push_back({kind, gLibraries->GetLibraryName(), file});
        names.push_back(name.size() > 4 && name[name.size() - 4] == '.' ? name.substr(0, name.size() - 4) : name);
    }
    ShowKindPictures(kind);
    title->SetText(gLibraries->GetLibraryName());
    buttons[0]->caption = GetIndexedString(kLibraryTexts, kind == LibraryKind::Figure ? kChangeFigureText : kApplyText);
    entries->SetItems(std::move(names), [all](int index) { return MakeEntryPreview(all[size_t(index)]); });
    UpdateLibraryButtons();
}

void CLibrariesT3::ChooseLibrary() {
    std::vector<std::string> texts = LibrariesOf(gLibraries->CurrentKind());
    std::ranges::sort(texts);
    const auto current = int16_t(std::ranges::find(texts, gLibraries->GetLibraryName()) - texts.begin() + 1);
    if (!texts.empty()) texts.emplace_back();
    texts.push_back(GetIndexedString(kLibraryTexts, kNewLibraryText));

    TUIPopupMenu menu(texts);
    if (size_t(current) + 1 < texts.size()) menu.SetCheck(current);
    const int16_t item = menu.PopUp(pane->ToScreen(title->Bounds().TopLeft()));
    if (item < 1) return;
    size_t(item) == texts.size() ? gLibraries->AskNewLibrary() : void(gLibraries->NewLibrary(texts[size_t(item - 1)]));
    ShowEntries();
}

void CLibrariesT3::PerformEntryCommand(int32_t command) {
    const CLibraryArray* listed = gLibraries->Entries();
    const bool changesList = command == cmdStoreEntry || command == cmdDeleteEntry;
    const bool isSelected =
        listed && entries->Selected() != CPictureList::kNone && entries->Selected() < listed->Count();
    if (!isSelected && command != cmdStoreEntry) return SysBeep(1);
    if (gLibraries->CurrentKind() == LibraryKind::Hand && (command == cmdApplyEntry || command == cmdStoreEntry))
        command = AskForHand(command);
    if (!command) return;

    if (isSelected) gLibraries->SelectEntry(listed->NameAt(entries->Selected() + 1));
    gLibraries->DoCommand(command);
    if (!changesList) return;
    ShowEntries();
    if (gLibraries->Entries()) entries->Select(gLibraries->Entries()->FindEntry(gLibraries->SelectedEntry().name) - 1);
}

void CLibrariesT3::UpdateLibraryButtons() {
    const LibraryKind kind = gLibraries->CurrentKind();
    const KindUse use = UseOf(kind, gTavex->document);
    const bool isSelected = entries->Selected() != CPictureList::kNone;
    const bool shown[] = {isSelected && use.canApply, isSelected && kind == LibraryKind::Figure && gTavex->document,
                          use.canStore, isSelected};
    for (size_t i = 0; i < buttons.size(); ++i) buttons[i]->SetVisible(shown[i]);
}
