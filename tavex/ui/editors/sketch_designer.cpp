#include "tavex/ui/editors/sketch_designer.h"

#include <variant>

#include "classlib/application.h"
#include "classlib/controls.h"
#include "classlib/view_loader.h"
#include "macshim/toolbox.h"
#include "macshim/toolboxui/toolboxui.h"
#include "platform/files.h"
#include "tavex/app/document/tui_doc.h"
#include "tavex/app/shell/tui_app.h"
#include "tavex/app/view/main_view_pane.h"
#include "tavex/base/alert_hook.h"
#include "tavex/base/dib_holder.h"
#include "tavex/base/folder_scanning.h"
#include "tavex/base/resource_ids.h"
#include "tavex/base/text_lines_and_paths.h"
#include "tavex/fileformat/blocks.h"
#include "tavex/fileformat/scene_io.h"
#include "tavex/fileformat/scene_writer.h"
#include "tavex/render/image/cancel_check.h"
#include "tavex/render/sketch/scene_pictures.h"
#include "tavex/scene/globals.h"
#include "tavex/scene/services.h"
#include "tavex/ui/dialogs/name_prompts.h"
#include "tavex/ui/library/library_lists.h"
#include "tavex/ui/panes/float_resize_box.h"
#include "tavex/ui/panes/sketch_pane.h"
#include "tavex/ui/panes/sliders.h"
#include "tavex/ui/support/centred_alerts.h"
#include "tavex/ui/support/command_numbers.h"
#include "tavex/ui/support/dialog_commands.h"
#include "tavex/ui/support/pascal_strings.h"
#include "tavex/ui/support/popup_menu.h"
#include "tavex/ui/support/port_keeper.h"
#include "tavex/ui/toolkit/handlers.h"

