#include "tavex/ui/manager/manager.h"

#include "classlib/desktop.h"
#include "classlib/failure.h"
#include "macshim/toolbox.h"
#include "platform/files.h"
#include "platform/ui/paint.h"
#include "tavex/app/document/tui_doc.h"
#include "tavex/fileformat/preferences.h"
#include "tavex/fileformat/scene_io.h"
#include "tavex/scene/actor/actor.h"
#include "tavex/scene/anim_controller.h"
#include "tavex/scene/globals.h"
#include "tavex/scene/universe/quick_slots.h"
#include "tavex/ui/animation/anim_palette.h"
#include "tavex/ui/animation/button_strips.h"
#include "tavex/ui/animation/composited_anim_palette.h"
#include "tavex/ui/library/docked_library.h"
#include "tavex/ui/manager/controls.h"
#include "tavex/ui/manager/layout.h"
#include "tavex/ui/manager/tools_controls.h"
#include "tavex/ui/modes/mode_palette.h"
#include "tavex/ui/panes/document_window.h"
#include "tavex/ui/support/port_keeper.h"
#include "tavex/ui/support/program_version.h"

CInterfaceManager* gInterfaceManager = nullptr;

namespace {

constexpr int kAutomaticLayout = 0;  // its slot
constexpr int32_t kStartupPicture = 21000;

// All below the menu bar.
Rect Ground() {
    Rect screen = (*GetGrayRgn())->rgnBBox;
    screen.top = GetMBarHeight();
    return screen;
}

std::string AutomaticLayoutPath() {
    return ProgramFilePath(QuickSlotPath(kAutomaticLayout, QuickSlot::WindowLayout));
}

std::optional<InterfaceSettings> ReadLayout(const std::string& path) {
    const std::optional<std::string> bytes = host::ReadWholeFile(path);
    return bytes ? DecodeLayout(*bytes) : std::nullopt;
}

// It takes every click without becoming the current window, so that keys and commands stay with the document.
class CInterfaceWindow : public CVeskShellWindow {
  public:
    CInterfaceWindow(const Rect& bounds, WindowLayer layer) {
        const Str255 noTitle = {};
        SetNextWindowLayer(layer);
        const WindowPtr made = NewCWindow(nullptr, &bounds, noTitle, false, plainDBox, nullptr, false, 0);
        if (!made) Failure(memFullErr, 0);
        Adopt(made, false, nullptr);
        gDesktop->RemoveWindow(this);
        hilited = true;
        fillBackground = false;
    }

    void Activate() override {}
    void Deactivate() override {}
};

CVeskPane* FillWithPane(CWindow& window) {
    const LongRect frame = window.GetFrame();
    return window.Add<CVeskPane>(nullptr, frame.Width(), frame.Height(), 0, 0, sizELASTIC, sizELASTIC);
}

TVLRect CentredIn(const CVeskPane& pane, const TVLRect& size) {
    return RectAt((pane.Width() - size.Width()) / 2, (pane.Height() - size.Height()) / 2, size.Width(), size.Height());
}

CTextElement& AddVersion(CElementList& elements) {
    auto& version = elements.Add<CTextElement>(TextStyle{.colour = look::kTextSecondary});
    version.SetText(kProgramVersion);
    version.ignoresMouse = true;
    return version;
}

TVLRect VersionPlace(const TVLRect& picture) {
    return RectAt(picture.left + 288, picture.top + 202, 140, 18);
}

}  // namespace

// ---- Life ----

CInterfaceManager::CInterfaceManager() : window(std::make_unique<CInterfaceWindow>(Ground(), WindowLayer::Back)) {
    pane = FillWithPane(*window);
    BuildElements();
    gInterfaceManager = this;

    layoutPath = AutomaticLayoutPath();
    Relayout();
    if (!gPreferences.uiPrevious || !LoadLayoutFromFile(layoutPath)) ArrangePalettes();
    ShowGroups();
    window->Show();
    BeginLayout();
}

// Where it can't be written, the next start has the usual layout.
CInterfaceManager::~CInterfaceManager() {
    KeepLayout();
    gInterfaceManager = nullptr;
    gDecorator->SetRoom({});
    window->TakeApart();
    pane->DisposeElementList();
}

