#include "tavex/ui/dialogs/output_size_dialog.h"

#include "macshim/toolbox.h"
#include "tavex/base/safe_numbers.h"
#include "tavex/ui/support/centred_alerts.h"
#include "tavex/ui/support/command_numbers.h"
#include "tavex/ui/support/number_fields.h"

namespace {

enum { kWidth = 4, kHeight = 7, kKeepProportions, kLocked, kMatchBackground };
constexpr int32_t kWindowFrame = 15;  // of the window around the view
constexpr int32_t kLargest = 2048;

}  // namespace

void CAspectDLOGDirector::Init(CDirectorOwner* chief, const OutputSize& size, int32_t pictureWidth,
                               int32_t pictureHeight) {
    CDirector::Init(chief);
    BuildWindow({"DLOG141"});
    backgroundWidth = pictureWidth, backgroundHeight = pictureHeight;
    SetShown(kMatchBackground, backgroundWidth && backgroundHeight);
    SetValues(size);
}

void CAspectDLOGDirector::SetValues(const OutputSize& size) {
    held = size;
    Refresh();
}

void CAspectDLOGDirector::Refresh() {
    const Restoring quiet(busy, true);
    SetItem(kWidth, held.width);
    SetItem(kHeight, held.height);
    SetItem(kKeepProportions, held.keepProportions);
    SetItem(kLocked, held.isLocked);
    aspect = held.width && held.height ? double(held.width) / held.height : 1;
}

bool CAspectDLOGDirector::Validate() {
    for (const int32_t side : {kWidth, kHeight}) {
        if (Number(side) >= 1 && Number(side) <= kLargest) continue;
        IsNumberText(Text(side)) ? SysBeep(3) : void(StopAlertCentered(kNotANumberAlert));
        Refresh();
        SelectField(kWidth);
        return false;
    }
    held = {Number(kWidth), Number(kHeight), IsOn(kKeepProportions), IsOn(kLocked)};
    return true;
}

void CAspectDLOGDirector::DoCommand(int32_t command, intptr_t extra) {
    if (command != cmdMatchBackground) return CDLOGDirector::DoCommand(command, extra);
    const Restoring quiet(busy, true);
    aspect = double(backgroundWidth) / backgroundHeight;
    SetItem(kWidth, backgroundWidth);
    SetItem(kHeight, backgroundHeight);
    SetItem(kKeepProportions, true);
    KeepOnScreen();
}

void CAspectDLOGDirector::ValueChanged(const ItemValue& value, int32_t item) {
    if (item == kKeepProportions && value.value && Number(kWidth) > 0 && Number(kHeight) > 0)
        aspect = double(Number(kWidth)) / Number(kHeight);
    if (item != kWidth && item != kHeight) return;
    if (value.number < 0) SetItem(item, -std::max(value.number, -INT32_MAX));
    Follow(item);
    KeepOnScreen();
}

void CAspectDLOGDirector::Follow(int32_t side) {
    if (!IsOn(kKeepProportions)) return;
    const double other = side == kWidth ? Number(kWidth) / aspect : Number(kHeight) * aspect;
    SetItem(side == kWidth ? kHeight : kWidth, ToInt(other + 0.5));
}

void CAspectDLOGDirector::KeepOnScreen() {
    const Rect screen = (*GetGrayRgn())->rgnBBox;
    bool isCut = false;
    for (const auto& [side, edge] : {std::pair{kWidth, screen.right}, std::pair{kHeight, screen.bottom}}) {
        if (Number(side) <= edge - kWindowFrame) continue;
        isCut = true;
        SetItem(side, edge - kWindowFrame);
        Follow(side);
    }
    if (isCut) SysBeep(3);
}
