#include "tavex/ui/hierarchy_window.h"

#include "classlib/controls.h"
#include "classlib/view_loader.h"
#include "tavex/app/command_numbers.h"
#include "tavex/app/pascal_strings.h"
#include "tavex/app/tui_doc.h"
#include "tavex/scene/actor/actor.h"
#include "tavex/scene/figure/figure.h"
#include "tavex/scene/globals.h"
#include "tavex/ui/float_resize_box.h"
#include "tavex/ui/hierarchy_view.h"
#include "tavex/ui/name_prompts.h"

namespace {

enum Item : int32_t {
    kView = 448 * 256 + 1,
    kMakeFigureButton = kView + 2,
    kResizeBox,
    kFilterPane,
    kSetRootButton,
    kWeldButton,
    kNewChainButton,
};
constexpr int32_t kNewChain = 4023;

constexpr struct {
    const char* title;
    int32_t command;
    uint32_t kinds;
    int16_t left, top;
} kFilters[] = {
    {"Show Figures", 4001, kAcceptFigureRoots, 13, 0},
    {"Show Cameras", 4002, kAcceptCameras, 13, 16},
    {"Show Parameters", 4007, kAcceptPoseChannels, 13, 32},
    {"Show All Parameters", 4006, kAcceptAllChannels, 13, 48},
    {"Show Props", 4004, kAcceptProps, 172, 0},
    {"Show Deformers", 4005, kAcceptDeformers, 172, 16},
    {"Show Lights", 4003, kAcceptLights, 172, 32},
};
constexpr uint32_t kShownAtFirst = kAcceptFigureRoots | kAcceptChains | kAcceptAllLevels | kAcceptRootChildren |
                                   kAcceptFreeActors | kAcceptHidden | kAcceptBodyParts | kAcceptDeformers |
                                   kAcceptProps;
constexpr uint32_t kRowOptions = kRowsHide | kRowsStartOpen | kRowsDrag | kRowsSelect | kNamesEdit | kBackspaceDeletes |
                                 kDoubleClickOpens | kSelectionIsCurrent;

}  // namespace

void CHierarchyWindow::Init(TUIDoc* shown) {
    CFloatDirector::Init(shown);
    document = shown;
    RegisterHierarchyClasses();
    SetWindow(LoadView("HierarchyWindow", this));
    view = Window()->Find<CHierarchyView>(kView);
    view->AddScrollBar();
    view->AddDependent(this);
    Window()->Find<CFloatResizeBox>(kResizeBox)->SetTargetWindow(Window());

    shownKinds = kShownAtFirst;
    for (const auto& filter : kFilters) {
        constexpr int32_t kWidth = 150, kHeight = 16;
        auto* box = Window()
                        ->FindItem(kFilterPane)
                        ->Add<CCheckBox>(this, kWidth, kHeight, filter.left, filter.top, sizFIXEDLEFT, sizFIXEDTOP);
        box->Create(ToolboxText(filter.title), filter.command);
        box->SetValue((shownKinds & filter.kinds) != 0);
    }
    Window()->Find<CButton>(kNewChainButton)->SetCommand(kNewChain);
    // Figures can't be made of single objects yet.
    for (int32_t button : {kMakeFigureButton, kSetRootButton, kWeldButton}) Window()->FindItem(button)->Hide();
    Rebuild();
}

void CHierarchyWindow::Rebuild() {
    isStale = false;
    HierarchyTree newTree = CActorFilter(shownKinds).BuildTree(document);
    view->BuildRows(newTree.get(), kRowOptions);
    tree = std::move(newTree);
    UpdateButtons();
}

void CHierarchyWindow::RebuildIfStale() {
    if (!isStale || !Window()->IsVisible()) return;
    Rebuild();
    view->SelectObject(gCurrentActor);
}

void CHierarchyWindow::SelectObject(const CSceneElement* object) {
    view->SelectObject(object);
}

void CHierarchyWindow::UpdateButtons() {
    const CHierarchyRow* row = view->SelectedRow();
    const bool isFolder = row && row->node->typeCode == ObjectTypeCode(kChainFolderNode);
    CView* button = Window()->FindItem(kNewChainButton);
    isFolder ? button->Activate() : button->Deactivate();
}

void CHierarchyWindow::DoCommand(int32_t command, intptr_t extra) {
    for (const auto& filter : kFilters) {
        if (filter.command != command) continue;
        shownKinds ^= filter.kinds;
        return Rebuild();
    }
    command == kNewChain ? AddChain() : CFloatDirector::DoCommand(command, extra);
}

void CHierarchyWindow::AddChain() {
    const CHierarchyRow* row = view->SelectedRow();
    if (!row || row->node->typeCode != ObjectTypeCode(kChainFolderNode)) return;
    const ObjectRef<figure> owner(row->node->figureNode->Figure());
    std::string name = "New IK Chain";
    if (!AskForName(document, "New IK Chain name:", name) || !owner) return;
    if (!owner->FindInkyChain(name)) {
        inkyChain* chain = owner->ChainAt(owner->NewInkyChain());
        chain->SetDisplayName(name);
        chain->SetInternalName(name);
    }
    document->DoCommand(cmdSceneChanged);
    Rebuild();
}

void CHierarchyWindow::ProviderChanged(CCollaborator* provider, int32_t reason, void* info) {
    if (provider != view) return CFloatDirector::ProviderChanged(provider, reason, info);
    switch (reason) {
        case kRowSelected: return UpdateButtons();
        case kRowOpened: return document->DoCommand(cmdProperties);
        case kDeleteCurrent: return document->DoCommand(cmdDeleteObject);
        case kSceneEdited:
            document->ForgetUndo();
            document->RebuildFigurePopup();
            document->DoCommand(cmdSceneChanged);
            document->DoCommand(cmdEvaluateRedraw);
            return Rebuild();
    }
}
