#include "tavex/ui/dialogs/output_size_dialog.h"

#include "tavex/base/alert_hook.h"
#include "tavex/base/safe_numbers.h"
#include "tavex/ui/support/command_numbers.h"
#include "tavex/ui/support/dialog_commands.h"
#include "tavex/ui/support/pascal_strings.h"

namespace {

enum { kWidth = 4, kHeight = 7, kKeepProportions, kLocked, kMatchBackground, kTurn };
constexpr int32_t kSmallest = 16;  // the window's least

}  // namespace

void CAspectDLOGDirector::Init(CDirectorOwner* chief, const OutputSize& size, LongPt largest, LongPt picture) {
    CDirector::Init(chief);
    BuildWindow({"DLOG141"});
    room = largest, background = picture;
    SetRange(kWidth, kSmallest, room.h);
    SetRange(kHeight, kSmallest, room.v);
    SetShown(kMatchBackground, background.h && background.v);
    window->CloseGaps();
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
    NameTurn();
}

void CAspectDLOGDirector::NameTurn() {
    Item<CButton>(kTurn).SetTitle(ToolboxText(Number(kWidth) > Number(kHeight) ? "Upright" : "Wide"));
}

bool CAspectDLOGDirector::Validate() {
    constexpr int16_t kNoRoom = 69;
    for (const auto& [side, greatest] : {std::pair{kWidth, room.h}, std::pair{kHeight, room.v}})
        if (Number(side) > greatest)
            return Item<CDialogText>(side).Refuse(
                MessageText(kNoRoom, std::to_string(room.h) + " x " + std::to_string(room.v)));
    if (!CDLOGDirector::Validate()) return false;
    held = {Number(kWidth), Number(kHeight), IsOn(kKeepProportions), IsOn(kLocked)};
    return true;
}

void CAspectDLOGDirector::DoCommand(int32_t command, intptr_t extra) {
    switch (command) {
        case cmdMatchBackground: Propose(background, 1); return SetItem(kKeepProportions, true);
        case cmdTurnPicture:
            return Propose({std::min(Number(kWidth), room.h), std::min(Number(kHeight), room.v)}, room.h + room.v);
        default: return CDLOGDirector::DoCommand(command, extra);
    }
}

// As large as there is room for.
void CAspectDLOGDirector::Propose(LongPt shape, double greatestScale) {
    const Restoring quiet(busy, true);
    if (shape.h < 1 || shape.v < 1) return;
    const double scale = std::min({double(room.h) / shape.h, double(room.v) / shape.v, greatestScale});
    aspect = double(shape.h) / shape.v;
    SetItem(kWidth, ToInt(shape.h * scale + 0.5));
    SetItem(kHeight, ToInt(shape.v * scale + 0.5));
    NameTurn();
}

void CAspectDLOGDirector::ValueChanged(const ItemValue& value, int32_t item) {
    if (item == kKeepProportions && value.value && Number(kWidth) > 0 && Number(kHeight) > 0)
        aspect = double(Number(kWidth)) / Number(kHeight);
    if (item == kWidth || item == kHeight) Follow(item);
    NameTurn();
}

void CAspectDLOGDirector::Follow(int32_t side) {
    if (!IsOn(kKeepProportions)) return;
    const double other = side == kWidth ? Number(kWidth) / aspect : Number(kHeight) * aspect;
    SetItem(side == kWidth ? kHeight : kWidth, ToInt(other + 0.5));
}
