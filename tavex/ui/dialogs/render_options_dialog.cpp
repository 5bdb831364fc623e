#include "tavex/ui/dialogs/render_options_dialog.h"

#include "classlib/popup.h"
#include "classlib/text.h"
#include "tavex/scene/globals.h"
#include "tavex/ui/support/centred_alerts.h"
#include "tavex/ui/support/command_numbers.h"
#include "tavex/ui/support/number_fields.h"

namespace {

constexpr int16_t kDialog = 143, kSizeAlert = 152, kNumberAlert = 158;
enum DialogItem {
    kTarget = 1,
    kNewWindowSettings = 5,
    kMainWindow = 6,
    kNewWindow = 7,
    kWidth = 8,
    kHeight = 9,
    kResolutionUnit = 10,
    kWidthLabel = 11,
    kHeightLabel = 12,
    kResolutionLabel = 13,
    kAntialiasing = 15,
    kBumpMaps = 16,
    kTextureMaps = 17,
    kOver = 18,
    kOverColour = 20,
    kOverBlack = 21,
    kOverPicture = 22,
    kWidthUnit = 25,
    kHeightUnit = 26,
    kResolution = 28,
    kCastShadows = 29,
};
constexpr int32_t kNewWindowItems[] = {kNewWindowSettings, kWidth,     kHeight,     kResolutionUnit,  kWidthLabel,
                                       kHeightLabel,       kWidthUnit, kHeightUnit, kResolutionLabel, kResolution};
enum Unit { kPixels = 1, kInches, kCentimetres };
constexpr int16_t kPerCentimetre = 2;
constexpr double kInchesPerCentimetre = 1 / 2.54;
constexpr int32_t kSmallest = 2, kLargest = 4090;
constexpr float kUsualResolution = 72;

constexpr struct {
    DialogItem item;
    bool RenderOptions::*value;
} kCheckBoxes[] = {
    {kAntialiasing, &RenderOptions::antialiasing},
    {kBumpMaps, &RenderOptions::useBump},
    {kTextureMaps, &RenderOptions::useTexture},
    {kCastShadows, &RenderOptions::castShadows},
};
constexpr struct {
    DialogItem item;
    RenderOver over;
} kBackgrounds[] = {
    {kOverColour, RenderOver::Color}, {kOverBlack, RenderOver::Black}, {kOverPicture, RenderOver::Picture}};

}  // namespace

template <typename T>
T* TUIRenderOptionDLOGDirector::Item(int32_t item) {
    return Window()->Find<T>(item);
}

void TUIRenderOptionDLOGDirector::Init(CDirectorOwner* chief, const RenderOptions& proposed, bool hasPicture) {
    CDirector::Init(chief);
    Build(kDialog);
    options = proposed;
    if (options.dotsPerInch < 1) options.dotsPerInch = kUsualResolution;
    if (!hasPicture && options.over == RenderOver::Picture) options.over = RenderOver::Color;
    aspect = options.height ? double(options.width) / options.height : 1;
    width = {Item<CEditText>(kWidth), Item<CPopupPane>(kWidthUnit), options.width};
    height = {Item<CEditText>(kHeight), Item<CPopupPane>(kHeightUnit), options.height};
    resolution = Item<CEditText>(kResolution);
    resolutionUnit = Item<CPopupPane>(kResolutionUnit);
    target = Item<CRadioGroup>(kTarget);

    const Restoring quiet(busy, true);
    for (CPopupPane* unit : {width.unit, height.unit, resolutionUnit}) unit->SetValue(1);
    Show(width);
    Show(height);
    ShowResolution();
    for (const auto& box : kCheckBoxes) Item<CCheckBox>(box.item)->SetValue(options.*box.value);
    for (const auto& background : kBackgrounds)
        if (background.over == options.over) Item<CRadioGroup>(kOver)->SetValue(background.item);
    if (!hasPicture) Window()->FindItem(kOverPicture)->Hide();
    target->SetValue(options.toNewWindow ? kNewWindow : kMainWindow);
    ShowTarget();
}