namespace {

enum Command : int32_t {
    kColoredStrokes = 657,
    kOverBlack = 659,
    kAutoDensity = 662,
    kObjects = 678,
    kBackground,
    kEdges,
    kCloseCode = 1234,
};
enum ElementNumber {
    kGround = 0,
    kPreviewFrame,
    kPresetCaption = 3,
    kBrushCaption = 5,
    kBrushArrow = 18,
    kPresetText,
    kPresetArrow,
    kBrushText,
    kFirstSliderText,  // a label and a value for each
};

// The radio buttons of the view.
constexpr struct {
    int32_t item, command;
} kRadios[] = {{x_CIllustrationWindow::kGradientOff, cmdGradientOff},
               {x_CIllustrationWindow::kGradientCombined, cmdGradientCombined},
               {x_CIllustrationWindow::kGradientThreshold, cmdGradientThreshold},
               {x_CIllustrationWindow::kUVSpaceOff, cmdUVSpaceOff},
               {x_CIllustrationWindow::kUVSpaceOn, cmdUVSpaceOn}};

constexpr int16_t kBrushMenu = 203;
// What the window has beside and above or below the preview.
constexpr int32_t kAroundAcross = 312, kAroundDown = 106;

// ---- What can be set

template <typename Record>
struct SliderRow {
    const char* label;
    float greatest, step, exponent;
    std::variant<float Record::*, int32_t Record::*> field;
    int32_t gap = 0;  // below
};
constexpr SliderRow<StrokeParms> kStrokeRows[] = {
    {"Density", 1, 0.0025f, 2.5f, &StrokeParms::density},
    {"Line Length", 300, 1, 2, &StrokeParms::lineLength},
    {"Min Width", 40, 0.01f, 2.5f, &StrokeParms::minRadius},
    {"Max Width", 40, 0.01f, 2.5f, &StrokeParms::maxRadius, 10},
    {"Lo Brightness", 256, 1, 1, &StrokeParms::britenessLoSegCutOff},
    {"Hi Brightness", 256, 1, 1, &StrokeParms::britenessSegCutOff, 10},
    {"Stroke Head", 1, 0.01f, 1, &StrokeParms::strokeHeadLength},
    {"Stroke Tail", 1, 0.01f, 1, &StrokeParms::strokeTailLength, 10},
    {"Line Random", 1, 0.01f, 1, &StrokeParms::lineRandomness},
    {"Color Random", 1, 0.01f, 1, &StrokeParms::colorRandom},
    {"Opacity", 1, 0.01f, 2, &StrokeParms::opacity},
    {"Cross Hatch", 1, 0.01f, 2, &StrokeParms::crossHatch, 10},
    {"Total Angle", 256, 1, 1, &StrokeParms::totalNormCutOff},
    {"Color Cutoff", 256, 1, 1, &StrokeParms::colorSegCutOff},
};
constexpr SliderRow<IllustrationParms> kSceneRows[] = {
    {"Light 1", 1, 0.01f, 1, &IllustrationParms::liteFactor1},
    {"Light 2", 1, 0.01f, 1, &IllustrationParms::liteFactor2},
    {"Light 3", 1, 0.01f, 1, &IllustrationParms::liteFactor3},
    {"BG Direction", 9, 1, 1, &IllustrationParms::bgStyle},
    {"Auto Spacing", 3, 0.01f, 2, &IllustrationParms::autoSpacing},
    {"Color Blend", 1, 0.01f, 1, &IllustrationParms::colorBlend},
};

template <typename Record, typename GetRecord, typename Changed, typename Added>
void AddRows(CWidgetField& field, std::span<const SliderRow<Record>> rows, GetRecord record, Changed changed,
             Added added) {
    constexpr int32_t kRowGap = 3;
    field.rowGap = kRowGap;
    for (const SliderRow<Record>& row : rows) {
        CQuenfaSlider* slider = field.AddSlider(
            row.label, 0, row.greatest, row.step, row.exponent,
            [=] { return std::visit([&](auto member) { return float(record().*member); }, row.field); },
            [=](float value) {
                std::visit(
                    [&](auto member) {
                        auto& set = record().*member;
                        set = std::remove_reference_t<decltype(set)>(value);
                    },
                    row.field);
                changed();
            });
        added(*slider, row.label);
        field.AdvanceRow(row.gap);
    }
}

constexpr auto kNear = CInterfaceElement::Side::Near, kFar = CInterfaceElement::Side::Far;
using Anchor = CInterfaceElement::Anchor;
// A mark, and the next element with its title.
struct Switch {
    int number;
    const char* title;
    int32_t command;
    Anchor markAcross, textAcross, down;
};
constexpr Switch kSwitches[] = {
    {6, "Over Black", kOverBlack, {kNear, 60}, {kNear, 76}, {kFar, -13}},
    {8, "Auto Density", kAutoDensity, {kNear, 178}, {kNear, 196}, {kFar, -13}},
    {10, "Colored Strokes", kColoredStrokes, {kFar, -224}, {kFar, -120}, {kNear, 299}},
    {12, "Objects", kObjects, {kFar, -233}, {kFar, -129}, {kNear, 17}},
    {14, "Background", kBackground, {kFar, -163}, {kFar, -61}, {kNear, 17}},
    {16, "Edges", kEdges, {kFar, -63}, {kFar, 40}, {kNear, 17}},
};
constexpr bool IsChoice(int32_t command) {
    return command >= kObjects;
}

CInterfaceElement& AddPicture(CElementList& elements, int number, int32_t picture, Anchor across, Anchor down) {
    auto& element = elements.Add();
    element.number = number;
    element.SetNormalImage(LoadInterfaceImage(picture));
    element.SetAnchor(across, down);
    return element;
}

CTextElement& AddText(CElementList& elements, int number, const char* text, Anchor across, Anchor down,
                      int32_t width = 100, TextStyle style = {}) {
    constexpr int32_t kHeight = 15;
    style.size = look::TextSize::Small;
    auto& element = elements.Add<CTextElement>(style);
    element.number = number;
    element.SetBounds({0, 0, width, kHeight});
    element.SetText(text);
    element.SetAnchor(across, down);
    return element;
}

// ---- Presets

constexpr const char* kExtension = ".tvs";
constexpr OSType kPresetType = 'TV4S';

std::string PresetPath(const std::string& name) {
    return ProgramFilePath(GetIndexedString(kFolderTexts, 1) + SafeFileName(name) + kExtension);
}

}  // namespace

class CIllustrationWindow::SizeDelegate : public CWindowSizeDelegate {
  public:
    explicit SizeDelegate(CIllustrationWindow& designer) : designer(designer) {}

    void ApplySize(int32_t width, int32_t height) override {
        CWindowSizeDelegate::ApplySize(width, height);
        designer.OnResize();
    }

  private:
    CIllustrationWindow& designer;
};