void CInterfaceManager::BuildElements() {
    using enum CInterfaceElement::Side;
    CElementList& elements = pane->GetElementList();
    elements.showCaption = ShowCaption;
    auto& background = elements.Add();
    background.number = kBackgroundElement;
    background.ignoresMouse = true;
    background.SetColor(Argb(look::kGround));
    background.SetStretchAnchors();

    const auto addLine = [&](int number, int32_t top, const TextStyle& style) {
        auto& line = elements.Add<CTextElement>(style);
        line.number = number;
        line.ignoresMouse = true;
        line.SetAnchors({{{Near, 8}, {Far, top}, {Near, 172}, {Far, top + 18}}});
        return &line;
    };
    messageLines[0] = addLine(kMessageLine0, -42, {});
    messageLines[1] = addLine(kMessageLine1, -24, {.colour = look::kTextSecondary, .size = look::TextSize::Small});
    caption = addLine(kCaptionText, -42, {.colour = look::kTextOnAccent});

    AddGroupPlates();
    for (const auto make : {MakeCameraControls, MakeLightControls, MakeSlotControls, MakeRenderControls,
                            MakeToolControls, MakeSelectionControls, MakeStyleControls, MakeDialControls})
        controls.push_back(make(*pane));
    animationControls = controls.emplace_back(MakeAnimationControls(*pane)).get();

    startupPicture = &elements.Add();
    startupVersion = &AddVersion(elements);
    startupVersion->SetVisible(false);
    startupProgress = &elements.Add();
    startupProgress->SetColor(Argb(look::kAccentLine));
}

void CInterfaceManager::ShowStartupScreen(StartupStep step) {
    if (step < StartupStep::Begun) return ShowAboutPicture(step == StartupStep::AboutOn);
    if (step != StartupStep::Begun && !isStarting) return;
    isStarting = step != StartupStep::Done;
    startupPicture->SetNormalImage(isStarting ? SharedImage(kStartupPicture) : nullptr);
    const TVLRect place = CentredIn(*pane, startupPicture->Bounds());
    const int32_t percent = step == StartupStep::Begun ? 10 : step == StartupStep::PlugInsLoaded ? 50 : 90;
    startupPicture->SetBounds(place);
    startupProgress->SetBounds(RectAt(place.left, place.bottom - 3, place.Width() * percent / 100, 3));
    startupVersion->SetBounds(VersionPlace(place));
    startupPicture->SetVisible(isStarting);
    startupVersion->SetVisible(isStarting);
    startupProgress->SetVisible(isStarting);

    ShowGroups();
    if (!isStarting) {
        ArrangePalettes();
        return BeginLayout();
    }
    CompositeDirty();
    host::CollectInput();
    host::PresentScreen(true);  // there is no event loop yet that would
}

// In a window of its own: the interface's lies behind the document's.
void CInterfaceManager::ShowAboutPicture(bool on) {
    if (aboutWindow) aboutWindow->TakeApart();
    aboutWindow.reset();
    const ImageRef image = on ? SharedImage(kStartupPicture) : nullptr;
    if (!image) return;

    const TVLRect size = image->Bounds();
    aboutWindow = std::make_unique<CInterfaceWindow>(pane->ToScreen(CentredIn(*pane, size)), WindowLayer::Modal);
    CElementList& elements = FillWithPane(*aboutWindow)->GetElementList();
    elements.Add().SetNormalImage(image);
    AddVersion(elements).SetBounds(VersionPlace(size));
    aboutWindow->Show();
    BringToFront(aboutWindow->MacWindow());
    aboutWindow->Update();
}

void CInterfaceManager::AttachView(TUIDoc& document) {
    attached = &document;
    overlay = std::make_unique<CToolOverlay>(*document.mainView, settings.overlayPlace);
    Relayout();
}

void CInterfaceManager::DropWindowList() {
    overlay.reset();
    attached = nullptr;
}

// ---- Showing the scene ----

