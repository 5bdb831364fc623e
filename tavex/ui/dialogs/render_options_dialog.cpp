#include "tavex/ui/dialogs/render_options_dialog.h"

#include "tavex/base/alert_hook.h"
#include "tavex/base/safe_numbers.h"
#include "tavex/ui/support/command_numbers.h"
#include "tavex/ui/support/number_fields.h"

namespace {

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
constexpr int32_t kSmallest = 2;
constexpr double kUpwards = 0.00049;                      // what is shown gives the same pixels when it is read back
constexpr float kUsualResolution = 72, kFinest = 10'000;  // dots per inch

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

void TUIRenderOptionDLOGDirector::Init(CDirectorOwner* chief, const RenderOptions& proposed, bool hasPicture,
                                       double viewAspect) {
    CDirector::Init(chief);
    BuildWindow({"DLOG143"});
    options = proposed;
    aspect = viewAspect;
    if (options.dotsPerInch < 1) options.dotsPerInch = kUsualResolution;
    if (!hasPicture && options.over == RenderOver::Picture) options.over = RenderOver::Color;
    SetShown(kOverPicture, hasPicture);
    Refresh();
}

void TUIRenderOptionDLOGDirector::Refresh() {
    const Restoring quiet(busy, true);
    for (const int32_t unit : {kWidthUnit, kHeightUnit, kResolutionUnit}) SetItem(unit, 1);
    ShowSizes();
    ShowResolution();
    for (const auto& box : kCheckBoxes) SetItem(box.item, options.*box.value);
    for (const auto& background : kBackgrounds)
        if (background.over == options.over) SetItem(kOver, int32_t(background.item));
    SetItem(kTarget, int32_t(options.toNewWindow ? kNewWindow : kMainWindow));
    ShowTarget();
}

// ---- Sizes ---------------------------------------------------------------------------------------------------------

double TUIRenderOptionDLOGDirector::PixelsInUnit(const Side& side) const {
    switch (Number(side.unit)) {
        case kInches: return options.dotsPerInch;
        case kCentimetres: return options.dotsPerInch * kInchesPerCentimetre;
        default: return 1;
    }
}

double TUIRenderOptionDLOGDirector::ResolutionFactor() const {
    return Number(kResolutionUnit) == kPerCentimetre ? kInchesPerCentimetre : 1;
}

void TUIRenderOptionDLOGDirector::Show(const Side& side) {
    if (Number(side.unit) <= kPixels) return SetItem(side.field, side.pixels);
    SetItem(side.field, float(side.pixels / PixelsInUnit(side) + kUpwards));
}

// Those that were accepted last.
void TUIRenderOptionDLOGDirector::ShowSizes() {
    width = {kWidth, kWidthUnit, options.width, options.hasOwnShape};
    height = {kHeight, kHeightUnit, options.height, options.hasOwnShape};
    Show(width);
    Show(height);
}

void TUIRenderOptionDLOGDirector::ShowResolution() {
    SetItem(kResolution, float(options.dotsPerInch * ResolutionFactor() + kUpwards));
}

// The other side follows in proportion until it is typed, too.
void TUIRenderOptionDLOGDirector::ReadSide(Side& changed, Side& other, double ratio) {
    const double pixels = std::clamp(Real(changed.field) * PixelsInUnit(changed), 0.0, 1e6);
    changed.pixels = ToInt(pixels + 0.001);
    changed.isTyped = !Text(changed.field).empty();
    if (other.isTyped) return;
    other.pixels = ToInt(changed.pixels * ratio + 0.49);
    Show(other);
}

void TUIRenderOptionDLOGDirector::ReadResolution() {
    const double typed = Real(kResolution) / ResolutionFactor();
    if (typed < 1 || typed > kFinest) return;
    options.dotsPerInch = float(typed);
    for (const Side* side : {&width, &height})
        if (Number(side->unit) > kPixels) Show(*side);
}

void TUIRenderOptionDLOGDirector::ShowTarget() {
    for (const int32_t item : kNewWindowItems) SetShown(item, Number(kTarget) == kNewWindow);
    window->CloseGaps();
}

// ---- What the user does --------------------------------------------------------------------------------------------

void TUIRenderOptionDLOGDirector::ValueChanged(const ItemValue& value, int32_t item) {
    switch (item) {
        case kWidth: return ReadSide(width, height, 1 / aspect);
        case kHeight: return ReadSide(height, width, aspect);
        case kWidthUnit: return Show(width);
        case kHeightUnit: return Show(height);
        case kResolution: return ReadResolution();
        case kResolutionUnit: return ShowResolution();
        case kTarget:
            ShowTarget();
            if (value.value == kNewWindow) SelectField(kWidth);
    }
}

bool TUIRenderOptionDLOGDirector::Validate() {
    options.toNewWindow = Number(kTarget) == kNewWindow;
    if (options.toNewWindow) {
        constexpr int16_t kWrongSize = 70;
        for (const Side* side : {&width, &height}) {
            auto& field = Item<CDialogText>(side->field);
            if (!CheckNumber(field)) return false;
            if (side->pixels < kSmallest || side->pixels > kLargestInNewWindow)
                return field.Refuse(MessageText(kWrongSize));
        }
        const auto factor = float(ResolutionFactor());
        if (!CheckNumber(Item<CDialogText>(kResolution), factor, kFinest * factor)) return false;
        options.width = width.pixels, options.height = height.pixels;
    }
    for (const auto& box : kCheckBoxes) options.*box.value = IsOn(box.item);
    for (const auto& background : kBackgrounds)
        if (background.item == Number(kOver)) options.over = background.over;
    return true;
}

void TUIRenderOptionDLOGDirector::DoCommand(int32_t command, intptr_t extra) {
    if (command == cmdRender) return EndDialog(cmdRender, true);
    CDLOGDirector::DoCommand(command, extra);
}
