// The plates on which the controls stand, the handles that show and hide them, and their items in the Window menu.
#include "classlib/application.h"
#include "tavex/ui/manager/controls.h"
#include "tavex/ui/manager/layout.h"
#include "tavex/ui/manager/manager.h"
#include "tavex/ui/support/command_numbers.h"

namespace {

constexpr struct Group {
    int plate, handle;
    int32_t command;
    bool isBar;  // with a grip at its left end in place of a title
} kGroups[] = {
    {kCameraPlate, kCameraHandle, cmdCameraControls, false}, {kLightPlate, kLightHandle, cmdLightControls, false},
    {kSlotsPlate, kSlotsHandle, cmdSlotControls, false},     {kDialsPlate, kDialsHandle, cmdParameterDials, false},
    {kToolsPlate, kToolsHandle, cmdEditingTools, true},      {kStylesPlate, kStylesHandle, cmdStyleControls, true},
};

constexpr struct {
    int32_t command;
    bool InterfaceSettings::*setting;
} kOptions[] = {
    {cmdAnimationControls, &InterfaceSettings::animationControlsShown},
    {cmdControlCaptions, &InterfaceSettings::captionsShown},
    {cmdPairedGroups, &InterfaceSettings::groupsPaired},
    {cmdToolOverlay, &InterfaceSettings::overlayShown},
};

// On while its group is shown, whose plate then lies under its lower corners.
class GroupTitle : public CInterfaceElement {
  public:
    void Draw(const ElementCanvas& canvas) const override {
        const TVLRect& bar = Bounds();
        const uint32_t ground = Argb(isHovered ? look::kActiveTitle : look::kInactiveTitle);
        canvas.FillRounded(bar, look::kWindowCorner, ground);
        if (isOn) canvas.Fill({bar.left, bar.bottom - look::kWindowCorner, bar.right, bar.bottom}, ground);
        if (const ImageRef& arrow = arrows[isOn]) canvas.DrawImage(*arrow, {bar.left + 5, bar.top + 3}, 0.8f);
        canvas.DrawText({bar.left + 21, bar.top, bar.right, bar.bottom}, caption,
                        {.size = look::TextSize::Small, .bold = true});
    }

  private:
    ImageRef arrows[2] = {SharedImage(kArrowRightPicture), SharedImage(kArrowDownPicture)};
};

class BarGrip : public CInterfaceElement {
  public:
    BarGrip() { SetNormalImage(SharedImage(21113)); }

    void Draw(const ElementCanvas& canvas) const override {
        if (!isOn) canvas.FillRounded(Bounds(), look::kWindowCorner, Argb(look::kPanel));
        if (const TVLImage* grip = ShownImage()) canvas.DrawCentred(*grip, Bounds(), isHovered ? 1 : 0.7f);
    }
};

}  // namespace

void CInterfaceManager::AddGroupPlates() {
    using enum CInterfaceElement::Side;
    CElementList& elements = pane->GetElementList();
    const auto addPlate = [&](int number, int32_t above) {
        auto& plate = elements.Add<CPlateElement>();
        plate.number = plate.group = number;
        plate.SetStretchAnchors(number, {0, -above, 0, 0});
    };
    addPlate(kSelectionPlate, 0);
    addPlate(kAnimationPlate, 0);

    for (const Group& group : kGroups) {
        addPlate(group.plate, group.isBar ? 0 : look::kTitleHeight);
        CInterfaceElement* handle = nullptr;
        if (group.isBar) {
            handle = &elements.Add<BarGrip>();
            handle->SetAnchors({{{Near, 0}, {Near, 0}, {Near, kGripWidth}, {Far, 0}}}, group.plate);
        } else {
            handle = &elements.Add<GroupTitle>();
            handle->SetAnchors({{{Near, 0}, {Near, -look::kTitleHeight}, {Far, 0}, {Near, 0}}}, group.plate);
        }
        handle->number = group.handle;
        handle->caption = ElementCaption(group.handle);
        handle->clicked = [this, &group](const ElementClick&) { ToggleElementGroup(group.handle); };
    }
}

bool CInterfaceManager::IsGroupShown(int plate) const {
    if (plate == kAnimationPlate) return settings.animationControlsShown;
    const auto found = settings.groupsShown.find(int16_t(plate));
    const bool canBeHidden = std::ranges::count(kGroups, plate, &Group::plate);
    return !canBeHidden || found == settings.groupsShown.end() || found->second;
}

void CInterfaceManager::ShowGroups() {
    for (const auto& element : pane->GetElementList().Elements())
        if (element->group) element->SetHidden(isStarting || !IsGroupShown(element->group));
    for (const Group& group : kGroups) {
        CInterfaceElement* handle = GetElement(group.handle);
        handle->SetState(IsGroupShown(group.plate));
        handle->SetHidden(isStarting || (settings.groupsPaired && !handle->IsOn()));
    }
}

void CInterfaceManager::ToggleElementGroup(int handle) {
    const Group* group = std::ranges::find(kGroups, handle, &Group::handle);
    if (group == std::end(kGroups)) return;
    const bool wasShown = IsGroupShown(group->plate);
    settings.groupsShown[int16_t(group->plate)] = !wasShown;
    ShowGroups();
}

void CInterfaceManager::ShowAllGroups() {
    settings.groupsShown.clear();
    ShowAnimationControls(true);
}

void CInterfaceManager::HideAllGroups() {
    for (const Group& group : kGroups) settings.groupsShown[int16_t(group.plate)] = false;
    ShowAnimationControls(false);
}

void CInterfaceManager::ShowAnimationControls(bool on) {
    settings.animationControlsShown = on;
    ShowGroups();
}

bool CInterfaceManager::DoCommand(int32_t command) {
    if (command == cmdShowAllControls) return ShowAllGroups(), true;
    if (command == cmdHideAllControls) return HideAllGroups(), true;
    for (const Group& group : kGroups)
        if (group.command == command) return ToggleElementGroup(group.handle), true;
    for (const auto& option : kOptions) {
        if (option.command != command) continue;
        settings.*option.setting = !(settings.*option.setting);
        return ShowGroups(), true;
    }
    return false;
}

void CInterfaceManager::UpdateMenus() const {
    const auto offer = [](int32_t command, bool isChecked) {
        gBartender->Enable(command);
        gBartender->Check(command, isChecked);
    };
    offer(cmdShowAllControls, false);
    offer(cmdHideAllControls, false);
    for (const Group& group : kGroups) offer(group.command, IsGroupShown(group.plate));
    for (const auto& option : kOptions) offer(option.command, settings.*option.setting);
}
