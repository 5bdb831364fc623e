#include "tavex/ui/editors/sketch_designer.h"

#include <variant>

#include "classlib/application.h"
#include "classlib/popup.h"
#include "classlib/view_loader.h"
#include "macshim/toolbox.h"
#include "macshim/toolboxui/toolboxui.h"
#include "platform/files.h"
#include "tavex/app/document/tui_doc.h"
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
#include "tavex/ui/dialogs/name_prompts.h"
#include "tavex/ui/library/library_lists.h"
#include "tavex/ui/panes/float_resize_box.h"
#include "tavex/ui/panes/sketch_pane.h"
#include "tavex/ui/panes/sliders.h"
#include "tavex/ui/support/command_numbers.h"
#include "tavex/ui/support/pascal_strings.h"
#include "tavex/ui/support/popup_menus.h"
#include "tavex/ui/support/port_keeper.h"
#include "tavex/ui/toolkit/handlers.h"

namespace {

enum Item : int32_t {
    kPanel = 400 * 256 + 1,
    kPreview,
    kStrokeSliders,
    kSceneSliders,
    kPresets,
    kBrushes,
    kResizeBox,
};
enum Command : int32_t {
    kStrongEdges = 655,
    kColoredStrokes = 657,
    kOverBlack = 659,
    kAutoDensity = 662,
    kObjects = 678,
    kBackground,
    kEdges,
};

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

template <typename Record, typename GetRecord, typename Changed>
void AddRows(CWidgetField& field, std::span<const SliderRow<Record>> rows, GetRecord record, Changed changed) {
    constexpr int32_t kRowGap = 5;
    field.withValues = true;
    field.rowGap = kRowGap;
    for (const SliderRow<Record>& row : rows) {
        field.AddSlider(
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
        field.AdvanceRow(row.gap);
    }
}

constexpr auto kNear = CInterfaceElement::Side::Near, kFar = CInterfaceElement::Side::Far;
struct Switch {
    const char* title;
    int32_t command;
    CInterfaceElement::Anchor left, top;
};
constexpr Switch kSwitches[] = {
    {"Objects", kObjects, {kFar, -260}, {kNear, 16}},
    {"Background", kBackground, {kFar, -182}, {kNear, 16}},
    {"Edges", kEdges, {kFar, -78}, {kNear, 16}},
    {"Colored Strokes", kColoredStrokes, {kFar, -212}, {kNear, 368}},
    {"Over Black", kOverBlack, {kNear, 20}, {kFar, -13}},
    {"Auto Density", kAutoDensity, {kNear, 130}, {kFar, -13}},
    {"Strong Edges Only", kStrongEdges, {kNear, 250}, {kFar, -13}},
};
constexpr bool IsChoice(int32_t command) {
    return command >= kObjects;
}

constexpr int32_t kTextWidth = 110, kTextHeight = 15;

// ---- Presets

constexpr const char* kExtension = ".tvs";
constexpr OSType kPresetType = 'TV4S';

std::string PresetPath(const std::string& name) {
    return ProgramFilePath(GetIndexedString(kFolderTexts, 1) + SafeFileName(name) + kExtension);
}

}  // namespace

void CIllustrationWindow::Init(TUIDoc* shown) {
    CDirector::Init(shown);
    document = shown;
    editedSet = kObjects;
    firstReceiver = this;
    RegisterSketchPanes();
    RegisterSliders();
    AttachFactory<CFloatResizeBox>("CFloatResizeBox");
    SetWindow(LoadView("IllustrationWindow", this));
    panel = Window()->Find<CVeskPane>(kPanel);
    preview = Window()->Find<CPixelBucketPane>(kPreview);
    strokeSliders = Window()->Find<CWidgetField>(kStrokeSliders);
    sceneSliders = Window()->Find<CWidgetField>(kSceneSliders);
    presets = Window()->Find<CPopupPane>(kPresets);
    brushes = Window()->Find<CPopupPane>(kBrushes);
    for (CPopupPane* popup : {presets, brushes}) popup->AddDependent(this);
    Window()->Find<CFloatResizeBox>(kResizeBox)->SetTargetWindow(Window());

    renderer.LoadBrushes();
    renderer.shouldStop = [this] {
        constexpr auto kBetweenLooks = std::chrono::milliseconds(50);
        if (Clock::now() - lastLook < kBetweenLooks) return false;
        lastLook = Clock::now();
        EventRecord click;
        return CancelKeyWaits() || EventAvail(mDownMask, &click);
    };
    renderer.strokesPainted = [this] { ShowProgress(); };

    AddSliders();
    AddSwitches();
    FillPresets(document->illustrationParms == IllustrationParms() ? GetIndexedString(kFolderTexts, 2) : "");
    FitWindow();
    ShowStyle();
}

// As much of the picture as there is room for beside the palette.
void CIllustrationWindow::FitWindow() {
    constexpr int32_t kTop = 58, kMargin = 8, kPalette = 196;
    const Rect screen = (*GetGrayRgn())->rgnBBox;
    const LongRect whole = Window()->GetFrame();
    const int32_t width =
        std::min(whole.Width() + document->mainView->Width() - preview->Width(), screen.right - kPalette - 2 * kMargin);
    const int32_t height = std::min(whole.Height() + document->mainView->Height() - preview->Height(),
                                    int32_t(screen.bottom) - kTop - kMargin);
    static_cast<CVeskShellWindow*>(Window())->resized = [this] { frame->Follow(); };
    Window()->ChangeSize(width, height);
    Window()->Move((screen.right - kPalette - Window()->GetFrame().Width()) / 2, kTop);
}

void CIllustrationWindow::AddSliders() {
    const auto changed = [this] { StyleChanged(); };
    AddRows<StrokeParms>(
        *strokeSliders, kStrokeRows, [this]() -> StrokeParms& { return CurrentSet(); }, changed);
    AddRows<IllustrationParms>(
        *sceneSliders, kSceneRows, [this]() -> IllustrationParms& { return document->illustrationParms; }, changed);
}

void CIllustrationWindow::AddSwitches() {
    CElementList& elements = panel->GetElementList();
    frame = &elements.Add<CPictureFrameElement>(*preview);

    // By the left side, wherever it is measured from.
    using Anchor = CInterfaceElement::Anchor;
    const auto place = [](CInterfaceElement& element, Anchor left, Anchor top) {
        if (left.side == kFar) left.offset += element.Bounds().Width();
        element.SetAnchor(left, top);
    };
    const auto addText = [&](const char* title, Anchor left, Anchor top) -> auto& {
        auto& text = elements.Add<CTextElement>();
        text.SetBounds({0, 0, kTextWidth, kTextHeight});
        text.SetText(title);
        place(text, left, top);
        return text;
    };
    addText("Presets", {kNear, 20}, {kNear, 15}).ignoresMouse = true;
    addText("Brush", {kFar, -260}, {kNear, 337}).ignoresMouse = true;

    constexpr int32_t kRadioOff = 30318, kToggleOff = 30320;
    for (const Switch& one : kSwitches) {
        const int32_t picture = IsChoice(one.command) ? kRadioOff : kToggleOff;
        auto& mark = elements.Add();
        mark.SetNormalImage(LoadInterfaceImage(picture));
        mark.SetRolloverImage(LoadInterfaceImage(picture + 1));
        place(mark, one.left, one.top);
        mark.command = one.command;
        auto& text = addText(one.title, {one.left.side, one.left.offset + 18}, one.top);
        text.command = one.command;
        text.caption = one.title;
    }
    panel->SetEventHandler([this](CInterfaceElement& element, const ElementClick&) {
        if (element.command) DoCommand(element.command);
    });
}

// ---- The style ----

StrokeParms& CIllustrationWindow::CurrentSet() const {
    IllustrationParms& style = document->illustrationParms;
    return editedSet == kBackground ? style.background : editedSet == kEdges ? style.edge : style.foreground;
}

bool CIllustrationWindow::IsOn(int32_t command) const {
    const IllustrationParms& style = document->illustrationParms;
    switch (command) {
        case kStrongEdges: return style.thresholdGradient;
        case kColoredStrokes: return CurrentSet().coloredLines;
        case kOverBlack: return style.overBlack;
        case kAutoDensity: return style.autoDensity;
        default: return command == editedSet;
    }
}

void CIllustrationWindow::ShowStyle() {
    strokeSliders->RefreshAll();
    sceneSliders->RefreshAll();
    brushes->SetValue(int16_t(CurrentSet().brushStyle + 1));
    for (const auto& element : panel->GetElementList().Elements())
        element->SetState(element->command && IsOn(element->command));
}

void CIllustrationWindow::StyleChanged() {
    document->DoCommand(cmdSceneChanged);
    Render();
}

void CIllustrationWindow::Change(int32_t command) {
    IllustrationParms& style = document->illustrationParms;
    switch (command) {
        case kStrongEdges: style.thresholdGradient = !style.thresholdGradient; break;
        case kColoredStrokes: CurrentSet().coloredLines = !CurrentSet().coloredLines; break;
        case kOverBlack: style.overBlack = !style.overBlack; break;
        case kAutoDensity: style.autoDensity = !style.autoDensity; break;
        default: editedSet = command; return ShowStyle();
    }
    ShowStyle();
    StyleChanged();
}

void CIllustrationWindow::DoCommand(int32_t command, intptr_t extra) {
    for (const Switch& one : kSwitches)
        if (one.command == command) return Change(command);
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

void CIllustrationWindow::ProviderChanged(CCollaborator* provider, int32_t reason, void* info) {
    if (reason != kPopupChosen) return CDirector::ProviderChanged(provider, reason, info);
    if (provider == presets) return ChoosePreset(presets->GetValue());
    CurrentSet().brushStyle = brushes->GetValue() - 1;
    StyleChanged();
}

// ---- The sketch ----

void CIllustrationWindow::Activate() {
    CDirector::Activate();
    const int32_t width = document->mainView->Width(), height = document->mainView->Height();
    SetWatchCursor();
    if (!preview->SetPictureSize(width, height) || !TakeSketchPictures(*document, width, height, renderer)) return;
    renderer.SetOutput(*preview->GetBuffer().LockPixelMap());
    Render();
}

void CIllustrationWindow::Render() {
    SetWatchCursor();
    const bool hadStrongEdges = renderer.parms.thresholdGradient;
    renderer.parms = document->illustrationParms;
    renderer.paper = document->paperImage.get();
    if (renderer.parms.thresholdGradient != hadStrongEdges) renderer.ComputeEdgeImage();
    lastShown = Clock::now();
    renderer.RenderAll();
    const PortKeeper port;
    preview->DrawNow();
    InitCursor();
}

// Sketches that are done soon appear at once, so that nothing flickers while a slider moves.
void CIllustrationWindow::ShowProgress() {
    constexpr auto kPatience = std::chrono::milliseconds(400);
    if (Clock::now() - lastShown < kPatience) return;
    const PortKeeper port;
    preview->DrawNow();
    lastShown = Clock::now();
}

void CIllustrationWindow::ShowImage(const TVLImage* image) {
    if (image) preview->SetPicture(image->PixelMap());
}

void CIllustrationWindow::DoKeyDown(int16_t character, int16_t keyCode, const EventRecord* event) {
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
    if (!ReplaceTextFile(WindowsText(reply.fName), script.Text()))
        ShowWarningText("Cannot open script file for writing\n");
}

// ---- Presets ----

void CIllustrationWindow::FillPresets(const std::string& selected) {
    presetName = selected;
    PopupPaneClear(presets);
    CFolderContext folder({kPresetType});
    folder.SaveVolume();
    if (folder.EnterProgramSubfolder(GetIndexedString(kFolderTexts, 1).c_str()) == noErr) {
        std::vector<std::string> names;
        ScanFolder({.start = folder.Place(), .types = folder.Types()},
                   [&](const FolderItem& file) { names.push_back(SetPathExtension(file.name, "")); });
        std::ranges::sort(names);
        for (const std::string& name : names) PopupPaneAddUnique(presets, name);
    }
    folder.RestoreVolume();
    PopupPaneAddSeparator(presets);
    PopupPaneAddUnique(presets, "Create Preset...");
    PopupPaneAddUnique(presets, "Delete Preset...");
    PopupPaneSelectText(presets, selected);
}

// The last two items are commands.
void CIllustrationWindow::ChoosePreset(int item) {
    const int count = presets->Menu()->Count();
    if (item > count - 2) {
        PopupPaneSelectText(presets, presetName);
        return item == count ? DeletePreset() : CreatePreset();
    }
    LoadPreset(PopupPaneGetItemText(presets, item));
}

void CIllustrationWindow::LoadPreset(const std::string& name) {
    presetName = name;
    document->ReadFile(PresetPath(name).c_str(), {kNormalIO});
    ShowStyle();
    StyleChanged();
}

void CIllustrationWindow::CreatePreset() {
    std::string name = "New Style";
    if (!AskForName(this, "New Sketch Style name:", name) || name.empty()) return;
    SceneWriter out;
    BeginSceneText(out);
    WriteIllustrationParms(document->illustrationParms, out);
    out("}\n");
    if (out.Save(PresetPath(name))) FillPresets(name);
}

void CIllustrationWindow::DeletePreset() {
    constexpr int16_t kNotFound = 36;
    const std::string path = PresetPath(presetName);
    if (presetName.empty() || !host::DeleteFileA(path.c_str()))
        return void(ShowWarningText(GetIndexedString(kMessageTexts, kNotFound) + path));
    FillPresets("");
}
