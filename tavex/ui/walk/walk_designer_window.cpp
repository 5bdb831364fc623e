#include "tavex/ui/walk/walk_designer_window.h"

#include "classlib/application.h"
#include "classlib/controls.h"
#include "classlib/view_loader.h"
#include "macshim/toolbox.h"
#include "macshim/toolbox_globals.h"
#include "platform/files.h"
#include "platform/streams.h"
#include "tavex/app/document/tui_doc.h"
#include "tavex/app/shell/tui_app.h"
#include "tavex/base/alert_hook.h"
#include "tavex/base/resource_ids.h"
#include "tavex/base/text_lines_and_paths.h"
#include "tavex/fileformat/scene_io.h"
#include "tavex/scene/figure/figure.h"
#include "tavex/scene/props/camera.h"
#include "tavex/ui/panes/sliders.h"
#include "tavex/ui/support/dialog_commands.h"
#include "tavex/ui/support/file_chooser.h"
#include "tavex/ui/support/pascal_strings.h"
#include "tavex/ui/walk/walk_apply_dialog.h"
#include "tavex/ui/walk/walk_preview.h"

CWalkDesignWindow* gWalkDesignWindow = nullptr;

namespace {

constexpr int32_t kFirstItem = 264 * 256;  // items count from 1
enum Item : int32_t { kLevels = kFirstItem + 6, kPlay, kView = kFirstItem + 9, kStyle = kFirstItem + 20 };

enum Text : int16_t { kBaseWalk = 2, kWalkTitle, kStopTitle, kFirstSlider, kLevelFolder = 11, kNotSaved = 13 };
constexpr int16_t kPoses = 47, kFigures = 50;
constexpr int32_t kSliderHeight = 16, kMargin = 4;

constexpr float WalkStyle::*kStyleValues[] = {&WalkStyle::headBounce, &WalkStyle::armSwing, &WalkStyle::armOut,
                                              &WalkStyle::hipSwing,   &WalkStyle::legLift,  &WalkStyle::stride};

}  // namespace

CWalkDesignWindow::CWalkDesignWindow() = default;

CWalkDesignWindow::~CWalkDesignWindow() {
    if (view) view->SetScene(nullptr);
}

void CWalkDesignWindow::Init(CDirectorOwner* chief) {
    CFloatDirector::Init(chief);
    RegisterSliders();
    AttachFactory<CWalkView>("CWalkView");
    SetWindow(LoadView("WalkDesignWindow", this));
    view = window->Find<CWalkView>(kView);
}

// ---- The preview

void CWalkDesignWindow::OpenAt(Point corner) {
    if (!preview && !BuildPreviewScene()) return;
    generator.SetFigure(preview->Walker());
    generator.PosePreview(0);
    CFloatDirector::OpenAt(corner);
}

bool CWalkDesignWindow::BuildPreviewScene() {
    const std::string path = GetIndexedString(kWalkFigureTexts, 1);
    SetWatchCursor();
    auto made = std::make_unique<WalkPreview>();
    const bool isRead = made->ReadFigure(path) == WalkPreview::Answer::Read;
    InitCursor();
    generator.AttachFigure(made->Walker());
    if (!isRead || !generator.LoadBaseWalk()) {
        generator.AttachFigure(nullptr);
        ShowNotOpened(path, "It holds no figure that can walk.");
        return false;
    }
    preview = std::move(made);
    BuildStyleSliders();
    BuildLevelSliders();
    view->SetScene(preview.get());
    return true;
}

void CWalkDesignWindow::BuildStyleSliders() {
    constexpr int32_t kRow = 26;
    CView* panel = window->FindItem(kStyle);
    const int32_t width = int32_t(panel->GetFrame().Width());
    for (size_t i = 0; i < std::size(kStyleValues); ++i) {
        auto* slider = panel->Add<CQuenfaSlider>(this, width, kSliderHeight, 0, int32_t(i) * kRow + kMargin,
                                                 sizFIXEDLEFT, sizFIXEDTOP);
        slider->SetLabel(GetIndexedString(kWalkTexts, int16_t(kFirstSlider + i)));
        slider->SetRange(-1, 1, 0.01f);
        slider->Connect([this, i] { return generator.style.*kStyleValues[i]; },
                        [this, i](float value) {
                            generator.style.*kStyleValues[i] = value;
                            StyleChanged();
                        });
        sliders.push_back(slider);
    }
}

// One for each walk beside the base walk.
void CWalkDesignWindow::BuildLevelSliders() {
    constexpr int32_t kRow = 20, kTop = 8;
    CScrollPane* scroll = window->Find<CScrollPane>(kLevels);
    CPanorama* panel = scroll ? scroll->Panorama() : nullptr;
    CFolderContext folder;
    folder.SaveVolume();
    const std::string path = GetIndexedString(kFileNameTexts, kPoses) + GetIndexedString(kWalkTexts, kLevelFolder);
    if (!panel || folder.EnterProgramSubfolder(path.c_str()) != noErr) return;

    constexpr OSType kPose[] = {'tv2T'};
    const std::string baseWalk = BaseNameOfPath(MacPathToWindows(GetIndexedString(kWalkTexts, kBaseWalk)));
    std::vector<std::string> names;
    ScanFolder({.types = kPose}, [&](const FolderItem& file) {
        const std::string name = BaseNameOfPath(file.name);
        if (!StrEqualNoCase(name, baseWalk)) names.push_back(name);
    });
    folder.RestoreVolume();

    for (const std::string& name : names) {
        if (!generator.AddStyleLevel(name.c_str(), 0)) continue;
        const size_t level = generator.style.levels.size() - 1;
        auto* slider = panel->Add<CQuenfaSlider>(this, panel->Width(), kSliderHeight, 0, int32_t(level) * kRow + kTop,
                                                 sizFIXEDLEFT, sizFIXEDSTICKY);
        slider->SetLabel(name);
        slider->SetRange(-2, 2, 0.01f);
        slider->Connect([this, level] { return generator.LevelWeight(level); },
                        [this, level](float value) {
                            generator.SetLevelWeight(level, value);
                            StyleChanged();
                        });
        sliders.push_back(slider);
    }
    panel->SetBounds({0, 0, kRow * int32_t(generator.style.levels.size()) + 2 * kTop, panel->Width()});
}