void CIllustrationWindow::Init(TUIDoc* shown, bool isDesigner) {
    CDirector::Init(shown);
    document = shown;
    renderer.LoadBrushes();
    renderer.SetProgressCallback([this] { return IllustrationAbortCheck(); });
    renderer.SetStrokeCountCallback([this] { IllustrationProgress(); });
    if (isDesigner) MakeNewWindow();
    document->illustrationParms.thresholdGradient = true;
    if (isDesigner) ApplyStyle();
}

void CIllustrationWindow::MakeNewWindow() {
    editedSet = kObjects;
    firstReceiver = this;
    RegisterSketchPanes();
    RegisterSliders();
    AttachFactory<CFloatResizeBox>("CFloatResizeBox");
    BuildWindow(kView);
    panel = &Item<CVeskPane>(kPanel);
    preview = &Item<CPixelBucketPane>(kPreview);
    strokeSliders = &Item<CWidgetField>(kStrokeSliders);
    sceneSliders = &Item<CWidgetField>(kSceneSliders);
    Item<CFloatResizeBox>(kResizeBox).SetTargetWindow(Window());
    AddElements();
    AddSliders();
    std::string& preset = document->sketchPreset;
    if (preset.empty()) preset = GetIndexedString(kFolderTexts, 2);
    FillPresetMenu(preset);
    // A style that the scene has brought along is somebody's work.
    static bool isFirst = true;
    if (std::exchange(isFirst, false) && document->illustrationParms == IllustrationParms()) LoadPreset();
    FitWindow();
}

// As much of the picture as there is room for beside the palette.
void CIllustrationWindow::FitWindow() {
    constexpr int32_t kTop = 58, kMargin = 8, kPalette = 196;
    const Rect screen = (*GetGrayRgn())->rgnBBox;
    const int32_t width =
        std::min(kAroundAcross + document->mainView->ViewWidth(), screen.right - kPalette - 2 * kMargin);
    const int32_t height =
        std::min(kAroundDown + document->mainView->ViewHeight(), int32_t(screen.bottom) - kTop - kMargin);
    auto delegate = std::make_unique<SizeDelegate>(*this);
    delegate->Attach(gTavex);
    static_cast<CVeskShellWindow*>(Window())->SetSizeDelegate(std::move(delegate));
    Window()->ChangeSize(width, height);
    gDecorator->PlaceNewWindow(Window());
}

void CIllustrationWindow::OnResize() {
    const LongRect whole = Window()->GetFrame();
    const int32_t width = std::min(whole.Width() - kAroundAcross, document->mainView->ViewWidth());
    const int32_t height = std::min(whole.Height() - kAroundDown, document->mainView->ViewHeight());
    preview->ChangeSize({0, 0, height - preview->Height(), width - preview->Width()}, true);
    frame->Layout();
}

// ---- The elements ----

void CIllustrationWindow::AddElements() {
    constexpr int32_t kGroundPicture = 30313, kRadioOff = 30318, kToggleOff = 30320, kArrow = 30032;
    CElementList& elements = panel->GetElementList();
    CInterfaceElement& ground = AddPicture(elements, kGround, kGroundPicture, {}, {});
    ground.SetTiled(true);
    ground.SetStretchAnchors();
    ground.ignoresMouse = true;
    frame = &elements.Add();
    frame->number = kPreviewFrame;
    frame->ignoresMouse = true;
    frame->SetDrawHandler(PictureFrameDrawHandler(*preview));
    AddText(elements, kPresetCaption, "Presets:", {kNear, 30}, {kNear, 17}).ignoresMouse = true;

    AddText(elements, kBrushCaption, "Brush:", {kFar, -101}, {kNear, 298}, 40, {.align = look::Align::Right})
        .ignoresMouse = true;

    for (const Switch& one : kSwitches) {
        const int32_t picture = IsChoice(one.command) ? kRadioOff : kToggleOff;
        CInterfaceElement& mark = AddPicture(elements, one.number, picture, one.markAcross, one.down);
        mark.SetRolloverImage(LoadInterfaceImage(picture + 1));
        const Anchor middle = {one.down.side, one.down.offset + (one.down.side == kFar ? 1 : -1)};
        mark.command = AddText(elements, one.number + 1, one.title, one.textAcross, middle).command = one.command;
    }
    panel->SetEventHandler(
        [this](CInterfaceElement& element, const ElementClick&) { IllustrationElementClick(element); });

    // Menus open as soon as the button goes down.
    for (CInterfaceElement* element : std::initializer_list<CInterfaceElement*>{
             &AddPicture(elements, kBrushArrow, kArrow, {kFar, -84}, {kNear, 300}),
             &AddText(elements, kPresetText, "", {kNear, 101}, {kNear, 17}, 200),
             &AddPicture(elements, kPresetArrow, kArrow, {kNear, 85}, {kNear, 19}),
             &AddText(elements, kBrushText, "", {kFar, 18}, {kNear, 298})})
        element->pressed = [this, element](const ElementClick&) { IllustrationElementClick(*element); };
}