// ---- Sizes ---------------------------------------------------------------------------------------------------------

double TUIRenderOptionDLOGDirector::PixelsInUnit(const Side& side) const {
    switch (side.unit->GetValue()) {
        case kInches: return options.dotsPerInch;
        case kCentimetres: return options.dotsPerInch * kInchesPerCentimetre;
        default: return 1;
    }
}

void TUIRenderOptionDLOGDirector::Show(Side& side) {
    if (side.unit->GetValue() <= kPixels) return ShowNumber(*side.field, side.pixels);
    ShowNumber(*side.field, float(side.pixels / PixelsInUnit(side)));
}

void TUIRenderOptionDLOGDirector::ShowResolution() {
    const bool perCentimetre = resolutionUnit->GetValue() == kPerCentimetre;
    ShowNumber(*resolution, float(options.dotsPerInch * (perCentimetre ? kInchesPerCentimetre : 1)));
}

// The other side follows in proportion.
void TUIRenderOptionDLOGDirector::ReadSide(Side& changed, Side& other, double ratio) {
    const double pixels = std::clamp(NumberIn(*changed.field) * PixelsInUnit(changed), 0.0, 1e6);
    changed.pixels = int32_t(pixels + 0.001);
    other.pixels = int32_t(changed.pixels * ratio + 0.49);
    Show(other);
}

void TUIRenderOptionDLOGDirector::ReadResolution() {
    const bool perCentimetre = resolutionUnit->GetValue() == kPerCentimetre;
    const double typed = NumberIn(*resolution) / (perCentimetre ? kInchesPerCentimetre : 1);
    options.dotsPerInch = typed >= 1 ? float(typed) : kUsualResolution;
    for (Side* side : {&width, &height})
        if (side->unit->GetValue() > kPixels) Show(*side);
}

void TUIRenderOptionDLOGDirector::ShowTarget() {
    const bool isNew = target->GetValue() == kNewWindow;
    for (int32_t item : kNewWindowItems) {
        CView* view = Window()->FindItem(item);
        isNew ? view->Show() : view->Hide();
    }
    if (!isNew) return;
    width.field->BecomeGopher(true);
    width.field->SelectAll();
}

// ---- What the user does --------------------------------------------------------------------------------------------

void TUIRenderOptionDLOGDirector::ProviderChanged(CCollaborator* provider, int32_t, void*) {
    if (busy || !target) return;
    const Restoring quiet(busy, true);
    if (provider == width.field) ReadSide(width, height, 1 / aspect);
    if (provider == height.field) ReadSide(height, width, aspect);
    if (provider == width.unit) Show(width);
    if (provider == height.unit) Show(height);
    if (provider == resolution) ReadResolution();
    if (provider == resolutionUnit) ShowResolution();
    if (provider == target) ShowTarget();
}

bool TUIRenderOptionDLOGDirector::Validate() {
    options.toNewWindow = target->GetValue() == kNewWindow;
    for (Side* side : {&width, &height}) {
        if (!options.toNewWindow) break;
        const int16_t problem = !HoldsNumber(*side->field)                            ? kNumberAlert
                                : side->pixels < kSmallest || side->pixels > kLargest ? kSizeAlert
                                                                                      : 0;
        if (!problem) continue;
        StopAlertCentered(problem);
        side->field->BecomeGopher(true);
        side->field->SelectAll();
        return false;
    }
    options.width = width.pixels, options.height = height.pixels;
    for (const auto& box : kCheckBoxes) options.*box.value = Item<CCheckBox>(box.item)->GetValue() != 0;
    const int16_t over = Item<CRadioGroup>(kOver)->GetValue();
    for (const auto& background : kBackgrounds)
        if (background.item == over) options.over = background.over;
    return true;
}

void TUIRenderOptionDLOGDirector::DoCommand(int32_t command, intptr_t extra) {
    if (command == cmdRender) return EndDialog(cmdRender, true);
    CDLOGDirector::DoCommand(command, extra);
}