void CWalkDesignWindow::UseCamera(int32_t command) {
    const CUniverse& scene = *preview->scene;
    preview->LookThrough(command == cmdWalkFromFront  ? scene.frontCamera
                         : command == cmdWalkFromSide ? scene.rightCamera
                         : command == cmdWalkFromTop  ? scene.topCamera
                                                      : scene.mainCamera);
    view->DrawNow();
}

// The window is no modal one: the figure walks between the events.
void CWalkDesignWindow::TogglePlay() {
    isPlaying = !isPlaying;
    window->Find<CButton>(kPlay)->SetTitle(
        ToolboxText(GetIndexedString(kWalkTexts, isPlaying ? kStopTitle : kWalkTitle)));
    if (isPlaying) generator.StartPreviewClock();
}

void CWalkDesignWindow::Idle() {
    if (!isPlaying || !window->IsVisible()) return;
    gSleepTime = 1;
    if (generator.StepPreview()) view->DrawNow();
}

// ---- The style

// Undo knows no styles, and what came before is not what was done last.
void CWalkDesignWindow::StyleChanged() {
    if (gTavex->document) gTavex->document->ForgetUndo();
    ShowWalk();
}

void CWalkDesignWindow::ShowWalk() {
    if (!isPlaying) generator.PosePreview(0);
    if (!isPlaying || generator.StepPreview()) view->DrawNow();
}

void CWalkDesignWindow::ShowStyle() {
    for (CQuenfaSlider* slider : sliders) slider->ReadValue();
    StyleChanged();
}

void CWalkDesignWindow::Reset() {
    for (const auto value : kStyleValues) generator.style.*value = 0;
    generator.ClearLevelWeights();
    ShowStyle();
}

void CWalkDesignWindow::LoadStyle() {
    CFileChooser chooser({'TWK '});
    if (!chooser.AskOpenFile("Load walk style")) return;
    const std::unique_ptr<FILE, decltype(&fclose)> file(host::OpenStream(chooser.ChosenPath().c_str(), "r"), &fclose);
    if (!file) return ShowNotOpened(chooser.ChosenPath());
    if (generator.ReadStyle(file.get()) != 0) ShowNotOpened(chooser.ChosenPath(), "It is no walk style.");
    ShowStyle();
}

void CWalkDesignWindow::SaveStyle() {
    constexpr int16_t kPrompt = 151;
    if (!gTavex->document) return;
    SFReply reply;
    AskExportFileName(gTavex->document, reply, ".twk", 'TWK ', kPrompt);
    if (!reply.good) return;
    bool isWritten = false;
    {
        host::FileReplacement replacement;
        const std::string fresh = replacement.Begin(PathOfReply(reply));
        FILE* file = fresh.empty() ? nullptr : host::OpenStream(fresh.c_str(), "w");
        isWritten = generator.WriteStyle(file) == 0;
        isWritten = file && fclose(file) == 0 && isWritten && replacement.Commit();
    }
    if (!isWritten) ShowWarningText(GetIndexedString(kWalkTexts, kNotSaved));
}

void CWalkDesignWindow::ChangeFigure() {
    CFileChooser chooser({'cr2T'});
    chooser.SaveVolume();
    chooser.EnterProgramSubfolder(GetIndexedString(kFileNameTexts, kFigures).c_str());
    chooser.RestoreVolume();
    {
        const Restoring begin(*toolboxGlobals.CurDirStore, chooser.Place().directory);
        if (!chooser.AskOpenFile("Figure that walks")) return;
    }
    SetWatchCursor();
    const WalkPreview::Answer answer = preview->ReadFigure(chooser.ChosenPath());
    InitCursor();
    if (answer == WalkPreview::Answer::NoFigure) ShowNotOpened(chooser.ChosenPath(), "It holds no figure.");
    if (answer != WalkPreview::Answer::Read) return;
    generator.AttachFigure(preview->Walker());
    generator.LoadBaseWalk();
    generator.ReloadStyleLevels();
    ShowStyle();
}

void CWalkDesignWindow::ApplyWalk() {
    if (!gTavex->document) return;
    if (isPlaying) TogglePlay();
    CWalkApplyDialog dialog;
    dialog.Init(gTavex->document, generator);
    dialog.RunModal();
    generator.SetFigure(preview->Walker());
    ShowWalk();
}

void CWalkDesignWindow::CloseWindow(CWindow* closing) {
    if (isPlaying) TogglePlay();
    CFloatDirector::CloseWindow(closing);
}

void CWalkDesignWindow::DoCommand(int32_t command, intptr_t extra) {
    switch (command) {
        case cmdWalkFromFront:
        case cmdWalkFromSide:
        case cmdWalkFromTop:
        case cmdWalkFromThreeQuarters: return UseCamera(command);
        case cmdPlayWalk: return TogglePlay();
        case cmdResetWalk: return Reset();
        case cmdLoadWalkStyle: return LoadStyle();
        case cmdSaveWalkStyle: return SaveStyle();
        case cmdChangeWalker: return ChangeFigure();
        case cmdApplyWalk: return ApplyWalk();
        default: CFloatDirector::DoCommand(command, extra);
    }
}