void CIllustrationWindow::AddSliders() {
    const auto changed = [this] {
        RefreshInterface();
        StyleChanged();
    };
    const auto added = [this](CQuenfaSlider& slider, const char* label) {
        AddSliderTexts(slider, label, kFirstSliderText + 2 * int(sliderValues.size()));
    };
    AddRows<StrokeParms>(
        *strokeSliders, kStrokeRows, [this]() -> StrokeParms& { return CurrentSet(); }, changed, added);
    AddRows<IllustrationParms>(
        *sceneSliders, kSceneRows, [this]() -> IllustrationParms& { return document->illustrationParms; }, changed,
        added);
}

// Its label before it, its value behind it.
void CIllustrationWindow::AddSliderTexts(CQuenfaSlider& slider, const char* label, int number) {
    constexpr int32_t kLabelWidth = 90, kValueWidth = 44, kGap = 6;
    slider.SetLabel(label, 0);
    const LongPt place = slider.FrameToWindow({0, 0});
    const int32_t left = place.h - panel->Width();
    const Anchor top = {kNear, place.v - 2};
    CElementList& elements = panel->GetElementList();
    AddText(elements, number, label, {kFar, left - kGap}, top, kLabelWidth, {.align = look::Align::Right});
    sliderValues.emplace_back(&slider, &AddText(elements, number + 1, "", {kFar, left + slider.Width() + kValueWidth},
                                                top, kValueWidth, {.align = look::Align::Right}));
}

void CIllustrationWindow::IllustrationElementClick(const CInterfaceElement& element) {
    if (element.number == kBrushArrow || element.number == kBrushText) return ChooseBrush();
    if (element.number == kPresetArrow || element.number == kPresetText) return ChoosePreset();
    if (element.command) DoCommand(element.command == kCloseCode ? int32_t{cmdClose} : element.command);
}

CTextElement& CIllustrationWindow::Text(int number) const {
    return static_cast<CTextElement&>(*panel->GetElementList().GetElement(number));
}

void CIllustrationWindow::RefreshInterface() {
    for (const Switch& one : kSwitches) panel->GetElementList().GetElement(one.number)->SetState(IsChosen(one.command));
    for (const auto& [slider, value] : sliderValues) value->SetText(slider->ValueText());
    Text(kBrushText).SetText(TUIPopupMenu(kBrushMenu).GetItemText(int16_t(CurrentSet().brushStyle + 1)));
    Text(kPresetText).SetText(document->sketchPreset);
    panel->CompositeDirty();
}

// ---- The style ----

StrokeParms& CIllustrationWindow::CurrentSet() const {
    IllustrationParms& style = document->illustrationParms;
    return editedSet == kBackground ? style.background : editedSet == kEdges ? style.edge : style.foreground;
}

bool CIllustrationWindow::IsChosen(int32_t command) const {
    const IllustrationParms& style = document->illustrationParms;
    switch (command) {
        case cmdGradientOff: return !style.combineGradient;
        case cmdGradientCombined: return style.combineGradient && !style.thresholdGradient;
        case cmdGradientThreshold: return style.combineGradient && style.thresholdGradient;
        case cmdUVSpaceOn: return style.useUVspace;
        case cmdUVSpaceOff: return !style.useUVspace;
        case kColoredStrokes: return CurrentSet().coloredLines;
        case kOverBlack: return style.overBlack;
        case kAutoDensity: return style.autoDensity;
        default: return command == editedSet;
    }
}

void CIllustrationWindow::ApplyStyle() {
    strokeSliders->RefreshAll();
    sceneSliders->RefreshAll();
    for (const auto& radio : kRadios)
        if (IsChosen(radio.command)) SetItem(radio.item, 1);
    RefreshInterface();
}

void CIllustrationWindow::StyleChanged() {
    document->dirty = true;  // how the scene is drawn is not for Undo
    Render();
}

