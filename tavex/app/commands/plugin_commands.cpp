#include "tavex/app/commands/plugin_commands.h"

#include "classlib/application.h"
#include "classlib/failure.h"
#include "macshim/toolboxui/toolboxui.h"
#include "tavex/app/commands/document_commands.h"
#include "tavex/app/shell/progress_display.h"
#include "tavex/app/shell/tui_app.h"
#include "tavex/base/alert_hook.h"
#include "tavex/base/resource_ids.h"
#include "tavex/base/text_lines_and_paths.h"
#include "tavex/fileformat/scene_io.h"
#include "tavex/interchange/plugin_host.h"
#include "tavex/interchange/suite3d_export.h"
#include "tavex/interchange/suite3d_import.h"
#include "tavex/scene/actor/actor.h"
#include "tavex/scene/anim_controller.h"
#include "tavex/scene/deform/curve.h"
#include "tavex/scene/figure/figure.h"
#include "tavex/scene/universe/hierarchy_tree.h"
#include "tavex/ui/dialogs/chooser_dialogs.h"
#include "tavex/ui/dialogs/export_dialogs.h"
#include "tavex/ui/dialogs/import_options_dialog.h"
#include "tavex/ui/modes/mode_palette.h"
#include "tavex/ui/support/centred_alerts.h"
#include "tavex/ui/support/command_numbers.h"
#include "tavex/ui/support/pascal_strings.h"

namespace {

struct FormatMenu {
    int16_t menu;
    const PlugInFormats& (*formats)();
    int16_t firstItem = 1;

    void Fill() {
        constexpr int16_t kItemText = 22;
        firstItem = int16_t(CountMItems(GetMenuHandle(menu)) + 1);
        for (const PlugInRecord* format : FormatsInMenu(formats())) {
            const std::string text = WithName(GetIndexedString(kPlugInTexts, kItemText), format->title);
            gBartender->AppendItem(menu, ToolboxText(text), -1);
        }
    }

    PlugInRecord* FormatOf(int32_t command) const {
        const int64_t index = -int64_t(command) - menu * 65536 - firstItem;
        const std::vector<PlugInRecord*> shown = FormatsInMenu(formats());
        return index >= 0 && size_t(index) < shown.size() ? shown[size_t(index)] : nullptr;
    }
};
FormatMenu importMenu{kImportMenu, ImportFormats}, exportMenu{kExportMenu, ExportFormats};

template <typename Dialog, typename... Settings>
bool RunDialog(Dialog& dialog, Settings&... settings) {
    dialog.Init(gApplication, settings...);
    const bool isConfirmed = dialog.RunModal() == cmdOK;
    gApplication->UpdateWindows();  // what the dialog has covered
    return isConfirmed;
}

void Import(TUIDoc& document, PlugInRecord& format) {
    const int before = document.actors.GetCount();
    RunImportPlugIn(format);
    if (document.actors.GetCount() == before) return;
    FinishChange(document);
}

// What is hidden, the paths of walks, which no picture shows, and the ground, which would dwarf the rest: models are
// read in again at the size of a figure.
struct Unticking : CHierarchyWalker {
    int BeginActor(CHierarchyNode* node) override {
        const actor& object = *node->Actor();
        const bool isSeen = !object.HasFlag(kActorOff) && (!object.figure || object.figure->IsDisplayOn());
        const bool isPath = dynamic_cast<const curveProp*>(&object);
        if (!isSeen || isPath || object.HasBaseName("GROUND")) node->nodeFlags &= ~kNodeSelected;
        return 0;
    }
};

// The user ticks what goes into the files; it is marked then.
bool ChooseObjects(TUIDoc& document, ExportFrames& frames) {
    constexpr uint32_t kWhatHasAShape = 0x10000E34;
    const HierarchyTree tree = CActorFilter(kWhatHasAShape).BuildTree(&document);
    CCountSelectedWalker before, after;
    {
        CHierarchySelection dialog;
        dialog.Init(&document, tree.get(), true);
        Unticking().WalkTree(tree.get());
        before.WalkTree(tree.get());
        if (dialog.RunModal() != cmdOK) return false;
    }
    gApplication->UpdateWindows();
    after.WalkTree(tree.get());
    frames.selectionChanged = before.count != after.count;
    document.MarkAllActors(false);
    CMarkSelectedActorsWalker().WalkTree(tree.get());
    return true;
}

// The last frame that was written stays the current one. Nothing else changes.
void Export(TUIDoc& document, PlugInRecord& format) {
    CAnimController& time = *document.animController;
    ExportFrames frames;
    {
        CExportRange dialog;
        if (!RunDialog(dialog, time)) return;
        frames = {dialog.FirstFrame(), dialog.LastFrame()};
    }
    if (!ChooseObjects(document, frames)) return;

    const float before = time.CurrentFrame();
    float last = before;
    {
        const PosedInPassing unchanged(document);
        SetExportFrameRange(frames);
        SetExportMode(ExportMode::None);
        for (int frame = frames.first; frame <= frames.last && GetExportMode() != ExportMode::Scene; ++frame) {
            time.SetCurrentFrame(float(frame), false, false);
            document.UpdateAndSolve();
            SetExportFirstFrame(frame == frames.first);
            if (RunExportPlugIn(format, frame, frames.first, frames.last)) break;
            last = time.CurrentFrame();  // some write all frames at once
        }
        time.SetCurrentFrame(last, false, false);
        document.DoCommand(cmdEvaluateRedraw);
    }
    if (gModes) gModes->RefreshDialValues();
    document.dirty = document.dirty || last != before;
}

}  // namespace

static void ShowPlugInLoading(const std::string& name) {
    constexpr int16_t kLoading = 14;
    gTavex->ShowStartupText(GetIndexedString(kPlugInTexts, kLoading), name);
}

void ConnectPlugIns() {
    gPlugInServices = {
        .beginProgress = [](const std::string& text) { BeginProgress(text); },
        .updateProgress = UpdateProgress,
        .endProgress = EndProgress,
        .isCancelled = CheckCancel,
        .showMessage = [](const std::string& text) { ShowWarningText(text); },
        .alertWithCode = AlertWithCode,
        .editImportOptions =
            [](ImportOptions& options) {
                CPropOptions dialog;
                return RunDialog(dialog, options);
            },
        .askOnePerPart =
            [](bool& onePerPart) {
                CExportOptions dialog;
                if (!RunDialog(dialog)) return false;
                onePerPart = dialog.GetValues().onePerPart;
                return true;
            },
        .showLoading = ShowPlugInLoading,
    };
    LoadPlugIns(ProgramFilePath(":Runtime:plugins:"));
    importMenu.Fill();
    exportMenu.Fill();
}

bool RunPlugInCommand(TUIDoc& document, int32_t command) {
    if (PlugInRecord* format = importMenu.FormatOf(command)) return Import(document, *format), true;
    if (PlugInRecord* format = exportMenu.FormatOf(command)) return Export(document, *format), true;
    return false;
}

void UpdatePlugInMenus(bool canRun) {
    for (const FormatMenu& menu : {importMenu, exportMenu}) {
        const auto count = int16_t(FormatsInMenu(menu.formats()).size());
        for (int16_t item = menu.firstItem; item < menu.firstItem + count; ++item) {
            const int32_t command = MenuItemCommand(menu.menu, item);
            canRun ? gBartender->Enable(command) : gBartender->Disable(command);
        }
    }
}