void CInterfaceManager::Idle() {
    if (window->GetBounds() != Ground()) FollowScreen();
    if (gLibrariesT3) gLibrariesT3->Refresh();
    if (gAnimPalT3) gAnimPalT3->Refresh();
    Refresh();
}

void CInterfaceManager::Refresh() {
    if (isStarting || gBatchUpdate || gOpeningDocument) return;
    const TUIDoc* document = ShownDocument();
    if (document && document->animController->IsPlaying()) return ShowFrame();
    for (const auto& group : controls) group->Refresh();
    ShowMessages();
    CompositeDirty();
}

void CInterfaceManager::ShowFrame() {
    animationControls->Refresh();
    CompositeDirty();
}

void CInterfaceManager::CompositeDirty() {
    pane->CompositeDirty();
    if (overlay) overlay->Refresh();
}

void CInterfaceManager::RepaintArea(const Rect& area) {
    const Rect bounds = window->GetBounds();
    Rect part;
    if (!SectRect(&area, &bounds, &part)) return;
    OffsetRect(&part, ToShort(-bounds.left), ToShort(-bounds.top));
    const PortKeeper port;
    pane->Prepare();
    pane->Draw(part);
}

// The tool, and what it works on.
void CInterfaceManager::ShowMessages() {
    const actor* object = gModes ? gModes->DialActor() : nullptr;
    const std::string owner = object && object->figure ? ", " + object->figure->displayName : "";
    messageLines[0]->SetText(ShownDocument() ? ToolName(gCurrentTool) : "");
    messageLines[1]->SetText(object ? object->displayName + owner : "");
}

void ShowStatusText(int line, const std::string& text) {
    if (!gInterfaceManager) return;
    gInterfaceManager->messageLines[line != 0]->SetText(text);
    gInterfaceManager->pane->CompositeDirty();
    host::PresentScreen(true);
}

void ShowCaption(const std::string& text) {
    if (!gInterfaceManager) return;
    const std::string shown = gInterfaceManager->settings.captionsShown ? text : "";
    gInterfaceManager->caption->SetText(shown);
    gInterfaceManager->messageLines[0]->SetVisible(shown.empty());
}

bool TranslateInterfaceEvent(const EventRecord& event, InterfaceEvent& translated) {
    WindowPtr under = nullptr;
    FindWindow(event.where, &under);
    translated = {WindowObject(under)};
    if (!translated.window) return false;
    const Rect bounds = translated.window->GetBounds();
    translated.where = ToLong(event.where) - LongPt{bounds.top, bounds.left};
    return true;
}

bool CInterfaceManager::HandleEvent(const EventRecord& event) {
    InterfaceEvent press;
    if (!TranslateInterfaceEvent(event, press)) return false;
    auto* strips = dynamic_cast<CVeskPane*>(press.window->ViewAt(press.where, true));
    if (!strips) return false;
    const LongPt point = strips->WindowToFrame(press.where);
    const CInterfaceElement* button = strips->GetElementList().FindElementAt({point.h, point.v});
    if (!button || !IsTransportCommand(button->command)) return false;
    press.window->DispatchClick(event);
    return true;
}

// ---- Places ----

InterfaceLayout CInterfaceManager::Layout() const {
    return LayOutInterface(pane->Width(), pane->Height(), gLibrariesT3 && gLibrariesT3->IsOpen());
}

void CInterfaceManager::Relayout() {
    const InterfaceLayout layout = Layout();
    const std::pair<int, TVLRect> plates[] = {
        {kCameraPlate, layout.camera}, {kLightPlate, layout.light},         {kSlotsPlate, layout.slots},
        {kDialsPlate, layout.dials},   {kToolsPlate, layout.tools},         {kSelectionPlate, layout.selection},
        {kStylesPlate, layout.styles}, {kAnimationPlate, layout.animation},
    };
    for (const auto& [plate, place] : plates) pane->GetElementList().SetNamedRect(place, plate);
    const Rect area = GetViewArea();
    gDecorator->SetRoom(area);
    if (attached) attached->DocumentWindow()->SetRoom(area, layout.middle);
}

Rect CInterfaceManager::GetViewArea() const {
    return pane->ToScreen(Layout().viewArea);
}