void CIllustrationWindow::Change(int32_t command) {
    IllustrationParms& style = document->illustrationParms;
    switch (command) {
        case cmdGradientOff: style.combineGradient = false; break;
        case cmdGradientCombined:
        case cmdGradientThreshold:
            style.combineGradient = true;
            style.thresholdGradient = command == cmdGradientThreshold;
            break;
        case cmdUVSpaceOn:
        case cmdUVSpaceOff: style.useUVspace = command == cmdUVSpaceOn; break;
        case kColoredStrokes: CurrentSet().coloredLines = !CurrentSet().coloredLines; break;
        case kOverBlack: style.overBlack = !style.overBlack; break;
        case kAutoDensity: style.autoDensity = !style.autoDensity; break;
        default: editedSet = command; return ApplyStyle();
    }
    ApplyStyle();
    StyleChanged();
}

void CIllustrationWindow::DoCommand(int32_t command, intptr_t extra) {
    for (const Switch& one : kSwitches)
        if (one.command == command) return Change(command);
    for (const auto& radio : kRadios)
        if (radio.command == command) return Change(command);
    if (command == cmdStrokeScript) return WriteStrokeScript();
    if (command != cmdCopy) return CDirector::DoCommand(command, extra);
    const TVLPixelMap& sketch = *preview->GetBuffer().LockPixelMap();
    CDibHolder picture;
    if (picture.FromPixMap(sketch, sketch.Bounds(), IsShiftKeyDown())) picture.CopyToClipboard();
}

void CIllustrationWindow::UpdateMenus() {
    CDirector::UpdateMenus();
    for (const int32_t command : {int32_t(cmdCopy), int32_t(cmdExportMenu), int32_t(cmdStrokeScript)})
        gBartender->Enable(command);
}

void CIllustrationWindow::ChooseBrush() {
    TUIPopupMenu menu(kBrushMenu);
    menu.SetCheck(int16_t(CurrentSet().brushStyle + 1));
    const int16_t item = menu.PopUp(panel->ToScreen(Text(kBrushText).Bounds().TopLeft()));
    if (item < 1) return;
    CurrentSet().brushStyle = item - 1;
    RefreshInterface();
    StyleChanged();
}

// ---- The sketch ----

bool CIllustrationWindow::TakePictures(int32_t width, int32_t height) {
    if (preview && !preview->SetPictureSize(width, height)) return false;
    if (!TakeSketchPictures(*document, width, height, renderer)) return false;
    renderer.ComputeEdgeImage();
    preview ? renderer.SetOutput(*preview->GetBuffer().LockPixelMap()) : renderer.SetOutputSize(width, height);
    return true;
}

void CIllustrationWindow::Activate() {
    CDirector::Activate();
    LookAtScene();
}

void CIllustrationWindow::Idle() {
    if (shownView != document->viewsDrawn && !gAnimationPlaying && gDesktop->IsFront(Window())) LookAtScene();
}

void CIllustrationWindow::LookAtScene() {
    shownView = document->viewsDrawn;
    SetWatchCursor();
    if (!TakePictures(document->mainView->ViewWidth(), document->mainView->ViewHeight())) return;
    OnResize();
    Render();
}

bool CIllustrationWindow::Render() {
    const bool hadThreshold = renderer.parms.thresholdGradient;
    renderer.parms = document->illustrationParms;
    renderer.SetBackgroundPicture(document->paperImage.get());
    if (renderer.parms.thresholdGradient != hadThreshold) renderer.ComputeEdgeImage();
    if (!preview) return renderer.RenderAll();
    SetWatchCursor();
    lastShown = Clock::now();
    const bool isComplete = renderer.RenderAll();
    const PortKeeper port;
    preview->DrawNow();
    InitCursor();
    return isComplete;
}

// In the designer a click stops it, too: the next change is already on its way.
bool CIllustrationWindow::IllustrationAbortCheck() {
    if (!preview) return UserCancelled();
    constexpr auto kBetweenLooks = std::chrono::milliseconds(50);
    if (Clock::now() - lastLook < kBetweenLooks) return false;
    lastLook = Clock::now();
    EventRecord click;
    return CancelKeyWaits() || EventAvail(mDownMask, &click);
}

// Sketches that are done soon appear at once, so that nothing flickers while a slider moves.
void CIllustrationWindow::IllustrationProgress() {
    constexpr int32_t kWhole = 1000;
    constexpr auto kPatience = std::chrono::milliseconds(400);
    if (!preview && gServices.showProgress) gServices.showProgress(int32_t(renderer.GetProgress() * kWhole), kWhole);
    if (!preview || Clock::now() - lastShown < kPatience) return;
    const PortKeeper port;
    preview->DrawNow();
    lastShown = Clock::now();
}

