#include "tavex/ui/editors/hierarchy_window.h"

#include "classlib/controls.h"
#include "classlib/view_loader.h"
#include "tavex/app/document/tui_doc.h"
#include "tavex/fileformat/scene_io.h"
#include "tavex/scene/actor/actor.h"
#include "tavex/scene/figure/figure.h"
#include "tavex/scene/globals.h"
#include "tavex/scene/universe/lookups.h"
#include "tavex/ui/dialogs/name_prompts.h"
#include "tavex/ui/library/hierarchy_conversion.h"
#include "tavex/ui/panes/float_resize_box.h"
#include "tavex/ui/panes/hierarchy_view.h"
#include "tavex/ui/support/command_numbers.h"
#include "tavex/ui/support/pascal_strings.h"

namespace {

enum Item : int32_t {
    kView = 448 * 256 + 1,
    kMakeFigureButton = kView + 2,
    kResizeBox,
    kFilterPane,
    kHierarchyButton,
    kGimbalsButton,
    kNewChainButton,
};
enum Command : int32_t { kStandardHierarchy = 4020, kMakeFigure, kStandardGimbals, kNewChain };
constexpr struct {
    int32_t button, command;
} kButtons[] = {{kHierarchyButton, kStandardHierarchy},
                {kMakeFigureButton, kMakeFigure},
                {kGimbalsButton, kStandardGimbals},
                {kNewChainButton, kNewChain}};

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

bool CanBeMember(const actor& object) {
    return (object.IsKindOf(kBodyPartType) || object.IsKindOf(kAnyProp)) && !IsDeformerPart(object);
}

// What a new figure is made of. A foot belongs to its shin also while inverse kinematics holds it elsewhere. Every
// figure gets a root of its own.
std::vector<actor*> MembersBelow(actor& top) {
    std::vector<actor*> members;
    const figure* const owner = top.figure;
    const std::function<void(actor*)> collect = [&](actor* object) {
        if (!CanBeMember(*object) || object->figure != owner || std::ranges::count(members, object)) return;
        if (!owner || owner->root != object) members.push_back(object);
        for (actor* child : object->children)
            if (child->AnatomicalParent() == object) collect(child);
        if (!owner) return;
        for (actor* part : owner->actors)
            if (part->parent != object && part->AnatomicalParent() == object) collect(part);
    };
    collect(&top);
    return members;
}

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
    for (const auto& [button, command] : kButtons) Window()->Find<CButton>(button)->SetCommand(command);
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
    SelectObject(gCurrentActor);
}

void CHierarchyWindow::Idle() {
    RebuildIfStale();
    view->Idle();
}

void CHierarchyWindow::SelectObject(const CSceneElement* object) {
    view->SelectObject(object);
    UpdateButtons();
}

// Figures are made of an object and all that hangs on it; a chain joins the others in their folder.
void CHierarchyWindow::UpdateButtons() {
    const CHierarchyRow* row = view->SelectedRow();
    const actor* selected = view->SelectedActor();
    const bool isFolder = row && row->node->typeCode == ObjectTypeCode(kChainFolderNode);
    for (const auto& [button, command] : kButtons) {
        const bool isOffered = command == kNewChain     ? isFolder
                               : command == kMakeFigure ? selected && selected != document->rootActor
                                                        : selected != nullptr;
        CView* pane = Window()->FindItem(button);
        isOffered ? pane->Activate() : pane->Deactivate();
    }
}

void CHierarchyWindow::DoCommand(int32_t command, intptr_t extra) {
    for (const auto& filter : kFilters) {
        if (filter.command != command) continue;
        shownKinds ^= filter.kinds;
        Rebuild();
        return view->ScrollToSelected();
    }
    switch (command) {
        case kStandardHierarchy:
        case kStandardGimbals:
        case kMakeFigure: return UseSelectedObjects(command);
        case kNewChain: return AddChain();
    }
    CFloatDirector::DoCommand(command, extra);
}

void CHierarchyWindow::UseSelectedObjects(int32_t command) {
    actor* top = view->SelectedActor();
    if (!top) return;
    if (command == kMakeFigure) {
        const std::vector<actor*> members = MembersBelow(*top);
        return members.empty() ? void() : CHierarchyBuilder(*document).Build(members);
    }
    std::vector<actor*> objects;
    const std::function<void(actor*)> collect = [&](actor* object) {
        if (CanBeMember(*object) && object != document->rootActor) objects.push_back(object);
        for (actor* child : object->children) collect(child);
    };
    collect(top);
    if (objects.empty()) return;

    // Figure by figure: their parts have the same names.
    for (std::span<actor*> rest = objects; !rest.empty();) {
        const figure* owner = rest[0]->figure;
        const auto others =
            std::ranges::stable_partition(rest, [&](actor* each) { return each->figure.Get() == owner; });
        const std::span<actor*> parts = rest.first(rest.size() - others.size());
        command == kStandardHierarchy ? ApplyStandardHierarchy(parts) : ApplyStandardGimbals(parts);
        rest = rest.last(others.size());
    }
    document->DoCommand(cmdSceneChanged);
    document->DoCommand(cmdEvaluateRedraw);
    Rebuild();
}

void CHierarchyWindow::AddChain() {
    const CHierarchyRow* row = view->SelectedRow();
    if (!row || row->node->typeCode != ObjectTypeCode(kChainFolderNode)) return;
    const ObjectRef<figure> owner(row->node->figureNode->Figure());
    std::string name = "New IK Chain";
    if (!AskForName(document, "New IK Chain name:", name) || !owner) return;
    name = FreeName(name, [&](const std::string& taken) { return owner->FindInkyChain(taken); });
    inkyChain* chain = owner->ChainAt(owner->NewInkyChain());
    chain->SetDisplayName(name);
    chain->SetInternalName(name);
    document->DoCommand(cmdSceneChanged);
    Rebuild();
    view->SelectObject(chain);
    UpdateButtons();
}

void CHierarchyWindow::ProviderChanged(CCollaborator* provider, int32_t reason, void* info) {
    if (provider != view) return CFloatDirector::ProviderChanged(provider, reason, info);
    switch (reason) {
        case kRowSelected: return UpdateButtons();
        case kRowOpened: return document->DoCommand(cmdProperties);
        case kDeleteCurrent: return document->DoCommand(cmdDeleteObject);
        case kParentChosen: {
            const auto& [child, parent] = *static_cast<const ChosenParent*>(info);
            document->ChangeParent(*child, parent, false);
            return Rebuild();
        }
        case kChainSwitches: return document->BeginUndoStep();
        case kSceneEdited:
            document->RebuildFigurePopup();
            document->DoCommand(cmdSceneChanged);
            document->DoCommand(cmdEvaluateRedraw);
            return Rebuild();
    }
}
