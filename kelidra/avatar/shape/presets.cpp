#include "kelidra/avatar/shape/presets.h"

#include <algorithm>

#include "kelidra/avatar/motion/gestures.h"
#include "kelidra/shell/widgets/menus_panels.h"
#include "platform/locale.h"

namespace kelidra {
namespace {

constexpr EventCode kEventPresetEntry = 0xFE55EE, kEventPresetSlider = 0xB1DA55E;
constexpr uint32_t kFirstSliderId = 0xBAFFE000, kSlotBits = 0xFFF;
constexpr float kSliderStep = 0.05f;

uint32_t NextEntryId() {
    static uint32_t next = 0xFE550000;
    return next++;
}

// The weight on its way from where it stood at the time before to the curve's next point.
float WeightAt(const CMichuCurve& curve, TimedKey<float> before, float time) {
    const float previousTime = before.time;
    for (const TimedKey<float>& key : curve.points) {
        if (key.time == time) return key.value;
        if (key.time > time)
            return key.value - (key.time - time) * (key.value - before.value) / (key.time - before.time);
        if (key.time >= previousTime) before = key;
    }
    return curve.points.empty() ? before.value : curve.points.back().value;
}

}  // namespace

CMichuGadget::CMichuGadget(CGadgetManager* manager) : CGadget(manager) {
    Reset();
}

void CMichuGadget::Reset() {
    slots.clear();
    slots.resize(kSlots);
    slots.front().index = 0;
    slots.front().menuName = "FIRST";
    list = {0};
    ++stamp;
}

void CMichuGadget::Clear() {
    while (list.size() > 1) FreeSlot(list.back());
}

MichuSlot* CMichuGadget::NewSlot() {
    const auto fresh = std::ranges::find(slots, kNoSlot, &MichuSlot::index);
    if (fresh == slots.end()) return nullptr;
    fresh->index = int(fresh - slots.begin());
    fresh->order = slots[list.back()].order;
    fresh->menuPanel = slots[list.back()].menuPanel;
    list.push_back(fresh->index);
    ++stamp;
    return &*fresh;
}

void CMichuGadget::FreeSlot(int index) {
    if (index == 0 || !std::erase(list, index)) return;
    RemoveSlider(slots[index]);
    slots[index] = {};
    needsApply = true;
    ++stamp;
}

int CMichuGadget::FindSlot(std::string_view menuName, std::string_view presetName) const {
    const auto found = std::ranges::find_if(list, [&](int index) {
        return host::EqualIgnoringCase(slots[index].menuName, menuName) &&
               host::EqualIgnoringCase(slots[index].presetName, presetName);
    });
    return found == list.end() ? kNoSlot : *found;
}

bool CMichuGadget::SetOrder(int index, int order, bool move) {
    auto place = std::ranges::find(list, index);
    if (index == 0 || place == list.end()) return false;
    slots[index].order = order;
    if (!move) return true;

    for (; place + 1 != list.end() && slots[place[1]].order < order; ++place) std::iter_swap(place, place + 1);
    for (; place[-1] != 0 && slots[place[-1]].order > order; --place) std::iter_swap(place, place - 1);
    ++stamp;
    return true;
}

void CMichuGadget::SetEnabled(int index, bool enabled) {
    if (index == 0 || !Slot(index)) return;
    slots[index].enabled = enabled;
    needsApply = true;
}

MichuSlot* CMichuGadget::NextSlot(const MichuSlot& before) {
    const auto place = std::ranges::find(list, before.index);
    return list.end() - place > 1 ? &slots[place[1]] : nullptr;
}

CDeformation* CMichuGadget::FirstDeformation(const MichuSlot& preset) {
    return preset.deformations.empty() ? nullptr : preset.deformations.front().get();
}

CDeformation* CMichuGadget::NextDeformation(const MichuSlot& preset, const CDeformation& before) {
    const size_t next = before.slotPosition + 1;
    return next < preset.deformations.size() ? preset.deformations[next].get() : nullptr;
}

CDeformation* CMichuGadget::CheckSlot(int index, CDeformation* deformation) {
    const MichuSlot* preset = Slot(index);
    if (!preset) return nullptr;
    CDeformation* found = FirstDeformation(*preset);
    for (const auto& each : preset->deformations) {
        each->slot = index;
        if (each.get() == deformation) found = deformation;
    }
    return found;
}

void CMichuGadget::ResolveAll(const CMesh* mesh) {
    for (int index : list) {
        for (const auto& deformation : slots[index].deformations) deformation->ResolveMembers(mesh);
    }
}

bool CMichuGadget::UpdateAll() {
    for (int index : list) {
        if (!slots[index].enabled) continue;
        for (const auto& deformation : slots[index].deformations) needsApply |= deformation->UpdateCurves();
    }
    return needsApply;
}

void CMichuGadget::ApplyAll(CMesh* mesh) {
    for (int index : list) {
        if (!slots[index].enabled) continue;
        for (const auto& deformation : slots[index].deformations) deformation->Apply(mesh);
    }
    needsApply = false;
}

void CMichuGadget::SetWeight(MichuSlot& preset, float weight) {
    preset.weight = weight;
    for (const auto& deformation : preset.deformations) deformation->SetWeight(weight);
}

void CMichuGadget::RefreshWeights() {
    needsApply = true;
    for (int index : list) {
        SetWeight(slots[index], slots[index].weight);
        if (index != 0) BuildSlider(slots[index]);
    }
}

void CMichuGadget::ResetWeights() {
    for (MichuSlot& preset : slots) preset.weight = preset.defaultWeight;
    RefreshWeights();
}

void CMichuGadget::AnimateWeights(CAnimation& animation, float previousTime, float time) {
    if (std::exchange(animation.michuStamp, stamp) != stamp) {
        for (CMichuCurve& curve : animation.michuCurves) curve.presetIndex = FindSlot(curve.listName, curve.presetName);
    }
    if (previousTime > time) previousTime = 0;
    for (const CMichuCurve& curve : animation.michuCurves) {
        MichuSlot* preset = Slot(curve.presetIndex);
        if (!preset) continue;
        const float weight = WeightAt(curve, {previousTime, preset->weight}, time);
        if (weight == preset->weight) continue;
        SetWeight(*preset, weight);
        needsApply = true;
    }
}

CMenuGadget* CMichuGadget::TabMenu() const {
    return manager ? manager->FindByClass<CMenuGadget>(kTabMenu) : nullptr;
}

CPanel* CMichuGadget::FindOrAddSliderPanel(CMenuGadget& menu, const MichuSlot& preset) {
    CWidget* entry = menu.FindWidgetByName(preset.menuName);
    if (!entry) {
        entry = menu.AddWidgetToPanel(preset.menuPanel, WidgetType::ButtonList, preset.menuName, NextEntryId(), this,
                                      kEventPresetEntry);
    }
    const auto* buttonList = dynamic_cast<CButtonListWidget*>(entry);
    return buttonList ? buttonList->SubPanel() : nullptr;
}

void CMichuGadget::BuildSlider(const MichuSlot& preset) {
    CMenuGadget* menu = TabMenu();
    CPanel* panel = menu && preset.menuPanel >= 0 ? FindOrAddSliderPanel(*menu, preset) : nullptr;
    if (!panel) return;

    const uint32_t id = kFirstSliderId + preset.index;
    auto* slider = dynamic_cast<CSliderWidget*>(panel->FindWidget(id));
    if (!slider)
        slider = panel->Add<CSliderWidget>(WidgetType::Slider, preset.presetName, id, this, kEventPresetSlider);
    if (!slider) return;
    slider->caption = preset.presetName.substr(0, CWidget::kLongestCaption);
    slider->minimum = 0;
    slider->maximum = 1;
    slider->step = kSliderStep;
    slider->SetValue(preset.weight);
    slider->Redraw();
}

// Left there, it would move whatever preset gets the slot next.
void CMichuGadget::RemoveSlider(const MichuSlot& preset) {
    const CMenuGadget* menu = TabMenu();
    const auto* entry = menu ? dynamic_cast<CButtonListWidget*>(menu->FindWidgetByName(preset.menuName)) : nullptr;
    if (entry && entry->SubPanel()) entry->SubPanel()->RemoveWidgetById(kFirstSliderId + preset.index);
}

int CMichuGadget::HandleEvent(EventCode code, const void* data, void*) {
    if (code != kEventPresetSlider || !data) return 0;
    const auto& report = *static_cast<const WidgetEvent*>(data);
    const int index = report.id & kSlotBits;
    if (index != 0 && Slot(index)) SetWeight(slots[index], report.value);
    return 0;
}

}  // namespace kelidra