void CIllustrationWindow::ShowImage(const TVLImage* image) {
    if (image) preview->SetPicture(image->PixelMap());
}

void CIllustrationWindow::DoKeyDown(int16_t character, int16_t keyCode, const EventRecord* event) {
    if (event && event->modifiers & cmdKey) return CDirector::DoKeyDown(character, keyCode, event);
    switch (character) {
        case 'c':
        case 'C': return ShowImage(renderer.DensityImage());
        case 'g':
        case 'G': return ShowImage(renderer.EdgeImage());
        case 'n':
        case 'N': return ShowImage(renderer.LightImage(0));
        case 'z':
        case 'Z': return ShowImage(renderer.EdgeSourceImage());
        default: return CDirector::DoKeyDown(character, keyCode, event);
    }
}

void CIllustrationWindow::WriteStrokeScript() {
    constexpr int16_t kPrompt = 150;
    SFReply reply;
    AskExportFileName(document, reply, kExtension, kPresetType, kPrompt);
    if (!reply.good) return;
    StrokeScript script;
    {
        const Restoring writing(renderer.script, &script);
        Render();
    }
    if (!ReplaceTextFile(WindowsText(reply.fName), script.Text())) ShowNotWritten(WindowsText(reply.fName));
}

// ---- Presets ----

void CIllustrationWindow::FillPresetMenu(const std::string& selected) {
    presets.clear();
    CFolderContext folder({kPresetType});
    folder.SaveVolume();
    if (folder.EnterProgramSubfolder(GetIndexedString(kFolderTexts, 1).c_str()) == noErr)
        ScanFolder({.start = folder.Place(), .types = folder.Types()},
                   [&](const FolderItem& file) { presets.push_back(SetPathExtension(file.name, "")); });
    folder.RestoreVolume();
    std::ranges::sort(presets);
    const auto found =
        std::ranges::find_if(presets, [&](const std::string& name) { return StrEqualNoCase(name, selected); });
    document->sketchPreset = found != presets.end() ? *found : presets.empty() ? "" : presets.front();
    RefreshInterface();
}

void CIllustrationWindow::ChoosePreset() {
    std::vector<std::string> texts = presets;
    texts.insert(texts.end(), {"", "Create Preset...", "Delete Preset..."});
    TUIPopupMenu menu(texts);
    if (!presets.empty())
        menu.SetCheck(int16_t(std::ranges::find(presets, document->sketchPreset) - presets.begin() + 1));
    const int item = menu.PopUp(panel->ToScreen(Text(kPresetText).Bounds().TopLeft()));
    if (item == std::ssize(texts)) return DeletePreset();
    if (item == std::ssize(texts) - 1) return CreatePreset();
    if (item < 1 || item > std::ssize(presets)) return;
    document->sketchPreset = presets[size_t(item - 1)];
    LoadPreset();
    StyleChanged();
}

void CIllustrationWindow::LoadPreset() {
    if (!document->sketchPreset.empty()) document->ReadFile(PresetPath(document->sketchPreset).c_str(), {kNormalIO});
    ApplyStyle();
}

void CIllustrationWindow::CreatePreset() {
    constexpr int16_t kReplaceEntry = 59, kYes = 1;
    std::string name = "New Style";
    if (!AskForName(this, "New Sketch Style name:", name) || name.empty()) return;
    if (host::FileExists(PresetPath(name).c_str()) &&
        CallAlertHook(AlertKind::Caution, kOkCancelAlert, kMessageTexts, kReplaceEntry) != kYes)
        return;
    if (SavePreset(name)) FillPresetMenu(SafeFileName(name));
}

bool CIllustrationWindow::SavePreset(const std::string& name) const {
    SceneWriter out;
    BeginSceneText(out);
    WriteIllustrationParms(document->illustrationParms, out);
    out("}\n");
    return out.Save(PresetPath(name));
}

void CIllustrationWindow::DeletePreset() {
    constexpr int16_t kNotDeleted = 33;
    if (document->sketchPreset.empty() || !AskToDelete(document->sketchPreset, Deleted::Here)) return;
    const std::string path = PresetPath(document->sketchPreset);
    if (!host::DeleteFileA(path.c_str())) ShowWarningText(MessageText(kNotDeleted, path));
    FillPresetMenu("");
}