CInterfaceElement* CInterfaceManager::GetElement(int number) const {
    return pane->GetElementList().GetElement(number);
}

// ---- Layouts ----

// As the program has arranged it. What differs later is the user's.
void CInterfaceManager::BeginLayout() {
    ReadPalettes();
    layouts[layoutPath] = settings;
}

// Another copy of the program may have written a newer one: where the user has arranged nothing, that one stays.
void CInterfaceManager::KeepLayout() {
    ReadPalettes();
    isArranged = isArranged || layouts[layoutPath] != settings;
    if (!isArranged && host::FileExists(layoutPath.c_str())) return;
    host::CreateDirectoryA(layoutPath.substr(0, layoutPath.rfind('\\')).c_str(), nullptr);
    SaveLayoutToFile(layoutPath);
}

// Each size of the screen has places of its own. What the user has shown and hidden in this run holds for all.
void CInterfaceManager::FollowScreen() {
    ReadPalettes();
    if (layouts[layoutPath] != settings) KeepLayout();
    layouts[layoutPath] = settings;
    const ShownParts shown = settings;

    const Rect ground = Ground();
    window->ChangeSize(ground.right - ground.left, ground.bottom - ground.top);
    Relayout();
    layoutPath = AutomaticLayoutPath();
    if (const auto known = layouts.find(layoutPath); known != layouts.end()) {
        settings = known->second;
    } else if (gPreferences.uiPrevious) {
        settings = ReadLayout(layoutPath).value_or(settings);
    }
    if (isArranged) static_cast<ShownParts&>(settings) = shown;
    ArrangePalettes();
    ShowGroups();
    gDesktop->KeepPalettesOnScreen();
    BeginLayout();
}

void CInterfaceManager::ReadPalettes() {
    if (isStarting) return;
    if (gAnimPalette) gAnimPalette->RememberPlace();
    settings.animPaletteSize = gPreferences.animPaletteSize;
    settings.animPalettePosition = gPreferences.animPaletteLoc;
    settings.animPaletteShown = gPreferences.animPaletteOn;
    if (!gLibrariesT3) return;
    settings.upperSplit = gLibrariesT3->GetUpperSplit();
    settings.lowerSplit = gLibrariesT3->GetLowerSplit();
}

// Palettes that are not there yet take their values when the start is done. Without a document the animation palette
// waits for the next one.
void CInterfaceManager::ArrangePalettes() {
    if (settings.animPaletteSize == Point{}) {
        constexpr int kHeight = 260, kWidth = 740, kGap = 4;
        const Rect view = GetViewArea();
        const int width = std::min(view.right - view.left, kWidth);
        settings.animPaletteSize = {kHeight, int16_t(width)};
        settings.animPalettePosition = {int16_t(Ground().bottom - kHeight - kGap),
                                        int16_t((view.left + view.right - width) / 2)};
    }
    const InterfaceSettings wanted = settings;  // opening and closing the palette changes them
    if (gAnimPalette && gAnimPalette->IsOpen()) gAnimPalette->Close(false);
    gPreferences.animPaletteSize = wanted.animPaletteSize;
    gPreferences.animPaletteLoc = wanted.animPalettePosition;
    gPreferences.animPaletteOn = wanted.animPaletteShown;
    if (gAnimPalette && wanted.animPaletteShown && ShownDocument()) gAnimPalette->Show();
    ShowAnimationControls(wanted.animationControlsShown);
    if (!gLibrariesT3) return;
    gLibrariesT3->SetUpperSplit(wanted.upperSplit);
    gLibrariesT3->SetLowerSplit(wanted.lowerSplit);
}

bool CInterfaceManager::SaveLayoutToFile(const std::string& path) {
    ReadPalettes();
    return host::ReplaceWholeFile(path, EncodeLayout(settings, pane->Width(), Ground().top + pane->Height()));
}

bool CInterfaceManager::LoadLayoutFromFile(const std::string& path) {
    const std::optional<InterfaceSettings> read = ReadLayout(path);
    if (!read) return false;
    settings = *read;
    ArrangePalettes();
    ShowGroups();
    return true;
}
