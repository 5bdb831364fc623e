#include "tavex/ui/dialogs/chooser_dialogs.h"

#include "tavex/fileformat/scene_io.h"
#include "tavex/scene/actor/actor.h"
#include "tavex/scene/props/camera.h"
#include "tavex/scene/universe/universe.h"
#include "tavex/ui/panes/actor_popups.h"
#include "tavex/ui/panes/float_resize_box.h"
#include "tavex/ui/support/popup_menus.h"

// ---- Figures ----

void CChooseFigure::Init(CDirectorOwner* chief, const figure& garment) {
    CViewDialog::Init(chief);
    std::vector<std::string> names = {NoneText(), ""};
    offered.resize(names.size());
    int chosen = 1;
    for (figure* object : garment.scene->figures) {
        const auto follows = [&](const actor* part) { return Follows(part, &garment); };
        if (object == &garment || object->actors.Find(follows)) continue;
        names.push_back(object->displayName);
        offered.emplace_back(object);
        const auto conforms = [object](const actor* part) {
            return part->conformingTarget && part->conformingTarget->figure == object;
        };
        if (garment.actors.Find(conforms)) chosen = int(offered.size());
    }
    PopupPaneFill(&Item<CPopupPane>(kFigures), names, chosen);
}

figure* CChooseFigure::ChosenFigure() const {
    return offered.at(size_t(Number(kFigures) - 1)).Get();
}

// ---- Props ----

bool MakesItsShape(const actor& object) {
    return object.IsKindOf(kAnyCurveProp) || IsDeformerPart(object) || object.IsKindOf(kLightType) ||
           object.IsKindOf(kCameraType);
}

bool IsReplacement(const actor* object) {
    return object->IsKindOf(kAnyProp) && object->geometry && !MakesItsShape(*object) && object != gCurrentActor &&
           !object->HasBaseName("GROUND");
}

void CReplacePart::Init(CDirectorOwner* chief, const CUniverse& scene) {
    AttachFactory<TUIActorPopupPane>("TUIActorPopupPane");
    CViewDialog::Init(chief);
    auto& popup = Item<TUIActorPopupPane>(kProps);
    popup.ClearItems();
    popup.AddItem(NoneText(), nullptr);
    for (actor* object : scene.actors)
        if (IsReplacement(object)) popup.AddItem(object->displayName, object);
    popup.SetValue(1);
}

actor* CReplacePart::ChosenProp() const {
    return static_cast<actor*>(Item<TUIActorPopupPane>(kProps).ChosenObject());
}

// ---- Lists of actors ----

namespace {

constexpr uint32_t kObjects = kAcceptFigureRoots | kAcceptAllLevels | kAcceptRootChildren | kAcceptFreeActors |
                              kAcceptHidden | kAcceptBodyParts | kAcceptProps;
constexpr uint32_t kParents = kObjects | kAcceptLights | kAcceptCameras | kAcceptDeformers;

// What makes the shadows of a light moves whenever they are drawn: nothing can stay with it.
bool IsShadowCamera(const actor* object) {
    return object->IsKindOf(kCameraType) && static_cast<const camera*>(object)->IsLightCamera();
}

// The kinds of actors that the word names, if the dialog can use them.
template <typename Test>
class ChooserFilter : public CActorFilter {
  public:
    ChooserFilter(uint32_t word, Test test) : CActorFilter(word), test(test) {}
    bool AcceptsActor(const actor* object) const override {
        return test(object) && !IsShadowCamera(object) && CActorFilter::AcceptsActor(object);
    }

  private:
    Test test;
};

}  // namespace

template <typename Layout>
template <typename Test>
void CActorListDialog<Layout>::Show(CDirectorOwner* chief, CUniverse& scene, uint32_t kinds, Test canBeUsed) {
    RegisterHierarchyClasses();
    CViewDialog<Layout>::Init(chief);
    auto& list = this->template Item<CHierarchyView>(Layout::kList);
    list.AddScrollBar();
    list.AddDependent(this);
    tree = ChooserFilter(kinds, canBeUsed).BuildTree(&scene);
    list.BuildRows(tree.get(), kRowsStartOpen | kRowsSelect | kDoubleClickOpens);
}

void CChooseActor::Init(CDirectorOwner* chief, CUniverse& scene, const actor* excluded, const Options& options) {
    const uint32_t kinds =
        kObjects | (options.lights ? uint32_t(kAcceptLights) : 0) | (options.cameras ? uint32_t(kAcceptCameras) : 0);
    Show(chief, scene, kinds, [excluded](const actor* object) {
        return object != excluded && !Follows(object->parent, excluded) && !object->IsKindOf(kAnyCurveProp);
    });
    for (const int32_t item : {kNone, kNoneText}) SetShown(item, options.offersNone);
}

void CChooseActor::ButtonCommand(int32_t) {
    isNone = true;
    DoCommand(cmdOK);
}

actor* CChooseActor::ChosenActor() const {
    return !isNone && Chosen() && Chosen()->parent ? Chosen() : nullptr;
}

void CChooseParent::Init(CDirectorOwner* chief, CUniverse& scene, const actor* child) {
    Show(chief, scene, kParents, [child](const actor* object) { return !Follows(object, child); });
}

void CFigParentDlog::Init(CDirectorOwner* chief, CUniverse& scene, const figure* child) {
    Show(chief, scene, kParents, [child](const actor* object) { return !Follows(object, child); });
}

void CHierarchySelection::Init(CDirectorOwner* chief, CHierarchyNode* root, bool allAtFirst) {
    RegisterHierarchyClasses();
    CViewDialog::Init(chief);
    Item<CFloatResizeBox>(kResizeBox).SetTargetWindow(Window());
    auto& list = Item<CHierarchyView>(kList);
    list.AddScrollBar();
    list.BuildRows(root, kRowsSwitch | kRowsStartOpen | (allAtFirst ? uint32_t(kRowsStartOn) : 0));
}
