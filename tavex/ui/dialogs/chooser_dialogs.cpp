#include "tavex/ui/dialogs/chooser_dialogs.h"

#include "classlib/controls.h"
#include "classlib/popup.h"
#include "macshim/toolboxui/toolboxui.h"
#include "tavex/base/resource_ids.h"
#include "tavex/base/text_lines_and_paths.h"
#include "tavex/scene/actor/actor.h"
#include "tavex/scene/globals.h"
#include "tavex/scene/universe/universe.h"
#include "tavex/ui/panes/actor_popups.h"
#include "tavex/ui/panes/float_resize_box.h"
#include "tavex/ui/panes/hierarchy_view.h"
#include "tavex/ui/support/dialog_commands.h"
#include "tavex/ui/support/pascal_strings.h"

namespace {

constexpr int32_t kFigurePopup = 408 * 256 + 2;
constexpr int16_t kNone = 4;
constexpr int16_t kFirstFigure = 3;  // behind "None" and a line

void AppendText(MenuHandle menu, const std::string& text) {
    static const Str255 blank = {1, ' '};
    AppendMenu(menu, blank);
    SetMenuItemText(menu, CountMItems(menu), ToolboxText(text));
}

}  // namespace

bool HangsOnFigure(const actor* object, const figure* owner) {
    for (; object; object = object->parent)
        if (object->figure == owner) return true;
    return false;
}

void CChooseFigure::Init(CDirectorOwner* chief, const CUniverse& scene) {
    CDirector::Init(chief);
    BuildFrom("ChooseFigure");
    popup = Window()->Find<CPopupPane>(kFigurePopup);
    const MenuHandle menu = popup->Menu()->MenuHandle();
    while (CountMItems(menu) > 0) DeleteMenuItem(menu, 1);
    AppendText(menu, GetIndexedString(kTitleTexts, kNone));
    static const Str255 line = {2, '(', '-'};
    AppendMenu(menu, line);
    for (figure* object : scene.figures) {
        // A figure that hangs on this one would follow itself.
        if (object == scene.currentFigure || HangsOnFigure(object->root, scene.currentFigure)) continue;
        AppendText(menu, object->displayName);
        offered.emplace_back(object);
    }
    popup->SetValue(1);
}

figure* CChooseFigure::ChosenFigure() const {
    const int index = popup->Menu()->CurrentItem() - kFirstFigure;
    return index >= 0 && index < int(offered.size()) ? offered[index].Get() : nullptr;
}

// ---- Props ----

bool IsReplacement(const actor* object) {
    return object->IsKindOf(kAnyProp) && object->geometry && object != gCurrentActor && !object->HasBaseName("GROUND");
}

void CReplacePart::Init(CDirectorOwner* chief, const CUniverse& scene) {
    constexpr int32_t kPropPopup = 120 * 256 + 5;
    CDirector::Init(chief);
    AttachFactory<TUIActorPopupPane>("TUIActorPopupPane");
    BuildFrom("ReplacePart");
    popup = Window()->Find<TUIActorPopupPane>(kPropPopup);
    popup->ClearItems();
    popup->AddItem(GetIndexedString(kTitleTexts, kNone), nullptr);
    for (actor* object : scene.actors)
        if (IsReplacement(object)) popup->AddItem(object->displayName, object);
    popup->SetValue(1);
}

actor* CReplacePart::ChosenProp() const {
    return static_cast<actor*>(popup->ChosenObject());
}

// ---- Lists of actors ----

namespace {

constexpr uint32_t kObjects = kAcceptFigureRoots | kAcceptAllLevels | kAcceptRootChildren | kAcceptFreeActors |
                              kAcceptHidden | kAcceptBodyParts | kAcceptProps;

// The kinds of actors that the word names, if the dialog can use them.
template <typename Test>
class ChooserFilter : public CActorFilter {
  public:
    ChooserFilter(uint32_t word, Test test) : CActorFilter(word), test(test) {}
    bool AcceptsActor(const actor* object) const override { return test(object) && CActorFilter::AcceptsActor(object); }

  private:
    Test test;
};

bool IsSelfOrAncestor(const actor* object, const actor* ancestor) {
    for (; object; object = object->parent)
        if (object == ancestor) return true;
    return false;
}

}  // namespace

void CActorListDialog::Show(CDirectorOwner* chief, std::string_view view, int32_t listItem, CActorFilter& filter,
                            CUniverse& scene) {
    CDirector::Init(chief);
    RegisterHierarchyClasses();
    BuildFrom(view);
    list = Window()->Find<CHierarchyView>(listItem);
    list->AddScrollBar();
    list->AddDependent(this);
    tree = filter.BuildTree(&scene);
    list->BuildRows(tree.get(), kRowsStartOpen | kRowsSelect | kDoubleClickOpens);
}

actor* CActorListDialog::Chosen() const {
    return list->SelectedActor();
}

void CActorListDialog::ProviderChanged(CCollaborator* provider, int32_t reason, void* info) {
    if (provider == list && reason == kRowOpened) return DoCommand(cmdOK);
    CDialogDirector::ProviderChanged(provider, reason, info);
}

void CChooseActor::Init(CDirectorOwner* chief, CUniverse& scene, const actor* excluded) {
    constexpr int32_t kList = 368 * 256 + 4;
    ChooserFilter filter(kObjects | kAcceptLights | kAcceptCameras, [excluded](const actor* object) {
        return object != excluded && !object->IsKindOf(kAnyCurveProp);
    });
    Show(chief, "ChooseActor", kList, filter, scene);
}

void CChooseActor::DoCommand(int32_t command, intptr_t extra) {
    isNone = command == cmdNoActor;
    CActorListDialog::DoCommand(isNone ? int32_t(cmdOK) : command, extra);
}

void CChooseParent::Init(CDirectorOwner* chief, CUniverse& scene, const actor* child) {
    constexpr int32_t kList = 80 * 256 + 7;
    ChooserFilter filter(kObjects | kAcceptLights | kAcceptCameras | kAcceptDeformers,
                         [child](const actor* object) { return !IsSelfOrAncestor(object, child); });
    Show(chief, "ChooseParent", kList, filter, scene);
}

bool CChooseParent::BendsWithParent() const {
    constexpr int32_t kBends = 80 * 256 + 6;
    return Window()->Find<CCheckBox>(kBends)->GetValue() != 0;
}

void CFigParentDlog::Init(CDirectorOwner* chief, CUniverse& scene) {
    constexpr int32_t kList = 296 * 256 + 4;
    ChooserFilter filter(kObjects | kAcceptLights | kAcceptCameras | kAcceptDeformers,
                         [&scene](const actor* object) { return !HangsOnFigure(object, scene.currentFigure); });
    Show(chief, "FigParentDlog", kList, filter, scene);
}

void CHierarchySelection::Init(CDirectorOwner* chief, CHierarchyNode* root, bool allAtFirst) {
    constexpr int32_t kList = 464 * 256 + 2, kResizeBox = kList + 3;
    CDirector::Init(chief);
    RegisterHierarchyClasses();
    BuildFrom("HierarchySelection");
    Window()->Find<CFloatResizeBox>(kResizeBox)->SetTargetWindow(Window());
    auto* list = Window()->Find<CHierarchyView>(kList);
    list->AddScrollBar();
    list->BuildRows(root, kRowsSwitch | kRowsStartOpen | (allAtFirst ? uint32_t(kRowsStartOn) : 0));
}
